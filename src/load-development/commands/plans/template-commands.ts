import { DEVELOPMENT_OBJECTIVES, type WorkflowTemplate } from '../../model/records/plan-types';
import { NAME_LENGTH, TEXT_LENGTH } from '../../model/values/field-rules';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { canonicalWorkflowTemplateVersionId } from '../../templates/personal';
import { iso, optionalText, positiveInteger, record, text, uuid, uuidOrNull } from '../field-checks';
import type { ServerCommand } from '../server-command';
import { firstTime } from '../times';
import { restoreTemplateSteps } from './template-steps';

/** Whose template it is, by the server's word for who may see it. */
const VISIBILITIES: ReadonlyMap<unknown, WorkflowTemplate['visibility']> = new Map([
  ['standard', 'built_in'],
  ['community', 'published'],
]);

/** What a template was cleared of before it left the phone. */
const SANITISATION = {
  recipeFree: true,
  removedPaths: ['recipe values', 'private labels', 'private notes', 'private instructions'],
  retainedStructuralFields: ['objective', 'steps', 'methods', 'sample counts', 'analysis rules'],
  validatorVersion: 'android-recipe-free-v1',
};

export const createWorkflowTemplateVersion: ServerCommand<WorkflowTemplate> = {
  type: 'create_workflow_template_version',
  key: canonicalWorkflowTemplateVersionId,
  occurredAt: ({ updatedAt }) => updatedAt,
  payload(source) {
    const id = canonicalWorkflowTemplateVersionId(source);
    const structure = { objective: source.objective, steps: source.steps };
    const contentHash = developmentFingerprint(structure);
    const template = {
      id,
      templateId: source.id,
      version: source.revision,
      ownerUserId: source.accountId,
      visibility: 'private',
      name: source.name,
      structure,
      contentHash,
      status: 'active',
      createdAt: firstTime(source.createdAt),
    };
    return {
      id,
      sourcePlanId: null,
      template,
      sanitisation: { ...SANITISATION, sourceRevisionHash: contentHash },
    };
  },
  mayDiffer: [],
  isShared: true,

  replay(payload, { scope, templates }) {
    const sent = record(payload.template, 'Canonical workflow template version');
    if (record(payload.sanitisation, 'Canonical template sanitisation').recipeFree !== true) {
      throw new Error('Canonical workflow template is not attested recipe-free.');
    }
    const { ownerUserId: accountId } = scope;
    // The community's have no owner. Whoever has one in his workspace keeps it.
    if ((uuidOrNull(sent.ownerUserId, 'Canonical template owner') ?? accountId) !== accountId) {
      throw new Error('Canonical workflow template crossed the authenticated owner.');
    }
    const structure = record(sent.structure, 'Canonical workflow template structure');
    const createdAt = iso(sent.createdAt, 'Canonical template creation time');
    const template: WorkflowTemplate = {
      schemaVersion: 1,
      id: uuid(sent.templateId, 'Canonical template ID'),
      accountId,
      name: text(sent.name, 'Canonical workflow template name', NAME_LENGTH),
      description: optionalText(
        structure.description,
        'Canonical workflow template description',
        TEXT_LENGTH,
      ),
      visibility: VISIBILITIES.get(sent.visibility) ?? 'personal',
      publicationStatus: sent.visibility === 'private' ? 'not_requested' : 'published',
      publicationAttestedAt: null,
      serverTemplateVersionId: uuid(sent.id, 'Canonical template version ID'),
      publicationId: null,
      serverManaged: true,
      sanitizationWarnings: [],
      revision: positiveInteger(sent.version, 'Canonical template version'),
      objective: DEVELOPMENT_OBJECTIVES.find((each) => each === structure.objective) ?? 'custom',
      steps: restoreTemplateSteps(structure),
      createdAt,
      updatedAt: createdAt,
    };
    templates.set(template.id, template);
  },
};
