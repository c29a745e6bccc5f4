/*
 * Puts an imported chronograph session into styled lines of text: fuller ones for the review,
 * shorter ones for the card of a saved session. The review sets the file's own figures beside
 * those worked out from its rounds, and warns where there are none or where they disagree. The
 * values come ready from the import; here they get their rounding and unit, or a dash in place of
 * null. Neither the import nor the session is changed.
 */
import type { DocumentSettings } from '../../document/local-data';
import { roundCalculated } from '../../shared/numbers';
import { unitName } from '../../shared/units';
import type { VelocityUnit } from '../export-units';
import { asCorrected, type Velocities } from '../left-out';
import { body, muted, quiet, type StatusLine, success, warning } from '../status-line';
import { hasFigures, isSummaryOf, OTHER_SUMMARY } from './shotview-integrity';
import type { GarminShotViewImport, GarminShotViewRound } from './shotview-types';

/** One numbered round, as the review shows it. */
export interface GarminRoundLines {
  /**
   * Made from the shot number, which is unique within a session since the parser refuses a file
   * that repeats one.
   */
  key: string;
  title: string;
  meta: string;
  lines: StatusLine[];
}

const sessionNoteLines = ({ summary }: GarminShotViewImport): StatusLine[] =>
  summary?.sessionNote ? [body(`SESSION NOTE: ${summary.sessionNote}`)] : [];

const orDash = (value: number | null): string => (value === null ? '—' : String(value));

const NO_SUMMARY =
  'This file doesn’t end with a summary of its rounds. If it was cut off, rounds are missing here.';

/** What the file says of itself beside what its rounds say. */
export function garminSourceLines(
  imported: GarminShotViewImport,
  settings: Pick<DocumentSettings, 'velocityUnit'>,
): StatusLine[] {
  const { statistics, summary, parserManifest, velocityUnit, isOfOtherDevice, isUnitSaid } = imported;
  const stated = [
    ['AVG', summary.averageSource],
    ['SD', summary.standardDeviationSource],
    ['ES', summary.extremeSpreadSource],
  ] as const;
  const tenths = (value: number | null) => roundCalculated(value ?? 0, 1);
  // A single round has no spread to tell, so its SDs and ES become a dash instead of 0.
  const spread = (value: number | null) => (statistics.roundCount > 1 ? tenths(value) : null);
  // They are shown in the chosen unit, too: one unit behind all of them would be that of the last.
  const isToldInBoth = velocityUnit === 'fps' && settings.velocityUnit !== 'fps';
  // For a file in fps shown to a user of another unit, “fps” goes behind each figure, as in “AVG
  // 2705 fps · SD 7.1 fps”; a dash gets none. Otherwise the file's unit follows once, after the
  // stated figures.
  const figures = (named: readonly (readonly [name: string, value: number | null])[]) =>
    named
      .map(([name, value]) => `${name} ${orDash(value)}${isToldInBoth && value !== null ? ' fps' : ''}`)
      .join(' · ');
  // The mismatch warning also weighs a summary that stood beside the rounds, which the parser
  // leaves out of its issues. So it can appear for a session that is still eligible for a load.
  return [
    success(
      `${statistics.roundCount} NUMBERED PHYSICAL ROUNDS · SOURCE SHA-256 ${parserManifest.sourceSha256.slice(0, 16)}…`,
    ),
    body(
      `${isOfOtherDevice ? 'SUMMARY IN THE FILE' : 'GARMIN-PROVIDED SUMMARY'}: ${figures(stated)}${isToldInBoth ? '' : ` ${unitName(velocityUnit)}`}`,
    ),
    muted(
      `RECOMPUTED FROM ALL PHYSICAL ROUNDS: ${figures([
        ['mean', tenths(statistics.meanSource)],
        ['sample SD', spread(statistics.sampleStandardDeviationSource)],
        ['population SD', spread(statistics.populationStandardDeviationSource)],
        ['ES', spread(statistics.extremeSpreadSource)],
      ])}`,
    ),
    ...(hasFigures(summary) ? [] : [warning(NO_SUMMARY)]),
    ...(isSummaryOf(summary, statistics) ? [] : [warning(OTHER_SUMMARY)]),
    ...(isUnitSaid ? [body(`The file names no unit of speed. You said: ${unitName(velocityUnit)}.`)] : []),
    ...sessionNoteLines(imported),
  ];
}

export function garminRoundLines(round: GarminShotViewRound, unit: VelocityUnit): GarminRoundLines {
  const bore = (flag: boolean | null) => (flag === null ? '—' : flag ? 'YES' : 'NO');
  // Trimmed because a column that names no unit in brackets gives an empty one: “7.2 N⋅s”, but
  // “7.2” alone.
  const figure = (value: number | null, unitText: string) => `${orDash(value)} ${unitText}`.trim();
  return {
    key: round.physicalRoundId,
    title: `#${round.shotNumber} · ${orDash(round.velocitySource)} ${unitName(unit)}`,
    meta: `${round.time || 'TIME NOT RECORDED'} · CLEAN BORE ${bore(round.cleanBore)} · COLD BORE ${bore(round.coldBore)}`,
    lines: [
      muted(
        `Δ AVG ${orDash(round.deltaAverageSource)} · KE ${figure(round.kineticEnergy, round.kineticEnergyUnit)} · PF ${figure(round.powerFactor, round.powerFactorUnit)}`,
      ),
      ...(round.notes ? [body(round.notes)] : []),
      ...(round.isStatisticalOutlier
        ? [warning(`REVIEW FLAG ONLY — ${round.statisticalReviewReasons.join('; ')}`)]
        : []),
    ],
  };
}

/** Another chronograph's file is read alike, and called none of Garmin's. */
export const deviceOfRounds = ({ isOfOtherDevice }: GarminShotViewImport): 'GARMIN ' | '' =>
  isOfOtherDevice ? '' : 'GARMIN ';

/** What a saved session's card tells of its rounds: each velocity as its owner has corrected it. */
export function garminEvidenceLines(imported: GarminShotViewImport, session: Velocities): StatusLine[] {
  const { parserManifest, statistics, rounds } = imported;
  const corrected = asCorrected(session);
  // A correction is found by position, which holds while the session's raw velocity at this place
  // equals the file's. Where they differ, or the session has no raw velocities, the file's own
  // speed is shown.
  const byNow = (fps: number | null, place: number) =>
    session.rawVelocitiesFps?.[place] === fps ? corrected[place] : fps;
  return [
    ...sessionNoteLines(imported),
    quiet(`Source SHA-256 ${parserManifest.sourceSha256} · ${statistics.roundCount} physical round(s)`),
    ...rounds.map(({ shotNumber, velocityFps, notes, isStatisticalOutlier }, place) =>
      body(
        [
          `#${shotNumber}`,
          `${byNow(velocityFps, place)?.toFixed(1) ?? '—'} fps`,
          ...(notes ? [notes] : []),
          ...(isStatisticalOutlier ? ['REVIEW FLAG RETAINED'] : []),
        ].join(' · '),
      ),
    ),
  ];
}

/**
 * The source hash tells which file it was; the model's tells what was read from it, so another
 * reading of the same file shows here.
 */
export const garminParserLine = ({ parserManifest }: GarminShotViewImport): StatusLine =>
  quiet(
    `Parser ${parserManifest.parserId} v${parserManifest.semanticVersion} · model SHA-256 ${parserManifest.parsedModelSha256}`,
  );
