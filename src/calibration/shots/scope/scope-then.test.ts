/*
 * Plays a shooter whose load may fly otherwise than its record says, and checks what is still
 * learned from their groups once scope, clicks or zero change. `createOwner` holds the state that
 * its methods share: the shooter with rifle and ledger, and the words on the zero. Tests shoot,
 * then edit the rifle, then say that it is zeroed, and `toldAt` compares what is told with a
 * trajectory calculated from the true G7. The order of these steps matters, since shots, changes
 * and zeroings are told apart by their times.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { LEAST_MISS_MOA } from '../../../ballistics/group-centre';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { rifles } from '../../../records/document-parts';
import type { RifleProfile } from '../../../records/record-types';
import { lastChanges, withMountedSince } from '../../../records/rifle/mounted-since';
import { sightOf } from '../../../records/rifle/sight';
import { nowIso } from '../../../shared/times';
import { createShooter } from '../../testing/outing';
import { learnedMisses, quietMiss } from '../learned/learned-miss';
import { OF_FORMER_SCOPE } from '../learned/quiet-miss';
import { learnedText } from '../result-texts';
import { withWordOnZero } from '../zero/word-on-zero';

const MIL = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
const QUARTER = {
  clickUnit: 'moa',
  clickValue: 0.25,
  manualClickUnit: 'moa',
  manualClickValue: 0.25,
} as const;
const CALM = { windSpeedKmh: 0 };

// Only `Date` is faked, so timers still run as usual, and each test starts at the same moment.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Every call is a minute later. */
function now(): string {
  // The clock moves before it is read, so no two calls give the same time. A bare `nowIso()`
  // doesn't move it, and gives the time of the latest event.
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

/** A shooter whose load slows down more than its record says, with what their phones know. */
function createOwner(first: Partial<RifleProfile> = {}, load = exampleLoad, trueBcG7 = 0.25) {
  const shooter = createShooter({ load, trueBcG7, conditions: CALM, now });
  shooter.rifle = { ...shooter.rifle, ...first };
  let { zeroings } = createDefaultData();
  // Built anew at each call, as the rifle, the ledger and the zeroings are replaced along the way.
  const document = (): LocalData => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger, zeroings },
  });
  return {
    shooter,
    edit(change: Partial<RifleProfile>) {
      const edited = { ...shooter.rifle, ...change, updatedAt: shooter.now() };
      // Going through `rifles.edited` treats this as an edit by the owner. Tests that assign
      // `shooter.rifle` directly pass that by, for what a phone hasn't heard of or a record
      // doesn't say.
      [shooter.rifle] = rifles.edited!([shooter.rifle], [edited]) as [RifleProfile];
    },
    saySince(since = nowIso()) {
      const { rifle } = shooter;
      // Takes the first of the last changes, so a scope must have been changed before this is
      // called.
      const said = withMountedSince(rifle, lastChanges(rifle)[0]!, since);
      [shooter.rifle] = rifles.edited!([rifle], [said]) as [RifleProfile];
    },
    /** Groups at these distances, on a scope that clicks in something else than its record says. */
    shootWith(click: Pick<RifleProfile, 'clickUnit' | 'clickValue'>, distancesM: readonly number[]) {
      return distancesM.map((distanceM) => {
        const shot = shooter.fire(distanceM);
        const moreRad =
          shot.actualInitialDial.elevationClicks * (clickRadians(click) - clickRadians(shooter.rifle));
        // The last argument is how low a group went, in MOA, hence the minus. 40 clicks of 0.1 mil
        // on a record of ¼ MOA go 1.09 mrad higher, which is entered as −3.75.
        shooter.enterResult(shot, { shotCount: '5' }, -moreRad / RADIANS_PER_MOA);
        return shot;
      });
    },
    sayZeroed() {
      // Only the zeroings are taken over from the new document; the rest stays with the shooter.
      ({ zeroings } = withWordOnZero(document(), shooter.calculate(100).solution, true));
    },
    toldAt(distanceM: number) {
      const { solution } = shooter.calculate(distanceM);
      const misses = learnedMisses(document(), solution);
      const { rifle, load } = shooter;
      // This goes by the `trueBcG7` that `createOwner` was given. A test that sets
      // `shooter.trueBcG7` later has to check `text` or `quiet`, and not `offClicks`.
      const truth = calculateBallistics(rifle, { ...load, bcG7: trueBcG7 }, solution.inputs.environment);
      const trueClicks = truth.elevationRadSigned / clickRadians(rifle);
      // Where nothing was learned, NaN carries through `Math.max` into `offClicks`, and
      // `toBeLessThan` fails instead of passing on an empty answer.
      const [least, most] = misses[0]?.neededClicks ?? [Number.NaN, Number.NaN];
      // 0 while the truth lies within the range told, and otherwise the distance to its nearer
      // end: for 50 to 52 clicks, a true 51 gives 0 and a true 53 gives 1.
      const offClicks = Math.max(0, least - trueClicks, trueClicks - most);
      const text = misses.map((miss) => learnedText(miss)).join();
      return { offClicks, text, quiet: quietMiss(document(), solution)?.why };
    },
  };
}

test('a shot from a phone that hadn’t heard of a new zero counts from that', () => {
  const { shooter, edit, sayZeroed, toldAt } = createOwner();
  const before = shooter.rifle;
  edit({ zeroDistanceM: 150 });
  sayZeroed();
  const zeroed = shooter.rifle;
  // The shot is fired by the record from before the new zero, so its snapshot still has the old
  // distance. The zeroed rifle is back before the result is entered.
  shooter.rifle = before;
  const shot = shooter.fire(600);
  shooter.rifle = zeroed;
  shooter.enterResult(shot);
  for (const distanceM of [600, 650]) expect(toldAt(distanceM).offClicks).toBeLessThan(1);
  expect(toldAt(600).text).not.toContain('That counted from');
});

test('once a click was measured, all that was dialled with it counts in that size', () => {
  const scope = { componentId: 'scope', role: 'scope', attachedAt: '' };
  const own = { ...MIL, scope: 'Long scope', componentAttachments: [scope] };
  const { shooter, edit, sayZeroed, toldAt } = createOwner(own);
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  const shot = shooter.fire(800);
  // The turret moves less than its record says.
  shooter.rifle = { ...shooter.rifle, clickValue: 0.095 };
  const { solution } = shooter.calculate(800);
  const { load } = shooter;
  const truth = calculateBallistics(
    shooter.rifle,
    { ...load, bcG7: 0.25 },
    solution.inputs.environment,
  ).elevationRadSigned;
  // 0.000095 rad is one click of 0.095 mil, and 80,000 is 800 m in centimetres. Where 10.2 mrad
  // are needed and 100 clicks give 9.5, the group lands 56 cm low.
  const cm = Math.tan(truth - shot.actualInitialDial.elevationClicks * 0.000095) * 80_000;
  // The result is entered while the record still says 0.1 mil, so that the measured click comes as
  // a later edit.
  shooter.rifle = { ...shooter.rifle, clickValue: 0.1 };
  shooter.enterResult(shot, { impactVertical: `-${cm.toFixed(1)}` });
  edit({ clickValue: 0.095, manualClickValue: 0.095 });
  expect(toldAt(800).offClicks).toBeLessThan(1);
  // What was learned in the measured clicks must also hold on a scope with other ones, told in
  // those.
  edit({ ...QUARTER, scope: 'Other 5-25', componentAttachments: [] });
  sayZeroed();
  expect(toldAt(800).offClicks).toBeLessThan(1);
});

test.each<[first: 'the shots' | 'nobody knows what' | 'nothing', quiet?: string]>([
  ['the shots'],
  ['nobody knows what'],
  ['nothing', OF_FORMER_SCOPE],
])('where %s came first with a new scope that was entered late, its clicks count by that', (said, quiet) => {
  const { shooter, edit, shootWith, sayZeroed, saySince, toldAt } = createOwner({ zeroDistanceM: 200 });
  shooter.trueBcG7 = shooter.load.bcG7;
  sayZeroed();
  const [first] = shootWith(MIL, [300, 400, 500]);
  edit({ ...MIL, remountedAt: nowIso() });
  // An undefined time falls back to the present one: the scope came on after the three groups, and
  // they were all fired with the former one.
  if (said !== 'nobody knows what') saySince(said === 'the shots' ? first!.usedAt : undefined);
  sayZeroed();
  for (const distanceM of [400, 500, 600]) expect(toldAt(distanceM)).toMatchObject({ text: '', quiet });
  // Whoever pressed the wrong one can say so.
  saySince(said === 'nothing' ? first!.usedAt : undefined);
  // The second word turns the first around: groups that had counted for the former scope now speak
  // for the new one, and the other way round.
  expect(toldAt(500).quiet).toBe(said === 'nothing' ? undefined : OF_FORMER_SCOPE);
});

test('what a wrong click made groups miss by asks for nothing once that is corrected, nor with the next scope', () => {
  const { shooter, edit, shootWith, sayZeroed, toldAt } = createOwner({ ...MIL, scope: 'Long scope' });
  shooter.trueBcG7 = shooter.load.bcG7;
  // The turret moves some 27 % less per click than the record says, so the groups fall lower the
  // more was dialled.
  shootWith(QUARTER, [100, 300, 500]);
  expect(toldAt(500).text).toMatch(/low at 500 m\. \d+ UP would/);
  const typed = shooter.rifle;
  edit({ ...QUARTER, correctedSight: { right: sightOf({ ...typed, ...QUARTER }), wrong: [sightOf(typed)] } });
  for (const distanceM of [200, 300, 500, 700]) expect(toldAt(distanceM).text).toBe('');
  // Starts again from the uncorrected record, to see that a new scope also silences what the wrong
  // click had caused.
  shooter.rifle = typed;
  edit({ scope: 'Other 5-25' });
  sayZeroed();
  for (const distanceM of [200, 300, 500, 700]) expect(toldAt(distanceM).text).toBe('');
  expect(toldAt(500).quiet).toBe(OF_FORMER_SCOPE);
});

test.each(['was seen to hit there', 'is the only one'])(
  'how a load that %s flies is known with another scope, too, once that is zeroed with it',
  (why) => {
    const { shooter, edit, sayZeroed, toldAt } = createOwner({ scope: 'Long scope' });
    if (why === 'was seen to hit there') shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
    shooter.enterResult(shooter.fire(600));
    expect(toldAt(600).text).toMatch(/low at 600 m\. \d+ UP would/);
    edit({ ...MIL, scope: 'Other 5-25' });
    // Until the new scope is zeroed, nothing is told from groups fired with the other one.
    expect(toldAt(600).text).toBe('');
    sayZeroed();
    const { offClicks, text } = toldAt(600);
    expect(offClicks).toBeLessThan(1);
    expect(text).toMatch(/low at 600 m, in clicks of ¼ MOA\. /);
    edit({ ...QUARTER, scope: 'Long scope' });
    sayZeroed();
    // The full stop right after the distance shows that no other clicks are mentioned: these are
    // the ones that the group was dialled in.
    expect(toldAt(600).text).toMatch(/low at 600 m\. /);
  },
);

// Two true G7 values, three pairs of scopes and two states of the zero make twelve cases. MIL with
// MIL is a change of scope without a change of clicks.
test.each(
  [0.15, 0.14].flatMap((trueBcG7) =>
    [[MIL, QUARTER] as const, [QUARTER, MIL] as const, [MIL, MIL] as const].flatMap(([first, next]) =>
      ['hit', 'missed'].map((zero) => [trueBcG7, zero, first, next] as const),
    ),
  ),
)(
  'what a G7 of %f did farther away goes along to another scope and back, also where it %s at the zero until that was set',
  (trueBcG7, zero, first, next) => {
    const load = {
      ...exampleLoad,
      verified: false,
      bcG7: 0.18,
      publishedBcG7: 0.18,
      muzzleVelocityFps: 2887,
    };
    const { shooter, edit, sayZeroed, toldAt } = createOwner(
      { ...first, scope: 'Long scope' },
      load,
      trueBcG7,
    );
    const shoot = (distanceM: number, lowMoa = 0) =>
      shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' }, lowMoa);
    // Converted to MOA, so that one limit serves both click sizes: three clicks are 0.75 MOA on
    // one scope and about 1.03 on the other.
    const offMoa = () => (toldAt(430).offClicks * clickRadians(shooter.rifle)) / RADIANS_PER_MOA;
    shoot(100, zero === 'hit' ? 0 : 1.1);
    // The group 1.1 MOA low at 100 m comes before the word on the zero, and must not be taken for
    // a fault of the load at 430 m.
    if (zero === 'missed') sayZeroed();
    shoot(430);
    expect(offMoa()).toBeLessThan(LEAST_MISS_MOA);
    edit({ ...next, scope: 'Other 5-25' });
    sayZeroed();
    expect(offMoa()).toBeLessThan(LEAST_MISS_MOA);
    edit({ ...first, scope: 'Long scope' });
    // Back on the first scope, a group on its aim at 100 m stands in for a word on the zero.
    shoot(100);
    expect(offMoa()).toBeLessThan(LEAST_MISS_MOA);
  },
);
