import { rememberedFor } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { FILED, kindOf } from '../kinds/kinds';
import { type FileOfRecord, fileOf } from '../kinds/record-files';
import { valueAt } from '../kinds/record-members';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import { isContentHash } from '../store/queue/media-transfers';

/** A file that the records name, wherever it lies. */
export interface LoadDevelopmentMediaCandidate {
  localProfileId: string;
  canonicalProfileId: string;
  recordType: FileOfRecord['recordType'];
  recordId: string;
  contentHash: string;
  mimeType: string;
  fileName: string;
  /** Where the record says that it lies, be it on another phone. */
  localUri: string;
  /** Only the server has ever had it, if there is one at all. */
  isElsewhere: boolean;
}

function candidateOf<Name extends Collection>(
  name: Name,
  item: RecordIn<Name>,
  canonicalProfileIds: ReadonlyMap<string, string>,
): LoadDevelopmentMediaCandidate[] {
  const { file } = kindOf(name);
  const named = fileOf(name, item);
  const canonicalProfileId = named && canonicalProfileIds.get(named.profileId);
  if (!file || !canonicalProfileId || !isContentHash(named.contentHash)) return [];
  const isElsewhere = file.isElsewhere !== null && valueAt(item, file.isElsewhere) !== null;
  if (!named.localUri && !isElsewhere) return [];
  const { recordType, recordId, contentHash, mimeType, localUri } = named;
  const fileName = textOf(valueAt(item, file.fileName ?? 'payload.sourceFileName')) || `${recordId}.bin`;
  return [
    {
      localProfileId: named.profileId,
      canonicalProfileId,
      recordType,
      recordId,
      contentHash,
      mimeType,
      fileName,
      localUri,
      isElsewhere,
    },
  ];
}

/** The phone asks the server again and again whether there is anything new, and mostly there isn't. */
export const canonicalLoadDevelopmentMediaCandidates = rememberedFor(
  ['profiles', ...FILED],
  (snapshot: LoadDevelopmentSnapshot): readonly LoadDevelopmentMediaCandidate[] => {
    const canonicalProfileIds = new Map(
      snapshot.profiles.flatMap(({ id, canonicalScope }) =>
        canonicalScope ? [[id, canonicalScope.rifleProjectileProfileId] as const] : [],
      ),
    );
    return FILED.flatMap((name) =>
      snapshot[name].flatMap((item) => candidateOf(name, item, canonicalProfileIds)),
    );
  },
);
