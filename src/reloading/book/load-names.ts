import type { LocalData } from '../../document/local-data';
import { lotIn, withoutLot } from '../../records/charges/names/words-of-name';
import { linkedName, rifleOfLoad } from '../../records/names/former-records';
import { linkedLoadThen, nameThen } from '../../records/names/load-then';
import type { LoadProfile } from '../../records/record-types';
import { type Driven, isOtherRound, roundThen, UNSAID } from '../../records/rounds/former-recipes';
import { textOf } from '../../shared/stored-values';
import type { ReloadBatchRow } from '../batch/batch-row';
import { asLoaded } from '../batch/charge';

/** A load as it is told apart where batches of several may be meant: "Fielding 174 for No. 4 (.303 British)". */
export function loadBesideOthers(
  document: LocalData,
  loadId: string,
  roundOf: (load: LoadProfile) => Driven = (load) => load,
): string {
  const { loads, settings } = document;
  const load = loads.find(({ id }) => id === loadId);
  const name = load
    ? nameThen(load, roundOf(load), { loads, settings })
    : linkedName(document, 'load', loadId) || 'a deleted load';
  const rifle = rifleOfLoad(document, loadId);
  return rifle ? `${name} for ${rifle}` : name;
}

/** What was recorded wrongly of its load is put right in a batch itself. */
const roundsIn = (row: ReloadBatchRow, load: LoadProfile): Driven =>
  roundThen(
    { ...UNSAID, ...(asLoaded(row) as Partial<Driven>) },
    { ...UNSAID, ...load, wrongRecipes: undefined },
  );

/** Whether a batch's load has other rounds by now. Its own name tells nothing of these, and may name another powder. */
export function isLoadChanged(document: LocalData, row: ReloadBatchRow): boolean {
  const load = document.loads.find(({ id }) => id === row.loadId);
  if (!load) return false;
  const rounds = roundsIn(row, load);
  // Whoever wrote the lot on a box has changed nothing at its load.
  const asLoad = (part: 'powder' | 'bullet' | 'primer') =>
    lotIn(textOf(load[part])) ? rounds[part] : withoutLot(textOf(rounds[part]));
  const [powder = '', bullet = '', primer] = (['powder', 'bullet', 'primer'] as const).map(asLoad);
  return isOtherRound({ ...UNSAID, ...load }, { ...rounds, powder, bullet, primer });
}

/**
 * The load of a batch where its rifle and its rounds are told elsewhere; empty where nobody knows it. With a charge that only these rounds
 * have, its name would be that of no load.
 */
export const bareLoadOfBatch = (document: LocalData, row: ReloadBatchRow): string =>
  linkedLoadThen(document, row.loadId, (load) => {
    const rounds = roundsIn(row, load);
    return rounds.powderChargeGrains === load.powderChargeGrains ? rounds : null;
  });

/** The load of a batch, beside what is in its rounds. What it is now is told with the charge that it has now. */
export function loadOfBatch(document: LocalData, row: ReloadBatchRow): string {
  const now = loadBesideOthers(document, row.loadId);
  const then = loadBesideOthers(document, row.loadId, (load) => roundsIn(row, load));
  return isLoadChanged(document, row) || now !== then ? `Load now: ${now}` : now;
}
