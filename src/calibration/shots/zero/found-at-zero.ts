import { isHitAtZero } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import { firedAt } from '../../../records/shot-time';
import { justBefore } from '../../../shared/times';
import { asKnownNow, flightLedger } from '../flight-ledger';
import { isSameLoad, isSameRound, type Round } from '../learned/same-round';
import { isSameSighting, lastShotWithOther, sightingOf, type ZeroedPair } from '../scope/sighting';
import { isKnockedBesideOther } from './beside-other-load';
import { firstSinceKnock } from './first-since-knock';
import { knownZeroing, rifleOf, saidZeroing, zeroedAt, zeroSaidAt } from './last-zeroed';
import { isSaidByWrong } from './said-by-result';
import { knownZeroings, type Zeroed } from './shown-zeroings';
import {
  hadMissedAlike,
  hitFartherUntil,
  isApartAtZero,
  resultsAtZero,
  togetherAtZero,
  type ZeroResult,
  zeroResults,
} from './zero-results';
import { isSaidOf, isSaidSince, type SeenTurn, timesSet, toldZeroings, type Zeroing } from './zeroing';

type Held = Zeroed & Pick<LocalData, 'loads'>;

export interface HitAtZero {
  state: 'hits';
  since: string;
  /** Its place in the history: only the day of an old shot may be known. */
  at: string;
  distanceM: number;
  /** By its owner's word; otherwise a shot has shown it. */
  isSaid: boolean;
  saidBy?: string;
  /** The group that has shown it; it may have gone beside the middle by a little. */
  result?: ZeroResult;
}

/** By shots and words of this account. */
export type FoundAtZero =
  | HitAtZero
  | {
      state: 'unknown';
      isSaidByWrong?: boolean;
      /** It went beside in a wind that nobody entered, at the right height. */
      inOpenWind?: ZeroResult;
      /** That was of another powder, charge or bullet. */
      isOtherRound?: boolean;
      /** It did hit there, and shots since speak for a scope that was turned: nobody says whether it was. */
      hit?: HitAtZero;
      turn?: SeenTurn;
    }
  | {
      state: 'misses';
      result: ZeroResult;
      /** Another load of the rifle had hit, and misses since: whatever was said, the scope may have been moved. */
      turn?: SeenTurn;
      /** Until then this load had hit, at the zero or farther away: the scope may have been knocked since, or zeroed otherwise. */
      hitUntil?: string;
    };

/**
 * The last result that no word on the zero was said after. One that the phone of a word may not have known of still tells of a
 * miss. A hit of that time confirms nothing: the scope may have been turned since.
 */
function lastSince(
  results: readonly ZeroResult[],
  words: readonly Zeroing[],
  all: readonly Zeroing[],
): ZeroResult | undefined {
  // On another phone, somebody may have said later that the scope wasn't zeroed since: then nobody knows.
  const isContradicted = (word: Zeroing, { observation }: ZeroResult) =>
    all.some(({ stillMisses, at }) => stillMisses === observation.id && at > word.at);
  const since = results.filter(
    (result) => !words.some((word) => isSaidSince(word, result.shot) && !isContradicted(word, result)),
  );
  const last = togetherAtZero(since);
  return last && isHitAtZero(last.missingClicks) && words.some(({ at }) => at > last.shot.usedAt)
    ? undefined
    : last;
}

/** Those at this zero since the rifle was last shot with another scope. */
function resultsWithScope(document: Held, solution: ZeroedPair): ZeroResult[] {
  const { rifleId } = solution;
  const sighting = sightingOf(document, solution);
  const otherShotAt = lastShotWithOther(asKnownNow(document, document.calibration), rifleId, sighting);
  return zeroResults(flightLedger(document), rifleId, sighting).filter(
    ({ shot }) => shot.usedAt > otherShotAt,
  );
}

/** What speaks for a scope that was knocked: it is off for all loads of its rifle, also for one that was never shot there. */
export const lastKnock = (document: Held, solution: ZeroedPair): SeenTurn | undefined =>
  knockedSince(document, solution, resultsWithScope(document, solution), '');

/**
 * What was last found out with each load since somebody said that the scope was zeroed, by a result or by the owner's word.
 * Another powder or charge than was shot may hit elsewhere.
 */
export function foundAtZero(document: Held, solution: ZeroedPair): (loadId: string) => FoundAtZero | null {
  const sighting = sightingOf(document, solution);
  const set = saidZeroing(document, solution);
  const since = zeroSaidAt(document, solution);
  const results = resultsWithScope(document, solution);
  const shown = (hit: HitAtZero): FoundAtZero => {
    const turn = turnSince(document, solution, results, hit);
    return turn ? { state: 'unknown', hit, turn } : hit;
  };
  /** The last word and result on a load's zero, of all that was its ammunition or only of these rounds. */
  const lastOf = (wantedId: string, isMeant: (then: Partial<Round>) => boolean) => {
    const word = toldZeroings(document).findLast(
      (said) =>
        said.rifleId === solution.rifleId &&
        said.loadId === wantedId &&
        said.at >= since &&
        isSameSighting(said, sighting) &&
        isMeant(said.round ?? {}),
    );
    const result = lastSince(
      results.filter(({ shot: { snapshot } }) => snapshot.load.id === wantedId && isMeant(snapshot.load)),
      [set, word].filter((said) => said !== undefined),
      toldZeroings(document),
    );
    return word || result ? { word, result } : undefined;
  };
  return (wantedId) => {
    const load = document.loads.find(({ id }) => id === wantedId);
    // What it had in between takes nothing from what it has again.
    const ofRound = load && lastOf(wantedId, (then) => isSameRound(then, load));
    const { word, result } = ofRound ?? lastOf(wantedId, () => true) ?? {};
    const isWord = word && !result;
    const then = isWord ? word.round : result?.shot.snapshot.load;
    if (load && then && !isSameRound(then, load)) return { state: 'unknown', isOtherRound: true };
    if (isWord) {
      return isSaidByWrong(document.calibration, word)
        ? { state: 'unknown', isSaidByWrong: true }
        : shown(hitOfWord(word));
    }
    if (!result) return null;
    const { elevation, isWindOpen } = result.missingClicks;
    if (isWindOpen && elevation === 0) return { state: 'unknown', inOpenWind: result };
    if (!isHitAtZero(result.missingClicks)) {
      const turn = knockedSince(document, solution, results, result.shot.usedAt);
      const hitUntil = lastHitUntil(document, solution, results, result);
      return { state: 'misses', result, ...(turn && { turn }), ...(hitUntil && { hitUntil }) };
    }
    return shown(hitOfShot(result));
  };
}

const hitOfWord = ({ at, saidAt = at, zeroDistanceM, saidBy }: Zeroing): HitAtZero => ({
  state: 'hits',
  since: saidAt,
  at,
  distanceM: zeroDistanceM,
  isSaid: true,
  saidBy,
});

function hitOfShot(result: ZeroResult): HitAtZero {
  const { shot, observation } = result;
  return {
    state: 'hits',
    since: firedAt(shot),
    at: shot.usedAt,
    distanceM: shot.target.distanceM,
    isSaid: false,
    saidBy: observation.id,
    result,
  };
}

/** The shots that speak for a scope that was turned after this hit, or was on another rifle. */
function turnSince(
  document: Held,
  solution: ZeroedPair,
  results: readonly ZeroResult[],
  { at }: HitAtZero,
): SeenTurn | undefined {
  const shown = timesSet(knownZeroings(document), rifleOf(document, solution)).find(
    (each) => each.shownBy && each.at > at,
  );
  if (shown?.shownBy) {
    return shown.rifleId === solution.rifleId ? shown.shownBy : { result: shown.shownBy.result };
  }
  return knockedSince(document, solution, results, at);
}

/** A load that had hit at this zero, or missed by as much as one must beside another, and misses there since. */
function knockedSince(
  document: Held,
  solution: ZeroedPair,
  results: readonly ZeroResult[],
  at: string,
): SeenTurn | undefined {
  const lastOfLoads = new Map(results.map((result) => [result.shot.snapshot.load.id, result]));
  const set = saidZeroing(document, solution);
  const knocked = [...lastOfLoads.values()].find(
    (miss) =>
      miss.shot.usedAt > at &&
      (lastHitBefore(document, solution, results, miss) !== '' ||
        (!!set && isKnockedBesideOther(document, solution, set, miss))),
  );
  return knocked && { result: knocked, isKnocked: true };
}

const turnedAt = (document: Held, solution: ZeroedPair): string => knownZeroing(document, solution)?.at ?? '';

/** When a load that misses was last known to hit there before with this scope, and since that was last turned; empty where it wasn't. */
function lastHitBefore(
  document: Held,
  solution: ZeroedPair,
  results: readonly ZeroResult[],
  miss: ZeroResult,
): string {
  const since = turnedAt(document, solution);
  const sighting = sightingOf(document, solution);
  const { usedAt, snapshot } = miss.shot;
  const { rifle, load } = snapshot;
  const isOfThis = (said: Zeroing) =>
    said.rifleId === rifle.id && isSaidOf(said, load) && isSameSighting(said, sighting);
  // A load that misses as it did before somebody zeroed the scope hasn’t hit in between, whatever they said.
  const isMissedAnew = ({ at }: Zeroing) => {
    const before = results.findLast(({ shot }) => isSameLoad(shot, miss.shot) && shot.usedAt < at);
    return isBeyond(miss, undefined, before);
  };
  const words = toldZeroings(document)
    .filter((said) => isOfThis(said) && isMissedAnew(said))
    .map(({ at }) => at);
  const hits = results.flatMap((result) => {
    const { shot, missingClicks } = result;
    return isSameLoad(shot, miss.shot) && isHitAtZero(missingClicks) && isBeyond(miss, result)
      ? shot.usedAt
      : [];
  });
  const isBefore = (at: string) => at >= since && at < usedAt;
  return [...words, ...hits].filter(isBefore).sort().at(-1) ?? '';
}

/** Until when a load that misses had hit, there or farther away; empty where nothing speaks for that. */
function lastHitUntil(
  document: Held,
  solution: ZeroedPair,
  results: readonly ZeroResult[],
  miss: ZeroResult,
): string {
  const zeroed = zeroedAt(document, solution);
  const hitAt = lastHitBefore(document, solution, results, miss);
  const isBefore = ({ shot }: ZeroResult) =>
    isSameLoad(shot, miss.shot) && shot.usedAt > zeroed && shot.usedAt < miss.shot.usedAt;
  const ledger = flightLedger(document);
  // What had missed before is known to fly so, wherever it hits.
  const isKnown = results.some(isBefore) || hadMissedAlike(ledger, miss, zeroed);
  if (!hitAt && (isKnown || !isBeyond(miss))) return '';
  const hitUntil = hitAt || hitFartherUntil(ledger, miss, zeroed);
  return hitUntil && justBefore(firstSinceKnock(ledger, miss, hitUntil));
}

/**
 * A hit may have been nearly a miss. Only what no chance brings together with one speaks for a scope that was moved in between, and not what
 * the load had missed by `before` that.
 */
function isBeyond(miss: ZeroResult, hit?: ZeroResult, before?: ZeroResult): boolean {
  const { elevation, wind, isWindOpen } = miss.missingClicks;
  const isApart = (turret: 'elevation' | 'wind') =>
    isApartAtZero(turret, miss, hit) && (!before || isApartAtZero(turret, miss, before));
  return (elevation !== 0 && isApart('elevation')) || (wind !== 0 && !isWindOpen && isApart('wind'));
}

/** What was last found out of the load at any zero of its rifle, if that was a hit. */
export function lastHit(document: Held, { rifleId, loadId }: ZeroedPair): HitAtZero | undefined {
  const word = toldZeroings(document).findLast((said) => said.rifleId === rifleId && said.loadId === loadId);
  const result = resultsAtZero(flightLedger(document)).findLast(
    ({ shot: { snapshot } }) => snapshot.rifle.id === rifleId && snapshot.load.id === loadId,
  );
  if (word && word.at > (result?.shot.usedAt ?? '')) return hitOfWord(word);
  return result && isHitAtZero(result.missingClicks) ? hitOfShot(result) : undefined;
}

/** When any load of a rifle was last known to hit at its zero, by a shot or its owner’s word: the scope was not off by then. Empty where none was. */
export function lastHitWithAny(document: Held, solution: ZeroedPair): string {
  const sighting = sightingOf(document, solution);
  const words = toldZeroings(document)
    .filter((said) => said.rifleId === solution.rifleId && said.loadId && isSameSighting(said, sighting))
    .map(({ at, saidAt = at }) => saidAt);
  const hits = resultsWithScope(document, solution)
    .filter(({ missingClicks }) => isHitAtZero(missingClicks))
    .map(({ shot }) => firedAt(shot));
  return [...words, ...hits].sort().at(-1) ?? '';
}
