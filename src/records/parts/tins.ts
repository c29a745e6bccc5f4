import { remembered, rememberedText } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { partKind } from '../catalog/categories';
import { lotIn, withoutLot } from '../charges/names/words-of-name';
import type { ComponentRecord } from '../record-types';
import { withoutFirings } from '../rounds/fired-brass';
import { isAmong, namesOf, othersCalled } from './part-names';
import { bulletWeight } from './part-values';

// Of one powder there may be several tins, each with a record of its own: their lots tell them apart, whoever writes them down, and where.

/** What a part's record tells of its lot, whichever of its fields that is: " Lot SF-2390. Opened in May". */
const lotToldIn = remembered(
  ({ name, model, partNumber, notes, values }: ComponentRecord): string =>
    [name, model, partNumber, notes, ...values.map(({ label, value }) => `${label} ${textOf(value)}`)]
      .map((said) => ` ${said ?? ''}`)
      .map((said) => said.slice(withoutLot(said).length))
      .find(lotIn) ?? '',
);

export const lotOfPart = (part: ComponentRecord): string => lotIn(lotToldIn(part));

/**
 * The records of its lots, each of which bears its name: whatever it turns out to be called, they are called, too. One that had the name before it
 * may be another part's.
 */
export function lotsOf(part: ComponentRecord, parts: readonly ComponentRecord[]): ComponentRecord[] {
  if (lotIn(part.name) !== '' || othersCalled(part, part.name, parts).length > 0) return [];
  const former = namesOf(part).filter((name) => !isAmong([part.name], name));
  return parts.filter(
    (other) =>
      lotIn(other.name) !== '' &&
      isAmong([part.name], withoutLot(other.name)) &&
      partKind(other.categoryCode) === partKind(part.categoryCode) &&
      bulletWeight(other.values) === bulletWeight(part.values) &&
      (former.length === 0 || namesOf(other).some((name) => isAmong(former, withoutLot(name)))),
  );
}

/** "one two three" begins with "one", "one two" and itself. */
const beginningsOf = (text: string): string[] =>
  [...text.matchAll(/\S(?=\s|$)/g)].map(({ index }) => text.slice(0, index + 1));

/** How surely somebody means a part by what they write: the tin that they name comes before one of which no lot is known. */
const BY_CLOSENESS = ['any lot', 'its lot', 'its name'] as const;

export interface SaidPart {
  /** What stands behind its name: ", lot SF-2390", " SF-2390" where the part has that lot, or ", 3x fired" of cases. */
  tin: string;
  isLotSaid: boolean;
  closeness: (typeof BY_CLOSENESS)[number];
}

type SaidIn = (written: string) => SaidPart | undefined;

/** What a text says of a part where it names that; undefined where it means another part, or another tin. */
export const partSaid = remembered((part: ComponentRecord): SaidIn => partCalled(part, namesOf(part)));

/** The same by these of its names. Thousands of batches share a few texts, and each is held to all parts. */
export function partCalled(part: ComponentRecord, names: readonly string[]): SaidIn {
  const lots = beginningsOf(lotToldIn(part)).map(lotIn).filter(Boolean);
  const unfired = partKind(part.categoryCode) === 'brass' ? withoutFirings : (name: string) => name;
  const ofAnyTin = names.map(unfired).flatMap((name) => [name, withoutLot(name)]);
  const tinOf = (tin: string): SaidPart | undefined => {
    const said = unfired(tin);
    if (said === '') return { tin, isLotSaid: false, closeness: 'any lot' };
    const isLot = withoutLot(said) === '';
    if (lots.length === 0) return isLot ? { tin, isLotSaid: true, closeness: 'any lot' } : undefined;
    const isItsOwn = lots.includes(lotIn(isLot ? said : ` lot${said}`));
    return isItsOwn ? { tin, isLotSaid: true, closeness: 'its lot' } : undefined;
  };
  return rememberedText((written) => {
    if (isAmong(names, written)) return { tin: '', isLotSaid: false, closeness: 'its name' };
    if (!ofAnyTin.some((name) => bareName(written).startsWith(bareName(name)))) return undefined;
    return [...written.matchAll(/[\s,(]+/g)]
      .filter(({ index }) => isAmong(ofAnyTin, written.slice(0, index)))
      .map(({ index }) => tinOf(written.slice(index)))
      .find((said) => said !== undefined);
  });
}

/** What a part of that tin is called once it has another name: "Short Cut, lot SF-2390". */
export const ofTin = (name: string, { tin }: SaidPart): string =>
  tin === '' ? name : withoutLot(withoutFirings(name)) + tin;

/** The same as `partSaid`, unless another part is meant more surely: one that has the lot, or this very name. */
export function partMeant(
  part: ComponentRecord,
  parts: readonly ComponentRecord[],
  names?: readonly string[],
): SaidIn {
  const saidOf = names ? partCalled(part, names) : partSaid(part);
  const surenessOf = (said: SaidPart | undefined) => (said ? BY_CLOSENESS.indexOf(said.closeness) : -1);
  return rememberedText((written) => {
    const said = saidOf(written);
    if (!said || said.closeness === 'its name') return said;
    const isOthers = parts.some(
      (other) =>
        other.id !== part.id &&
        partKind(other.categoryCode) === partKind(part.categoryCode) &&
        surenessOf(partSaid(other)(written)) > surenessOf(said),
    );
    return isOthers ? undefined : said;
  });
}
