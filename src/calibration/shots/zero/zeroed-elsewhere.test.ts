/*
 * Fires one shot with both turrets at 0, at a distance other than the zero, and checks what the
 * app says of the hit. Each test gets its document from one helper, which puts rifle, load and
 * ledger of the same shooter together. The first test reads the texts before and after the owner's
 * word on the zero; the second takes a hit that agrees with the calculated drop.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import type { RifleProfile } from '../../../records/record-types';
import { sightOf } from '../../../records/rifle/sight';
import { createShooter } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { learnedMisses, quietMiss } from '../learned/learned-miss';
import { withWordOnZero } from './word-on-zero';
import { zeroText } from './zero-texts';

/**
 * One click is 1 cm at 100 m, so the centimetres of an impact there can be read as clicks.
 */
const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;

/** A hunter's rifle, shot with its scales at 0, whatever its solution asks for. */
function shotWithScalesAt0(zeroDistanceM: number, distanceM: number, impactVertical: string) {
  // The clicks expected in the tests hang on this velocity and drag, and the "/ 0" on there being
  // no wind.
  const load = { ...exampleLoad, muzzleVelocityFps: 2969, bcG7: 0.225 };
  const shooter = createShooter({ load, conditions: { windSpeedKmh: 0 } });
  shooter.rifle = { ...shooter.rifle, ...TENTHS, zeroDistanceM };
  const fired = { ...shooter.calculate(distanceM), staleReasons: [], currentTargetId: 'QNT-000000000000' };
  const dial = { elevationDial: '0', windDial: '0', usedAt: shooter.now() };
  shooter.take(fireSolution(shooter.ledger, { ...fired, ...dial }));
  const { notice } = shooter.enterResult(shooter.ledger.shotEvents[0]!, { impactVertical });
  const document = {
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [load], calibration: shooter.ledger },
  };
  return { document, notice, solutionAt: (atM: number) => shooter.calculate(atM).solution };
}

// In the last row, 4 cm low at 100 m is 4 clicks: 7 UP for the zero at 180 m leaves it 3 high
// here.
test.each<[zeroDistanceM: number, distanceM: number, impactVertical: string, toDo: RegExp]>([
  [100, 80, '-5', /turn it to 6 UP \/ 0 and set the turrets’ scales to 0 there\.\n/],
  // No velocity does that, and no click was turned.
  [80, 100, '+2.5', /turn it to 3 DOWN \/ 0 and set the turrets’ scales to 0 there\.\n/],
  [180, 100, '-4', /turn it to 7 UP \/ 0 and .* there\. It then hits 3 clicks high here, as it must for/],
])(
  'a scope of a %d m zero that misses at %d m with its scales at 0 is asked about as one that misses at its zero: %s cm',
  (zeroDistanceM, distanceM, impactVertical, toDo) => {
    // The solution is for 230 m, neither the zero nor the distance of the shot: the question has
    // to show there too, with no miss learned for the load.
    const { document, notice, solutionAt } = shotWithScalesAt0(zeroDistanceM, distanceM, impactVertical);
    expect(notice?.message).toMatch(toDo);
    const solution = solutionAt(230);
    expect(zeroText(document, solution)).toMatch(/ at \d+\sm\. Zeroed since\?$/);
    expect(learnedMisses(document, solution)).toEqual([]);
    const zeroed = withWordOnZero(document, solution, true);
    expect([zeroText(zeroed, solution), learnedMisses(zeroed, solution)]).toEqual(['', []]);
  },
);

// 4 cm high is 4 clicks where 3 were calculated, which leaves about one.
test('a group that went where its dial sent it is called no miss', () => {
  const { document, solutionAt } = shotWithScalesAt0(180, 100, '+4');
  expect(zeroText(document, solutionAt(230))).toBe('');
  expect(quietMiss(document, solutionAt(100))?.why).toBe(
    'That agrees with the clicks calculated for that shot, 3\u00a0DOWN: what is left may be chance.',
  );
  // Nor is it told in clicks that its scope never had.
  const [rifle] = document.rifles as [RifleProfile];
  // 3 clicks of 0.1 mil are 0.3 mil, and a quarter moa is about 0.073 mil: that makes 4.
  const right = { ...sightOf(rifle), clickUnit: 'moa', clickValue: 0.25 } as const;
  const rifles = [{ ...rifle, ...right, correctedSight: { right, wrong: [sightOf(rifle)] } }];
  const solution = { ...solutionAt(100), inputs: { ...solutionAt(100).inputs, ...right } };
  expect(quietMiss({ ...document, rifles }, solution)?.why).toContain(
    'calculated for that shot, 4\u00a0DOWN:',
  );
});
