import type { DocumentPart } from '../document/document-part';
import { joinUnknown } from '../document/join/join-unknown';

/** Photos of shot targets and what was measured in them. */
export const targetPhotoWorkspace: DocumentPart<unknown> = {
  belongsTo: 'account',
  empty: () => null,
  repair: (stored) => stored ?? null,
  join: ({ local, remote, newer }) => joinUnknown(local, remote, newer),
};
