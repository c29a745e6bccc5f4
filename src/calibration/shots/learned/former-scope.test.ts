/*
 * Checks that what a far group has shown of a load’s drag still counts once another scope is
 * mounted. The simulated owner’s bullets fly by a lower G7 coefficient than the record holds, and
 * the clicks advised are compared with those that the true one asks for. The helper’s functions
 * share one shooter and its zeroings, and each builds on what the calls before it left, so their
 * order is part of what is tested.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { rifles } from '../../../records/document-parts';
import type { RifleProfile } from '../../../records/record-types';
import { nowIso } from '../../../shared/times';
import { createShooter } from '../../testing/outing';
import { withWordOnZero } from '../zero/word-on-zero';
import { learnedMisses } from './learned-miss';
import { leastToDial } from './told-miss';

const MIL = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const QUARTER = {
  clickUnit: 'moa',
  clickValue: 0.25,
  manualClickUnit: 'moa',
  manualClickValue: 0.25,
} as const;

// Only `Date` is faked, so each test starts at the same moment while other timers run as usual.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Every call is a minute later. */
function now(): string {
  // Shots, words on the zero and edits thus get different times, in the order in which they
  // happen, though the test itself takes but a moment.
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

/** A light bullet that slows down more than its record says, on a rifle whose owner zeroes it, and says so. */
function createOwner(trueBcG7: number, scope: Partial<RifleProfile>) {
  const load = { ...exampleLoad, verified: false, bcG7: 0.18, publishedBcG7: 0.18, muzzleVelocityFps: 2887 };
  const conditions = { windSpeedKmh: 0 };
  const shooter = createShooter({ load, trueBcG7, conditions, now });
  shooter.rifle = { ...shooter.rifle, scope: 'Long scope', ...scope };
  let { zeroings } = createDefaultData();
  // Built anew at each call: rifle, ledger and zeroings change as the owner goes on, and a
  // document kept from earlier would lack the latest of them.
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [load], calibration: shooter.ledger, zeroings },
  });
  return {
    shoot: (distanceM: number, lowMoa = 0) =>
      shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' }, lowMoa),
    sayZeroed() {
      // Assigns to the outer `zeroings`, which the next `document()` reads; the parentheses keep
      // the braces from being read as a block.
      ({ zeroings } = withWordOnZero(document(), shooter.calculate(100).solution, true, { since: now() }));
    },
    changeScope(change: Partial<RifleProfile>) {
      const edited = { ...shooter.rifle, ...change, updatedAt: now() };
      // Goes through the records’ own editing instead of writing a former scope by hand, so the
      // test covers what an edit makes of the old scope.
      [shooter.rifle] = rifles.edited!([shooter.rifle], [edited]) as [RifleProfile];
    },
    /** How far off the clicks to dial at this distance are, by results or without. */
    offMoa(distanceM: number): number {
      const { solution } = shooter.calculate(distanceM);
      const [miss] = learnedMisses(document(), solution);
      // Without any advice, the calculated clicks count. If the results were forgotten, the error
      // of the recorded coefficient would show here in full.
      const dialled = miss?.neededClicks
        ? leastToDial(miss.neededClicks, miss.side)
        : solution.elevationClicks;
      // Same rifle and environment as the solution, so the coefficient alone makes the difference.
      const truth = calculateBallistics(
        shooter.rifle,
        { ...load, bcG7: trueBcG7 },
        solution.inputs.environment,
      );
      const offRad = dialled * clickRadians(shooter.rifle) - truth.elevationRadSigned;
      return Math.abs(offRad) / RADIANS_PER_MOA;
    },
  };
}

const HIT = 'hit there at once';

// Two coefficients, three pairs of scopes and two ways of zeroing make 12 cases. From MIL to MIL,
// the clicks stay alike and only the scope’s name changes.
test.each(
  [0.15, 0.14].flatMap((trueBcG7) =>
    [[MIL, QUARTER] as const, [QUARTER, MIL] as const, [MIL, MIL] as const].flatMap(([first, next]) =>
      [HIT, 'was zeroed by a miss'].map((zero) => [trueBcG7, zero, first, next] as const),
    ),
  ),
)(
  'what a G7 of %f did farther away goes along to the next scope, where it %s',
  (trueBcG7, zero, first, next) => {
    const { shoot, sayZeroed, changeScope, offMoa } = createOwner(trueBcG7, first);
    shoot(100, zero === HIT ? 0 : 1.1);
    // The group before was 1.1 MOA low, so it is the owner’s word that tells of the zero; a
    // centred group needs none.
    if (zero !== HIT) sayZeroed();
    shoot(430);
    expect(offMoa(430)).toBeLessThan(LEAST_MISS_MOA);
    changeScope({ ...next, scope: 'Other scope' });
    sayZeroed();
    // Nothing was shot with the new scope: besides the word on its zero, only the group at 430 m
    // on the old one can have brought the clicks this near.
    expect(offMoa(430)).toBeLessThan(LEAST_MISS_MOA);
  },
);
