import type { LocalData } from '../../document/local-data';
import { type Driven, isOtherRound, roundThen } from '../../records/former-recipes';
import { linkedName, rifleOfLoad } from '../../records/former-records';
import { nameAmong } from '../../records/name-among';
import type { ReloadBatchRow } from '../batch/batch-row';

/** A load as it is told apart where batches of several may be meant: "Fielding 174 for No. 4 (.303 British)". */
export function loadBesideOthers(document: LocalData, loadId: string): string {
  const { loads, settings } = document;
  const load = loads.find(({ id }) => id === loadId);
  const name = load
    ? nameAmong('load', load, { loads, settings })
    : linkedName(document, 'load', loadId) || 'a deleted load';
  const rifle = rifleOfLoad(document, loadId);
  return rifle ? `${name} for ${rifle}` : name;
}

const UNSAID: Driven = { bullet: '', bulletWeightGrains: 0, powder: '', powderChargeGrains: 0 };

/** Whether a batch's load has other rounds by now. What it is called today tells nothing of these, and may name another powder. */
export function isLoadChanged(document: LocalData, { loadId, ...rounds }: ReloadBatchRow): boolean {
  const load = document.loads.find(({ id }) => id === loadId);
  if (!load) return false;
  const now = { ...UNSAID, ...load };
  return isOtherRound(now, roundThen({ ...UNSAID, ...(rounds as Partial<Driven>) }, now));
}

/** The load of a batch, beside what is in its rounds. */
export const loadOfBatch = (document: LocalData, row: ReloadBatchRow): string =>
  `${isLoadChanged(document, row) ? 'Load changed since: ' : ''}${loadBesideOthers(document, row.loadId)}`;
