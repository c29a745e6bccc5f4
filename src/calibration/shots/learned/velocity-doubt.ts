import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import { missedInAnyWind } from '../../../ballistics/slope-wind';
import type { LocalData } from '../../../document/local-data';
import { stillHasBarrel } from '../../../records/rifle/barrel';
import { markedClick } from '../../../records/rifle/scope-click';
import { measuredText, type OtherMean, velocityGap } from '../../../records/velocity/measured-velocity';
import { measuredAtC } from '../../../records/velocity/measured-warmth';
import { isOtherVelocity } from '../../../records/velocity/other-velocity';
import type { DevelopedVelocity } from '../../../records/velocity/retold-velocities';
import type { VelocityGap } from '../../../records/velocity/session-beside-load';
import { isNearlyAt } from '../../../shared/near';
import { storedText } from '../../../shared/units';
import { capitalized } from '../../../shared/words';
import { findShot } from '../../ledger/ledger-lookup';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../../ledger/shot-results';
import { flightLedger } from '../flight-ledger';
import { type OtherClick, otherClick } from '../scope/other-click';
import { zeroOfLoad } from '../zero/zero-of-load';
import { type OpenZero, openZeroOf } from './open-zero';
import { missedBesideWindRad } from './read-sideways';
import { isSameRound } from './same-round';
import { isOfFewShots, LARGE_MISS_MOA } from './told-miss';
import { isOfWarmerPowder } from './unsolved-air';

/** A miss beyond the zero that a wrong velocity explains, or a zero that is off. */
export interface VelocityDoubt {
  side: 'low' | 'high';
  muzzleVelocityFps: number;
  /** Null for a velocity that somebody has measured, or that no miss is so large by: then the scope alone is in doubt. */
  gap: VelocityGap | OtherMean | OtherWarmth | null;
  /** With this one, all results would have gone where it was dialled. */
  hitsFps?: number;
  /** The miss is so small that G7 or air may have done it, too. */
  isOfFlight: boolean;
  zeroDistanceM: number;
  openZero: OpenZero;
  /** Nobody had entered the air either. */
  isAirOpen: boolean;
  /** Nor has anybody measured the rifle's click, and one that is a little off may have done it. */
  isClickOpen: boolean;
  /** What explains the miss better than any velocity, or a scope that was knocked. */
  otherClick?: OtherClick;
}

/** The powder was colder or warmer when that velocity was measured, which explains the side of the miss. */
type OtherWarmth = `measured at ${string}`;

/**
 * What else than the zero is named only where it may be so far off: the velocity of a box beside that of a short barrel makes so much of
 * the solution’s angle, and a turret of what was dialled on it.
 */
const MOST_OF_VELOCITY = 0.25;
const MOST_OF_TURRET = 0.1;

/** With a velocity that was measured, G7 and air hardly make a greater share of the angle. */
const MOST_OF_FLIGHT = 0.1;

export function velocityDoubt(document: LocalData, shotEventId: string): VelocityDoubt | null {
  const ledger = flightLedger(document);
  const shot = findShot(ledger, shotEventId);
  const observation = effectiveObservationForShot(ledger, shotEventId);
  const centred = observation?.observedCorrection;
  if (!shot || !centred) return null;
  const { calculation, rifle: rifleThen, load, unmeasured } = shot.snapshot;
  const { zeroDistanceM } = calculation.inputs;
  const { distanceM } = shot.target;
  if (distanceM < zeroDistanceM || isNearlyAt(distanceM, zeroDistanceM)) return null;
  const missedRad = missedInAnyWind(shot, centred.elevation.radians);
  const missedMoa = missedRad / RADIANS_PER_MOA;
  if (Math.abs(missedMoa) < LEAST_MISS_MOA || isOfFewShots({ shot, observation }, missedRad)) return null;
  // It may have been measured since, and be a little another one.
  const now = document.loads.find(({ id }) => id === load.id);
  const muzzleVelocityFps = now?.muzzleVelocityFps;
  if (!muzzleVelocityFps || isOtherVelocity(muzzleVelocityFps, calculation.inputs.muzzleVelocityFps)) {
    return null;
  }
  const rifle = document.rifles.find(({ id }) => id === calculation.rifleId);
  // Other rounds, or another barrel, say nothing of the velocity of now.
  if (!isSameRound(load, now) || (rifle && !stillHasBarrel(rifleThen, rifle))) return null;
  const explains = (share: number, angleRad: number) =>
    Math.abs(missedRad) < LEAST_MISS_MOA * RADIANS_PER_MOA + share * Math.abs(angleRad);
  const gap = explains(MOST_OF_VELOCITY, calculation.elevationRadSigned)
    ? (velocityGap(now, document, rifle) ?? warmthGap(shot, measuredAtC(now, document), missedRad))
    : null;
  // That is the first thing to mend, and explains this miss, too.
  const zero = zeroOfLoad(document, calculation);
  if (zero?.state === 'misses' && zero.result.missingClicks.elevation !== 0) return null;
  const askedMoa = Math.abs(centred.elevation.radians) / RADIANS_PER_MOA;
  const isOfFlight = Math.abs(missedMoa) < LARGE_MISS_MOA + MOST_OF_FLIGHT * askedMoa;
  const openZero = openZeroOf(document, { shot, observation }, { isVelocityOpen: gap !== null, isOfFlight });
  const isOtherMeasured = gap !== null && typeof gap === 'object';
  const seenClick = rifle && otherClick(document.calibration, ledger, shot, rifle);
  const isClickFirst =
    !!seenClick?.former || (!isOtherMeasured && isZeroSeen(openZero, { shot, observation }));
  const click = isClickFirst ? seenClick : undefined;
  if (!gap && !click && !isOfScope({ isOfFlight, openZero })) return null;
  const isAirOpen = !!unmeasured?.examples.some(
    (field) => field === 'temperatureC' || field === 'pressureHpa',
  );
  const { actualInitialDial: dial } = shot;
  const isClickOpen =
    markedClick(dial) === dial.clickValue &&
    explains(MOST_OF_TURRET, dial.elevationClicks * clickRadians(dial));
  return {
    side: missedMoa > 0 ? 'low' : 'high',
    muzzleVelocityFps,
    gap,
    // The next shot goes at the zero of now.
    zeroDistanceM: rifle?.zeroDistanceM ?? zeroDistanceM,
    isOfFlight,
    openZero,
    isAirOpen,
    isClickOpen,
    ...(click && { otherClick: click }),
  };
}

function warmthGap(
  shot: UsedSolutionShotEvent,
  measuredC: number | null,
  missedRad: number,
): OtherWarmth | null {
  const { calculation, environment, unmeasured } = shot.snapshot;
  if (measuredC === null || unmeasured?.examples.includes('temperatureC')) return null;
  const warmerC = environment.temperatureC - measuredC;
  if (!isOfWarmerPowder(calculation, warmerC, missedRad)) return null;
  return `measured at ${storedText(measuredC, '°C')}, and ${warmerC > 0 ? 'warm powder is faster' : 'cold powder is slower'}`;
}

/** Whether the load had hit at the zero, and nothing but the height of this miss says that the scope was moved since. */
const isZeroSeen = (openZero: VelocityDoubt['openZero'], result: ShotResult): boolean =>
  (openZero === null || openZero === 'moved') && missedBesideWindRad(result) === 0;

/** Whether it is told that the scope may have been knocked, be it as the only cause or beside another click. */
export const isOfKnock = ({ openZero, otherClick: click }: VelocityDoubt): boolean =>
  openZero === 'moved' && !click?.former;

/** Whether a miss is still one to tell of once the velocity is in no doubt. */
const isOfScope = ({ isOfFlight, openZero }: Pick<VelocityDoubt, 'isOfFlight' | 'openZero'>): boolean =>
  !isOfFlight && isZeroFirst({ openZero });

/** The same, once somebody has looked into load development: what was measured there is in no doubt. */
export const besideDeveloped = (
  doubt: VelocityDoubt | null,
  developed: DevelopedVelocity | undefined,
): VelocityDoubt | null => {
  if (!doubt?.gap || !developed?.isOfThisBarrel) return doubt;
  if (isOtherVelocity(doubt.muzzleVelocityFps, developed.fps)) {
    return { ...doubt, gap: { by: 'load development', ...developed }, otherClick: undefined };
  }
  if (isOfWarmth(doubt.gap)) return doubt;
  return doubt.otherClick || isOfScope(doubt) ? { ...doubt, gap: null } : null;
};

const isOfWarmth = (gap: VelocityDoubt['gap']): gap is OtherWarmth =>
  typeof gap === 'string' && gap.startsWith('measured at ');

/** Beside a solution, where the clicks that would have hit stand already. */
export function unmeasuredText(doubt: VelocityDoubt): string {
  const { otherClick: click, gap, ...rest } = doubt;
  if (click?.former) {
    return `Is the scope another one by now? With clicks of ${click.text}, as its record said then, that group hit.`;
  }
  if (click) {
    const asked = `Does your scope click in ${click.text}? This miss fits that, and the record says ${click.recorded}.`;
    // A zero that was seen since was not knocked.
    const isElseOpen = gap !== null || isZeroFirst(rest);
    return isElseOpen
      ? `${asked} If the record’s ${click.recorded} is true: ${unmeasuredText({ ...rest, gap })}`
      : asked;
  }
  return !gap || isZeroFirst(doubt) ? zeroFirstText(doubt) : velocityText(doubt, gap);
}

function velocityText(
  { side, muzzleVelocityFps, hitsFps, isClickOpen }: VelocityDoubt,
  gap: NonNullable<VelocityDoubt['gap']>,
): string {
  const why =
    typeof gap === 'object'
      ? `${capitalized(measuredText(gap))}.`
      : gap === 'never measured'
        ? 'No chronograph session says so.'
        : `It was ${gap}.`;
  const ofHits =
    hitsFps && typeof gap === 'string'
      ? ` Your hits fit about ${storedText(Math.round(hitsFps), 'fps')}.`
      : '';
  const velocity = `Is ${storedText(muzzleVelocityFps, 'fps')} right? ${why}${ofHits}`;
  return isClickOpen
    ? `${velocity} The scope may also track ${side === 'low' ? 'short' : 'long'}.`
    : velocity;
}

/** Whether the way leads to the zero before it leads to the velocity. */
export const isZeroFirst = ({
  openZero,
  otherClick: click,
}: Pick<VelocityDoubt, 'openZero' | 'otherClick'>): boolean =>
  !click && (openZero === 'moved' || openZero === 'never seen');

function zeroFirstText({ zeroDistanceM, openZero, gap }: VelocityDoubt): string {
  const cause =
    openZero !== 'never seen'
      ? 'The scope may have been knocked'
      : gap
        ? 'The zero or the velocity may be off'
        : 'The zero may be off';
  return `${cause}: shoot at ${zeroDistanceM} m first.`;
}

/** What to do next once such a result is saved. Before the zero is settled, only another velocity that was measured is worth a word. */
export function nextOfDoubt(doubt: VelocityDoubt): string {
  const { zeroDistanceM, openZero, gap, isAirOpen } = doubt;
  if (doubt.otherClick) return unmeasuredText(doubt);
  const texts = [
    (openZero === 'unconfirmed' || openZero === 'never seen') &&
      `Shoot at ${zeroDistanceM} m next: it is not confirmed that this load hits there.`,
    openZero === 'moved' && zeroFirstText(doubt),
    gap && (!openZero || typeof gap === 'object') && velocityText(doubt, gap),
    !openZero && isAirOpen && 'Nor was the air entered.',
  ];
  return texts.filter(Boolean).join(' ');
}
