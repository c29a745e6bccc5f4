/*
 * Decides whether the active rifle and load, with their present values, still suit a planned Range
 * Day. pairWarning goes from the broadest obstacle to the narrowest: nothing left to shoot, wrong
 * pair, no remaining row that matters, then values changed since the plan. The first that applies
 * settles the answer, so the order of the checks is part of the result.
 */
import type { LocalData } from '../../document/local-data';
import { activeLoad, activeRifle, withPair } from '../../records/active-pair';
import { isPairInUse, pairName } from '../../records/names/pair-name';
import { listed } from '../../shared/words';
import type { CalibrationRangeDay, RangeDayRow } from '../ledger/ledger-types';
import { shotOfRow } from '../ledger/standing-shots';
import { baselineCalibrationProfileVersion } from '../profiles/baseline-profile';
import { changedSincePlan } from './changed-since-plan';
import { calibrationRangeDayStatus } from './lifecycle';

type Pair = Pick<CalibrationRangeDay, 'rifleId' | 'loadId'>;

/** This rifle and load, as far as they could be in use. */
export function usablePair(document: LocalData, pair: Pair) {
  // Puts the pair into a copy of the selection and reads it back, so a missing rifle or load gives
  // a falsy result instead of a half-filled one.
  const used = withPair(document, pair);
  const [rifle, load] = [activeRifle(used), activeLoad(used)];
  return rifle && load && { rifle, load };
}

/** Why a shot fired now would not count for the Range Day; null when it would, or all were fired. */
export function pairWarning(document: LocalData, day: CalibrationRangeDay): string | null {
  // Comes before the pair check, so a fully shot day never asks for its rifle and load again.
  if (day.rows.every(({ id }) => shotOfRow(document.calibration, id))) return null;
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  if (!rifle || !load || !isPairInUse(document, day)) {
    return `This Range Day was planned for ${pairName(document, day)}. Make that rifle and load active before you shoot its targets.`;
  }
  const { calibration } = document;
  const isFrozen = calibrationRangeDayStatus(day) === 'candidate_frozen';
  // An unshot holdout row counts in either state, a fit row only until the candidate is frozen,
  // and a record_only row never.
  const counts = ({ id, evidenceRole }: RangeDayRow) =>
    !shotOfRow(calibration, id) &&
    (evidenceRole === 'blind_holdout' || (evidenceRole === 'calibration_fit' && !isFrozen));
  // Example: after the freeze, with 300 m fit unshot and 500 m holdout shot, no row counts and
  // changed values no longer matter.
  if (!day.rows.some(counts)) return null;
  const { values } = baselineCalibrationProfileVersion(calibration, rifle, load);
  const changed = changedSincePlan(calibration, day, values);
  if (changed.length === 0) return null;
  const why = isFrozen
    ? 'can’t judge the candidate, which was found with the old value'
    : 'can’t be fitted together with the earlier ones';
  return `Changed since this plan was frozen: ${listed(changed)}. Shots calculated now ${why}. If the old value was right, put it back. If the new one is, end this day and plan a new one.`;
}
