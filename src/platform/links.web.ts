import { dialogs } from './dialogs';
import type { Links } from './links';

/** The browser says nothing when no app takes an address, so it is given none but those that it always knows. */
const KNOWN_ADDRESSES = /^(?:https?|mailto):$/;

export const links: Links = {
  async open(address) {
    const { protocol } = new URL(address);
    if (!KNOWN_ADDRESSES.test(protocol)) throw new Error('This browser has no app for this address.');
    // A new tab for pages; the browser hands other addresses, such as mail, to their app.
    const target = protocol.startsWith('http') ? '_blank' : '_self';
    window.open(address, target, 'noopener');
  },
  async openAppSettings() {
    dialogs.show({
      title: 'Browser settings',
      message: 'The browser keeps the permissions of this page behind the icon next to its address.',
      dismissable: true,
    });
  },
};
