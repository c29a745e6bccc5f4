/*
 * Writes the text of Report and Track files for tests, as semicolon tables with a `sep=;` line on
 * top. Both builders go through `lines` for the layout and `shotId` for the numbering, so round 3
 * is 0003 in the Report and in its Track alike.
 */
import type { InputFile } from '../export-table';

/**
 * A null becomes an empty cell, so the cells after it keep their columns.
 */
const lines = (...rows: (string | number | null)[][]): string =>
  ['sep=;', ...rows.map((row) => row.map((cell) => cell ?? '').join(';'))].join('\r\n');

interface ReportOptions {
  seriesId?: string;
  fileName?: string;
  /** What follows the shot id: V0, and what else the header names. */
  columns?: string;
  units?: [string, string][];
}

/** A Report with one row for each list of cells; rounds are numbered from 0001. */
export function reportFile(
  rows: (string | number | null)[][],
  { seriesId = '0001', fileName = 'Report.csv', columns = 'V0', units = [] }: ReportOptions = {},
): InputFile {
  // Names are parted at single spaces, so none may contain one; each row must bring one cell for
  // each name, or its date and time slip into other columns.
  const header = ['Shot ID', ...columns.split(' '), 'Date', 'Time'];
  const text = lines(
    ['Series No', seriesId],
    ...units,
    header,
    ...rows.map((cells, i) => [shotId(i + 1), ...cells, '01-05-2026', '10:00:00']),
  );
  return { fileName, text };
}

type TrackPoint = [seconds: number, distanceM: number | null, velocityFps: number, snr?: number];

export function trackFile(shotNumber: number, points: TrackPoint[]): InputFile {
  const text = lines(
    ['Series No', '0001'],
    ['Shot ID', shotId(shotNumber)],
    ['Time (s)', 'Distance (m)', 'Velocity (fps)', 'SNR'],
    ...points.map(([seconds, distanceM, velocityFps, snr = 30]) => [seconds, distanceM, velocityFps, snr]),
  );
  return { fileName: `Track ${shotNumber}.csv`, text };
}

const shotId = (number: number): string => String(number).padStart(4, '0');
