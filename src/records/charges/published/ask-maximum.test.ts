/*
 * Runs one question of `enterMaximum` against ports that hold a fixed document and record the
 * messages shown.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { NO_ROUNDS } from '../warned-rounds';
import { enterMaximum } from './ask-maximum';

test('a number that many plans have taken from one load is told once where another one is entered', () => {
  const rounds = {
    ...{ rifleId: 'r', cartridge: '.308 Win', bullet: 'Match', bulletWeightGrains: 168 },
    ...{ powder: 'Harrier', powderChargeGrains: 40 },
  };
  const publishedCharges = ['Winter', 'Spring', 'Summer'].map((plan) => ({
    ...{ ...rounds, planId: plan, plan, mostGrains: 42 },
  }));
  const document = normalizeData({ publishedCharges, loads: [{ ...rounds, id: 'l', name: 'Hirsch' }] });
  const asked: string[] = [];
  // The dialog presses no button, so only the first question is shown. It is the one about which
  // maximum counts: 43 gr raised no doubt of its own.
  enterMaximum(
    {
      documents: { latest: () => document, update: () => true },
      dialogs: { show: ({ message = '' }) => asked.push(message) },
      warned: () => ({ batches: NO_ROUNDS, runs: NO_ROUNDS }),
    },
    { mostGrains: 43, rounds },
    () => {},
  );
  const [message = ''] = asked;
  // Three plans with 42 gr make one group, told by its first; 3 - 1 = 2 are counted.
  expect(message.match(/gives 42 gr as the most/g)).toHaveLength(1);
  expect(message).toContain('The same number stands in 2 other sources. Your book gives 43 gr.');
});
