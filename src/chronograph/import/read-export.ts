import type { ChronographSource } from '../../records/chronograph-session';
import { openArchive } from '../../shared/archive';
import type { InputFile } from '../export-table';
import type { LabradarImport } from '../labradar/labradar-types';
import { holdsSeveralSeries, parseLabradarEntries } from '../labradar/parse-labradar';
import { type ChronographAnalysis, garminShotViewAnalysis, labradarAnalysis } from '../session-analysis';
import { parseGarminShotViewCsv, parseGarminShotViewEntries } from '../shotview/parse-shotview';
import type { GarminShotViewImport } from '../shotview/shotview-types';
import { analyseChronographCsv } from '../velocity-csv';

export interface ReadExport {
  analysis: ChronographAnalysis;
  labradarImport?: LabradarImport;
  garminShotViewImport?: GarminShotViewImport;
}

/** Whole seasons of a device's card fit; what is larger was not made by a chronograph. */
const LIMITS = { entries: 20_000, unpackedBytes: 100_000_000 };

/** The tables among an archive's files. */
export function unpackExport(archive: Uint8Array): InputFile[] {
  const tables = openArchive(archive, LIMITS).filter(
    ({ isFolder, name }) => !isFolder && /\.(?:csv|txt)$/i.test(name),
  );
  if (tables.length === 0) throw new Error('The archive does not contain a CSV shot record.');
  return tables.map((entry) => ({ fileName: entry.name, text: entry.text() }));
}

/** One session, read as the device's that the user named. Fails with a sentence when the files are none, or more than one. */
export function readExport(
  source: ChronographSource,
  files: readonly InputFile[],
  isArchive: boolean,
): ReadExport {
  if (source === 'labradar') return readLabradar(files);
  if (source === 'garmin') return readGarmin(files, isArchive);
  if (isArchive) throw new Error('ZIP import is supported only for verified LabRadar or Garmin files.');
  return { analysis: analyseChronographCsv(files[0]?.text ?? '') };
}

function readLabradar(files: readonly InputFile[]): ReadExport {
  const labradarImport = parseLabradarEntries(files);
  if (!labradarImport.reportShotCount) {
    throw new Error('UNSUPPORTED LABRADAR FORMAT — LABRADAR LX IS NOT YET SUPPORTED');
  }
  if (holdsSeveralSeries(labradarImport)) {
    throw new Error(
      'LABRADAR IMPORT BLOCKED — this archive contains multiple series. Import each series separately so sessions are never pooled.',
    );
  }
  return { labradarImport, analysis: labradarAnalysis(labradarImport) };
}

function readGarmin(files: readonly InputFile[], isArchive: boolean): ReadExport {
  const sessions = isArchive ? parseGarminShotViewEntries(files) : files.map(parseGarminShotViewCsv);
  const [garminShotViewImport, ...others] = sessions;
  if (!garminShotViewImport || others.length > 0) {
    throw new Error(
      'SHOTVIEW IMPORT BLOCKED — this archive contains multiple sessions. Import each original ShotView CSV separately so sessions are never pooled.',
    );
  }
  return { garminShotViewImport, analysis: garminShotViewAnalysis(garminShotViewImport) };
}
