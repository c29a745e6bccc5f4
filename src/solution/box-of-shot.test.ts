import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { boxesBy } from '../reloading/book/boxes';
import { boxChoices, boxOfShot, otherRoundsNotice } from './box-of-shot';

const load = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 42 };

const AUTUMN = { id: 'autumn', lot: 'Autumn', loadedAt: '2025-09-01', powderChargeGrains: 41.2 };
const SPRING = { id: 'spring', lot: 'Spring', loadedAt: '2026-04-01', powderChargeGrains: 41.5 };

test.each([
  [
    'another box with nearly as much powder',
    [['spring', 2720, '2026-05-01']],
    /Nobody has measured how fast that is\.$/,
  ],
  [
    'both boxes',
    [
      ['spring', 2720, '2026-05-01'],
      ['autumn', 2598, '2025-10-05'],
    ],
    /Your session of 5 October 2025 measured 2598\sfps with that/,
  ],
] as const)('of the box that is shot, the page tells what was measured with it: %s', (_, measured, told) => {
  const reloadBatches = [AUTUMN, SPRING].map((box) => ({ ...box, loadId: load.id, powder: 'Harrier' }));
  const boxes = boxesBy(load, '2026-06-01', { reloadBatches } as never);
  const chronographSessions = measured.map(([id, meanFps, firedOn]) => ({
    ...{
      id: `of ${id}`,
      loadId: load.id,
      meanFps,
      facts: { firedOn },
      createdAt: '2026-06-01T10:00:00.000Z',
    },
    fromBox: boxes.find((box) => box.id === id),
  }));
  const document = {
    ...createDefaultData(),
    ...{ rifles: [exampleRifle], loads: [load], activeRifleId: exampleRifle.id, activeLoadId: load.id },
    ...{ reloadBatches, chronographSessions },
  } as unknown as LocalData;
  const solution = calculateBallistics(exampleRifle, load, createDefaultEnvironment());
  const autumn = boxes.find(({ id }) => id === 'autumn')!;
  expect(otherRoundsNotice(document, autumn, solution)?.text).toMatch(told);
});

test('a box that holds what the load has can be named for a shot, also while it is the only one', () => {
  const same = { loadId: load.id, powder: 'Harrier', powderChargeGrains: 42 };
  const [old, fresh] = [AUTUMN, SPRING].map((box) => ({ ...box, ...same }));
  const withBoxes = (...reloadBatches: object[]) =>
    ({ ...createDefaultData(), loads: [load], reloadBatches }) as unknown as LocalData;
  const at = '2026-06-01T10:00:00.000Z';
  const labelsOf = (document: LocalData, firedAt = at) =>
    boxChoices(document, { load }, firedAt).map(({ label }) => label);
  expect(labelsOf(withBoxes(old!))).toEqual(['Autumn: 42 gr Harrier']);
  const both = withBoxes(old!, fresh!);
  expect(labelsOf(both)).toEqual(['Spring: 42 gr Harrier', 'Autumn: 42 gr Harrier']);
  expect(labelsOf(both, '2025-10-05T10:00:00.000Z')).toEqual(['Autumn: 42 gr Harrier']);
  expect(boxOfShot(both, { load }, at)).toBeUndefined();
  expect(boxOfShot(both, { load }, at, 'autumn')?.name).toBe('Autumn');
});
