import type { Bullet } from '../../records/parts/bullet-names';
import { listed } from '../../shared/words';
import { heavierAt, mayTakeLess } from '../model/plans/other-bullets';
import type { PowderPlan } from '../model/plans/plan-powders';
import { variedText } from '../model/plans/point-words';
import { type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { bulletName, bulletOf, makerAndModel } from '../model/plans/workspace';
import type { DevelopmentProjectile, DevelopmentStep } from '../model/records/plan-types';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import {
  confirmSameCharge,
  openSteps,
  type PowderQuestion,
  sameCharge,
  stepLine,
} from './same-charge-question';

// Published limits are those of the plan's own bullet. Where steps load others, their owner is asked once whether the charge is right for
// those, too, and so says it of all rounds that wait for such a word. What the account knows already is no question.

/**
 * What is known of the bullet that a point names: why its charge is too much, or nothing where it is published. Undefined where only the
 * owner can look it up.
 */
export type BehindBullet = (step: DevelopmentStep, round: RoundCharge) => string | undefined;

interface BulletRound {
  step: DevelopmentStep;
  /** What the owner calls it. */
  words: string;
  /** In grains, where that is more than the plan's own; else 0. */
  bullet: number;
  charge: DevelopmentQuantity;
}

const otherBullets = (
  plan: PowderPlan,
  steps: readonly DevelopmentStep[],
  own: Bullet,
  behind?: BehindBullet,
): BulletRound[] =>
  steps.flatMap((step) => {
    if (!step.testPoints.some((point) => mayTakeLess(step, point, own))) return [];
    return roundCharges(plan, step).flatMap((round) => {
      const { point, mayHold: charge } = round;
      return charge && mayTakeLess(step, point, own) && behind?.(step, round) === undefined
        ? { step, words: variedText(point), bullet: heavierAt(step, point, own.bulletWeightGrains), charge }
        : [];
    });
  });

/** `agreed` are the plans that the owner has said yes to, as they stood then. */
export function bulletQuestion(
  plan: PowderPlan,
  agreed: readonly PowderPlan[],
  projectile: DevelopmentProjectile,
  steps = plan.steps,
  behind?: BehindBullet,
): PowderQuestion | null {
  const own = { ...bulletOf(projectile), bullet: makerAndModel(projectile) };
  const others = otherBullets(plan, steps, own, behind);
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
  const names = asked.flatMap(({ bullet, words }) => (bullet > 0 ? [] : words));
  const bullets = [...(heaviest.bullet ? [`a ${heaviest.bullet} gr bullet`] : []), ...new Set(names)];
  const title = `Is ${chargeText(heaviest.charge)} published for ${listed(bullets)}, too?`;
  const limits = `The limits of this plan are for ${bulletName(projectile)}. Every bullet has limits of its own, also one of the same weight: look them up for each.`;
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
    confirmed: confirmSameCharge(open, plan.knownPowders),
  };
}
