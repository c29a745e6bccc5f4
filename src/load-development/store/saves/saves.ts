import { nowIso } from '../../../shared/times';
import type { Collection, RecordIn } from '../../model/records/snapshot';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import { saveAcceptedLoadIn } from './save-accepted-load';
import { saveAiAuditIn } from './save-ai-audit';
import { saveEvidenceProjectionIn } from './save-evidence';
import { saveRunIn } from './save-run';
import { saveProfileIn } from './save-workspace';
import { ensureProfileScope, saveAsDescribed } from './write-rules';

type Save<Item> = (transaction: StoreHandle, record: Item, options?: WriteOptions) => Promise<unknown>;

/** The exceptions: kinds that have to look at more than the record that they belong to. */
const OWN_SAVES: { readonly [Name in Collection]?: Save<RecordIn<Name>> } = {
  profiles: saveProfileIn,
  runs: saveRunIn,
  acceptedLoads: saveAcceptedLoadIn,
  audits: saveAiAuditIn,
  evidenceProjections: (transaction, projection, options) =>
    saveEvidenceProjectionIn(transaction, projection, nowIso(), options),
};

/** Saves a record of any kind. False when the store holds it already, or a later version of it. */
export async function saveRecordIn<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  options?: WriteOptions,
): Promise<boolean> {
  // A workspace that couldn't be taken over is the reason, whatever else a record of it misses.
  if (isPulled(options) && 'rifleProjectileProfileId' in record) {
    await ensureProfileScope(transaction, record.rifleProjectileProfileId, options);
  }
  const own: Save<RecordIn<Name>> | undefined = OWN_SAVES[name];
  const found = await (own
    ? own(transaction, record, options)
    : saveAsDescribed(transaction, name, record, options));
  return found !== false;
}

const saving =
  <Name extends Collection>(name: Name) =>
  (transaction: StoreHandle, record: RecordIn<Name>, options?: WriteOptions) =>
    saveRecordIn(transaction, name, record, options);

export const savePlanIn = saving('plans');
export const saveBranchIn = saving('branches');
export const saveRevisionIn = saving('revisions');
