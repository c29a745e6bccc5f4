import {
  asksWhichPowder,
  besideLoadDoubt,
  chargeCaution,
  maximumNotice,
  uncomparedNotice,
} from '../../records/charges/charge-doubts';
import { farLessDoubt, isNoChargeOf, openSlip, withSoundOffer } from '../../records/charges/charge-slips';
import {
  type HeldGrains,
  heldLabel,
  NOBODY_KNOWS,
  NOT_KNOWN,
  recordedWith,
} from '../../records/charges/held-rounds';
import type { KnownCharge } from '../../records/charges/known-charge';
import { isOneName } from '../../records/charges/names/powder-names';
import { saidOfNames } from '../../records/charges/names/powder-question';
import { whichPowder } from '../../records/charges/names/which-powder';
import { isSameCharge } from '../../records/charges/numbers/charge-words';
import { isAmong } from '../../records/parts/part-names';
import { factOf } from '../../records/plausible/left-over';
import { doubtOf } from '../../records/plausible/plausible';
import { weighed } from '../../shared/units';
import type { Doubt, FormField } from '../../ui/form/fields';
import { askingInstead, asksForUnit } from '../../ui/form/typed-unit';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { type Held, knownForRounds } from '../batch/known-rounds';
import { otherBulletText } from '../batch/loaded-with';
import { findBatchRow } from '../batch/stored-batches';
import type { BatchInput } from './inputs';
import { mostHeld } from './powder-by-weight';
import { unusualDoubt, WITH_CASE } from './value-doubts';

// What there is to ask of the charge that somebody enters for rounds: beside their load and its powder, and beside what they were recorded with.

/** So much less is another load, and hits lower than the clicks say. As much more is asked about, too. */
const LESS_POWDER = 0.98;

/**
 * Why a charge looks like a slip beside the batch's load. Whoever has said that the whole batch holds more, or less, isn't asked for every
 * round of it; nor is who has `said` so of others.
 */
export function chargeDoubt(
  grains: number,
  known: KnownCharge,
  ofBatch: number | null | undefined,
  said: readonly number[] = [],
): Doubt | undefined {
  const least = Math.min(...[known.ofLoad, ofBatch ?? 0, ...said].filter((each) => each > 0));
  const isLess = grains < least * LESS_POWDER;
  // What surely is too much is asked about each time.
  const isAnswered = !isLess && said.some((each) => grains <= each) && !maximumNotice(grains, known);
  const besideBatch =
    ofBatch && grains <= ofBatch
      ? farLessDoubt(grains, ofBatch, `the ${weighed(ofBatch)} of this batch`)
      : isAnswered
        ? undefined
        : (besideLoadDoubt(grains, known) ?? (isLess ? formerLoadDoubt(grains, known) : undefined));
  return doubtOf('powderChargeGrains', grains) ?? unusualDoubt(grains, known.ofLoad, 'gr') ?? besideBatch;
}

/** What stands at a number that can be no charge, as long as the one that it was meant as is too much. */
export function meantTooMuchText(grains: number, known: KnownCharge): string {
  const slip = isNoChargeOf(grains, known) ? openSlip(grains, { ...known, answers: [] }) : undefined;
  return slip?.answer ? factOf(slip) : '';
}

/** The same where it is no question. */
export const surelyTooMuchText = (grains: number, known: KnownCharge): string =>
  maximumNotice(grains, known) || meantTooMuchText(grains, known);

/** Why so much is too much, or may be, by what is published; empty where it isn't. */
export const tooMuchText = (grains: number, known: KnownCharge): string =>
  surelyTooMuchText(grains, known) || uncomparedNotice(grains, known)?.message || '';

type Charged = [grains: number, known: KnownCharge];

/** Whether a correction takes the warning from a charge, or leaves only a question in its place. */
export const isReleased = (before: Charged, now: Charged): boolean =>
  surelyTooMuchText(...before)
    ? !surelyTooMuchText(...now)
    : tooMuchText(...before) !== '' && !tooMuchText(...now);

/** What warns of the charge that rounds were recorded with, unless that is a slip itself: no case holds 417 gr. */
export const recordedTooMuch = (recorded: number, known: KnownCharge): string =>
  isNoChargeOf(recorded, known) || openSlip(recorded, known)?.instead !== undefined
    ? ''
    : tooMuchText(recorded, known);

/** What rounds were recorded with, in grains, and as it stood in its field, which may be in grams. */
interface Recorded {
  grains: number;
  text: string;
}

const theyHold = ({ grains, text }: Recorded) => ({
  label: heldLabel(weighed(grains)),
  enters: text,
});

/** Whoever corrects a charge that is too much takes its warning away, and says that of the rounds. */
function loweredDoubt(grains: number, { recorded, known, ofSome }: OfRounds): Doubt | undefined {
  // What can be no charge is asked about itself.
  if (grains >= recorded.grains || isNoChargeOf(grains, known)) return undefined;
  const tooMuch = recordedTooMuch(recorded.grains, known);
  return tooMuch && isReleased([recorded.grains, known], [grains, known])
    ? {
        message: `${recordedWith(weighed(recorded.grains))} ${tooMuch} Were they loaded with ${weighed(grains)}?`,
        answer: theyHold(recorded),
        isPossible: true,
        ...(ofSome && someStillHold(recorded, grains, ofSome)),
      }
    : undefined;
}

/** Of rounds that were taken apart and loaded anew, the others are as they were. */
const someStillHold = (
  { grains }: Recorded,
  now: number,
  field: FormField,
): Pick<Doubt, 'answers' | 'kept' | 'isFault'> => ({
  answers: [
    {
      label: heldLabel(weighed(grains), 'SOME STILL HOLD'),
      keeps: [],
      into: [{ field, text: String(grains) }],
      endsDoubt: true,
    },
  ],
  kept: heldLabel(weighed(now), 'ALL HOLD'),
  isFault: true,
});

const UNKNOWN = { kept: NOBODY_KNOWS, isFault: true };

/** Each form for new rounds begins with the charge of their load: whoever empties that may not know what they hold, or mean it all the same. */
export const leftOutDoubt = ({ ofLoad }: Pick<KnownCharge, 'ofLoad'>): Doubt | undefined =>
  ofLoad > 0
    ? {
        message: `This load has ${weighed(ofLoad)}. Do these rounds hold that, too?`,
        answer: theyHold({ grains: ofLoad, text: String(ofLoad) }),
        ...UNKNOWN,
      }
    : undefined;

/** An empty charge says nothing of rounds that exist: where no other one tells of them, nobody knows what they hold. */
function emptiedDoubt({ recorded, known, isToldElsewhere }: OfRounds): Doubt | undefined {
  if (recorded.text === NOT_KNOWN) {
    return {
      message: 'Nobody knew what is in some of these rounds. Are those taken apart?',
      answer: { label: 'SOME ARE LEFT', enters: NOT_KNOWN },
      kept: 'YES, TAKEN APART',
      isFault: true,
    };
  }
  if (recorded.grains <= 0) return undefined;
  const tooMuch = recordedTooMuch(recorded.grains, known);
  if (!tooMuch && isToldElsewhere) return undefined;
  const told = [recordedWith(weighed(recorded.grains)), tooMuch].filter(Boolean).join(' ');
  const answer = theyHold(recorded);
  return isToldElsewhere
    ? // The others would seem to tell of these, too.
      { message: `${told} What do they hold? If nobody knows, leave that here.`, mayStand: false, answer }
    : { message: `${told} Is that wrong?`, answer, ...UNKNOWN };
}

interface OfRounds {
  known: KnownCharge;
  recorded: Recorded;
  /** What the whole batch has, for one of its rounds. */
  ofBatch?: number | null;
  /** What others surely have, as somebody was asked. */
  saidOfOthers?: readonly number[];
  /** Once it is emptied, another charge still tells of these rounds. */
  isToldElsewhere: boolean;
  /** Nobody knew what they hold. */
  areUnknown?: boolean;
  /** Of a charge for all of them: where it belongs what only some hold, as long as nothing stands there. */
  ofSome?: FormField;
  /** Of a charge for some: what all were recorded with. Its owner was told of that. */
  ofAllBefore?: number;
}

/** Why a charge that somebody types for rounds looks like a slip, or takes a warning away. */
export function typedChargeDoubt(grains: HeldGrains, rounds: OfRounds): Doubt | undefined {
  // Then nobody is to fire them: no warning is worth more.
  if (grains === NOT_KNOWN) return undefined;
  if (grains <= 0) return emptiedDoubt(rounds);
  const doubt =
    loweredDoubt(grains, rounds) ??
    (grains === rounds.ofAllBefore
      ? undefined
      : chargeDoubt(grains, rounds.known, rounds.ofBatch, rounds.saidOfOthers));
  return doubt || !rounds.areUnknown
    ? doubt
    : { message: `Nobody knew what these rounds hold. Is it surely ${weighed(grains)}?`, isPossible: true };
}

/** The same of a weight by which a round holds too much. */
export function reweighedDoubt(
  { key, load }: Pick<BatchInput, 'key' | 'load'>,
  stored: ReloadRecordBatch,
  batch: ReloadRecordBatch,
  known: KnownCharge,
): Doubt | undefined {
  const recorded = WITH_CASE.some((fieldKey) => key.endsWith(` ${fieldKey}`)) ? load(stored) : '';
  if (!recorded) return undefined;
  const { grains, byWeight } = mostHeld(stored, known.bulletWeightGrains);
  const now = mostHeld(batch, known.bulletWeightGrains);
  return byWeight && isReleased([grains, known], [now.grains, known])
    ? {
        message: `By what was recorded here, ${byWeight} holds some ${weighed(grains)} of powder. ${tooMuchText(grains, known)} Is that no longer so?`,
        answer: { label: `LEAVE ${recorded}`, enters: recorded },
        kept: 'NO LONGER SO',
        isFault: true,
      }
    : undefined;
}

/** The same as it is asked: what can be no charge never takes the place of one that is too much. */
export function askedOfCharge<Told extends Doubt>(
  doubt: Told | undefined,
  grains: number,
  { known, recorded }: OfRounds,
  grainsIn?: (typed: string) => number,
): Told | undefined {
  const told = withSoundOffer(doubt, grains, known, grainsIn);
  if (!told || !isNoChargeOf(grains, known) || !recordedTooMuch(recorded.grains, known)) return told;
  const inGrams =
    told.instead && asksForUnit(told.message) ? `In grams, it would be ${told.instead} gr. ` : '';
  return {
    ...told,
    mayStand: false,
    message: askingInstead(told.message, `${inGrams}What do these rounds hold?`),
    readings: [theyHold(recorded)],
  };
}

/** A charge may only stand in a batch because the load that it was begun under has it, and siblings differ by half a grain. */
export const formerLoadDoubt = (grains: number, { ofLoad }: KnownCharge): Doubt | undefined =>
  ofLoad === 0 || isSameCharge(grains, ofLoad)
    ? undefined
    : {
        message: `This load has ${weighed(ofLoad)}. Do these rounds have ${weighed(grains)}?`,
        instead: String(ofLoad),
      };

/**
 * A slip may give the name of another real powder, which has other limits: only who loaded the rounds knows. `rounds`: what is known of that
 * powder, beside which their charge is judged.
 */
export function otherPowderDoubt(
  name: string,
  grains: number,
  { powder = '', powderNames: names = [], answers = [], ofLoad }: KnownCharge,
  rounds: KnownCharge,
): Doubt | undefined {
  // The load's own charge beside another powder is asked about itself.
  if (ofLoad > 0 && isSameCharge(grains, ofLoad)) return undefined;
  if (!powder || !name.trim() || isAmong(names, name)) return undefined;
  const own = { powder, names };
  const said = saidOfNames(own, answers);
  // So is which powder a name means, and whoever has answered that has thought of it.
  if (asksWhichPowder(grains, rounds) || said.some((each) => isOneName(each.name, name))) return undefined;
  if (whichPowder(name)(own) === 'same') return undefined;
  const unknown = grains > 0 || ofLoad === 0 ? '' : ', and nobody knows how much';
  return {
    message: `Its load has ${powder}. Did these rounds get another powder${unknown}?`,
    instead: powder,
  };
}

/** Whoever loads a batch anew takes the bullet that its load has today: that one may have a lower maximum. */
export function otherBulletDoubt(
  grains: number,
  { id, loadId }: Pick<ReloadRecordBatch, 'id' | 'loadId'>,
  document: Held,
): Doubt | undefined {
  const row = findBatchRow(document, id);
  const other =
    row &&
    otherBulletText(
      row,
      document.loads.find((load) => load.id === loadId),
    );
  const notice = other && chargeCaution(grains, knownForRounds({ loadId }, document));
  return notice ? { message: `${other} With that, ${notice} Is it still the former bullet?` } : undefined;
}
