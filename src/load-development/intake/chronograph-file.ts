/*
 * Reads a chronograph's export, as delimited text or as an archive, into an intake for one run.
 * Text is first tried as one of the app's own tables and then given a dialect: Garmin and LabRadar
 * go to their session parsers, the rest to the reader of velocity columns. An archive with a known
 * writer goes straight to the session parser with all its tables, and one with a single other
 * table is read like plain text. Session parsers throw, and vendorIntake turns the error into an
 * intake that is set aside whole with its reason.
 */
import type { InputFile } from '../../chronograph/export-table';
import { LONGEST_TABLE, unpackExport } from '../../chronograph/import/read-export';
import { writtenBy } from '../../chronograph/import/written-by';
import { holdsSeveralSeries, parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { type FiredRound, firedRounds } from '../../chronograph/same-rounds';
import { sessionFacts } from '../../chronograph/session-facts';
import {
  GarminShotViewParseError,
  parseGarminShotViewCsv,
  parseGarminShotViewEntries,
} from '../../chronograph/shotview/parse-shotview';
import { notesOfRounds } from '../../chronograph/shotview/shotview-rounds';
import { calledIn, unreadNotes } from '../../chronograph/unread-notes';
import { isPlausibleVelocity } from '../../chronograph/velocity-filter';
import { APP_NOTES } from '../../records/app-notes';
import { toldVelocity } from '../../records/velocity/session-figures';
import { errorText } from '../../shared/error-text';
import { roundTo } from '../../shared/numbers';
import type { ControlledIntake } from '../model/records/intake-types';
import { ownTableIntake } from './own-tables';
import { pointColumnOf } from './point-column';
import { fileLine, proposalOf, type RangeFile, wholeAside } from './proposal';
import { excerpt } from './put-aside';
import { findVelocityTable, readVelocityTable, type VelocityTable } from './velocity-table';

/**
 * The keys serve as parser ids in the intake too, so renaming one changes what is stored there.
 */
const LABELS = {
  garmin_csv: 'Garmin ShotView / Xero CSV',
  labradar_legacy_csv: 'LabRadar legacy CSV',
  magnetospeed_csv: 'MagnetoSpeed CSV',
  generic_csv: 'Generic chronograph CSV',
} as const;

type Dialect = keyof typeof LABELS;
/**
 * The dialects with a session parser. SESSIONS and UNREADABLE are records over this type, so a
 * further vendor does not compile until both have an entry; isVendor has to be extended by hand.
 */
type Vendor = 'garmin_csv' | 'labradar_legacy_csv';

const format = (dialect: Dialect) => ({ id: dialect, detectedFormat: LABELS[dialect] });

const isVendor = (dialect: Dialect): dialect is Vendor =>
  dialect === 'garmin_csv' || dialect === 'labradar_legacy_csv';

const WRITERS = { labradar: 'labradar_legacy_csv', garmin: 'garmin_csv' } as const;

function writerOf(text: string): Vendor | null {
  const writer = writtenBy(text);
  return writer && WRITERS[writer];
}

/**
 * The first match wins, so a file that mentions both ShotView and "shot id" is Garmin's. Patterns
 * are in lower case because dialectOf lowers the text. The lookarounds let "v0" match as a word of
 * its own, as in "v0 (fps)", but not within "rev0" or "v01".
 */
const NAMED: readonly [names: RegExp, dialect: Dialect][] = [
  [/garmin|shotview|xero c1/, 'garmin_csv'],
  [/labradar|shot id|series id|(?<![\p{L}\d_])v0(?![\p{L}\d_])/u, 'labradar_legacy_csv'],
  [/magnetospeed|m series|archery mode/, 'magnetospeed_csv'],
];

function dialectOf({ run }: RangeFile, { fileName, text }: InputFile, table: VelocityTable | null): Dialect {
  const { at, naming } = pointColumnOf(table?.header ?? [], run);
  // A column of test points rules out the writer's signature, since a session export has no such
  // column. Without one, the signature decides before any search for words.
  const writer = at >= 0 ? null : writerOf(text);
  if (writer) return writer;
  // The search covers the file name, the first 1500 characters and the header, which is added
  // because it may stand further down than that.
  const words = [fileName, text.slice(0, 1500), table?.header.join(' ') ?? ''].join('\n').toLowerCase();
  const named = NAMED.find(([names]) => names.test(words))?.[1] ?? 'generic_csv';
  // No chronograph knows test points: somebody's own list may still have a column "V0".
  return at >= 0 && naming !== 'series' && isVendor(named) ? 'generic_csv' : named;
}

/** The shots in a delimited text: by the chronograph's own reader if it has one, else by what the columns say. */
export function csvIntake(file: RangeFile, input: InputFile): ControlledIntake {
  const own = ownTableIntake(file, input.text);
  if (own) return own;
  const table = findVelocityTable(input.text);
  const dialect = dialectOf(file, input, table);
  // Comes before the test for a missing table: the session parsers work on the raw text and do not
  // need the velocity table found above.
  if (isVendor(dialect)) return vendorIntake(file, dialect, [input], false);
  if (!table) {
    return wholeAside(file, 'chronograph_file', format(dialect), {
      raw: input.text,
      reason:
        'CSV has no recognized velocity/speed/V0 header; no blank values were proposed. Call the column “Velocity (m/s)” or “Velocity (fps)”, and give each shot a row of its own.',
      warning: 'No velocity column was found.',
    });
  }
  const { proposedRows, quarantine, isOfOneDay } = readVelocityTable(file, table, dialect);
  // Rows in quarantine are enough to go on; this is for a header with nothing below it.
  if (proposedRows.length === 0 && quarantine.length === 0) {
    return wholeAside(file, 'chronograph_file', format(dialect), {
      raw: input.text,
      reason: 'CSV contains no data rows after its velocity header.',
      warning: UNMAPPED,
    });
  }
  // Of several test points, its name tells nothing.
  const called = proposedRows.length === 1 ? calledIn(input) : [];
  // Empty notes are filtered out before joining, so a row without notes does not begin with the
  // separator.
  const rows = proposedRows.map((row) => ({
    ...row,
    notes: [row.notes, ...called].filter(Boolean).join(' · '),
  }));
  const warnings = quarantine.length > 0 ? [UNMAPPED] : [];
  // The day of the session is taken over when the table reader found its rows to be of one day;
  // otherwise one date would be put on rounds of several.
  const firedOn = isOfOneDay ? sessionFacts([input]).firedOn : '';
  return proposalOf(file, 'chronograph_file', format(dialect), {
    ...{ proposedRows: rows, quarantine, warnings, firedOn },
  });
}

const UNMAPPED = 'Unmapped or invalid source rows remain quarantined for review.';

const SEVERAL_TABLES =
  'The archive holds several tables, and none of a chronograph that is known. Unpack it and choose the one with the shots.';

/** A chronograph's session may come as an archive with a file for each shot. */
export function archiveIntake(file: RangeFile): ControlledIntake {
  // An archive has no text to quote, so a line about the file stands in as the raw source.
  const refused = (reason: string) =>
    wholeAside(file, 'chronograph_file', format('generic_csv'), { raw: fileLine(file.source), reason });
  let tables: InputFile[];
  try {
    tables = unpackExport(file.source.bytes);
  } catch (error) {
    return refused(errorText(error, 'The archive could not be read.'));
  }
  for (const { text } of tables) {
    // The first table with a known writer decides for the whole archive, and all tables go along,
    // because a single one may hold just one shot.
    const writer = writerOf(text);
    if (writer) return vendorIntake(file, writer, tables, true);
  }
  const [only, ...others] = tables;
  return only && others.length === 0 ? csvIntake(file, only) : refused(SEVERAL_TABLES);
}

interface Session {
  rounds: readonly FiredRound[];
  notes: string;
  warnings: readonly string[];
}

const TOO_LONG = 'The file is too long for one session of this chronograph; none of its values were read.';

/** One session belongs to one test point: with several, only the owner knows to which. */
function vendorIntake(
  file: RangeFile,
  dialect: Vendor,
  inputs: readonly InputFile[],
  isArchive: boolean,
): ControlledIntake {
  const { results } = file.run;
  // There is a first input in both cases: csvIntake passes exactly one, and archiveIntake calls
  // from within its loop over the tables.
  const whole = isArchive ? fileLine(file.source) : excerpt(inputs[0]!.text);
  const refused = (reason: string, raw = whole) =>
    wholeAside(file, 'chronograph_file', format(dialect), { raw, reason });
  // Checked before parsing, so that an overlong text never reaches the session parser.
  if (!isArchive && inputs[0]!.text.length > LONGEST_TABLE) return refused(TOO_LONG);
  let session: Session;
  try {
    session = SESSIONS[dialect](inputs, isArchive);
  } catch (error) {
    // A ShotView error brings its integrity issues, which are kept as "code: message" lines in
    // place of the excerpt. Without issues the list is empty and the excerpt or file line is used.
    const issues = error instanceof GarminShotViewParseError ? error.review.integrityIssues : [];
    const listed = issues.map(({ code, message }) => `${code}: ${message}`).join('\n');
    return refused(errorText(error, UNREADABLE[dialect]), listed || whole);
  }
  // The session is parsed before the points are counted, so an unreadable file is reported as
  // unreadable even in a run with several points. A run without points is refused here too.
  const [only] = results;
  if (!only || results.length > 1) {
    return refused(
      `${LABELS[dialect]} contains one chronograph session but this run has ${results.length} frozen test points. TallowVane will not guess which point owns it. Open it on the IMPORT page instead; then share its rounds out in this run’s results, under ROUNDS FROM THE CHRONOGRAPH.`,
    );
  }
  const { rounds } = session;
  const [input] = inputs;
  const notes = [session.notes, ...(input && inputs.length === 1 ? unreadNotes(input) : [])].join(' · ');
  const velocities = rounds.flatMap(({ v0Fps }) => v0Fps ?? []);
  const possible = velocities.filter(isPlausibleVelocity);
  // A missing velocity and an implausible one are treated differently. Of ten rounds with one
  // null, nine velocities are left, 9 < 10, and the session is refused. Of ten with one
  // implausible, the other nine are proposed and a warning names the one left out.
  if (possible.length === 0 || velocities.length < rounds.length) {
    return refused(`${LABELS[dialect]} has no complete positive physical-round velocity set.`);
  }
  const misread = velocities.filter((fps) => !isPlausibleVelocity(fps));
  const warnings = [...(misread.length > 0 ? [leftOutText(misread)] : []), ...session.warnings];
  // Joined to a text because a proposed row carries velocities as text, which is parsed again when
  // the intake row is made.
  const velocitiesFps = possible.map((fps) => roundTo(fps, 3)).join(' ');
  const row = { testPointId: only.testPointId, velocitiesFps, notes, confidence: 1, warnings };
  return proposalOf(file, 'chronograph_file', format(dialect), {
    ...{ proposedRows: [row], warnings, firedOn: sessionFacts(inputs).firedOn },
    measured: rounds.filter(({ v0Fps }) => v0Fps !== null && isPlausibleVelocity(v0Fps)),
  });
}

const leftOutText = (misread: readonly number[]) =>
  `Left out: ${toldVelocity(misread)} can’t be a muzzle velocity. The file keeps it.`;

/**
 * Used when the error has no text to show. The LabRadar sentence is also thrown by its own reader
 * below.
 */
const UNREADABLE: Readonly<Record<Vendor, string>> = {
  garmin_csv: 'SHOTVIEW IMPORT BLOCKED — unsupported or invalid source.',
  labradar_legacy_csv: 'UNSUPPORTED LABRADAR FORMAT — LABRADAR LX IS NOT YET SUPPORTED',
};

const SEVERAL_SESSIONS = 'The archive holds several sessions. Choose the file of one.';

/** Each fails with a sentence when the files are no single session. */
const SESSIONS: Readonly<Record<Vendor, (inputs: readonly InputFile[], isArchive: boolean) => Session>> = {
  garmin_csv(inputs, isArchive) {
    const sessions = isArchive
      ? parseGarminShotViewEntries(inputs)
      : inputs.map((input) => parseGarminShotViewCsv(input));
    const [session, ...others] = sessions;
    // An empty result fails in the same way as several sessions, so the code below can rely on
    // exactly one.
    if (!session || others.length > 0) throw new Error(SEVERAL_SESSIONS);
    const { rounds, parserManifest, integrityIssues } = session;
    const notes = [
      ...notesOfRounds(session),
      `${APP_NOTES.garmin} ${parserManifest.sourceSha256}`,
      APP_NOTES.noG7,
    ];
    // An outlier flag adds a warning and nothing else; the flagged round stays among the rounds.
    const isFlagged = rounds.some(({ isStatisticalOutlier }) => isStatisticalOutlier);
    return {
      rounds: firedRounds({ garminShotViewImport: session, facts: sessionFacts(inputs) }),
      notes: notes.join(' · '),
      warnings: [...(isFlagged ? [FLAGGED] : []), ...integrityIssues.map(({ message }) => message)],
    };
  },
  labradar_legacy_csv(inputs) {
    const session = parseLabradarEntries(inputs);
    const { shots, parserManifest, warnings } = session;
    // One shot without a velocity refuses the whole file here, with the sentence for unsupported
    // formats, before the count of series is looked at.
    if (shots.length === 0 || shots.some(({ v0Fps }) => v0Fps === null)) {
      throw new Error(UNREADABLE.labradar_legacy_csv);
    }
    if (holdsSeveralSeries(session)) throw new Error(SEVERAL_SESSIONS);
    return {
      rounds: shots.map(({ date, time, v0Fps }) => ({ date, time, v0Fps })),
      notes: `${APP_NOTES.labRadar} · ${parserManifest.sourceSetSha256}`,
      warnings,
    };
  },
};

const FLAGGED = 'Statistical flags are review-only; no round was left out for them.';
