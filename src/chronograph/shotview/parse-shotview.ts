/*
 * Turns the text of a chronograph's CSV export into one session with its rounds, statistics and
 * summary, or throws with the reasons why it can't. The table is found first, then its rows are
 * split into numbered rounds and the rest, and a unit is settled; these must hold before a round
 * is read. What the file says below its rounds is then held against them: a mismatch doesn't
 * throw, but takes away the session's eligibility for a load.
 */
import { recordFingerprint } from '../../shared/record-integrity';
import { sha256Text } from '../../shared/sha256';
import { besideVelocities } from '../beside-velocities';
import { columnReader, type InputFile } from '../export-table';
import { namedVelocityUnit, readSpeed, type VelocityUnit } from '../export-units';
import { isHeader, readShotTable } from './shot-table';
import { hasFigures, integrityIssues, readSummary } from './shotview-integrity';
import { readRounds, SHOT_NUMBER, SPEED, statisticsOf, summaryBeside } from './shotview-rounds';
import type { GarminShotViewImport, GarminShotViewIssue } from './shotview-types';

/** Stands wherever a G7 would, and says why there is none. */
export const GARMIN_G7_AVAILABILITY =
  'Not calculated: this file has muzzle velocities only, and they give no G7.';

/** A file that can't be read as one session, with every reason. */
export class GarminShotViewParseError extends Error {
  override readonly name = 'GarminShotViewParseError';
  readonly review: { integrityIssues: readonly GarminShotViewIssue[] };

  /** `speeds`: where nothing but their unit is missing. */
  constructor(
    integrityIssues: readonly GarminShotViewIssue[],
    readonly speeds?: readonly number[],
  ) {
    super(`SHOTVIEW IMPORT BLOCKED — ${integrityIssues.map(({ message }) => message).join(' ')}`);
    this.review = { integrityIssues };
  }
}

/** Every session among the files; what isn't one is passed over. */
export function parseGarminShotViewEntries(
  files: readonly InputFile[],
  saidUnit?: VelocityUnit,
): GarminShotViewImport[] {
  // Having a table is enough to pass here. A file that has one and is then refused by the parser
  // throws out of the whole call, so the sound sessions beside it aren't returned either.
  const sessions = files.filter(({ text }) => readShotTable(text));
  if (sessions.length === 0) throw new GarminShotViewParseError([NO_SESSION]);
  return sessions.map((file) => parseGarminShotViewCsv(file, saidUnit));
}

const NO_SESSION: GarminShotViewIssue = {
  code: 'no_shot_table',
  message: 'this is no original ShotView session CSV: it has no table of numbered shots with their speed.',
};

/**
 * The advice works because a column called “Speed” matches SPEED as it stands: the header then
 * passes `isHeader`, even while another column still looks like speeds.
 */
const SEVERAL_SPEEDS: GarminShotViewIssue = {
  code: 'several_speeds',
  message:
    'several of its columns may hold the speed of each shot. Write “Speed” above the right one, and import the file again.',
};

/**
 * One session: its numbered rounds, and the summary below them, which is checked but never counted. `saidUnit`: that of its speeds, where the
 * file names none.
 */
export function parseGarminShotViewCsv({ text }: InputFile, saidUnit?: VelocityUnit): GarminShotViewImport {
  const table = readShotTable(text);
  if (!table) throw new GarminShotViewParseError([NO_SESSION]);
  if (!isHeader(table.header)) throw new GarminShotViewParseError([SEVERAL_SPEEDS]);
  const { header, rows } = table;
  const numberOf = columnReader(header, SHOT_NUMBER);
  const isRound = (row: readonly string[]) => /^\d+$/.test(numberOf(row));
  const shotRows = rows.filter(isRound);
  const otherRows = rows.filter((row) => !isRound(row));
  // A second session shows by a shot number that comes twice, or by another header among the
  // remaining rows. Numbers 1, 2, 1 make a set of 2 for 3 rows.
  const isRepeated = new Set(shotRows.map(numberOf)).size < shotRows.length || otherRows.some(isHeader);
  const speedOf = columnReader(header, SPEED);
  // The header is asked first, then the cells beside the speeds, where the first round that names
  // a unit decides for all.
  const namedUnit =
    namedVelocityUnit(speedOf(header)) ?? shotRows.map(besideVelocities(header).unitOf).find(Boolean);
  const velocityUnit = namedUnit ?? saidUnit;
  if (!velocityUnit || shotRows.length === 0 || isRepeated) {
    const refusals: [applies: boolean, code: string, message: string][] = [
      [!velocityUnit, 'unknown_unit', 'its speed column names neither feet nor metres per second.'],
      [shotRows.length === 0, 'no_rounds', 'it holds no numbered round.'],
      [isRepeated, 'several_sessions', 'it holds more than one session.'],
    ];
    const refused = refusals.filter(([applies]) => applies);
    throw new GarminShotViewParseError(
      refused.map(([, code, message]) => ({ code, message })),
      refused.length === 1 && !velocityUnit
        ? shotRows.flatMap((row) => readSpeed(speedOf(row)) ?? [])
        : undefined,
    );
  }

  const below = readSummary(otherRows);
  const beside = summaryBeside(header, shotRows);
  // Figures below the rounds win; those beside them step in where there are none below. The note
  // is kept either way.
  const summary = hasFigures(below) ? below : { ...beside, sessionNote: below.sessionNote };
  const rounds = readRounds(header, shotRows, velocityUnit, summary.averageSource);
  const statistics = statisticsOf(rounds);
  // What stands beside each round may be of those until then: it is shown, and refuses none.
  const issues = integrityIssues(rounds, statistics, below);
  // The model's fingerprint covers these four and nothing else: the issues and the flags for
  // device and unit stay outside it.
  const model = { velocityUnit, rounds, statistics, summary };
  const isOfShotView = numberOf(header) === '#' && /^speed\b/i.test(speedOf(header)) && !hasFigures(beside);
  return {
    ...model,
    ...(!isOfShotView && { isOfOtherDevice: true }),
    ...(!namedUnit && { isUnitSaid: true }),
    parserManifest: {
      parserId: 'garmin-shotview-csv',
      semanticVersion: '1.0.0',
      sourceSha256: sha256Text(text),
      parsedModelSha256: recordFingerprint(model),
    },
    integrityIssues: issues,
    applyMeanV0Eligible: issues.length === 0,
  };
}
