import { rememberedBeside } from '../../shared/remembered';
import { isSound } from '../kinds/record-members';
import type { PowderNames } from '../model/plans/powder';
import { stepTestedAs } from '../model/plans/same-test';
import type { DevelopmentAnalysisRule, DevelopmentRevision } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Plans } from './plan-words';

// A run stays with the revision that planned it, and is analysed there. Its results count for every other one that plans the same test.

interface Counted {
  revision: DevelopmentRevision;
  powders?: PowderNames;
}

/** For each step of an earlier or later revision, the step of this one that tests the same. */
const sameTests = rememberedBeside<Counted, DevelopmentRevision, ReadonlyMap<string, string>>(
  ['revision', 'powders'],
  ({ revision, powders }, planned) =>
    new Map(
      planned.steps.flatMap((step) => {
        const same = stepTestedAs(revision, { revision: planned, step }, powders);
        return same ? [[step.id, same.id]] : [];
      }),
    ),
);

/** The step of the revision that a run counts for; undefined where it counts for none. */
export function stepCountedFor(
  { planId, revisionId, stepId }: Pick<DevelopmentRun, 'planId' | 'revisionId' | 'stepId'>,
  revision: DevelopmentRevision,
  { revisions, powders }: Pick<Plans, 'revisions' | 'powders'>,
): string | undefined {
  if (revisionId === revision.id) return stepId;
  if (planId !== revision.planId) return undefined;
  const planned = revisions.find(({ id }) => id === revisionId);
  return planned && isSound(planned) ? sameTests({ revision, powders }, planned).get(stepId) : undefined;
}

/** What a step's results are judged by: the plan may say that otherwise by now, and it makes no other test. */
export function ruleByNow(
  { planId, id: revisionId, steps }: DevelopmentRevision,
  stepId: string,
  snapshot: Pick<Plans, 'plans' | 'revisions' | 'powders'>,
): DevelopmentAnalysisRule | undefined {
  const plan = snapshot.plans.find(({ id }) => id === planId);
  const current = snapshot.revisions.find((each) => each.id === plan?.activeRevisionId && isSound(each));
  const same = current && stepCountedFor({ planId, revisionId, stepId }, current, snapshot);
  const step = current?.steps.find(({ id }) => id === same) ?? steps.find(({ id }) => id === stepId);
  return step?.analysisRule;
}

/** The runs that count for each step of the revision. */
export const runsCountedFor = (
  revision: DevelopmentRevision,
  snapshot: Pick<Plans, 'revisions' | 'powders'> & Pick<LoadDevelopmentSnapshot, 'runs'>,
) => {
  const counted = snapshot.runs.map((run) => ({ run, stepId: stepCountedFor(run, revision, snapshot) }));
  return (stepId: string): DevelopmentRun[] =>
    counted.filter((each) => each.stepId === stepId).map(({ run }) => run);
};
