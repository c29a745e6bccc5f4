import type { Unmeasured } from '../../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import type { Notice } from '../../../core/asking';
import type { Attempt } from '../../../core/steps';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import type { Box } from '../../../records/rounds/boxes';
import { makeId } from '../../../shared/ids';
import { recordFingerprint } from '../../../shared/record-integrity';
import { numberOr } from '../../../shared/stored-values';
import { inWords, listed } from '../../../shared/words';
import { isSameDistance } from '../../ledger/distances';
import type {
  CalibrationLedger,
  CalibrationProfileVersion,
  CalibrationRangeDay,
  RangeDayRow,
} from '../../ledger/ledger-types';
import { shotOfRow } from '../../ledger/standing-shots';
import { attempt, type LedgerStep } from '../../ledger/step';
import { baselineCalibrationProfileVersion } from '../../profiles/baseline-profile';
import { changedSincePlan } from '../../range-day/changed-since-plan';
import { calibrationRangeDayStatus, rangeDayInUse } from '../../range-day/lifecycle';
import { parseActualDialClicks } from './actual-dial';
import { appendUsedSolutionShot } from './used-solution';

const NO_DIAL =
  'Enter finite signed initial elevation and wind clicks.\n\nThat is how far each turret stood from its zero when you fired: in clicks, such as 48, or as an angle in MOA or MIL. Choose its side beneath.';

/** What the solution tab knows when the shooter says that the solution was fired. */
export interface FiredSolution {
  solution: BallisticSolution | null;
  /** The pair that it was calculated with: the calibrated one. */
  rifle: RifleProfile | undefined;
  load: LoadProfile | undefined;
  /** Why the solution no longer holds for them and the conditions. */
  staleReasons: readonly string[];
  /** What of its conditions nobody had measured. */
  unmeasured?: Unmeasured;
  /** Which wind on a slope the dialled clicks by results are for. */
  isWindLevel?: boolean;
  /** Where its rounds came from, as far as that was said. */
  fromBox?: Box;
  /** All that its shooter knows of its day. */
  writtenDay?: string;
  /** As typed. */
  elevationDial: string;
  windDial: string;
  /** The Range Day that is shot with this phone. */
  rangeDayId?: string;
  /** The shooter said that it is no shot of the Range Day in use. */
  isBesidePlan?: boolean;
  /** The sheet in use, for a shot that no plan has a sheet for. */
  currentTargetId: string;
  usedAt: string;
}

export interface FiredStep extends LedgerStep {
  /** Whether the shot went at the sheet in use, whose link the photos will need. */
  isOnCurrentTarget: boolean;
}

/** Preserves the saved solution as fired, on the row of the Range Day in use that was planned for it. */
export function fireSolution(ledger: CalibrationLedger, fired: FiredSolution): Attempt<FiredStep> {
  const { solution, rifle, load, staleReasons } = fired;
  if (!solution || !rifle || !load) {
    return refused('Current solution required', 'Calculate the current rifle/load solution first.');
  }
  if (staleReasons.length > 0) {
    return refused(
      'Recalculate before recording',
      `This is a previous solution: ${staleReasons.join(', ')}.`,
    );
  }
  const dial = parseActualDialClicks(fired.elevationDial, fired.windDial);
  if (!dial) return refused('Actual dial required', NO_DIAL);
  const planned = fired.isBesidePlan
    ? NO_PLAN
    : plannedShot({ calibration: ledger, rangeDayId: fired.rangeDayId }, solution, load);
  const { day, row: plannedRow, changed } = planned;
  if (isSealed(planned)) return { refusal: SEALED };
  const row = changed.length > 0 ? undefined : plannedRow;
  const failure = {
    title: 'Could not preserve used solution',
    message: 'The historical solution was not saved.',
  };
  return attempt(failure, () => {
    const baseline = baselineCalibrationProfileVersion(ledger, rifle, load, solution.calculatedAt);
    const lockedVersion = row && ledger.profileVersions.find(({ id }) => id === day?.profileVersionId);
    const ballisticProfileVersion = lockedVersion ?? baseline;
    const rangeSessionId = day?.id ?? `range-session-${fired.usedAt.slice(0, 10)}`;
    const calculation = recordFingerprint(solution).slice(-8);
    const next = appendUsedSolutionShot(ledger, {
      id: makeId('shot'),
      usedAt: fired.usedAt,
      rangeSessionId,
      rangeDayRowId: row?.id ?? null,
      targetId: row?.targetId ?? fired.currentTargetId,
      sequence: nextSequence(ledger, rangeSessionId),
      evidenceRole: row?.evidenceRole ?? 'record_only',
      ballisticProfileVersion,
      calculationId: `calculation-${calculation}`,
      rifle,
      load,
      solution,
      unmeasured: fired.unmeasured,
      isWindLevel: fired.isWindLevel,
      fromBox: fired.fromBox,
      writtenDay: fired.writtenDay,
      actualInitialDial: { ...dial, scopeTrackingScale: trackingScale(ballisticProfileVersion) },
    });
    return {
      ledger: next,
      isOnCurrentTarget: !row,
      notice: {
        title: 'Solution used — pending result saved',
        message: `${solution.distanceM} m is preserved against calculation ${calculation}. Add the result later under MY WORKSPACE → DOPE.${planNote(planned, load)}`,
      },
    };
  });
}

export const SEALED: Notice = {
  title: 'Blind result still sealed',
  message: 'Create and freeze the calibration candidate before firing this blind-validation row.',
};

/** Whether a blind shot would come before the candidate that it is to judge. One that leaves its row open judges none. */
export const isSealed = ({ day, row, changed }: PlannedShot): boolean =>
  row?.evidenceRole === 'blind_holdout' &&
  changed.length === 0 &&
  !!day &&
  calibrationRangeDayStatus(day) !== 'candidate_frozen';

/** What the Range Day in use has to do with a shot. */
interface PlannedShot {
  day: CalibrationRangeDay | null;
  /** The open row for it. */
  row: RangeDayRow | null | undefined;
  /** What differs from the plan: then the row stays open. */
  changed: readonly string[];
}

const NO_PLAN: PlannedShot = { day: null, row: null, changed: [] };

/** The row of the Range Day in use that a solution is for, and what differs from its plan: then the row stays open. */
export function plannedShot(
  { calibration: ledger, rangeDayId }: { calibration: CalibrationLedger; rangeDayId?: string },
  { distanceM, inputs }: Pick<BallisticSolution, 'distanceM' | 'inputs'>,
  load: LoadProfile,
): PlannedShot {
  const day = rangeDayInUse(ledger, rangeDayId);
  const row = day && rowFor(ledger, day, distanceM);
  if (row && day.loadId !== load.id) return { day, row, changed: ['load'] };
  // Tied to its row, such a shot would spoil the fit of the whole day, and the row could never be shot again.
  const isFitted = row && row.evidenceRole !== 'record_only';
  return { day, row, changed: isFitted ? changedSincePlan(ledger, day, inputs ?? {}) : [] };
}

const refused = (title: string, message: string) => ({ refusal: { title, message } });

/** What the shot counts for: a plan may have lain open for weeks, or its row have its shot already. */
function planNote({ day, row, changed }: PlannedShot, load: LoadProfile): string {
  // A plan for another load asks for no shot of this one.
  if (!day || (!row && day.loadId !== load.id)) return '';
  if (!row) return `\n\nIt fills no open row of the Range Day ${day.name}, so it counts as RECORD ONLY.`;
  return changed.length > 0
    ? `\n\nIt doesn't count for the Range Day ${day.name}, whose plan was frozen with another ${listed(changed)}. If the plan is right, go back to it and shoot this row again. If not, end the day and plan a new one.`
    : `\n\nIt is the ${inWords(row.evidenceRole)} shot of the Range Day ${day.name}.`;
}

function rowFor(
  ledger: CalibrationLedger,
  { rows }: CalibrationRangeDay,
  distanceM: number,
): RangeDayRow | undefined {
  return rows.find((row) => isSameDistance(row.distanceM, distanceM) && !shotOfRow(ledger, row.id));
}

export function nextSequence({ shotEvents }: CalibrationLedger, rangeSessionId: string): number {
  const ofSession = shotEvents.filter((shot) => shot.rangeSessionId === rangeSessionId);
  return 1 + ofSession.reduce((highest, { sequence }) => Math.max(highest, sequence), 0);
}

export function trackingScale({ values }: CalibrationProfileVersion): number {
  const scale = numberOr(values.scopeTrackingScale, 1);
  return scale > 0 ? scale : 1;
}
