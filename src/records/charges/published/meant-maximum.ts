import type { DocumentChange } from '../../../document/document-store';
import type { LocalData } from '../../../document/local-data';
import { weighed } from '../../../shared/units';
import { listed } from '../../../shared/words';
import { nameAmong } from '../../names/name-among';
import type { RifleProfile } from '../../record-types';
import { isAboveMaximum, type Recipe } from '../known-charge';
import { type WarnedRounds, warnedAnewBy } from '../warned-rounds';
import { isPublishedFor } from './counting-maxima';
import { linesFor, takenBack, withMaximumOfBook } from './entered-maximum';
import { idsOf, leastOf, linesOf, rifleApart, withMaximumOfRifle, withRiflesApart } from './maximum-of-rifle';
import type { PublishedCharge } from './published-charges';
import { withoutRifleMaxima } from './rifle-maxima';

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

const labelFor = (most: string, rifles: readonly RifleProfile[], document: LocalData): string =>
  `${most} for ${listed(rifles.map((rifle) => nameAmong('rifle', rifle, document)))}`.toUpperCase();

type Entered = readonly [mostGrains: number, recipe: Recipe, document: LocalData];

const enterInBook =
  (...[mostGrains, recipe]: Entered): MeantMaximum['enter'] =>
  (overrules) =>
    withMaximumOfBook(recipe, mostGrains, overrules);

const meantAlone = (entered: Entered, enter = enterInBook(...entered)): Meant => ({
  ways: [{ label: `It is ${weighed(entered[0])}`.toUpperCase(), enter }],
});

/** What single rifles may have beyond that ends only where somebody reads which of their rounds hold more. */
const meantForAll = (entered: Entered, isMoreLeft: boolean): MeantMaximum => {
  const [mostGrains, recipe, document] = entered;
  const ids = idsOf(linesOf(recipe, document));
  return {
    label: `${weighed(mostGrains)} for all rifles`.toUpperCase(),
    enter: (overrules) => (known) =>
      enterInBook(...entered)(overrules)({
        ...known,
        rifleMaxima: withoutRifleMaxima(
          known.rifleMaxima,
          ids,
          (own) => !isMoreLeft || own.mostGrains <= mostGrains,
        ),
      }),
  };
};

interface MostBefore {
  before: readonly PublishedCharge[];
  othersGrains: number;
  isDeleted: boolean;
}

/** More than `before`: that may go on to be right for others. Where it was deleted, the answer says that it is back for them. */
function meantAsMore({ before, othersGrains, isDeleted }: MostBefore, ...entered: Entered): Meant {
  const [mostGrains, recipe, document] = entered;
  const enter: MeantMaximum['enter'] = (overrules) =>
    withMaximumOfRifle(recipe, mostGrains, overrules, othersGrains);
  if (rifleApart(recipe, document)) return meantAlone(entered, enter);
  const isHeldElsewhere = ({ id, caliber }: RifleProfile) =>
    id !== recipe.rifleId && before.some(isPublishedFor(id, caliber));
  const rifles = document.rifles.filter(({ id }) => id === recipe.rifleId);
  // An archived rifle comes back.
  if (rifles.length === 0 || !document.rifles.some(isHeldElsewhere)) return meantAlone(entered);
  const others = isDeleted ? `, ${weighed(othersGrains)} for others`.toUpperCase() : '';
  const label = labelFor(weighed(mostGrains), rifles, document) + others;
  return { ways: [{ label, enter }, meantForAll(entered, true)] };
}

/** Less than was the most: other rifles may have had their rounds loaded by a number that is right for them. */
function meantAsLess(before: number, warned: WarnedRounds, ...entered: Entered): Meant {
  const [mostGrains, recipe, document] = entered;
  const enter = enterInBook(...entered);
  // Nobody is asked of rifles for which nothing hangs on it.
  const held = warnedAnewBy(enter(), document, warned).filter(
    (rounds) => rounds.recipe.rifleId !== recipe.rifleId,
  );
  const others = document.rifles.filter(({ id }) => held.some((rounds) => rounds.recipe.rifleId === id));
  if (others.length === 0) return meantAlone(entered);
  const besideOthers: MeantMaximum = {
    label: labelFor(`${weighed(before)} stays`, others, document),
    enter: (overrules) => (known) =>
      enter(overrules)(
        withRiflesApart(known, linesOf(recipe, known), others, (line) => ({ mostGrains: line.mostGrains })),
      ),
  };
  return {
    ways: [meantForAll(entered, false), besideOthers],
    because: [
      `Until now, ${weighed(before)} was the most. For other rifles, these hold more than ${weighed(mostGrains)}:`,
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
    return meantAsMore({ before, othersGrains: least, isDeleted: !isInBook }, ...entered);
  return isInBook ? meantAsLess(least, warned, ...entered) : meantAlone(entered);
}

/** Where only plans for other rifles give less, and the book nothing yet: both may be right. */
export function meantBesidePlans(
  mostGrains: number,
  recipe: Recipe,
  lower: readonly PublishedCharge[],
  document: LocalData,
): MeantMaximum | undefined {
  const areOfOthers = lower.every(({ loadId, rifleId }) => !loadId && rifleId !== recipe.rifleId);
  const rifles = document.rifles.filter(({ id }) => id === recipe.rifleId);
  if (!areOfOthers || rifles.length === 0 || linesOf(recipe, document).length > 0) return undefined;
  return {
    label: labelFor(weighed(mostGrains), rifles, document),
    enter: (overrules) => withMaximumOfRifle(recipe, mostGrains, overrules, leastOf(lower)),
  };
}
