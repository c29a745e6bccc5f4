import { textOf } from '../../shared/stored-values';
import { localTimeText } from '../../shared/times';
import { COLLECTIONS, FILED, kindOf } from '../kinds/kinds';
import { portableRecordJson } from '../kinds/portable-content';
import { isMoved, keyOf, valueAt } from '../kinds/record-members';
import { hydrateDevelopmentRunFromEvidenceProjection } from '../model/evidence/hydration';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import { validateDevelopmentArchiveSnapshot } from './archive-check';
import {
  bareSha256,
  type PortableBinaryEntry,
  type PortableZipArchive,
  recordKeyOf,
} from './portable-archive';
import { soundRecords } from './sound-records';

/** What an archive would add to the phone. Nothing that is there is ever changed for it. */
export interface PortableRestorePlan {
  status: 'ready' | 'already_present';
  insertions: Partial<LoadDevelopmentSnapshot>;
  /** Why plans stay in the archive, if any do. */
  putAside?: readonly string[];
  /** Records that the phone holds with the same content. */
  duplicateRecordKeys: readonly string[];
  /** The files to be written. */
  binaryWrites: readonly PortableBinaryEntry[];
  insertedRecordCount: number;
  duplicateRecordCount: number;
  /** The phone's files by the records that they belong to, as SHA-256. Empty where the file is missing. */
  currentBinarySha256ByRecordKey: Readonly<Record<string, string>>;
}

export function createDevelopmentPortableRestorePlan({
  archive: { manifest, snapshot: archived },
  currentSnapshot,
  currentBinarySha256ByRecordKey = {},
}: {
  archive: Pick<PortableZipArchive, 'manifest' | 'snapshot'>;
  currentSnapshot: LoadDevelopmentSnapshot;
  currentBinarySha256ByRecordKey?: Readonly<Record<string, string>>;
}): PortableRestorePlan {
  validateDevelopmentArchiveSnapshot(archived, manifest.accountId, manifest.rifleProjectileProfileId);
  const { snapshot: sound, putAside } = soundRecords(archived);
  const [snapshot, held] = [withImportedShots(sound), withImportedShots(currentSnapshot)];
  // Whoever looks for the plan finds it as the phone calls it.
  const planTitles = new Map([...snapshot.plans, ...held.plans].map(({ id, title }) => [id, title]));
  const duplicateRecordKeys: string[] = [];
  const insertions = COLLECTIONS.map((name) => {
    const { added, present } = compare(name, snapshot[name], held[name], planTitles);
    duplicateRecordKeys.push(...present);
    return [name, added] as const;
  }).filter(([, added]) => added.length > 0);
  const added: Partial<LoadDevelopmentSnapshot> = Object.fromEntries(insertions);
  const addedKeys = new Set(
    FILED.flatMap((name) =>
      (added[name] ?? []).map((record) =>
        recordKeyOf({ recordType: kindOf(name).file!.recordType, recordId: keyOf(name, record) }),
      ),
    ),
  );
  const binaryWrites = manifest.entries.filter((entry) =>
    isToBeWritten(entry, addedKeys, currentBinarySha256ByRecordKey),
  );
  const insertedRecordCount = insertions.reduce((count, [, records]) => count + records.length, 0);
  return {
    status: insertedRecordCount + binaryWrites.length > 0 ? 'ready' : 'already_present',
    insertions: added,
    ...(putAside.length > 0 && { putAside }),
    duplicateRecordKeys,
    binaryWrites,
    insertedRecordCount,
    duplicateRecordCount: duplicateRecordKeys.length,
    currentBinarySha256ByRecordKey: { ...currentBinarySha256ByRecordKey },
  };
}

/** A phone gives a run the shots that were imported for it when it stores them: both sides are compared with theirs. */
function withImportedShots(snapshot: LoadDevelopmentSnapshot): LoadDevelopmentSnapshot {
  const projections = new Map(
    snapshot.evidenceProjections.map((projection) => [projection.runId, projection]),
  );
  const runs = snapshot.runs.map((run) => {
    const projection = projections.get(run.id);
    return projection ? hydrateDevelopmentRunFromEvidenceProjection(run, projection) : run;
  });
  return { ...snapshot, runs };
}

function isSameRecord<Name extends Collection>(name: Name, a: RecordIn<Name>, b: RecordIn<Name>): boolean {
  // Each phone opens a workspace at its own time, out of its rifle as it is then, and the server adds its ids later.
  if (name === 'profiles' && !isMoved(name, a, b)) return true;
  // Of a file that only the server has, its record says other things; the digest tells that it is the same one.
  const { file } = kindOf(name);
  const isElsewhere = (record: object) => Boolean(file?.isElsewhere && valueAt(record, file.isElsewhere));
  const digestOf = (record: object) => bareSha256(String(valueAt(record, file!.hash)));
  if (file && (isElsewhere(a) || isElsewhere(b)) && digestOf(a) === digestOf(b)) return true;
  return portableRecordJson(name, a) === portableRecordJson(name, b);
}

/** By the ids of the plans. */
type PlanTitles = ReadonlyMap<unknown, string>;

/** Which record it is that both have, in the owner's words, and which of the two is the later one. */
function whatDiffers(name: Collection, archived: object, stored: object, planTitles: PlanTitles): string {
  const title = planTitles.get(valueAt(archived, name === 'plans' ? 'id' : 'planId'));
  const what = name === 'plans' ? 'The plan' : `${kindOf(name).label} of the plan`;
  const whose = title === undefined ? kindOf(name).label : `${what} “${title}”`;
  const [there, here] = [archived, stored].map((record) => textOf(valueAt(record, 'updatedAt')));
  const times =
    there && here && there !== here
      ? `: changed ${localTimeText(here)} here, ${localTimeText(there)} in the archive`
      : '';
  return `${whose} is on this phone with other content${times}. Nothing was brought in, because a restore never changes what is there.`;
}

/** Tells new records from those that the phone holds. One that says something else there ends the restore. */
function compare<Name extends Collection>(
  name: Name,
  archived: readonly RecordIn<Name>[],
  current: readonly RecordIn<Name>[],
  planTitles: PlanTitles,
): { added: RecordIn<Name>[]; present: string[] } {
  const currentById = new Map(current.map((record) => [keyOf(name, record), record]));
  const added: RecordIn<Name>[] = [];
  const present: string[] = [];
  for (const record of archived) {
    const id = keyOf(name, record);
    const stored = currentById.get(id);
    if (!stored) added.push(record);
    else if (isSameRecord(name, stored, record)) present.push(`${name}:${id}`);
    else {
      throw new Error(
        `${whatDiffers(name, record, stored, planTitles)} Portable archive conflict: ${name}:${id} already exists with different content.`,
      );
    }
  }
  return { added, present };
}

function isToBeWritten(
  entry: PortableBinaryEntry,
  addedKeys: ReadonlySet<string>,
  currentSha256: Readonly<Record<string, string>>,
): boolean {
  const key = recordKeyOf(entry);
  const current = Object.hasOwn(currentSha256, key) ? currentSha256[key]! : null;
  if (current === null) return addedKeys.has(key);
  if (current === '') return true;
  if (bareSha256(current) === bareSha256(entry.sha256)) return false;
  throw new Error(`Portable archive conflict: ${key} has different retained bytes.`);
}
