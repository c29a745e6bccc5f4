import { expect, test } from 'vitest';
import { FORM_TOP } from './Form';
import { createFormGuide } from './form-guide';

test('"next" leads to the fields on the screen, and nowhere from the last of them', () => {
  const guide = createFormGuide();
  const visited: string[] = [];
  for (const key of [FORM_TOP, 'lot', 'notes']) guide.place(key, () => visited.push(key));
  const order = ['lot', 'folded', 'notes', 'folded too'];
  expect(guide.goOn('lot', order)).toBe(true);
  expect(guide.goOn('notes', order)).toBe(false);
  expect(visited).toEqual(['notes']);
});
