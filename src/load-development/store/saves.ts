/*
 * Chooses the writer for a record of any kind and runs it on the transaction it was given. A kind
 * listed in the table goes through its own writer, and the others go to saveOnce under their
 * kind's name. Both ways end in one boolean, so a caller needn't know which was taken.
 */
import { nowIso } from '../../shared/times';
import type { StoreHandle, WriteOptions } from './handle';
import type { Collection, RecordIn } from './record-kinds';
import { saveArtifactIn, saveEvidenceIn, saveEvidenceProjectionIn } from './save-evidence';
import {
  saveAcceptedLoadIn,
  saveBatchAllocationIn,
  saveDevelopmentBatchIn,
  saveTemplateIn,
} from './save-outcome';
import { savePlanIn } from './save-plan';
import { saveRunIn } from './save-run';
import { saveProfileIn } from './save-workspace';
import { saveOnce } from './write-rules';

type Save<Item> = (transaction: StoreHandle, record: Item, options?: WriteOptions) => Promise<unknown>;

/** The kinds that demand more than the table of kinds says. */
const OWN_SAVES: { readonly [Name in Collection]?: Save<RecordIn<Name>> } = {
  profiles: saveProfileIn,
  plans: savePlanIn,
  runs: saveRunIn,
  developmentBatches: saveDevelopmentBatchIn,
  batchAllocations: saveBatchAllocationIn,
  acceptedLoads: saveAcceptedLoadIn,
  templates: saveTemplateIn,
  evidence: saveEvidenceIn,
  // This writer wants the time of saving besides the record, so the wrapper reads the clock anew
  // at each call.
  evidenceProjections: (transaction, projection, options) =>
    saveEvidenceProjectionIn(transaction, projection, nowIso(), options),
  artifacts: saveArtifactIn,
};

/** Saves a record of any kind. False when the store holds it already, or a later version of it. */
export async function saveRecordIn<Name extends Collection>(
  transaction: StoreHandle,
  name: Name,
  record: RecordIn<Name>,
  options?: WriteOptions,
): Promise<boolean> {
  const own: Save<RecordIn<Name>> | undefined = OWN_SAVES[name];
  const found = await (own
    ? own(transaction, record, options)
    : saveOnce(transaction, name, record, options));
  // A writer may resolve to nothing: undefined counts as saved, and only an explicit false says
  // that nothing was written.
  return found !== false;
}
