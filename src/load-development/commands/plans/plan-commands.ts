import { spaced } from '../../../shared/words';
import type { DevelopmentObjective, DevelopmentPlan } from '../../model/records/plan-types';
import { optionalText, text, uuid } from '../field-checks';
import { placeOf } from '../replayed-cabinet';
import type { ServerCommand } from '../server-command';

const OBJECTIVES: readonly DevelopmentObjective[] = [
  'general_precision',
  'hunting',
  'prs_field',
  'f_class_benchrest',
  'long_range_target',
  'reduced_recoil',
  'magazine_function',
  'custom',
];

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
  mayDiffer: ['name', 'purpose'],

  replay(payload, cabinet, occurredAt) {
    const id = uuid(payload.id, 'Canonical plan ID');
    const purpose = optionalText(payload.purpose, 'Canonical plan purpose', 4000);
    const known = OBJECTIVES.find((objective) => purpose === objective || purpose === spaced(objective));
    const objective = known ?? (purpose ? 'custom' : 'general_precision');
    cabinet.plans.set(id, {
      ...placeOf(cabinet),
      id,
      title: text(payload.name, 'Canonical plan name', 200),
      objective,
      customObjective: objective === 'custom' ? purpose : null,
      status: 'draft',
      activeBranchId: '',
      activeRevisionId: '',
      createdAt: occurredAt,
      updatedAt: occurredAt,
    });
  },
};
