import { originalIdOf } from '../../document/items/copies';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { isSameCharge } from '../../records/charges/numbers/charge-words';
import { otherParts } from '../../records/rounds/rounds-as-loaded';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { readTypedDate } from '../../ui/form/typed-date';
import type { ReloadBatchRow } from '../batch/batch-row';
import { FLAT_MEASUREMENT_NAMES } from '../batch/flat-values';
import { partsOf } from '../batch/loaded-with';
import { roundsText } from '../batch/round-count';
import { heldIn } from '../editor/held-powder';
import { loadedText } from './card-texts';

// On most boxes stands only their name. Whoever takes one of two for the other fires another charge than the app tells them.

type Boxes = Pick<LocalData, 'reloadBatches' | 'loads'>;

/** Of an old box, its owner may only know the month: they write it the same way again. */
const dayOf = (date: unknown): string => readTypedDate(textOf(date)) ?? bareName(textOf(date));

const byLot = remembered((batches: LocalData['reloadBatches']) =>
  grouped(batches.filter(isPersonalItemVisible), ({ lot }) => bareName(textOf(lot))),
);

/** The boxes of a rifle that are called so. */
function boxesCalled(lot: string, rifleId: string | undefined, { reloadBatches, loads }: Boxes) {
  if (lot.trim() === '' || isReadLater(reloadBatches)) return [];
  const ofRifle = new Set(loads.filter((load) => load.rifleId === rifleId).map(({ id }) => id));
  const called = (byLot(reloadBatches).get(bareName(lot)) ?? []) as ReloadBatchRow[];
  return called.filter(({ loadId }) => ofRifle.has(loadId));
}

/** The same of one day: its own load's come first. */
export function boxesOfDay(
  { lot, date, loadId, rifleId }: Record<'lot' | 'date' | 'loadId', string> & { rifleId?: string },
  document: Boxes,
): ReloadBatchRow[] {
  const day = dayOf(date);
  const boxes = day ? boxesCalled(lot, rifleId, document) : [];
  const ofDay = boxes.filter(({ loadedAt }) => dayOf(loadedAt) === day);
  const isOwn = (row: ReloadBatchRow) => row.loadId === loadId;
  return [...ofDay.filter(isOwn), ...ofDay.filter((row) => !isOwn(row))];
}

/** "50 rounds of 41 gr N140"; empty where neither is known. */
export const contentsText = (row: ReloadBatchRow): string =>
  [roundsText({ ...row }), loadedText(row)].filter(Boolean).join(' of ');

export const TOLD_APART = 'Can you tell the two boxes apart?';
export const KEEP_NAME = 'YES, KEEP THE NAME';

/** Whoever gives a box the name of another one. New ones are often numbered from 1 each day, so they share one only with those of their own. */
export function takenLotDoubt(
  lot: string,
  { id, loadId, loadedAt }: Pick<ReloadBatchRow, 'id' | 'loadId' | 'loadedAt'>,
  document: Boxes,
): Doubt | undefined {
  const rifleId = document.loads.find((load) => load.id === loadId)?.rifleId;
  const isNew = !document.reloadBatches.some((row) => row.id === id);
  const boxes = isNew
    ? boxesOfDay({ lot, date: loadedAt, loadId, rifleId }, document)
    : boxesCalled(lot, rifleId, document);
  // Two phones' versions of one box are compared at the box itself.
  const other = boxes.find((row) => originalIdOf(row.id) !== originalIdOf(id));
  if (!other) return undefined;
  const told = [contentsText(other), other.loadedAt && `loaded ${other.loadedAt}`].filter(Boolean).join(', ');
  return {
    message: `“${other.lot}” is the name of another box${told && `: ${told}`}. ${TOLD_APART}`,
    kept: KEEP_NAME,
  };
}

/** All that its owner has said of a box, but for how its name is written. */
const saidOf = (row: ReloadBatchRow): readonly unknown[] => [
  ...[row.loadId, roundsText({ ...row }), textOf(row.notes).trim(), loadedText(row), heldIn(row).grains],
  ...Object.values(partsOf(row)).map(textOf),
  ...FLAT_MEASUREMENT_NAMES.map((name) => row[name] ?? null),
];

/** Whether two of one name and day are one box that was written down twice. */
export const isSameBox = (one: ReloadBatchRow, other: ReloadBatchRow): boolean =>
  isSameContent(saidOf(one), saidOf(other));

/** Whether two charges, as far as both are known, are two. */
export const isOtherCharge = (one: number, other: number): boolean =>
  one > 0 && other > 0 && !isSameCharge(one, other);

/** In what the rounds of two boxes surely differ. What either doesn't say may be the same. */
export function differentIn(one: ReloadBatchRow, other: ReloadBatchRow): (keyof ReloadBatchRow)[] {
  const isCharge = isOtherCharge(heldIn(one).grains, heldIn(other).grains);
  return [...(isCharge ? (['powderChargeGrains'] as const) : []), ...otherParts(one, other)];
}
