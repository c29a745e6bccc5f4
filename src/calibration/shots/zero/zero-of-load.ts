import { isHitAtZero } from '../../../ballistics/missing-at-zero';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile } from '../../../records/record-types';
import { firedAt } from '../../../records/shot-time';
import { rememberedBeside } from '../../../shared/remembered';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { calibratedValues } from '../../profiles/calibrated-values';
import { flightLedger } from '../flight-ledger';
import { isSameRound } from '../learned/same-round';
import { withScopesAsKnown } from '../scope/scope-then';
import { isSameSighting, lastShotWithOther, sightingOf, type ZeroedPair } from '../scope/sighting';
import { isAsBesideOther, type MissBesideOther, missBesideOther } from './beside-other-load';
import { type EndedZero, endedZero, remountedWithLoad } from './ended-zero';
import { isSaidByWrong } from './said-by-result';
import { type SentMiss, type StillSent, sentMissOf, sentZeroOf } from './sent-zero';
import { knownZeroings, wordOnMiss, type Zeroed } from './shown-zeroings';
import {
  disprovedBy,
  flewAsZeroedUntil,
  hadMissedAlike,
  isApartAtZero,
  isSightedSo,
  resultsAtZero,
  togetherAtZero,
  type ZeroResult,
  zeroResults,
} from './zero-results';
import {
  isSaidSince,
  type KnownZeroing,
  type SeenTurn,
  scalesSet,
  timesSet,
  toldZeroings,
  type Zeroing,
} from './zeroing';

/**
 * What is known of a solution's load at the zero that its clicks count from. A rifle is zeroed with one load; another one
 * often hits elsewhere there, and then misses by the same angle at every distance.
 */
export type ZeroOfLoad =
  | HitAtZero
  | {
      state: 'misses';
      result: ZeroResult | SentMiss | MissBesideOther;
      /** The owner’s word that the scope wasn’t zeroed since. */
      word?: Zeroing;
      /** It was known before that shot: the scope is zeroed with another load. */
      isKnownBefore?: boolean;
      /** Until then this load had hit, at the zero or farther away: the scope may have been knocked since, or zeroed otherwise. */
      hitUntil?: string;
    }
  | {
      state: 'unknown';
      hitting: readonly LoadProfile[];
      isSaidByWrong?: boolean;
      /** The rifle on which the scope was zeroed since, or shot. */
      zeroedOn?: OtherRifle;
      /** It went beside in a wind that nobody entered, at the right height. */
      inOpenWind?: ZeroResult;
      /** What was known of it, until the rifle was changed. */
      ended?: EndedZero;
      /** That was of another powder, charge or bullet. */
      isOtherRound?: boolean;
      /** It did hit there, before any of this. */
      hit?: HitAtZero;
      /** Shots since that hit speak for a scope that was turned, and nobody says whether it was. */
      turn?: SeenTurn;
      /** It had missed there, and the scope was knocked since: by how much it misses now, nobody knows. */
      missedBefore?: ZeroResult;
      /** Nothing is known of it here, but to whoever sent the rifle. */
      sent?: StillSent;
    };

/** By shots and words of this account. */
type KnownHere =
  | Exclude<ZeroOfLoad, { state: 'misses' }>
  | {
      state: 'misses';
      result: ZeroResult;
      /** Another load of the rifle had hit, and misses since: whatever was said, the scope may have been moved. */
      turn?: SeenTurn;
      hitUntil?: string;
    };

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

export interface OtherRifle {
  name: string;
  /** The scope is off it by now, and so that zero is none any more. */
  isWithoutIt: boolean;
  at: string;
  /** How that is known: by its owner's word, by a hit there, or only by the scope's place in the records. */
  how: 'zeroed' | 'shot' | 'put';
}

/** All that tells of it. */
type Held = Zeroed & Pick<LocalData, 'loads'>;

/** Null where there is nothing to say: the rifle has no other load, or shots at a distance have proven this one since. */
export const zeroOfLoad = rememberedBeside<Held, ZeroedPair, ZeroOfLoad | null>(
  ['zeroings', 'rifles', 'loads', 'calibration', 'dopeRecords', 'targetPhotoWorkspace'],
  judgedZero,
);

function judgedZero(document: Held, solution: ZeroedPair): ZeroOfLoad | null {
  if (solution.calibrationAdjustment) return null;
  const hitsOf = hitsAtZero(document, solution);
  const known = hitsOf(solution.loadId);
  const sent = known ? null : missOfSender(document, solution);
  if (sent) return sent;
  if (known?.state === 'hits') return known;
  if (known?.state === 'misses' && known.turn) {
    return { state: 'unknown', hitting: [], turn: known.turn, missedBefore: known.result };
  }
  if (known?.state === 'misses') {
    const { result } = known;
    const word = stillMissing(document, solution, result);
    // By that word, what went otherwise farther away is the load's flight.
    const isDisproved = !word && disprovedBy(flightLedger(document), result) !== undefined;
    const set = saidZeroing(document, solution);
    const isKnownBefore = !!set && isAsBesideOther(document, solution, set, result);
    if (!isDisproved && result.shot.usedAt > calibratedAt(document, solution)) {
      return { ...known, word, isKnownBefore };
    }
    // Neither a later hit nor a calibration that made up for the miss tells of what the load misses sideways.
    const missingClicks = { ...result.missingClicks, elevation: 0 };
    if (missingClicks.wind !== 0) return { ...known, result: { ...result, missingClicks }, word };
    if (isDisproved && !missingClicks.isWindOpen) return null;
  }
  const ofRifle = document.loads.filter(
    (load) => load.rifleId === solution.rifleId && isPersonalItemVisible(load),
  );
  const isThis = ({ id }: LoadProfile) => id === solution.loadId;
  const others = ofRifle.filter((load) => !isThis(load));
  // With another scope, or one that was off, even the only load hits elsewhere.
  const isRemounted = remountedWithLoad(document.loads, rifleOf(document, solution)) !== '';
  const isFirstZero = zeroedAt(document, solution) === '' && !isRemounted;
  const isProven = (load: LoadProfile | undefined) => isFirstZero && !!load?.verified;
  const ended = known
    ? undefined
    : endedZero(document, solution, saidZeroing(document, solution), calibratedAt(document, solution));
  const needsNoWord = isProven(ofRifle.find(isThis)) || (isFirstZero && others.length === 0);
  if (!known && !ended && needsNoWord) return null;
  const doesHit = (load: LoadProfile) => {
    const zero = hitsOf(load.id);
    return zero ? zero.state === 'hits' : isProven(load);
  };
  const hitting = others.filter(doesHit);
  const beside = known ? null : missBesideZeroed(document, solution);
  if (beside) return beside;
  return {
    state: 'unknown',
    hitting,
    zeroedOn: otherZeroed(document, solution),
    // Once another load is confirmed, what was changed before is no reason any more.
    ...(hitting.length === 0 && { ended, hit: lastHit(document, solution) }),
    ...(known?.state === 'unknown' && {
      isSaidByWrong: known.isSaidByWrong,
      inOpenWind: known.inOpenWind,
      isOtherRound: known.isOtherRound,
      ...(known.turn && { hit: known.hit, turn: known.turn }),
    }),
    ...(known?.state === 'misses' && known.result.missingClicks.isWindOpen && { inOpenWind: known.result }),
    ...(!known && { sent: sentZeroOf(document, solution, saidZeroing(document, solution)) }),
  };
}

/** A calibration made up for it. */
function missOfSender(document: Held, solution: ZeroedPair): ZeroOfLoad | null {
  const set = saidZeroing(document, solution);
  const result = sentMissOf(sentZeroOf(document, solution, set), solution);
  return set && result ? missSince(document, solution, set, result) : null;
}

/** The scope was turned for another load, and so for this one, too. */
function missBesideZeroed(document: Held, solution: ZeroedPair): ZeroOfLoad | null {
  const set = saidZeroing(document, solution);
  if (!set || set.loadId === solution.loadId) return null;
  const result = missBesideOther(document, solution, set);
  return result ? missSince(document, solution, set, result) : null;
}

/** What nobody has shot here since the scales were set. */
function missSince(
  document: Held,
  solution: ZeroedPair,
  set: Zeroing,
  result: SentMiss | MissBesideOther,
): ZeroOfLoad | null {
  if (set.at <= calibratedAt(document, solution)) return null;
  const word = document.zeroings.findLast(
    ({ stillMisses, at }) => stillMisses === result.loadId && at > set.at,
  );
  return { state: 'misses', result, word };
}

function stillMissing(document: Held, solution: ZeroedPair, last: ZeroResult): Zeroing | undefined {
  const since = zeroedAt(document, solution);
  if (since > last.shot.usedAt) return undefined;
  const results = zeroResults(flightLedger(document), solution.rifleId, sightingOf(document, solution));
  return wordOnMiss(document.zeroings, results, last, since);
}

/** Until when what the load missed by is part of the calibration that it is fired with; empty without one. */
function calibratedAt({ rifles, loads, calibration }: Held, { rifleId, loadId }: ZeroedPair): string {
  const rifle = rifles.find(({ id }) => id === rifleId);
  const load = loads.find(({ id }) => id === loadId);
  if (!rifle || !load) return '';
  return calibratedValues(calibration, rifle, load).lastShotAt;
}

/**
 * Whether a miss at the zero is still one, by its owner’s word: that the scope wasn’t zeroed since, or with which other load it was. Whoever sees
 * a miss there zeroes the scope next, and may not have said so yet.
 */
export const isStanding = ({
  word,
  isKnownBefore = false,
  result,
}: Extract<ZeroOfLoad, { state: 'misses' }>): boolean => !!word || isKnownBefore || 'zeroedWith' in result;

export function missAtZeroOf(document: Held, solution: ZeroedPair): ZeroResult | undefined {
  const zero = zeroOfLoad(document, solution);
  return zero?.state === 'misses' && 'shot' in zero.result ? zero.result : undefined;
}

/** The miss at a zero, of now or before, that is told beside all clicks of a load. */
export function missToldAtZero(zero: ZeroOfLoad | null): ZeroResult | undefined {
  if (zero?.state === 'misses') return 'shot' in zero.result ? zero.result : undefined;
  return zero?.state === 'unknown' ? (zero.inOpenWind ?? zero.ended?.miss) : undefined;
}

/** Whether results with any load of the rifle count from this zero: a scope that was turned ends them all. */
export function hasResultsSinceZeroed(document: Held, solution: ZeroedPair): boolean {
  const { rifleId } = solution;
  const ledger = flightLedger(document);
  const since = zeroSaidAt(document, solution);
  const sighting = sightingOf(document, solution);
  const isStillLoaded = ({ snapshot }: UsedSolutionShotEvent) =>
    document.loads.some(
      (load) =>
        load.id === snapshot.load.id && isPersonalItemVisible(load) && isSameRound(snapshot.load, load),
    );
  return ledger.shotEvents.some(
    (shot) =>
      shot.usedAt > since &&
      isSightedSo(shot, rifleId, sighting) &&
      isStillLoaded(shot) &&
      !!effectiveObservationForShot(ledger, shot.id)?.observedCorrection,
  );
}

/** Since when the rifle surely has its zero: what was shot before may count from another one. */
export const zeroedAt = (document: Zeroed, solution: ZeroedPair): string =>
  lastOf(knownZeroing(document, solution), document, solution);

/** The same sideways: what missed only up or down speaks for a scope that was turned up or down. */
export const zeroedSidewaysAt = (document: Zeroed, solution: ZeroedPair): string => {
  const words = knownZeroings(document).filter(({ shownBy }) => shownBy?.missed?.missingClicks.wind !== 0);
  return lastOf(scalesSet(words, rifleOf(document, solution)), document, solution);
};

/** Since when what loads did at the zero counts, as long as nobody says that the scope was turned. */
export const zeroSaidAt = (document: Zeroed, solution: ZeroedPair): string =>
  lastOf(saidZeroing(document, solution), document, solution);

function lastOf(zeroing: Zeroing | undefined, document: Zeroed, solution: ZeroedPair): string {
  const shot = lastShotWithOther(
    withScopesAsKnown(document, document.calibration),
    solution.rifleId,
    sightingOf(document, solution),
  );
  return [zeroing?.at ?? '', shot].sort().at(-1) ?? '';
}

const rifleOf = ({ rifles }: Pick<LocalData, 'rifles'>, { rifleId }: Pick<ZeroedPair, 'rifleId'>) =>
  rifles.find(({ id }) => id === rifleId) ?? { id: rifleId };

const saidZeroing = (document: Zeroed, solution: ZeroedPair): KnownZeroing | undefined =>
  scalesSet(toldZeroings(document), rifleOf(document, solution));

const knownZeroing = (document: Zeroed, solution: ZeroedPair): KnownZeroing | undefined =>
  scalesSet(knownZeroings(document), rifleOf(document, solution));

/** The other rifle that this one's scope was last zeroed on, as far as words and shots tell; undefined if it was this one. */
function otherZeroed(document: Held, solution: ZeroedPair): OtherRifle | undefined {
  const set = knownZeroing(document, solution);
  if (!set || set.rifleId === solution.rifleId) return undefined;
  const rifle = document.rifles.find(({ id }) => id === set.rifleId);
  return {
    name: rifle?.name ?? 'another rifle',
    isWithoutIt: !rifle?.componentAttachments.some(({ componentId }) => componentId === set.scopePart),
    at: set.at,
    how: set.shownBy || set.isSeen ? 'shot' : set.isPutOn ? 'put' : 'zeroed',
  };
}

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

/**
 * What was last found out with each load since somebody said that the scope was zeroed, by a result or by the owner's word.
 * Another powder or charge than was shot may hit elsewhere.
 */
function hitsAtZero(document: Held, solution: ZeroedPair): (loadId: string) => KnownHere | null {
  const sighting = sightingOf(document, solution);
  const set = saidZeroing(document, solution);
  const since = zeroSaidAt(document, solution);
  const otherShotAt = lastShotWithOther(
    withScopesAsKnown(document, document.calibration),
    solution.rifleId,
    sighting,
  );
  const results = zeroResults(flightLedger(document), solution.rifleId, sighting).filter(
    ({ shot }) => shot.usedAt > otherShotAt,
  );
  const shown = (hit: HitAtZero): KnownHere => {
    const turn = turnSince(document, solution, results, hit);
    return turn ? { state: 'unknown', hitting: [], hit, turn } : hit;
  };
  return (wantedId) => {
    const word = toldZeroings(document).findLast(
      (said) =>
        said.rifleId === solution.rifleId &&
        said.loadId === wantedId &&
        said.at >= since &&
        isSameSighting(said, sighting),
    );
    const result = lastSince(
      results.filter(({ shot }) => shot.snapshot.load.id === wantedId),
      [set, word].filter((said) => said !== undefined),
      document.zeroings,
    );
    const isWord = word && !result;
    const load = document.loads.find(({ id }) => id === wantedId);
    const then = isWord ? word.round : result?.shot.snapshot.load;
    if (load && then && !isSameRound(then, load))
      return { state: 'unknown', hitting: [], isOtherRound: true };
    if (isWord) {
      return isSaidByWrong(document.calibration, word)
        ? { state: 'unknown', hitting: [], isSaidByWrong: true }
        : shown(hitOfWord(word));
    }
    if (!result) return null;
    const { elevation, isWindOpen } = result.missingClicks;
    if (isWindOpen && elevation === 0) return { state: 'unknown', hitting: [], inOpenWind: result };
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

/** A load that had hit at this zero, and misses there since. */
function knockedSince(
  document: Held,
  solution: ZeroedPair,
  results: readonly ZeroResult[],
  at: string,
): SeenTurn | undefined {
  const lastOfLoads = new Map(results.map((result) => [result.shot.snapshot.load.id, result]));
  const knocked = [...lastOfLoads.values()].find(
    (miss) => miss.shot.usedAt > at && lastHitBefore(document, solution, results, miss) !== '',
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
    said.rifleId === rifle.id && said.loadId === load.id && isSameSighting(said, sighting);
  const words = isBeyond(miss)
    ? toldZeroings(document)
        .filter(isOfThis)
        .map(({ at }) => at)
    : [];
  const hits = results.flatMap((result) => {
    const { shot, missingClicks } = result;
    const isOfLoad = shot.snapshot.load.id === load.id && isSameRound(shot.snapshot.load, load);
    return isOfLoad && isHitAtZero(missingClicks) && isBeyond(miss, result) ? shot.usedAt : [];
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
    shot.snapshot.load.id === miss.shot.snapshot.load.id &&
    shot.usedAt > zeroed &&
    shot.usedAt < miss.shot.usedAt;
  const ledger = flightLedger(document);
  // What had missed before is known to fly so, wherever it hits.
  const isKnown = results.some(isBefore) || hadMissedAlike(ledger, miss, zeroed);
  if (!hitAt && (isKnown || !isBeyond(miss))) return '';
  const until = flewAsZeroedUntil(ledger, miss, hitAt || zeroed);
  return hitAt || until > zeroed ? until : '';
}

/** A hit may have been nearly a miss. Only what no chance brings together with one speaks for a scope that was moved in between. */
function isBeyond(miss: ZeroResult, hit?: ZeroResult): boolean {
  const { elevation, wind, isWindOpen } = miss.missingClicks;
  const isApart = (turret: 'elevation' | 'wind') => isApartAtZero(turret, miss, hit);
  return (elevation !== 0 && isApart('elevation')) || (wind !== 0 && !isWindOpen && isApart('wind'));
}

/** What was last found out of the load at any zero of its rifle, if that was a hit. */
function lastHit(document: Held, { rifleId, loadId }: ZeroedPair): HitAtZero | undefined {
  const word = document.zeroings.findLast((said) => said.rifleId === rifleId && said.loadId === loadId);
  const result = resultsAtZero(flightLedger(document)).findLast(
    ({ shot: { snapshot } }) => snapshot.rifle.id === rifleId && snapshot.load.id === loadId,
  );
  if (word && word.at > (result?.shot.usedAt ?? '')) return hitOfWord(word);
  return result && isHitAtZero(result.missingClicks) ? hitOfShot(result) : undefined;
}
