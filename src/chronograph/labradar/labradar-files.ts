import { readNumber, roundTo } from '../../shared/numbers';
import { columnReader, type ExportTable, factOf, hasColumns, readExportTable } from '../export-table';
import { metresPerUnit, namedVelocityUnit, toFps } from '../export-units';
import type { LabradarTracePoint } from './labradar-types';

export interface ReportRow {
  shotId: string;
  v0Fps: number | null;
  /** At the Report's `distancesM`, in their order. */
  downrangeFps: (number | null)[];
  date: string;
  time: string;
}

export interface ReportFile {
  role: 'report';
  seriesId: string;
  /** As many as the device says that it measured; null where it doesn't say. */
  toldShots: number | null;
  /** Beyond the muzzle, as its own columns name them. */
  distancesM: number[];
  rows: ReportRow[];
}

export interface TrackFile {
  role: 'track';
  seriesId: string;
  shotId: string;
  rows: LabradarTracePoint[];
}

const SHOT_ID = /^shot (?:id|no)\b/i;
const SERIES_ID = /^series (?:id|no)\b/;
const V0 = /^v0\b/i;

/** Null for anything else, the newer LabRadar LX included. */
export function readLabradarFile(text: string): ReportFile | TrackFile | null {
  const report = readExportTable(text, hasColumns(SHOT_ID, V0));
  if (report) return isLx(report) ? null : readReport(report);
  const track = readExportTable(text, hasColumns(/^time/i, /^dist/i, /^vel/i));
  return track && !isLx(track) ? readTrack(track) : null;
}

const isLx = ({ facts }: ExportTable): boolean =>
  [...facts].some(([name, value]) => /\blx\b/i.test(`${name} ${value}`));

function readReport(table: ExportTable): ReportFile {
  const { header, rows } = table;
  const shotIdOf = columnReader(header, SHOT_ID);
  const v0Of = columnReader(header, V0);
  const dateOf = columnReader(header, /^date/i);
  const timeOf = columnReader(header, /^time/i);
  const unit = velocityUnit(table, V0);
  const fpsOf = (cell = '') => {
    const velocity = readNumber(cell);
    return velocity !== null && velocity > 0 ? toFps(velocity, unit) : null;
  };
  const distances = reportedDistances(table);
  return {
    role: 'report',
    seriesId: factOf(table, SERIES_ID),
    toldShots: readNumber(factOf(table, /^total number of shots/)),
    distancesM: distances.map(({ distanceM }) => distanceM),
    rows: rows
      .filter((row) => /\d/.test(shotIdOf(row)))
      .map((row) => ({
        shotId: shotIdOf(row),
        v0Fps: fpsOf(v0Of(row)),
        downrangeFps: distances.map(({ column }) => fpsOf(row[column])),
        date: dateOf(row),
        time: timeOf(row),
      })),
  };
}

function readTrack(table: ExportTable): TrackFile {
  const { header, rows } = table;
  const timeOf = columnReader(header, /^time/i);
  const distanceOf = columnReader(header, /^dist/i);
  const velocityOf = columnReader(header, /^vel/i);
  const signalOf = columnReader(header, /^snr|^signal/i);
  const secondsPerUnit = /\bms\b/i.test(timeOf(header)) ? 0.001 : 1;
  const distanceUnitM = metresPerUnit(distanceOf(header), distanceUnitLine(table));
  const unit = velocityUnit(table, /^vel/i);
  return {
    role: 'track',
    seriesId: factOf(table, SERIES_ID),
    shotId: factOf(table, SHOT_ID),
    rows: rows.flatMap((row) => {
      const time = readNumber(timeOf(row));
      const velocity = readNumber(velocityOf(row));
      if (time === null || velocity === null) return [];
      const distance = readNumber(distanceOf(row));
      return {
        timeSeconds: time * secondsPerUnit,
        distanceM: distance === null ? null : inMetres(distance, distanceUnitM),
        velocityFps: toFps(velocity, unit),
        signalToNoiseRatio: readNumber(signalOf(row)),
      };
    }),
  };
}

/** The column's own unit, else that of the file's unit line; the device shows feet per second unless it is told. */
function velocityUnit(table: ExportTable, column: RegExp) {
  const header = columnReader(table.header, column)(table.header);
  return namedVelocityUnit(header) ?? namedVelocityUnit(factOf(table, /^units? .*velocit/)) ?? 'fps';
}

const distanceUnitLine = (table: ExportTable): string => factOf(table, /^units? .*dist/);

/** Rounded, so that 58 yards of a Track are the 58 yards of its Report. */
const inMetres = (distance: number, unitM: number): number => roundTo(distance * unitM, 6);

/** "V10" is the velocity at 10 of the unit that the file measures distances in. */
function reportedDistances(table: ExportTable): { distanceM: number; column: number }[] {
  const unitM = metresPerUnit(distanceUnitLine(table));
  return table.header.flatMap((cell, column) => {
    const distance = Number(/^v(\d+(?:\.\d+)?)\b/i.exec(cell)?.[1]);
    return distance > 0 ? { distanceM: inMetres(distance, unitM), column } : [];
  });
}
