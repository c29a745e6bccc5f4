import { isSameCharge } from '../../../records/charges/numbers/charge-words';
import type { RoundCharge } from '../plans/round-charge';
import type { DevelopmentPointResult } from '../records/run-types';
import { chargeOfGrains, type DevelopmentQuantity, grainsOf } from '../values/quantity';

// Whoever weighs again may find that rounds hold another charge than their test point has.

type Held = Pick<DevelopmentPointResult, 'testPointId' | 'heldGrains'>;

/** What rounds held where that is another charge than `planned`; null where it isn't, or nobody has said so. */
export function heldInstead(
  { heldGrains }: Pick<Held, 'heldGrains'>,
  planned: DevelopmentQuantity | null | undefined,
): DevelopmentQuantity | null {
  if (!heldGrains || (planned && isSameCharge(grainsOf(planned), heldGrains))) return null;
  return chargeOfGrains(heldGrains);
}

/** The planned rounds as they were loaded for one run. */
export function asLoaded(rounds: readonly RoundCharge[], results: readonly Held[]): readonly RoundCharge[] {
  if (!results.some(({ heldGrains }) => heldGrains)) return rounds;
  return rounds.map((round) => {
    const result = results.find(({ testPointId }) => testPointId === round.point.id);
    const held = result && heldInstead(result, round.mayHold);
    return held ? { ...round, charge: held, mayHold: held, isWeighed: true } : round;
  });
}
