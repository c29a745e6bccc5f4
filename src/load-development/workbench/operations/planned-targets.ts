import type { DevelopmentRun } from '../../model/records/run-types';
import { createDevelopmentRun } from '../../model/runs/runs';
import type { CreationOptions } from '../../model/values/creation';
import { resolvePlannedTargetsReadiness, type StepAtHand } from '../../workflow/readiness';
import { type LoadDevelopmentRoute, targetsRoute } from '../route/route';

export interface PlannedTargetsTransition {
  readonly run: DevelopmentRun;
  readonly route: LoadDevelopmentRoute;
}

/** A planned run of the step, and the page that prints its targets; fails with the reason why there can't be one. */
export function createPlannedTargetsTransition(
  entry: StepAtHand & { existingRuns: readonly DevelopmentRun[] },
  options: CreationOptions = {},
): PlannedTargetsTransition {
  const { ready, message } = resolvePlannedTargetsReadiness(entry);
  if (!ready) throw new Error(message);
  const { profile, revision, safetyAcknowledgement, stepId, existingRuns } = entry;
  const run = createDevelopmentRun(
    {
      revision,
      safetyAcknowledgement,
      stepId,
      existingRuns,
      rifleConfigurationEpochId: profile.canonicalScope?.rifleConfigurationEpochId ?? '',
    },
    options,
  );
  return Object.freeze({ run, route: Object.freeze(targetsRoute(run)) });
}
