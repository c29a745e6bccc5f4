import { spaced } from '../../shared/words';
import { withoutAnswers } from '../model/plans/same-charge';
import { normalizedStep } from '../model/plans/steps';
import { progressionUnitOptions } from '../model/plans/units';
import type {
  DevelopmentObjective,
  DevelopmentStep,
  DevelopmentStepKind,
  WorkflowTemplate,
} from '../model/records/plan-types';
import { type CreationOptions, isoTime } from '../model/values/creation';
import { optionalText, requiredText } from '../model/values/field-rules';
import { createDevelopmentId, type RandomSource, stableDevelopmentUuid } from '../model/values/ids';
import { isSameUnit } from '../model/values/quantity';

interface GenericTexts {
  name: string;
  instructions: string;
}

/** What stands in a template for the owner's own words. */
export const GENERIC: Readonly<Record<DevelopmentStepKind, GenericTexts>> = {
  charge_groups: {
    name: 'Charge-weight groups',
    instructions: 'Configure a user-verified progression while holding the other variables fixed.',
  },
  audette_ladder: {
    name: 'Audette ladder',
    instructions: 'Map each point to a common point of aim and confirm any exploratory pattern separately.',
  },
  ocw: {
    name: 'OCW-style comparison',
    instructions: 'Use round-robin groups and review adjacent group-centre consistency.',
  },
  velocity_ladder: {
    name: 'Velocity ladder',
    instructions: 'Capture raw chronograph observations and confirm exploratory patterns independently.',
  },
  seating_depth: {
    name: 'Seating-depth comparison',
    instructions: 'Configure a seating progression while holding the selected recipe fixed.',
  },
  component_comparison: {
    name: 'Component comparison',
    instructions: 'Compare explicitly named component configurations without silently pooling them.',
  },
  temperature: {
    name: 'Temperature validation',
    instructions: 'Record ammunition and ambient temperature separately for each execution.',
  },
  magazine_function: {
    name: 'Magazine and function validation',
    instructions: 'Record feeding, chambering, extraction, and ejection outcomes.',
  },
  confirmation: {
    name: 'Independent confirmation',
    instructions: 'Retest a user-selected frozen configuration with new ammunition.',
  },
  matrix: {
    name: 'Two-variable matrix',
    instructions: 'Label each combination explicitly and compare configurations without silent pooling.',
  },
  large_sample: {
    name: 'Large-sample comparison',
    instructions: 'Compare independent samples while retaining every raw observation.',
  },
  custom: {
    name: 'Custom comparison',
    instructions: 'Define what changes, what remains fixed, and the decision rule before execution.',
  },
};

/** The structure of steps without anything of the owner's recipe: no values, and no words of their own. */
export function sanitizeWorkflowTemplateSteps(
  steps: readonly DevelopmentStep[],
  randomSource?: RandomSource,
): DevelopmentStep[] {
  return steps.map(withoutAnswers).map((step, order) =>
    normalizedStep({
      ...step,
      ...GENERIC[step.kind],
      id: createDevelopmentId('template_step', randomSource),
      testDefinitionVersionId: createDevelopmentId('template_definition', randomSource),
      factorDefinitionId: createDevelopmentId('template_factor', randomSource),
      order,
      customVariable: step.variable === 'custom' ? 'Configuration' : null,
      testPoints: step.testPoints.map((point, place) => ({
        ...point,
        id: createDevelopmentId('template_point', randomSource),
        order: place,
        label: `Point ${place + 1}`,
        value: null,
        quantity: null,
        notes: '',
      })),
    }),
  );
}

/** A unit is typed freely in old plans, and could say anything: others read only those that the app offers. */
function withOfferedUnits(step: DevelopmentStep): DevelopmentStep {
  const units = progressionUnitOptions(step.variable);
  const offered = (given: string | null) => units.find((unit) => isSameUnit(unit, given ?? '')) ?? null;
  return { ...step, testPoints: step.testPoints.map((point) => ({ ...point, unit: offered(point.unit) })) };
}

/** True until somebody has approved it. */
export const DRAFT_DESCRIPTION =
  'Sanitized, recipe-free workflow draft awaiting connected server moderation.';

interface TemplateEntry {
  accountId: string;
  name: string;
  description: string;
  objective: DevelopmentObjective;
  steps: readonly DevelopmentStep[];
  /** Prepares it for the community: then the owner's own name and description stay out, too. */
  publish?: boolean;
}

export function createPersonalWorkflowTemplate(
  { accountId, name, description, objective, steps, publish = false }: TemplateEntry,
  { now, randomSource }: CreationOptions = {},
): WorkflowTemplate {
  const createdAt = isoTime(now);
  const structure = sanitizeWorkflowTemplateSteps(steps, randomSource);
  return {
    schemaVersion: 1,
    id: createDevelopmentId('template', randomSource),
    accountId: requiredText(accountId, 'Account ID', 200),
    ...(publish
      ? {
          name: `${spaced(objective)} workflow draft`,
          description: DRAFT_DESCRIPTION,
          publicationStatus: 'draft_pending_moderation',
          publicationAttestedAt: createdAt,
          sanitizationWarnings: [
            'Private names, prose, values, notes, and recipe details were removed before creating this publication draft.',
          ],
        }
      : {
          name: requiredText(name, 'Template name'),
          description: optionalText(description),
          publicationStatus: 'not_requested',
          publicationAttestedAt: null,
          sanitizationWarnings: [],
        }),
    visibility: 'personal',
    serverTemplateVersionId: null,
    publicationId: null,
    serverManaged: false,
    revision: 1,
    objective,
    steps: publish ? structure.map(withOfferedUnits) : structure,
    createdAt,
    updatedAt: createdAt,
  };
}

/** The server's id of this version: the same on every phone, and another for every revision. */
export const canonicalWorkflowTemplateVersionId = ({
  id,
  revision,
  serverTemplateVersionId,
}: WorkflowTemplate): string =>
  serverTemplateVersionId || stableDevelopmentUuid(`workflow-template-version|${id}|${revision}`);
