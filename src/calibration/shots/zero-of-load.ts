import { clicksToCentre, isHitAtZero } from '../../ballistics/missing-at-zero';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { nameAmong } from '../../records/load-words';
import { scopePartOf } from '../../records/mounted';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { dayText } from '../../shared/times';
import { withChosenUnits } from '../../shared/units';
import { counted, listed } from '../../shared/words';
import { firedAt, timeOfNextEntry } from '../ledger/ledger-time';
import type { UsedSolutionShotEvent } from '../ledger/ledger-types';
import { currentCalibrationProfileHead } from '../ledger/profile-versions';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { calibratedValues } from '../profiles/calibrated-values';
import { type EndedZero, endedZero } from './ended-zero';
import { flightLedger } from './flight-ledger';
import { isSaidByWrong, zeroAgain } from './said-by-result';
import { isSameRound, roundOf } from './same-round';
import { missText } from './shot-texts';
import { knownZeroings, type Zeroed } from './shown-zeroings';
import { isSameSighting, lastShotWithOther, sightingOf, type ZeroedPair } from './sighting';
import { isSightedSo, provenSince, type ZeroResult, zeroResults } from './zero-results';
import { isSaidSince, knownShotsOf, scalesSet, withNewWord, withoutWord, type Zeroing } from './zeroing';

/**
 * What is known of a solution's load at the zero that its clicks count from. A rifle is zeroed with one load; another one
 * often hits elsewhere there, and then misses by the same angle at every distance.
 */
export type ZeroOfLoad =
  | {
      state: 'hits';
      since: string;
      saidBy: string | undefined;
      /** How far beside the middle it was seen to hit, on whichever turret that is more. */
      besideClicks?: number;
    }
  | { state: 'misses'; result: ZeroResult }
  | {
      state: 'unknown';
      hitting: readonly LoadProfile[];
      isSaidByWrong?: boolean;
      /** The rifle on which the scope was zeroed since. */
      zeroedOn?: OtherRifle;
      /** It went beside in a wind that nobody entered, at the right height. */
      inOpenWind?: ZeroResult;
      /** What was known of it, until the rifle was changed. */
      ended?: EndedZero;
      /** That was of another powder, charge or bullet. */
      isOtherRound?: boolean;
    };

interface OtherRifle {
  name: string;
  /** The scope is off it by now, and so that zero is none any more. */
  isWithoutIt: boolean;
}

/** Null where there is nothing to say: the rifle has no other load, or shots at a distance have proven this one since. */
export function zeroOfLoad(document: LocalData, solution: ZeroedPair): ZeroOfLoad | null {
  if (solution.calibrationAdjustment) return null;
  const since = zeroedAt(document, solution);
  const hitsOf = hitsAtZero(document, solution, since);
  const known = hitsOf(solution.loadId);
  if (known?.state === 'hits') return known;
  if (known?.state === 'misses') {
    const { result } = known;
    const isDisproved = provenSince(flightLedger(document), result) !== '';
    if (!isDisproved && result.shot.usedAt > calibratedAt(document, solution)) return known;
    // Neither a later hit nor a calibration that made up for the miss tells of what the load misses sideways.
    const missingClicks = { ...result.missingClicks, elevation: 0 };
    if (missingClicks.wind !== 0) return { state: 'misses', result: { ...result, missingClicks } };
    if (isDisproved && !missingClicks.isWindOpen) return null;
  }
  const ofRifle = document.loads.filter(
    (load) => load.rifleId === solution.rifleId && isPersonalItemVisible(load),
  );
  const isThis = ({ id }: LoadProfile) => id === solution.loadId;
  const others = ofRifle.filter((load) => !isThis(load));
  // With another scope, or one that was off, even the only load hits elsewhere.
  const isFirstZero = since === '' && !sightingOf(document, solution).remountedAt;
  const isProven = (load: LoadProfile | undefined) => isFirstZero && !!load?.verified;
  const ended = known
    ? undefined
    : endedZero(document, solution, scalesSetFor(document, solution), calibratedAt(document, solution));
  const needsNoWord = isProven(ofRifle.find(isThis)) || (isFirstZero && others.length === 0);
  if (!known && !ended?.miss && needsNoWord) return null;
  const doesHit = (load: LoadProfile) => {
    const zero = hitsOf(load.id);
    return zero ? zero.state === 'hits' : isProven(load);
  };
  const hitting = others.filter(doesHit);
  return {
    state: 'unknown',
    hitting,
    zeroedOn: otherZeroed(document, solution),
    // Once another load is confirmed, what was changed before is no reason any more.
    ...(hitting.length === 0 && { ended }),
    ...(known?.state === 'unknown' && {
      isSaidByWrong: known.isSaidByWrong,
      inOpenWind: known.inOpenWind,
      isOtherRound: known.isOtherRound,
    }),
    ...(known?.state === 'misses' && known.result.missingClicks.isWindOpen && { inOpenWind: known.result }),
  };
}

/** When the calibration was applied that the load is fired with; empty without one. */
function calibratedAt({ rifles, loads, calibration }: LocalData, { rifleId, loadId }: ZeroedPair): string {
  const rifle = rifles.find(({ id }) => id === rifleId);
  const load = loads.find(({ id }) => id === loadId);
  if (!rifle || !load) return '';
  const isInUse = Object.keys(calibratedValues(calibration, rifle, load).calibrated).length > 0;
  return (isInUse && currentCalibrationProfileHead(calibration, rifleId, loadId)?.createdAt) || '';
}

/** What the shooter must know of the zero that clicks count from; empty where the load hits there. */
export function zeroText(document: LocalData, solution: ZeroedPair): string {
  const zero = zeroOfLoad(document, solution);
  if (!zero || zero.state === 'hits') return '';
  return withChosenUnits(doubtText(document, solution, zero), document.settings);
}

/** "confirmed 30 December"; whoever shot a click beside the middle would take that for more than was seen. */
export function hitText(document: LocalData, solution: ZeroedPair): string {
  const zero = zeroOfLoad(document, solution);
  if (zero?.state !== 'hits') return '';
  const { besideClicks, since } = zero;
  return `${besideClicks ? `hit within ${counted(besideClicks, 'click')} on` : 'confirmed'} ${dayText(since)}`;
}

function doubtText(
  document: LocalData,
  solution: ZeroedPair,
  zero: Exclude<ZeroOfLoad, { state: 'hits' }>,
): string {
  const { zeroDistanceM } = solution.inputs;
  if (zero.state === 'misses') return `${missText(zero.result, true)} Zeroed since?`;
  if (zero.inOpenWind) return `${missText(zero.inOpenWind, true)} The wind wasn’t measured.`;
  if (zero.isSaidByWrong) return zeroAgain(zeroDistanceM);
  const change = changeSinceZeroed(zero);
  return [
    zero.ended?.miss && missText(zero.ended.miss, true),
    `The ${zeroDistanceM} m zero is ${confirmedWith(document, zero.hitting)}not confirmed with ${loadNameIn(document, solution)}${change && ` since ${change}`}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

function changeSinceZeroed({
  zeroedOn,
  isOtherRound,
  ended,
}: Extract<ZeroOfLoad, { state: 'unknown' }>): string {
  if (zeroedOn) return `the scope was zeroed on ${zeroedOn.name}`;
  if (isOtherRound) return 'its recipe was changed';
  return ended?.change ?? '';
}

/** How a load misses at its rifle's zero; empty where that isn't known. */
export function missAtZero(document: LocalData, rifle: RifleProfile, load: LoadProfile): string {
  const miss = missAtZeroOf(document, { rifleId: rifle.id, loadId: load.id, inputs: rifle });
  return miss ? missText(miss, true) : '';
}

export const loadNameIn = (
  { loads }: Pick<LocalData, 'loads'>,
  { loadId }: Pick<ZeroedPair, 'loadId'>,
): string => loads.find(({ id }) => id === loadId)?.name ?? '';

const confirmedWith = ({ loads }: LocalData, hitting: readonly LoadProfile[]): string =>
  hitting.length > 0 ? `that of ${listed(hitting.map((load) => nameAmong(loads, load)))}, ` : '';

/**
 * Keeps the owner's word that a solution's load hits at the zero; `isNew`: the scope was zeroed with it, by the clicks that the
 * last miss asked for.
 */
export function withWordOnZero(
  document: LocalData,
  solution: ZeroedPair,
  isNew: boolean,
  saidBy = isNew ? missAtZeroOf(document, solution)?.observation.id : undefined,
): LocalData {
  const { rifleId, loadId } = solution;
  const load = document.loads.find(({ id }) => id === loadId);
  const sighting = sightingOf(document, solution);
  const at = timeOfNextEntry(document);
  const said = {
    ...sighting,
    rifleId,
    loadId,
    round: load && roundOf(load),
    at,
    isNew,
    ...(saidBy && { saidBy }),
    knownShots: knownShotsOf(document.calibration, { ...sighting, rifleId }),
  };
  return { ...document, zeroings: withNewWord(document.zeroings, said) };
}

/** The owner's word that a solution's load is taken to hit by; undefined where a shot says so. */
export function wordOnZero(document: LocalData, solution: ZeroedPair): Zeroing | undefined {
  const zero = zeroOfLoad(document, solution);
  const isOfThis = ({ rifleId, loadId, at }: Zeroing) =>
    zero?.state === 'hits' && rifleId === solution.rifleId && loadId === solution.loadId && at === zero.since;
  return document.zeroings.find(isOfThis);
}

export const withWordTakenBack = (document: LocalData, wrong: Zeroing): LocalData => ({
  ...document,
  zeroings: withoutWord(document.zeroings, wrong, timeOfNextEntry(document)),
});

function missAtZeroOf(document: LocalData, solution: ZeroedPair): ZeroResult | undefined {
  const zero = zeroOfLoad(document, solution);
  return zero?.state === 'misses' ? zero.result : undefined;
}

/** The shot that says so where a load misses at the zero. */
export const missedZeroShot = (
  document: LocalData,
  solution: ZeroedPair,
): UsedSolutionShotEvent | undefined => missAtZeroOf(document, solution)?.shot;

/** Whether results with any load of the rifle count from this zero: a scope that was turned ends them all. */
export function hasResultsSinceZeroed(document: LocalData, solution: ZeroedPair): boolean {
  const { rifleId } = solution;
  const ledger = flightLedger(document);
  const since = zeroedAt(document, solution);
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

/** Since when the rifle can have its zero, by its owner's word or its scope: what was shot before says nothing of clicks now. */
export function zeroedAt(document: Zeroed, solution: ZeroedPair): string {
  const { rifleId } = solution;
  const said = scalesSetFor(document, solution)?.at ?? '';
  const shot = lastShotWithOther(document.calibration, rifleId, sightingOf(document, solution));
  return [said, shot].sort().at(-1) ?? '';
}

function scalesSetFor(document: Zeroed, { rifleId }: Pick<ZeroedPair, 'rifleId'>): Zeroing | undefined {
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  return scalesSet(knownZeroings(document), rifle ?? { id: rifleId });
}

/** The other rifle that this one's scope was last zeroed on; undefined if it was this one. */
function otherZeroed(document: LocalData, solution: ZeroedPair): OtherRifle | undefined {
  const set = scalesSetFor(document, solution);
  if (!set || set.rifleId === solution.rifleId) return undefined;
  const rifle = document.rifles.find(({ id }) => id === set.rifleId);
  return {
    name: rifle?.name ?? 'another rifle',
    isWithoutIt: !rifle || scopePartOf(rifle) !== set.scopePart,
  };
}

/**
 * The last result that no word on the zero was said after. One that the phone of a word may not have known of still tells of a
 * miss. A hit of that time confirms nothing: the scope may have been turned since.
 */
function lastSince(results: readonly ZeroResult[], words: readonly Zeroing[]): ZeroResult | undefined {
  const last = results.findLast(({ shot }) => !words.some((word) => isSaidSince(word, shot)));
  return last && isHitAtZero(last.missingClicks) && words.some(({ at }) => at > last.shot.usedAt)
    ? undefined
    : last;
}

/**
 * What was last found out with each load since the scope was zeroed, by a result or by the owner's word. Another powder or
 * charge than was shot may hit elsewhere.
 */
function hitsAtZero(document: LocalData, solution: ZeroedPair, since: string) {
  const sighting = sightingOf(document, solution);
  const set = scalesSetFor(document, solution);
  const otherShotAt = lastShotWithOther(document.calibration, solution.rifleId, sighting);
  const results = zeroResults(flightLedger(document), solution.rifleId, sighting).filter(
    ({ shot }) => shot.usedAt > otherShotAt,
  );
  return (wantedId: string): ZeroOfLoad | null => {
    const word = document.zeroings.findLast(
      (said) =>
        said.rifleId === solution.rifleId &&
        said.loadId === wantedId &&
        said.at >= since &&
        isSameSighting(said, sighting),
    );
    const result = lastSince(
      results.filter(({ shot }) => shot.snapshot.load.id === wantedId),
      [set, word].filter((said) => said !== undefined),
    );
    const isWord = word && !result;
    const load = document.loads.find(({ id }) => id === wantedId);
    const then = isWord ? word.round : result?.shot.snapshot.load;
    if (load && then && !isSameRound(then, load))
      return { state: 'unknown', hitting: [], isOtherRound: true };
    if (isWord) {
      return isSaidByWrong(document.calibration, word)
        ? { state: 'unknown', hitting: [], isSaidByWrong: true }
        : { state: 'hits', since: word.at, saidBy: word.saidBy };
    }
    if (!result) return null;
    const { elevation, isWindOpen } = result.missingClicks;
    if (isWindOpen && elevation === 0) return { state: 'unknown', hitting: [], inOpenWind: result };
    if (!isHitAtZero(result.missingClicks)) return { state: 'misses', result };
    const { elevation: high, wind: aside } = clicksToCentre(result.missingClicks);
    const besideClicks = Math.max(Math.abs(high), Math.abs(aside));
    return { state: 'hits', since: firedAt(result.shot), saidBy: result.observation.id, besideClicks };
  };
}
