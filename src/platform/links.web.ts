import { dialogs } from './dialogs';
import type { Links } from './links';

export const links: Links = {
  async open(address) {
    const { protocol } = new URL(address);
    if (protocol === 'javascript:') throw new Error('This address is a script, not a page.');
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
