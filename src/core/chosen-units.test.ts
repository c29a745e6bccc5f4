/*
 * Sends a message in MOA through dialogsInChosenUnits and checks how it reaches the user for each
 * click unit.
 */
import { expect, test } from 'vitest';
import { exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { signedInApp } from '../testing/signed-in-app';
import { dialogsInChosenUnits } from './chosen-units';

// One mil is about 3.438 MOA, so 1.031 becomes 0.3 and 0.344 becomes 0.1.
test.each([
  ['moa', 'RMS error 1.031 → 0.344 MOA.'],
  ['mil', 'RMS error 0.3 → 0.1 MIL (1.031 → 0.344 MOA).'],
] as const)('a dialog tells angles as the scope in use has them: %s', (clickUnit, told) => {
  const rifle = { ...exampleRifle, clickUnit };
  // The scope is found by the active rifle's id, so both have to be set.
  const { core, shown } = signedInApp({ rifles: [rifle], activeRifleId: rifle.id });
  dialogsInChosenUnits(core).show({ title: 'Passed', message: 'RMS error 1.031 → 0.344 MOA.' });
  expect(shown.at(-1)?.message?.replaceAll('\u00a0', ' ')).toBe(told);
});
