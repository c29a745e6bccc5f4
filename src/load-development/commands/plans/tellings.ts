import { writeCommand } from '../server-command';
import { TEMPLATE_WITHOUT_WORKSPACE, telling } from '../telling';
import { createPlan } from './plan-commands';
import { acknowledgeSafetyNotice, createPlanRevision } from './revision-commands';
import { createWorkflowTemplateVersion } from './template-commands';
import { createTestDefinitionVersion } from './test-definitions';
import { createTestPoints } from './test-points';
import { upsertWorkflowNode } from './workflow-nodes';

const plans = telling<'plans'>(function* (plan, world) {
  const place = world.placeOf(plan.rifleProjectileProfileId);
  if (plan.accountId !== place.receipt.scope.ownerUserId) {
    throw new Error('Normalized plan creation crossed its owner scope.');
  }
  yield writeCommand(createPlan, plan, place);
});

const revisions = telling<'revisions'>(function* (revision, world) {
  const { planId, rifleProjectileProfileId, safetyEnvelope, steps } = revision;
  const place = world.placeOf(rifleProjectileProfileId);
  if (world.find('plans', planId)?.rifleProjectileProfileId !== rifleProjectileProfileId) {
    throw new Error('Normalized sync inputs cross account, profile, or plan scope.');
  }
  if (world.find('branches', revision.branchId)?.planId !== planId) {
    throw new Error('Every normalized Load Development revision needs its immutable branch record.');
  }
  const accepted = world.find('safetyAcknowledgements', safetyEnvelope.safetyAcknowledgementId);
  if (accepted) yield writeCommand(acknowledgeSafetyNotice, accepted, place);
  yield writeCommand(createPlanRevision, revision, place);
  for (const step of [...steps].sort((a, b) => a.order - b.order)) {
    const planned = { revision, step };
    yield writeCommand(upsertWorkflowNode, { ...planned, isLinked: false }, place);
    yield writeCommand(createTestDefinitionVersion, planned, place);
    yield writeCommand(createTestPoints, planned, place);
    yield writeCommand(upsertWorkflowNode, { ...planned, isLinked: true }, place);
  }
});

const templates = telling<'templates'>(function* (template, { placeOf, templateWorkspaceId }) {
  const { accountId, visibility, serverManaged } = template;
  if (!accountId || visibility !== 'personal' || serverManaged) return;
  const place = placeOf(templateWorkspaceId());
  if (place.receipt.scope.ownerUserId !== accountId) throw new Error(TEMPLATE_WITHOUT_WORKSPACE);
  yield writeCommand(createWorkflowTemplateVersion, template, place);
});

/** What the server is told of plans. Branches travel with their revisions. */
export const PLAN_TELLINGS = { plans, revisions, templates };
