import { expect, test } from 'vitest';
import { createFairTurns } from './fair-turns';

test('who asks without pause keeps only himself waiting', async () => {
  const takeTurn = createFairTurns(2, 60_000, () => new Error('too long'));
  const order: string[] = [];
  const work = (name: string) =>
    takeTurn(name, async () => {
      order.push(name);
      await new Promise(setImmediate);
    });
  await Promise.all(['a', 'a', 'a', 'a', 'b', 'c', 'b'].map(work));
  expect(order.join('')).toBe('abacbaa');
});

test('who waits too long gives up the place', async () => {
  const takeTurn = createFairTurns(1, 5, () => new Error('too long'));
  let end = () => {};
  const first = takeTurn(
    'a',
    () =>
      new Promise<void>((resolve) => {
        end = resolve;
      }),
  );
  await expect(takeTurn('b', async () => {})).rejects.toThrow('too long');
  end();
  await first;
  expect(await takeTurn('b', async () => 'served')).toBe('served');
});
