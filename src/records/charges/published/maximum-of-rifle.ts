import type { DocumentChange } from '../../../document/document-store';
import type { LocalData } from '../../../document/local-data';
import { weighed } from '../../../shared/units';
import type { RifleProfile } from '../../record-types';
import type { Recipe } from '../known-charge';
import { linesFor, maximumIsFor, withMaximumOfBook } from './entered-maximum';
import { withoutRifleMaxima, withRifleMaximum } from './rifle-maxima';
import type { StatedMaximum } from './stated-maxima';

// What the owner enters of their book for one rifle alone.

/** The lines of the book that hold for these rounds, as they were entered for all rifles. */
export const linesOf = (recipe: Recipe, { statedMaxima, publishedCharges }: LocalData): StatedMaximum[] => {
  const ids = linesFor(recipe, publishedCharges).map(({ planId }) => planId);
  return statedMaxima.filter(({ id }) => ids.includes(id));
};

export const idsOf = (lines: readonly StatedMaximum[]) => lines.map(({ id }) => id);

export const leastOf = (said: readonly Pick<StatedMaximum, 'mostGrains'>[]): number =>
  Math.min(...said.map(({ mostGrains }) => mostGrains));

/** The rifle of these rounds, where its line gives it another number than all others. */
export const rifleApart = (recipe: Recipe, { publishedCharges }: LocalData): string | undefined =>
  linesFor(recipe, publishedCharges).find(({ onlyFor }) => onlyFor)?.onlyFor;

/** What these lines give for one rifle alone; 0 where that is held to them as all others are. */
export const mostApart = (
  lines: readonly StatedMaximum[],
  rifleId: string,
  { rifleMaxima }: Pick<LocalData, 'rifleMaxima'>,
): number =>
  Math.max(
    0,
    ...rifleMaxima
      .filter((own) => own.rifleId === rifleId && !own.confirms && idsOf(lines).includes(own.maximumId))
      .map(({ mostGrains }) => mostGrains),
  );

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

export const withRiflesApart = (
  document: LocalData,
  lines: readonly StatedMaximum[],
  rifles: readonly RifleProfile[],
  saidOf: (line: StatedMaximum) => Pick<StatedMaximum, 'mostGrains' | 'overrules'>,
): LocalData => ({
  ...document,
  rifleMaxima: lines
    .flatMap((line) => rifles.map((rifle) => ({ line, rifle })))
    .reduce(
      (all, { line, rifle }) => withRifleMaximum(all, line.id, rifle.id, saidOf(line)),
      document.rifleMaxima,
    ),
});

/** These are held to their line, as all others are. */
export const withoutRiflesApart = (
  document: LocalData,
  lines: readonly StatedMaximum[],
  rifles: readonly RifleProfile[],
): LocalData => ({
  ...document,
  rifleMaxima: withoutRifleMaxima(document.rifleMaxima, idsOf(lines), ({ rifleId }) =>
    rifles.some(({ id }) => id === rifleId),
  ),
});

/** Whoever keeps to somebody else’s lower maximum takes back the higher one that they have typed, and what was overruled before. */
export const withMaximumAsBefore =
  (recipe: Recipe): DocumentChange =>
  (document) => {
    const lines = linesOf(recipe, document);
    if (lines.length === 0) return document;
    const apart = mostApart(lines, recipe.rifleId, document);
    const change = apart ? withMaximumOfRifle(recipe, apart) : withMaximumOfBook(recipe, leastOf(lines));
    return change(document);
  };

/** Takes back what holds for these rounds: first what their rifle may have more than others. */
export const withoutMaximum =
  (recipe: Recipe): DocumentChange =>
  (document) =>
    rifleApart(recipe, document)
      ? withoutRiflesApart(
          document,
          linesOf(recipe, document),
          document.rifles.filter(({ id }) => id === recipe.rifleId),
        )
      : withMaximumOfBook(recipe, 0)(document);

/** What is left of these rounds without the maximum that holds for them. */
export function leftWithout(recipe: Recipe, document: LocalData): string {
  const lines = linesOf(recipe, document);
  const rifle = rifleApart(recipe, document);
  if (rifle) return `Without it, “${rifle}” is held to ${weighed(leastOf(lines))}, too.`;
  const apart = document.rifles.flatMap(({ id, name }) => {
    const mostGrains = mostApart(lines, id, document);
    return mostGrains > 0 ? `The ${weighed(mostGrains)} for “${name}” go with it.` : [];
  });
  return [`Without it, your book says nothing of ${maximumIsFor(recipe)}.`, ...apart].join(' ');
}
