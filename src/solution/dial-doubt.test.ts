import { expect, test } from 'vitest';
import type { SolutionInputs } from '../ballistics/firing-solution-types';
import type { ClickUnit } from '../records/record-types';
import { doubtDial, textOfDial } from './dial-doubt';

const EIGHTHS = ['moa', 0.125] as const;
const TENTHS = ['mil', 0.1] as const;
const QUARTERS = ['moa', 0.25] as const;
/** Tenths of a scope that tracks short. */
const SHORT_TENTHS = ['mil', 0.097] as const;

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
  [TENTHS, [43, 5], [4.3, 0], '43 UP / 0'], // the wind may be held: that is another question
  [TENTHS, [43, 5], [4.4, 5], '44 UP / 5 RIGHT'],
  [TENTHS, [43, 5], [4.3, 0.5], '43 UP / 5 RIGHT'],
  [TENTHS, [43, 5], [43.5, 5], undefined], // as exact as a hold can be
  [TENTHS, [2, 0], [0.3, 0], '3 UP / 0'],
  // No turret has a fifth of a click, whatever is calculated.
  [TENTHS, [15, 2], [1.2, 0.2], '12 UP / 2 RIGHT'],
  [TENTHS, [33, 0], [2.7, 0], '27 UP / 0'],
  [TENTHS, [0, 0], [0.3, 0], '3 UP / 0'],
  [TENTHS, [5, 0], [4.5, 0], undefined],
  [TENTHS, [43, 5], [53, 5], null],
  [TENTHS, [43, -8], [43, 8], null], // the wrong way
  [SHORT_TENTHS, [46, 0], [4.6, 0], '46 UP / 0'],
  [QUARTERS, [4, 0], [1, 0], '4 UP / 0'],
  [QUARTERS, [60, 0], [15, 0], '60 UP / 0'],
  [QUARTERS, [60, 0], [0, 0], null],
  // Who reads one turret reads the other, too, however little that moves the hit.
  [EIGHTHS, [33, -5], [4, -1], '32 UP / 8 LEFT'],
  [EIGHTHS, [5, 33], [1, 4], '8 UP / 32 RIGHT'],
  [EIGHTHS, [33, 5], [4, 5], '32 UP / 5 RIGHT'], // as it stood there
  [EIGHTHS, [33, 5], [4, 3], '32 UP / 3 RIGHT'], // 3 MOA would be far from it
])('%j, solved %j, typed %j: meant %j', ([clickUnit, clickValue], solved, typed, meant) => {
  const dialOf = ([elevationClicks, windClicks]: [number, number]) => ({ elevationClicks, windClicks });
  const inputs = { clickUnit, clickValue } as SolutionInputs;
  const doubt = doubtDial({ inputs }, dialOf(solved), dialOf(typed));
  expect(doubt?.meant ? textOfDial(doubt.meant) : doubt?.meant).toBe(meant);
});

/** "87/24 or 87/22" */
const dialsOf = (text: string) =>
  text.split(' or ').map((dial) => {
    const [elevationClicks = 0, windClicks = 0] = dial.split('/').map(Number);
    return { elevationClicks, windClicks };
  });

test.each([
  ['47/-13', '0/0', '47/-13'],
  ['47/-13', '30/-12', '47/-12'], // the wind is near enough to have been dialled
  ['83/19', '83/0', '83/19'],
  ['83/19', '93/0', '93/19'],
  ['-8/0', '0/0', '-8/0'],
  ['47/-13', '57/-13', null], // more than all of it
  ['47/-13', '47/5', null], // the wrong way
  // With spin drift, or on a slope, only the shooter knows.
  ['87/24 or 87/22', '87/0', '87/24 or 87/22'],
  ['34/0 or 51/0', '0/0', '34/0 or 51/0'],
  ['34/0 or 51/0', '40/0', '51/0'],
  // A turret left at 0 reads nothing else.
  ['-11/0 or 1/0', '0/0', '-11/0'],
  ['34/9 or 51/9', '34/0', '34/9'],
])('asked for %s, typed %s: with a hold %s', (asked, typed, held) => {
  const inputs = { clickUnit: 'mil', clickValue: 0.1 } as SolutionInputs;
  const [dials, [dial]] = [dialsOf(asked), dialsOf(typed)];
  const doubt = doubtDial({ inputs }, dials[0]!, dial!, dials);
  expect(doubt).toMatchObject({ meant: null, held: held ? dialsOf(held) : [] });
});

test('what a turret reads is known again on a slope, too, whichever clicks it was set to', () => {
  const inputs = { clickUnit: 'mil', clickValue: 0.1 } as SolutionInputs;
  const dials = dialsOf('34/0 or 51/0');
  for (const { elevationClicks } of dials) {
    const typed = { elevationClicks: elevationClicks / 10, windClicks: 0 };
    expect(doubtDial({ inputs }, dials[0]!, typed, dials)?.meant).toEqual({
      ...typed,
      elevationClicks,
    });
  }
});

test('speaks in the figures of the turret', () => {
  const inputs = { clickUnit: 'mil', clickValue: 0.1 } as SolutionInputs;
  const solved = { elevationClicks: 43, windClicks: 0 };
  expect(doubtDial({ inputs }, solved, { ...solved, elevationClicks: 4.4 })?.message).toBe(
    'You entered 4.4 clicks UP (0.44\u00a0MRAD) for elevation. The solution says 43 clicks UP (4.3\u00a0MRAD).',
  );
});
