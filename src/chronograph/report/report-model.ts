/*
 * Gathers all that a LabRadar report says into one frozen model. A saved session is checked for
 * its source, then looked up among the remembered reports, and only built if it or the context is
 * new. Building copies the input into a snapshot, fills gaps with null and works out which links
 * hold and what may be applied. The complete import and the digest are left to getters, because
 * they cost more than the rest. The digest covers the snapshot with its trace rows restored, so
 * changing the members of the snapshot or their order changes the digest of every report.
 */
import type { ApparentG7FitResult } from '../../ballistics/solver/apparent-g7-types';
import { shotOn } from '../../records/names/session-words';
import type { ChronographEvidenceScope } from '../../records/velocity/chronograph-session';
import { spreadFps } from '../../records/velocity/session-figures';
import { firstText } from '../../shared/first-text';
import { immutableSnapshot } from '../../shared/record-integrity';
import { sha256Text } from '../../shared/sha256';
import { type LabradarCalibrationEligibility, labradarCalibrationEligibility } from '../labradar/eligibility';
import type { ApparentG7FitEvidence } from '../labradar/g7-evidence';
import type { CompleteLabradarImport, LabradarImport } from '../labradar/labradar-types';
import { isCompleteLabradarImport } from '../labradar/parse-labradar';
import { withTraceRows } from '../labradar/trace-rows';
import { leftOutOf } from '../left-out';
import { reportByNow } from '../report-lines';
import { activeChronographEvidenceLinks } from '../session/evidence-links';
import type {
  ChronographCalibrationEvent,
  ChronographEvidenceLinkEvent,
  EvidenceSession,
} from '../session/evidence-session';

export interface LabradarReportFitEvidence {
  /** Null, like its time and its air, for the fit of an import that isn't saved yet. */
  evidenceId: string | null;
  fittedAt: string | null;
  atmosphere: ApparentG7FitEvidence['atmosphere'] | null;
  /**
   * The one member that is there with or without saved evidence.
   */
  result: ApparentG7FitResult;
}

/** The names as they are today, and who asks for the report. */
export interface LabradarReportContext {
  /**
   * Left out or empty, it falls back to the time the record was created, so that the same record
   * gives the same digest at any hour.
   */
  generatedAt?: string;
  generatedBy?: string;
  rifleName?: string;
  loadName?: string;
  cartridgeName?: string;
}

/** All that any form of a LabRadar report is made of. Never stored; its digest stands on every output. */
export interface LabradarReportModel {
  /**
   * Goes into the digest with the rest of the content.
   */
  readonly schemaVersion: 1;
  readonly id: string;
  readonly sessionId: string;
  readonly sourceFileName: string;
  readonly capturedAt: string;
  readonly createdAt: string;
  readonly generatedAt: string;
  readonly generatedBy: string | null;
  readonly rifleName: string | null;
  readonly loadName: string | null;
  readonly cartridgeName: string | null;
  /**
   * As handed in, possibly without its trace rows. Readers that need those take the complete
   * import below.
   */
  readonly importData: LabradarImport;
  /** The same import with all that its files said; null for one of an older release, which lacks most of it. */
  readonly completeImport: CompleteLabradarImport | null;
  readonly rawVelocitiesFps: readonly number[];
  readonly acceptedVelocitiesFps: readonly number[];
  readonly rejectedVelocitiesFps: readonly number[];
  readonly meanFps: number | null;
  readonly standardDeviationFps: number | null;
  readonly extremeSpreadFps: number | null;
  readonly reportNotes: readonly string[];
  readonly fitEvidence: LabradarReportFitEvidence | null;
  readonly calibrationEvents: readonly ChronographCalibrationEvent[];
  /**
   * The whole history, including links that no longer hold.
   */
  readonly evidenceLinkEvents: readonly ChronographEvidenceLinkEvent[];
  /** Those of the links that hold. */
  readonly evidenceLinks: readonly ChronographEvidenceLinkEvent[];
  readonly evidenceScope: ChronographEvidenceScope | null;
  readonly evidenceScopeIntegrityError: string | null;
  readonly calibrationEligibility: LabradarCalibrationEligibility;
  /** Taken when it is first asked for: a digest of thousands of trace points takes its time on a phone. */
  readonly reportModelSha256: string;
}

export interface LabradarReportInput {
  id: string;
  /**
   * Without one, the id of the report stands in for it.
   */
  sessionId?: string;
  sourceFileName: string;
  capturedAt: string;
  createdAt: string;
  importData: LabradarImport;
  rawVelocitiesFps: readonly number[];
  acceptedVelocitiesFps: readonly number[];
  rejectedVelocitiesFps: readonly number[];
  meanFps: number | null;
  standardDeviationFps: number | null;
  extremeSpreadFps: number | null;
  reportNotes?: readonly string[];
  /**
   * Goes before a bare fit result if both are given.
   */
  fitEvidence?: ApparentG7FitEvidence | null;
  /** Of an import without evidence of its own yet. */
  fitResult?: ApparentG7FitResult | null;
  calibrationEvents?: readonly ChronographCalibrationEvent[];
  evidenceLinkEvents?: readonly ChronographEvidenceLinkEvent[];
  evidenceScope?: ChronographEvidenceScope | null;
  evidenceScopeIntegrityError?: string | null;
  context?: LabradarReportContext;
}

/**
 * Empty strings for names, times and the integrity error are treated as missing, whereas a mean of
 * 0 is kept as 0. The lists are copied, so what a caller later does to its own arrays doesn't
 * reach the model.
 */
export function createLabradarReportModel(input: LabradarReportInput): LabradarReportModel {
  const { importData, context = {}, evidenceLinkEvents = [] } = input;
  // Evidence comes first, then a bare result, then null. Eligibility is judged by this same value,
  // so the report can't show one fit and judge another.
  const fitResult = input.fitEvidence?.result ?? input.fitResult ?? null;
  // The digest is taken of these members in this order.
  const content = immutableSnapshot({
    schemaVersion: 1 as const,
    id: input.id,
    sessionId: input.sessionId ?? input.id,
    sourceFileName: input.sourceFileName,
    capturedAt: input.capturedAt,
    createdAt: input.createdAt,
    generatedAt: context.generatedAt || input.createdAt,
    generatedBy: context.generatedBy || null,
    rifleName: context.rifleName || null,
    loadName: context.loadName || null,
    cartridgeName: context.cartridgeName || null,
    importData,
    rawVelocitiesFps: [...input.rawVelocitiesFps],
    acceptedVelocitiesFps: [...input.acceptedVelocitiesFps],
    rejectedVelocitiesFps: [...input.rejectedVelocitiesFps],
    meanFps: input.meanFps,
    standardDeviationFps: spreadFps(input.standardDeviationFps, input),
    extremeSpreadFps: spreadFps(input.extremeSpreadFps, input),
    reportNotes: [...(input.reportNotes ?? [])],
    fitEvidence: fitResult && {
      evidenceId: input.fitEvidence?.id ?? null,
      fittedAt: input.fitEvidence?.fittedAt ?? null,
      atmosphere: input.fitEvidence?.atmosphere ?? null,
      result: fitResult,
    },
    calibrationEvents: [...(input.calibrationEvents ?? [])],
    evidenceLinkEvents: [...evidenceLinkEvents],
    evidenceLinks: activeChronographEvidenceLinks({ evidenceLinkEvents }),
    evidenceScope: input.evidenceScope ?? null,
    evidenceScopeIntegrityError: input.evidenceScopeIntegrityError || null,
    calibrationEligibility: labradarCalibrationEligibility({ ...input, fitResult }),
  });
  // Null unless the import is complete; otherwise the import with its trace rows put back. The
  // result isn't kept, so code that needs it repeatedly should hold on to it.
  const wholeImport = () => (isCompleteLabradarImport(importData) ? withTraceRows(importData) : null);
  // Kept outside the model, because a frozen object can't take the value later.
  let digest: string | undefined;
  // Spreading or serialising this object runs both getters, and with them the digest. The freeze
  // also covers the members that the spread has copied.
  return Object.freeze({
    ...content,
    get completeImport() {
      return wholeImport();
    },
    get reportModelSha256() {
      // Replacing a member after a spread leaves it at its old place in the order, so the text
      // that is hashed has the same shape whether or not the trace rows were stored. An import
      // that isn't complete goes in as it is.
      digest ??= sha256Text(JSON.stringify({ ...content, importData: wholeImport() ?? importData }));
      return digest;
    },
  });
}

/**
 * Keyed by the object itself, so an entry goes when its session or import is no longer in use.
 * Each has room for one context only: asking by turns with two names builds the report each time.
 */
const reports = new WeakMap<object, { context: string; model: LabradarReportModel }>();

/** The very same report for a session or an import until it, or a name in the context, changes. */
export function rememberedReport(
  subject: object,
  context: LabradarReportContext,
  create: () => LabradarReportModel,
): LabradarReportModel {
  // Compared as text: a member that is undefined counts as absent, but the same members in another
  // order count as a change, and so does a new time of generation.
  const contextText = JSON.stringify(context);
  const known = reports.get(subject);
  if (known?.context === contextText) return known.model;
  // Built before it is stored, so if this throws, an earlier entry stays as it was.
  const model = create();
  reports.set(subject, { context: contextText, model });
  return model;
}

export function labradarReportModelFromSession(
  session: EvidenceSession,
  context: LabradarReportContext = {},
): LabradarReportModel {
  const { id, source, labradarImport } = session;
  // Checked before the lookup, so an unfit session throws every time instead of being remembered.
  if (source !== 'labradar' || !labradarImport) {
    throw new Error('This chronograph session does not contain structured LabRadar evidence.');
  }
  // The session object is the key, so a change has to arrive as a new object; one altered in place
  // would go on getting its old report. The rounds left out are derived from the session rather
  // than read from its stored list, so that a correction by its owner shows. The time of shooting
  // comes first, and the recorded capture time is used only if that is empty.
  return rememberedReport(session, context, () =>
    createLabradarReportModel({
      id: `labradar-report-${id}`,
      sessionId: id,
      sourceFileName: firstText(session.fileName),
      capturedAt: shotOn(session) || firstText(session.capturedAt),
      createdAt: firstText(session.createdAt),
      importData: labradarImport,
      rawVelocitiesFps: session.rawVelocitiesFps ?? [],
      acceptedVelocitiesFps: session.acceptedVelocitiesFps ?? [],
      rejectedVelocitiesFps: leftOutOf(session),
      meanFps: session.meanFps ?? null,
      standardDeviationFps: session.standardDeviationFps ?? null,
      extremeSpreadFps: session.extremeSpreadFps ?? null,
      reportNotes: reportByNow(session),
      fitEvidence: session.apparentG7FitEvidence,
      calibrationEvents: session.calibrationEvents,
      evidenceLinkEvents: session.evidenceLinkEvents,
      evidenceScope: session.evidenceScope,
      evidenceScopeIntegrityError: session.evidenceScopeIntegrityError,
      context,
    }),
  );
}
