/*
 * Plays whole range days through the ledger: a plan is started, its rows are shot in the order the
 * plan gives, a candidate is proposed, judged by the blind row, applied and reverted. The helpers
 * of `openDay` share one shooter, whose ledger grows with each step, so the tests read it through
 * functions and not through kept values. The second test merges that ledger with another phone's
 * between the steps, and the third meets a blind row before its turn.
 */
import { expect, test } from 'vitest';
import { appendCalibrationProfileVersion, createEmptyCalibrationLedger } from '../ledger/ledger';
import { mergeCalibrationLedgerStates } from '../ledger/ledger-merge';
import { baselineCalibrationProfileVersion } from '../profiles/baseline-profile';
import { createShooter } from '../testing/outing';
import { nextPlannedDistance, rangeDayView } from './controls';
import { standardRangeDayPreset, validateRangeDayDraft } from './draft';
import { startPlannedRangeDay } from './start';

/** The bullets fly as G7 0.26 does, while the load says 0.3. */
const openDay = () => {
  const shooter = createShooter({ trueBcG7: 0.26 });
  const { rifle, load } = shooter;
  // Read anew on each call, because firing and merging put another ledger in place. The result is
  // null once the day is completed, whatever the assertion says.
  const view = () => rangeDayView(shooter.ledger)!;

  /** Follows the plan to its next distance. */
  function shootNext() {
    // The cast holds only where no refusal is due: the blind row must not be reached through here
    // before a candidate is proposed.
    const { targetDistanceM } = nextPlannedDistance(shooter.ledger) as { targetDistanceM: number };
    const shot = shooter.fire(targetDistanceM);
    // Found by the shot and not by its distance, which shows that firing tied the shot to its row.
    // The state has to be checked before the result is entered, as that ends it.
    const row = view().rows.find(({ shotEventId }) => shotEventId === shot.id);
    expect(row?.state).toBe('pending_observation');
    shooter.enterResult(shot);
  }

  const draft = validateRangeDayDraft(standardRangeDayPreset());
  if (!draft.valid) throw new Error(draft.issues.join());
  const outing = { rows: draft.rows, rifle, load, paperSize: 'a4' as const };
  const started = shooter.take(startPlannedRangeDay(shooter.ledger, outing, shooter.actor()));
  return { shooter, view, shootNext, started };
};

test('a range day from the plan to the calibration, and back', () => {
  const { shooter, view, shootNext, started } = openDay();
  expect(started.notice?.message).toBe(
    'The exact user-defined plan is frozen: 3 distance(s), 2 calibration-fit row(s), 1 blind row(s). Calculate 300 m, then use I USED / SHOT THIS SOLUTION.\n\nIt is for Range rifle / Match load.',
  );
  expect(view().heading).toMatch(/^300 m \/ 400 m \/ 500 m · \d{4}-\d\d-\d\d · ACTIVE$/);

  shootNext();
  // Two rows are planned for the fit, and one result isn't enough to propose from.
  expect(view().propose).toEqual({ isEnabled: false });
  shootNext();
  expect(view().propose).toEqual({ isEnabled: true });
  expect(nextPlannedDistance(shooter.ledger).refusal?.title).toBe('Blind row locked');

  // The estimates are fixed, while the interval is matched by its shape alone.
  expect(shooter.propose().notice?.message).toMatch(
    /^G7 0\.3000 → 0\.2600 \(95% CI 0\.\d{4}–0\.\d{4}\)\. Now fire and record the sealed blind row\.$/,
  );
  // Null, unlike a disabled button, says that proposing is over.
  expect(view()).toMatchObject({ status: 'candidate_frozen', propose: null, canComplete: false });

  shootNext();
  expect(view().canComplete).toBe(true);
  shooter.completeDay();
  expect(view()).toBeNull();

  expect(shooter.decide('evaluate').notice?.title).toBe('Blind validation passed');
  shooter.decide('review');
  shooter.decide('apply');
  expect(shooter.card().status).toBe('applied');
  // The applied value reaches the solution, yet the load keeps its own 0.3. That is why reverting
  // can bring back exactly 0.3.
  expect(shooter.calculate(500).load.bcG7).toBeCloseTo(0.26, 5);
  expect(shooter.load.bcG7).toBe(0.3);

  shooter.decide('revert');
  expect(shooter.card()).toMatchObject({ status: 'reverted', buttons: [{ action: 'apply_again' }] });
  expect(shooter.calculate(500).load.bcG7).toBe(0.3);
});

test('a sync before every step disturbs nothing', () => {
  const { shooter, shootNext } = openDay();
  // The other phone has named the same calculator values before, at its own time.
  const named = baselineCalibrationProfileVersion(
    createEmptyCalibrationLedger(),
    shooter.rifle,
    shooter.load,
    '2026-04-01T08:00:00.000Z',
  );
  let otherPhone = appendCalibrationProfileVersion(createEmptyCalibrationLedger(), named);
  const sync = () => {
    shooter.ledger = mergeCalibrationLedgerStates(shooter.ledger, otherPhone);
    // Takes the ledger merged just above, so the other phone also gets what this one has added.
    otherPhone = mergeCalibrationLedgerStates(otherPhone, shooter.ledger);
  };
  // Fired before the first sync, when this phone doesn't yet know the other one's profile version.
  shootNext();
  const steps = [
    shootNext,
    shooter.propose,
    shootNext,
    ...(['evaluate', 'review', 'apply', 'revert'] as const).map((action) => () => shooter.decide(action)),
  ];
  for (const step of steps) {
    sync();
    step();
  }
  const copies = new Set(
    shooter.ledger.shotEvents.map(({ snapshot }) => snapshot.ballisticProfileVersion.fingerprint),
  );
  // Three shots carry two fingerprints between them, so the steps had to cope with more than one
  // copy.
  expect(copies.size).toBe(2);
  expect(shooter.card().status).toBe('reverted');
});

test('whoever comes to the blind row too early is told what to fire before it', () => {
  const shooter = createShooter();
  // The blind row lies between the two fit rows, so going by distance alone would lead from 300 m
  // straight to it.
  shooter.startDay({ 300: 'calibration_fit', 400: 'blind_holdout', 500: 'calibration_fit' });
  shooter.fire(300);
  expect(nextPlannedDistance(shooter.ledger)).toMatchObject({
    refusal: { message: expect.stringMatching(/Fire 500 m for that\./) },
    insteadM: 500,
  });
});
