import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { remembered, rememberedBeside } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { nowAfter } from '../../shared/times';
import { weighed } from '../../shared/units';
import type { KeptAnswer } from '../../ui/form/fields';
import { PLAUSIBLE } from '../plausible/plausible';
import type { LoadProfile } from '../record-types';
import { aboveForOther, maximumNotice, openSlip, partedNotes, similarQuestion } from './charge-doubts';
import {
  comparedAlsoWith,
  isAboveMaximum,
  type KnownCharge,
  knownCharge,
  knownInAccount,
  type Maxima,
  type Recipe,
} from './known-charge';
import { mostFor, writtenAbove } from './most-for-rounds';
import { notedBelow, overruledBy, type WordsNotice } from './notes/noted-below';
import type { OwnRifles } from './notes/other-rifles';
import { type PublishedCharge, statementOf } from './published/published-charges';
import { asPartName, ownMaximumNotice } from './words-doubts';
import { aboveNotedNotices, namedNotices, unexplainedNotices } from './words-notices';

// What stands at a load wherever somebody may load or fire by it, and what its owner has compared.

type NamedLoad = Recipe &
  Partial<Pick<LoadProfile, 'id' | 'name' | 'notes' | 'primer' | 'brass' | 'wordsComparedWith'>>;

type OfRifles = OwnRifles['rifles'];

const knownBeside = remembered((publishedCharges: readonly PublishedCharge[]) =>
  remembered((load: Recipe) => knownCharge(load, publishedCharges)),
);

/** What a stored load's charge is held to: several notices of one card ask for it. */
export const knownOfStored = (load: Recipe, publishedCharges: readonly PublishedCharge[]): KnownCharge =>
  knownBeside(publishedCharges)(load);

/** What its words are read beside: "plus 2 gr" adds to the charge that it has. */
function knownOfWords(load: Recipe, publishedCharges: readonly PublishedCharge[]) {
  const known = knownOfStored(load, publishedCharges);
  return { ...known, loaded: known.ofLoad };
}

/** What a load's notes say of its own rounds, and where they give another rifle too much. */
const notesOf = (
  { notes }: NamedLoad,
  known: KnownCharge,
  publishedCharges: readonly PublishedCharge[],
  rifles: OfRifles,
) => partedNotes(textOf(notes), { ...known, ownRifles: { rifles, publishedCharges } });

/**
 * By which a load remembers that its owner stands by a name or notes that tell of more than is published. Empty where they don't, or where
 * its own charge is unknown or too much itself.
 */
function writtenKey(
  load: NamedLoad,
  publishedCharges: readonly PublishedCharge[],
  rifles: OfRifles = [],
): string {
  const known = knownOfWords(load, publishedCharges);
  if (!known.ofLoad || maximumNotice(known.ofLoad, known)) return '';
  const { own, above } = notesOf(load, known, publishedCharges, rifles);
  return [writtenAbove([load.name], known), writtenAbove([own], known), above]
    .flatMap((written) => (written ? `${written.charge} ${statementOf(written.most)}` : []))
    .join();
}

/** What a load's words are held to. */
type Known = [publishedCharges: readonly PublishedCharge[], rifles?: OfRifles];

/** Whether such words concern only those who load by them: whoever fires the rounds has the load's own charge. */
export function isWrittenKnowingly(load: NamedLoad, ...known: Known): boolean {
  const { wordsComparedWith = '' } = load;
  return wordsComparedWith !== '' && wordsComparedWith === writtenKey(load, ...known);
}

type Held = Pick<LocalData, 'publishedCharges' | 'rifles'> &
  Partial<Pick<LocalData, 'confirmedChanges' | 'notedMaxima'>>;

/** Cards are drawn with every change, and most changes say nothing of a charge. */
function rememberedOfLoad<Told = WordsNotice>(
  parts: readonly (keyof Held)[],
  work: (load: NamedLoad, document: Held) => Told[],
): typeof work {
  const told = rememberedBeside<Held, NamedLoad, Told[]>(parts, (document, load) => work(load, document));
  return (load, document) => told(document, load);
}

/** What a load’s words name in place of its own powder or bullet, though it holds too much for that. */
export const namedAtLoad = rememberedOfLoad(
  ['publishedCharges', 'rifles', 'confirmedChanges', 'notedMaxima'],
  (load, document) => {
    const known = besideNoted(load, document);
    return [
      ...namedNotices([textOf(load.name)], known),
      ...namedNotices([textOf(load.primer), textOf(load.brass)], asPartName(known)),
      ...namedNotices([textOf(load.notes)], { ...known, ownRifles: document }),
    ];
  },
);

/** What a load is held to, with all that was noted as the most and what its owner has answered. */
export function besideNoted(load: NamedLoad, { publishedCharges, confirmedChanges, notedMaxima }: Held) {
  const noted = { answers: confirmedChanges, maxima: notedMaxima, ownIds: [textOf(load.id)] };
  return { ...knownOfStored(load, publishedCharges), ...noted };
}

/** What its notes say of its own maximum. */
function ownMaximumOf(load: NamedLoad, document: Held) {
  const ownPowders = [...document.publishedCharges, ...(document.notedMaxima ?? [])].map(
    ({ powder }) => powder,
  );
  return ownMaximumNotice(textOf(load.notes), { ...besideNoted(load, document), ownPowders });
}

/** The lowest maximum that was noted elsewhere, or else by its own notes, where a load has more or tells of more. */
export const notedBelowLoad = rememberedOfLoad(
  ['publishedCharges', 'rifles', 'confirmedChanges', 'notedMaxima'],
  (load, document) => {
    const known = besideNoted(load, document);
    const noted = notedBelow(known.ofLoad, known);
    if (noted) return [noted];
    const told = [
      ...aboveNotedNotices([textOf(load.name)], known),
      ...aboveNotedNotices([textOf(load.notes)], { ...known, ownRifles: document }),
    ];
    return told.length > 0 ? told : [ownMaximumOf(load, document)?.question ?? []].flat();
  },
);

/** Each lower maximum in spite of which somebody has called a load's charge right. */
export const overruledAtLoad = rememberedOfLoad(
  ['publishedCharges', 'confirmedChanges', 'notedMaxima'],
  (load, document) => {
    const known = besideNoted(load, document);
    return [...overruledBy(known.ofLoad, known), ...[ownMaximumOf(load, document)?.overruled ?? []].flat()];
  },
);

/** Numbers in a load's words that may be more powder than it may have. */
export const unexplainedAtLoad = rememberedOfLoad(
  ['publishedCharges', 'rifles', 'confirmedChanges', 'notedMaxima'],
  (load, document) => {
    const known = besideNoted(load, document);
    return [
      ...unexplainedNotices([textOf(load.name)], known),
      ...unexplainedNotices([textOf(load.notes)], { ...known, ownRifles: document }),
    ];
  },
);

/** A charge that looks like a slip, and that nobody was asked about. */
export const slipAtLoad = rememberedOfLoad(
  ['publishedCharges', 'confirmedChanges', 'notedMaxima'],
  (load, document) => {
    const known = besideNoted(load, document);
    const words = textOf(load.id);
    const { message, instead, answer, needsUnit } = openSlip(known.ofLoad, { ...known, loadId: words }) ?? {};
    if (!message) return [];
    // "Grams?" and "Is a point missing?" ask for another one.
    const held = needsUnit ? `${known.ofLoad} ${needsUnit}` : weighed(known.ofLoad);
    const label = `${instead || answer ? 'NO' : 'YES'}, IT IS ${held.toUpperCase()}`;
    const isPossible = known.ofLoad <= PLAUSIBLE.powderChargeGrains.to;
    return [{ words, message, answers: isPossible ? [{ label, keeps: [message] }] : [] }];
  },
);

/** All that stands at a load until its owner has said that it is as recorded. */
export const askedAtLoad = (load: NamedLoad, document: Held): WordsNotice[] => [
  ...namedAtLoad(load, document),
  ...notedBelowLoad(load, document),
  ...unexplainedAtLoad(load, document),
  ...slipAtLoad(load, document),
];

/** Whether there is something at a load that its owner can say to have compared with what is published. */
export const isToCompare = (load: NamedLoad, ...known: Known): boolean =>
  comparisonOf(load, known[0]) !== undefined ||
  (writtenKey(load, ...known) !== '' && !isWrittenKnowingly(load, ...known));

/** What stands at a load whose name or notes tell of more than is published by now, for itself or for another rifle. */
export function loadWordsNotice(
  load: NamedLoad,
  publishedCharges: readonly PublishedCharge[],
  rifles: OfRifles,
): string {
  const known = knownOfWords(load, publishedCharges);
  const { own, above } = notesOf(load, known, publishedCharges, rifles);
  return (
    maximumNotice(0, known, [load.name, own]) ||
    (above ? `${aboveForOther(above)} by now. Do not load or fire by that.` : '')
  );
}

/** The same of a load, wherever somebody may load or choose by it. */
export function loadNotice(
  load: NamedLoad,
  publishedCharges: readonly PublishedCharge[],
  rifles: OwnRifles['rifles'] = [],
): string {
  const known = knownOfStored(load, publishedCharges);
  return (
    maximumNotice(load.powderChargeGrains, known) ||
    loadWordsNotice(load, publishedCharges, rifles) ||
    // These names have numbers of their own.
    maximumNotice(0, { ...known, onlyWithUnit: true }, [load.powder, load.primer, load.brass])
  );
}

/** So near to its maximum, a warm day is enough to go beyond. */
const HAIR = 0.99;

/** Whether a charge leaves nothing to its maximum, published or noted. It may stand, but nobody should begin with it. */
export function isAtMaximum(load: Recipe, maxima: Maxima): boolean {
  const { powderChargeGrains: grains } = load;
  return mostFor(knownInAccount(load, maxima)).some(
    ({ mostGrains }) => grains >= mostGrains * HAIR && !isAboveMaximum(grains, mostGrains),
  );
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
    const known: Known = [document.publishedCharges, document.rifles];
    const load = document.loads.find(({ id }) => id === loadId);
    if (!load || !isToCompare(load, ...known)) return document;
    const { key: comparedWith = load.comparedWith } = comparisonOf(load, known[0]) ?? {};
    const wordsComparedWith = writtenKey(load, ...known) || undefined;
    const compared = { ...load, comparedWith, wordsComparedWith, updatedAt: nowAfter(load.updatedAt) };
    return { ...document, loads: document.loads.map((each) => (each === load ? compared : each)) };
  };

/** A load that was just saved: where more powder, or another one, was typed, its owner has answered what there was to compare. */
export function asCompared<Load extends NamedLoad>(
  load: Load,
  stored: NamedLoad | undefined,
  ...known: Known
): Load {
  const isAsked =
    !stored ||
    load.powderChargeGrains > stored.powderChargeGrains ||
    (['powder', 'bullet'] as const).some((part) => load[part] !== stored[part]);
  const comparison = isAsked ? comparisonOf(load, known[0]) : undefined;
  const written = writtenKey(load, ...known);
  const isWrittenAnew = written !== '' && !(stored && written === writtenKey(stored, ...known));
  return {
    ...load,
    ...(comparison && { comparedWith: comparison.key }),
    ...(isWrittenAnew && { wordsComparedWith: written }),
  };
}
