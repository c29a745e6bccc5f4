import type { DocumentChange } from '../../../document/document-store';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { makeId } from '../../../shared/ids';
import { textOf } from '../../../shared/stored-values';
import { nowAfter, nowIso } from '../../../shared/times';
import { weighed } from '../../../shared/units';
import { type Doubt, textField } from '../../../ui/form/fields';
import { askingInstead } from '../../../ui/form/typed-unit';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { bulletWithWeight, isOfOneLine, isOneBullet } from '../../parts/bullet-names';
import { memberOf } from '../../parts/made-with';
import { isAmong } from '../../parts/part-names';
import { doubtOf } from '../../plausible/plausible';
import { chargeDoubt, isNoCharge, valuesOfLoad } from '../../plausible/plausible-load';
import { farLessDoubt } from '../charge-slips';
import {
  isAboveMaximum,
  knownCharge,
  type Recipe,
  type Said,
  saidBelow,
  surelyPublished,
} from '../known-charge';
import { saidWords } from '../maximum-in-words';
import { isSurelyOne, powderKinship } from '../names/powder-names';
import { whichPowder } from '../names/which-powder';
import { isLineInDoubt, isOfCartridge, isPublishedFor } from './counting-maxima';
import { lowest, moreForHeavier, TO_MAXIMA } from './left-by-others';
import type { PublishedCharge } from './published-charges';
import { publishedInRifle, withoutRifleMaxima, withRifleMaximum } from './rifle-maxima';
import { type StatedMaximum, toldByBook } from './stated-maxima';
import { statementOf } from './statement-of';

// What the owner enters of their book, for the rounds at hand.

/** A maximum is of a powder behind a bullet in a cartridge: without their names it would hold nothing, and without a weight all of a line. */
export const canHaveMaximum = ({ powder, bullet, cartridge, bulletWeightGrains }: Recipe): boolean =>
  bulletWeightGrains > 0 && [powder, bullet, cartridge].every((name) => textOf(name).trim() !== '');

/** A form that has a way to enter it leads there as to one of its fields. */
export const PUBLISHED_MAXIMUM = textField('publishedMaximum', 'Published maximum');

/** "Varget behind Sierra MatchKing 168 gr in .308 Winchester" */
export const maximumIsFor = (recipe: Recipe): string =>
  `${recipe.powder.trim()} behind ${bulletWithWeight(recipe)} in ${recipe.cartridge.trim()}`;

type Known = readonly PublishedCharge[];

type Stated = Pick<LocalData, 'statedMaxima' | 'publishedCharges'>;

const enteredIn = (published: Known) =>
  published.filter((said) => said.isOfBook && !said.loadId && !said.enteredFor);

/** All that was entered and holds for these rounds, also by a name that only may be theirs. */
const ofBook = (recipe: Recipe, published: Known) =>
  enteredIn(publishedInRifle(published, recipe.rifleId)).filter(
    (said) => knownCharge(recipe, [said]).published !== undefined,
  );

/** "Match" may be any maker's, "4831" one of two powders, and a rifle gets another barrel: what holds for these may be of other rounds. */
const isOfThese =
  ({ cartridge, powder, ...bullet }: Recipe) =>
  (said: PublishedCharge): boolean =>
    isOfCartridge(said, cartridge) &&
    said.bulletWeightGrains === bullet.bulletWeightGrains &&
    isOfOneLine(said, bullet) &&
    // Whoever has said that two names mean one powder may have pressed the wrong key: each keeps its own number.
    isSurelyOne(said.powder, powder);

/** What counts of it, in grains. It is drawn with each key: all are looked through at once. */
export const maximumOfBook = (recipe: Recipe, published: Known): number | undefined =>
  surelyPublished(knownCharge(recipe, enteredIn(published)))?.mostGrains;

/** The lines of the book that were entered for these very rounds, and can be corrected there. */
export const linesFor = (recipe: Recipe, published: Known): Known =>
  ofBook(recipe, published).filter(isOfThese(recipe));

export const enteredMaximum = (recipe: Recipe, published: Known): PublishedCharge | undefined =>
  lowest(linesFor(recipe, published));

/** What was entered for these rounds and taken back since. */
export const takenBack = (recipe: Recipe, stated: Stated['statedMaxima']): Known =>
  ofBook(
    recipe,
    toldByBook(stated.map((each) => ({ ...each, mostGrains: each.tookBackGrains ?? 0 }))),
  ).filter(isOfThese(recipe));

export const ENTER_MAXIMUM = 'Enter the charge from your book.';

/** Why a number is in no book as the most for these rounds: their case holds less, or it drives no bullet out of the barrel. */
export function impossibleMaximum(grains: number, recipe: Recipe): Doubt | undefined {
  const { cartridge } = recipe;
  const slip = chargeDoubt(grains, valuesOfLoad({ ...recipe }));
  const isMeantAsLess = Number(slip?.instead) < grains;
  const isPossible =
    !doubtOf('powderChargeGrains', grains) && !isNoCharge(grains, { cartridge }) && !isMeantAsLess;
  const doubt = isPossible ? undefined : slip;
  return doubt?.instead ? doubt : doubt && { message: askingInstead(doubt.message, ENTER_MAXIMUM) };
}

/** Why a maximum looks like a slip: it would let every charge through. */
export function maximumDoubt(
  grains: number,
  recipe: Recipe,
  { publishedCharges: published, statedMaxima }: Stated,
): Doubt | undefined {
  const slip = chargeDoubt(grains, valuesOfLoad({ ...recipe }));
  if (slip) return slip;
  const held = ofBook(recipe, published).filter((said) => isAboveMaximum(grains, said.mostGrains));
  // What is corrected is corrected by each of its names.
  const lines = linesFor(recipe, published).map(({ planId }) => planId);
  const isOwn = ({ planId }: PublishedCharge) => lines.includes(planId);
  // For which cartridge one was looked up is asked about at the load.
  const isInDoubt = isLineInDoubt(recipe.rifleId, recipe.cartridge);
  const other = lowest(held.filter((said) => !isOwn(said) && !isInDoubt(said)));
  if (other) {
    const said = saidWords({ ...other, otherCartridge: other.cartridge });
    return { message: `${said} That may be the same, and goes on to hold for these, too.` };
  }
  const hasOwn = lines.length > 0;
  const before = lowest(hasOwn ? held : takenBack(recipe, statedMaxima));
  const question = `Does your book give ${weighed(grains)} for ${maximumIsFor(recipe)}?`;
  if (before && isAboveMaximum(grains, before.mostGrains)) {
    const since = hasOwn ? 'Until now' : 'Before you deleted it';
    return { message: `${since}, ${weighed(before.mostGrains)} was the most. ${question}` };
  }
  const own = recipe.powderChargeGrains;
  if (farLessDoubt(own, grains, '')) {
    return { message: `These rounds have ${weighed(own)}, far less than that. ${question}` };
  }
  // Somebody else’s lower one for the same is asked about as that.
  if (hasOwn || lowerOfOthers(grains, recipe, published).length > 0) return undefined;
  const against = saidAgainst({ ...recipe, planId: '', plan: '', mostGrains: grains }, published);
  return against && { message: `${saidWords(against)} ${question}` };
}

/**
 * The rounds of the maximum that was entered last, where it is as much behind the same bullet: their powder was perhaps corrected since, and
 * has left it behind. It hasn't where it holds for these, too, or for any load but the one that is being edited.
 */
export function leftBehind(
  grains: number,
  recipe: Recipe,
  { statedMaxima, publishedCharges, loads }: Stated & Pick<LocalData, 'loads'>,
  editedId?: string,
): Recipe | undefined {
  const [last] = [...statedMaxima].sort((one, other) => (one.updatedAt < other.updatedAt ? 1 : -1));
  if (
    last?.mostGrains !== grains ||
    !isSameCartridge(last.cartridge, recipe.cartridge) ||
    !isOneBullet(last, recipe) ||
    powderKinship(last.powder, recipe.powder) === 'same'
  )
    return undefined;
  const said = publishedCharges.filter(({ planId }) => planId === last.id);
  const users = loads.filter((load) => load.id !== editedId && isPersonalItemVisible(load));
  const isInUse = [recipe, ...users].some((each) => knownCharge(each, said).published);
  return isInUse ? undefined : { ...last, powderChargeGrains: 0 };
}

/** What is known against a maximum that is entered, by the rule that every typed charge is held to. */
export function saidAgainst(entered: PublishedCharge, all: Known): Said | undefined {
  const published = publishedInRifle(all, entered.rifleId);
  const kinOf = whichPowder(entered.powder);
  // A powder that has its own maximum by now, and looks like no other, or was said to be none, is known: one of N 135 says nothing of N 150.
  const isInDoubt = isLineInDoubt(entered.rifleId, entered.cartridge);
  const meant = published.filter((said) => ['same', 'alike'].includes(kinOf(said)) && !isInDoubt(said));
  const known = knownCharge({ ...entered, powderChargeGrains: 0 }, meant, TO_MAXIMA);
  const below = saidBelow(entered.mostGrains, known);
  if (below) return below;
  // Another one gives no more for the same: its owner was asked.
  if (known.published && known.published.mostGrains <= entered.mostGrains) return undefined;
  const ofPowder = meant.filter(
    (said) =>
      isPublishedFor(entered.rifleId, entered.cartridge)(said) &&
      powderKinship(said.powder, entered.powder) === 'same',
  );
  // What gave way to a lower one for the same bullet says nothing any more.
  const counting = ofPowder.filter(
    (said) => !ofPowder.some((other) => other.mostGrains < said.mostGrains && isOneBullet(other, said)),
  );
  return moreForHeavier(counting, entered);
}

/** All that others give as less for the same rounds, the lowest first: each holds until their owner says otherwise. */
export function lowerOfOthers(grains: number, recipe: Recipe, all: Known): PublishedCharge[] {
  const published = publishedInRifle(all, recipe.rifleId);
  const own = ofBook(recipe, published);
  const settled = own.flatMap(({ onlyFor, overrules = [] }) => (onlyFor ? overrules : []));
  const others = published.filter((said) => !own.includes(said) && !settled.includes(statementOf(said)));
  const { published: least } = knownCharge(recipe, others);
  if (!least || !isAboveMaximum(grains, least.mostGrains)) return [];
  const rest = others.filter((said) => statementOf(said) !== statementOf(least));
  return [least, ...lowerOfOthers(grains, recipe, rest)];
}

/** The records that bear the names of a recipe's powder and bullet. */
const partsCalledIn = (recipe: Recipe, parts: LocalData['components']): string[] =>
  parts
    .filter((part) => {
      const member = memberOf(part);
      return (member === 'powder' || member === 'bullet') && isAmong([part.name], recipe[member]);
    })
    .map(({ id }) => id);

/** Keeps the most that the owner's book gives for these rounds; 0 takes it back. What that overrules, it does for their own rifle. */
export const withMaximumOfBook =
  (recipe: Recipe, mostGrains: number, overrules?: string[]): DocumentChange =>
  (document) => {
    const { statedMaxima, publishedCharges } = document;
    const entered = new Map(linesFor(recipe, publishedCharges).map((said) => [said.planId, said]));
    /** It keeps the names that it was entered for, unless its owner has said since for which it was looked up. */
    const namesOf = (each: StatedMaximum): Pick<StatedMaximum, 'cartridge' | 'powder' | 'bullet'> => {
      const said = entered.get(each.id);
      const { cartridge, powder, bullet } = said && !said.isOtherName ? said : each;
      return { cartridge, powder, bullet };
    };
    const { rifleId, cartridge, bullet, bulletWeightGrains, powder } = recipe;
    const rounds = { rifleId, cartridge, bullet, bulletWeightGrains, powder };
    const partIds = partsCalledIn(recipe, document.components);
    // Whoever enters the same again once a higher one was confirmed says that it counts after all.
    const isSetAside = (each: StatedMaximum) =>
      toldByBook([each]).some((said) =>
        publishedCharges.some(({ overrules: aside }) => aside?.includes(statementOf(said))),
      );
    const corrected = statedMaxima.map((each) =>
      entered.has(each.id) && (each.mostGrains !== mostGrains || each.overrules || isSetAside(each))
        ? {
            ...each,
            ...namesOf(each),
            mostGrains,
            overrules: undefined,
            partIds: [...new Set([...(each.partIds ?? []), ...partIds])],
            tookBackGrains: mostGrains ? undefined : each.mostGrains,
            besideGrains: undefined,
            updatedAt: nowAfter(each.updatedAt),
          }
        : each,
    );
    const isNew = entered.size === 0 && mostGrains > 0;
    const added = isNew
      ? [{ ...rounds, partIds, mostGrains, id: makeId('maximum'), updatedAt: nowIso() }]
      : [];
    const lines = [...corrected.filter(({ id }) => entered.has(id)), ...added];
    // It holds for this rifle, too, and for all that had less.
    const left = withoutRifleMaxima(
      document.rifleMaxima,
      [...entered.keys()],
      (own) => own.rifleId === rifleId || (!own.confirms && own.mostGrains <= mostGrains),
    );
    return {
      ...document,
      statedMaxima: [...corrected, ...added],
      rifleMaxima: toldByBook(lines)
        .filter((line) => line.rifleId !== rifleId || overrules?.length)
        .reduce(
          (all, line) =>
            withRifleMaximum(all, line.planId, rifleId, { mostGrains, overrules, confirms: line.id }),
          left,
        ),
    };
  };
