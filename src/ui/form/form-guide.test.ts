/*
 * Checks two paths through the guide without drawing a form: going on between placed fields, and
 * telling the same problem again.
 */
import { expect, test } from 'vitest';
import { FORM_TOP } from './Form';
import { createFormGuide } from './form-guide';

test('"next" leads to the fields on the screen, and nowhere from the last of them', () => {
  const guide = createFormGuide();
  const visited: string[] = [];
  for (const key of [FORM_TOP, 'lot', 'notes']) guide.place(key, () => visited.push(key));
  const order = ['lot', 'folded', 'notes', 'folded too'];
  // No way was placed for "folded", so it is passed over and the one of "notes" runs at once.
  expect(guide.goOn('lot', order)).toBe(true);
  expect(guide.goOn('notes', order)).toBe(false);
  expect(visited).toEqual(['notes']);
});

test('a question that stays is asked with the answers that it has by now', () => {
  const guide = createFormGuide();
  const asked = { key: 'value', message: 'Grams?' };
  guide.tell('value', { ...asked, instead: '41.67' });
  const known = guide.getState();
  guide.tell('value', { ...asked, instead: '41.67' });
  // Problems are compared by their JSON, so an equal one leaves the very same state object and
  // calls no subscriber.
  expect(guide.getState()).toBe(known);
  const answer = { label: 'ALL IN GRAMS', enters: 'g' };
  guide.tell('value', { ...asked, answer });
  expect(guide.getState().problems).toEqual({ value: { ...asked, answer } });
});
