/*
 * Turns what was read from a chronograph into the figures of one session, with sentences that say
 * what was counted and what was left out. LabRadar, Garmin and written velocities each have their
 * own way in, and differ in what they drop unasked: strays, impossible speeds, or nothing. When
 * the owner chooses the rounds, `analysisOf` starts again from the kept import or the raw
 * velocities, never from the accepted ones. The choice is a list of places in the raw velocities,
 * so their order and number must stay the same from one run to the next.
 */
import type { ChronographSession } from '../records/velocity/chronograph-session';
import { roundCalculated } from '../shared/numbers';
import { summaryOf } from '../shared/summary';
import type { LabradarImport } from './labradar/labradar-types';
import { figuresLine } from './report-lines';
import { GARMIN_G7_AVAILABILITY } from './shotview/parse-shotview';
import { statisticsOf } from './shotview/shotview-rounds';
import type { GarminShotViewImport } from './shotview/shotview-types';
import { type FilteredVelocities, isPlausibleVelocity, robustVelocityFilter } from './velocity-filter';

/** The muzzle velocities of one session, reviewed; all lists are in the order of the rounds. */
export interface ChronographAnalysis {
  /**
   * Rounds that are left out stay in here, so a later choice can bring them back.
   */
  rawVelocitiesFps: number[];
  acceptedVelocitiesFps: number[];
  rejectedVelocitiesFps: number[];
  /**
   * Rounded to a tenth, as are the two figures below.
   */
  meanFps: number;
  /** Of the sample; 0 for a single round. */
  standardDeviationFps: number;
  /**
   * From the slowest to the fastest round that counts; 0 for a single round.
   */
  extremeSpreadFps: number;
  /** Only files of unknown chronographs give a rough estimate; a measured one comes from its own fit. */
  estimatedBcG7: number | null;
  /** What was read and left out, in sentences. */
  report: string[];
}

/**
 * A figure that can't be had becomes 0, so a stored 0 may mean "none" and not a measured zero.
 */
const tenths = (fps: number | null): number => roundCalculated(fps ?? 0, 1);

/** What a session keeps of the rounds that count. */
const figuresOf = (accepted: number[], summary: ReturnType<typeof summaryOf>) => ({
  acceptedVelocitiesFps: accepted,
  meanFps: tenths(summary?.mean ?? null),
  standardDeviationFps: tenths(summary?.sampleStandardDeviation ?? null),
  extremeSpreadFps: tenths(summary?.extremeSpread ?? null),
});

/** By their places among the raw velocities, what the owner leaves out. */
function reviewed(raw: readonly number[], leftOut: readonly number[]): FilteredVelocities {
  // Compared by place and not by speed, so one of two rounds with 2700 fps can be left out alone.
  // Of 2700, 5218.7 and 2704, the list [1] rejects 5218.7. A place beyond the end changes nothing.
  return {
    accepted: raw.filter((_, place) => !leftOut.includes(place)),
    rejected: raw.filter((_, place) => leftOut.includes(place)),
  };
}

/** Misreadings are left out, unless the owner says which rounds are. */
export function labradarAnalysis(imported: LabradarImport, leftOut?: readonly number[]): ChronographAnalysis {
  // Rounds without a V0 drop out here, so a place is not the number of a round: of 2700, 2702.5,
  // null and 2704, the last has place 2.
  const raw = imported.shots.flatMap(({ v0Fps }) => (Number.isFinite(v0Fps) ? v0Fps! : []));
  if (raw.length === 0) throw new Error('The LabRadar Report files contain no usable V0 readings.');
  // An empty list is a choice, too: it counts every reading. The filter runs only when no list is
  // given.
  const { accepted, rejected } = leftOut ? reviewed(raw, leftOut) : robustVelocityFilter(raw);
  const summary = summaryOf(accepted);
  if (!summary) throw new Error('No plausible LabRadar V0 readings remained after review.');
  const figures = figuresOf(accepted, summary);
  return {
    rawVelocitiesFps: raw,
    rejectedVelocitiesFps: rejected,
    ...figures,
    estimatedBcG7: null,
    report: [
      `Read ${imported.reportShotCount} physical round(s) from ${imported.reportFileCount} LabRadar Report file(s).`,
      `Joined ${imported.joinedTrackCount} of ${imported.trackFileCount} downrange Track file(s).`,
      figuresLine('labradar', figures),
      ...imported.warnings,
    ],
  };
}

/**
 * A round without a speed is not impossible, only incomplete; the analysis refuses it by another
 * check.
 */
const impossiblePlaces = ({ rounds }: GarminShotViewImport): number[] =>
  rounds.flatMap(({ velocityFps }, place) =>
    velocityFps === null || isPlausibleVelocity(velocityFps) ? [] : place,
  );

/** What no bullet can have was misread, and is left out. Every other round counts until the owner says which don't. */
export function garminShotViewAnalysis(
  imported: GarminShotViewImport,
  leftOut: readonly number[] = impossiblePlaces(imported),
): ChronographAnalysis {
  const { rounds, applyMeanV0Eligible, integrityIssues = [], parserManifest } = imported;
  // Comes before the check of the velocities, so that the owner reads the reasons that the parser
  // found.
  if (!applyMeanV0Eligible || imported.statistics.meanFps === null) {
    // Each reason brings its own space in front, so without any the sentence ends cleanly.
    const reasons = integrityIssues.map(({ message }) => ` ${message}`).join('');
    throw new Error(`SHOTVIEW IMPORT BLOCKED — the reviewed Garmin file failed integrity checks.${reasons}`);
  }
  const velocities = rounds.flatMap(({ velocityFps }) => (Number.isFinite(velocityFps) ? velocityFps! : []));
  // With a velocity for every round, both lists are equally long, and one place means the same
  // round in `rounds` and in `velocities`. All that follows relies on it.
  if (velocities.length === 0 || velocities.length < rounds.length) {
    throw new Error('SHOTVIEW IMPORT BLOCKED — every numbered physical round needs a velocity.');
  }
  const { accepted, rejected } = reviewed(velocities, leftOut);
  if (accepted.length === 0) {
    throw new Error('SHOTVIEW IMPORT BLOCKED — none of its speeds can be a muzzle velocity.');
  }
  // An impossible speed that the owner counts after all must not be told as left out.
  const impossible = impossiblePlaces(imported).filter((place) => leftOut.includes(place));
  // Worked out anew, because the statistics of the import know nothing of `leftOut`.
  const statistics = statisticsOf(rounds.filter((_, place) => !leftOut.includes(place)));
  const figures = {
    acceptedVelocitiesFps: accepted,
    meanFps: tenths(statistics.meanFps),
    standardDeviationFps: tenths(statistics.sampleStandardDeviationFps),
    extremeSpreadFps: tenths(statistics.extremeSpreadFps),
  };
  // Impossible rounds have a sentence of their own and aren't told a second time as flagged.
  const flagged = rounds.filter(
    ({ isStatisticalOutlier }, place) => isStatisticalOutlier && !impossible.includes(place),
  ).length;
  // Once a round was left out, "no round was automatically excluded" would contradict the sentence
  // before it.
  const other = impossible.length > 0 ? 'other ' : '';
  return {
    rawVelocitiesFps: velocities,
    rejectedVelocitiesFps: rejected,
    ...figures,
    estimatedBcG7: null,
    report: [
      `Read ${rounds.length} numbered physical round(s) from ${imported.isOfOtherDevice ? 'another chronograph’s file' : 'Garmin ShotView'}.`,
      figuresLine('garmin', figures),
      ...impossible.map(
        (place) =>
          `#${rounds[place]!.shotNumber} is left out: ${tenths(velocities[place]!)} fps can’t be a muzzle velocity. It stays in the record.`,
      ),
      flagged > 0
        ? `${flagged} statistical review flag(s) retained; no ${other}round was automatically excluded.`
        : `No ${other}statistical review flags; ${rejected.length > 0 ? `no ${other}round was automatically excluded` : 'every physical round remains included'}.`,
      GARMIN_G7_AVAILABILITY,
      `Source SHA-256 ${parserManifest.sourceSha256}.`,
    ],
  };
}

/** Of velocities that somebody has written down: each counts until its owner says otherwise. */
export function writtenAnalysis(raw: number[], leftOut: readonly number[] = []): ChronographAnalysis {
  // Nothing is thrown when no round is left, unlike in the two above: without a summary, the
  // figures become 0.
  const { accepted, rejected } = reviewed(raw, leftOut);
  const figures = figuresOf(accepted, summaryOf(accepted));
  return {
    rawVelocitiesFps: raw,
    rejectedVelocitiesFps: rejected,
    ...figures,
    estimatedBcG7: null,
    report: [figuresLine('csv', figures)],
  };
}

/**
 * The parts of a session that decide which analysis it gets.
 */
interface Imported {
  source?: ChronographSession['source'];
  labradarImport?: LabradarImport;
  garminShotViewImport?: GarminShotViewImport;
}

/** Anew, without the rounds that the owner leaves out. */
export function analysisOf(
  { source, labradarImport, garminShotViewImport, analysis }: Imported & { analysis: ChronographAnalysis },
  leftOut: readonly number[],
): ChronographAnalysis {
  // A kept import goes first, whatever `source` says, since it holds more than the velocities.
  if (labradarImport) return labradarAnalysis(labradarImport, leftOut);
  if (garminShotViewImport) return garminShotViewAnalysis(garminShotViewImport, leftOut);
  // Without an import, only written velocities are worked out again; any other session gets its
  // stored analysis back, whatever is in `leftOut`.
  return source === 'manual' ? writtenAnalysis(analysis.rawVelocitiesFps, leftOut) : analysis;
}
