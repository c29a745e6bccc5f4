/*
 * Checks the shape of a new id and that a thousand made in a row differ.
 */
import { expect, test } from 'vitest';
import { makeId } from './ids';

test('makes ids of kind, time and a random part', () => {
  expect(makeId('rifle')).toMatch(/^rifle-[0-9a-z]{8}-[0-9a-z]{1,8}$/);
  expect(new Set(Array.from({ length: 1000 }, () => makeId())).size).toBe(1000);
});
