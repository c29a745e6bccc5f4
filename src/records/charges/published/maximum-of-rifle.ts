import type { DocumentChange } from '../../../document/document-store';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { weighed } from '../../../shared/units';
import { listed } from '../../../shared/words';
import { nameAmong } from '../../names/name-among';
import type { RifleProfile } from '../../record-types';
import { isAboveMaximum, type Recipe } from '../known-charge';
import { type WarnedRounds, warnedAnewBy } from '../warned-rounds';
import { isPublishedFor } from './counting-maxima';
import { linesFor, maximumIsFor, withMaximumOfBook } from './entered-maximum';
import type { PublishedCharge } from './published-charges';
import { withoutRifleMaxima, withRifleMaximum } from './rifle-maxima';
import type { StatedMaximum } from './stated-maxima';

// For which rifles a number of the book is that its owner enters at a load of one. Where it meets another number, both may be right.

/** The lines of the book that hold for these rounds, as they were entered for all rifles. */
const linesOf = (recipe: Recipe, { statedMaxima, publishedCharges }: LocalData): StatedMaximum[] => {
  const ids = linesFor(recipe, publishedCharges).map(({ planId }) => planId);
  return statedMaxima.filter(({ id }) => ids.includes(id));
};

const idsOf = (lines: readonly StatedMaximum[]) => lines.map(({ id }) => id);

const leastOf = (said: readonly Pick<StatedMaximum, 'mostGrains'>[]): number =>
  Math.min(...said.map(({ mostGrains }) => mostGrains));

/** The rifle of these rounds, where its line gives it another number than all others. */
const rifleApart = (recipe: Recipe, { publishedCharges }: LocalData): string | undefined =>
  linesFor(recipe, publishedCharges).find(({ onlyFor }) => onlyFor)?.onlyFor;

/** `mostGrains` for the rifle of these rounds alone. Where their line isn't in the book yet, that gives `othersGrains` for all others. */
export const withMaximumOfRifle =
  (recipe: Recipe, mostGrains: number, overrules?: string[], othersGrains = 0): DocumentChange =>
  (document) => {
    const known = linesOf(recipe, document);
    const lined = known.length > 0 ? document : withMaximumOfBook(recipe, othersGrains)(document);
    const lines = known.length > 0 ? known : lined.statedMaxima.slice(document.statedMaxima.length);
    const rifles = document.rifles.filter(({ id }) => id === recipe.rifleId);
    return withRiflesApart(lined, lines, rifles, () => ({ mostGrains, overrules }));
  };

const withRiflesApart = (
  document: LocalData,
  lines: readonly StatedMaximum[],
  rifles: readonly RifleProfile[],
  saidOf: (line: StatedMaximum) => Pick<StatedMaximum, 'mostGrains' | 'overrules'>,
): LocalData => ({
  ...document,
  rifleMaxima: lines
    .flatMap((line) => rifles.map((rifle) => ({ line, rifle })))
    .reduce(
      (all, { line, rifle }) => withRifleMaximum(all, line.id, rifle, saidOf(line)),
      document.rifleMaxima,
    ),
});

/** Takes back what holds for these rounds: first what their rifle may have more than others. */
export const withoutMaximum =
  (recipe: Recipe): DocumentChange =>
  (document) =>
    rifleApart(recipe, document)
      ? {
          ...document,
          rifleMaxima: withoutRifleMaxima(
            document.rifleMaxima,
            idsOf(linesOf(recipe, document)),
            (id) => id === recipe.rifleId,
          ),
        }
      : withMaximumOfBook(recipe, 0)(document);

/** What is left of these rounds without the maximum that holds for them. */
export function leftWithout(recipe: Recipe, document: LocalData): string {
  const lines = linesOf(recipe, document);
  const rifle = rifleApart(recipe, document);
  if (rifle) return `Without it, “${rifle}” is held to ${weighed(leastOf(lines))}, as all others are.`;
  const ofRifles = document.rifleMaxima.filter(
    ({ maximumId, mostGrains }) => mostGrains > 0 && idsOf(lines).includes(maximumId),
  );
  return [
    `Without it, your book says nothing of ${maximumIsFor(recipe)}.`,
    ...ofRifles.map((own) => `The ${weighed(own.mostGrains)} for “${own.rifle}” go with it.`),
  ].join(' ');
}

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

export function meantByMaximum(
  mostGrains: number,
  recipe: Recipe,
  document: LocalData,
  warned: WarnedRounds,
): Meant {
  const label = `It is ${weighed(mostGrains)}`.toUpperCase();
  const enter: MeantMaximum['enter'] = (overrules) => withMaximumOfBook(recipe, mostGrains, overrules);
  const lines = linesOf(recipe, document);
  const rifle = document.rifles.find(({ id }) => id === recipe.rifleId);
  if (lines.length === 0 || !rifle) return { ways: [{ label, enter }] };
  const least = leastOf(lines);
  const forAll: MeantMaximum = {
    label: `${weighed(mostGrains)} for all rifles`.toUpperCase(),
    enter: (overrules) => (known) =>
      enter(overrules)({ ...known, rifleMaxima: withoutRifleMaxima(known.rifleMaxima, idsOf(lines)) }),
  };
  if (isAboveMaximum(mostGrains, least)) {
    const enterApart: MeantMaximum['enter'] = (overrules) =>
      withMaximumOfRifle(recipe, mostGrains, overrules);
    if (rifleApart(recipe, document)) return { ways: [{ label, enter: enterApart }] };
    const said = linesFor(recipe, document.publishedCharges);
    const hasOthers = document.rifles.some(
      (other) =>
        other !== rifle && isPersonalItemVisible(other) && said.some(isPublishedFor(other.id, other.caliber)),
    );
    const forRifle = { label: labelFor(weighed(mostGrains), [rifle], document), enter: enterApart };
    return { ways: hasOthers ? [forRifle, forAll] : [{ label, enter }] };
  }
  // Nobody is asked of rifles for which nothing hangs on it.
  const held = warnedAnewBy(enter(), document, warned).filter((rounds) => rounds.recipe.rifleId !== rifle.id);
  const others = document.rifles.filter(({ id }) => held.some((rounds) => rounds.recipe.rifleId === id));
  if (others.length === 0) return { ways: [{ label, enter }] };
  const besideOthers: MeantMaximum = {
    label: labelFor(`${weighed(least)} stays`, others, document),
    enter: (overrules) => (known) =>
      enter(overrules)(withRiflesApart(known, lines, others, (line) => ({ mostGrains: line.mostGrains }))),
  };
  return {
    ways: [forAll, besideOthers],
    because: [
      `Until now, ${weighed(least)} was the most. For other rifles, these hold more than ${weighed(mostGrains)}:`,
      ...held.map(({ line }) => `• ${line}`),
    ].join('\n'),
  };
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
