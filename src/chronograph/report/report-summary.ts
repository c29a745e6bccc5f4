import { element, escapeHtml } from '../../paper/markup';
import { allRounds } from '../left-out';
import { capturedText } from './report-facts';
import { formatReportNumber } from './report-format';
import type { LabradarReportModel } from './report-model';

type Fact = [label: string, value: string | number | null | undefined, look?: 'code'];

const bold = (text: string): string => `<b>${escapeHtml(text)}</b>`;
const paragraph = (label: string, text: string): string =>
  element('p', {}, label && `${bold(label)} `, escapeHtml(text));

function card(title: string, facts: readonly Fact[]): string {
  const entries = facts.map(
    ([label, value, look]) =>
      element('dt', {}, escapeHtml(label)) + element('dd', { class: look }, escapeHtml(value ?? '-')),
  );
  return element('section', { class: 'card' }, element('h2', {}, title), element('dl', {}, ...entries));
}

const fps = (value: number | null): string => `${formatReportNumber(value, 1)} fps`;
const UNAVAILABLE = 'Unavailable - re-import originals';

/** The first page: what was measured, from what, and what may come of it. */
export function summary(model: LabradarReportModel): string {
  const { importData, completeImport } = model;
  const { minimumV0Fps, maximumV0Fps } = importData.statistics ?? {};
  // The extremes of a file with an outlier lie further apart than the spread of what was accepted.
  const all = allRounds(model);
  const ofAccepted = (value: number | null, ofEvery?: number | null) =>
    `${fps(value)}, accepted rounds${ofEvery === undefined ? '' : `; ${fps(ofEvery)}, all rounds`}`;
  const ofAll = (value: number | null = null) => `${fps(value)}, all rounds`;
  const manifest = completeImport?.parserManifest;
  const tracePoints =
    completeImport?.rawTraceRows.length ??
    importData.shots.reduce((count, { trace }) => count + trace.length, 0);
  return element(
    'div',
    { class: 'cards' },
    card('Session', [
      ['Source', model.sourceFileName],
      ['Captured', capturedText(model)],
      ['Rifle', model.rifleName],
      ['Load', model.loadName],
      ['Cartridge', model.cartridgeName],
      ['Report model', `v${model.schemaVersion} / ${model.reportModelSha256}`],
    ]),
    card('Physical rounds', [
      ['Report rows / rounds', importData.reportShotCount],
      ['Report files', importData.reportFileCount],
      ['Tracks joined', `${importData.joinedTrackCount} / ${importData.trackFileCount}`],
      ['Accepted V0', model.acceptedVelocitiesFps.length],
      ['Rejected V0', model.rejectedVelocitiesFps.length],
      ['Raw trace points', tracePoints],
      ['Active Range Day links', model.evidenceLinks.length],
    ]),
    card('V0 statistics', [
      ['Mean', ofAccepted(model.meanFps, all?.mean)],
      ['Sample SD', ofAccepted(model.standardDeviationFps, all?.sampleStandardDeviation)],
      ['Extreme spread', ofAccepted(model.extremeSpreadFps, all?.extremeSpread)],
      ['Minimum', ofAll(minimumV0Fps)],
      ['Maximum', ofAll(maximumV0Fps)],
    ]),
    card('Source integrity', [
      ['Parser', manifest ? `${manifest.parserId} ${manifest.semanticVersion}` : 'Legacy / unavailable'],
      ['Source set SHA-256', manifest?.sourceSetSha256 || UNAVAILABLE, 'code'],
      ['Parsed model SHA-256', manifest?.parsedModelSha256 || UNAVAILABLE, 'code'],
    ]),
  ).concat(eligibilityBox(model), fitBox(model));
}

function eligibilityBox(model: LabradarReportModel): string {
  const { evidenceScope: scope, calibrationEligibility } = model;
  const { sourceManifestVerified, meanV0, apparentG7 } = calibrationEligibility;
  const scopeText = scope
    ? `${scope.rifleId} / ${scope.loadId} / ${scope.profileVersionId} / profile fingerprint ${scope.profileFingerprint} / scope fingerprint ${scope.recordFingerprint}`
    : model.evidenceScopeIntegrityError ||
      'Legacy unscoped session; historical-shot linking is locked and no current profile is inferred.';
  return element(
    'section',
    { class: `eligibility ${sourceManifestVerified ? 'ok' : 'warn'}` },
    '<h2>Calibration boundary</h2>',
    paragraph('Saved evidence scope:', scopeText),
    paragraph('Mean V0:', meanV0.reason),
    paragraph('Apparent G7:', apparentG7.reason),
    paragraph(
      '',
      'Import and export are record-only. APPLY and REVERT are separate, explicit, versioned actions.',
    ),
  );
}

function fitBox({ fitEvidence }: LabradarReportModel): string {
  const heading = '<h2>Fit and residual evidence</h2>';
  const fit = fitEvidence?.result;
  if (!fit) {
    const none = paragraph('', 'No apparent-G7 fit evidence is attached.');
    return element('section', { class: 'fit-summary' }, heading, none);
  }
  const items = (...facts: [label: string, value: string][]) =>
    element('p', {}, facts.map(([label, value]) => `${bold(label)} ${escapeHtml(value)}`).join(' &nbsp; '));
  const { reference } = fit;
  return element(
    'section',
    { class: 'fit-summary' },
    heading,
    items(
      ['Status:', fit.status.toUpperCase()],
      ['Fitted G7:', formatReportNumber(fit.fittedBcG7, 4)],
      ['Residual RMS:', `${formatReportNumber(fit.residualRmsFps, 2)} fps`],
      ['Confidence:', fit.confidence.level.toUpperCase()],
    ),
    items(
      ['Accepted:', `${fit.acceptedShotCount} rounds / ${fit.acceptedPointCount} gates`],
      ['Range span:', `${formatReportNumber(fit.rangeSpanM, 1)} m`],
      ['Per-round BC SD:', formatReportNumber(fit.perShotBcStandardDeviation, 5)],
    ),
    items([
      'Reference:',
      `${reference?.referenceDataId || 'Unavailable'} / SHA-256 ${reference?.sha256 || 'Unavailable'}`,
    ]),
  );
}
