import { type Barrelled, barrelsAt, type ShotTime, type ShotWith } from '../../../records/rifle/barrel';
import { remembered } from '../../../shared/remembered';
import { countedRuns } from '../evidence/taken-back';
import type { DevelopmentDisposition, EvidenceEnvelope } from '../records/evidence-types';
import type { RifleProjectileProfile } from '../records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import { dayOrMoment } from '../runs/stored-time';
import { holdsResult } from './run-evidence';

// A rifle may get another barrel between two runs, or in the middle of one. The same rounds have another velocity then, and other groups.
// Nobody is asked for the barrel: when something was shot decides, so that it comes out right whenever and wherever either was entered.

/** What tells with which barrel something was shot. */
export interface KnownOfBarrels {
  profiles?: readonly Pick<RifleProjectileProfile, 'id' | 'rifle'>[];
  rifles?: readonly (Barrelled & { id: string })[];
  evidence?: readonly EvidenceEnvelope[];
}

export interface LeftOutResult {
  run: DevelopmentRun;
  result: DevelopmentPointResult;
  /** Otherwise it may have been shot with either barrel. */
  isCertain: boolean;
}

export interface OneBarrel {
  /** As they are counted, without what was shot with another barrel. */
  runs: readonly DevelopmentRun[];
  /** With which all of it may have been shot. */
  barrels: readonly ShotWith[];
  leftOut: readonly LeftOutResult[];
}

/** A shot that was typed has its own piece of evidence, from when it was saved. */
const savedTimes = remembered(
  (evidence: readonly EvidenceEnvelope[]): ReadonlyMap<string, string> =>
    new Map(evidence.map(({ id, createdAt }) => [id, createdAt])),
);

const NOT_KEPT: readonly EvidenceEnvelope[] = [];

/** When the shots of a result may have been fired. */
export function timesOf(
  { shotAt, createdAt: since, updatedAt }: DevelopmentRun,
  { shots, captures, functionObservations }: DevelopmentPointResult,
  evidence: readonly EvidenceEnvelope[],
): ShotTime[] {
  const said = dayOrMoment(shotAt);
  const fired = said ? [] : shots.flatMap(({ firedAt }) => dayOrMoment(firedAt) || []);
  if (fired.length > 0) return fired.map((at) => ({ savedAt: updatedAt, at: [at] }));
  const saved = savedTimes(evidence);
  const measured = shots.filter(({ velocityFps }) => velocityFps !== null);
  const written = (measured.length > 0 ? measured : shots).map(
    ({ id, placedAt }) => saved.get(id) ?? placedAt ?? updatedAt,
  );
  // What is measured again later is still the first group.
  const [first = updatedAt] = [...captures, ...functionObservations].map((each) => each.capturedAt).sort();
  return (written.length > 0 ? written : [first]).map((savedAt) => ({
    savedAt,
    since,
    at: said ? [said] : [],
  }));
}

/** The last of those with which something was surely shot; undefined where that is open everywhere. */
const lastOf = (certain: readonly ShotWith[]): ShotWith | undefined =>
  certain.includes(null)
    ? null
    : [...certain].sort((one, other) => (one!.until < other!.until ? -1 : 1)).at(-1);

type Known = KnownOfBarrels & { dispositions?: readonly DevelopmentDisposition[] };

function rifleOf([run]: readonly DevelopmentRun[], { profiles = [], rifles = [] }: Known) {
  const profile = profiles.find(({ id }) => id === run?.rifleProjectileProfileId);
  return rifles.find(({ id }) => id === profile?.rifle.id);
}

export const hadOtherBarrel = (runs: readonly DevelopmentRun[], known: KnownOfBarrels): boolean =>
  Boolean(rifleOf(runs, known)?.formerBarrels?.length);

/** The runs for whoever compares or sums up their results: those of the last barrel that any of them was shot with. */
export function ofOneBarrel(runs: readonly DevelopmentRun[], known: Known): OneBarrel {
  const { dispositions = [], evidence = NOT_KEPT } = known;
  const counted = countedRuns(runs, dispositions);
  const rifle = rifleOf(runs, known);
  if (!rifle?.formerBarrels?.length) return { runs: counted, barrels: [null], leftOut: [] };
  const shot = counted.flatMap((run) =>
    run.results.filter(holdsResult).map((result) => {
      const barrels = timesOf(run, result, evidence).flatMap((time) => barrelsAt(rifle, time));
      return { run, result, barrels: [...new Set(barrels)] };
    }),
  );
  const last = lastOf(shot.flatMap(({ barrels }) => (barrels.length === 1 ? barrels : [])));
  if (last === undefined) {
    const barrels = [...new Set(shot.flatMap((each) => each.barrels))];
    return { runs: counted, barrels: barrels.length > 0 ? barrels : [null], leftOut: [] };
  }
  const leftOut = shot
    .filter(({ barrels }) => barrels.length > 1 || barrels[0] !== last)
    .map(({ barrels, ...each }) => ({ ...each, isCertain: !barrels.includes(last) }));
  const ids = new Set(leftOut.map(({ result }) => result.id));
  return {
    runs: leftOut.length === 0 ? counted : counted.map((run) => withoutResults(run, ids)),
    barrels: [last],
    leftOut,
  };
}

export const withoutResults = (run: DevelopmentRun, ids: ReadonlySet<string>): DevelopmentRun => ({
  ...run,
  results: run.results.filter(({ id }) => !ids.has(id)),
});
