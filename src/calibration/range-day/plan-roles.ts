import { countDistances } from '../ledger/distances';
import type { RangeDayRow } from '../ledger/ledger-types';

type PlannedRole = Pick<RangeDayRow, 'distanceM' | 'evidenceRole' | 'purpose'>;

/** Whether the outing is meant to change the calculator, or only to collect DOPE. */
export function isCalibrationPlan(rows: readonly PlannedRole[]): boolean {
  return rows.some(({ evidenceRole }) => evidenceRole !== 'record_only');
}

/** What a calibration still needs before its first shot: results to fit, and one that judges the fit. */
export function calibrationPlanIssues(rows: readonly PlannedRole[]): string[] {
  if (!isCalibrationPlan(rows)) return [];
  const fitRows = rows.filter(({ evidenceRole }) => evidenceRole === 'calibration_fit');
  const needs: [isMet: boolean, issue: string][] = [
    [
      countDistances(fitRows.map(({ distanceM }) => distanceM)) >= 2,
      'Calculator calibration needs at least two distinct CALIBRATION FIT distances.',
    ],
    [
      rows.some(({ evidenceRole }) => evidenceRole === 'blind_holdout'),
      'Calculator calibration needs a separate BLIND HOLDOUT row.',
    ],
    [
      rows.every(
        ({ purpose, evidenceRole }) => purpose !== 'scope_tracking' || evidenceRole === 'record_only',
      ),
      'SCOPE TRACKING tries the turret, not the load: such a row is RECORD ONLY.',
    ],
  ];
  return needs.filter(([isMet]) => !isMet).map(([, issue]) => issue);
}
