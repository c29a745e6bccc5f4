import { MANUAL_DEVELOPMENT_ANALYSIS_RULE } from '../../model/plans/analysis-rule';
import type { DevelopmentRevision, DevelopmentStep } from '../../model/records/plan-types';
import { stableDevelopmentUuid } from '../../model/values/ids';
import { findPlan, findRevision, type Mutable, type ReplayedCabinet } from '../replayed-cabinet';
import type { RevisionPart } from '../revision-identities';
import type { CommandPlace } from '../server-command';

// The server keeps a step in pieces: a node of the workflow, a test definition with its factor, and test points.

export interface PlannedStep {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
}

/** The server's ids of all that belongs to the step. */
export function serverIds({ revision, step }: PlannedStep, { identities }: CommandPlace) {
  const idOf = (part: RevisionPart, id: string) => identities.resolve(part, revision.id, id);
  return {
    node: () => idOf('workflow-node', step.id),
    definition: () => idOf('definition', step.testDefinitionVersionId),
    factor: () => idOf('factor', step.factorDefinitionId),
    point: (id: string) => idOf('point', id),
  };
}

/** The revision that a piece names, which must be one of the plan that the command names. */
export function revisionOf(
  cabinet: ReplayedCabinet,
  { planId, revisionId }: { planId: unknown; revisionId: unknown },
  noun: string,
): Mutable<DevelopmentRevision> {
  const plan = findPlan(cabinet, planId);
  const revision = findRevision(cabinet, revisionId);
  if (revision.planId === plan.id) return revision;
  throw new Error(`Canonical ${noun} crossed its plan revision.`);
}

/** The step with this node, also when this is the first piece of it. */
export function stepOf(
  { localIds }: ReplayedCabinet,
  revision: Mutable<DevelopmentRevision>,
  nodeId: string,
): Mutable<DevelopmentStep> {
  const { steps } = revision;
  const id = localIds.meet('workflow-node', revision.id, nodeId, revision.planId);
  const known = steps.find((step) => step.id === id);
  if (known) return known;
  const step: Mutable<DevelopmentStep> = {
    id,
    testDefinitionVersionId: id,
    factorDefinitionId: stableDevelopmentUuid(`owner-restore-factor|${id}`),
    order: steps.length,
    name: 'Restored canonical test',
    kind: 'custom',
    variable: 'custom',
    customVariable: 'Canonical factor',
    firingOrder: 'custom',
    testPoints: [],
    chronographExpected: false,
    targetExpected: false,
    optional: false,
    instructions: '',
    analysisRule: { ...MANUAL_DEVELOPMENT_ANALYSIS_RULE },
  };
  steps.push(step);
  return step;
}
