import { answerTo } from '../../records/called-right';
import { type Earlier, earlierRounds } from '../../records/charges/earlier-rounds';
import { jarAtHand } from '../../records/charges/jar-doubt';
import { knownInAccount, type Maxima } from '../../records/charges/known-charge';
import type { PowderPlan } from '../model/plans/plan-powders';
import { powderText } from '../model/plans/powder';
import { grainsOf } from '../model/values/quantity';
import { maximaIn, type PlanAtHand, profileOf } from './plan-words';
import { roundsOf } from './rounds-of-plans';
import { type WhichPowderQuestion, WRITES_NAME } from './which-powder-question';

/**
 * Asks once for a plan whether a jar whose label stands on earlier rounds still holds what it did then: up to the plan's maximum, there may be
 * too much of another powder in these.
 */
export function jarOfPlan(
  { plan, snapshot }: PlanAtHand,
  content: PowderPlan,
  maxima: Maxima & Earlier,
): WhichPowderQuestion | undefined {
  const profile = profileOf({ plan, snapshot });
  if (!profile) return undefined;
  for (const { powder: named, maximum } of maximaIn(content)) {
    const powder = powderText(named);
    const rounds = { ...roundsOf(profile, snapshot), powder, powderChargeGrains: 0 };
    const earlier = () => earlierRounds(powder, maxima, plan.id);
    const jar = jarAtHand(grainsOf(maximum), { ...knownInAccount(rounds, maxima), earlier });
    const message = jar && `${jar.told} Is the same powder in it now?`;
    const answer = message && answerTo(message, plan.id);
    if (answer && !maxima.confirmedChanges.includes(answer)) {
      return { message, answers: [WRITES_NAME, { label: 'YES, THE SAME', keeps: [answer] }], maximum };
    }
  }
  return undefined;
}
