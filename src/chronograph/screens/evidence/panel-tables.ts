import type { EvidenceColumn } from '../../../ui/EvidenceTable';
import type {
  LabradarDistanceStatistic,
  LabradarRawTraceRow,
  LabradarShot,
  LabradarSourceFile,
} from '../../labradar/labradar-types';
import { velocityEntry } from '../../report/report-facts';
import type { LabradarReportModel } from '../../report/report-model';
import { SOURCE_CODES } from '../../report/report-tables';
import { decimals, NONE, shortHash } from './panel-texts';

function velocityCell(shot: LabradarShot, distanceM: number): string {
  const entry = velocityEntry(shot, distanceM);
  const { velocityFps, provenance = 'unavailable', lowerTraceDistanceM, upperTraceDistanceM } = entry ?? {};
  const velocity = `${decimals(velocityFps, 1)} ${SOURCE_CODES[provenance] ?? 'U'}`;
  if (provenance !== 'trace_interpolated') return velocity;
  return `${velocity}\n${decimals(lowerTraceDistanceM, 1)}–${decimals(upperTraceDistanceM, 1)}m`;
}

export const roundColumns = ({
  completeImport,
  sourceFileName,
}: LabradarReportModel): EvidenceColumn<LabradarShot>[] => [
  {
    header: 'PHYSICAL ROUND',
    width: 86,
    look: 'code',
    cell: ({ physicalRoundId, seriesId, shotId }, row) =>
      physicalRoundId || `${seriesId || '?'}:${shotId}:${row + 1}`,
  },
  { header: 'SERIES', width: 50, cell: ({ seriesId }) => seriesId || NONE },
  { header: 'SHOT', width: 46, cell: ({ shotId }) => shotId },
  ...(completeImport?.distanceColumnsM ?? [0]).map((distanceM) => ({
    header: `V${distanceM} FPS`,
    width: 84,
    look: 'number' as const,
    cell: (shot: LabradarShot) => velocityCell(shot, distanceM),
  })),
  { header: 'REPORT SOURCE', width: 200, cell: ({ reportFileName }) => reportFileName || sourceFileName },
  { header: 'TRACK SOURCE', width: 200, cell: ({ trackFileName }) => trackFileName || 'unmatched' },
];

export const STATISTIC_COLUMNS: EvidenceColumn<LabradarDistanceStatistic>[] = [
  { header: 'DISTANCE M', look: 'number', cell: ({ distanceM }) => decimals(distanceM, 0) },
  { header: 'COUNT', width: 70, look: 'number', cell: ({ count }) => String(count) },
  { header: 'MEAN FPS', look: 'number', cell: ({ meanFps }) => decimals(meanFps, 1) },
  { header: 'SD FPS', look: 'number', cell: ({ standardDeviationFps }) => decimals(standardDeviationFps, 2) },
  { header: 'ES FPS', look: 'number', cell: ({ extremeSpreadFps }) => decimals(extremeSpreadFps, 1) },
  { header: 'MIN FPS', look: 'number', cell: ({ minimumFps }) => decimals(minimumFps, 1) },
  { header: 'MAX FPS', look: 'number', cell: ({ maximumFps }) => decimals(maximumFps, 1) },
];

export const TRACE_COLUMNS: EvidenceColumn<LabradarRawTraceRow>[] = [
  { header: 'PHYSICAL ROUND', width: 86, look: 'code', cell: ({ physicalRoundId }) => physicalRoundId },
  { header: 'POINT', width: 65, look: 'number', cell: ({ tracePointIndex }) => String(tracePointIndex) },
  { header: 'DISTANCE M', look: 'number', cell: ({ distanceM }) => decimals(distanceM, 3) },
  { header: 'TIME S', width: 80, look: 'number', cell: ({ timeSeconds }) => decimals(timeSeconds, 5) },
  { header: 'VELOCITY FPS', look: 'number', cell: ({ velocityFps }) => decimals(velocityFps, 2) },
  {
    header: 'SNR',
    width: 70,
    look: 'number',
    cell: ({ signalToNoiseRatio }) => decimals(signalToNoiseRatio, 2),
  },
  { header: 'TRACK FILE', width: 200, cell: ({ trackFileName }) => trackFileName || NONE },
  {
    header: 'TRACK SHA-256',
    width: 190,
    look: 'code',
    cell: ({ trackSourceSha256 }) => shortHash(trackSourceSha256),
  },
];

export const SOURCE_COLUMNS: EvidenceColumn<LabradarSourceFile>[] = [
  { header: 'INDEX', width: 65, look: 'number', cell: ({ sourceIndex }) => String(sourceIndex) },
  { header: 'FILE', width: 200, cell: ({ fileName }) => fileName },
  { header: 'ROLE', width: 70, cell: ({ role }) => role },
  { header: 'BYTES', width: 70, look: 'number', cell: ({ byteLength }) => String(byteLength) },
  { header: 'ROWS', width: 60, look: 'number', cell: ({ parsedRowCount }) => String(parsedRowCount) },
  { header: 'SHA-256', width: 500, look: 'code', cell: ({ sha256 }) => sha256 },
];
