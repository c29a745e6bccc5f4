/*
 * Checks what is told of rounds found to hold something else than the planned 43 gr, from
 * heldInstead through to its text.
 */
import { expect, test } from 'vitest';
import { type Held, NOT_KNOWN } from '../../../records/charges/held-rounds';
import { chargeOfGrains } from '../values/quantity';
import { heldInstead, heldInsteadText } from './held-charge';

test.each<[found: Held, told: string | null]>([
  [{ heldGrains: 43 }, null],
  [{ heldGrains: 42 }, '42 gr'],
  [{ grainsOfSome: 43 }, null],
  [{ grainsOfSome: 42 }, 'up to 43 gr'],
  [{ grainsOfSome: 46 }, 'up to 46 gr'],
  [{ heldGrains: 42, grainsOfSome: 43 }, 'up to 43 gr'],
  [{ heldGrains: 46, grainsOfSome: 44 }, 'up to 46 gr'],
  [{ heldGrains: 42, grainsOfSome: NOT_KNOWN }, 'an unknown charge'],
])('of rounds that were planned with 43 gr, the greatest charge counts that was found: %o', (found, told) => {
  // With 42 gr in all and 43 in some, 43 is compared with 42, not with the plan: it differs and is
  // greater, hence “up to 43 gr”.
  const instead = heldInstead(found, { mayHold: chargeOfGrains(43), powder: 'Harrier' });
  expect(instead && heldInsteadText(instead)).toBe(told);
});
