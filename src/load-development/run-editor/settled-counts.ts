import { grouped } from '../../shared/grouped';
import { preferStored } from '../../shared/prefer-stored';
import { remembered, rememberedFor } from '../../shared/remembered';
import { normalizeDevelopmentRunEvidenceCollections } from '../model/evidence/run-collections';
import {
  mistakenShots,
  resultWithout,
  runWithout,
  sourceOf,
  type TakenBack,
} from '../model/evidence/taken-back';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { countedByHand, shotsAmong } from '../model/runs/shots-among';
import { missedIn, sessionIn } from './chronograph-import';
import { standsAnew } from './said-of-shots';

// Two phones that add and take back shots of one test point have counted them each for itself. No number is right for what both
// have left there: but for what somebody has counted, it follows from the shots.

const sessionsOfRuns = remembered((evidence: readonly EvidenceEnvelope[]) =>
  grouped(
    evidence.flatMap((each) => sessionIn(each) ?? []),
    ({ scope }) => scope.runId,
  ),
);

/** How many were fired at the test point besides those that a chronograph has measured there. */
function missedAt(
  { testPointId, shots }: DevelopmentPointResult,
  sessions: ReturnType<ReturnType<typeof sessionsOfRuns>['get']> = [],
): number {
  const standing = new Set(shots.map(({ velocitySourceReference }) => sourceOf(velocitySourceReference)));
  const missed = new Map<string, number>();
  for (const session of sessions) {
    const { id } = session;
    if (standing.has(id)) missed.set(id, Math.max(missed.get(id) ?? 0, missedIn(session, testPointId)));
  }
  return [...missed.values()].reduce((sum, count) => sum + count, 0);
}

function withSettledCounts(
  run: DevelopmentRun,
  takenBack: TakenBack,
  sessions: Parameters<typeof missedAt>[1],
): DevelopmentRun {
  const results = run.results.map((result) => {
    const { actualShotsFired } = result;
    const standing = resultWithout(result, takenBack);
    const countedShots = countedByHand(result, standing.shots);
    const shots = shotsAmong(standing.shots);
    // In older runs, nobody may have counted them.
    const least = result.countedShots === undefined ? 0 : shots;
    if (least <= actualShotsFired && actualShotsFired <= countedShots) return result;
    const most = Math.max(countedShots, shots + missedAt(standing, sessions));
    const settled = Math.max(least, Math.min(actualShotsFired, most));
    return actualShotsFired === settled ? result : { ...result, actualShotsFired: settled };
  });
  return preferStored(run, { ...run, results: preferStored(run.results, results) });
}

/**
 * Any version of a run as it counts, also one of which the phone hasn't heard the log yet: what stands there anew was taken back
 * before.
 */
export function asCounted(
  stored: DevelopmentRun,
  { evidence, dispositions }: Pick<LoadDevelopmentSnapshot, 'evidence' | 'dispositions'>,
): DevelopmentRun {
  const run = normalizeDevelopmentRunEvidenceCollections(stored);
  const shots = run.results.flatMap((result) => result.shots);
  const replaced = shots.filter((shot) => standsAnew(run, shot)).map(({ id }) => id);
  const takenBack = new Set([...mistakenShots(dispositions), ...replaced]);
  return runWithout(withSettledCounts(run, takenBack, sessionsOfRuns(evidence).get(run.id)), takenBack);
}

type Counted = Pick<LoadDevelopmentSnapshot, 'runs' | 'evidence' | 'dispositions'>;

/** The phone reads its records after each look at the server, and mostly nothing is new. */
const settledRuns = rememberedFor(
  ['runs', 'evidence', 'dispositions'],
  ({ runs, evidence, dispositions }: Counted): DevelopmentRun[] => {
    const takenBack = mistakenShots(dispositions);
    const sessions = sessionsOfRuns(evidence);
    const settled = runs.map((run) => withSettledCounts(run, takenBack, sessions.get(run.id)));
    return preferStored(runs, settled);
  },
);

/** The records with no more shots counted than there are. */
export const withCountsSettled = <Records extends Counted>(records: Records): Records => ({
  ...records,
  runs: settledRuns(records),
});
