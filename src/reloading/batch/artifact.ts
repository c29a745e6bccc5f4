import { entriesOf } from '../../document/repair/item-list';
import { readText, readTextOrNull } from '../reading';
import type { ReloadArtifactReference, ReloadRecordBatch } from './batch-types';

const KINDS = ['photo', 'pdf', 'worksheet', 'other'] as const;

/** The files of a batch; an entry that names none is dropped. */
export const normalizeArtifactReferences = (stored: unknown): ReloadArtifactReference[] =>
  entriesOf(stored, ({ id, kind, uri: storedUri, createdAt, caption }) => {
    const uri = readText(storedUri);
    if (!uri) return null;
    return {
      id: readText(id) || `artifact-${uri}`,
      kind: KINDS.find((known) => known === kind) ?? 'other',
      uri,
      createdAt: readText(createdAt),
      caption: readTextOrNull(caption),
    };
  });

export const photoOf = ({ artifactRefs }: ReloadRecordBatch): ReloadArtifactReference | undefined =>
  artifactRefs.find(({ kind }) => kind === 'photo');

/** The report that was saved last. */
export const savedReportOf = ({ artifactRefs }: ReloadRecordBatch): ReloadArtifactReference | undefined =>
  artifactRefs.findLast(({ kind }) => kind === 'pdf');

/** The reference that ties a batch to the photo of a form. */
export const photoReference = (
  { id, localImageUri, createdAt }: { id: string; localImageUri: string; createdAt: string },
  caption: string,
): ReloadArtifactReference => ({ id, kind: 'photo', uri: localImageUri, createdAt, caption });
