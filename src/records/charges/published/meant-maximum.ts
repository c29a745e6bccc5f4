import type { DocumentChange } from '../../../document/document-store';
import type { LocalData } from '../../../document/local-data';
import { weighed } from '../../../shared/units';
import { listed } from '../../../shared/words';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { nameAmong } from '../../names/name-among';
import type { RifleProfile } from '../../record-types';
import { isAboveMaximum, type Recipe } from '../known-charge';
import { type WarnedRounds, warnedAnewBy } from '../warned-rounds';
import { isOfOtherRiflesPlan, isPublishedFor } from './counting-maxima';
import { linesFor, takenBack, withMaximumOfBook } from './entered-maximum';
import {
  leastOf,
  linesOf,
  mostApart,
  rifleApart,
  withMaximumOfRifle,
  withoutRiflesApart,
  withRiflesApart,
} from './maximum-of-rifle';
import type { PublishedCharge } from './published-charges';

// For which rifles a number of the book is that its owner enters at a load of one. Where it meets another number, both may be right.

/** What a maximum may mean that is entered for the rounds of a rifle. */
export interface MeantMaximum {
  label: string;
  enter(overrules?: string[]): DocumentChange;
}

interface Meant {
  /** Several where only its owner knows: the one by which less is loaded comes first. */
  ways: readonly [MeantMaximum, ...MeantMaximum[]];
  /** What hangs on it, where a lower one is entered. */
  because?: string;
}

type Entered = readonly [mostGrains: number, recipe: Recipe, document: LocalData];

const namesOf = (rifles: readonly RifleProfile[], document: LocalData): string =>
  listed(rifles.map((rifle) => nameAmong('rifle', rifle, document)));

/** Whoever presses it says both numbers. */
const numbersFor = (
  mostGrains: number,
  rifles: readonly RifleProfile[],
  othersGrains: number,
  document: LocalData,
): string =>
  `${weighed(mostGrains)} for ${namesOf(rifles, document)}, ${weighed(othersGrains)} for others`.toUpperCase();

const enterInBook =
  (...[mostGrains, recipe]: Entered): MeantMaximum['enter'] =>
  (overrules) =>
    withMaximumOfBook(recipe, mostGrains, overrules);

const meantAlone = (...entered: Entered): Meant => ({
  ways: [{ label: `It is ${weighed(entered[0])}`.toUpperCase(), enter: enterInBook(...entered) }],
});

/** The other rifles that have more of their own. */
const withMore = (...[mostGrains, recipe, document]: Entered): RifleProfile[] =>
  document.rifles.filter(
    ({ id }) => id !== recipe.rifleId && mostApart(linesOf(recipe, document), id, document) > mostGrains,
  );

const forAll = (mostGrains: number, others: readonly RifleProfile[], document: LocalData): string =>
  `${weighed(mostGrains)} for ${others.length > 0 ? `all but ${namesOf(others, document)}` : 'all rifles'}`.toUpperCase();

const meantForAll = (...entered: Entered): MeantMaximum => ({
  label: forAll(entered[0], withMore(...entered), entered[2]),
  enter: enterInBook(...entered),
});

const ownRifle = ([, { rifleId }, { rifles }]: Entered) => rifles.filter(({ id }) => id === rifleId);

/** For the rifle of these rounds alone. */
const meantApart = (othersGrains: number, ...entered: Entered): MeantMaximum => {
  const [mostGrains, recipe, document] = entered;
  return {
    label: numbersFor(mostGrains, ownRifle(entered), othersGrains, document),
    enter: (overrules) => withMaximumOfRifle(recipe, mostGrains, overrules, othersGrains),
  };
};

interface MostBefore {
  before: readonly PublishedCharge[];
  othersGrains: number;
}

/** More than `before`: that may go on to be right for others, also where it was deleted. */
function meantAsMore({ before, othersGrains }: MostBefore, ...entered: Entered): Meant {
  const [, recipe, document] = entered;
  const isHeldElsewhere = ({ id, caliber }: RifleProfile) =>
    id !== recipe.rifleId && before.some(isPublishedFor(id, caliber));
  // An archived rifle comes back.
  if (ownRifle(entered).length === 0 || !document.rifles.some(isHeldElsewhere)) return meantAlone(...entered);
  const apart = meantApart(othersGrains, ...entered);
  return { ways: rifleApart(recipe, document) ? [apart] : [apart, meantForAll(...entered)] };
}

/** Less than was the most: other rifles may have had their rounds loaded by a number that is right for them, or have one of their own. */
function meantAsLess(before: number, warned: WarnedRounds, ...entered: Entered): Meant {
  const [mostGrains, recipe, document] = entered;
  const enter = enterInBook(...entered);
  const apart = withMore(...entered);
  const enterForAll: MeantMaximum['enter'] = (overrules) => (known) =>
    enter(overrules)(withoutRiflesApart(known, linesOf(recipe, known), apart));
  // Nobody is asked of rifles for which nothing hangs on it.
  const held = warnedAnewBy(enterForAll(), document, warned).filter(
    (rounds) => rounds.recipe.rifleId !== recipe.rifleId,
  );
  const asBefore = document.rifles.filter(
    (rifle) => !apart.includes(rifle) && held.some((rounds) => rounds.recipe.rifleId === rifle.id),
  );
  const others = [...apart, ...asBefore];
  if (others.length === 0) return meantAlone(...entered);
  const besideOthers: MeantMaximum = {
    label:
      apart.length > 0
        ? forAll(mostGrains, others, document)
        : numbersFor(before, others, mostGrains, document),
    enter: (overrules) => (known) =>
      enter(overrules)(
        withRiflesApart(known, linesOf(recipe, known), asBefore, (line) => ({ mostGrains: line.mostGrains })),
      ),
  };
  const ofThose = apart.map((rifle) => {
    const own = mostApart(linesOf(recipe, document), rifle.id, document);
    return `${weighed(own)} for “${nameAmong('rifle', rifle, document)}”`;
  });
  return {
    ways: [{ label: forAll(mostGrains, [], document), enter: enterForAll }, besideOthers],
    because: [
      `Until now, ${weighed(before)} was the most${ofThose.length > 0 ? `, and ${listed(ofThose)}` : ''}.`,
      ...(held.length > 0 ? [`For other rifles, these hold more than ${weighed(mostGrains)}:`] : []),
      ...held.map(({ line }) => `• ${line}`),
    ].join('\n'),
  };
}

export function meantByMaximum(warned: WarnedRounds, ...entered: Entered): Meant {
  const [mostGrains, recipe, document] = entered;
  const lines = linesOf(recipe, document);
  const isInBook = lines.length > 0;
  const before = isInBook
    ? linesFor(recipe, document.publishedCharges)
    : takenBack(recipe, document.statedMaxima);
  const least = leastOf(isInBook ? lines : before);
  if (before.length > 0 && isAboveMaximum(mostGrains, least))
    return meantAsMore({ before, othersGrains: least }, ...entered);
  return isInBook ? meantAsLess(least, warned, ...entered) : meantAlone(...entered);
}

/** Where only plans for other rifles give less: both may be right. */
export function meantBesidePlans(
  lower: readonly PublishedCharge[],
  enter: MeantMaximum['enter'],
  ...entered: Entered
): MeantMaximum | undefined {
  const [, recipe, document] = entered;
  if (!lower.every(isOfOtherRiflesPlan(recipe.rifleId)) || ownRifle(entered).length === 0) return undefined;
  const apart = meantApart(leastOf(lower), ...entered);
  return linesOf(recipe, document).length > 0 ? { ...apart, enter } : apart;
}

/** What was the most for these rounds until a part of them got another name: their rifle may have had more than others. */
export function meantAsBefore(...entered: Entered): MeantMaximum {
  const [mostGrains, recipe, document] = entered;
  const line = document.statedMaxima.find(
    (each) =>
      each.mostGrains > 0 &&
      each.bulletWeightGrains === recipe.bulletWeightGrains &&
      isSameCartridge(each.cartridge, recipe.cartridge) &&
      mostApart([each], recipe.rifleId, document) === mostGrains,
  );
  return line && ownRifle(entered).length > 0
    ? meantApart(line.mostGrains, ...entered)
    : { label: weighed(mostGrains).toUpperCase(), enter: enterInBook(...entered) };
}
