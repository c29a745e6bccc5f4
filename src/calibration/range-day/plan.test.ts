/*
 * Checks how a plan is accepted or refused, and which steps a Range Day allows in each state. The
 * builders at the top make valid rows and plans, so a case spells out just what it changes. The
 * second half takes one day through start, freeze and completion, then tries the steps again from
 * the resulting states.
 */
import { describe, expect, test } from 'vitest';
import { createEmptyCalibrationLedger } from '../ledger/ledger';
import { at } from '../testing/ledger-fixture';
import {
  calibrationRangeDayStatus,
  completeCalibrationRangeDay,
  freezeCalibrationCandidate,
  startCalibrationRangeDay,
} from './lifecycle';
import { createCalibrationRangeDay, type RangeDayInput, type RangeDayRowInput } from './plan';
import { createPlannedTargetBundle } from './planned-target';

const ledger = createEmptyCalibrationLedger();

/**
 * Row and target ids come from the distance, so rows at different distances are unique unless a
 * case overrides an id. The defaults are record_only, which keeps the calibration rules out of
 * play.
 */
function row(distanceM: number, changes: Partial<RangeDayRowInput> = {}): RangeDayRowInput {
  return {
    id: `row-${distanceM}`,
    targetId: `target-${distanceM}`,
    distanceM,
    purpose: 'trajectory_validation',
    evidenceRole: 'record_only',
    ...changes,
  };
}

const fitRow = (distanceM: number) => row(distanceM, { evidenceRole: 'calibration_fit' });
const blindRow = (distanceM: number) => row(distanceM, { evidenceRole: 'blind_holdout', blindSetId: 'set' });

const plan = (...rows: RangeDayRowInput[]) => planned({ rows });
/**
 * The changes are spread last, so a case can replace the rows or any other default.
 */
const planned = (changes: Partial<RangeDayInput>) =>
  createCalibrationRangeDay({
    ...{ id: 'day', name: 'Day', profileVersionId: 'v', rifleId: 'r', loadId: 'l', createdAt: at(0) },
    rows: [row(300)],
    ...changes,
  });

describe('a plan', () => {
  test('holds its distances as solutions do: 600 yd and 548.6 m are one row', () => {
    // 548.64 m is exactly 600 yd and is held as 548.6 m, while 300 m stays as it is.
    expect(plan(row(548.64), row(300)).rows.map(({ distanceM }) => distanceM)).toEqual([548.6, 300]);
    // The two inputs differ, yet both are held as 548.6 m, so uniqueness has to be judged after
    // rounding.
    expect(() => plan(row(548.64), row(548.6))).toThrow('Range-day distances must be unique.');
  });

  // Every case breaks a rule that is reached before any other it might break. The scope tracking
  // case has fit rows at 300, 400 and 450 m plus a holdout, so the first two calibration rules are
  // met and the third one speaks.
  test.each<[sentence: string, changes: RangeDayRowInput[]]>([
    ['Calibration Range Day needs at least one planned target row.', []],
    ['Range row 2 distance must be a number.', [row(300), row(Number.NaN)]],
    ['Range-day distances must be positive and inside the supported 4000 m solver range.', [row(0)]],
    ['Range-day distances must be positive and inside the supported 4000 m solver range.', [row(4000.01)]],
    ['Range-day distances must be at least 1 m: nothing nearer can be calculated.', [row(0.99)]],
    ['Blind hold-out set ID is required.', [row(300, { evidenceRole: 'blind_holdout' })]],
    ['Only BLIND VALIDATION rows may have a blind-set ID.', [row(300, { blindSetId: 'set' })]],
    ['Range-day row IDs must be unique.', [row(300), row(400, { id: 'row-300' })]],
    ['Range-day target IDs must be unique.', [row(300), row(400, { targetId: 'target-300' })]],
    [
      'Calculator calibration needs at least two distinct CALIBRATION FIT distances.',
      [fitRow(300), blindRow(500)],
    ],
    ['Calculator calibration needs at least two distinct CALIBRATION FIT distances.', [blindRow(500)]],
    ['Calculator calibration needs a separate BLIND HOLDOUT row.', [fitRow(300), fitRow(400)]],
    [
      'SCOPE TRACKING tries the turret, not the load: such a row is RECORD ONLY.',
      [fitRow(300), fitRow(400), { ...fitRow(450), purpose: 'scope_tracking' }, blindRow(500)],
    ],
  ])('%s', (sentence, rows) => {
    // An Error object makes toThrow compare the whole message; a plain string would accept a mere
    // part of it.
    expect(() => plan(...rows)).toThrow(new Error(sentence));
  });

  test('takes only sheets that are printed exactly as new ones are now', () => {
    const { snapshot } = createPlannedTargetBundle({
      mode: 'zero-group',
      paperSize: 'a4',
      context: { loadLabel: 'Load', profileLabel: 'Rifle' },
    });
    // Taking the fields apart lets the next steps build the same content with its keys in another
    // order.
    const { targetId, context, ...others } = snapshot;
    const withTarget = (printableTarget: typeof snapshot, id = targetId) =>
      plan(row(300, { targetId: id, printableTarget }));
    // As a server wrote it.
    const reordered = { context: { loadLabel: 'Load', profileLabel: 'Rifle' }, ...others, targetId };
    // Key order must not matter, or a sheet that had been stored and read back could no longer be
    // planned.
    expect(withTarget(reordered).rows[0]?.printableTarget).toEqual(snapshot);
    expect(() => withTarget(snapshot, 'other')).toThrow(
      'Range row and printable target IDs must match exactly.',
    );
    // Matches the start of the sentence only, so its ending can change without touching these
    // cases.
    const outdated = /^New Range Day printable target metadata must exactly match/;
    expect(() => withTarget({ ...snapshot, templateVersion: '1.0' })).toThrow(outdated);
    expect(() => withTarget({ ...snapshot, context: { loadLabel: 'My  load' } })).toThrow(outdated);
    // An empty context is not the same as none: the sheet drawn anew has to equal the given one in
    // this, too.
    expect(() => withTarget({ ...snapshot, context: {} })).toThrow(outdated);
  });

  test('names the plan it replaces, or nothing at all', () => {
    expect(planned({ replacesRangeDayId: 'old' }).replacesRangeDayId).toBe('old');
    // Asks for the key itself, because a key holding undefined would pass a comparison of values.
    expect('replacesRangeDayId' in planned({})).toBe(false);
  });
});

describe('its life', () => {
  // The minute gives both time and id, so two steps share an id exactly when they share a minute.
  const step = (minute: number) => ({ id: `event-${minute}`, at: at(minute), actorId: 'owner' });
  const candidate = { proposalId: 'p', candidateFingerprint: 'f' };
  const day = plan(fitRow(300), fitRow(400), blindRow(500));
  // The states are built from one another at minutes 1, 2 and 3, and the earlier ones are used
  // again below. That works because a step returns a new day and leaves the given one alone.
  const active = startCalibrationRangeDay(day, step(1));
  const frozen = freezeCalibrationCandidate(active, ledger, { ...step(2), ...candidate });
  const completed = completeCalibrationRangeDay(frozen, ledger, step(3));
  // The keys are the status names themselves, which lets the next test compare them with the
  // computed status.
  const days = { planned: day, active, candidate_frozen: frozen, completed };

  test('changes the status, never the plan', () => {
    for (const [status, state] of Object.entries(days)) {
      expect(calibrationRangeDayStatus(state)).toBe(status);
      // The fingerprint covers the plan without its events, so it must survive all three steps.
      expect(state.planFingerprint).toBe(day.planFingerprint);
    }
  });

  // An active day may be completed without a freeze, which is why its row refuses nothing but a
  // second start.
  test.each<[state: keyof typeof days, refused: string[]]>([
    ['planned', ['freeze', 'complete']],
    ['active', ['start']],
    ['candidate_frozen', ['start', 'freeze']],
    ['completed', ['start', 'freeze', 'complete']],
  ])('%s refuses to %j', (state, refused) => {
    // Minute 9 is unused in the states above, so a refusal comes from the status and not from a
    // repeated event id.
    const steps = {
      start: () => startCalibrationRangeDay(days[state], step(9)),
      freeze: () => freezeCalibrationCandidate(days[state], ledger, { ...step(9), ...candidate }),
      complete: () => completeCalibrationRangeDay(days[state], ledger, step(9)),
    };
    const fails = Object.entries(steps).filter(([, take]) => {
      try {
        take();
        return false;
      } catch {
        return true;
      }
    });
    // The names come in the order of the steps object, so the lists in the table must keep start,
    // freeze, complete.
    expect(fails.map(([name]) => name)).toEqual(refused);
  });

  test('no two events share an id', () => {
    // Completing an active day is allowed, as the table shows, so the repeated id from minute 1 is
    // the sole reason to refuse.
    expect(() => completeCalibrationRangeDay(active, ledger, step(1))).toThrow(
      'Range-day event event-1 already exists.',
    );
  });
});
