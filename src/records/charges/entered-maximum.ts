import type { DocumentChange } from '../../document/document-store';
import { makeId } from '../../shared/ids';
import { textOf } from '../../shared/stored-values';
import { nowAfter, nowIso } from '../../shared/times';
import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { bulletWithWeight, isOfOneLine } from '../bullet-names';
import { chargeDoubt, valuesOfLoad } from '../plausible/plausible-load';
import { isOfCartridge } from './counting-maxima';
import { isAboveMaximum, knownCharge, type Published, type Recipe, saidWords } from './known-charge';
import { lowest } from './left-by-others';
import { isSurelyOne, powderKinship } from './powder-names';
import { type PublishedCharge, statementOf } from './published-charges';

// What the owner enters of their book, for the rounds at hand.

/** A maximum is of a powder behind a bullet in a cartridge: without their names it would hold nothing, and without a weight all of a line. */
export const canHaveMaximum = ({ powder, bullet, cartridge, bulletWeightGrains }: Recipe): boolean =>
  bulletWeightGrains > 0 && [powder, bullet, cartridge].every((name) => textOf(name).trim() !== '');

/** "Varget behind Sierra MatchKing 168 gr in .308 Winchester" */
export const maximumIsFor = (recipe: Recipe): string =>
  `${recipe.powder.trim()} behind ${bulletWithWeight(recipe)} in ${recipe.cartridge.trim()}`;

type Known = readonly PublishedCharge[];

const enteredIn = (published: Known) => published.filter((said) => said.isOfBook && !said.loadId);

/** All that was entered and holds for these rounds, also by a name that only may be theirs. */
const ofBook = (recipe: Recipe, published: Known) =>
  enteredIn(published).filter((said) => knownCharge(recipe, [said]).published !== undefined);

/** "Match" may be any maker's, "4831" one of two powders, and a rifle gets another barrel: what holds for these may be of other rounds. */
const isOfThese =
  ({ cartridge, powder, ...bullet }: Recipe) =>
  (said: PublishedCharge): boolean =>
    isOfCartridge(said, cartridge) &&
    said.bulletWeightGrains === bullet.bulletWeightGrains &&
    isOfOneLine(said, bullet) &&
    // Otherwise its owner has said that both are one.
    (isSurelyOne(said.powder, powder) || powderKinship(said.powder, powder) !== 'same');

/** What counts of it, in grains. It is drawn with each key: all are looked through at once. */
export const maximumOfBook = (recipe: Recipe, published: Known): number | undefined =>
  knownCharge(recipe, enteredIn(published)).published?.mostGrains;

/** What was entered for these very rounds, and can be corrected there. */
export const enteredMaximum = (recipe: Recipe, published: Known): number | undefined =>
  lowest(ofBook(recipe, published).filter(isOfThese(recipe)))?.mostGrains;

/** Why a maximum looks like a slip: it would let every charge through. */
export function maximumDoubt(grains: number, recipe: Recipe, published: Known): Doubt | undefined {
  const slip = chargeDoubt(grains, valuesOfLoad({ ...recipe }));
  if (slip) return slip;
  const held = ofBook(recipe, published).filter((said) => isAboveMaximum(grains, said.mostGrains));
  const isOwn = isOfThese(recipe);
  const other = lowest(held.filter((said) => !isOwn(said)));
  if (other) {
    const said = saidWords({ ...other, otherCartridge: other.cartridge });
    return { message: `${said} That may be the same, and goes on to hold for these, too.` };
  }
  const before = lowest(held);
  return (
    before && {
      message: `Until now, ${weighed(before.mostGrains)} was the most. Does your book give ${weighed(grains)} for ${maximumIsFor(recipe)}?`,
    }
  );
}

/** All that others give as less for the same rounds, the lowest first: each holds until their owner says otherwise. */
export function lowerOfOthers(grains: number, recipe: Recipe, published: Known): Published[] {
  const own = ofBook(recipe, published);
  const others = published.filter((said) => !own.includes(said));
  const { published: least } = knownCharge(recipe, others);
  if (!least || !isAboveMaximum(grains, least.mostGrains)) return [];
  const rest = others.filter((said) => statementOf(said) !== statementOf(least));
  return [least, ...lowerOfOthers(grains, recipe, rest)];
}

/** Keeps the most that the owner's book gives for these rounds, and what that overrules; 0 takes it back. */
export const withMaximumOfBook =
  (recipe: Recipe, mostGrains: number, overrules?: string[]): DocumentChange =>
  (document) => {
    const { statedMaxima, publishedCharges } = document;
    const entered = new Set(
      ofBook(recipe, publishedCharges)
        .filter(isOfThese(recipe))
        .map(({ planId }) => planId),
    );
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
