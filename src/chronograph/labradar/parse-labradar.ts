/*
 * Reads LabRadar exports into one import: rounds, velocities at shared distances, statistics, a
 * graph and a manifest of digests. The files are first parsed and their size checked, and only
 * then hashed and sorted into Reports and Tracks. Tracks are joined to Report rows, and the joined
 * rounds feed what is derived afterwards. The manifest comes last because it fingerprints the
 * finished model. Files that can't be used lead to warnings, whereas too much data throws.
 */
import { recordFingerprint } from '../../shared/record-integrity';
import { sha256Bytes, sha256Text, utf8Bytes } from '../../shared/sha256';
import { isRecord } from '../../shared/stored-values';
import { summaryOf } from '../../shared/summary';
import { counted } from '../../shared/words';
import type { InputFile } from '../export-table';
import { comparedDistancesM, distanceStatistics, velocityAt, velocityGraph } from './distance-velocities';
import { type ReportFile, readLabradarFile, type TrackFile } from './labradar-files';
import type {
  CompleteLabradarImport,
  LabradarImport,
  LabradarParserManifest,
  LabradarShot,
  LabradarSourceFile,
} from './labradar-types';
import { traceRows } from './trace-rows';

/** More than anybody fires in a day; what is worked out of each takes its time. */
const MOST_ROUNDS = 2000;
/** Measurements of one bullet on its way. */
const USUAL_TRACK = 50;

/** Before anything is worked out of the files, their fingerprints too. */
function requireDay(contents: readonly (ReportFile | TrackFile | null)[]): void {
  const rowsOf = (role: LabradarSourceFile['role']) =>
    contents.reduce((sum, content) => sum + (content?.role === role ? content.rows.length : 0), 0);
  // The two limits stand apart: up to 2000 Report rows and up to 2000 × 50 = 100,000 Track rows,
  // both inclusive. Unread files count as nothing.
  if (rowsOf('report') <= MOST_ROUNDS && rowsOf('track') <= MOST_ROUNDS * USUAL_TRACK) return;
  throw new Error('These files hold more than a chronograph measures in a day, so they were not read.');
}

interface Source<Content> {
  content: Content;
  file: LabradarSourceFile;
}

/**
 * One import of all Reports and Tracks of the older LabRadar: every row of a Report is a fired round, and nothing
 * else is. Without any Report it has no rounds.
 */
export function parseLabradarEntries(files: readonly InputFile[]): CompleteLabradarImport {
  const reports: Source<ReportFile>[] = [];
  const tracks: Source<TrackFile>[] = [];
  const warnings: string[] = [];
  // Keeps a null for each file it can't read, so that positions still match `files` in the loop
  // below.
  const contents = files.map(({ text }) => readLabradarFile(text));
  requireDay(contents);
  // `sourceIndex` counts the unread files too: a Report given after a text file has index 1, not
  // 0.
  files.forEach((input, sourceIndex) => {
    const content = contents[sourceIndex];
    if (!content) {
      warnings.push(`${input.fileName} is neither a LabRadar Report nor a Track; it was not read.`);
      return;
    }
    const file = sourceFile(input, sourceIndex, content);
    if (content.role === 'report') reports.push({ content, file });
    else tracks.push({ content, file });
  });
  for (const { content, file } of reports) {
    const { toldShots, rows } = content;
    // Warns only when rows are missing; a count that is absent or lower than the rows passes
    // silently.
    if (toldShots !== null && toldShots > rows.length) {
      warnings.push(
        `${file.fileName} tells of ${counted(toldShots, 'shot')} and holds ${rows.length}: if it was cut off, rounds are missing here.`,
      );
    }
  }
  const { shots, unmatched } = joinTracks(reports, tracks);
  for (const { fileName } of unmatched) warnings.push(`${fileName} belongs to no round of the Report.`);
  for (const { v0Fps, physicalRoundId } of shots) {
    if (v0Fps === null) warnings.push(`Round ${physicalRoundId} has no muzzle velocity.`);
  }

  // Reports may name different distances; they are pooled into one list that is used for each
  // round.
  const distanceColumnsM = comparedDistancesM(
    reports.flatMap(({ content }) => content.distancesM),
    shots.map(({ trace }) => trace),
  );
  // One map for each Report row, in the order in which `joinTracks` makes the shots: Report by
  // Report, row by row. The index `round` below pairs the two lists, so sorting or filtering only
  // one of them would give rounds the velocities of others.
  const reported = reports.flatMap(({ content: { distancesM, rows } }) =>
    rows.map(({ downrangeFps }) => new Map(distancesM.map((distanceM, i) => [distanceM, downrangeFps[i]]))),
  );
  // A distance that only another Report names gives undefined from the map, just as a missing map
  // would.
  const measured = shots.map((shot, round) => ({
    ...shot,
    distanceVelocities: distanceColumnsM.map((distanceM) =>
      velocityAt(distanceM, shot.v0Fps, shot.trace, reported[round]?.get(distanceM)),
    ),
  }));
  const statistics = distanceStatistics(distanceColumnsM, measured);
  // `v0Fps ?? []` lets `flatMap` drop rounds without a muzzle velocity, so a null never enters the
  // minimum or maximum.
  const v0 = summaryOf(shots.flatMap(({ v0Fps }) => v0Fps ?? []));
  // Built without the manifest, because the manifest holds this object's fingerprint and can't be
  // part of what it describes.
  const model = {
    shots: measured,
    reportShotCount: shots.length,
    reportFileCount: reports.length,
    trackFileCount: tracks.length,
    joinedTrackCount: tracks.length - unmatched.length,
    unmatchedTrackCount: unmatched.length,
    warnings,
    statistics: { minimumV0Fps: v0?.minimum ?? null, maximumV0Fps: v0?.maximum ?? null },
    distanceColumnsM,
    distanceStatistics: statistics,
    rawTraceRows: traceRows(measured),
    velocityGraph: velocityGraph(statistics, measured),
  };
  // Joining Reports and Tracks end to end loses the order in which the files were given; sorting
  // by index brings it back.
  const sourceFiles = [...reports, ...tracks]
    .map(({ file }) => file)
    .sort((a, b) => a.sourceIndex - b.sourceIndex);
  return { ...model, parserManifest: manifestOf(model, sourceFiles) };
}

/** Whether it pools rounds that were fired apart: of other series, or the same round of two Reports. */
export function holdsSeveralSeries({ shots }: LabradarImport): boolean {
  // An empty shot id reduces the key to the series, with its leading zeros dropped, so "0001" and
  // "1" count as one series.
  const series = new Set(shots.map(({ seriesId }) => roundKey(seriesId, '')));
  const rounds = new Set(shots.map(({ seriesId, shotId }) => roundKey(seriesId, shotId)));
  // Fewer keys than shots means that some round occurs twice, as when two Reports both hold series
  // 0001, shot 0001.
  return series.size > 1 || rounds.size < shots.length;
}

/** Whether an import can be read as this release makes it; those of older releases lack most of it. */
export function isCompleteLabradarImport(value: unknown): value is CompleteLabradarImport {
  if (!isRecord(value)) return false;
  const { parserManifest, velocityGraph: graph } = value;
  // Where the manifest or graph isn't a record, `&&` leaves false in the list. That is no array,
  // so the check fails instead of throwing on a missing property.
  const lists = [
    value.shots,
    value.distanceColumnsM,
    value.distanceStatistics,
    value.rawTraceRows,
    isRecord(parserManifest) && parserManifest.sourceFiles,
    isRecord(graph) && graph.roundSeries,
    isRecord(graph) && graph.meanSeries,
  ];
  // Being an array is the whole test, so an import with empty lists still counts as complete.
  return lists.every(Array.isArray);
}

function sourceFile(
  { fileName, text }: InputFile,
  sourceIndex: number,
  content: ReportFile | TrackFile,
): LabradarSourceFile {
  // Length and digest are taken from the same bytes, so the two always describe the same UTF-8
  // form of the text.
  const bytes = utf8Bytes(text);
  return {
    sourceIndex,
    role: content.role,
    fileName,
    byteLength: bytes.length,
    seriesId: content.seriesId,
    shotId: content.role === 'track' ? content.shotId : '',
    parsedRowCount: content.rows.length,
    sha256: sha256Bytes(bytes),
  };
}

/** "0007" and "7" are the same round: spreadsheets drop the zeros. */
const roundKey = (seriesId: string, shotId: string): string =>
  [seriesId, shotId].map((id) => id.replace(/^0+(?=.)/, '')).join(':');

function joinTracks(reports: readonly Source<ReportFile>[], tracks: readonly Source<TrackFile>[]) {
  // Tracks still without a round, by key. Each is taken out when a row claims it, so what remains
  // at the end is unmatched.
  const waiting = new Map<string, Source<TrackFile>>();
  const unmatched: LabradarSourceFile[] = [];
  for (const track of tracks) {
    const key = roundKey(track.content.seriesId, track.content.shotId);
    // The first Track with a key wins; later ones go straight to the unmatched and are never tried
    // against a second row.
    if (waiting.has(key)) unmatched.push(track.file);
    else waiting.set(key, track);
  }
  const ids = new Set<string>();
  const shots = reports.flatMap(({ content: { seriesId, rows }, file }) =>
    rows.map((row): LabradarShot => {
      const key = roundKey(seriesId, row.shotId);
      const track = waiting.get(key);
      // Keeps one Track from serving two rounds: a later row with the same key gets an empty trace
      // and null Track fields.
      waiting.delete(key);
      const name = seriesId ? `${seriesId}:${row.shotId}` : row.shotId;
      // The suffix counts the ids given so far, not the repeats. If "0001:0001" returns as the
      // second row it becomes "0001:0001#2"; after five other rounds it would end in a higher
      // number.
      const physicalRoundId = ids.has(name) ? `${name}#${ids.size + 1}` : name;
      ids.add(physicalRoundId);
      return {
        physicalRoundId,
        seriesId,
        shotId: row.shotId,
        date: row.date,
        time: row.time,
        v0Fps: row.v0Fps,
        reportFileName: file.fileName,
        reportSourceSha256: file.sha256,
        trackFileName: track?.file.fileName ?? null,
        trackSourceSha256: track?.file.sha256 ?? null,
        trace: track?.content.rows ?? [],
      };
    }),
  );
  // Must wait until `shots` is built, since building it is what empties `waiting`.
  unmatched.push(...[...waiting.values()].map(({ file }) => file));
  return { shots, unmatched };
}

/** The set of files keeps its digest whatever they are called, and in whatever order they come. */
function manifestOf(model: object, sourceFiles: readonly LabradarSourceFile[]): LabradarParserManifest {
  // Sorting takes the order of the files out of the digest, and names never enter it. The same
  // file given twice does count twice. The model's fingerprint differs here: the model carries
  // file names and warnings.
  const digests = sourceFiles.map(({ sha256 }) => sha256).sort();
  return {
    parserId: 'labradar-legacy-csv',
    semanticVersion: '1.1.0',
    sourceSetSha256: sha256Text(digests.join('\n')),
    parsedModelSha256: recordFingerprint(model),
    sourceFiles,
  };
}
