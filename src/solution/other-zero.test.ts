import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { enteredHit } from '../calibration/shots/entry/entered-hit';
import { fireSolution } from '../calibration/shots/entry/fire';
import { noteWithResult } from '../calibration/shots/entry/noted-anew';
import { zeroQuestion } from '../calibration/shots/entry/zero-question';
import { contradictedResult, learnedMisses } from '../calibration/shots/learned/learned-miss';
import { zeroOfLoad } from '../calibration/shots/zero/zero-of-load';
import { MEASURED } from '../calibration/testing/measured-entries';
import { createShooter } from '../calibration/testing/outing';
import type { Core } from '../core/core';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { DialogRequest } from '../platform/dialogs';
import { rifles } from '../records/document-parts';
import type { RifleProfile } from '../records/record-types';
import { nowIso } from '../shared/times';
import { sidedTextOf } from '../ui/form/sides';
import { checkZero } from './check-zero';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Every call is a minute later. */
function now(): string {
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

const WHERE = 'At which distance is it zeroed?';

type Group = [distanceM: number, dial: number, highCm: number, shotCount?: number];

/** A rifle with clicks of 1 cm at 100 m whose scope was zeroed at 300 m, and is another one since. 13 clicks lie between the two. */
function withNewScope() {
  const load = { ...exampleLoad, verified: false };
  const shooter = createShooter({ load, now, conditions: { windSpeedKmh: 0 } });
  let { zeroings } = createDefaultData();
  const edit = (change: Partial<RifleProfile>) => {
    const edited = { ...shooter.rifle, ...change, updatedAt: now() };
    [shooter.rifle] = rifles.edited!([shooter.rifle], [edited]) as [RifleProfile];
  };
  edit({ clickUnit: 'mil', clickValue: 0.1, zeroDistanceM: 300, scope: 'Old 3-9' });
  edit({ scope: 'Next 4-16' });
  const recordAt = (distanceM: number): LocalData => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [load], calibration: shooter.ledger, zeroings },
    lastSolution: shooter.calculate(distanceM).solution,
  });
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
      const shot = fire(distanceM, dial);
      shooter.enterResult(shot, entriesOf(highCm, shotCount));
      const actualInitialDial = { ...shot.actualInitialDial, elevationClicks: 0 };
      shooter.take(noteWithResult(shooter.ledger, shot.id, { actualInitialDial }, now()));
    },
    /** What is asked before such a group is saved. */
    askedOf([distanceM, dial, highCm, shotCount]: Group) {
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
      ({ zeroings } = document);
      edit({ zeroDistanceM: document.rifles[0]!.zeroDistanceM });
      return asked;
    },
    /** The clicks for a distance, and all that speaks against them. */
    told(distanceM: number) {
      const document = recordAt(distanceM);
      const solution = document.lastSolution!;
      const { elevationClicks, elevationDirection } = solution;
      return [
        `${elevationClicks} ${elevationDirection}`,
        ...learnedMisses(document, solution),
        contradictedResult(document, solution),
        zeroOfLoad(document, solution)?.state,
      ];
    },
  };
}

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
