/*
 * Writes the command that creates a plan and reads back the commands that create, move or archive
 * one. Replay keeps plans in the cabinet's map: create_plan puts a plan there, and the other two
 * look it up and change it in place, so they must come later in the history.
 */
import { spaced } from '../../../shared/words';
import {
  DEVELOPMENT_OBJECTIVES,
  type DevelopmentPlan,
  type DevelopmentPlanStatus,
} from '../../model/records/plan-types';
import { NAME_LENGTH, TEXT_LENGTH } from '../../model/values/field-rules';
import { optionalText, text, uuid } from '../field-checks';
import { findPlan, placeOf } from '../replayed-cabinet';
import type { ReadCommand, ServerCommand } from '../server-command';

export const createPlan: ServerCommand<DevelopmentPlan> = {
  type: 'create_plan',
  key: ({ id }) => id,
  occurredAt: ({ createdAt }) => createdAt,
  payload: ({ id, title, objective, customObjective }, { receipt }) => ({
    id,
    name: title,
    purpose: customObjective || spaced(objective),
    projectileDefinitionVersionId: receipt.projectileDefinitionVersionId,
    sourceTemplateVersionId: null,
  }),
  mayDiffer: ['name', 'purpose', 'projectileDefinitionVersionId'],

  replay(payload, cabinet, occurredAt) {
    const id = uuid(payload.id, 'Canonical plan ID');
    const purpose = optionalText(payload.purpose, 'Canonical plan purpose', TEXT_LENGTH);
    // Both forms are tried because the payload sends the spaced one. Any other text becomes a
    // custom objective that keeps its wording, and no purpose at all means 'general_precision'.
    const known = DEVELOPMENT_OBJECTIVES.find((each) => purpose === each || purpose === spaced(each));
    // The payload holds no time, so the command's own stands for both. Branch and revision stay
    // empty until a revision is replayed.
    cabinet.plans.set(id, {
      ...placeOf(cabinet),
      id,
      title: text(payload.name, 'Canonical plan name', NAME_LENGTH),
      objective: known ?? (purpose ? 'custom' : 'general_precision'),
      customObjective: known ? null : purpose || null,
      status: 'draft',
      activeBranchId: '',
      activeRevisionId: '',
      createdAt: occurredAt,
      updatedAt: occurredAt,
    });
  },
};

/**
 * Keyed by unknown because the lifecycle is looked up just as it arrived, unchecked.
 */
const STATUSES: ReadonlyMap<unknown, DevelopmentPlanStatus> = new Map([
  ['draft', 'draft'],
  ['active', 'active'],
  ['paused', 'paused'],
  ['completed', 'complete'],
  ['stopped', 'abandoned'],
]);

const transitionPlan: ReadCommand = {
  type: 'transition_plan',
  replay({ planId, lifecycle }, cabinet, occurredAt) {
    const plan = findPlan(cabinet, planId);
    // A word that isn't in the map leaves the status alone, but the plan still counts as updated.
    plan.status = STATUSES.get(lifecycle) ?? plan.status;
    plan.updatedAt = occurredAt;
  },
};

const setPlanArchived: ReadCommand = {
  type: 'set_plan_archived',
  replay({ planId, archivedAt }, cabinet, occurredAt) {
    const plan = findPlan(cabinet, planId);
    // The status before archiving isn't remembered, so a plan that was active returns as 'draft'.
    plan.status = archivedAt ? 'abandoned' : 'draft';
    plan.updatedAt = occurredAt;
  },
};

export const PLAN_COMMANDS = [createPlan, transitionPlan, setPlanArchived];
