import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import {
  gapText,
  isMeasuredAbout,
  type ToldOfVelocities,
  velocityGap,
} from '../../records/velocity/measured-velocity';
import { isOtherVelocity } from '../../records/velocity/other-velocity';
import type { DevelopedVelocity } from '../../records/velocity/retold-velocities';
import { numberOrNull } from '../../shared/stored-values';
import { storedText } from '../../shared/units';
import { capitalized } from '../../shared/words';
import type { CalibrationRangeDay } from '../ledger/ledger-types';
import { shotOfRow } from '../ledger/standing-shots';
import { calibratedPair, type Pair } from '../profiles/calibrated-values';
import { zeroFirstText } from './zero-before-fit';

// In the end, the results of a Range Day can't tell a zero or a velocity that is off from another G7.

/**
 * Why a load's velocity, as its record says it now, may not be what it flies with, and what to do about that; null once it was
 * measured. Whoever has measured another one needn't do so again.
 */
export function velocityToSettle(
  { rifle, load }: Pair,
  told: ToldOfVelocities,
  developed: DevelopedVelocity | undefined,
): { why: string; toDo: string } | null {
  const gap = velocityGap(load, told, rifle, developed);
  return gap
    ? {
        why: `${capitalized(gapText(gap, load.muzzleVelocityFps))}.`,
        toDo: typeof gap === 'object' ? 'settle which one is right' : 'measure it',
      }
    : null;
}

/** What to find out before a Range Day begins. */
export function openBeforeFit(
  document: LocalData,
  pair: Pair,
  developed: DevelopedVelocity | undefined,
): string[] {
  const { rifle, load } = pair;
  const velocity = velocityToSettle(pair, document, developed);
  return [
    zeroFirstText(document, { rifleId: rifle.id, loadId: load.id, inputs: rifle }),
    velocity
      ? `${velocity.why} ${capitalized(velocity.toDo)} before the day’s first shot: the calibration would take a wrong velocity for another G7.`
      : '',
  ].filter((text) => text !== '');
}

/** The same of a day that has begun, while none of its shots was fired. */
export function openBeforeShots(
  document: LocalData,
  { rifleId, loadId, rows }: CalibrationRangeDay,
  developed: DevelopedVelocity | undefined,
): string[] {
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const load = document.loads.find(({ id }) => id === loadId);
  const isFitAhead = rows.some(({ evidenceRole }) => evidenceRole === 'calibration_fit');
  const isBegun = rows.some(({ id }) => shotOfRow(document.calibration, id));
  return rifle && load && isFitAhead && !isBegun ? openBeforeFit(document, { rifle, load }, developed) : [];
}

/**
 * Asked before shots are fitted that were calculated with a velocity which nobody had measured, and which their load no longer has: the
 * candidate would only make up for it, and can't be taken back once it is frozen.
 */
export function velocityQuestion(document: LocalData, day: CalibrationRangeDay): Question | null {
  const { calibration, rifles, loads } = document;
  const rifle = rifles.find(({ id }) => id === day.rifleId);
  const load = loads.find(({ id }) => id === day.loadId);
  const planned = calibration.profileVersions.find(({ id }) => id === day.profileVersionId);
  const thenFps = numberOrNull(planned?.values.muzzleVelocityFps);
  if (!rifle || !load || thenFps === null) return null;
  const nowFps = calibratedPair(calibration, rifle, load).load.muzzleVelocityFps;
  const wasMeasured = isMeasuredAbout(
    day.createdAt,
    { ...load, muzzleVelocityFps: thenFps },
    document,
    rifle,
  );
  if (wasMeasured || !isOtherVelocity(thenFps, nowFps)) return null;
  const [then, now] = [thenFps, nowFps].map((fps) => storedText(fps, 'fps'));
  return {
    title: 'Was the old velocity right?',
    message: `These shots were calculated with ${then}, and their load has ${now} by now.\n\nIf ${now} is right, propose nothing: another G7 would only make up for the wrong velocity. End this day, and plan the next one with ${now}. What you have shot goes on telling your clicks.`,
    confirm: 'YES, PROPOSE',
    cancel: 'NO, IT WAS WRONG',
    isCancelFirst: true,
  };
}
