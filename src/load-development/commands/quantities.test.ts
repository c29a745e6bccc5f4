/*
 * Checks both directions of a measure: localQuantity reading the server's form or the phone's own,
 * and canonicalQuantity accepting only plain digits. Expected values come from the plan fixture,
 * so a reading must equal what the phone would have made itself.
 */
import { expect, test } from 'vitest';
import { charge, quantity } from '../model/testing/plan-fixture';
import { canonicalQuantity, localQuantity } from './quantities';

// A null entered value gives way to the canonical one. Only a lower-case "c" turns into "°C"; " C
// " is trimmed and stays "C".
test.each([
  [{ enteredValue: '41,50', enteredUnit: 'gr' }, charge('41,50')],
  [{ canonicalValue: '41.5', canonicalUnit: 'gr', enteredValue: null }, charge('41.5')],
  [{ kind: 'quantity', quantity: { enteredValue: '20', enteredUnit: 'c' } }, charge('20', '°C')],
  [{ enteredValue: '20', enteredUnit: ' C ' }, charge('20', 'C')],
  // The phone's own form, inside a recipe that it sent.
  [quantity('2,90', 'g', 'custom'), charge('2,90', 'g')],
  [quantity('7', '', 'custom'), charge('7', '')],
])('reads %j', (sent, expected) => {
  expect(localQuantity(sent, 'powder_charge_grains', 'Charge')).toEqual(expected);
});

// A missing unit is refused in the server's form, though the phone's own form may have an empty
// one.
test.each([
  [null, 'Charge must be an object.'],
  [{ kind: 'quantity' }, 'Charge.quantity must be an object.'],
  [{ enteredUnit: 'gr' }, 'Charge entered value is missing or invalid.'],
  [{ enteredValue: '41.5' }, 'Charge unit is missing or invalid.'],
  [{ enteredValue: '1e3', enteredUnit: 'gr' }, 'Charge is not an exact decimal quantity.'],
])('refuses %j', (sent, message) => {
  expect(() => localQuantity(sent, 'powder_charge_grains', 'Charge')).toThrow(message);
});

test('the server takes plain digits', () => {
  // The precision counts the digits after the point, closing zero included: "250" gives 3.
  expect(canonicalQuantity('-0.250', 'mm', 'coal')).toMatchObject({ displayPrecision: 3, basis: 'coal' });
  for (const text of ['1e-7', '01', '1.', '+1', 'NaN']) {
    expect(() => canonicalQuantity(text, 'mm')).toThrow(`Canonical evidence quantity ${text} is invalid.`);
  }
});
