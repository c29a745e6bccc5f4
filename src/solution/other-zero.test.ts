/*
 * Plays through what a shooter is asked and told when the zero distance on record may not be where
 * the scope hits. Rifle, shot ledger and zeroings live in the closure of one owner, and its
 * helpers read and change them, so the order of calls in a test is the order of events. A fresh
 * document is built from that state before the code under test runs, and what the answers changed
 * is written back afterwards. Dialogs are answered by the label of a button within the call, so
 * nothing has to be awaited.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { enteredHit } from '../calibration/shots/entry/entered-hit';
import { fireSolution } from '../calibration/shots/entry/fire';
import { noteWithResult } from '../calibration/shots/entry/noted-anew';
import { zeroQuestion } from '../calibration/shots/entry/zero-question';
import { contradictedResult, learnedMisses, quietMiss } from '../calibration/shots/learned/learned-miss';
import { learnedText } from '../calibration/shots/result-texts';
import { zeroOfLoad } from '../calibration/shots/zero/zero-of-load';
import { zeroText } from '../calibration/shots/zero/zero-texts';
import { MEASURED } from '../calibration/testing/measured-entries';
import { createShooter } from '../calibration/testing/outing';
import type { Core } from '../core/core';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { DialogRequest } from '../platform/dialogs';
import { rifles } from '../records/document-parts';
import type { RifleProfile } from '../records/record-types';
import { settleRifle } from '../records/rifle/settle-rifle';
import { nowIso } from '../shared/times';
import { sidedTextOf } from '../ui/form/sides';
import { checkWordOnZero, checkZero } from './check-zero';

// Only Date is replaced, so timers stay real. The start is set anew before each test, and minutes
// added by one don’t reach the next.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Every call is a minute later. */
function now(): string {
  // Moves the faked clock itself, so code that reads the time by itself agrees with the caller.
  // The first call gives 08:01, the second 08:02: no two edits or shots share a time, and their
  // order stays clear.
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

const WHERE = 'At which distance is it zeroed?';

/**
 * The dial is in clicks, with a minus for down, and highCm has a sign, too: -25 is 25 cm low.
 * Without a count, a group has 3 shots.
 */
type Group = [distanceM: number, dial: number, highCm: number, shotCount?: number];

/** A rifle with clicks of 1 cm at 100 m whose scope was zeroed at 300 m, and is another one since. 13 clicks lie between the two. */
function withNewScope() {
  // The order matters: 300 m is entered with the old scope, and the edit changes nothing but the
  // scope’s name. So the record goes on saying 300 m for a scope that may have its zero elsewhere.
  const owner = createOwner(300);
  owner.edit({ scope: 'Next 4-16' });
  return owner;
}

function createOwner(zeroDistanceM: number) {
  const load = { ...exampleLoad, verified: false };
  const shooter = createShooter({ load, now, conditions: { windSpeedKmh: 0 } });
  // Kept outside the documents, since each of them is built anew: check puts the outcome here, and
  // the next document starts from it.
  let { zeroings } = createDefaultData();
  // Goes through the same step as an edit in the records, with the rifle before and after, rather
  // than just replacing it. The time comes last in the spread, so it wins over one that the change
  // brings along.
  const edit = (change: Partial<RifleProfile>) => {
    const edited = { ...shooter.rifle, ...change, updatedAt: now() };
    [shooter.rifle] = rifles.edited!([shooter.rifle], [edited]) as [RifleProfile];
  };
  // A click of 0.1 mil moves the hit by 1 cm at 100 m, 3 cm at 300 m and 6 cm at 600 m. The groups
  // below are to be read with these.
  edit({ clickUnit: 'mil', clickValue: 0.1, zeroDistanceM, scope: 'Old 3-9' });
  const recordAt = (distanceM: number): LocalData => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [load], calibration: shooter.ledger, zeroings },
    lastSolution: shooter.calculate(distanceM).solution,
  });
  // The shot is read back from the ledger after it was taken in, as results and notes refer to the
  // event that is stored there.
  const fire = (distanceM: number, dial: number) => {
    const turrets = { elevationDial: `${dial}`, windDial: '0', currentTargetId: 'QNT-000000000000' };
    const fired = { ...shooter.calculate(distanceM), ...turrets, staleReasons: [], usedAt: now() };
    shooter.take(fireSolution(shooter.ledger, fired));
    return shooter.ledger.shotEvents.at(-1)!;
  };
  const entriesOf = (highCm: number, shotCount = 3) => ({
    ...MEASURED,
    impactVertical: sidedTextOf(highCm),
    shotCount: `${shotCount}`,
  });
  return {
    edit,
    shoot: ([distanceM, dial, highCm, shotCount]: Group) =>
      void shooter.enterResult(fire(distanceM, dial), entriesOf(highCm, shotCount)),
    /** The same where the turret still stood at 0, and its shooter has said so. */
    forget([distanceM, dial, highCm, shotCount]: Group) {
      // Fired and measured as dialled, and only then noted as shot from 0. The spread keeps the
      // rest of the initial dial, so the note corrects the elevation alone.
      const shot = fire(distanceM, dial);
      shooter.enterResult(shot, entriesOf(highCm, shotCount));
      const actualInitialDial = { ...shot.actualInitialDial, elevationClicks: 0 };
      shooter.take(noteWithResult(shooter.ledger, shot.id, { actualInitialDial }, now()));
    },
    /** What is asked before such a group is saved. */
    askedOf([distanceM, dial, highCm, shotCount]: Group) {
      // The shot is in the ledger before the document is built, but its result isn’t: the question
      // comes before saving.
      const shot = fire(distanceM, dial);
      return zeroQuestion(recordAt(distanceM), shot, enteredHit(shot, entriesOf(highCm, shotCount)))?.confirm;
    },
    /** Presses CHECK, and then these answers; gives the titles of what was asked. */
    check(...answers: string[]) {
      let document = recordAt(300);
      const asked: string[] = [];
      const update = (change: (current: LocalData) => LocalData) => {
        document = change(document);
      };
      const show = ({ title, buttons = [] }: DialogRequest) => {
        asked.push(title);
        buttons.find(({ label }) => answers.includes(label.replace('\u00a0', ' ')))?.onPress?.();
      };
      const core = { documents: { latest: () => document, update }, platform: { dialogs: { show } } };
      checkZero(core as unknown as Core, () => {});
      // Of a load that hits by its owner's word, the page asks about that.
      if (asked.length === 0) checkWordOnZero(core as unknown as Core);
      // Only the zeroings and the zero distance are carried over from the document; without this,
      // an answer would be forgotten by the next call.
      ({ zeroings } = document);
      edit({ zeroDistanceM: document.rifles[0]!.zeroDistanceM });
      return asked;
    },
    /** Types another zero distance, and gives this answer. */
    correctZero(typedM: number, answer: string) {
      const show = ({ buttons = [] }: DialogRequest) =>
        buttons.find(({ label }) => label === answer)?.onPress?.();
      const typed = { ...shooter.rifle, zeroDistanceM: typedM };
      // The change is worked out on a fresh document and its rifle taken over, with the typed
      // distance on top. The edit happens only if the pressed button leads to this callback.
      settleRifle({ show }, recordAt(300), typed, (settled) =>
        edit({ ...settled(recordAt(300)).rifles[0], zeroDistanceM: typedM }),
      );
    },
    /** What is said beside the clicks for a distance, whatever its shots are called. */
    saidAt(distanceM: number) {
      const document = recordAt(distanceM);
      const solution = document.lastSolution!;
      const misses = learnedMisses(document, solution).map((miss) => miss && learnedText(miss));
      // The zero’s text stands last, however many misses come before it; the last test relies on
      // that.
      return [...misses, quietMiss(document, solution)?.why, zeroText(document, solution)];
    },
    /** The clicks for a distance, and all that speaks against them. */
    told(distanceM: number) {
      const document = recordAt(distanceM);
      const solution = document.lastSolution!;
      const { elevationClicks, elevationDirection } = solution;
      // Misses are spread into the list, so an expected list of three entries also proves that
      // there are none.
      return [
        `${elevationClicks} ${elevationDirection}`,
        ...learnedMisses(document, solution),
        contradictedResult(document, solution),
        zeroOfLoad(document, solution)?.state,
      ];
    },
  };
}

// 25 cm low at 100 m fits neither zero: from 300 m it would be 13 cm high, from 100 m centred.
// Once 100 m is answered, 300 m needs 13 clicks up, where the old record would have given 0.
test('whoever says that a new scope was zeroed is asked whether that was where they shot, and not where the old one had its zero', () => {
  const { shoot, check, told } = withNewScope();
  shoot([100, 0, -25]);
  const asked = check('ZEROED AGAIN WITH THIS LOAD', 'AT 100 M', 'ZEROED LATER');
  expect(asked).toContain(WHERE);
  expect([told(100), told(300)]).toEqual([
    ['0 UP', null, 'hits'],
    ['13 UP', null, 'hits'],
  ]);
});

test('nobody is asked who last shot with the scales at 0 where the record has the zero, or had forgotten the turret', () => {
  const { shoot, forget, check } = withNewScope();
  shoot([100, 0, -25]);
  shoot([300, 0, -9]);
  forget([500, 19, -110]);
  expect(check('TURNED SINCE, SCALES SET TO 0', 'ZEROED AGAIN WITH THIS LOAD')).toEqual([
    'Does Match load hit at the 300\u00a0m zero?',
    'Zeroed before these shots?',
  ]);
});

// With a zero at 300 m, a dial of 0 hits 13 cm high at 100 m: 13 clicks of 1 cm. So a group at 13
// cm, or a centred one with 13 clicks down, bears the record out. Only centred groups at 0 speak
// for 100 m.
test.each<[asked: string | undefined, group: Group]>([
  ['ZEROED AT 100 M', [100, 0, 0, 5]],
  ['ZEROED AT 100 M', [100, 0, 1, 3]],
  // It may have gone there by chance, or is no zero.
  [undefined, [100, 0, 0, 1]],
  [undefined, [100, 0, 13, 5]],
  [undefined, [100, -13, 0, 5]],
  [undefined, [300, 0, 0, 5]],
])('%s is offered after a group of %j', (asked, group) => {
  const { askedOf } = withNewScope();
  expect(askedOf(group)?.replace('\u00a0', ' ')).toBe(asked);
});

test('once a record’s zero is put right, groups that were centred there by then ask for nothing', () => {
  const { shoot, edit, check, told } = withNewScope();
  shoot([100, 0, -25]);
  check('ZEROED AGAIN WITH THIS LOAD', 'AT 300 M', 'ZEROED LATER');
  shoot([100, 0, 0, 5]);
  edit({ zeroDistanceM: 100 });
  expect([told(100), told(300)]).toEqual([
    ['0 UP', null, 'hits'],
    ['13 UP', null, 'hits'],
  ]);
});

/**
 * What a zero at 100 m does: 300 m needs 13 clicks of 3 cm, so at a dial of 0 the group lands
 * about 39 cm low.
 */
const FARTHER: Group[] = [
  [300, 0, -40, 5],
  [600, 35, -60, 5],
];

test.each<[what: string, groups: Group[], before?: string[], after?: string[]]>([
  ['a miss farther away', [[600, 35, -48, 8]]],
  ['a hit at the zero', [[100, 0, 0, 5], ...FARTHER]],
  ['a miss at the zero', [[100, 0, -20, 5]]],
  ['a later word', [[100, 0, -20, 5]], [], ['TURNED SINCE, SCALES SET TO 0', 'ZEROED LATER']],
  ['a word that the scope wasn’t zeroed', FARTHER, ['NOT ZEROED SINCE']],
  ['a word that it was', FARTHER, ['TURNED SINCE, SCALES SET TO 0', 'ZEROED LATER'], ['SAID BY MISTAKE']],
])('%s tells the same once a mistyped zero distance is put right', (_, groups, before = [], after = []) => {
  // Both fire the same groups, and only the record differs. The owner whose record was right from
  // the start is the yardstick, so no text is spelled out here.
  const [right, mistyped] = [createOwner(100), createOwner(300)];
  for (const group of groups) {
    right.shoot(group);
    mistyped.shoot(group);
  }
  mistyped.check(...before);
  mistyped.correctZero(100, 'ONLY THE RECORD WAS WRONG');
  for (const owner of [right, mistyped]) owner.check(...after);
  for (const distanceM of [100, 300, 600]) {
    expect(mistyped.saidAt(distanceM)).toEqual(right.saidAt(distanceM));
  }
});

// The group was shot through the old scope. Calling the record wrong must not reach back to it, so
// both answers have to end in the same words.
test('what a former scope did from that distance stays as it was', () => {
  const [kept, corrected] = [createOwner(300), createOwner(300)];
  for (const owner of [kept, corrected]) {
    owner.shoot([600, 30, -20, 8]);
    owner.edit({ scope: 'Next 4-16' });
  }
  kept.correctZero(100, 'IT IS ZEROED THERE');
  corrected.correctZero(100, 'ONLY THE RECORD WAS WRONG');
  for (const owner of [kept, corrected]) owner.check('ZEROED WITH THIS LOAD', 'AT 100 M', 'ZEROED LATER');
  expect(corrected.saidAt(600)).toEqual(kept.saidAt(600));
});

test('a word that was said beside a mistyped zero distance is told with the right one', () => {
  const { shoot, check, correctZero, edit, saidAt } = createOwner(300);
  for (const group of FARTHER) shoot(group);
  check('TURNED SINCE, SCALES SET TO 0', 'ZEROED LATER');
  correctZero(100, 'ONLY THE RECORD WAS WRONG');
  edit({ scope: 'Next 4-16' });
  // \s also matches the no-break space between number and unit.
  expect(saidAt(100).at(-1)).toMatch(/hits at 100\sm/);
});
