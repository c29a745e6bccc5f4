import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { firedAt } from '../calibration/ledger/ledger-time';
import type { UsedSolutionShotEvent } from '../calibration/ledger/ledger-types';
import { currentCalibrationProfileHead } from '../calibration/ledger/profile-versions';
import { flightLedger } from '../calibration/shots/flight-ledger';
import { isSameRound } from '../calibration/shots/same-round';
import { isSameSighting, lastShotWithOther, sightingOf } from '../calibration/shots/sighting';
import { provenSince, type ZeroResult, zeroResults } from '../calibration/shots/zero-results';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import type { LoadProfile } from '../records/record-types';
import { firingContext } from './firing-context';

/**
 * What is known of a solution's load at the zero that its clicks count from. A rifle is zeroed with one load; another one
 * often hits elsewhere there, and then misses by the same angle at every distance.
 */
export type ZeroOfLoad =
  | { state: 'hits'; since: string }
  | { state: 'misses'; result: ZeroResult }
  | { state: 'unknown'; hitting: readonly LoadProfile[] };

/** Null where there is nothing to say: the rifle has no other load, or shots at a distance have proven this one since. */
export function zeroOfLoad(document: LocalData, solution: BallisticSolution): ZeroOfLoad | null {
  if (solution.calibrationAdjustment) return null;
  const since = zeroedAt(document, solution);
  const hitsOf = hitsAtZero(document, solution, since);
  const known = hitsOf(solution.loadId);
  const calibratedAt = calibrationOf(document, solution);
  const miss = known?.state === 'misses' ? known.result : undefined;
  const settledAt = [calibratedAt, miss ? provenSince(flightLedger(document), miss) : ''].sort().at(-1)!;
  if (settledAt > since) return miss ? missBeside(settledAt, miss) : null;
  if (known && known.state !== 'unknown') return known;
  const ofRifle = document.loads.filter(
    (load) => load.rifleId === solution.rifleId && isPersonalItemVisible(load),
  );
  const isThis = ({ id }: LoadProfile) => id === solution.loadId;
  const others = ofRifle.filter((load) => !isThis(load));
  // With another scope, even the only load hits elsewhere.
  const isProven = since === '' && (others.length === 0 || ofRifle.find(isThis)?.verified);
  if (isProven && !known) return null;
  return { state: 'unknown', hitting: others.filter(({ id }) => hitsOf(id)?.state === 'hits') };
}

/** When the calibration was applied that the solution's load is fired with; empty without one. */
function calibrationOf(document: LocalData, { rifleId, loadId }: BallisticSolution): string {
  const { activeLoad, calibratedLoad } = firingContext(document);
  if (activeLoad?.id !== loadId || calibratedLoad === activeLoad) return '';
  return currentCalibrationProfileHead(document.calibration, rifleId, loadId)?.createdAt ?? '';
}

/** A calibration makes up for what its load missed in height before, a later hit disproves it, and neither tells of what it misses sideways. */
function missBeside(settledAt: string, result: ZeroResult): ZeroOfLoad | null {
  const { elevation, wind } = result.missingClicks;
  const missingClicks = { elevation: result.shot.usedAt > settledAt ? elevation : 0, wind };
  return missingClicks.elevation === 0 && wind === 0
    ? null
    : { state: 'misses', result: { ...result, missingClicks } };
}

/** The shot that says so where a load misses at the zero. */
export function missedZeroShot(
  document: LocalData,
  solution: BallisticSolution,
): UsedSolutionShotEvent | undefined {
  const zero = zeroOfLoad(document, solution);
  return zero?.state === 'misses' ? zero.result.shot : undefined;
}

/** Since when the rifle can have its zero, by its owner's word or its scope: what was shot before says nothing of clicks now. */
export function zeroedAt(
  document: Pick<LocalData, 'zeroings' | 'calibration' | 'rifles'>,
  solution: BallisticSolution,
): string {
  const { rifleId } = solution;
  const said = document.zeroings.find((zeroing) => zeroing.isNew && zeroing.rifleId === rifleId)?.at ?? '';
  const shot = lastShotWithOther(document.calibration, rifleId, sightingOf(document, solution));
  return [said, shot].sort().at(-1) ?? '';
}

/**
 * What was last found out with each load since the scope was zeroed, by a result or by the owner's word. Another powder or
 * charge than was shot may hit elsewhere.
 */
function hitsAtZero(document: LocalData, solution: BallisticSolution, since: string) {
  const sighting = sightingOf(document, solution);
  const results = zeroResults(flightLedger(document), solution.rifleId, sighting).filter(
    ({ shot }) => shot.usedAt > since,
  );
  return (wantedId: string): ZeroOfLoad | null => {
    const result = results.findLast(({ shot }) => shot.snapshot.load.id === wantedId);
    const word = document.zeroings.find(
      (said) =>
        said.rifleId === solution.rifleId &&
        said.loadId === wantedId &&
        said.at >= since &&
        isSameSighting(said, sighting),
    );
    const isWord = word && word.at > (result?.shot.usedAt ?? '');
    const load = document.loads.find(({ id }) => id === wantedId);
    const then = isWord ? word.round : result?.shot.snapshot.load;
    if (load && then && !isSameRound(then, load)) return { state: 'unknown', hitting: [] };
    if (isWord) return { state: 'hits', since: word.at };
    if (!result) return null;
    const { elevation, wind } = result.missingClicks;
    return elevation === 0 && wind === 0
      ? { state: 'hits', since: firedAt(result.shot) }
      : { state: 'misses', result };
  };
}
