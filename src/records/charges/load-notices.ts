import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { remembered, rememberedBeside } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { nowAfter } from '../../shared/times';
import { weighed } from '../../shared/units';
import type { KeptAnswer } from '../../ui/form/fields';
import { PLAUSIBLE } from '../plausible/plausible';
import type { LoadProfile } from '../record-types';
import { comparedNotice, maximumNotice, similarQuestion } from './charge-doubts';
import { openSlip } from './charge-slips';
import { comparedAlsoWith } from './compared-maxima';
import {
  isAboveMaximum,
  type KnownCharge,
  knownCharge,
  knownInAccount,
  type Maxima,
  type Recipe,
} from './known-charge';
import { openNotes } from './open-notes';
import type { PublishedCharge } from './published/published-charges';
import { aboveNotice, mostFor, type WordsNotice, withPowderOfWords, writtenAbove } from './words';

// What stands at a load wherever somebody may load or fire by it, and what its owner has compared.

type NamedLoad = Recipe &
  Partial<Pick<LoadProfile, 'id' | 'name' | 'notes' | 'primer' | 'brass' | 'wordsComparedWith'>>;

const knownBeside = remembered((publishedCharges: readonly PublishedCharge[]) =>
  remembered((load: Recipe) => knownCharge(load, publishedCharges)),
);

/** What a stored load's charge is held to: several notices of one card ask for it. */
export const knownOfStored = (load: Recipe, publishedCharges: readonly PublishedCharge[]): KnownCharge =>
  knownBeside(publishedCharges)(load);

/** All of a load that somebody may load by. */
const wordsOf = ({ name, notes, powder, primer, brass }: NamedLoad): string[] =>
  [name, notes, powder, primer, brass].map(textOf);

/** What is in the rounds of a load: some people write all of it into its name or notes. */
export const recipeBesideWords = (load: NamedLoad, publishedCharges: readonly PublishedCharge[]): Recipe =>
  withPowderOfWords(wordsOf(load).join(' '), load, publishedCharges);

/** Where no charge is recorded, whoever loads or fires goes by the one in these words. */
function noticeOfWordsAlone(load: NamedLoad, publishedCharges: readonly PublishedCharge[]): string {
  const known = knownCharge(recipeBesideWords(load, publishedCharges), publishedCharges);
  const above = writtenAbove(wordsOf(load), { ...known, published: mostFor(known), onlyWithUnit: true });
  return above ? aboveNotice(above) : '';
}

/**
 * By which a load remembers that its owner stands by a name or notes that tell of more than is published, whoever says the same number later.
 * Empty where they don't, or where its own charge is unknown or too much itself.
 */
function writtenKey(load: NamedLoad, publishedCharges: readonly PublishedCharge[]): string {
  const known = knownOfStored(load, publishedCharges);
  if (!known.ofLoad || maximumNotice(known.ofLoad, known)) return '';
  return wordsOf(load)
    .flatMap((words) => writtenAbove([words], known) ?? [])
    .map(({ charge, most }) => `${charge} ${most.mostGrains}`)
    .join();
}

/** Whether such words concern only those who load by them: whoever fires the rounds has the load's own charge. */
export function isWrittenKnowingly(load: NamedLoad, publishedCharges: readonly PublishedCharge[]): boolean {
  const { wordsComparedWith = '' } = load;
  return wordsComparedWith !== '' && wordsComparedWith === writtenKey(load, publishedCharges);
}

type Held = Pick<LocalData, 'publishedCharges'> & Partial<Pick<LocalData, 'confirmedChanges'>>;

/** Cards are drawn with every change, and most changes say nothing of a charge. */
function rememberedOfLoad<Told = WordsNotice>(
  parts: readonly (keyof Held)[],
  work: (load: NamedLoad, document: Held) => Told[],
): typeof work {
  const told = rememberedBeside<Held, NamedLoad, Told[]>(parts, (document, load) => work(load, document));
  return (load, document) => told(document, load);
}

/** What a load is held to, with what its owner has answered. */
const besideAnswers = (
  load: NamedLoad,
  { publishedCharges, confirmedChanges: answers }: Held,
): KnownCharge => ({
  ...knownOfStored(load, publishedCharges),
  answers,
});

/** What a load’s words may mean: more powder than is published, or another powder or bullet, for which it has too much. */
export const notedAtLoad = rememberedOfLoad(['publishedCharges', 'confirmedChanges'], (load, document) => {
  const known = besideAnswers(load, document);
  // A charge that is plainly written there is told, and compared, by itself.
  const words = [load.name, load.notes].map(textOf).filter((text) => !writtenAbove([text], known));
  return openNotes(words, known);
});

/** A charge that looks like a slip, and that nobody was asked about. */
export const slipAtLoad = rememberedOfLoad(['publishedCharges', 'confirmedChanges'], (load, document) => {
  const known = besideAnswers(load, document);
  const words = textOf(load.id);
  const { message, instead, answer, needsUnit } = openSlip(known.ofLoad, { ...known, loadId: words }) ?? {};
  if (!message) return [];
  // "Grams?" and "Is a point missing?" ask for another one.
  const held = needsUnit ? `${known.ofLoad} ${needsUnit}` : weighed(known.ofLoad);
  const label = `${instead || answer ? 'NO' : 'YES'}, IT IS ${held.toUpperCase()}`;
  const isPossible = known.ofLoad <= PLAUSIBLE.powderChargeGrains.to;
  return [{ words, message, answers: isPossible ? [{ label, keeps: [message] }] : [] }];
});

/** All that stands at a load until its owner has said that it is as recorded. */
export const askedAtLoad = (load: NamedLoad, document: Held): WordsNotice[] => [
  ...notedAtLoad(load, document),
  ...slipAtLoad(load, document),
];

/** Whether there is something at a load that its owner can say to have compared with what is published. */
export const isToCompare = (load: NamedLoad, publishedCharges: readonly PublishedCharge[]): boolean =>
  comparisonOf(load, publishedCharges) !== undefined ||
  (writtenKey(load, publishedCharges) !== '' && !isWrittenKnowingly(load, publishedCharges));

/**
 * What stands at a load whose charge or words tell of more than is published by now, wherever somebody may load or choose by it. Once its
 * owner has said what the charge is, a number without a unit in its notes measures something else.
 */
export function loadNotice(load: NamedLoad, publishedCharges: readonly PublishedCharge[]): string {
  const { powderChargeGrains: grains, notes, ...others } = load;
  if (!grains) return noticeOfWordsAlone(load, publishedCharges);
  const known = knownOfStored(load, publishedCharges);
  const onlyWithUnit = isWrittenKnowingly(load, publishedCharges);
  return (
    maximumNotice(grains, known, wordsOf({ ...others, powderChargeGrains: grains })) ||
    maximumNotice(grains, { ...known, onlyWithUnit }, [notes])
  );
}

/** What a load's charge is more than, though somebody has compared the two. */
export const comparedAtLoad = (load: NamedLoad, document: Held): string =>
  comparedNotice(load.powderChargeGrains, besideAnswers(load, document));

/** So near to its maximum, a warm day is enough to go beyond. */
const HAIR = 0.99;

/** Whether a charge leaves nothing to its maximum. It may stand, but nobody should begin with it. */
export function isAtMaximum(load: Recipe, maxima: Maxima): boolean {
  const { powderChargeGrains: grains } = load;
  const { mostGrains = 0 } = mostFor(knownInAccount(load, maxima)) ?? {};
  return mostGrains > 0 && grains >= mostGrains * HAIR && !isAboveMaximum(grains, mostGrains);
}

interface Comparison {
  key: string;
  message: string;
  /** Where its owner is asked which powder or bullet the load's name for its own means. */
  answers?: readonly KeptAnswer[];
  /** Beside them, the two may have been compared. */
  kept?: string;
}

/**
 * What is to be compared with a load's charge before anybody loads or fires it: a plan that may mean the same powder gives less. Whoever
 * types such a charge is asked; one that came by a file, or was there before the plan, is told of until its owner has looked.
 */
export function comparisonOf(
  load: Recipe,
  publishedCharges: readonly PublishedCharge[],
): Comparison | undefined {
  const known = knownOfStored(load, publishedCharges);
  const { similar } = known;
  if (!similar?.isClose || similar.isSettled) return undefined;
  const question = similarQuestion(load.powderChargeGrains, known);
  return question && { key: comparedAlsoWith(load, similar), ...question };
}

/** Keeps that the owner has compared a load's charge. */
export const withCompared =
  (loadId: string): DocumentChange =>
  (document) => {
    const { publishedCharges } = document;
    const load = document.loads.find(({ id }) => id === loadId);
    if (!load || !isToCompare(load, publishedCharges)) return document;
    const { key: comparedWith = load.comparedWith } = comparisonOf(load, publishedCharges) ?? {};
    const wordsComparedWith = writtenKey(load, publishedCharges) || undefined;
    const compared = { ...load, comparedWith, wordsComparedWith, updatedAt: nowAfter(load.updatedAt) };
    return { ...document, loads: document.loads.map((each) => (each === load ? compared : each)) };
  };

/** A load that was just saved: where more powder, or another one, was typed, its owner has answered what there was to compare. */
export function asCompared<Load extends NamedLoad>(
  load: Load,
  stored: NamedLoad | undefined,
  publishedCharges: readonly PublishedCharge[],
): Load {
  const isAsked =
    !stored ||
    load.powderChargeGrains > stored.powderChargeGrains ||
    (['powder', 'bullet'] as const).some((part) => load[part] !== stored[part]);
  const comparison = isAsked ? comparisonOf(load, publishedCharges) : undefined;
  const written = writtenKey(load, publishedCharges);
  const isWrittenAnew = written !== '' && !(stored && written === writtenKey(stored, publishedCharges));
  return {
    ...load,
    ...(comparison && { comparedWith: comparison.key }),
    ...(isWrittenAnew && { wordsComparedWith: written }),
  };
}
