import type { Question } from '../../core/asking';
import { partedNotes } from '../../records/charges/charge-doubts';
import { type KnownBesideWords, saidMost, writtenAbove } from '../../records/charges/most-for-rounds';
import { powderLotsIn, withoutOwnLabel } from '../../records/charges/names/own-label';
import { isWordOfAny, otherPowderIn, withLot } from '../../records/charges/names/powder-names';
import { isAnsweredBy, isKept } from '../../records/charges/notes/answered-notes';
import { withoutBook } from '../../records/charges/notes/lower-maximum';
import { withoutOthers } from '../../records/charges/notes/said-of-rounds';
import { mayTellOfCharge, tellsOfCharge } from '../../records/charges/notes/told-of-charge';
import { chargeBeside } from '../../records/charges/numbers/charge-words';
import { unexplainedAbove } from '../../records/charges/numbers/unexplained-numbers';
import { namedDoubt, notesDoubt } from '../../records/charges/words-doubts';
import { textOf } from '../../shared/stored-values';
import { isSameLot } from '../model/analysis/one-lot';
import { answersOfHeld, isSaidOfHeld, questionOfHeld } from '../model/plans/held-question';
import { withPowderByNow } from '../model/plans/powder';
import {
  boxText,
  chargeLine,
  chargesText,
  inEachRound,
  isDummy,
  type RoundCharge,
  roundCharges,
  unloadedText,
} from '../model/plans/round-charge';
import { noteAboveMaximum } from '../model/plans/same-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { ownRunLabel } from '../model/runs/runs';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import { aboveNoted } from './above-noted';
import { asOfRounds, knownBeside } from './kept-words';
import { latestLimits, type RevisionAtHand } from './limits';
import { aboveMaximum, loadedFrom, roundsByNow } from './loaded-boxes';
import { plannedPowder } from './loaded-lots';
import { type PlanAtHand, profileOf } from './plan-words';
import { lotAsked } from './powder-as-lot';
import { knownOfRounds, powdersOfPlans } from './published-by-plans';

// What is asked before boxes count as loaded. The button that confirms them says what they hold, so a note is worth a question only where it
// hints at something else, or has words that nobody here knows.

/** What is confirmed of a box. */
export interface LoadedRounds {
  rounds: number | null;
  notes: string;
  /** Of their powder, where it is another one than planned. */
  lot?: string;
}

export interface Asked {
  question: Question;
  notes: readonly string[];
  /** What the account keeps once it is answered. A warning is given at each box. */
  answers: readonly string[];
}

type Box = Pick<DevelopmentBatch, 'testPointId' | 'confirmations'> &
  Partial<Pick<DevelopmentBatch, 'intendedRounds'>>;

type BoxesAtHand = RevisionAtHand & {
  step: DevelopmentStep | null;
  snapshot: Partial<Pick<LoadDevelopmentSnapshot, 'developmentBatches' | 'runs'>>;
};

type BoxesInStep = BoxesAtHand & { step: DevelopmentStep };

/** The button that confirms boxes says what they hold, whatever is noted there in whichever language. */
export function withCharges(label: string, rounds: readonly RoundCharge[]): string {
  const charges = chargesText(rounds);
  return charges ? `${label}: ${inEachRound(charges, rounds).toUpperCase()}` : label;
}

/** Whatever is asked of rounds says how much of which powder is meant. */
const questionOf = (
  rounds: readonly RoundCharge[],
  message: string,
  isDoubtful: boolean,
  held = chargesText(rounds),
): Question => ({
  title: `Is it ${inEachRound(held, rounds)}?`,
  message,
  confirm: `YES, ${held.toUpperCase()}`,
  cancel: 'DON’T CONFIRM',
  ...(isDoubtful && { isDestructive: true, isCancelFirst: true }),
});

/**
 * The boxes of the plan with the same charge of the same powder. A run that is repeated has boxes of its own, and a note that says nothing of
 * powder says no more there.
 */
function boxesAlike({ plan, snapshot }: BoxesAtHand, round: RoundCharge): DevelopmentBatch[] {
  const { developmentBatches = [], runs = [], revisions } = snapshot;
  return developmentBatches.filter(({ planId, runId, testPointId }) => {
    const { revision, step } = planId === plan.id ? loadedFrom(runId, { runs, revisions }) : {};
    const loaded = revision && step && roundCharges(withPowderByNow(revision, snapshot.powders), step);
    const other = loaded?.find(({ point }) => point.id === testPointId);
    return other && chargeLine(other) === chargeLine(round);
  });
}

/**
 * Whether the same note was answered for when these boxes were confirmed. Another maximum is another question, and what other plans and
 * phones say has no time: where that counts, it is asked anew.
 */
function isAnswered(
  place: RevisionAtHand,
  boxes: readonly Box[],
  { rounds }: LoadedRounds,
  covers: (former: string) => boolean,
  maximumIn: (place: RevisionAtHand) => DevelopmentQuantity | null | undefined,
): boolean {
  const most = maximumIn(place)?.canonicalDecimal;
  const mostAt = (time: string) => {
    const revisions = place.snapshot.revisions.filter(({ createdAt }) => createdAt <= time);
    const snapshot = { ...place.snapshot, revisions, begun: undefined, elsewhere: undefined };
    return maximumIn({ ...place, snapshot })?.canonicalDecimal;
  };
  return boxes.some(({ confirmations }) =>
    confirmations.some(
      (said) =>
        covers(said.notes) &&
        said.actualRoundsLoaded >= (rounds ?? Number.POSITIVE_INFINITY) &&
        mostAt(said.loadedAt) === most,
    ),
  );
}

/** What a note on loaded rounds is read with: at one test point, or above them all. */
export function besideRounds(
  notes: string,
  place: RevisionAtHand,
  rounds: readonly RoundCharge[],
  pointId = '',
): KnownBesideWords {
  const own = profileOf(place);
  const known = own ? knownOfRounds(own, place.snapshot, place.revision) : {};
  return knownBeside(notes, rounds, pointId, known, true);
}

/** A powder of the cabinet, of which no plan says what is published. */
function namesPowderInUse(notes: string, { snapshot }: PlanAtHand, { powder = '', of }: KnownBesideWords) {
  const { shown = '' } = otherPowderIn(withoutOthers(notes), [powder], snapshot.powdersInUse ?? []) ?? {};
  // Makers of powder make bullets, too.
  return shown !== '' && !isWordOfAny([textOf(of?.recipe.bullet)])(shown.toLowerCase());
}

/** What else is in the rounds. */
function partsOfRounds({ revision }: RevisionAtHand, { of }: KnownBesideWords): string[] {
  const { primer, brass } = revision.fixedRecipe;
  const { bullet, cartridge } = of?.recipe ?? {};
  return [primer, brass, bullet, of?.bulletName, cartridge].map(textOf);
}

/** Whether a note hints at something else than the planned charge, or can't be read. */
export const isDoubtful = (
  notes: string,
  place: RevisionAtHand,
  beside: KnownBesideWords,
  grains = 0,
  judge = mayTellOfCharge,
): boolean =>
  notes.trim() !== '' &&
  (judge(
    withoutOwnLabel(notes, beside),
    [...powdersOfPlans(place.snapshot), beside.powder ?? ''],
    grains,
    partsOfRounds(place, beside),
  ) ||
    unexplainedAbove(notes, beside) !== undefined ||
    namesPowderInUse(notes, place, beside) ||
    notesDoubt(notes, { ...beside, onlyWithUnit: true }) !== undefined);

const noted = (notes: string): string => `Your note says “${notes.trim()}”.`;

/** Too much for the powder or bullet that a note names; empty where it names none. */
function namedNoted(notes: string, beside: KnownBesideWords): string {
  const doubt = namedDoubt(notes, beside);
  return doubt ? `${noted(notes)} ${doubt.message}` : '';
}

/** What in a note is more than may be loaded: by its numbers, or because of the powder or bullet that it names. */
function tooMuchNoted(
  notes: string,
  { charge, powder: planned, limits: { publishedMaxCharge: maximum } }: RoundCharge,
  beside: KnownBesideWords,
): string {
  const weight = maximum && noteAboveMaximum(notes, charge, maximum, planned);
  const written = weight
    ? { charge: weight, most: { mostGrains: grainsOf(maximum) } }
    : writtenAbove([notes], { ...beside, onlyWithUnit: true });
  return [
    written &&
      `Your note says “${written.charge}”, and ${saidMost(written.most)}. Don’t fire rounds that hold more: take them apart and load them anew.`,
    namedNoted(notes, beside),
  ]
    .filter(Boolean)
    .join('\n');
}

interface LoadedBox extends LoadedRounds {
  box: Box;
}

/** Of one box: its rounds may hold more than is published by now, as planned or by what is written there. No question hides another one. */
function askedAtBox(place: BoxesInStep, round: RoundCharge, loaded: LoadedBox): Asked[] {
  const { box, rounds, notes, lot = '' } = loaded;
  const above = aboveMaximum(place, place.step).get(box.testPointId);
  if (above) {
    const most = chargeText(above.maximum);
    const question = {
      title: `Were these rounds loaded with ${chargeLine(round)}?`,
      message: `By now ${most} is the most that is published. If they aren’t loaded yet, don’t load them. If they are, don’t fire them: take them apart.`,
      confirm: 'LOADED, NOT TO BE FIRED',
      cancel: 'DON’T CONFIRM',
      isDestructive: true,
      isCancelFirst: true,
    };
    return [{ question, notes: [notes], answers: [] }];
  }
  const asCount = chargeAsCount(round, box, rounds);
  const ofNotes = notesQuestion(place, round, loaded);
  return [
    asCount ? { question: asCount, notes: [], answers: [] } : [],
    lotAsked(lot, round, place) ?? [],
    ofNotes
      ? {
          question: ofNotes,
          notes: [notes],
          answers: ofNotes.isDestructive ? [] : answersOfHeld(notes, [round]),
        }
      : [],
  ].flat();
}

function notesQuestion(place: BoxesInStep, round: RoundCharge, loaded: LoadedBox): Question | null {
  const { box, notes, lot = '' } = loaded;
  const { step } = place;
  const { testPointId } = box;
  if (!notes.trim()) return null;
  const beside = asOfRounds(besideRounds(notes, place, [round], testPointId));
  const maximum = round.limits.publishedMaxCharge;
  const held = chargesText([round]) || unloadedText(round) || `no more than ${chargeText(maximum)}`;
  const asked = (message: string, isDoubtful: boolean) => questionOf([round], message, isDoubtful, held);
  const tooMuch = tooMuchNoted(notes, round, beside);
  if (tooMuch) return asked(tooMuch, true);
  // What a manual gives is no charge of this box.
  const ofRounds = round.charge ? withoutBook(notes, grainsOf(round.charge)) : notes;
  const other = otherChargeNoted(ofRounds, round);
  const isHeld = maximum && round.charge && !isDummy(round);
  const planned = round.charge ? grainsOf(round.charge) : 0;
  const ownLot = plannedPowder(place.revision, step, testPointId).lot;
  const isOtherTin = !lot.trim() && namesOtherLot(notes, ownLot);
  const isAsked = other || isOtherTin || (isHeld && isDoubtful(ofRounds, place, beside, planned));
  if (!isAsked) return null;
  // What reads like another charge, or another tin, may be true of this very box.
  const isOfBox = other !== '' || isOtherTin;
  const boxes = isOfBox ? [box] : [box, ...boxesAlike(place, round)];
  const maximumIn = (then: RevisionAtHand) =>
    latestLimits(then)(step, round)?.safetyEnvelope.publishedMaxCharge;
  const hintsBy = (judge: typeof mayTellOfCharge) => (words: string) =>
    isDoubtful(words, place, beside, planned, judge) ||
    namesOtherLot(words, ownLot) ||
    otherChargeNoted(words, round) !== '';
  const isSaid = (former: string) =>
    isAnsweredBy(former, notes, hintsBy(mayTellOfCharge), hintsBy(tellsOfCharge));
  return isAnswered(place, boxes, loaded, isSaid, maximumIn) ||
    // Where such boxes were confirmed, what was said there counts, and only beside the same maximum.
    (!isOfBox &&
      boxes.every(({ confirmations }) => confirmations.length === 0) &&
      isKept(questionOfHeld([round]), place.snapshot.answers, isSaid))
    ? null
    : asked(other || `${noted(notes)} ${countedLot(lot.trim() || ownLot)}`, other !== '');
}

/** Where the plan names a lot, rounds of another one are told apart. */
const namesOtherLot = (notes: string, planned: string): boolean =>
  planned !== '' && powderLotsIn(notes).some((lot) => !isSameLot(lot, planned));

const countedLot = (lot: string): string =>
  `The box counts as ${lot ? withLot('powder', lot) : 'the same powder lot as the others'}.`;

/** Whoever loads a few rounds more or less than planned counts them. */
const MOST_TIMES_PLANNED = 2;
/** A charge that somebody has in mind for a box is near the planned one. */
const NEAR_CHARGE = 0.2;

/** The number of rounds is the only one that is typed at a box: a charge there would be in no record, and held to nothing. */
function chargeAsCount(round: RoundCharge, { intendedRounds = 0 }: Box, rounds: number | null) {
  const planned = round.charge && !isDummy(round) ? grainsOf(round.charge) : 0;
  const isCharge = rounds !== null && planned > 0 && Math.abs(rounds / planned - 1) <= NEAR_CHARGE;
  if (!isCharge || intendedRounds === 0 || rounds <= MOST_TIMES_PLANNED * intendedRounds) return null;
  return {
    title: `Are there ${rounds} rounds in this box?`,
    message: `${intendedRounds} are planned, and ${rounds} reads like a powder charge. The plan gives these rounds ${chargeLine(round)}: if they hold something else, take them apart, or plan a test point for them.`,
    confirm: `YES, ${rounds} ROUNDS`,
    cancel: 'DON’T CONFIRM',
    isDestructive: true,
    isCancelFirst: true,
  };
}

/** The label, the target and the results go on telling the planned charge, whatever the note says. */
function otherChargeNoted(notes: string, { charge, powder }: RoundCharge): string {
  const other = charge && chargeBeside(notes, grainsOf(charge), { powder });
  const planned = chargeText(charge);
  return other
    ? `Your note says “${other}”. The box, its target and its results say ${planned}, and so will the load that you accept. If they hold something else, take them apart, or plan a test point for them.`
    : '';
}

/** What was written of a whole run may tell of what is in its rounds, too. */
export const wordsOfRun = ({ label, notes }: DevelopmentRun, step: DevelopmentStep | null): string[] =>
  [ownRunLabel(label, step), notes].filter((text) => text.trim());

/** Of the words above all boxes that hint at something else. */
function questionOfRun(
  place: RevisionAtHand,
  rounds: readonly RoundCharge[],
  ofStep: readonly RoundCharge[],
  words: readonly string[],
): Asked | null {
  const held = rounds.filter((round) => round.limits.publishedMaxCharge && round.charge && !isDummy(round));
  if (held.length === 0) return null;
  const most = Math.max(...held.map(({ charge }) => grainsOf(charge!)));
  const asked = words.flatMap((text) => {
    const beside = besideRounds(text, place, held);
    const own = withoutBook(partedNotes(text, beside).own, most);
    const named = namedNoted(own, beside);
    const hintsBy = (judge: typeof mayTellOfCharge) => (words: string) =>
      isDoubtful(words, place, beside, most, judge);
    const isSaid = (former: string) =>
      isAnsweredBy(former, text.trim(), hintsBy(mayTellOfCharge), hintsBy(tellsOfCharge));
    const isAsked =
      named ||
      (isDoubtful(own, place, beside, most) && !isSaidOfHeld(held, ofStep, place.snapshot.answers, isSaid));
    return isAsked ? { text, named, message: named || noted(text) } : [];
  });
  if (asked.length === 0) return null;
  const message = asked.map((each) => each.message).join('\n');
  const notes = asked.map(({ text }) => text);
  const isNamed = asked.some(({ named }) => named !== '');
  const question = questionOf(held, message, isNamed);
  const answers = isNamed ? [] : notes.flatMap((text) => answersOfHeld(text, held));
  return { notes, question, answers };
}

const questionOfMaxima = (place: BoxesAtHand, rounds: readonly RoundCharge[]): Asked[] =>
  aboveNoted(place, rounds).map(({ round, message, answer }) => ({
    question: questionOf([round], message, true),
    notes: [],
    answers: [answer],
  }));

/**
 * Before boxes count as loaded, however many at once: each is a line of one question, and so is what was written of their run. `notes` are
 * the texts that it asks about.
 */
export function boxesQuestion(
  place: BoxesAtHand,
  boxes: readonly LoadedBox[],
  ofRun: readonly string[] = [],
): { question: Question; notes: string[]; answers: string[] } | null {
  const { step } = place;
  if (!step) return null;
  const rounds = roundsByNow(place, step);
  const filled = boxes.flatMap((said) => {
    const round = rounds.find(({ point }) => point.id === said.box.testPointId);
    return round && said.rounds !== 0 ? { round, said } : [];
  });
  const loaded = filled.map(({ round }) => round);
  const ofBoxes = filled.flatMap(({ round, said }) =>
    askedAtBox({ ...place, step }, round, said).map(({ question, ...asked }) => {
      const message = boxes.length === 1 ? question.message : `${boxText(round)}: ${question.message}`;
      return { ...asked, question: { ...question, message } };
    }),
  );
  const above = questionOfRun(place, loaded, rounds, ofRun);
  const asked = [...(above ? [above] : []), ...questionOfMaxima(place, loaded), ...ofBoxes];
  // Among many lines, those that speak of too much powder are read first.
  const questions = asked
    .map(({ question }) => question)
    .sort((a, b) => Number(b.isDestructive ?? false) - Number(a.isDestructive ?? false));
  const [first, ...others] = questions;
  if (!first) return null;
  const message = questions.map((question) => question.message).join('\n\n');
  return {
    notes: asked.flatMap(({ notes }) => notes),
    answers: asked.flatMap(({ answers }) => answers),
    question: others.length === 0 ? first : questionOf(loaded, message, first.isDestructive === true),
  };
}
