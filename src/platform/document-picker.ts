import { getDocumentAsync } from 'expo-document-picker';

export interface PickedDocument {
  /** A copy in the cache folder: the original may become unreadable later. */
  uri: string;
  name: string;
  mediaType: string | null;
  size: number | null;
}

export interface DocumentPicker {
  /** The documents the user picked; null when the picker was closed without a choice. */
  pick(options: { mediaTypes: string[]; multiple?: boolean }): Promise<PickedDocument[] | null>;
}

export const documentPicker: DocumentPicker = {
  async pick({ mediaTypes, multiple = false }) {
    const { assets } = await getDocumentAsync({ type: mediaTypes, multiple, copyToCacheDirectory: true });
    if (!assets) return null;
    return assets.map(({ uri, name, mimeType = null, size = null }) => ({
      uri,
      name,
      mediaType: mimeType,
      size,
    }));
  },
};
