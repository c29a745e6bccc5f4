import type { LocalData } from '../../document/local-data';
import { gapText, type ToldOfVelocities, velocityGap } from '../../records/velocity/measured-velocity';
import type { DevelopedVelocity } from '../../records/velocity/retold-velocities';
import { capitalized } from '../../shared/words';
import type { CalibrationRangeDay } from '../ledger/ledger-types';
import { shotOfRow } from '../ledger/standing-shots';
import type { Pair } from '../profiles/calibrated-values';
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
