/*
 * Turns the rows of a plan into a started Range Day and returns it as a step, without storing
 * anything itself. The baseline profile and one sheet per row are made first; then the day is
 * created with those sheets, started and appended to the ledger, and at last the baseline is
 * appended, too. Rows and sheets are paired by their index all the way, so both lists need the
 * same order and length. The caller takes the new ledger, the links, the first distance and the
 * first sheet from what is returned.
 */
import type { Attempt } from '../../core/steps';
import type { DocumentSettings } from '../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { localDateOnly } from '../../shared/times';
import { distanceText } from '../../shared/units';
import type { PrintableTarget, PrintableTargetMode } from '../../targets/calibration/printable-target';
import type { TargetPaperSize } from '../../targets/page-specs';
import type { TargetLink } from '../../targets/photos/target-link';
import { appendCalibrationProfileVersion, appendCalibrationRangeDay } from '../ledger/ledger';
import type { CalibrationLedger, CalibrationRangeDay, RangeDayRow } from '../ledger/ledger-types';
import { type Actor, attempt, type LedgerStep } from '../ledger/step';
import { baselineCalibrationProfileVersion } from '../profiles/baseline-profile';
import type { RangeDayPlanRow } from './draft';
import { rangeDayInUse, startCalibrationRangeDay } from './lifecycle';
import { createCalibrationRangeDay, type RangeDayInput } from './plan';
import { createPlannedTargetBundle, type PlannedTargetBundle } from './planned-target';
import { plannedDistanceLabel, targetLabels } from './target-labels';

/** A started Range Day, with all that the document and the screen take from it. */
export interface StartedStep extends LedgerStep {
  day: CalibrationRangeDay;
  /** Goes into the conditions, so that the first row can be calculated at once. */
  targetDistanceM: number;
  /** Go into the photos' list of printed targets. */
  links: readonly TargetLink[];
  /** The sheet of the first row: the one in use from now on. */
  currentTarget: PrintableTarget;
}

/** What new sheets are made for. */
export interface Outing {
  rifle: RifleProfile;
  load: LoadProfile;
  paperSize: TargetPaperSize;
  /** Stands beside the metres on each sheet. */
  distanceUnit?: DocumentSettings['distanceUnit'];
}

export interface PlannedOuting extends Outing {
  rows: readonly RangeDayPlanRow[];
}

export const MODE_OF_PURPOSE: Readonly<Record<RangeDayRow['purpose'], PrintableTargetMode>> = {
  zero_group: 'zero-group',
  scope_tracking: 'scope-tracking',
  trajectory_validation: 'trajectory-validation',
};

/** Freezes the plan, with a new sheet of paper for every row, and starts the day. */
export function startPlannedRangeDay(
  ledger: CalibrationLedger,
  { rows, rifle, load, paperSize, distanceUnit = 'm' }: PlannedOuting,
  actor: Actor,
): Attempt<StartedStep> {
  // Refused before a profile, a sheet or an ID is made, so a second start leaves nothing behind.
  // The refusal is returned as a value, not thrown.
  if (rangeDayInUse(ledger)) {
    return {
      refusal: {
        title: 'Range Day already active',
        message: 'Complete the current Range Day before starting another.',
      },
    };
  }
  return attempt({ title: 'Cannot start Range Day', message: 'The plan was not saved.' }, () => {
    const { at } = actor;
    // The same `at` goes into the baseline, the name and the day. The baseline is only held here:
    // the plan refers to it by its ID, and it joins the ledger in the last step below.
    const baseline = baselineCalibrationProfileVersion(ledger, rifle, load, at);
    const bundles = rows.map(({ purpose, distanceM }) =>
      createPlannedTargetBundle({
        mode: MODE_OF_PURPOSE[purpose],
        paperSize,
        context: targetLabels(rifle, load, plannedDistanceLabel(distanceM, distanceUnit)),
      }),
    );
    // Metres are written as they stand, so that 350.5 stays “350.5 m”. For any other unit the text
    // comes from the distance in metres, which is what a row keeps.
    const distances = rows.map(({ distanceM }) =>
      distanceUnit === 'm' ? `${distanceM} m` : distanceText(distanceM, { distanceUnit }),
    );
    const plan = {
      name: `${distances.join(' / ')} · ${localDateOnly(new Date(at))}`,
      profileVersionId: baseline.id,
      rifleId: rifle.id,
      loadId: load.id,
    };
    const started = startedStep(ledger, plan, rows, bundles, actor);
    const { day, targetDistanceM } = started;
    const count = (role: RangeDayRow['evidenceRole']) =>
      rows.filter(({ evidenceRole }) => evidenceRole === role).length;
    // `ledger` has to come after the spread: it replaces the one from `startedStep`, which has the
    // day but not yet the profile that the day names. The counts are taken from the rows, so that
    // two fit rows and a blind one read as 3, 2 and 1.
    return {
      ...started,
      ledger: appendCalibrationProfileVersion(started.ledger, baseline),
      notice: {
        title: 'Range Day started',
        message: `The exact user-defined plan is frozen: ${day.rows.length} distance(s), ${count('calibration_fit')} calibration-fit row(s), ${count('blind_holdout')} blind row(s). Calculate ${targetDistanceM} m, then use I USED / SHOT THIS SOLUTION.\n\nIt is for ${rifle.name} / ${load.name}.`,
      },
    };
  });
}

/**
 * What `startedStep` sets by itself is left out, so that no caller can bring an ID or a time that
 * differs from those of the rows and the event.
 */
type PlanHead = Omit<RangeDayInput, 'id' | 'createdAt' | 'rows'>;
type PlannedRow = Pick<RangeDayRow, 'distanceM' | 'purpose' | 'evidenceRole'>;

/** The plan with its sheets, started and in the ledger. */
export function startedStep(
  ledger: CalibrationLedger,
  plan: PlanHead,
  rows: readonly PlannedRow[],
  bundles: readonly PlannedTargetBundle[],
  { at, actorId }: Actor,
): StartedStep {
  // A Set drops what is there twice: the IDs a, b, a leave 2 of 3, and that throws before a day
  // exists. A sheet is traced to its row by this ID, and a lookup would find just the first of two
  // rows that share it.
  if (new Set(bundles.map(({ target }) => target.targetId)).size < bundles.length) {
    throw new Error('Range Day target IDs were not unique; no plan was stored.');
  }
  const id = makeId('range-day');
  // Needs a bundle for each row, at the same index. Row IDs count from 1, as in `…-row-1`, and all
  // blind rows of a day go into one blind set, while the other rows have null there.
  const planned = createCalibrationRangeDay({
    ...plan,
    id,
    createdAt: at,
    rows: rows.map(({ distanceM, purpose, evidenceRole }, i) => ({
      id: `${id}-row-${i + 1}`,
      targetId: bundles[i]!.target.targetId,
      distanceM,
      purpose,
      evidenceRole,
      blindSetId: evidenceRole === 'blind_holdout' ? `${id}-blind-set-1` : null,
      printableTarget: bundles[i]!.snapshot,
    })),
  });
  const day = startCalibrationRangeDay(planned, { id: makeId('range-event'), at, actorId });
  // The first row and its sheet are read without a check, so an empty plan can’t get past this
  // point.
  return {
    ledger: appendCalibrationRangeDay(ledger, day),
    day,
    targetDistanceM: day.rows[0]!.distanceM,
    links: bundles.map(({ link }) => link),
    currentTarget: bundles[0]!.target,
  };
}
