import { remembered } from '../../shared/remembered';
import { listOf, membersOf, numberOrNull, textOf } from '../../shared/stored-values';
import { HOT, isAbove } from '../charges/numbers/charge-words';
import { weightsIn } from '../charges/numbers/weights-in-words';
import type { LoadProfile } from '../record-types';
import type { ChronographSession } from '../velocity/chronograph-session';
import { type Driven, type Remade, recipeWhenFired } from './former-recipes';

// A chronograph's file may tell another charge than the load that its rounds were saved for: then nobody knows which of the two they had.

/** Two scales, or a maker's rounding. */
export const SAME_WEIGHT_GRAINS = 0.5;

/** A scale is off by as much. */
export const SAME_CHARGE_GRAINS = 0.05;

/** What stands in a session's file or name of weights, in grains. */
export const weightsWritten = remembered((session: object): number[] => {
  const { facts, fileName } = membersOf(session);
  const inFile = listOf(membersOf(facts).writtenGrains) as number[];
  return [...new Set([...inFile, ...weightsIn(textOf(fileName)).map(({ grains }) => grains)])];
});

type Charged = Partial<Pick<LoadProfile, 'powderChargeGrains' | 'bulletWeightGrains'>>;

/** Without those of the bullets. */
export const mayBeCharges = (written: readonly number[], bullets: readonly unknown[]): number[] =>
  written.filter(
    (grains) =>
      !bullets.some((weight) => Math.abs(grains - (numberOrNull(weight) ?? 0)) <= SAME_WEIGHT_GRAINS),
  );

/** Which of them aren't the load's. */
export function otherChargesAmong(written: readonly number[], { powderChargeGrains }: Charged): number[] {
  const charge = numberOrNull(powderChargeGrains);
  if (!charge) return [];
  const isNamed = written.some((grains) => Math.abs(grains - charge) <= SAME_CHARGE_GRAINS);
  // No case holds twice a charge: other weights are those of bullets.
  return written.filter((grains) =>
    // Beside the load's own charge, a lower weight may be anything. More powder is in none of its rounds.
    isNamed ? isAbove(grains, charge + SAME_CHARGE_GRAINS, HOT) : grains > charge / 2 && grains < charge * 2,
  );
}

/** The charges that a session's file tells in place of what its load had then: also once its mean is in the load, which says nothing of them. */
export function chargesInFile(session: ChronographSession, loadThen: () => Charged): number[] {
  const written = weightsWritten(session);
  if (written.length === 0) return [];
  const load = loadThen();
  const { bulletWeightGrains } = membersOf(session.facts);
  return otherChargesAmong(mayBeCharges(written, [bulletWeightGrains, load.bulletWeightGrains]), load);
}

/** What a session's rounds were made of; null where nobody knows, or its file tells another charge. */
export function toldRecipe(load: Remade, session: ChronographSession): Driven | null {
  const then = recipeWhenFired(load, session);
  const isOther = then && !session.firedGrains?.length && chargesInFile(session, () => then).length > 0;
  return isOther ? null : then;
}
