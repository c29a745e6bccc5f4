import { EMPTY_FIXED_RECIPE, EMPTY_SAFETY_ENVELOPE } from '../../model/plans/plans';
import type {
  DevelopmentBranch,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
} from '../../model/records/plan-types';
import { NAME_LENGTH, REASON_LENGTH } from '../../model/values/field-rules';
import { iso, optionalText, positiveInteger, text, uuid, uuidOrNull } from '../field-checks';
import { findPlan, findRevision, type Mutable, placeOf } from '../replayed-cabinet';
import type { ReadCommand, ServerCommand } from '../server-command';
import { firstTime } from '../times';

export const NOT_ACCEPTED_HERE =
  'An owner-wide canonical safety acknowledgement was not converted into a rifle/profile-scoped Android acceptance; confirm responsibility on this device before executable output.';

export const acknowledgeSafetyNotice: ServerCommand<DevelopmentSafetyAcknowledgement> = {
  type: 'acknowledge_safety_notice',
  key: ({ id }) => id,
  occurredAt: ({ acceptedAt }) => acceptedAt,
  payload: ({ noticeVersion, locale, acceptedAt }) => ({
    safetyNoticeVersion: noticeVersion,
    locale,
    acceptedAt: firstTime(acceptedAt),
    scopeConfirmed: true,
  }),
  mayDiffer: [],
  replay(_, { warnings }) {
    warnings.push(NOT_ACCEPTED_HERE);
  },
};

export const createPlanRevision: ServerCommand<DevelopmentRevision> = {
  type: 'create_plan_revision',
  key: ({ id }) => id,
  occurredAt: ({ createdAt }) => createdAt,
  payload: (revision, { receipt }) => ({
    id: revision.id,
    planId: revision.planId,
    branchId: revision.branchId,
    basedOnRevisionId: revision.parentRevisionId,
    projectileDefinitionVersionId: receipt.projectileDefinitionVersionId,
    revision: revision.revisionNumber,
    status: 'frozen',
    reason: revision.changeReason,
    contentHash: revision.contentFingerprint,
    createdAt: firstTime(revision.createdAt),
    frozenAt: firstTime(revision.createdAt),
  }),
  mayDiffer: ['projectileDefinitionVersionId'],

  replay(payload, cabinet, occurredAt) {
    const plan = findPlan(cabinet, payload.planId);
    const id = uuid(payload.id, 'Canonical revision ID');
    const branchId = uuid(payload.branchId, 'Canonical revision branch ID');
    const createdAt = iso(payload.createdAt, 'Canonical revision creation time');
    const parentRevisionId = uuidOrNull(payload.basedOnRevisionId, 'Canonical parent revision');
    // The steps that it takes over keep the ids that they have there.
    if (parentRevisionId) findRevision(cabinet, parentRevisionId);
    const common = { ...placeOf(cabinet), planId: plan.id, createdAt };
    const revision: Mutable<DevelopmentRevision> = {
      ...common,
      id,
      branchId,
      revisionNumber: positiveInteger(payload.revision, 'Canonical revision number'),
      parentRevisionId,
      title: plan.title,
      fixedRecipe: { ...EMPTY_FIXED_RECIPE, additional: {} },
      safetyEnvelope: { ...EMPTY_SAFETY_ENVELOPE },
      steps: [],
      changeReason: optionalText(payload.reason, 'Canonical revision reason', REASON_LENGTH),
      contentFingerprint: text(payload.contentHash, 'Canonical revision content hash', 80),
    };
    const { branches, revisions } = cabinet;
    if (!branches.has(branchId)) {
      const branch: DevelopmentBranch = {
        ...common,
        id: branchId,
        // Every plan of a phone begins with such a branch.
        label: plan.activeBranchId ? `Branch ${branches.size + 1}` : 'Main',
        parentBranchId: revisions.get(parentRevisionId ?? '')?.branchId ?? null,
        forkedFromRevisionId: parentRevisionId,
      };
      branches.set(branchId, branch);
    }
    revisions.set(id, revision);
    plan.activeBranchId = branchId;
    plan.activeRevisionId = id;
    plan.updatedAt = occurredAt;
  },
};

const freezePlanRevision: ReadCommand = {
  type: 'freeze_plan_revision',
  replay({ revisionId, frozenAt }, cabinet) {
    findRevision(cabinet, revisionId);
    iso(frozenAt, 'Canonical revision freeze time');
  },
};

const branchPlan: ReadCommand = {
  type: 'branch_plan',
  replay(payload, cabinet) {
    const plan = findPlan(cabinet, payload.planId);
    const branch: DevelopmentBranch = {
      ...placeOf(cabinet),
      planId: plan.id,
      id: uuid(payload.id, 'Canonical branch ID'),
      label: text(payload.name, 'Canonical branch name', NAME_LENGTH),
      parentBranchId: uuidOrNull(payload.parentBranchId, 'Canonical parent branch'),
      forkedFromRevisionId: uuidOrNull(payload.forkedFromRevisionId, 'Canonical branch source revision'),
      createdAt: iso(payload.createdAt, 'Canonical branch creation time'),
    };
    cabinet.branches.set(branch.id, branch);
    plan.activeBranchId = branch.id;
  },
};

export const REVISION_COMMANDS = [
  acknowledgeSafetyNotice,
  createPlanRevision,
  freezePlanRevision,
  branchPlan,
];
