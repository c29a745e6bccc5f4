import type { OfflinePlanTargetSet } from '../../documents/targets/offline-set';
import { assertLinkedTargetArtifactForRun } from '../../documents/targets/pack-manifest';
import { LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION } from '../../model/plans/safety-notice';
import type { DevelopmentArtifact } from '../../model/records/evidence-types';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { createDevelopmentId } from '../../model/values/ids';
import { timeAfter } from '../../model/values/newest';
import { OFFLINE_TARGET_SET } from '../../workflow/facts';
import { at, kept } from '../operation';
import { assertCurrentRevision } from '../place';
import { createPlannedTargetsTransition } from './planned-targets';

const inAccount = at('account');
const inPlan = at('plan');

/** A file that was kept, and what it was made of: the owner may be elsewhere by the time that it is recorded. */
export type RetainedFile = Pick<DevelopmentArtifact, 'uri' | 'fileName' | 'sha256'> & {
  revision: DevelopmentRevision;
};

export type RetainedDocument = RetainedFile &
  Pick<DevelopmentArtifact, 'kind' | 'metadata' | 'manifest'> & { run: DevelopmentRun | null };

const recorded = ({ artifacts }: LoadDevelopmentSnapshot, { revision, run, ...file }: RetainedDocument) => {
  const { accountId, rifleProjectileProfileId, planId, id: revisionId, safetyEnvelope } = revision;
  const runId = run?.id ?? null;
  return {
    keep: kept('artifacts', {
      schemaVersion: 1,
      id: createDevelopmentId('artifact'),
      accountId,
      rifleProjectileProfileId,
      planId,
      revisionId,
      runId,
      ...file,
      safetyNoticeVersion: safetyEnvelope.safetyNoticeVersion || LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION,
      // The next targets of a run are a reprint of its last ones.
      createdAt: timeAfter(artifacts.filter((each) => each.runId === runId && each.kind === file.kind)),
    }),
  };
};

export const ARTIFACT_OPERATIONS = {
  createTargetsRun: inPlan('Create linked QR target run', (place, stepId: string) => {
    assertCurrentRevision(place, 'Only the current non-abandoned revision may create a target run.');
    const { acknowledgement: safetyAcknowledgement, snapshot } = place;
    const entry = { ...place, safetyAcknowledgement, stepId, existingRuns: snapshot.runs };
    const { run, route } = createPlannedTargetsTransition(entry);
    return { keep: kept('runs', run), go: route };
  }),
  recordArtifact: inAccount('Record artifact', ({ snapshot }, document: RetainedDocument) => {
    assertLinkedTargetArtifactForRun(document, document.run);
    return recorded(snapshot, document);
  }),
  recordOfflineTargets: inAccount(
    'Record unlinked manual target artifact',
    ({ snapshot }, file: RetainedFile, stepId: string, targetSet: OfflinePlanTargetSet) => {
      const { revisionFingerprint, revisionNumber, stepOrder } = targetSet;
      return recorded(snapshot, {
        ...file,
        run: null,
        kind: 'target_pdf',
        metadata: { ...OFFLINE_TARGET_SET, stepId, revisionFingerprint, revisionNumber, stepOrder },
        manifest: { ...targetSet },
      });
    },
  ),
};
