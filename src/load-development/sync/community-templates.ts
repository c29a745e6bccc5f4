import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { requireIso } from '../../shared/record-integrity';
import { isRecord, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { nowAfter } from '../../shared/times';
import {
  DEVELOPMENT_OBJECTIVES,
  DEVELOPMENT_STRATEGIES,
  type DevelopmentStep,
  FIRING_ORDERS,
  STEP_KINDS,
  type WorkflowTemplate,
} from '../model/records/plan-types';
import { createDevelopmentId, isDevelopmentUuid } from '../model/values/ids';
import { DEVELOPMENT_VARIABLES } from '../model/values/quantity';
import {
  canonicalWorkflowTemplateVersionId,
  createPersonalWorkflowTemplate,
  DRAFT_DESCRIPTION,
} from '../templates/personal';

// The templates that shooters share through the server. Nothing is stored here: a template that is given back is to be kept.

/** Of a template whose maker has described it with none of their own. */
export const WITHOUT_WORDS = 'Reusable recipe-free workflow structure.';

/** One template of the server's list. */
export interface CommunityWorkflowTemplateRecord {
  templateId: string;
  name: string;
  /** "standard" for the service's own. */
  templateKind: string;
  templateVersionId: string;
  versionNumber: number;
  /** What its steps and its objective are. */
  structure: Stored;
  checksum: string;
  createdAt: string;
  /** Null for one that can only be looked at. */
  publicationId: string | null;
  publicAlias: string | null;
  description: string | null;
  publishedAt: string | null;
}

function object(value: unknown, label: string): Stored {
  if (isRecord(value)) return value;
  throw new Error(`${label} returned an invalid record.`);
}

function id(value: unknown, label: string): string {
  const text = textOf(value);
  if (isDevelopmentUuid(text)) return text;
  throw new Error(`${label} is not a canonical UUID.`);
}

const orNull = <Value>(value: unknown, read: (value: unknown) => Value): Value | null =>
  value === undefined || value === null ? null : read(value);

const publicationIdOf = (value: unknown): string => id(value, 'Template publication ID');

function listed(value: unknown): CommunityWorkflowTemplateRecord {
  const row = object(value, 'Template repository row');
  return {
    structure: object(row.structure, 'Template repository structure'),
    publicationId: orNull(row.publication_id, publicationIdOf),
    templateId: id(row.template_id, 'Template ID'),
    templateVersionId: id(row.template_version_id, 'Template version ID'),
    name: textOf(row.name),
    templateKind: textOf(row.template_kind) || 'personal',
    versionNumber: Number(row.version_number),
    checksum: textOf(row.checksum),
    createdAt: requireIso(row.created_at, 'The creation time of a community template'),
    publicAlias: orNull(row.public_alias, textOf),
    // What is offered awaits nobody any more.
    description: row.description === DRAFT_DESCRIPTION ? null : orNull(row.description, textOf),
    publishedAt: orNull(row.published_at, (time) =>
      requireIso(time, 'The publication time of a community template'),
    ),
  };
}

export async function browseCommunityWorkflowTemplates(
  api: LoadDevelopmentRequest,
  kind = 'all',
): Promise<CommunityWorkflowTemplateRecord[]> {
  const reply = await api(`/v1/load-development/templates?kind=${kind}&limit=100&offset=0`);
  const { templates } = object(reply, 'Template repository');
  if (!Array.isArray(templates)) throw new Error('Template repository omitted its template list.');
  return templates.map(listed);
}

/**
 * An own template as the server's list shows it. Some servers have moderators and some have none: what is offered there
 * waits for nobody.
 */
export function asOffered(
  template: WorkflowTemplate,
  offered: readonly CommunityWorkflowTemplateRecord[] | null,
): WorkflowTemplate {
  const { publicationId, publicationStatus } = template;
  const isWaiting = publicationStatus === 'pending_moderation';
  const listed = offered?.find((record) => isWaiting && record.publicationId === publicationId);
  if (!listed) return template;
  return { ...template, publicationStatus: 'published', description: listed.description ?? WITHOUT_WORDS };
}

/** Every call is an action of its own, also when it says the same as the one before. */
const post = (api: LoadDevelopmentRequest, path: string, body: object): Promise<unknown> =>
  api(`/v1/load-development/${path}`, {
    method: 'POST',
    body,
    headers: { 'Idempotency-Key': createDevelopmentId('template_action') },
  });

const LONGEST_ALIAS = 120;

/** Submits a draft for moderation. The server must hold its version already. */
export async function publishPersonalWorkflowTemplate({
  api,
  template,
}: {
  api: LoadDevelopmentRequest;
  template: WorkflowTemplate;
}): Promise<WorkflowTemplate> {
  const { visibility, publicationStatus, publicationAttestedAt, name, description } = template;
  const isDraft = visibility === 'personal' && publicationStatus === 'draft_pending_moderation';
  if (!isDraft || !publicationAttestedAt) {
    throw new Error('Create and review a recipe-free publication draft before submitting it.');
  }
  const serverTemplateVersionId = canonicalWorkflowTemplateVersionId(template);
  const reply = object(
    await post(api, `templates/${serverTemplateVersionId}/publications`, {
      publicAlias: name.slice(0, LONGEST_ALIAS),
      description,
      attestedRecipeFree: true,
    }),
    'Template publication',
  );
  const publicationId = publicationIdOf(reply.id);
  if (reply.moderation_state !== 'pending') {
    throw new Error('Template publication was not accepted into pending moderation.');
  }
  return {
    ...template,
    serverTemplateVersionId,
    publicationId,
    publicationStatus: 'pending_moderation',
    updatedAt: nowAfter(template.updatedAt),
  };
}

export async function withdrawCommunityWorkflowTemplate({
  api,
  template,
  reason,
}: {
  api: LoadDevelopmentRequest;
  template: WorkflowTemplate;
  reason: string;
}): Promise<WorkflowTemplate> {
  const { publicationId } = template;
  if (!publicationId) throw new Error('This personal template has no connected publication to withdraw.');
  if (!reason.trim()) throw new Error('A withdrawal reason is required.');
  const path = `template-publications/${publicationId}/withdraw`;
  const reply = object(await post(api, path, { reason: reason.trim() }), 'Template withdrawal');
  if (reply.moderation_state !== 'withdrawn') {
    throw new Error('Template repository did not confirm withdrawal.');
  }
  return { ...template, publicationStatus: 'withdrawn', updatedAt: nowAfter(template.updatedAt) };
}

export const REPORT_REASONS = ['recipe_data', 'unsafe_content', 'copyright', 'spam', 'other'] as const;

export async function reportCommunityWorkflowTemplate({
  api,
  publicationId,
  reasonCode,
  detail = '',
}: {
  api: LoadDevelopmentRequest;
  publicationId: string;
  reasonCode: string;
  detail?: string;
}): Promise<void> {
  await post(api, `template-publications/${publicationIdOf(publicationId)}/reports`, {
    reasonCode,
    detail: detail.trim() || null,
  });
}

const isOneOf = (known: readonly string[], value: unknown) => known.includes(textOf(value));

/** Others have written it: the app must know all that its screens go by. */
const isReadable = (step: unknown): step is DevelopmentStep =>
  isRecord(step) &&
  isOneOf(STEP_KINDS, step.kind) &&
  isOneOf(DEVELOPMENT_VARIABLES, step.variable) &&
  isOneOf(FIRING_ORDERS, step.firingOrder) &&
  Array.isArray(step.testPoints) &&
  step.testPoints.every(isRecord) &&
  isOneOf(DEVELOPMENT_STRATEGIES, membersOf(step.analysisRule).strategy ?? 'manual_only');

/** A phone draws so many within a second or two. */
const MOST_TEST_POINTS = 300;

function reusableSteps({ steps }: Stored): readonly DevelopmentStep[] {
  if (!Array.isArray(steps) || steps.length === 0) {
    throw new Error('Installed community template has no reusable workflow steps.');
  }
  if (!steps.every(isReadable)) {
    throw new Error('This template has steps that this version of the app doesn’t know.');
  }
  // A step without any takes its place, too.
  const points = steps.reduce((sum, { testPoints }) => sum + Math.max(1, testPoints.length), 0);
  if (points <= MOST_TEST_POINTS) return steps;
  throw new Error(
    `This template plans more than ${MOST_TEST_POINTS} test points. Nobody could work with it.`,
  );
}

/** Makes a template of the community one of the account's own. It is built first: what can't be used isn't installed. */
export async function installCommunityWorkflowTemplate({
  api,
  accountId,
  record: { publicationId, publicAlias, name: ownName, description, structure },
}: {
  api: LoadDevelopmentRequest;
  accountId: string;
  record: CommunityWorkflowTemplateRecord;
}): Promise<WorkflowTemplate> {
  if (!publicationId) throw new Error('Only an approved community publication can be installed.');
  const name = publicAlias || ownName;
  const copy = createPersonalWorkflowTemplate({
    accountId,
    name,
    description: description || 'Installed from the moderated community repository.',
    objective: DEVELOPMENT_OBJECTIVES.find((each) => each === structure.objective) ?? 'custom',
    steps: reusableSteps(structure),
  });
  const path = `template-publications/${publicationId}/install`;
  const reply = object(await post(api, path, { name }), 'Template install');
  return {
    ...copy,
    id: id(reply.templateId, 'Installed template ID'),
    serverTemplateVersionId: id(reply.templateVersionId, 'Installed template version ID'),
    serverManaged: true,
    sanitizationWarnings: ['Installed from a moderated recipe-free community publication.'],
    updatedAt: nowAfter(copy.updatedAt),
  };
}
