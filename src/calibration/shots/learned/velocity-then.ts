import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import type { LoadProfile } from '../../../records/record-types';
import { firedAt } from '../../../records/shot-time';
import { isEnteredSinceBarrel } from '../../../records/velocity/measured-velocity';
import {
  asPowderAllows,
  FASTER_PER_C,
  isBeyondWarmth,
  isOtherVelocity,
} from '../../../records/velocity/other-velocity';
import { temperatureOfVelocity } from '../../../records/velocity/velocity-time';
import { dayText } from '../../../shared/times';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { percentMorePowder } from './same-round';

/** What chronographs have shown of the velocities that a load has had. */
export interface MeasuredVelocities {
  /** Whether that was about this time. */
  isMeasuredAbout(muzzleVelocityFps: number, at: string): boolean;
  /** How warm it was then; null where nobody has said so. */
  measuredAtC(muzzleVelocityFps: number): number | null;
  /** What was measured first after this time; undefined where nothing was. */
  measuredSince(at: string): number | undefined;
}

interface Moment {
  at: string;
  /** Null where nobody had entered it. */
  temperatureC: number | null;
}

interface Velocity {
  fps: number;
  /** How warm it was when it was measured, where its record or its session says so. */
  measuredAtC: number | null;
}

/** Warm powder is faster: by less than two sessions differ, within so many degrees. */
const AS_WARM_C = 5;
/** The same with each per cent of powder. */
const FASTER_PER_PERCENT = 30;
const USUALLY_FASTER_PER_C = 1.5;

export const isAsWarm = (oneC: number, otherC: number): boolean => Math.abs(oneC - otherC) <= AS_WARM_C;

const isSameDay = (one: Moment, other: Moment): boolean => dayText(one.at) === dayText(other.at);

const saidThen = (
  { snapshot: { calculation, load } }: UsedSolutionShotEvent,
  { measuredAtC }: MeasuredVelocities,
): Velocity => {
  const fps = calculation.inputs.muzzleVelocityFps;
  return { fps, measuredAtC: temperatureOfVelocity(load) ?? measuredAtC(fps) };
};

/** The velocity of a shot's own rounds: what was only typed then is corrected by the next measurement, whatever lot is in use by now. */
export function knownThen(shot: UsedSolutionShotEvent, measured: MeasuredVelocities): Velocity {
  const said = saidThen(shot, measured);
  if (said.measuredAtC !== null || measured.isMeasuredAbout(said.fps, firedAt(shot))) return said;
  const fps = measured.measuredSince(shot.usedAt);
  return fps === undefined ? said : { fps, measuredAtC: measured.measuredAtC(fps) };
}

/**
 * What a load's bullets may have flown with when that shot was fired, where its record says another velocity by now: a measured one
 * was true in its time, and what was only typed may have been wrong.
 */
export function velocitiesThen(
  { inputs, calculatedAt }: BallisticSolution,
  load: LoadProfile,
  shot: UsedSolutionShotEvent,
  measured: MeasuredVelocities,
): number[] {
  const { isMeasuredAbout, measuredAtC } = measured;
  const { environment, unmeasured, rifle, load: loadThen } = shot.snapshot;
  const now = {
    fps: inputs.muzzleVelocityFps,
    measuredAtC: temperatureOfVelocity(load) ?? measuredAtC(inputs.muzzleVelocityFps),
  };
  const [known, said] = [knownThen(shot, measured), saidThen(shot, measured)];
  // A measurement that says the same as now corrects what was typed: the powder may have done a part of that.
  const then = isOtherVelocity(known.fps, now.fps) ? known : said;
  // One that only a former barrel had was never true of this shot.
  if (then.fps === now.fps || !isEnteredSinceBarrel(loadThen, rifle)) return [now.fps];
  const isKnown = !unmeasured?.examples.includes('temperatureC');
  const ofShot: Moment = { at: firedAt(shot), temperatureC: isKnown ? environment.temperatureC : null };
  const ofNow: Moment = { at: calculatedAt, temperatureC: inputs.environment.temperatureC };
  const wasTrue = ({ fps, measuredAtC: atC }: Velocity, { at, temperatureC }: Moment) =>
    atC !== null && temperatureC !== null ? isAsWarm(atC, temperatureC) : isMeasuredAbout(fps, at);
  // Another lot, a barrel that was shot in, or a chronograph that was off: where the shots hit tells which.
  const isOfOtherRounds =
    then.measuredAtC !== null && now.measuredAtC !== null
      ? isBeyondWarmth({ ...then, measuredAtC: then.measuredAtC }, { ...now, measuredAtC: now.measuredAtC })
      : wasTrue(then, ofShot) && wasTrue(now, { ...ofNow, temperatureC: then.measuredAtC });
  if (isOfOtherRounds) return [...new Set([now.fps, inWarmthOf(then, ofShot), inWarmthOf(said, ofShot)])];
  const isWarmthOpen = ofShot.temperatureC === null && !isSameDay(ofShot, ofNow);
  const warmerC = (ofShot.temperatureC ?? ofNow.temperatureC!) - ofNow.temperatureC!;
  const fasterFps = [FASTER_PER_C * warmerC, FASTER_PER_PERCENT * percentMorePowder(loadThen, load)];
  // The rest of the difference was wrong, and is corrected by now.
  const thenFps = isWarmthOpen ? then.fps : now.fps + asPowderAllows(then.fps - now.fps, fasterFps);
  if (thenFps === now.fps) return [now.fps];
  const both = [
    { ...now, isMeasured: wasTrue(now, ofShot) },
    { fps: thenFps, isMeasured: wasTrue(then, ofShot) },
  ];
  const likely = both.filter(({ isMeasured }) => isMeasured);
  return (likely.length > 0 ? likely : both).map(({ fps }) => fps);
}

/** What rounds of a measured velocity had on another day. */
const inWarmthOf = ({ fps, measuredAtC }: Velocity, { temperatureC }: Moment): number =>
  measuredAtC === null || temperatureC === null
    ? fps
    : fps + USUALLY_FASTER_PER_C * (temperatureC - measuredAtC);
