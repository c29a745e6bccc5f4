import type { WorkbookSheet } from '../../paper/workbook/sheet';
import type { LabradarShot, LabradarSourceFile } from '../labradar/labradar-types';
import { STORED_UNITS, withChosenVelocities } from './chosen-velocities';
import { distanceColumns, rawTraceRows, roundLabel, velocityEntry } from './report-facts';
import type { LabradarReportModel } from './report-model';
import { residualChartXml, velocityChartXml } from './workbook-charts';
import { fitEvidenceSheet, RESIDUAL_COLUMNS, summarySheet } from './workbook-facts';
import { type Column, table } from './workbook-table';

/** Everything that the report holds, in ten sheets; nothing is left out and no number is made up. */
export function workbookSheets(
  model: LabradarReportModel,
  exportedAt = model.generatedAt,
  units = STORED_UNITS,
): WorkbookSheet[] {
  return [
    summarySheet(model, exportedAt),
    physicalRounds(model),
    distanceStatistics(model),
    rawTrace(model),
    velocityGraph(model),
    fitEvidenceSheet(model),
    residualGraph(model),
    sourceManifest(model),
    rangeDayLinks(model),
    calibrationAudit(model),
  ].map((sheet) => withChosenVelocities(sheet, units));
}

function physicalRounds(model: LabradarReportModel): WorkbookSheet {
  const atDistance = (distanceM: number): Column<LabradarShot>[] => [
    [`V${distanceM} (fps)`, 13, (shot) => velocityEntry(shot, distanceM)?.velocityFps],
    [`V${distanceM} source`, 25, (shot) => velocitySource(shot, distanceM)],
  ];
  return table('Physical rounds', model.importData.shots, [
    ['Physical round', 22, roundLabel],
    ['Series', 10, ({ seriesId }) => seriesId],
    ['Shot', 10, ({ shotId }) => shotId],
    ['Date', 13, ({ date }) => date],
    ['Time', 12, ({ time }) => time],
    ['V0 review status', 17, ({ v0Fps }) => reviewStatus(model, v0Fps)],
    ...distanceColumns(model).flatMap(atDistance),
    ['Report file', 33, ({ reportFileName }) => reportFileName],
    ['Report SHA-256', 68, ({ reportSourceSha256 }) => reportSourceSha256 || 'Unavailable'],
    ['Track file', 38, ({ trackFileName }) => trackFileName || 'No track'],
    ['Track SHA-256', 68, ({ trackSourceSha256 }) => trackSourceSha256 || 'Unavailable'],
  ]);
}

function reviewStatus(
  { acceptedVelocitiesFps, rejectedVelocitiesFps }: LabradarReportModel,
  v0Fps: number | null,
): string {
  if (v0Fps === null) return 'missing';
  if (rejectedVelocitiesFps.includes(v0Fps)) return 'rejected outlier';
  return acceptedVelocitiesFps.includes(v0Fps) ? 'accepted' : 'not classified';
}

function velocitySource(shot: LabradarShot, distanceM: number): string {
  const entry = velocityEntry(shot, distanceM);
  if (entry?.provenance !== 'trace_interpolated') return entry?.provenance ?? 'unavailable';
  return `trace_interpolated ${entry.lowerTraceDistanceM}-${entry.upperTraceDistanceM} m`;
}

const distanceStatistics = ({ completeImport }: LabradarReportModel): WorkbookSheet =>
  table('Distance statistics', completeImport?.distanceStatistics ?? [], [
    ['Distance (m)', 16, ({ distanceM }) => distanceM],
    ['N', 10, ({ count }) => count],
    ['Mean (fps)', 16, ({ meanFps }) => meanFps],
    ['Sample SD (fps)', 18, ({ standardDeviationFps }) => standardDeviationFps],
    ['ES (fps)', 16, ({ extremeSpreadFps }) => extremeSpreadFps],
    ['Min (fps)', 16, ({ minimumFps }) => minimumFps],
    ['Max (fps)', 16, ({ maximumFps }) => maximumFps],
  ]);

const rawTrace = (model: LabradarReportModel): WorkbookSheet =>
  table('Raw trace', rawTraceRows(model, 'Unavailable'), [
    ['Physical round', 22, ({ physicalRoundId }) => physicalRoundId],
    ['Point', 10, ({ tracePointIndex }) => tracePointIndex],
    ['Time (s)', 16, ({ timeSeconds }) => timeSeconds],
    ['Distance (m)', 18, ({ distanceM }) => distanceM],
    ['Velocity (fps)', 18, ({ velocityFps }) => velocityFps],
    ['SNR', 12, ({ signalToNoiseRatio }) => signalToNoiseRatio],
    ['Track file', 38, ({ trackFileName }) => trackFileName],
    ['Track SHA-256', 68, ({ trackSourceSha256 }) => trackSourceSha256],
  ]);

function velocityGraph(model: LabradarReportModel): WorkbookSheet {
  const { importData, completeImport } = model;
  const statisticAt = (distanceM: number) =>
    completeImport?.distanceStatistics.find((statistic) => statistic.distanceM === distanceM);
  return table<number>(
    'Velocity graph',
    distanceColumns(model),
    [
      ['Distance (m)', 16, (distanceM) => distanceM],
      ['Mean (fps)', 16, (distanceM) => statisticAt(distanceM)?.meanFps],
      ['N', 8, (distanceM) => statisticAt(distanceM)?.count],
      ...importData.shots.map(
        (shot): Column<number> => [
          roundLabel(shot),
          18,
          (distanceM) => velocityEntry(shot, distanceM)?.velocityFps,
        ],
      ),
    ],
    // Two free columns beside the rounds.
    { anchorColumn: importData.shots.length + 5, anchorRow: 1, xml: velocityChartXml(model) },
  );
}

const residualGraph = (model: LabradarReportModel): WorkbookSheet =>
  table('Residual graph', model.fitEvidence?.result.residuals ?? [], RESIDUAL_COLUMNS, {
    anchorColumn: 7,
    anchorRow: 1,
    xml: residualChartXml(model),
  });

function sourceManifest({ completeImport, sourceFileName }: LabradarReportModel): WorkbookSheet {
  const columns: Column<LabradarSourceFile>[] = [
    ['Index', 8, ({ sourceIndex }) => sourceIndex + 1],
    ['Role', 15, ({ role }) => role],
    ['File name', 45, ({ fileName }) => fileName],
    ['UTF-8 bytes', 14, ({ byteLength }) => byteLength],
    ['Series', 12, ({ seriesId }) => seriesId],
    ['Shot', 12, ({ shotId }) => shotId],
    ['Parsed rows', 15, ({ parsedRowCount }) => parsedRowCount],
    ['SHA-256', 68, ({ sha256 }) => sha256],
  ];
  const sheet = table('Source manifest', completeImport?.parserManifest.sourceFiles ?? [], columns);
  if (completeImport) return sheet;
  const legacy = ['', 'legacy', sourceFileName, '', '', '', '', 'Unavailable - re-import originals'];
  return { ...sheet, rows: [...sheet.rows, legacy] };
}

const rangeDayLinks = ({ evidenceLinkEvents, evidenceScope }: LabradarReportModel): WorkbookSheet =>
  table('Range Day links', evidenceLinkEvents, [
    ['Sequence', 8, ({ sequence }) => sequence],
    ['Event', 18, ({ type }) => type],
    ['Link ID', 24, ({ linkId }) => linkId],
    ['Shot event ID', 24, ({ shotEventId }) => shotEventId],
    ['Observation ID', 24, ({ dopeObservationId }) => dopeObservationId],
    ['Target photo IDs', 38, ({ targetPhotoRecordIds }) => targetPhotoRecordIds.join(', ')],
    ['Profile version ID', 24, ({ profileVersionId }) => profileVersionId],
    [
      'Profile fingerprint',
      32,
      ({ profileFingerprint }) => profileFingerprint || evidenceScope?.profileFingerprint || 'Legacy',
    ],
    ['At', 22, ({ at }) => ({ time: at })],
    ['Reason', 38, ({ reason }) => reason],
    ['Event fingerprint', 28, ({ recordFingerprint }) => recordFingerprint || 'Legacy'],
  ]);

const calibrationAudit = ({ calibrationEvents }: LabradarReportModel): WorkbookSheet =>
  table('Calibration audit', calibrationEvents, [
    ['Sequence', 8, ({ sequence }) => sequence],
    ['Event', 12, ({ type }) => type],
    ['Metric', 16, ({ to }) => to.metric],
    ['From profile', 28, ({ from }) => from.versionId],
    ['From value', 16, ({ from }) => from.value],
    ['To profile', 28, ({ to }) => to.versionId],
    ['To value', 18, ({ to }) => to.value],
    ['At', 18, ({ at }) => ({ time: at })],
    ['Reason', 40, ({ reason }) => reason],
    ['Reverts event', 22, ({ revertsEventId }) => revertsEventId],
    ['Parsed model SHA-256', 68, ({ sourceEvidence }) => sourceEvidence.parsedModelSha256],
    ['Event fingerprint', 28, ({ recordFingerprint }) => recordFingerprint || 'Legacy'],
  ]);
