import { calibratedBcG7 } from '../../calibration/profiles/calibrated-values';
import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { knownInAccount, type Maxima } from '../../records/charges/known-charge';
import { HOT, isAbove } from '../../records/charges/numbers/charge-words';
import { besideMost, mostFor, namedDoubt, toldAbove } from '../../records/charges/words';
import { toldGrains } from '../../records/names/load-words';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { isOfThisBarrel } from '../../records/rifle/barrel';
import {
  mayBeCharges,
  otherChargesAmong,
  SAME_CHARGE_GRAINS,
  SAME_WEIGHT_GRAINS,
} from '../../records/rounds/charges-in-file';
import { formerRoundText, otherRecipeOf, type SavedRounds } from '../../records/rounds/former-recipes';
import { risesSteadily } from '../../records/velocity/rising-velocities';
import { toldVelocity } from '../../records/velocity/session-figures';
import { tooFastText } from '../../records/velocity/too-fast';
import { numberOrNull } from '../../shared/stored-values';
import { dayText, paperTime } from '../../shared/times';
import { bcText, storedText, weighed } from '../../shared/units';
import { listed } from '../../shared/words';
import { datesMeant } from '../../ui/form/typed-date';
import type { AirOrigin } from '../air-while-fired';
import { misreadings, otherFigures, type Velocities } from '../left-out';
import type { SessionFacts } from '../session-facts';
import { otherRounds } from './from-box';
import type { WaitingRun } from './waiting-runs';

/** What a measured value is tied to. */
export interface Measured {
  /** Of a mean: the rounds that it is made of. */
  velocities?: Velocities & { meanFps?: number };
  /** The charges that these rounds had in load development. */
  firedGrains?: readonly number[];
  /** The run there that still waits for rounds with several charges, and may have fired these. */
  ladder?: WaitingRun;
  facts: SessionFacts | undefined;
  /** The time of day of the first round, as the device writes it. */
  firedFrom?: string;
  /** Since when they belong to their load. */
  saved?: SavedRounds;
  /** Where the same rounds are in the record already. */
  savedBefore?: string;
  /** Of a fitted coefficient: the air that the fit took. */
  air?: { temperatureC: number; pressureHpa: number; origin: AirOrigin };
}

/** No other powder or barrel makes so much of a difference to a load. */
const FAR_OFF = 0.1;

/** Why a mean may not be the velocity of its load. */
function meanDoubt({ velocities }: Measured, load: LoadProfile): RoundsDoubt | null {
  if (!velocities) return null;
  const misread = misreadings(velocities);
  if (misread.length > 0) {
    // What it does to the figures is told beside them.
    return { title: `Is ${toldVelocity(misread)} a misreading?`, message: '' };
  }
  const { meanFps = 0 } = velocities;
  const { name, muzzleVelocityFps: knownFps } = load;
  const tooFast = tooFastText(meanFps, knownFps);
  if (!knownFps || !(tooFast || Math.abs(meanFps / knownFps - 1) > FAR_OFF)) return null;
  const far = `${storedText(meanFps, 'fps')} is far from the ${storedText(knownFps, 'fps')} that ${name} has.`;
  return { title: 'Is this the velocity of this load?', message: [far, tooFast].filter(Boolean).join(' ') };
}

/** The rounds of one load hardly leave such a gap between them, and never so much more than lies within each side. */
const GAP_BETWEEN_LOADS = 0.03;
const TIMES_WITHIN = 3;

/** Whoever goes on with another rifle or load in the same session of the chronograph gets a mean that neither of them has. */
function mixedDoubt({ velocities }: Measured): RoundsDoubt | null {
  const speeds = [...(velocities?.acceptedVelocitiesFps ?? [])].sort((a, b) => a - b);
  const spreadOf = (of: readonly number[]) => of.at(-1)! - of[0]!;
  const parted = speeds.flatMap((fps, at) => {
    const [slow, fast] = [speeds.slice(0, at), speeds.slice(at)];
    if (slow.length < 2 || fast.length < 2) return [];
    const gap = fps - slow.at(-1)!;
    const isOfTwo =
      gap > GAP_BETWEEN_LOADS * fps && gap > TIMES_WITHIN * Math.max(spreadOf(slow), spreadOf(fast));
    return isOfTwo ? [[slow, fast] as const] : [];
  })[0];
  if (!parted) return null;
  const told = parted.map(
    (of) => `${of.length} have ${toldVelocity([of[0]!, of.at(-1)!], undefined, ' to ')}`,
  );
  return {
    title: 'Are these the rounds of one load?',
    message: `${told.join(', and ')}. Their mean is the velocity of neither.`,
  };
}

/** Why the mean may be that of a charge ladder, or of another charge than the load's. */
function chargesDoubt(
  { velocities, firedGrains = [], ladder }: Measured,
  { name, powderChargeGrains }: LoadProfile,
): RoundsDoubt | null {
  if (!velocities) return null;
  const charges = firedGrains.map(weighed);
  const loaded = numberOrNull(powderChargeGrains);
  if (charges.length > 1) {
    return {
      title: 'Is this the mean of several charges?',
      message: `In load development, these rounds have ${listed(charges)}. Their mean is the velocity of none of them.`,
    };
  }
  if (loaded && firedGrains.some((grains) => Math.abs(grains - loaded) > SAME_CHARGE_GRAINS)) {
    return {
      title: 'Is this the charge of this load?',
      message: `In load development, these rounds have ${charges[0]}, and ${name} has ${weighed(loaded)}.`,
    };
  }
  const title = 'Did all rounds have the same charge?';
  if (ladder) {
    return {
      title,
      message: `“${ladder.name}” in load development waits for rounds with several charges. If these are among them, share them out first: their mean is the velocity of none of them.`,
    };
  }
  const { acceptedVelocitiesFps: speeds = [] } = velocities;
  if (charges.length > 0 || !risesSteadily(speeds)) return null;
  return {
    title,
    message: `Their velocities rise from ${storedText(speeds[0]!, 'fps')} (first round) to ${storedText(speeds.at(-1)!, 'fps')} (last round), as those of a charge ladder do.`,
  };
}

interface RoundsDoubt {
  title: string;
  message: string;
}

/** Why a measured value may not be this load's: too much powder is told first, and never left out for another doubt. */
export const roundsDoubts = (
  { facts, saved }: Partial<Measured>,
  load: LoadProfile,
  maxima: Maxima,
): RoundsDoubt[] =>
  [writtenChargeDoubt(facts, load, maxima), bulletDoubt(facts, load), recipeDoubt(saved, load)].filter(
    (doubt) => doubt !== null,
  );

function recipeDoubt(saved: SavedRounds = {}, load: LoadProfile): RoundsDoubt | null {
  const then = otherRecipeOf(load, saved);
  if (!then || otherRounds(load, saved)) return null;
  const [had, has] = [formerRoundText(then, load), formerRoundText(load, then)];
  return {
    title: 'This load was changed since',
    message: `These rounds had ${had}. ${load.name} has ${has} now.`,
  };
}

/** Asked only before a value goes into the load: of most old sessions that is all there is to say. */
function forgottenRecipeDoubt({ saved = {} }: Measured, load: LoadProfile): RoundsDoubt | null {
  return otherRecipeOf(load, saved) === null && !otherRounds(load, saved)
    ? {
        title: 'Was this load changed since?',
        message: `${load.name} was edited after these rounds were fired, and what it had then is not known.`,
      }
    : null;
}

/** A mean is one barrel’s, and the load’s velocity counts for the one that its rifle has now. */
export function barrelDoubt(
  { velocities, saved = {} }: Pick<Measured, 'velocities' | 'saved'>,
  { name }: LoadProfile,
  rifle: RifleProfile | undefined,
): RoundsDoubt | null {
  const isOfThis = isOfThisBarrel(rifle, saved);
  if (!velocities || isOfThis) return null;
  return isOfThis === null
    ? {
        title: 'Were these fired with the barrel of now?',
        message: `It isn’t certain on which day these rounds were fired, and the barrel was changed. With another one, ${name} may have another velocity.`,
      }
    : {
        title: 'These were fired with a former barrel',
        message: `The barrel was changed since these rounds were fired. With the new one, ${name} may have another velocity.`,
      };
}

function bulletDoubt(facts: Measured['facts'], load: LoadProfile): RoundsDoubt | null {
  const fired = facts?.bulletWeightGrains;
  const loaded = numberOrNull(load.bulletWeightGrains);
  return fired && loaded && Math.abs(fired - loaded) > SAME_WEIGHT_GRAINS
    ? {
        title: 'Are these the bullets of this load?',
        message: `The file is of ${fired} gr bullets, and ${load.name} has ${loaded} gr.`,
      }
    : null;
}

function writtenChargeDoubt(facts: Measured['facts'], load: LoadProfile, maxima: Maxima): RoundsDoubt | null {
  const title = 'Is this the charge of this load?';
  const bullets = [facts?.bulletWeightGrains, load.bulletWeightGrains];
  const written = mayBeCharges(facts?.writtenGrains ?? [], bullets);
  const inFile = (grains: readonly number[]) => `“${grains.map(weighed).join(', ')}” is written in the file`;
  const known = knownInAccount(load, maxima);
  const most = mostFor(known);
  const tooMuch = most
    ? written.filter((grains) => isAbove(grains, most.mostGrains + SAME_CHARGE_GRAINS, HOT))
    : [];
  if (tooMuch.length > 0) return { title, message: besideMost(inFile(tooMuch), known, load.name) };
  const noted = (facts?.notes ?? []).flatMap((note) => {
    const above = most && toldAbove(note, most, known);
    return (above ? besideMost(above, known) : namedDoubt(note, known)?.message) ?? [];
  });
  // Of a ladder, the last rounds have the most.
  if (noted.length > 0) return { title, message: `The file’s name or notes: ${noted.at(-1)}` };
  const others = otherChargesAmong(written, load);
  const compared = `${load.name} has ${toldGrains(load.powderChargeGrains)}`;
  return others.length > 0 ? { title, message: `${inFile(others)}, and ${compared}.` } : null;
}

const SECONDS = /^(\d+:\d\d):\d\d/;

/** "The rounds were fired on 01-05-2026 at 09:40; the fit took 24 °C and 900 hPa, the air of 25 December at 15:10." */
export function tiesText({ facts, firedFrom, air }: Measured): string {
  const fired = firedText(facts?.firedOn ?? '', firedFrom);
  if (!air) return facts?.firedOn ? `${fired}.` : '';
  const { temperatureC, pressureHpa, origin } = air;
  return `${fired}; the fit took ${storedText(temperatureC, '°C')} and ${storedText(pressureHpa, 'hPa')}, ${originText(origin)}.`;
}

function firedText(firedOn: string, firedFrom: string | undefined): string {
  if (!firedOn) return 'The file doesn’t say when the rounds were fired';
  if (datesMeant(firedOn).length === 0) return `The file’s day of the rounds, “${firedOn}”, can’t be read`;
  return `The rounds were fired on ${firedOn}${firedFrom ? ` at ${firedFrom.replace(SECONDS, '$1')}` : ''}`;
}

function originText({ isOfRounds, foundAt }: AirOrigin): string {
  if (isOfRounds) return 'their own air';
  if (foundAt === null) return 'the example values of a new phone';
  const [, hour] = paperTime(foundAt).split(' ');
  return `the air of ${dayText(foundAt)}${hour ? ` at ${hour}` : ''}`;
}

/** What a load's own coefficient stands behind, until it gets another one. */
function endedText(document: Pick<LocalData, 'rifles' | 'calibration'>, load: LoadProfile): string {
  const bcG7 = calibratedBcG7(document, load);
  return bcG7 === null
    ? ''
    : `Its solutions use the calibrated G7 ${bcText(bcG7)} until now. This takes its place.`;
}

/** What load development knows of the rounds behind a mean. */
export type LoadedAs = Pick<Measured, 'firedGrains' | 'ladder'>;

/** The question before a value changes its load, with what it is tied to, and another title where that looks wrong. */
export function withTies(
  question: Question,
  measured: Measured,
  load: LoadProfile,
  document: Maxima & Pick<LocalData, 'rifles' | 'calibration' | 'settings'>,
): Question {
  // The same cartridges may be a load of two rifles, under one name.
  const rifle = document.rifles.find(({ id }) => id === load.rifleId);
  const { savedBefore } = measured;
  const doubts = [
    barrelDoubt(measured, load, rifle),
    mixedDoubt(measured),
    meanDoubt(measured, load),
    chargesDoubt(measured, load),
    otherRounds(load, measured.saved ?? {}),
    ...roundsDoubts(measured, load, document),
    forgottenRecipeDoubt(measured, load),
    savedBefore ? { title: 'Save these rounds again?', message: savedBefore } : null,
  ].filter((doubt) => doubt !== null);
  const isOtherAir = measured.air?.origin.isOfRounds === false;
  const pair = rifle && `For ${rifle.name} / ${load.name}.`;
  const facts = [
    ...otherFigures(measured.velocities ?? {}, document.settings),
    ...doubts.map(({ message }) => message),
    tiesText(measured),
    question.message,
    measured.air && endedText(document, load),
    pair,
  ].filter(Boolean);
  const title = doubts[0]?.title ?? (isOtherAir ? 'Was this the air of the rounds?' : question.title);
  const isDoubtful = doubts.length > 0 || isOtherAir;
  return {
    title,
    message: facts.join('\n\n'),
    confirm: isDoubtful ? 'APPLY ANYWAY' : question.confirm,
    isDestructive: isDoubtful,
  };
}
