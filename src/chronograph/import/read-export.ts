import type { SizeLimit } from '../../core/picked-file';
import type { ChronographSource } from '../../records/velocity/chronograph-session';
import { openArchive } from '../../shared/archive';
import type { InputFile } from '../export-table';
import type { VelocityUnit } from '../export-units';
import type { LabradarImport } from '../labradar/labradar-types';
import { holdsSeveralSeries, parseLabradarEntries } from '../labradar/parse-labradar';
import { type ChronographAnalysis, garminShotViewAnalysis, labradarAnalysis } from '../session-analysis';
import { type SessionFacts, sessionFacts } from '../session-facts';
import { parseGarminShotViewCsv, parseGarminShotViewEntries } from '../shotview/parse-shotview';
import { notesOfRounds } from '../shotview/shotview-rounds';
import type { GarminShotViewImport } from '../shotview/shotview-types';
import { unreadNotes } from '../unread-notes';
import { analyseChronographCsv } from '../velocity-csv';
import { writtenBy } from './written-by';

export interface ReadExport {
  /** The device that wrote the files. */
  source: ChronographSource;
  facts: SessionFacts;
  analysis: ChronographAnalysis;
  labradarImport?: LabradarImport;
  garminShotViewImport?: GarminShotViewImport;
}

/** Whole seasons of a device's card fit; what is larger was not made by a chronograph. */
const LIMITS = { entries: 20_000, unpackedBytes: 100_000_000 };

/** Thousands of shots. What is longer would keep the phone busy for minutes, and is no session. */
export const LONGEST_TABLE = 1_000_000;
/** Each shot of one session may have a table of its own. */
const LONGEST_TABLES = 5 * LONGEST_TABLE;
const TOO_LONG = 'This is too long for one session of a chronograph, so it was not read.';

/** Of what the user picks. */
export const sizeLimitOf = (isArchive: boolean): SizeLimit => ({
  bytes: isArchive ? 25_000_000 : LONGEST_TABLE,
  refusal: TOO_LONG,
});

/** The tables among an archive's files. */
export function unpackExport(archive: Uint8Array): InputFile[] {
  const tables = openArchive(archive, LIMITS).filter(
    ({ isFolder, name }) => !isFolder && /\.(?:csv|txt)$/i.test(name),
  );
  if (tables.length === 0) throw new Error('The archive does not contain a CSV shot record.');
  const together = tables.reduce((sum, { byteLength }) => sum + byteLength, 0);
  if (together > LONGEST_TABLES || tables.some(({ byteLength }) => byteLength > LONGEST_TABLE)) {
    throw new Error(TOO_LONG);
  }
  return tables.map((entry) => ({ fileName: entry.name, text: entry.text() }));
}

/**
 * One session. Files that tell another device than the button that they were given to are read as that one's. `saidUnit`: that of speeds for which
 * they name none. Fails with a sentence when the files are none, or more than one.
 */
export function readExport(
  named: ChronographSource,
  files: readonly InputFile[],
  isArchive: boolean,
  saidUnit?: VelocityUnit,
): ReadExport {
  const source = named === 'csv' ? named : deviceOf(files, named);
  const session = readSession(source, files, isArchive, saidUnit);
  const { garminShotViewImport: garmin } = session;
  const [file] = files;
  const notes = [
    ...(garmin ? notesOfRounds(garmin) : []),
    ...(file && files.length === 1 ? unreadNotes(file) : []),
  ];
  return { ...session, source, facts: sessionFacts(files, notes) };
}

function deviceOf(files: readonly InputFile[], named: 'labradar' | 'garmin'): ChronographSource {
  const writers = files.map(({ text }) => writtenBy(text));
  return writers.includes(named) ? named : (writers.find((writer) => writer !== null) ?? named);
}

type ReadSession = Omit<ReadExport, 'facts' | 'source'>;

function readSession(
  source: ChronographSource,
  files: readonly InputFile[],
  isArchive: boolean,
  saidUnit?: VelocityUnit,
): ReadSession {
  if (source === 'labradar') return readLabradar(files);
  if (source === 'garmin') return readGarmin(files, isArchive, saidUnit);
  if (isArchive) throw new Error('ZIP import is supported only for verified LabRadar or Garmin files.');
  return { analysis: analyseChronographCsv(files[0]?.text ?? '') };
}

function readLabradar(files: readonly InputFile[]): ReadSession {
  const labradarImport = parseLabradarEntries(files);
  if (!labradarImport.reportShotCount) {
    throw new Error('UNSUPPORTED LABRADAR FORMAT — LABRADAR LX IS NOT YET SUPPORTED');
  }
  if (holdsSeveralSeries(labradarImport)) {
    throw new Error('These files are of several series. Import one series at a time.');
  }
  return { labradarImport, analysis: labradarAnalysis(labradarImport) };
}

function readGarmin(files: readonly InputFile[], isArchive: boolean, saidUnit?: VelocityUnit): ReadSession {
  const sessions = isArchive
    ? parseGarminShotViewEntries(files, saidUnit)
    : files.map((file) => parseGarminShotViewCsv(file, saidUnit));
  const [garminShotViewImport, ...others] = sessions;
  if (!garminShotViewImport || others.length > 0) {
    throw new Error(
      'SHOTVIEW IMPORT BLOCKED — this archive contains multiple sessions. Import each original ShotView CSV separately so sessions are never pooled.',
    );
  }
  return { garminShotViewImport, analysis: garminShotViewAnalysis(garminShotViewImport) };
}
