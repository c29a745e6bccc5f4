import { expect, test } from 'vitest';
import type { SolutionInputs } from '../ballistics/firing-solution-types';
import type { ClickUnit } from '../records/record-types';
import { doubtDial } from './dial-doubt';

const TENTHS = ['mil', 0.1] as const;
const QUARTERS = ['moa', 0.25] as const;

test.each<
  [
    turret: readonly [ClickUnit, number],
    solved: [number, number],
    typed: [number, number],
    meant: string | null | undefined,
  ]
>([
  [TENTHS, [43, 5], [43, 5], undefined],
  [TENTHS, [43, 5], [41, 6], undefined],
  [TENTHS, [43, 2], [43, 0], undefined],
  [TENTHS, [43, 5], [4.3, 0], '43 CLICKS'], // the wind may be held: that is another question
  [TENTHS, [43, 5], [4.4, 5], '44 CLICKS'],
  [TENTHS, [43, 5], [4.3, 0.5], '43 AND 5 CLICKS'],
  [TENTHS, [43, 5], [43.5, 5], null],
  [TENTHS, [43, 5], [53, 5], null],
  [TENTHS, [43, -8], [43, 8], null], // the wrong way
  [QUARTERS, [4, 0], [1, 0], '4 CLICKS'],
  [QUARTERS, [60, 0], [15, 0], '60 CLICKS'],
  [QUARTERS, [60, 0], [0, 0], null],
])('%j, solved %j, typed %j: meant %j', ([clickUnit, clickValue], solved, typed, meant) => {
  const dialOf = ([elevationClicks, windClicks]: [number, number]) => ({ elevationClicks, windClicks });
  const inputs = { clickUnit, clickValue } as SolutionInputs;
  const doubt = doubtDial({ inputs }, dialOf(solved), dialOf(typed));
  expect(doubt ? (doubt.meant?.label ?? null) : undefined).toBe(meant);
});

test.each<[solved: [number, number], typed: [number, number], held: [number, number] | null]>([
  [
    [47, -13],
    [0, 0],
    [47, -13],
  ],
  [
    [47, -13],
    [30, -12],
    [47, -12],
  ], // the wind is near enough to have been dialled
  [
    [83, 19],
    [83, 0],
    [83, 19],
  ],
  [
    [83, 19],
    [93, 0],
    [93, 19],
  ],
  [
    [-8, 0],
    [0, 0],
    [-8, 0],
  ],
  [[47, -13], [57, -13], null], // more than all of it
  [[47, -13], [47, 5], null], // the wrong way
])('solved %j, typed %j: with a hold %j', (solved, typed, held) => {
  const dialOf = ([elevationClicks, windClicks]: [number, number]) => ({ elevationClicks, windClicks });
  const inputs = { clickUnit: 'mil', clickValue: 0.1 } as SolutionInputs;
  const doubt = doubtDial({ inputs }, dialOf(solved), dialOf(typed));
  expect(doubt).toMatchObject({ meant: null, held: held && dialOf(held) });
});

test('speaks in the figures of the turret', () => {
  const inputs = { clickUnit: 'mil', clickValue: 0.1 } as SolutionInputs;
  const solved = { elevationClicks: 43, windClicks: 0 };
  expect(doubtDial({ inputs }, solved, { ...solved, elevationClicks: 4.4 })?.message).toBe(
    'You entered 4.4 clicks UP (0.44\u00a0MRAD) for elevation. The solution says 43 clicks UP (4.3\u00a0MRAD).',
  );
});
