import { test } from 'vitest';
import { simulate } from './simulation';

/** An hour for each seed. Several files share them, so that they run side by side. */
export const testSimulatedHours = (first: number, last: number) =>
  test('phones and server agree in the end, and nothing that was entered is missing', async () => {
    for (let seed = first; seed <= last; seed += 1) await simulate(seed);
  }, 120_000);
