import type { LabradarParserManifest, LabradarShot } from '../../chronograph/labradar/labradar-types';
import { isCompleteLabradarImport } from '../../chronograph/labradar/parse-labradar';
import { misreadings, placesLeftOut } from '../../chronograph/left-out';
import type { EvidenceSession } from '../../chronograph/session/evidence-session';
import type { GarminShotViewImport } from '../../chronograph/shotview/shotview-types';
import { isPlausibleVelocity } from '../../chronograph/velocity-filter';
import { weightsIn } from '../../records/charges/numbers/weights-in-words';
import { dayShot } from '../../records/names/session-words';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';

export type MeasuredRound = Pick<
  LabradarShot,
  'physicalRoundId' | 'seriesId' | 'shotId' | 'date' | 'time' | 'v0Fps'
> & {
  readonly notes?: string;
  /** The session's figures do without it. */
  readonly isLeftOut?: true;
  /** No bullet can have that velocity, or it lies far from all others. */
  readonly isMisread?: true;
};

/** What is shared out of a chronograph's file. That of a LabRadar is kept whole, with its traces. */
export interface MeasuredSession {
  readonly source?: 'garmin';
  readonly fileName?: string;
  /** The day of its first round, where its file or its owner names a single one. */
  readonly firedOn?: string;
  /** What the owner calls all of its rounds, where that tells of a weight: it may be their charge. */
  readonly about?: string;
  readonly shots: readonly MeasuredRound[];
  readonly parserManifest: Pick<LabradarParserManifest, 'sourceSetSha256' | 'parsedModelSha256'>;
}

/** Null where not every round is known: older releases kept less, and other files hold only velocities. */
export const measuredSession = remembered((session: ChronographSession): MeasuredSession | null => {
  const { labradarImport, garminShotViewImport: garmin, facts, fileName } = session as EvidenceSession;
  const about = [garmin?.summary?.sessionNote, fileName]
    .map(textOf)
    .find((text) => weightsIn(text).length > 0);
  const measured = isCompleteLabradarImport(labradarImport)
    ? labradarImport
    : garmin?.rounds?.length && garmin.parserManifest
      ? ofGarmin(garmin, facts?.firedOn ?? '')
      : null;
  if (!measured) return null;
  const { acceptedVelocitiesFps } = session;
  const rawVelocitiesFps = measured.shots.map(({ v0Fps }) => v0Fps ?? Number.NaN);
  // The figures of a LabRadar do without these by themselves: here, only what its owner leaves out doesn’t count.
  const strays = measured === labradarImport ? misreadings({ acceptedVelocitiesFps: rawVelocitiesFps }) : [];
  const leftOut = new Set(
    // Older releases kept none.
    acceptedVelocitiesFps?.length
      ? placesLeftOut({ rawVelocitiesFps, acceptedVelocitiesFps }).filter(
          (place) => !strays.includes(rawVelocitiesFps[place]!),
        )
      : [],
  );
  const counting = measured.shots.flatMap(({ v0Fps }, place) => (leftOut.has(place) ? [] : (v0Fps ?? [])));
  const misread = misreadings({ acceptedVelocitiesFps: counting });
  const shots = measured.shots.map((shot, place): MeasuredRound => {
    const round = withPossibleVelocity(shot);
    if (round.v0Fps !== null && leftOut.has(place)) return { ...round, isLeftOut: true };
    return round !== shot || misread.includes(round.v0Fps!) ? { ...round, isMisread: true } : round;
  });
  const firedOn = dayShot(session);
  return {
    ...measured,
    shots,
    ...(fileName && { fileName }),
    ...(firedOn && { firedOn }),
    ...(about && { about }),
  };
});

/** The round was fired, and what no bullet can have was misread: its velocity is unknown. */
const withPossibleVelocity = (shot: MeasuredRound): MeasuredRound =>
  shot.v0Fps === null || isPlausibleVelocity(shot.v0Fps) ? shot : { ...shot, v0Fps: null };

function ofGarmin({ rounds, parserManifest }: GarminShotViewImport, date: string): MeasuredSession {
  const { sourceSha256, parsedModelSha256 } = parserManifest;
  // Every file numbers its rounds from 1: without a time, only the file itself tells them from another session's.
  const isTimed = Boolean(date && rounds[0]!.time);
  return {
    source: 'garmin',
    shots: rounds.map(({ physicalRoundId, shotNumber, time, velocityFps, notes }) => ({
      physicalRoundId: isTimed ? physicalRoundId : `${sourceSha256.slice(0, 12)}:${physicalRoundId}`,
      seriesId: '',
      shotId: String(shotNumber),
      date,
      time,
      v0Fps: velocityFps,
      ...(notes && { notes }),
    })),
    parserManifest: { sourceSetSha256: sourceSha256, parsedModelSha256 },
  };
}
