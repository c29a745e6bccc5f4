/*
 * Runs the two zero checks against a rifle and a Range Day built by a small harness. The harness
 * joins a shooter, who holds the growing ledger, with a document, which holds the loads and
 * whatever its owner has said about the zero. Each check first copies the shooter's ledger into
 * the document, so it sees the shots up to that moment. The order of calls in a test is its
 * subject: the same word or group means something else before the day's shots than after them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { sidedTextOf } from '../../ui/form/sides';
import { rangeDayInUse } from '../range-day/lifecycle';
import { entriesOf } from '../shots/entry/correction';
import type { ResultEntries } from '../shots/entry/result-entries';
import { type SavedResult, saveShotResult } from '../shots/entry/save-result';
import { withWordOnZero } from '../shots/zero/word-on-zero';
import { createShooter } from '../testing/outing';
import { zeroFirstText, zeroQuestion } from './zero-before-fit';

const MATCH = { ...exampleLoad, verified: false };
/**
 * A second load changes what is asked: with only one, the zero texts have nothing to say, and the
 * fallback sentence about a missing result appears.
 */
const HUNTING = { ...MATCH, id: 'load-2', name: 'Hunting load' };

// Before the shooter's own clock begins.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T07:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** A rifle with these loads, and a Range Day whose fit rows have their results. */
function outing(loads = [MATCH, HUNTING]) {
  const shooter = createShooter({ load: MATCH });
  let document: LocalData = { ...createDefaultData(), rifles: [shooter.rifle], loads };
  return {
    shootZero: (impactVertical: string, entries: Partial<ResultEntries> = {}) =>
      shooter.enterResult(shooter.fire(100), { impactVertical: sidedTextOf(impactVertical), ...entries }),
    // Saves the same entries again over the earlier observation, so the shot stays the same while
    // its standing result becomes another record.
    addNote({ saved: { shot, observation } }: SavedResult) {
      const noted = { ...entriesOf(observation), notes: 'Cold barrel' };
      shooter.take(saveShotResult(shooter.ledger, shot.id, noted, shooter.now(), observation.id));
    },
    firstText() {
      document = { ...document, calibration: shooter.ledger };
      const { id: rifleId } = shooter.rifle;
      return zeroFirstText(document, { rifleId, loadId: MATCH.id, inputs: shooter.rifle });
    },
    shootDay() {
      shooter.startDay();
      // Only the fit rows are shot, as the question takes its first shot from those and ignores
      // the blind row.
      for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
    },
    sayZeroed() {
      const { solution } = shooter.calculate(100);
      // True stands for a scope that was zeroed now. The yes to the question passes false, which
      // leaves the time of zeroing alone.
      document = withWordOnZero({ ...document, calibration: shooter.ledger }, solution, true);
    },
    question() {
      document = { ...document, calibration: shooter.ledger };
      return zeroQuestion(document, rangeDayInUse(shooter.ledger)!);
    },
    sayYes() {
      // The question is built before the argument is read, so withYes gets the document with the
      // current ledger. Because of `this`, the method can't be destructured like the others.
      document = this.question()!.withYes(document);
    },
  };
}

test('a load whose zero nobody has confirmed is not fitted before its owner says that it hit there, or a shot does', () => {
  const asked = outing();
  asked.shootDay();
  expect(asked.question()?.message).toMatch(/^The 100 m zero is not confirmed with Match load\./);
  asked.sayYes();
  expect(asked.question()).toBeNull();

  const shot = outing();
  shot.shootDay();
  shot.shootZero('0.5');
  expect(shot.question()).toBeNull();
});

test('a miss at the zero that a hit follows was mended after the shots of the day, which still have it in them', () => {
  const shot = outing();
  shot.shootDay();
  shot.shootZero('-4');
  expect(shot.question()?.message).toMatch(/0 clicks hit 4 cm low at 100 m\. It had hit before/);
  shot.shootZero('0.5');
  // The hit settles the zero, but the time of zeroing is compared first, and it now lies after the
  // day's first shot.
  expect(shot.question()?.message).toMatch(/^The scope was zeroed after the first of these shots/);
});

test('what is learned with a rifle’s only load needs its zero confirmed, too', () => {
  const only = outing([MATCH]);
  only.shootDay();
  expect(only.question()?.message).toMatch(/^No result tells where Match load hits at 100 m\./);
  only.sayYes();
  expect(only.question()).toBeNull();
});

test('a scope that was zeroed after the shots says nothing of them', () => {
  const before = outing();
  before.sayZeroed();
  before.shootDay();
  expect(before.question()).toBeNull();

  const after = outing();
  after.shootDay();
  after.sayZeroed();
  expect(after.question()?.message).toMatch(/^The scope was zeroed after the first of these shots/);
});

test('whoever plans a day hears first what is open about its zero, and nothing once a group has settled that', () => {
  const { shootZero, firstText } = outing([MATCH]);
  expect(firstText()).toMatch(/^No result tells where Match load hits at 100 m\. Find out before/);
  shootZero('-1', { shotCount: '3' });
  // One click off with 3 shots still counts as a hit, but 8 are needed to tell, so 8 - 3 = 5 more
  // are asked for.
  expect(firstText()).toMatch(
    /hit 1 cm low at 100 m\. That may be chance, or a zero that is off by 1 click\. .* with 5 more shots there/,
  );
  // With 8 more shots the limit is reached, and the same centimetre is told as a miss.
  shootZero('-1', { shotCount: '8' });
  expect(firstText()).toMatch(/hit 1 cm low at 100 m\. Zeroed since\? Find out/);
  // So many would have told a miss.
  shootZero('0.7', { shotCount: '10' });
  expect(firstText()).toBe('');
});

test.each([
  [
    '3',
    /^The scope was zeroed by 3 shots, and none has shown since that Match load hits at 100 m\. Find out/,
  ],
  ['8', /^$/],
])('a zero that was set by %s shots asks for a proof: %s', (shotCount, told) => {
  const { shootZero, sayZeroed, addNote, firstText } = outing([MATCH]);
  const zeroedBy = shootZero('5', { shotCount });
  sayZeroed();
  expect(firstText()).toMatch(told);
  // The word on the zero still names the observation from before the note. The group is found
  // through its shot, so 3 shots remain 3 and the text must not change.
  addNote(zeroedBy);
  expect(firstText()).toMatch(told);
  shootZero('0', { shotCount: '8' });
  expect(firstText()).toBe('');
});
