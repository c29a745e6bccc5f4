/*
 * Plays whole Range Days through a simulated shooter and checks what the controls offer at each
 * point. Every step replaces the shooter's ledger, and the views are worked out from it anew, so a
 * view taken earlier doesn't follow later steps. A full day runs in a fixed order: results for the
 * fit rows, the frozen candidate, the blind shot, the end of the day, then the decisions. The
 * tests leave that path at different points, by a refused fit, a shot taken back, a lost sheet or
 * an early end.
 */
import { expect, test } from 'vitest';
import { findShot } from '../ledger/ledger-lookup';
import { joinCalibrationLedgers } from '../ledger/ledger-merge';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { freezeQuestion } from '../proposals/propose-candidate';
import { canBeMistake, saveMistake } from '../shots/entry/mistake';
import { saveShotResult } from '../shots/entry/save-result';
import { MEASURED } from '../testing/measured-entries';
import { createShooter, taken } from '../testing/outing';
import { nextPlannedDistance, rangeDayView } from './controls';
import { offerRangeDayReplacement, replaceRangeDay } from './replace';

test('a day whose fit was refused can be ended, and another one started', () => {
  const shooter = createShooter({ trueBcG7: 0.3 });
  shooter.startDay();
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  expect(() => shooter.propose()).toThrow(/does not support a material G7 change/);
  const { canComplete, endEarly } = rangeDayView(shooter.ledger)!;
  // The blind row was never fired, so the day can't be completed in the plain way, and the view
  // offers the early end with its question instead.
  expect(canComplete).toBe(false);
  expect(endEarly?.message).toBe('Not fired, and no longer to be fired on this day: 500 m · BLIND HOLDOUT.');
  shooter.completeDay();
  expect(shooter.startDay({ 600: 'record_only' }).rows).toHaveLength(1);
});

test('of two days that phones have begun without each other, one waits and is named', () => {
  const [here, there] = [createShooter(), createShooter()];
  here.startDay({ 300: 'record_only' });
  there.startDay({ 500: 'record_only' });
  // Each phone's day was open in its own ledger, so the joined one holds two open days, and just
  // one of them can be in use.
  here.ledger = joinCalibrationLedgers(here.ledger, there.ledger);
  expect(rangeDayView(here.ledger)?.waiting).toMatch(/^500 m .* was begun as well, and waits here/);
  here.completeDay();
  expect(rangeDayView(here.ledger)).toMatchObject({ waiting: null, rows: [{ row: { distanceM: 500 } }] });
});

test('the question before an early end tells what can still be added and what is lost', () => {
  const shooter = createShooter({ trueBcG7: 0.26 });
  shooter.startDay({
    300: 'calibration_fit',
    400: 'calibration_fit',
    500: 'blind_holdout',
    600: 'record_only',
  });
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  shooter.propose();
  // Fired but left without a result, which puts 600 m in the second paragraph, while 500 m, never
  // fired, is in the first.
  const pending = shooter.fire(600);
  expect(rangeDayView(shooter.ledger)?.endEarly?.message.split('\n\n')).toEqual([
    'Not fired, and no longer to be fired on this day: 500 m · BLIND HOLDOUT.',
    'Still without a result, which can be added later: 600 m · RECORD ONLY.',
    'Without its blind result the frozen candidate can never be applied.',
  ]);
  shooter.completeDay();
  // The check is that this doesn't throw: a shot fired during the day takes its result even after
  // the end.
  shooter.enterResult(pending);
});

test('the blind row says what comes before it, until the candidate is frozen', () => {
  const shooter = createShooter({ trueBcG7: 0.26 });
  shooter.startDay();
  // A function, so that each call reads the ledger as it stands by then.
  const told = () => rangeDayView(shooter.ledger)?.rows.map(({ waitsFor }) => waitsFor);
  shooter.enterResult(shooter.fire(300));
  expect(told()).toEqual([null, null, expect.stringMatching(/First enter the results at 400 m, and freeze/)]);
  shooter.enterResult(shooter.fire(400));
  expect(told()?.[2]).toMatch(/First freeze the candidate\.$/);
  shooter.propose();
  expect(told()).toEqual([null, null, null]);
});

test('a row that was not inspected is done, and trains nothing', () => {
  const shooter = createShooter();
  shooter.startDay();
  shooter.enterResult(shooter.fire(300));
  shooter.enterResult(shooter.fire(400), { inspectionState: 'not_inspected' });
  const { rows, propose } = rangeDayView(shooter.ledger)!;
  expect(rows.map(({ title, state }) => [title, state])).toEqual([
    ['300 m · CALIBRATION FIT', 'recorded'],
    ['400 m · CALIBRATION FIT', 'not_inspected'],
    ['500 m · BLIND HOLDOUT', 'awaiting_solution'],
  ]);
  // Only 300 m has a measured result, and a fit needs two distances, so the finished row at 400 m
  // doesn't help.
  expect(propose).toEqual({ isEnabled: false });
});

test('a fit row whose shot was recorded by mistake is shot again, and the day goes on to its end', () => {
  const shooter = createShooter();
  shooter.startDay();
  const takeBack = (id: string) => shooter.take(saveMistake(shooter.ledger, id, shooter.now()));
  const wrong = shooter.fire(300);
  shooter.enterResult(wrong, { impactVertical: '+90' });
  takeBack(wrong.id);
  // Taking the shot back frees its row, so the plan leads to 300 m again rather than on to 400 m.
  expect(nextPlannedDistance(shooter.ledger)).toEqual({ targetDistanceM: 300 });
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  // Whoever thinks better of it finds the row with the shot that took its place.
  shooter.take(
    saveShotResult(
      shooter.ledger,
      wrong.id,
      MEASURED,
      shooter.now(),
      effectiveObservationForShot(shooter.ledger, wrong.id)!.id,
    ),
  );
  shooter.propose();
  const fitted = shooter.card().proposal.evidence.map(({ shotEventId }) => shotEventId);
  // The first shot has a valid result again, but its row belongs to the later one. Fitting both
  // would count 300 m twice.
  expect(fitted).not.toContain(wrong.id);
  // A shot that a frozen candidate was fitted to can't be taken back any more, or the candidate
  // would rest on evidence that is gone.
  expect(canBeMistake(shooter.ledger, findShot(shooter.ledger, fitted[0]!)!)).toBe(false);

  takeBack(shooter.fire(500).id);
  const blind = shooter.fire(500);
  // The second shot takes over the blind role, because the first was taken back before any result
  // was entered.
  expect(blind.evidenceRole).toBe('blind_holdout');
  shooter.enterResult(blind);
  expect(canBeMistake(shooter.ledger, blind)).toBe(false);
  shooter.completeDay();
  // The order matters: the blind result is evaluated before the review, and the review comes
  // before the values are applied.
  for (const action of ['evaluate', 'review', 'apply'] as const) shooter.decide(action);
  // A new calculation uses the applied coefficient, which must lie within 0.0005 of the true one.
  expect(shooter.calculate(500).load.bcG7).toBeCloseTo(shooter.trueBcG7, 3);
});

test('the next distance follows the plan', () => {
  const shooter = createShooter();
  shooter.startDay({ 300: 'record_only' });
  expect(nextPlannedDistance(shooter.ledger)).toEqual({ targetDistanceM: 300 });
  shooter.fire(300);
  // Firing is enough to use up the row; its result is still missing here.
  expect(nextPlannedDistance(shooter.ledger).refusal?.title).toBe('All planned solutions marked');
});

test('a plan whose sheets are lost is closed and starts anew, unless it was fired at', () => {
  const shooter = createShooter();
  const { rifle, load } = shooter;
  const old = shooter.startDay();
  // The outcome is never taken into the shooter's ledger, so the old day stays open there and the
  // same replacement can be tried again after a shot.
  const replace = () =>
    replaceRangeDay(shooter.ledger, old, 'Lost.', { rifle, load, paperSize: 'a3' }, shooter.actor());
  expect(offerRangeDayReplacement(shooter.ledger, old, 'Lost.').refusal).toBeUndefined();

  const { day, links } = taken(replace());
  expect(day).toMatchObject({ name: `Replacement for ${old.name}`, replacesRangeDayId: old.id });
  const plan = ({ rows }: typeof old) =>
    rows.map(({ distanceM, purpose, evidenceRole }) => ({ distanceM, purpose, evidenceRole }));
  expect(plan(day)).toEqual(plan(old));
  // The links keep the order of the rows. Starting a day relies on that when it reverses them to
  // put the first sheet on top.
  expect(links.map(({ targetId }) => targetId)).toEqual(day.rows.map(({ targetId }) => targetId));
  expect(day.rows[0]?.targetId).not.toBe(old.rows[0]?.targetId);

  shooter.fire(300);
  expect(replace().refusal?.message).toMatch(/^Lost\.\n\n1 shot record\(s\) already reference/);
});

test('whoever freezes a candidate before all results are in knows what that means, and is led to its blind row', () => {
  const shooter = createShooter({ trueBcG7: 0.26 });
  const note = () => rangeDayView(shooter.ledger)?.fitNote;
  // Three fit rows, one more than a fit needs, so that a candidate is possible while a planned
  // result is still missing.
  const day = { 300: 'calibration_fit', 400: 'calibration_fit', 450: 'calibration_fit' } as const;
  shooter.startDay({ ...day, 500: 'blind_holdout' });
  shooter.enterResult(shooter.fire(300));
  // With one distance measured no fit is possible, so the note lists both open rows. From two on,
  // it only advises waiting for 450 m.
  expect(note()).toMatch(/needs measured results at two .* Still missing: 400 m and 450 m\./);
  shooter.enterResult(shooter.fire(400));
  expect(note()).toMatch(/^The result at 450 m is planned for the candidate, too\. Shoot there first/);
  const question = freezeQuestion(shooter.ledger, shooter.fit());
  expect(question.message).toMatch(/The result at 450 m was planned for it, too, and is missing\./);
  shooter.propose();
  expect(note()).toMatch(/^The candidate was frozen without the result at 450 m/);
  // Once the candidate is frozen, the blind row goes ahead of the open fit row, although 450 m is
  // nearer. That row follows when the blind shot is done.
  expect(nextPlannedDistance(shooter.ledger)).toEqual({ targetDistanceM: 500 });
  shooter.enterResult(shooter.fire(500));
  expect(nextPlannedDistance(shooter.ledger)).toEqual({ targetDistanceM: 450 });
});
