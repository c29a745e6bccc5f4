import { Linking } from 'react-native';

export interface Links {
  /** Opens the address in the app that is in charge of it; fails when there is none. */
  open(address: string): Promise<void>;
  /** The system's settings page of this app, where permissions are given. */
  openAppSettings(): Promise<void>;
}

export const links: Links = {
  async open(address) {
    await Linking.openURL(address);
  },
  openAppSettings: () => Linking.openSettings(),
};
