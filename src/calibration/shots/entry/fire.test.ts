/*
 * Checks how a fired solution becomes a shot in the ledger, from the shooter's tap down to the
 * record itself. The first group goes through fireSolution, which picks the row of a Range Day,
 * refuses what can't be recorded and decides what the shot counts for. The second calls the
 * functions beneath it with a handmade input, to reach rules that the tap would not break. Ledgers
 * are replaced and not changed in place, so each step has to work on the one returned before it.
 */
import { describe, expect, test } from 'vitest';
import { storeDistance } from '../../../shared/units';
import { createShooter, taken } from '../../testing/outing';
import { type FiredSolution, fireSolution } from './fire';
import { appendUsedSolutionShot, createUsedSolutionShot, type UsedSolutionInput } from './used-solution';

function fired(changes: Partial<FiredSolution> = {}, shooter = createShooter()): FiredSolution {
  // The changes are spread last, so passing another calculation replaces the 400 m one together
  // with its rifle and load.
  return {
    ...shooter.calculate(400),
    staleReasons: [],
    elevationDial: '12',
    windDial: '-0.5',
    currentTargetId: 'QNT-000000000000',
    usedAt: '2026-05-01T23:30:00.000Z',
    ...changes,
  };
}

describe('I USED / SHOT THIS SOLUTION', () => {
  test('preserves a shot outside any plan, counted within its day', () => {
    const shooter = createShooter();
    for (const sequence of [1, 2]) {
      const step = taken(fireSolution(shooter.ledger, fired({}, shooter)));
      // Without carrying the ledger over, the second shot would find no earlier one in its session
      // and get sequence 1 again.
      shooter.ledger = step.ledger;
      expect(step.isOnCurrentTarget).toBe(true);
      expect(step.ledger.shotEvents.at(-1)).toMatchObject({
        rangeSessionId: 'range-session-2026-05-01',
        sequence,
        rangeDayRowId: null,
        evidenceRole: 'record_only',
        target: { distanceM: 400 },
        actualInitialDial: { elevationClicks: 12, windClicks: -0.5, source: 'user_entered' },
      });
    }
  });

  // The order of the checks shows in the second row: its wind dial is blank too, yet the stale
  // solution is what is named. The last row passes all checks before the save, so its title is the
  // one given for a save that fails.
  test.each<[title: string, changes: Partial<FiredSolution>]>([
    ['Current solution required', { solution: null }],
    ['Recalculate before recording', { staleReasons: ['active load changed'], windDial: '' }],
    ['Actual dial required', { windDial: ' ' }],
    ['Actual dial required', { elevationDial: '1,5' }],
    ['Actual dial required', { elevationDial: '3 up' }],
    ['Could not preserve used solution', { currentTargetId: '' }],
  ])('%s: %j', (title, changes) => {
    expect(fireSolution(createShooter().ledger, fired(changes)).refusal?.title).toBe(title);
  });

  // 600 yd are 548.64 m, while the row was planned at 548.6 m; the two have to count as the same
  // distance.
  test('finds its planned row, whatever unit the distance was typed in', () => {
    const shooter = createShooter();
    const day = shooter.startDay({ 548.6: 'record_only' });
    const shot = shooter.fire(storeDistance(600, 'yd'));
    expect(shot).toMatchObject({ rangeDayRowId: day.rows[0]?.id, targetId: day.rows[0]?.targetId });
    // The row has its shot; a second one belongs to the day, but to no row.
    expect(shooter.fire(548.6)).toMatchObject({ rangeSessionId: day.id, sequence: 2, rangeDayRowId: null });
  });

  test('leaves a fit row open for a shot that can be fitted, and keeps the other one beside the plan', () => {
    const shooter = createShooter();
    const [row] = shooter.startDay().rows;
    const planned = shooter.load;
    shooter.load = { ...planned, muzzleVelocityFps: 2750 };
    // The changed velocity makes the plan differ, so the shot is saved without its row and with a
    // profile made from the load as it is now, not with the version locked for the day.
    const step = shooter.take(fireSolution(shooter.ledger, fired(shooter.calculate(300), shooter)));
    expect(step.notice?.message).toMatch(
      /frozen with another muzzle velocity\. If the plan is right, go back/,
    );
    expect(step.ledger.shotEvents[0]).toMatchObject({
      rangeDayRowId: null,
      evidenceRole: 'record_only',
      snapshot: { ballisticProfileVersion: { values: { muzzleVelocityFps: 2750 } } },
    });
    shooter.load = planned;
    // The row can still take this shot because the one before was never tied to it.
    expect(shooter.fire(300).rangeDayRowId).toBe(row!.id);
  });

  // Another load is noticed before the role of the row is looked at. The shot at 500 m is
  // therefore not held back as sealed: it leaves the blind row open and judges no candidate.
  test('keeps a shot with another load beside the plan, also where a blind row waits', () => {
    const shooter = createShooter();
    shooter.startDay();
    shooter.load = { ...shooter.load, id: 'other-load' };
    for (const distanceM of [300, 500]) {
      const step = shooter.take(fireSolution(shooter.ledger, fired(shooter.calculate(distanceM), shooter)));
      expect(step.notice?.message).toMatch(/frozen with another load\. If the plan is right, go back/);
      expect(step.ledger.shotEvents.at(-1)).toMatchObject({
        rangeDayRowId: null,
        evidenceRole: 'record_only',
      });
    }
  });

  test('leaves a blind row sealed until the candidate is frozen, and lets pass what doesn’t count for it', () => {
    const shooter = createShooter({ trueBcG7: 0.26 });
    shooter.startDay();
    for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
    // Results for the fitted rows are not enough; the day must have reached its frozen candidate
    // before the blind row opens.
    expect(() => shooter.fire(500)).toThrow(/^Blind result still sealed/);
    const planned = shooter.load;
    shooter.load = { ...planned, muzzleVelocityFps: 2580 };
    // The same distance passes with another velocity, as the shot then stands beside the plan. It
    // also leaves the row free for the blind shot below.
    expect(shooter.fire(500)).toMatchObject({ evidenceRole: 'record_only', rangeDayRowId: null });
    shooter.load = planned;
    shooter.propose();
    expect(shooter.fire(500).evidenceRole).toBe('blind_holdout');
  });
});

describe('a used solution', () => {
  const shooter = createShooter();
  const { solution, rifle, load } = shooter.calculate(50);
  shooter.fire(50);
  // This saved shot lends its profile version to the input, and its id and session to the rows
  // that test for duplicates.
  const [shot] = shooter.ledger.shotEvents;
  // Leaves out the dial, the target and the role, so that each test shows either the default or
  // the one value it sets.
  const input: UsedSolutionInput = {
    id: 'shot',
    usedAt: shooter.now(),
    rangeSessionId: 'session',
    targetId: 'target',
    sequence: 1,
    ballisticProfileVersion: shot!.snapshot.ballisticProfileVersion,
    calculationId: 'calculation',
    solution,
    rifle,
    load,
  };

  // Directions become signs: 3 DOWN is stored as -3 and 2 LEFT as -2. The source tells such a dial
  // from one that was typed.
  test('was dialled as recommended unless something else was entered', () => {
    const left = {
      ...solution,
      elevationDirection: 'DOWN',
      elevationClicks: 3,
      windDirection: 'LEFT',
      windClicks: 2,
    };
    const { actualInitialDial } = createUsedSolutionShot({ ...input, solution: left as typeof solution });
    expect(actualInitialDial).toMatchObject({ elevationClicks: -3, windClicks: -2, source: 'recommended' });
  });

  // Each row spoils one thing in an input that is otherwise valid, so the sentence names the rule
  // that was broken. The last keeps its new id but joins the fired shot's session, where sequence
  // 1 is taken.
  test.each<[sentence: string | RegExp, changes: Partial<UsedSolutionInput> | { solution: object }]>([
    [/^I USED THIS SOLUTION requires the complete/, { solution: { ...solution, inputs: undefined } }],
    ['Solution load does not match the snapshotted load.', { load: { ...load, id: 'other' } }],
    ['Snapshotted load is not linked to the snapshotted rifle.', { load: { ...load, rifleId: 'other' } }],
    ['Shot sequence must be a positive integer.', { sequence: 1.5 }],
    [
      'Target distance must match the historical solution and environment snapshot.',
      { target: { distanceM: 50.1 } },
    ],
    [
      'Click value and scope tracking scale must be positive.',
      { actualInitialDial: { scopeTrackingScale: 0 } },
    ],
    ['Range-day row lost must exist exactly once.', { rangeDayRowId: 'lost' }],
    [`Shot event ${shot!.id} already exists.`, { id: shot!.id }],
    [
      `Range session ${shot!.rangeSessionId} already has shot sequence 1.`,
      { rangeSessionId: shot!.rangeSessionId },
    ],
  ])('%s', (sentence, changes) => {
    // The cast is needed because some rows are incomplete on purpose, such as a dial with nothing
    // but a tracking scale.
    const append = () =>
      appendUsedSolutionShot(shooter.ledger, { ...input, ...changes } as UsedSolutionInput);
    expect(append).toThrow(sentence);
  });

  test('on a planned row is exactly what was planned', () => {
    const planned = createShooter();
    const [row] = planned.startDay({ 50: 'record_only' }).rows;
    const { profileVersionId } = planned.ledger.rangeDays[0]!;
    const onRow = {
      ...input,
      ballisticProfileVersion: planned.ledger.profileVersions.find(({ id }) => id === profileVersionId)!,
      rangeDayRowId: row!.id,
      targetId: row!.targetId,
    };
    const append = (changes: Partial<UsedSolutionInput>, ledger = planned.ledger) =>
      appendUsedSolutionShot(ledger, { ...onRow, ...changes });
    // The row was planned as record_only, so a role that would count for the fit contradicts it.
    expect(() => append({ evidenceRole: 'calibration_fit' })).toThrow(
      'Shot target, distance and evidence role must match its locked Range Day row.',
    );
    // Only the id differs: a profile with the very same values is still refused if it isn't the
    // version locked for the day.
    const other = { ...onRow.ballisticProfileVersion, id: 'other' };
    expect(() => append({ ballisticProfileVersion: other })).toThrow(
      'Shot rifle/load/profile snapshot does not match its locked Range Day.',
    );
    // The inner call succeeds and returns a ledger in which the row has its shot. The new id and
    // sequence keep the duplicate checks quiet, so the refusal comes from the row.
    expect(() => append({ id: 'second', sequence: 2 }, append({}))).toThrow(
      `Range-day row ${row!.id} already has a used solution.`,
    );
  });
});
