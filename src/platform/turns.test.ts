import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTurns } from './turns';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test('runs works of one name in order, each once the one before has ended or failed', async () => {
  const takeTurn = createTurns(1000, () => new Error('too long'));
  const events: string[] = [];
  const work = (name: string, ms: number) => async () => {
    events.push(`${name} begins`);
    await wait(ms);
    events.push(`${name} ends`);
    if (name === 'a') throw new Error('a failed');
  };
  const all = Promise.allSettled([
    takeTurn('file', work('a', 20)),
    takeTurn('file', work('b', 10)),
    takeTurn('another file', work('c', 5)),
  ]);
  await vi.runAllTimersAsync();
  expect((await all).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
  expect(events).toEqual(['a begins', 'c begins', 'c ends', 'a ends', 'b begins', 'b ends']);
});

test('ends a work that waits for itself, and lets nobody in before it has ended', async () => {
  const tooLong = new Error('too long');
  const takeTurn = createTurns(1000, () => tooLong);
  const events: string[] = [];
  const outer = takeTurn('file', async () => {
    await expect(takeTurn('file', async () => {})).rejects.toBe(tooLong);
    await wait(50);
    events.push('outer ends');
  });
  await vi.advanceTimersByTimeAsync(1010);
  const next = takeTurn('file', async () => void events.push('next'));
  await vi.runAllTimersAsync();
  await Promise.all([outer, next]);
  expect(events).toEqual(['outer ends', 'next']);
});

test('where few run at once, who asks without pause keeps only himself waiting', async () => {
  const takeTurn = createTurns(60_000, () => new Error('too long'), 2);
  const order: string[] = [];
  const work = (name: string) =>
    takeTurn(name, async () => {
      order.push(name);
      await wait(10);
    });
  const all = Promise.all(['a', 'a', 'a', 'a', 'b', 'c', 'b'].map(work));
  await vi.runAllTimersAsync();
  await all;
  expect(order.join('')).toBe('abacbaa');
});

test('who waits too long gives up the place', async () => {
  const takeTurn = createTurns(5, () => new Error('too long'), 1);
  const first = takeTurn('a', () => wait(10));
  const second = expect(takeTurn('b', async () => {})).rejects.toThrow('too long');
  await vi.runAllTimersAsync();
  await Promise.all([first, second]);
  expect(await takeTurn('b', async () => 'served')).toBe('served');
});
