/*
 * Describes the columns of the evidence tables: header, width, look and the text of each cell.
 * Measured values are written in the report's own unit first, with the user's chosen unit on a
 * line beneath. The column lists for rounds, statistics and trace points are therefore functions
 * of the settings, and the one for rounds also depends on the model. The source files need neither
 * and have a constant list.
 */
import type { DocumentSettings } from '../../../document/local-data';
import { distanceBeside, measuredVelocityBeside } from '../../../shared/units';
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

/**
 * Blank parts vanish instead of leaving an empty line: "V10 FPS" with an empty second part stays a
 * single line, so callers can pass a conversion without checking whether there is one.
 */
const inLines = (...lines: string[]): string =>
  lines
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n');

/**
 * Builds a cell of up to three lines: the velocity with its source code, the same in the chosen
 * unit, and for an interpolated value the trace distances it lies between. 2712.3 fps interpolated
 * between points at 9.5 m and 10.5 m ends with the line "9.5–10.5m".
 */
function velocityCell(shot: LabradarShot, distanceM: number, settings: DocumentSettings): string {
  // A round may have no entry for this distance. The empty object and the default provenance then
  // lead to the same cell as a value marked unavailable, and an unknown provenance is coded "U"
  // too.
  const entry = velocityEntry(shot, distanceM);
  const { velocityFps, provenance = 'unavailable', lowerTraceDistanceM, upperTraceDistanceM } = entry ?? {};
  const velocity = inLines(
    `${decimals(velocityFps, 1)} ${SOURCE_CODES[provenance] ?? 'U'}`,
    measuredVelocityBeside(velocityFps ?? [], settings),
  );
  // Only an interpolated value has a bracket to show; for any other provenance the bounds would
  // say nothing about the figure.
  if (provenance !== 'trace_interpolated') return velocity;
  return `${velocity}\n${decimals(lowerTraceDistanceM, 1)}–${decimals(upperTraceDistanceM, 1)}m`;
}

/** A column of measured values, each above what it is in the chosen unit. */
const measured =
  (beside: typeof distanceBeside | typeof measuredVelocityBeside) =>
  <Row>(
    header: string,
    digits: number,
    value: (row: Row) => number | null,
    settings: DocumentSettings,
  ): EvidenceColumn<Row> => ({
    header,
    look: 'number',
    // A null value goes to the converter as an empty list, and a blank answer is dropped by
    // inLines.
    cell: (row) => inLines(decimals(value(row), digits), beside(value(row) ?? [], settings)),
  });
/**
 * The converter is bound once for each kind of value, while the row type stays open and is
 * inferred from the getter in each table.
 */
const distance = measured(distanceBeside);
const velocity = measured(measuredVelocityBeside);

/**
 * The velocity columns follow the distances of the import: 0, 10 and 20 give V0, V10 and V20
 * between SHOT and REPORT SOURCE. An older import without a complete record gets V0 alone.
 * Distance 0 takes no converted distance in its header, as zero is falsy there.
 */
export const roundColumns = (
  { completeImport, sourceFileName }: LabradarReportModel,
  settings: DocumentSettings,
): EvidenceColumn<LabradarShot>[] => [
  {
    header: 'PHYSICAL ROUND',
    width: 78,
    look: 'code',
    // The second argument is the row's index. A round without an id gets a made-up one, so shot 7
    // without a series in the third row reads "?:7:3"; the row number keeps repeated shot ids
    // apart. An empty id counts as missing, since || is used and not ??.
    cell: ({ physicalRoundId, seriesId, shotId }, row) =>
      physicalRoundId || `${seriesId || '?'}:${shotId}:${row + 1}`,
  },
  { header: 'SERIES', width: 50, cell: ({ seriesId }) => seriesId || NONE },
  { header: 'SHOT', width: 46, cell: ({ shotId }) => shotId },
  ...(completeImport?.distanceColumnsM ?? [0]).map((distanceM) => ({
    header: inLines(`V${distanceM} FPS`, distanceM ? distanceBeside(distanceM, settings) : ''),
    width: 84,
    look: 'number' as const,
    cell: (shot: LabradarShot) => velocityCell(shot, distanceM, settings),
  })),
  { header: 'REPORT SOURCE', width: 200, cell: ({ reportFileName }) => reportFileName || sourceFileName },
  { header: 'TRACK SOURCE', width: 200, cell: ({ trackFileName }) => trackFileName || 'unmatched' },
];

/**
 * COUNT stays outside the measured helpers because it has no unit to convert. The deviation keeps
 * two decimals where the other velocities have one.
 */
export const statisticColumns = (settings: DocumentSettings): EvidenceColumn<LabradarDistanceStatistic>[] => [
  distance('DISTANCE M', 0, ({ distanceM }) => distanceM, settings),
  { header: 'COUNT', width: 70, look: 'number', cell: ({ count }) => String(count) },
  velocity('MEAN FPS', 1, ({ meanFps }) => meanFps, settings),
  velocity('SD FPS', 2, ({ standardDeviationFps }) => standardDeviationFps, settings),
  velocity('ES FPS', 1, ({ extremeSpreadFps }) => extremeSpreadFps, settings),
  velocity('MIN FPS', 1, ({ minimumFps }) => minimumFps, settings),
  velocity('MAX FPS', 1, ({ maximumFps }) => maximumFps, settings),
];

/**
 * Trace points keep more decimals than the other tables: three for the distance, five for the time
 * and two for the velocity. Time and SNR have no second unit and are plain columns.
 */
export const traceColumns = (settings: DocumentSettings): EvidenceColumn<LabradarRawTraceRow>[] => [
  { header: 'PHYSICAL ROUND', width: 86, look: 'code', cell: ({ physicalRoundId }) => physicalRoundId },
  { header: 'POINT', width: 65, look: 'number', cell: ({ tracePointIndex }) => String(tracePointIndex) },
  distance('DISTANCE M', 3, ({ distanceM }) => distanceM, settings),
  { header: 'TIME S', width: 80, look: 'number', cell: ({ timeSeconds }) => decimals(timeSeconds, 5) },
  velocity('VELOCITY FPS', 2, ({ velocityFps }) => velocityFps, settings),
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
    // Shortened here because the digest repeats on each row of a track; the manifest table gives
    // the digests of the source files in full.
    cell: ({ trackSourceSha256 }) => shortHash(trackSourceSha256),
  },
];

/**
 * The digest column is wide because it prints the whole hash, 64 hexadecimal characters for
 * SHA-256.
 */
export const SOURCE_COLUMNS: EvidenceColumn<LabradarSourceFile>[] = [
  { header: 'INDEX', width: 65, look: 'number', cell: ({ sourceIndex }) => String(sourceIndex) },
  { header: 'FILE', width: 200, cell: ({ fileName }) => fileName },
  { header: 'ROLE', width: 70, cell: ({ role }) => role },
  { header: 'BYTES', width: 70, look: 'number', cell: ({ byteLength }) => String(byteLength) },
  { header: 'ROWS', width: 60, look: 'number', cell: ({ parsedRowCount }) => String(parsedRowCount) },
  { header: 'SHA-256', width: 500, look: 'code', cell: ({ sha256 }) => sha256 },
];
