import type { Bullet } from '../../records/parts/bullet-names';
import { listed } from '../../shared/words';
import { heavierAt, mayBeHeavier } from '../model/plans/other-bullets';
import type { PowderPlan } from '../model/plans/plan-powders';
import { variedText } from '../model/plans/point-words';
import { roundCharges } from '../model/plans/round-charge';
import { bulletName, bulletOf } from '../model/plans/workspace';
import type { DevelopmentProjectile, DevelopmentStep } from '../model/records/plan-types';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import {
  confirmSameCharge,
  openSteps,
  type PowderQuestion,
  sameCharge,
  stepLine,
} from './same-charge-question';

// Published limits are those of the plan's own bullet. Where steps may load a heavier one, their owner is asked once whether the
// charge is right for that, too, and so says it of all rounds that wait for such a word.

interface BulletRound {
  step: DevelopmentStep;
  /** What the owner calls it. */
  words: string;
  /** In grains; 0 where its name doesn't say. */
  bullet: number;
  charge: DevelopmentQuantity;
}

const otherBullets = (plan: PowderPlan, steps: readonly DevelopmentStep[], own: Bullet): BulletRound[] =>
  steps.flatMap((step) => {
    if (!step.testPoints.some((point) => mayBeHeavier(step, point, own))) return [];
    return roundCharges(plan, step).flatMap(({ point, mayHold: charge }) =>
      charge && mayBeHeavier(step, point, own)
        ? { step, words: variedText(point), bullet: heavierAt(step, point, own.bulletWeightGrains), charge }
        : [],
    );
  });

/** `agreed` are the plans that the owner has said yes to, as they stood then. */
export function bulletQuestion(
  plan: PowderPlan,
  agreed: readonly PowderPlan[],
  projectile: DevelopmentProjectile,
  steps = plan.steps,
): PowderQuestion | null {
  const own = bulletOf(projectile);
  const others = otherBullets(plan, steps, own);
  if (others.length === 0) return null;
  const said = agreed.flatMap((earlier) => otherBullets(earlier, earlier.steps, own));
  const isSaid = ({ words, bullet, charge }: BulletRound) =>
    said.some(
      (known) =>
        grainsOf(known.charge) >= grainsOf(charge) &&
        (bullet > 0 ? known.bullet >= bullet : known.words === words),
    );
  const asked = others
    .filter((round) => !isSaid(round))
    .sort((one, other) => other.bullet - one.bullet || grainsOf(other.charge) - grainsOf(one.charge));
  const [heaviest] = asked;
  if (!heaviest) return null;
  const names = [...new Set(asked.map(({ words }) => words))];
  const title = `Is ${chargeText(heaviest.charge)} published for ${heaviest.bullet ? `a ${heaviest.bullet} gr bullet` : listed(names)}, too?`;
  const limits = `The limits of this plan are for ${bulletName(projectile)}. A heavier bullet takes less powder: look up what is published for the heaviest one.`;
  const open = openSteps(plan, steps);
  const told = steps.filter((step) => open.includes(step) || asked.some((round) => round.step === step));
  return {
    question: {
      title,
      message: [
        told.map((step) => stepLine(step, plan)).join('\n'),
        [open.length > 0 && `${sameCharge(open, plan)} in each round.`, limits].filter(Boolean).join(' '),
      ].join('\n\n'),
      confirm: 'YES, OR IT IS NO BULLET',
      cancel: 'CHANGE IT',
      isDestructive: true,
      isCancelFirst: true,
    },
    steps: told,
    beside: `${title} ${limits}`,
    confirmed: confirmSameCharge(...open),
  };
}
