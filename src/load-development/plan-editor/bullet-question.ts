import type { Question } from '../../core/asking';
import { HOT } from '../../records/charge-words';
import { heavierAt, mayBeHeavier } from '../model/plans/other-bullets';
import { type PowderPlan, recipeCharge } from '../model/plans/plan-powders';
import { variedText } from '../model/plans/point-words';
import { roundCharges } from '../model/plans/round-charge';
import { doubtfulWords, getsRecipeCharge } from '../model/plans/same-charge';
import { bulletName } from '../model/plans/workspace';
import type { DevelopmentProjectile, DevelopmentStep } from '../model/records/plan-types';
import { type DevelopmentQuantity, developmentQuantityLabel, grainsOf } from '../model/values/quantity';
import { confirmSameCharge } from './charges';
import type { Edit } from './inputs';

// Published limits are those of the plan's own bullet. Where a step may load a heavier one, its owner is asked once whether the
// charge is right for that, too, and so says it of all rounds of the step.

interface BulletRound {
  /** What the owner calls it. */
  words: string;
  /** In grains; 0 where its name doesn't say. */
  bullet: number;
  charge: DevelopmentQuantity;
}

function otherBullets(plan: PowderPlan, step: DevelopmentStep, ownGrains: number): BulletRound[] {
  const ofRecipe = getsRecipeCharge(step) ? recipeCharge(plan.fixedRecipe) : null;
  return roundCharges(plan, step).flatMap((round) => {
    const { point } = round;
    const charge = round.charge ?? ofRecipe;
    return charge && mayBeHeavier(step, point, ownGrains)
      ? { words: variedText(point), bullet: heavierAt(step, point, ownGrains), charge }
      : [];
  });
}

export interface BulletQuestion {
  question: Question;
  confirmed: Edit;
}

/** `agreed` are the plans that the owner has said yes to, as they stood then. */
export function bulletQuestion(
  plan: PowderPlan,
  step: DevelopmentStep,
  agreed: readonly PowderPlan[],
  projectile: DevelopmentProjectile,
): BulletQuestion | null {
  const own = projectile.weightGrains;
  const said = agreed.flatMap((earlier) =>
    earlier.steps.filter(({ id }) => id === step.id).flatMap((each) => otherBullets(earlier, each, own)),
  );
  const isSaid = ({ words, bullet, charge }: BulletRound) =>
    said.some(
      (known) =>
        grainsOf(known.charge) >= grainsOf(charge) &&
        (bullet > 0 ? known.bullet >= bullet : known.words === words),
    );
  const [heaviest] = otherBullets(plan, step, own)
    .filter((round) => !isSaid(round))
    .sort((one, other) => other.bullet - one.bullet || grainsOf(other.charge) - grainsOf(one.charge));
  if (!heaviest) return null;
  const { words, bullet } = heaviest;
  const charge = developmentQuantityLabel(heaviest.charge);
  return {
    question: {
      title: `Is ${charge} published for ${bullet ? `a ${bullet} gr bullet` : words}, too?`,
      message: `“${step.name}” names ${bullet || words}, and the limits of this plan are for ${bulletName(projectile)}. A heavier bullet takes less powder: look up what is published for the heaviest one.`,
      confirm: 'YES, OR IT IS NO BULLET',
      cancel: 'CHANGE IT',
      isDestructive: true,
    },
    // Where another powder may be meant, that is a question of its own.
    confirmed: doubtfulWords(step, plan, HOT).powders.length > 0 ? (state) => state : confirmSameCharge(step),
  };
}
