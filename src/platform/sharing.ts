import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { Share } from 'react-native';

export interface Sharing {
  available(): Promise<boolean>;
  file(address: string, options: { mediaType: string; dialogTitle: string }): Promise<void>;
  text(message: string, options: { dialogTitle: string }): Promise<void>;
}

export const sharing: Sharing = {
  available: isAvailableAsync,
  file: (address, { mediaType, dialogTitle }) => shareAsync(address, { mimeType: mediaType, dialogTitle }),
  async text(message, { dialogTitle }) {
    await Share.share({ message }, { dialogTitle });
  },
};
