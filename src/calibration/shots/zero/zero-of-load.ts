import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile } from '../../../records/record-types';
import { rememberedBeside } from '../../../shared/remembered';
import type { ShotResult } from '../../ledger/shot-results';
import { calibratedValues } from '../../profiles/calibrated-values';
import { flightLedger, OF_SHOTS } from '../flight-ledger';
import { sightingOf, type ZeroedPair } from '../scope/sighting';
import {
  isAsBesideOther,
  type MissBesideOther,
  type MissSinceKnock,
  missBesideOther,
  missSinceKnock,
} from './beside-other-load';
import { hitWithMissDialled } from './dialled-miss';
import { type EndedZero, endedZero, remountedWithLoad } from './ended-zero';
import { wasOnlyLoad, wasShotFirst } from './first-load';
import { type FoundAtZero, foundAtZero, type HitAtZero, lastHit, lastKnock } from './found-at-zero';
import { heldSince, rifleOf, saidZeroing, zeroedAt } from './last-zeroed';
import { type SentMiss, type StillSent, sentMissOf, sentZeroOf } from './sent-zero';
import { knownZeroings, wordOnMiss, type Zeroed } from './shown-zeroings';
import { disprovedBy, type ZeroResult, zeroResults } from './zero-results';
import { type SeenTurn, timesSet, toldZeroings, type Zeroing } from './zeroing';

/**
 * What is known of a solution's load at the zero that its clicks count from. A rifle is zeroed with one load; another one
 * often hits elsewhere there, and then misses by the same angle at every distance.
 */
export type ZeroOfLoad =
  | HitAtZero
  | {
      state: 'misses';
      result: ZeroResult | SentMiss | MissBesideOther | MissSinceKnock;
      /** The owner’s word that the scope wasn’t zeroed since. */
      word?: Zeroing;
      /** It was known before that shot: the scope is zeroed with another load. */
      isKnownBefore?: boolean;
      /** The load that the scope was known to be zeroed with when this one missed: whoever shoots both leaves the scope as it is. */
      besideLoad?: LoadProfile;
      /** It was dialled farther away since, and hit: whoever does that hasn’t zeroed the scope. */
      dialledSince?: ShotResult;
      /** Until then this load had hit, at the zero or farther away: the scope may have been knocked since, or zeroed otherwise. */
      hitUntil?: string;
      /** A shot since speaks for a scope that was knocked. */
      turn?: SeenTurn;
    }
  | {
      state: 'unknown';
      hitting: readonly LoadProfile[];
      isSaidByWrong?: boolean;
      /** The rifle on which the scope was zeroed since, or shot. */
      zeroedOn?: OtherRifle;
      /** It went beside in a wind that nobody entered, at the right height. */
      inOpenWind?: ZeroResult;
      /** Nothing speaks against what its owner has entered: it is the rifle’s first zero, and only with which load, nobody has said. */
      isAsEntered?: boolean;
      /** What was known of it, until the rifle was changed. */
      ended?: EndedZero;
      /** That was of another powder, charge or bullet. */
      isOtherRound?: boolean;
      /** It did hit there, before any of this. */
      hit?: HitAtZero;
      /** Shots since that hit speak for a scope that was turned, and nobody says whether it was. */
      turn?: SeenTurn;
      /** Another load misses there, and none is known to hit: it may be the scope that is off. */
      otherMiss?: ZeroResult;
      /** It had missed there, and the scope was knocked since: by how much it misses now, nobody knows. */
      missedBefore?: ZeroResult;
      /** Nothing is known of it here, but to whoever sent the rifle. */
      sent?: StillSent;
    };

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
  [...OF_SHOTS, 'loads'],
  judgedZero,
);

function judgedZero(document: Held, solution: ZeroedPair): ZeroOfLoad | null {
  if (solution.calibrationAdjustment) return null;
  const foundOf = foundAtZero(document, solution);
  const known = foundOf(solution.loadId);
  const sent = known ? null : missOfSender(document, solution);
  if (sent) return sent;
  if (known?.state === 'hits') return known;
  const turn = known ? known.turn : lastKnock(document, solution);
  const moved =
    turn?.isKnocked && missByKnock(document, solution, foundOf(turn.result.shot.snapshot.load.id));
  if (moved) return moved;
  if (known?.state === 'misses' && known.turn) {
    return { state: 'unknown', hitting: [], turn: known.turn, missedBefore: known.result };
  }
  if (known?.state === 'misses') {
    const { result } = known;
    const word = stillMissing(document, solution, result);
    // By that word, what went otherwise farther away is the load's flight.
    const isDisproved = !word && disprovedBy(flightLedger(document), result) !== undefined;
    if (!isDisproved && result.shot.usedAt > calibratedAt(document, solution)) {
      const set = saidZeroing(document, solution);
      const isKnownBefore = !!set && isAsBesideOther(document, solution, set, result);
      const since = [result.shot.usedAt, heldSince(document, solution)].sort().at(-1)!;
      const dialledSince = hitWithMissDialled(flightLedger(document), result, since);
      const besideLoad = loadZeroedBefore(document, solution, known, foundOf);
      return {
        ...known,
        ...{ word, isKnownBefore },
        ...(besideLoad && { besideLoad }),
        ...(dialledSince && { dialledSince }),
      };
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
  const isProven = (load: LoadProfile | undefined) => isFirstZero && !turn && !!load?.verified;
  const ended = known
    ? undefined
    : endedZero(document, solution, saidZeroing(document, solution), calibratedAt(document, solution));
  const isOnly = () => wasOnlyLoad(document, solution) && others.every(({ id }) => !foundOf(id));
  const needsNoWord = isProven(ofRifle.find(isThis)) || (isFirstZero && !turn && isOnly());
  if (!known && !ended && needsNoWord) return null;
  const doesHit = (load: LoadProfile) => {
    const zero = foundOf(load.id);
    return zero ? zero.state === 'hits' : isProven(load);
  };
  const hitting = others.filter(doesHit);
  const beside = known ? null : missBesideZeroed(document, solution);
  if (beside) return beside;
  const isScopeOpen = !known && !turn && hitting.length === 0;
  const [otherMiss] = isScopeOpen ? others.flatMap(({ id }) => missOf(foundOf(id)) ?? []) : [];
  const isAsEntered = isScopeOpen && isFirstZero && !ended && !otherMiss && wasShotFirst(document, solution);
  return {
    state: 'unknown',
    hitting,
    otherMiss,
    ...(isAsEntered && { isAsEntered }),
    zeroedOn: otherZeroed(document, solution),
    // Once another load is confirmed, what was changed before is no reason any more.
    ...(hitting.length === 0 && { ended, hit: lastHit(document, solution) }),
    ...(known?.state === 'unknown' && {
      isSaidByWrong: known.isSaidByWrong,
      inOpenWind: known.inOpenWind,
      isOtherRound: known.isOtherRound,
      ...(known.turn && { hit: known.hit }),
    }),
    ...(turn && { turn }),
    ...(known?.state === 'misses' && known.result.missingClicks.isWindOpen && { inOpenWind: known.result }),
    ...(!known && { sent: sentZeroOf(document, solution, saidZeroing(document, solution)) }),
  };
}

/** Undefined where the load that misses had hit there before: the scope may have been moved since. */
const loadZeroedBefore = (
  { loads }: Held,
  { rifleId, loadId }: ZeroedPair,
  { result, hitUntil }: Extract<FoundAtZero, { state: 'misses' }>,
  foundOf: (loadId: string) => FoundAtZero | null,
): LoadProfile | undefined =>
  loads.find((load) => {
    if (hitUntil || load.rifleId !== rifleId || load.id === loadId || !isPersonalItemVisible(load))
      return false;
    const found = foundOf(load.id);
    return found?.state === 'hits' && found.at < result.shot.usedAt;
  });

const missOf = (found: FoundAtZero | null): ZeroResult | undefined =>
  found?.state === 'misses' ? found.result : undefined;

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

/** By its owner’s word, the scope wasn’t zeroed since another load has shown that it was knocked. */
function missByKnock(
  document: Held,
  solution: ZeroedPair,
  other: FoundAtZero | null,
): ZeroOfLoad | undefined {
  if (other?.state !== 'misses') return undefined;
  const word = stillMissing(document, solution, other.result);
  const result = word && missSinceKnock(document, solution, other.result);
  // What this load did before tells of its flight.
  return result && { state: 'misses', result, word, hitUntil: other.result.shot.usedAt };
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
    ({ rifleId, stillMisses, at }) =>
      rifleId === solution.rifleId && stillMisses === result.loadId && at > set.at,
  );
  return { state: 'misses', result, word };
}

function stillMissing(document: Held, solution: ZeroedPair, last: ZeroResult): Zeroing | undefined {
  if (zeroedAt(document, solution) > last.shot.usedAt) return undefined;
  const results = zeroResults(flightLedger(document), solution.rifleId, sightingOf(document, solution));
  return wordOnMiss(toldZeroings(document), results, last, heldSince(document, solution));
}

/** Until when what the load missed by is part of the calibration that it is fired with; empty without one. */
function calibratedAt({ rifles, loads, calibration }: Held, { rifleId, loadId }: ZeroedPair): string {
  const rifle = rifles.find(({ id }) => id === rifleId);
  const load = loads.find(({ id }) => id === loadId);
  if (!rifle || !load) return '';
  return calibratedValues(calibration, rifle, load).lastShotAt;
}

/**
 * Whether a miss at the zero is still one, by its owner’s word or clicks: that the scope wasn’t zeroed since, or with which other load it is.
 * Whoever sees a miss there zeroes the scope next, and may not have said so yet.
 */
export const isStanding = ({
  word,
  isKnownBefore = false,
  besideLoad,
  dialledSince,
  result,
}: Extract<ZeroOfLoad, { state: 'misses' }>): boolean =>
  !!word || isKnownBefore || !!besideLoad || !!dialledSince || 'zeroedWith' in result;

/**
 * Until when a load's shots counted from a zero that a knock has ended since, which nobody has to have said: they tell of its flight, and
 * nothing of the zero of now. Empty where nothing speaks for one.
 */
export function beforeKnock(zero: ZeroOfLoad | null): string {
  if (zero?.state === 'misses') return zero.hitUntil ?? '';
  // Another load has shown that: where this one hits by now, nobody knows.
  return zero?.state === 'unknown' && zero.turn?.isKnocked ? zero.turn.result.shot.usedAt : '';
}

export function missAtZeroOf(document: Held, solution: ZeroedPair): ZeroResult | undefined {
  const zero = zeroOfLoad(document, solution);
  return zero?.state === 'misses' && 'shot' in zero.result ? zero.result : undefined;
}

/** The miss at a zero, of now or before, that is told beside all clicks of a load. */
export function missToldAtZero(zero: ZeroOfLoad | null): ZeroResult | undefined {
  if (zero?.state === 'misses') return 'shot' in zero.result ? zero.result : undefined;
  return zero?.state === 'unknown' ? (zero.inOpenWind ?? zero.ended?.miss) : undefined;
}

/**
 * The other rifle that this one's scope was last zeroed on, as far as words and shots tell; undefined if it was this one. Put back on, it has no
 * zero here until somebody says or shoots one.
 */
function otherZeroed(document: Held, solution: ZeroedPair): OtherRifle | undefined {
  const set = timesSet(knownZeroings(document), rifleOf(document, solution)).findLast(
    ({ isPutOn, rifleId }) => !isPutOn || rifleId !== solution.rifleId,
  );
  if (!set || set.rifleId === solution.rifleId) return undefined;
  const rifle = document.rifles.find(({ id }) => id === set.rifleId);
  return {
    name: rifle?.name ?? 'another rifle',
    isWithoutIt: !rifle?.componentAttachments.some(({ componentId }) => componentId === set.scopePart),
    at: set.at,
    how: set.shownBy || set.isSeen ? 'shot' : set.isPutOn ? 'put' : 'zeroed',
  };
}
