import type { ApparentG7Residual, ApparentG7RoundFit } from '../../ballistics/solver/apparent-g7-types';
import type { PrintedCell, PrintedColumn } from '../../paper/printed-table';
import { paperTime } from '../../shared/times';
import type { AllUnits } from '../../shared/units';
import type {
  LabradarDistanceStatistic,
  LabradarRawTraceRow,
  LabradarShot,
  LabradarSourceFile,
} from '../labradar/labradar-types';
import type {
  ChronographCalibrationEvent,
  ChronographCalibrationSide,
  ChronographEvidenceLinkEvent,
} from '../session/evidence-session';
import { velocityNote } from './chosen-velocities';
import { roundLabel, velocityEntry } from './report-facts';
import { formatReportNumber } from './report-format';
import type { LabradarReportModel } from './report-model';

// The columns of every printed table: what stands in them, and how wide they are next to one another.

const code = (text: string): PrintedCell => ({ text, isCode: true });

/** Where a velocity comes from; legends tell what the letters stand for. */
export const SOURCE_CODES = {
  report_v0: 'R',
  report_distance: 'D',
  trace_exact: 'T',
  trace_interpolated: 'I',
  unavailable: 'U',
};

/** For the legend, where there is any. */
export const deviceVelocities = ({ importData: { shots } }: LabradarReportModel): string =>
  shots.some(({ distanceVelocities = [] }) =>
    distanceVelocities.some(({ provenance }) => provenance === 'report_distance'),
  )
    ? 'D = the device’s own velocity, from its Report, where no Track reaches.'
    : '';

function velocityCell(shot: LabradarShot, distanceM: number, units: AllUnits): PrintedCell {
  const entry = velocityEntry(shot, distanceM);
  const { provenance = 'unavailable', lowerTraceDistanceM, upperTraceDistanceM } = entry ?? {};
  const between = [lowerTraceDistanceM, upperTraceDistanceM].map((edge) => formatReportNumber(edge, 1));
  return {
    text: formatReportNumber(entry?.velocityFps, 1),
    mark: SOURCE_CODES[provenance] ?? 'U',
    note: [
      velocityNote(entry?.velocityFps, units),
      provenance === 'trace_interpolated' && `${between.join('-')}m`,
    ]
      .filter(Boolean)
      .join('\n'),
  };
}

export const roundColumns = (
  distancesM: readonly number[],
  units: AllUnits,
): PrintedColumn<LabradarShot>[] => [
  { header: 'Physical round', share: 14, cell: roundLabel },
  { header: 'Date', share: 10, cell: ({ date }) => date || '-' },
  { header: 'Time', share: 9, cell: ({ time }) => time || '-' },
  ...distancesM.map((distanceM) => ({
    header: `V${distanceM}`,
    headerNote: 'fps / src',
    share: 11,
    cell: (shot: LabradarShot) => velocityCell(shot, distanceM, units),
  })),
  { header: 'Track source', share: 24, cell: ({ trackFileName }) => trackFileName || 'No track' },
];

export function statisticColumns(units: AllUnits): PrintedColumn<LabradarDistanceStatistic>[] {
  const velocity = (
    header: string,
    fpsOf: (statistic: LabradarDistanceStatistic) => number | null,
  ): PrintedColumn<LabradarDistanceStatistic> => ({
    header,
    share: 1,
    cell: (statistic) => ({
      text: formatReportNumber(fpsOf(statistic), 1),
      note: velocityNote(fpsOf(statistic), units),
    }),
  });
  return [
    { header: 'Distance (m)', share: 1, cell: ({ distanceM }) => formatReportNumber(distanceM, 0) },
    { header: 'N', share: 1, cell: ({ count }) => count },
    velocity('Mean (fps)', ({ meanFps }) => meanFps),
    velocity('Sample SD', ({ standardDeviationFps }) => standardDeviationFps),
    velocity('ES', ({ extremeSpreadFps }) => extremeSpreadFps),
    velocity('Min', ({ minimumFps }) => minimumFps),
    velocity('Max', ({ maximumFps }) => maximumFps),
  ];
}

/** Points of one round, side by side: a series has hundreds of them. Their files stand in the source manifest. */
type TraceLine = readonly LabradarRawTraceRow[];

const POINTS_A_LINE = 4;

export function traceLines(rows: readonly LabradarRawTraceRow[]): TraceLine[] {
  const lines: LabradarRawTraceRow[][] = [];
  for (const row of rows) {
    const line = lines.at(-1);
    const goesOn = line?.[0]?.physicalRoundId === row.physicalRoundId && line.length < POINTS_A_LINE;
    if (goesOn) line.push(row);
    else lines.push([row]);
  }
  return lines;
}

const POINT_COLUMNS: [
  header: string,
  share: number,
  text: (point: LabradarRawTraceRow) => string | number,
][] = [
  ['Point', 5, ({ tracePointIndex }) => tracePointIndex],
  ['s', 8, ({ timeSeconds }) => formatReportNumber(timeSeconds, 6)],
  ['m', 7, ({ distanceM }) => formatReportNumber(distanceM, 3)],
  ['fps', 8, ({ velocityFps }) => formatReportNumber(velocityFps, 3)],
  ['SNR', 6, ({ signalToNoiseRatio }) => formatReportNumber(signalToNoiseRatio, 2)],
];

export const TRACE_COLUMNS: PrintedColumn<TraceLine>[] = [
  { header: 'Round', share: 20, cell: ([first]) => first!.physicalRoundId },
  ...Array.from({ length: POINTS_A_LINE }, (_, place) =>
    POINT_COLUMNS.map(
      ([header, share, text]): PrintedColumn<TraceLine> => ({
        header,
        share,
        cell: ({ [place]: point }) => (point ? text(point) : ''),
      }),
    ),
  ).flat(),
];

export const ROUND_FIT_COLUMNS: PrintedColumn<ApparentG7RoundFit>[] = [
  { header: 'Round', share: 3, cell: ({ shotId }) => shotId },
  { header: 'Fitted G7', share: 2, cell: ({ fittedBcG7 }) => formatReportNumber(fittedBcG7, 5) },
  {
    header: 'Residual RMS (fps)',
    share: 3,
    cell: ({ residualRmsFps }) => formatReportNumber(residualRmsFps, 3),
  },
  { header: 'Included gates', share: 2, cell: ({ includedPointCount }) => includedPointCount },
  {
    header: 'Blockers',
    share: 10,
    cell: ({ blockers }) => blockers.map(({ message }) => message).join(' | ') || '-',
  },
];

export const RESIDUAL_COLUMNS: PrintedColumn<ApparentG7Residual>[] = [
  { header: 'Round', share: 1, cell: ({ shotId }) => shotId },
  { header: 'Distance (m)', share: 1, cell: ({ distanceM }) => formatReportNumber(distanceM, 3) },
  {
    header: 'Measured (fps)',
    share: 1,
    cell: ({ measuredVelocityFps }) => formatReportNumber(measuredVelocityFps, 3),
  },
  {
    header: 'Predicted (fps)',
    share: 1,
    cell: ({ predictedVelocityFps }) => formatReportNumber(predictedVelocityFps, 3),
  },
  { header: 'Residual (fps)', share: 1, cell: ({ residualFps }) => formatReportNumber(residualFps, 3) },
  { header: 'Robust weight', share: 1, cell: ({ robustWeight }) => formatReportNumber(robustWeight, 5) },
];

export const SOURCE_COLUMNS: PrintedColumn<LabradarSourceFile>[] = [
  { header: '#', share: 8, cell: ({ sourceIndex }) => sourceIndex + 1 },
  { header: 'Role', share: 14, cell: ({ role }) => role },
  { header: 'File', share: 82, cell: ({ fileName }) => fileName },
  { header: 'Bytes', share: 16, cell: ({ byteLength }) => byteLength },
  { header: 'Series', share: 16, cell: ({ seriesId }) => seriesId || '-' },
  { header: 'Shot', share: 16, cell: ({ shotId }) => shotId || '-' },
  { header: 'Parsed rows', share: 20, cell: ({ parsedRowCount }) => parsedRowCount },
  { header: 'SHA-256', share: 95, cell: ({ sha256 }) => code(sha256) },
];

const lines = (...texts: string[]): string => texts.join('\n');

export const linkColumns = ({
  evidenceScope,
}: LabradarReportModel): PrintedColumn<ChronographEvidenceLinkEvent>[] => [
  { header: 'Seq', share: 5, cell: ({ sequence }) => sequence },
  { header: 'Event', share: 8, cell: ({ type }) => type },
  { header: 'Link', share: 14, cell: ({ linkId }) => linkId },
  {
    header: 'Range Day / row',
    share: 16,
    cell: ({ rangeDayId, rangeDayRowId }) => `${rangeDayId} / ${rangeDayRowId}`,
  },
  {
    header: 'Historical shot',
    share: 18,
    cell: ({ shotEventId, shotSnapshotFingerprint }) => ({
      text: shotEventId,
      note: shotSnapshotFingerprint,
    }),
  },
  {
    header: 'Target / distance',
    share: 13,
    cell: ({ targetId, distanceM }) => `${targetId} / ${formatReportNumber(distanceM, 1)} m`,
  },
  { header: 'DOPE observation', share: 13, cell: ({ dopeObservationId }) => dopeObservationId || '-' },
  {
    header: 'Target photos',
    share: 13,
    cell: ({ targetPhotoRecordIds }) => targetPhotoRecordIds.join(', ') || '-',
  },
  {
    header: 'Profile version / fingerprint',
    share: 18,
    cell: ({ profileVersionId, profileFingerprint }) => ({
      text: profileVersionId,
      note: profileFingerprint || evidenceScope?.profileFingerprint || 'legacy',
    }),
  },
  {
    header: 'At / reason / event fingerprint',
    share: 22,
    cell: ({ at, reason, recordFingerprint }) => ({
      text: lines(paperTime(at), reason),
      note: recordFingerprint || 'legacy',
    }),
  },
];

const sideText = ({ metric, versionId, value, unit }: ChronographCalibrationSide): string =>
  `${versionId} / ${formatReportNumber(value, metric === 'apparent_g7' ? 5 : 2)} ${unit}`;

export const CALIBRATION_COLUMNS: PrintedColumn<ChronographCalibrationEvent>[] = [
  { header: 'Seq', share: 5, cell: ({ sequence }) => sequence },
  { header: 'Event', share: 8, cell: ({ type }) => type },
  { header: 'Metric', share: 10, cell: ({ to }) => to.metric },
  { header: 'From profile/value', share: 20, cell: ({ from }) => sideText(from) },
  { header: 'To profile/value', share: 20, cell: ({ to }) => sideText(to) },
  { header: 'At / actor', share: 18, cell: ({ at, actorId }) => lines(paperTime(at), actorId) },
  { header: 'Reason', share: 25, cell: ({ reason }) => reason },
  {
    header: 'Reverts / fingerprint',
    share: 24,
    cell: ({ revertsEventId, recordFingerprint }) => ({
      text: revertsEventId || '-',
      note: recordFingerprint || 'legacy',
    }),
  },
];
