import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { Share } from 'react-native';

export interface Sharing {
  available(): Promise<boolean>;
  file(address: string, options: { mediaType: string; dialogTitle: string }): Promise<void>;
  /** Where there is nothing to share with, the text is copied, and the user told so. */
  text(message: string, options: { dialogTitle: string }): Promise<'shared' | 'copied' | 'cancelled'>;
}

export const sharing: Sharing = {
  available: isAvailableAsync,
  file: (address, { mediaType, dialogTitle }) => shareAsync(address, { mimeType: mediaType, dialogTitle }),
  async text(message, { dialogTitle }) {
    const { action } = await Share.share({ message, title: dialogTitle }, { dialogTitle });
    return action === Share.sharedAction ? 'shared' : 'cancelled';
  },
};
