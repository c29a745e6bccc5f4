import { expect, test } from 'vitest';
import { errorText } from './error-text';

test.each([
  [new Error('No space left.'), 'No space left.'],
  [{ message: 'From the phone.' }, 'From the phone.'],
  ['Thrown as text.', 'Thrown as text.'],
  [new Error(''), 'Could not save.'],
  [undefined, 'Could not save.'],
  [null, 'Could not save.'],
])('says of %j: %s', (error, text) => {
  expect(errorText(error, 'Could not save.')).toBe(text);
});
