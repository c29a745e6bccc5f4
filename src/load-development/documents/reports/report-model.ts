import type { ShownSteps } from '../../../shared/in-slices';
import {
  LOAD_DEVELOPMENT_SAFETY_NOTICE,
  LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION,
} from '../../model/plans/safety-notice';
import type { DevelopmentAiAudit } from '../../model/records/outcome-types';
import { type Instant, isoTime } from '../../model/values/creation';
import { fingerprintSteps, immutableDevelopmentSnapshot } from '../../model/values/fingerprint';
import { type RevisionRecords, requireRunsOfRevision } from './revision-records';

export const LOAD_DEVELOPMENT_LEGAL_NOTICE = LOAD_DEVELOPMENT_SAFETY_NOTICE;

/** Exactly what a printed report showed. */
export interface DevelopmentReportModel extends Readonly<RevisionRecords> {
  readonly schemaVersion: 1;
  readonly reportKind: 'plan' | 'results';
  /** Of those analyses. */
  readonly aiAudits: readonly DevelopmentAiAudit[];
  readonly generatedAt: string;
  readonly legalNotice: string;
  readonly safetyNoticeVersion: string;
  readonly reportFingerprint: string;
}

export type ReportEntry = Pick<DevelopmentReportModel, 'reportKind' | 'profile' | 'plan' | 'revision'> &
  Partial<
    Pick<
      DevelopmentReportModel,
      | 'others'
      | 'runs'
      | 'dispositions'
      | 'analyses'
      | 'aiAudits'
      | 'warnings'
      | 'roundNotes'
      | 'remarks'
      | 'lowerMaxima'
    >
  > & {
    generatedAt?: Instant;
  };

const INPUTS = 'Report inputs cross a rifle/projectile, plan, or account boundary.';

/** What the runs of a revision showed, or its forms for the range: every page is drawn from this alone. */
export function* createDevelopmentReportModel(entry: ReportEntry): ShownSteps<DevelopmentReportModel> {
  const {
    reportKind,
    profile,
    plan,
    revision,
    others,
    analyses = [],
    aiAudits = [],
    generatedAt,
    warnings,
    roundNotes,
    remarks,
    lowerMaxima,
  } = entry;
  const given = {
    profile,
    plan,
    revision,
    others,
    runs: entry.runs ?? [],
    dispositions: entry.dispositions ?? [],
  };
  const runs = requireRunsOfRevision(
    { ...given, analyses },
    {
      inputs: INPUTS,
      run: 'Report run crosses its frozen scope.',
      analysis: 'Report analysis crosses its frozen scope.',
    },
  );
  if (!aiAudits.every(({ analysisRunId }) => analyses.some(({ id }) => id === analysisRunId))) {
    throw new Error('AI audit must belong to the selected deterministic analysis.');
  }
  const runIds = new Set(runs.map(({ id }) => id));
  const content = {
    schemaVersion: 1,
    reportKind,
    profile,
    plan,
    revision,
    ...(others && { others }),
    runs,
    dispositions: given.dispositions.filter(({ runId }) => runIds.has(runId)),
    analyses,
    aiAudits,
    ...(warnings && { warnings }),
    ...(roundNotes && { roundNotes }),
    ...(remarks && { remarks }),
    ...(lowerMaxima && { lowerMaxima }),
    generatedAt: isoTime(generatedAt || null),
    legalNotice: LOAD_DEVELOPMENT_LEGAL_NOTICE,
    safetyNoticeVersion: LOAD_DEVELOPMENT_SAFETY_NOTICE_VERSION,
  } as const;
  return immutableDevelopmentSnapshot({ ...content, reportFingerprint: yield* fingerprintSteps(content) });
}
