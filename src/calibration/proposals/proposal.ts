/*
 * Turns the outcome of a fit into an immutable calibration proposal, or throws at the first rule
 * that the input breaks. The changes are checked first, then the evidence with its hold-out
 * report, then the fitter's figures; only after that is the record put together and its
 * fingerprint taken. Rules about links and reports are tables of a sentence and a test that is
 * true when the rule is broken, and check goes through them. Nothing here looks into a ledger, so
 * whether the observations exist has to be checked by the caller.
 */
import {
  immutableSnapshot,
  recordFingerprint,
  requireFinite,
  requireIso,
  requireText,
} from '../../shared/record-integrity';
import { isSameContent } from '../../shared/same-content';
import { countDistances } from '../ledger/distances';
import { check, type Rule } from '../ledger/integrity-rule';
import type {
  CalibrationProposal,
  FitResidual,
  FitterDiagnostics,
  HoldoutReport,
  ParameterChange,
} from '../ledger/ledger-types';

/**
 * The fitter may say that its result is not identifiable; readDiagnostics refuses that, so a
 * finished proposal only ever holds true. The version and the fingerprint can't be given, as they
 * are set here.
 */
export type ProposalInput = Omit<
  CalibrationProposal,
  'schemaVersion' | 'reviewFingerprint' | 'fitterDiagnostics'
> & { fitterDiagnostics: Omit<FitterDiagnostics, 'identifiable'> & { identifiable: boolean } };

/** New calculator values with everything that speaks for them; refused when the evidence can't carry them. */
export function createCalibrationProposal(input: ProposalInput): CalibrationProposal {
  checkChanges(input);
  checkEvidence(input);
  const fitterDiagnostics = readDiagnostics(input.fitterDiagnostics);
  // Missing residuals get this far only if no drag value changes: otherwise checkIdentified has
  // already refused them for having fewer than two distances.
  if (input.residuals.length === 0 || input.trajectoryComparison.length === 0) {
    throw new Error('Review needs residue per distance and the new trajectory beside the old profile.');
  }
  // Fields are listed one by one, so anything else on the input stays out of the record and of its
  // fingerprint.
  const proposal = {
    schemaVersion: 1 as const,
    id: requireText(input.id, 'Calibration proposal ID'),
    createdAt: requireIso(input.createdAt, 'Calibration proposal creation time'),
    createdBy: requireText(input.createdBy, 'Calibration proposal creator'),
    baseProfile: input.baseProfile,
    candidateValues: immutableSnapshot(input.candidateValues, 'Candidate profile values'),
    changes: input.changes,
    evidence: input.evidence,
    residuals: input.residuals,
    holdoutReport: input.holdoutReport,
    trajectoryComparison: input.trajectoryComparison,
    fitterVersion: requireText(input.fitterVersion, 'Calibration fitter version'),
    fitterDiagnostics,
  };
  // The fingerprint is taken of the record without itself. Any field added above changes the
  // fingerprint of the same input.
  return immutableSnapshot(
    { ...proposal, reviewFingerprint: recordFingerprint(proposal) },
    'Calibration proposal',
  );
}

const VELOCITY = 'muzzle_velocity_fps';
const DRAG = ['bc_g7', 'custom_drag_curve'];

function checkChanges({ changes, residuals }: ProposalInput): void {
  if (changes.length === 0) {
    throw new Error('A calibration proposal must change at least one eligible private parameter.');
  }
  const keys = changes.map(({ key }) => key);
  if (new Set(keys).size < keys.length) {
    throw new Error('A calibration proposal cannot change the same parameter twice.');
  }
  // Each change has to be sound by itself before they are judged together against the distances.
  changes.forEach(checkChange);
  checkIdentified(keys, residuals);
}

function checkChange({ key, before, after, unit, confidenceInterval }: ParameterChange): void {
  // Compared by content, since a value may be more than a number, such as a drag curve.
  if (isSameContent(before, after)) throw new Error(`${key} has no before/after change.`);
  requireText(unit, `${key} unit`);
  // An interval is optional. Its ends may be equal, but not swapped: 0.3 to 0.2 is refused.
  if (!confidenceInterval) return;
  const low = requireFinite(confidenceInterval.low, `${key} confidence low`);
  const high = requireFinite(confidenceInterval.high, `${key} confidence high`);
  if (low > high) throw new Error(`${key} confidence interval is reversed.`);
}

/** A slower bullet and a draggier one look the same at one distance. */
function checkIdentified(keys: readonly string[], residuals: readonly FitResidual[]): void {
  // Every distance must be finite, even where only the velocity changes and their count doesn't
  // matter.
  const distancesM = residuals.map(({ distanceM }) => requireFinite(distanceM, 'Residual distance'));
  const isDragChanged = keys.some((key) => DRAG.includes(key));
  // Distances are counted, not residuals: two results at 300 m are one distance and can't carry a
  // new G7. A velocity alone passes with one.
  if (!isDragChanged || countDistances(distancesM) >= 2) return;
  throw new Error(
    keys.includes(VELOCITY)
      ? 'One distance may never identify muzzle velocity and drag/BC together.'
      : 'One distance cannot support a defensible G7/drag calibration proposal.',
  );
}

type Link = ProposalInput['evidence'][number];

/**
 * A link that was blind once stays out of the fit for good, even if its effective role has become
 * calibration_fit since.
 */
const FIT_LINK: readonly Rule<Link, null>[] = [
  [
    'Observation <id> is not eligible calibration-fit evidence.',
    ({ effectiveRole }) => effectiveRole !== 'calibration_fit',
  ],
  [
    'Blind hold-out <id> can never enter fitting.',
    ({ originalRole, blindStatusRemovedAt }) =>
      originalRole === 'blind_holdout' || blindStatusRemovedAt !== null,
  ],
];

const HOLDOUT_LINK: readonly Rule<Link, null>[] = [
  [
    'Hold-out report evidence <id> is not an intact blind observation.',
    ({ originalRole, effectiveRole, blindStatusRemovedAt }) =>
      originalRole !== 'blind_holdout' || effectiveRole !== 'blind_holdout' || blindStatusRemovedAt !== null,
  ],
];

interface Evidence {
  report: HoldoutReport;
  fitIds: ReadonlySet<string>;
  holdoutIds: ReadonlySet<string>;
}

/**
 * Only these two statuses mean that the blind shots were judged, so IDs and errors are demanded
 * for them alone.
 */
const isCompleted = ({ status }: HoldoutReport) => status === 'passed' || status === 'failed';

/** What trains the fit and what judges it have nothing in common, and the report names exactly what judged it. */
const SEPARATION: readonly Rule<Evidence, null>[] = [
  [
    'Fitting and hold-out observation sets must be disjoint.',
    ({ fitIds, holdoutIds }) => [...holdoutIds].some((id) => fitIds.has(id)),
  ],
  [
    'A fitting observation cannot be reported as a hold-out.',
    ({ report, fitIds }) => report.observationIds.some((id) => fitIds.has(id)),
  ],
  [
    'A completed hold-out report needs observation IDs.',
    ({ report }) => isCompleted(report) && report.observationIds.length === 0,
  ],
  [
    'A completed hold-out report needs before/after errors.',
    ({ report }) => isCompleted(report) && (report.errorBeforeMoa === null || report.errorAfterMoa === null),
  ],
  [
    'Hold-out report IDs must exactly match the intact hold-out evidence links.',
    ({ report, holdoutIds }) => isCompleted(report) && !isSameSet(new Set(report.observationIds), holdoutIds),
  ],
  [
    'Blind results must not be embedded in a proposal before candidate freeze; store the later evaluation as an audit event.',
    ({ report, holdoutIds }) => report.required && report.status === 'not_run' && holdoutIds.size > 0,
  ],
];

function checkEvidence({ evidence, holdoutReport: report }: ProposalInput): void {
  // Checks the links of one kind and returns their observation IDs; the same observation linked
  // twice counts once.
  const idsOf = (inclusion: Link['inclusion'], rules: readonly Rule<Link, null>[]) => {
    const links = evidence.filter((link) => link.inclusion === inclusion);
    for (const link of links) check(link.observationId, link, rules, null);
    return new Set(links.map(({ observationId }) => observationId));
  };
  const fitIds = idsOf('fit', FIT_LINK);
  if (fitIds.size === 0) throw new Error('A calibration proposal needs eligible fitting evidence.');
  // The order of the rules decides which sentence is told: an observation that is both fit and
  // hold-out, with a report that is required but not run, breaks the first and the last, and the
  // first is expected.
  check('', { report, fitIds, holdoutIds: idsOf('holdout', HOLDOUT_LINK) }, SEPARATION, null);
  if (!isCompleted(report)) return;
  // The rules above only exclude null; this also demands finite numbers.
  requireFinite(report.errorBeforeMoa, 'Hold-out error before');
  requireFinite(report.errorAfterMoa, 'Hold-out error after');
}

/**
 * Equal size and one direction are enough, since neither set can hold an ID twice.
 */
function isSameSet(a: ReadonlySet<string>, b: ReadonlySet<string>): boolean {
  return a.size === b.size && [...a].every((id) => b.has(id));
}

/** The figures that not every fitter gives. */
const OPTIONAL_FIGURES = [
  ['distinctDistanceCount', 'Distinct distance count'],
  ['weightedRmsBeforeMoa', 'Weighted RMS before'],
  ['weightedRmsAfterMoa', 'Weighted RMS after'],
  ['information', 'Fitter information'],
  ['minAbsSensitivityMoaPerBc', 'Minimum G7 sensitivity'],
  ['maxAbsSensitivityMoaPerBc', 'Maximum G7 sensitivity'],
  ['searchLowerBcG7', 'Lower G7 search bound'],
  ['searchUpperBcG7', 'Upper G7 search bound'],
  ['confidenceLevel', 'Fitter confidence level'],
] as const satisfies readonly [keyof FitterDiagnostics, string][];

function readDiagnostics(given: ProposalInput['fitterDiagnostics']): FitterDiagnostics {
  const jacobianRank = requireFinite(given.jacobianRank, 'Jacobian rank');
  const parameterCount = requireFinite(given.parameterCount, 'Fitted parameter count');
  const conditionNumber = requireFinite(given.conditionNumber, 'Jacobian condition number');
  // The rank must reach the number of fitted values: rank 0 for one parameter means that the
  // results say nothing about it.
  const isDetermined = given.identifiable && parameterCount >= 1 && jacobianRank >= parameterCount;
  if (!isDetermined || conditionNumber <= 0) {
    throw new Error('Underdetermined or ill-conditioned evidence cannot create a calibration proposal.');
  }
  const diagnostics: FitterDiagnostics = {
    identifiable: true,
    jacobianRank,
    parameterCount,
    conditionNumber,
    warnings: given.warnings.map((warning) => warning.trim()).filter(Boolean),
  };
  // A figure that wasn't given stays absent instead of being stored as undefined; one that was
  // given must be finite.
  for (const [name, label] of OPTIONAL_FIGURES) {
    if (given[name] !== undefined) diagnostics[name] = requireFinite(given[name], label);
  }
  return diagnostics;
}
