import { createDevelopmentPlan } from '../../model/plans/plans';
import type {
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../../model/records/plan-types';
import { ladder, publishedLimits } from '../../model/testing/plan-fixture';

/** A new plan with its branch and a first revision that may be loaded right away. */
export function createReadyBundle(
  profile: RifleProjectileProfile,
  acknowledgement: DevelopmentSafetyAcknowledgement,
  { now, step = ladder(['41', '41.5', '42']) }: { now?: number; step?: DevelopmentStep } = {},
) {
  return createDevelopmentPlan(
    {
      profile,
      title: 'Find the charge',
      template: { steps: [step] },
      fixedRecipe: { powderName: 'N 150', primer: 'Large 210' },
      safetyEnvelope: publishedLimits(acknowledgement),
    },
    { now },
  );
}
