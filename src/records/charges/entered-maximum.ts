import type { DocumentChange } from '../../document/document-store';
import { makeId } from '../../shared/ids';
import { textOf } from '../../shared/stored-values';
import { nowAfter, nowIso } from '../../shared/times';
import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { bulletWithWeight } from '../bullet-names';
import { chargeDoubt, valuesOfLoad } from '../plausible/plausible-load';
import { isAboveMaximum, knownCharge, type Recipe } from './known-charge';
import { lowest } from './left-by-others';
import type { PublishedCharge } from './published-charges';

// What the owner enters of their book, for the rounds at hand.

/** A maximum is of a powder behind a bullet in a cartridge: without their names it would hold nothing. */
export const canHaveMaximum = ({ powder, bullet, cartridge }: Recipe): boolean =>
  [powder, bullet, cartridge].every((name) => textOf(name).trim() !== '');

/** "Varget behind Sierra MatchKing 168 gr in .308 Winchester" */
export const maximumIsFor = (recipe: Recipe): string =>
  `${recipe.powder.trim()} behind ${bulletWithWeight(recipe)} in ${recipe.cartridge.trim()}`;

/** All that was entered for these rounds, also by another name of their parts. */
const ofBook = (recipe: Recipe, published: readonly PublishedCharge[]) =>
  published.filter(
    (said) => said.isOfBook && !said.loadId && knownCharge(recipe, [said]).published !== undefined,
  );

/** What counts of it, in grains. */
export const maximumOfBook = (recipe: Recipe, published: readonly PublishedCharge[]): number | undefined =>
  lowest(ofBook(recipe, published))?.mostGrains;

/** Why a maximum looks like a slip: it would let every charge through. */
export function maximumDoubt(
  grains: number,
  recipe: Recipe,
  published: readonly PublishedCharge[],
): Doubt | undefined {
  const slip = chargeDoubt(grains, valuesOfLoad({ ...recipe }));
  if (slip) return slip;
  const before = maximumOfBook(recipe, published);
  return before !== undefined && isAboveMaximum(grains, before)
    ? {
        message: `Until now, ${weighed(before)} was the most. Does your book give ${weighed(grains)} for ${maximumIsFor(recipe)}?`,
      }
    : undefined;
}

/** What others give as less for the same rounds, which holds until their owner says otherwise. */
export function lowerOfOthers(
  grains: number,
  recipe: Recipe,
  published: readonly PublishedCharge[],
): PublishedCharge | undefined {
  const own = ofBook(recipe, published);
  const { published: others } = knownCharge(
    recipe,
    published.filter((said) => !own.includes(said)),
  );
  return others && isAboveMaximum(grains, others.mostGrains) ? others : undefined;
}

/** Keeps the most that the owner's book gives for these rounds, and what that overrules; 0 takes it back. */
export const withMaximumOfBook =
  (recipe: Recipe, mostGrains: number, overrules?: string[]): DocumentChange =>
  (document) => {
    const { statedMaxima, publishedCharges } = document;
    const entered = new Set(ofBook(recipe, publishedCharges).map(({ planId }) => planId));
    const isNew = entered.size === 0 && mostGrains > 0;
    const { rifleId, cartridge, bullet, bulletWeightGrains, powder } = recipe;
    const rounds = { rifleId, cartridge, bullet, bulletWeightGrains, powder };
    return {
      ...document,
      statedMaxima: [
        ...statedMaxima.map((each) =>
          entered.has(each.id) && (each.mostGrains !== mostGrains || overrules)
            ? { ...each, mostGrains, overrules, updatedAt: nowAfter(each.updatedAt) }
            : each,
        ),
        ...(isNew ? [{ ...rounds, mostGrains, overrules, id: makeId('maximum'), updatedAt: nowIso() }] : []),
      ],
    };
  };
