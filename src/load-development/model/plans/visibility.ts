/*
 * Hides a plan or brings it back: the caller's copy only serves to find the saved one by its ids,
 * and the result is returned, not stored here.
 */
import type { DevelopmentPlan } from '../records/plan-types';
import { type Instant, isoTime } from '../values/creation';

export const isDevelopmentPlanHidden = ({ hiddenAt }: Pick<DevelopmentPlan, 'hiddenAt'>): boolean =>
  Boolean(hiddenAt);

const PLACE = ['id', 'accountId', 'rifleProjectileProfileId'] as const;

/** The latest saved plan, hidden from the normal list or back in it; all else of it stays. */
export function developmentPlanVisibilityUpdate(change: {
  plans: readonly DevelopmentPlan[];
  requestedPlan: DevelopmentPlan;
  hidden: boolean;
  now?: Instant;
}): DevelopmentPlan {
  const { plans, requestedPlan, hidden } = change;
  const saved = plans.find((plan) => PLACE.every((member) => plan[member] === requestedPlan[member]));
  if (!saved) {
    throw new Error('The latest saved plan could not be found, so its visibility was not changed.');
  }
  // Asking for the state it already has returns the same object, so neither `hiddenAt` nor
  // `updatedAt` moves.
  if (isDevelopmentPlanHidden(saved) === hidden) return saved;
  const updatedAt = isoTime(change.now);
  // Taken out altogether, so a plan that is shown again has no `hiddenAt` member left.
  const { hiddenAt: _, ...shown } = saved;
  return hidden ? { ...shown, hiddenAt: updatedAt, updatedAt } : { ...shown, updatedAt };
}
