import type { CompleteLabradarImport } from '../../chronograph/labradar/labradar-types';
import { isRecord } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import type { DevelopmentRun } from '../model/records/run-types';
import {
  type ChronographReview,
  createDevelopmentChronographImport,
  type DevelopmentChronographImport,
  reviewDevelopmentChronographMapping,
  roundIdOf,
  sessionMark,
} from './chronograph-import';
import type { RunDraft } from './draft';
import { typedVelocities } from './velocities';

/** What the owner said of single rounds: the test point that each belongs to, or null for none. */
export type RoundChoices = Readonly<Record<string, string | null>>;

export interface SharedRound {
  id: string;
  velocityFps: number | null;
  /** Null while it belongs to none. */
  testPointId: string | null;
  review: ChronographReview;
  /** It is a shot by now, of this run or of another one. */
  isCounted: boolean;
}

/** The session that a piece of evidence keeps; null for any other evidence. */
function sessionIn({ kind, payload }: EvidenceEnvelope): DevelopmentChronographImport | null {
  const isSession =
    kind === 'chronograph_import' && Array.isArray(payload.mappings) && isRecord(payload.completeImport);
  return isSession ? (payload as unknown as DevelopmentChronographImport) : null;
}

const isOfSession = (session: DevelopmentChronographImport | null, importData: CompleteLabradarImport) =>
  session !== null && sessionMark(session.completeImport) === sessionMark(importData);

/** A session as it was reviewed for the run last, or as new to it. It may have gone on since. */
export function sessionOfRun(
  run: DevelopmentRun,
  importData: CompleteLabradarImport,
  evidence: readonly EvidenceEnvelope[],
): DevelopmentChronographImport {
  const [last] = evidence
    .filter((each) => each.runId === run.id && isOfSession(sessionIn(each), importData))
    .sort((a, b) => compareText(b.createdAt, a.createdAt));
  const known = last && sessionIn(last);
  if (known?.sourceSetSha256 === importData.parserManifest.sourceSetSha256) return known;
  const session = createDevelopmentChronographImport({ run, importData });
  if (!known) return session;
  const reviewed = new Map(known.mappings.map((mapping) => [mapping.physicalRoundId, mapping]));
  const mappings = session.mappings.map((mapping) => reviewed.get(mapping.physicalRoundId) ?? mapping);
  return { ...session, id: known.id, mappings };
}

/** The rounds that are shots by now, each with its test point in this run; null in another one. */
type CountedRounds = ReadonlyMap<string | null, string | null>;

export function countedRounds(
  run: DevelopmentRun,
  session: DevelopmentChronographImport,
  { evidence, runs }: { evidence: readonly EvidenceEnvelope[]; runs: readonly DevelopmentRun[] },
): CountedRounds {
  const sessions = evidence.map(sessionIn).filter((each) => isOfSession(each, session.completeImport));
  const ids = new Set<string | null | undefined>([session.id, ...sessions.map((each) => each?.id)]);
  return new Map(
    runs.flatMap(({ id, results }) =>
      results.flatMap(({ testPointId, shots }) =>
        shots
          .filter(({ velocitySourceReference }) => ids.has(velocitySourceReference))
          .map((shot) => [shot.velocitySourceObservationId, id === run.id ? testPointId : null] as const),
      ),
    ),
  );
}

/**
 * Gives each test point, in their order, the rounds that it still lacks. Where the owner put a round, those after it
 * go on.
 */
export function shareOut(
  run: DevelopmentRun,
  session: DevelopmentChronographImport,
  counted: CountedRounds,
  choices: RoundChoices,
  typed: RunDraft['velocities'],
): SharedRound[] {
  const { results, intendedSampleCountsByTestPoint: intended } = run;
  const lacking = results.map(({ id, testPointId, shots }) => {
    const measured = shots.filter(({ velocityFps }) => velocityFps !== null).length;
    return (intended[testPointId] ?? 0) - measured - typedVelocities(typed[id]).length;
  });
  const leftOut = new Set(
    session.mappings
      .filter(({ review }) => review === 'rejected')
      .map(({ physicalRoundId }) => physicalRoundId),
  );
  let place = 0;
  return session.completeImport.shots.map((shot) => {
    const id = roundIdOf(shot);
    const isCounted = counted.has(id);
    const at = (testPointId: string | null, review: ChronographReview): SharedRound => ({
      id,
      velocityFps: shot.v0Fps,
      testPointId,
      review,
      isCounted,
    });
    if (isCounted) return at(counted.get(id) ?? null, 'confirmed');
    const choice = choices[id] ?? (id in choices || leftOut.has(id) ? null : undefined);
    if (choice === null) return at(null, 'rejected');
    const chosen = results.findIndex(({ testPointId }) => testPointId === choice);
    if (chosen >= 0) place = chosen;
    else while (place < results.length && lacking[place]! <= 0) place += 1;
    if (place < results.length) lacking[place]! -= 1;
    const point = results[place];
    return point ? at(point.testPointId, 'confirmed') : at(null, 'unreviewed');
  });
}

/** The session as it is to be applied. What is counted already stays as it was reviewed then. */
export const reviewedSession = (
  { results }: DevelopmentRun,
  session: DevelopmentChronographImport,
  rounds: readonly SharedRound[],
): DevelopmentChronographImport => {
  const testPointIds = results.map(({ testPointId }) => testPointId);
  return rounds
    .filter(({ isCounted }) => !isCounted)
    .reduce(
      (reviewed, { id, testPointId, review }) =>
        reviewDevelopmentChronographMapping(reviewed, id, testPointId, review, testPointIds),
      session,
    );
};
