import { test } from 'vitest';
import { simulate } from './testing/powder-names-game';

test.each([
  [1, 60],
  [2, 6],
] as const)(
  'a powder is held to what was entered for it last, whatever it is called since: %i phones, %i games',
  async (phones, games) => {
    for (let seed = 1; seed <= games; seed += 1) await simulate(seed, phones);
  },
);
