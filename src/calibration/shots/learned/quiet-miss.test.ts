/*
 * Builds ledgers by firing and entering results, then asks for which reason a result asks for no
 * other clicks now. Two of the tests change the conditions object that the shooter was created
 * with, so that later calculations have other air than the shots. The other way of telling results
 * apart is the miss at the zero: it is worked out from the 100 m group before farther ones are
 * entered, and handed over beside the solution.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { createShooter } from '../../testing/outing';
import { fireSolution } from '../entry/fire';
import { withMissStanding } from '../zero/word-on-zero';
import { quietMiss } from './learned-miss';

const TENTHS = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;

test('a shot is held against the clicks that it was asked for, with its load’s miss at the zero in them', () => {
  const conditions = { windSpeedKmh: 11, windFromClock: 9, temperatureC: -5 };
  const shooter = createShooter({ conditions });
  shooter.rifle = { ...shooter.rifle, ...TENTHS };
  // A function, since the shooter's ledger goes on changing: each call takes the one of that
  // moment.
  const record = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [exampleLoad], calibration: shooter.ledger },
  });
  const entered = { shotCount: '5', impactHorizontal: '0' } as const;
  shooter.enterResult(shooter.fire(100), { ...entered, impactVertical: '+1.2' });
  const { zeroings } = withMissStanding(record(), shooter.calculate(100).solution);

  // Another group says that the load is no slower than it was believed.
  const atSixHundred = `${-shooter.calculate(600).solution.windClicks}`;
  const hit = { ...entered, impactVertical: '0' };
  shooter.enterResult(shooter.fire(600, undefined, atSixHundred), hit);
  const fired = { ...shooter.calculate(500), staleReasons: [], currentTargetId: 'QNT-000000000000' };
  const { elevationClicks, windClicks } = fired.solution;
  // The minus is put in as text, which fits only while windClicks is not negative: 5 gives "-5",
  // but -5 would give "--5".
  const dial = { elevationDial: `${elevationClicks - 1}`, windDial: `-${windClicks}`, usedAt: shooter.now() };
  shooter.take(fireSolution(shooter.ledger, { ...fired, ...dial }));
  shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, {
    ...entered,
    impactVertical: '-11.4',
    shotCount: '3',
  });

  // What is assigned stays for the next call, so the order of the two expectations counts: the
  // second still has the wind from 3 o'clock at 14 km/h.
  const whyNow = (now: object) => {
    Object.assign(conditions, now);
    return quietMiss({ ...record(), zeroings }, shooter.calculate(500).solution)?.why;
  };
  expect(whyNow({ windFromClock: 3, windSpeedKmh: 14, temperatureC: 8 })).toMatch(/^Cold powder is slower/);
  // At 8 °C the powder is 13 degrees warmer than at the shot, and warmth is named before wind. At
  // 7 °C it is 12, which no longer counts as other warmth, so the crosswind gets its turn.
  expect(whyNow({ temperatureC: 7 })).toMatch(/^Today’s crosswind sends bullets higher/);
});

test('clicks that a miss at the zero would have made right are not called the calculated ones', () => {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
  const record = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [exampleLoad], calibration: shooter.ledger },
  });
  shooter.enterResult(shooter.fire(100), { shotCount: '5' }, 2);
  const { zeroings } = withMissStanding(record(), shooter.calculate(100).solution);
  shooter.enterResult(shooter.fire(500), { shotCount: '5' }, 2);
  const { solution } = shooter.calculate(500);
  // The 8 clicks are what the miss at the zero adds to the solution's own. The pattern has \s
  // because a no-break space stands before UP.
  expect(quietMiss({ ...record(), zeroings }, solution)?.why).toMatch(
    new RegExp(`calculated for that shot and the miss at the zero.* ${solution.elevationClicks + 8}\\sUP`),
  );
});

// Both rows show the calculated clicks sending bullets too high, once by the impact and once by a
// hit with four fewer. The reason about sea level needs a miss to that side.
test.each([
  ['hit high', 0, '+24'],
  ['hit with fewer clicks than calculated', 4, '0'],
])(
  'a group that %s says why it asks for nothing in the mountains, unless that is on another day',
  (_, fewer, impactVertical) => {
    const conditions = { windSpeedKmh: 0, pressureHpa: 1013 };
    const shooter = createShooter({ conditions });
    const fired = { ...shooter.calculate(800), staleReasons: [], currentTargetId: 'QNT-000000000000' };
    const dial = { elevationDial: `${fired.solution.elevationClicks - fewer}`, windDial: '0' };
    shooter.take(fireSolution(shooter.ledger, { ...fired, ...dial, usedAt: shooter.now() }));
    shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, { impactVertical, shotCount: '5' });
    const calculatedAt = shooter.now();
    conditions.pressureHpa = 900;
    const document = {
      ...createDefaultData(),
      ...{ rifles: [shooter.rifle], loads: [exampleLoad], calibration: shooter.ledger },
    };
    for (const distanceM of [800, 600]) {
      const { solution } = shooter.calculate(distanceM);
      expect(quietMiss(document, { ...solution, calculatedAt })?.why).toMatch(/^That pressure may have been/);
      // Without the time kept from just after the group, the same solution gets no reason.
      expect(quietMiss(document, solution)).toBeNull();
    }
  },
);
