import { createDevelopmentPlan } from '../../model/plans/plans';
import type {
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../../model/records/plan-types';
import { charge, ladder } from '../../model/testing/plan-fixture';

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
      safetyEnvelope: {
        publishedDataReference: 'Manual, page 212',
        publishedStartCharge: charge('40'),
        publishedMaxCharge: charge('42.5'),
        safetyNoticeVersion: acknowledgement.noticeVersion,
        safetyAcknowledgementId: acknowledgement.id,
        userConfirmedResponsibilityAt: acknowledgement.acceptedAt,
      },
    },
    { now },
  );
}
