import { wholeClicks } from '../../../ballistics/angles';
import { isHitAtZero, radToCentre } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import { rememberedBeside } from '../../../shared/remembered';
import { compareText } from '../../../shared/text-order';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { asKnownNow, flightLedger, OF_SHOTS } from '../flight-ledger';
import { isSameRound, type Round } from '../learned/same-round';
import { SHOTS_OF_GROUP, shotCountOf } from '../learned/told-miss';
import {
  isSameSighting,
  isSameZeroDistance,
  lastShotWithOther,
  type Sighting,
  sightingOf,
  type ZeroedPair,
} from '../scope/sighting';
import { formerZero } from './flight-from-zero';
import { type Angles, createLoadsApart, HITS, less, type SeenAngles } from './loads-apart';
import { knownZeroings, type Zeroed } from './shown-zeroings';
import {
  hitFartherUntil,
  isApartAtZero,
  isSightedSo,
  togetherAtZero,
  type ZeroResult,
  zeroResults,
} from './zero-results';
import { toldZeroings, type Zeroing } from './zeroing';

// Where each load of a rifle hits at the zero, and by how much its scope was turned.

type Held = Zeroed & Pick<LocalData, 'loads'>;

/** Whether only chance sets it apart from where the load was to hit. */
export function isAsKnown(result: ZeroResult, missingRad: Angles): boolean {
  const exactRad = less(result.missingClicks.exactRad, missingRad);
  const left = { ...result, missingClicks: { ...result.missingClicks, exactRad } };
  return !TURRETS.some((turret) => isApartAtZero(turret, left));
}

/** Where a load hits at the zero, counted from the scales as they are. */
interface Place {
  missingRad: Angles;
  /** What was seen of it since they were last turned; null where it only follows from another load. */
  seen: readonly ZeroResult[] | null;
  /** What it did there until somebody said that the scope was zeroed with it. */
  until?: ZeroResult;
  /** It had gone as calculated farther away before it was first seen to miss here: what zeroes the scope tells nothing of those shots. */
  mayBeKnocked?: boolean;
  /** The rifle is zeroed at another distance by now: only what sets the load apart from the others is known. */
  isOfOtherZero?: boolean;
}

/** What all that was seen of a load says together. Where nothing was, somebody’s word tells that it hits. */
const seenOf = (seen: readonly ZeroResult[]): SeenAngles => {
  const all = togetherAtZero(seen, Number.POSITIVE_INFINITY);
  const shotCount = seen.reduce((sum, result) => sum + shotCountOf(result), 0);
  return { rad: all ? radToCentre(all.missingClicks) : HITS, shotCount: shotCount || SHOTS_OF_GROUP };
};

type ZeroDistance = Pick<Sighting, 'zeroDistanceM'>;

const TURRETS = ['elevation', 'wind'] as const;

/**
 * A time at which the scope was turned or knocked; `by`: up and right, null where nobody knows. What it was off by until the next one is taken
 * from that: whoever mends it turns the scope back.
 */
interface Turn {
  at: string;
  by: Angles | null;
  /** A load misses there since, and had hit: nobody turned it. `at once`: with the first shots after it was zeroed. */
  knocked?: 'at once' | 'later';
}

/** Whether a load that is there asks for clicks that zero the scope. Of one that had hit, nobody knows why the scope was turned, nor by how much. */
const asksForClicks = (
  { missingRad, mayBeKnocked, isOfOtherZero }: Place,
  click: ZeroedPair['inputs'],
): boolean =>
  !isOfOtherZero && !mayBeKnocked && TURRETS.some((turret) => wholeClicks(missingRad[turret], click) !== 0);

/**
 * By how much a scope was turned up since a shot. Whoever has zeroed it after a miss has turned it by the clicks that this asked for: with
 * them, what was shot before tells of the zero of now as well. Undefined where it was turned by nobody knows how much, or not at all.
 */
export const turnedUpSince = rememberedBeside<Held, ZeroedPair, (at: string) => number | undefined>(
  [...OF_SHOTS, 'loads'],
  (document, solution) => {
    const { turns, since } = toldOfScope(document, solution);
    const unsaid = knownZeroings(document).filter(
      ({ shownBy, rifleId }) => shownBy && rifleId === solution.rifleId,
    );
    return (shotAt) => {
      const later = turns.filter(({ at }) => at > shotAt);
      const isKnown = shotAt > since && later.every(({ by }) => by) && !unsaid.some(({ at }) => at > shotAt);
      return isKnown && later.length > 0 ? later.reduce((sum, { by }) => sum + by!.elevation, 0) : undefined;
    };
  },
);

/** A knock is rare. */
const TOO_OFTEN = 3;

/**
 * Whether a scope is off again and again: its screws are the likelier reason than another knock. `isOffFarther`: the last time, only a group
 * away from the zero says so.
 */
export function isScopeLoose(document: Held, solution: ZeroedPair, isOffFarther = false): boolean {
  const knocks = toldOfScope(document, solution).turns.flatMap(({ knocked }) => knocked ?? []);
  const isOffAtOnce = !isOffFarther && knocks.length > 1 && knocks.at(-1) === 'at once';
  return isOffAtOnce || knocks.length + Number(isOffFarther) >= TOO_OFTEN;
}

export const placesOf = (document: Held, solution: ZeroedPair, until?: string): ReadonlyMap<string, Place> =>
  toldOfScope(document, solution, until).places;

/**
 * The places of a rifle’s loads. Whatever turns or knocks its scope moves all of them by the same angle, and so, nearly, does another
 * distance at which it is zeroed.
 */
function toldOfScope(document: Held, solution: ZeroedPair, until = '\uffff') {
  const { rifleId } = solution;
  const sighting = sightingOf(document, solution);
  const ofAnyZero = { ...sighting, zeroDistanceM: 0 };
  const places = new Map<string, Place>();
  const apart = createLoadsApart();
  const turns: Turn[] = [];
  let sent: Zeroing['sent'];
  let zeroed: ZeroDistance = sighting;
  /** Before the scope is moved: what was seen until then tells what sets the loads apart. */
  const endZero = () => {
    const seen = [...places].flatMap(([id, place]) =>
      place.seen ? [[id, seenOf(place.seen)] as const] : [],
    );
    const offRad = apart.learn(new Map(seen));
    const last = turns.at(-1);
    if (last?.by) last.by = less(last.by, offRad);
  };
  /** Where one load hits since then tells of all others; of those that are only known from another zero, where it was so itself. */
  const moveAll = (loadId: string, missingRad: Angles, wasOfOtherZero = false) => {
    apart.moveScope(loadId, missingRad);
    for (const [id, { isOfOtherZero = false }] of places)
      if (isOfOtherZero === wasOfOtherZero) places.set(id, { missingRad: apart.missingRad(id)!, seen: null });
  };
  const countFrom = (zero: ZeroDistance) => {
    if (isSameZeroDistance(zeroed, zero)) return;
    zeroed = zero;
    endZero();
    for (const [id, { missingRad }] of places)
      places.set(id, { missingRad, seen: null, isOfOtherZero: true });
  };
  const isStillRound = (loadId: string, round: Partial<Round> = {}) =>
    document.loads.some((load) => load.id === loadId && isSameRound(round, load));

  /** Where the sender of the rifle knew it to hit, until somebody has turned the scope here. */
  const sentPlace = (loadId: string): Place | undefined =>
    sent?.missingRad && sent.loadId === loadId ? { missingRad: sent.missingRad, seen: null } : undefined;

  const hear = (word: Zeroing) => {
    const { loadId, isNew, round } = word;
    const isOfThis = word.rifleId === rifleId && isSameSighting(word, ofAnyZero);
    if (isOfThis) countFrom(word);
    const isOfRound = isOfThis && isStillRound(loadId, round);
    // By how much the scope was turned for other ammunition, what the load has by now doesn’t tell.
    const before = isOfRound ? places.get(loadId) : undefined;
    const missedBefore = before ?? sentPlace(loadId);
    if (isNew) {
      endZero();
      const isTold = missedBefore && asksForClicks(missedBefore, solution.inputs);
      turns.push({ at: word.at, by: isTold ? (apart.missingRad(loadId) ?? missedBefore.missingRad) : null });
    }
    sent = word.sent;
    if (before && (isNew || before.isOfOtherZero)) moveAll(loadId, HITS, before.isOfOtherZero);
    else if (isNew) {
      places.clear();
      apart.forget();
    }
    if (isOfRound) places.set(loadId, { missingRad: HITS, seen: [], until: before?.seen?.at(-1) });
  };
  const see = (result: ZeroResult, zero: ZeroDistance) => {
    const { load } = result.shot.snapshot;
    if (!isStillRound(load.id, load)) return;
    countFrom(zero);
    const before = places.get(load.id);
    const seen = before?.seen ?? [];
    const missingRad = radToCentre(togetherAtZero([...seen, result])!.missingClicks);
    const isApart = (turret: (typeof TURRETS)[number]) =>
      missingRad[turret] !== before?.missingRad[turret] && isApartAtZero(turret, result, seen.at(-1));
    // Where it was to hit may follow from another load alone.
    const isKnocked = before?.seen
      ? TURRETS.some(isApart)
      : !!before && !before.isOfOtherZero && !isAsKnown(result, before.missingRad);
    if (isKnocked) {
      endZero();
      turns.push({ at: result.shot.usedAt, ...movedBy(result, missingRad, before!) });
    }
    if (isKnocked || before?.isOfOtherZero) moveAll(load.id, missingRad, before?.isOfOtherZero);
    const mayBeKnocked = before ? before.mayBeKnocked : hadHitFarther(result);
    places.set(load.id, { missingRad, seen: isKnocked ? [result] : [...seen, result], mayBeKnocked });
  };

  /** Of a load that is seen at the zero for the first time, and went as calculated until then. */
  const hadHitFarther = (miss: ZeroResult): boolean => {
    const last = turns.at(-1)?.at ?? since;
    const isMiss = TURRETS.some((turret) => isApartAtZero(turret, miss));
    return isMiss && hitFartherUntil(flightLedger(document), miss, last) !== '';
  };

  /** What misses as it did before somebody zeroed the scope was left so, and no knock has done it. */
  const movedBy = (result: ZeroResult, missingRad: Angles, { seen, until }: Place): Omit<Turn, 'at'> => {
    const isFirst = seen?.length === 0;
    const isLeft = (turret: (typeof TURRETS)[number]) =>
      !isApartAtZero(turret, result) || (!!until && !isApartAtZero(turret, result, until));
    if (isFirst && until && TURRETS.every(isLeft)) return { by: less(HITS, missingRad) };
    const isOff = !isHitAtZero(result.missingClicks);
    return { by: null, ...(isOff && { knocked: isFirst && until ? 'at once' : 'later' }) };
  };

  /** A rifle’s only load is zeroed whether anybody says so or not. */
  const begin = (shot: UsedSolutionShotEvent) => {
    const { load, calculation } = shot.snapshot;
    countFrom(calculation.inputs);
    const before = places.get(load.id);
    const isOpen = !before || before.isOfOtherZero;
    if (!isOpen || !isStillRound(load.id, load) || !formerZero(document, shot)?.isSure) return;
    if (before) moveAll(load.id, HITS, true);
    places.set(load.id, { missingRad: HITS, seen: [] });
  };

  const ledger = asKnownNow(document, document.calibration);
  const since = lastShotWithOther(ledger, rifleId, sighting);
  const words = toldZeroings(document)
    .flatMap((word) => [...(word.replaced ?? []), word])
    .filter(({ isNew, rifleId: saidOf, loadId, scopePart }) => {
      const isOfScope = saidOf === rifleId || (!!scopePart && scopePart === sighting.scopePart);
      return isNew ? isOfScope : saidOf === rifleId && loadId !== '';
    })
    .map((word) => ({ at: word.at, tell: () => hear(word) }));
  const ofNow = zeroResults(flightLedger(document), rifleId, sighting);
  const isOfNow = new Set(ofNow.map(({ shot }) => shot.id));
  const results = [
    ...ofNow.map((result) => ({ result, zero: sighting })),
    ...zeroResults(flightLedger(document), rifleId, ofAnyZero)
      .filter(({ shot }) => !isOfNow.has(shot.id))
      .map((result) => ({ result, zero: result.shot.snapshot.calculation.inputs })),
  ].map(({ result, zero }) => ({ at: result.shot.usedAt, tell: () => see(result, zero) }));
  const firstShots = document.loads.flatMap(({ id }) =>
    [ofAnyZero, sighting].flatMap((sighted) => {
      const shot = ledger.shotEvents.find(
        (each) => each.snapshot.load.id === id && isSightedSo(each, rifleId, sighted),
      );
      return shot ? { at: shot.usedAt, tell: () => begin(shot) } : [];
    }),
  );
  const happened = [...firstShots, ...words, ...results].filter(({ at }) => at > since && at < until);
  for (const { tell } of happened.sort((one, other) => compareText(one.at, other.at))) tell();
  countFrom(sighting);
  return { places: new Map([...places].filter(([, { isOfOtherZero }]) => !isOfOtherZero)), turns, since };
}
