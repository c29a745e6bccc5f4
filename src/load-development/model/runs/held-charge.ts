import {
  greaterOf,
  type Held,
  knownGrains,
  NOT_KNOWN,
  UNKNOWN_CHARGE,
} from '../../../records/charges/held-rounds';
import { powderKinship } from '../../../records/charges/names/powder-names';
import { isSameCharge } from '../../../records/charges/numbers/charge-words';
import { type HeldInstead, NO_LIMITS, type RoundCharge, upTo } from '../plans/round-charge';
import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import { chargeOfGrains, chargeText, grainsOf } from '../values/quantity';
import { updateDevelopmentRun } from './runs';

// Whoever weighs again, or looks at the bottle, may find that rounds hold something else than their test point has.

/**
 * What somebody has found in rounds, beside what was found in them before. What all of them hold is true of those that held something else, too;
 * what some hold says nothing of the others.
 */
function foundSince(before: Held, { ...found }: Held): Held {
  if (found.heldGrains && before.grainsOfSome) found.grainsOfSome ??= null;
  if (found.grainsOfSome && before.grainsOfSome) {
    const ofSome = [before.grainsOfSome, found.grainsOfSome];
    found.grainsOfSome = ofSome.includes(NOT_KNOWN) ? NOT_KNOWN : greaterOf(...ofSome);
  }
  return found;
}

/** The run once somebody has said so of these test points. */
export const withHeld = (run: DevelopmentRun, pointIds: readonly string[], held: Held): DevelopmentRun =>
  updateDevelopmentRun(run, {
    results: run.results.map((result) =>
      pointIds.includes(result.testPointId) ? { ...result, ...foundSince(result, held) } : result,
    ),
  });

/** Whether anybody has said so of their charge. */
export const heldOtherCharge = ({ heldGrains, grainsOfSome }: Held): boolean =>
  Boolean(heldGrains || grainsOfSome);

/** Whether anybody has said so of any of them. */
export const isAnyHeldOtherwise = (results: readonly Held[]): boolean =>
  results.some((result) => heldOtherCharge(result) || result.heldPowder);

/** Null where rounds held what was planned, or nobody has said anything else. */
export function heldInstead(
  { heldGrains, grainsOfSome, heldPowder }: Held,
  planned?: Pick<RoundCharge, 'mayHold' | 'powder'>,
): HeldInstead | null {
  const { mayHold = null, powder = '' } = planned ?? {};
  const ofPlan = mayHold ? grainsOf(mayHold) : 0;
  const grains = knownGrains(heldGrains);
  const isOtherCharge = grains > 0 && !isSameCharge(ofPlan, grains);
  const ofAll = grains || ofPlan;
  const ofSome = knownGrains(grainsOfSome);
  const isOtherPowder = !!heldPowder && powderKinship(heldPowder, powder) !== 'same';
  const told = { powder: isOtherPowder ? heldPowder : powder, isOtherPowder };
  if ([heldGrains, grainsOfSome].includes(NOT_KNOWN)) return { ...told, charge: null, isUnknown: true };
  if (ofSome > 0 && !isSameCharge(ofAll, ofSome)) {
    return { ...told, charge: chargeOfGrains(greaterOf(ofAll, ofSome)), isOfSome: true };
  }
  if (!isOtherCharge && !isOtherPowder) return null;
  return { ...told, charge: isOtherCharge ? chargeOfGrains(grains) : mayHold };
}

/** "42.3 gr", or "41.5 gr Harrier" where the powder is another one, too. */
export function heldInsteadText({ charge, powder, isOtherPowder, isUnknown, isOfSome }: HeldInstead): string {
  const held = isUnknown ? UNKNOWN_CHARGE : isOfSome ? upTo(charge) : chargeText(charge);
  return [held, isOtherPowder && powder].filter(Boolean).join(' ');
}

/** The planned rounds as they were loaded for one run. Of another powder, the plan's own limits say nothing. */
export function roundsAsHeld(
  rounds: readonly RoundCharge[],
  results: readonly (Held & Pick<DevelopmentPointResult, 'testPointId'>)[],
): readonly RoundCharge[] {
  if (!isAnyHeldOtherwise(results)) return rounds;
  return rounds.map((round) => {
    const result = results.find(({ testPointId }) => testPointId === round.point.id);
    const instead = result && heldInstead(result, round);
    if (!instead) return round;
    const { charge, powder, isOtherPowder, isOfSome } = instead;
    // Somebody has loaded them, whatever the plan calls them.
    // Of any single round, nobody can say whether it is one of some.
    const known = isOfSome ? null : charge;
    const held = { ...round, charge: known, mayHold: charge, instead, isBought: undefined };
    return isOtherPowder ? { ...held, powder, isOfRecipe: false, limits: NO_LIMITS } : held;
  });
}
