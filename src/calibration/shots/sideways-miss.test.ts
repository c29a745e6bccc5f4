import { expect, test } from 'vitest';
import type { Environment } from '../../ballistics/environment/environment';
import type { Unmeasured } from '../../ballistics/environment/provenance';
import { createShooter } from '../testing/outing';
import { learnedText } from './shot-texts';
import { sidewaysMiss } from './sideways-miss';

const CALM = { windSpeedKmh: 0 };
const OPEN: Unmeasured = { examples: ['windSpeedKmh'], outdated: [] };

interface Group {
  rightCm: string;
  conditions?: Partial<Environment>;
  unmeasured?: Unmeasured;
}

/** What a calm day's solution for 500 m is told of these groups. */
function toldAfter(...groups: readonly Group[]) {
  let shooter = createShooter({ conditions: CALM });
  for (const { rightCm, conditions = CALM, unmeasured } of groups) {
    const { ledger, now } = shooter;
    shooter = createShooter({ ledger, now, conditions, unmeasured });
    shooter.enterResult(shooter.fire(500), { impactVertical: '0', impactHorizontal: rightCm });
  }
  const { ledger, load } = shooter;
  const miss = sidewaysMiss(ledger, createShooter({ conditions: CALM }).calculate(500).solution, load);
  return miss && learnedText(miss);
}

test('a group that went beside without wind is told with the clicks that centre it', () => {
  expect(toldAfter({ rightCm: '+20' })).toMatch(
    /45 UP hit 20 cm right at 500 m\. [56] LEFT would centre such a group now\.$/,
  );
});

test.each<[what: string, groups: readonly Group[], isTold: boolean]>([
  ['went where spin drift takes it', [{ rightCm: '+5.5' }], false],
  ['went against its spin drift', [{ rightCm: '-5.5' }], true],
  ['wind may have moved', [{ rightCm: '-20', conditions: { windSpeedKmh: 15, windFromClock: 3 } }], false],
  ['nobody had entered the wind of', [{ rightCm: '+20', unmeasured: OPEN }], false],
  ['came before one in an unknown wind', [{ rightCm: '+20' }, { rightCm: '+20', unmeasured: OPEN }], true],
  ['came before a hit', [{ rightCm: '+20' }, { rightCm: '+4' }], false],
])('a group that %s: %#', (_, groups, isTold) => {
  expect(toldAfter(...groups) !== null).toBe(isTold);
});
