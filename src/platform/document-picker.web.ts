import type { DocumentPicker } from './document-picker';
import { pickFiles } from './picked-files';

export const documentPicker: DocumentPicker = {
  pick: ({ mediaTypes, multiple = false }) =>
    pickFiles({ accept: mediaTypes.filter((type) => type !== '*/*').join(','), multiple }),
};
