import { clickRadians, wholeClicks } from '../../../ballistics/angles';
import { type MissingClicks, radToCentre } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import { compareText } from '../../../shared/text-order';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { flightLedger } from '../flight-ledger';
import { isSameRound, type Round } from '../learned/same-round';
import { withScopesAsKnown } from '../scope/scope-then';
import {
  isSameSighting,
  isSameZeroDistance,
  lastShotWithOther,
  type Sighting,
  sightingOf,
  type ZeroedPair,
} from '../scope/sighting';
import { formerZero } from './flight-from-zero';
import type { Zeroed } from './shown-zeroings';
import { isApartAtZero, isSightedSo, togetherAtZero, type ZeroResult, zeroResults } from './zero-results';
import { toldZeroings, type Zeroing } from './zeroing';

type Held = Zeroed & Pick<LocalData, 'loads'>;

/** The scope was zeroed with another load since this one was last shot there. */
export interface MissBesideOther {
  loadId: string;
  zeroedWith: string;
  missingClicks: MissingClicks;
}

/** What a load misses by when it is fired after `set`; undefined where it hits too, or nobody knows how far the scope was turned for the other one. */
export function missBesideOther(
  document: Held,
  solution: ZeroedPair,
  set: Zeroing,
  until?: string,
): MissBesideOther | undefined {
  const { loadId, inputs } = solution;
  if (!isSameZeroDistance(set, inputs)) return undefined;
  const exactRad = placesOf(document, solution, until).get(loadId)?.missingRad;
  const missingClicks = exactRad && clicksOf(exactRad, solution);
  return missingClicks && { loadId, zeroedWith: set.loadId, missingClicks };
}

function clicksOf(exactRad: Angles, { inputs }: ZeroedPair): MissingClicks | undefined {
  const [elevation, wind] = [wholeClicks(exactRad.elevation, inputs), wholeClicks(exactRad.wind, inputs)];
  return elevation === 0 && wind === 0 ? undefined : { elevation, wind, exactRad };
}

/** Another load has shown that the scope was knocked, and so is off for this one. */
export interface MissSinceKnock {
  loadId: string;
  knocked: ZeroResult;
  missingClicks: MissingClicks;
  /** Nobody knows whether it hits where the other one does. */
  isUnseen: boolean;
}

/** What a load misses by since then; undefined where that leaves it at a hit. */
export function missSinceKnock(
  document: Held,
  solution: ZeroedPair,
  knocked: ZeroResult,
): MissSinceKnock | undefined {
  const { loadId } = solution;
  const place = placesOf(document, solution).get(loadId);
  const missingClicks = clicksOf(place?.missingRad ?? radToCentre(knocked.missingClicks), solution);
  return missingClicks && { loadId, knocked, missingClicks, isUnseen: !place };
}

/** Whether a load missed just as was known by then: whoever dials its clicks and hits has confirmed them, and mended nothing. */
export function isAsBesideOther(
  document: Held,
  solution: ZeroedPair,
  set: Zeroing,
  result: ZeroResult,
): boolean {
  const { usedAt } = result.shot;
  const known = set.at < usedAt && missBesideOther(document, solution, set, usedAt);
  return !!known && isAsKnown(result, known.missingClicks.exactRad);
}

/** Whether a load misses otherwise than it has to since the scope was zeroed with another one: it was knocked, and so for all of them. */
export function isKnockedBesideOther(
  document: Held,
  solution: ZeroedPair,
  set: Zeroing,
  result: ZeroResult,
): boolean {
  const { usedAt, snapshot } = result.shot;
  const loadId = snapshot.load.id;
  if (set.loadId === loadId || set.at >= usedAt || !isSameZeroDistance(set, solution.inputs)) return false;
  const place = placesOf(document, { ...solution, loadId }, usedAt).get(loadId);
  return !!place && !isAsKnown(result, place.missingRad);
}

/** Whether only chance sets it apart from where the load was to hit. */
function isAsKnown(result: ZeroResult, missingRad: Angles): boolean {
  const exactRad = less(result.missingClicks.exactRad, missingRad);
  const left = { ...result, missingClicks: { ...result.missingClicks, exactRad } };
  return !TURRETS.some((turret) => isApartAtZero(turret, left));
}

type Angles = ReturnType<typeof radToCentre>;

/** Where a load hits at the zero, counted from the scales as they are. */
interface Place {
  missingRad: Angles;
  /** What was seen of it since they were last turned; null where it only follows from another load. */
  seen: readonly ZeroResult[] | null;
  /** The rifle is zeroed at another distance by now: only what sets the load apart from the others is known. */
  isOfOtherZero?: boolean;
}

type ZeroDistance = Pick<Sighting, 'zeroDistanceM'>;

const HITS: Angles = { elevation: 0, wind: 0 };
const TURRETS = ['elevation', 'wind'] as const;

const less = (rad: Angles, by: Angles): Angles => ({
  elevation: rad.elevation - by.elevation,
  wind: rad.wind - by.wind,
});

/** A turret turns by no part of a click. */
const inWholeClicks = ({ elevation, wind }: Angles, click: ZeroedPair['inputs']): Angles => ({
  elevation: wholeClicks(elevation, click) * clickRadians(click),
  wind: wholeClicks(wind, click) * clickRadians(click),
});

/**
 * The places of a rifle’s loads. Whatever turns or knocks its scope moves all of them by the same angle, and so, nearly, does another
 * distance at which it is zeroed.
 */
function placesOf(document: Held, solution: ZeroedPair, until = '\uffff'): ReadonlyMap<string, Place> {
  const { rifleId } = solution;
  const sighting = sightingOf(document, solution);
  const ofAnyZero = { ...sighting, zeroDistanceM: 0 };
  const places = new Map<string, Place>();
  let zeroed: ZeroDistance = sighting;
  const countFrom = (zero: ZeroDistance) => {
    if (isSameZeroDistance(zeroed, zero)) return;
    zeroed = zero;
    for (const [id, { missingRad }] of places)
      places.set(id, { missingRad, seen: null, isOfOtherZero: true });
  };
  const turn = (by: Angles) => {
    for (const [id, { missingRad, isOfOtherZero }] of places)
      places.set(id, { missingRad: less(missingRad, by), seen: null, isOfOtherZero });
  };
  /** Where one load hits at the new distance tells of all that were only known at the former one. */
  const goOver = (by: Angles) => {
    for (const [id, { missingRad, isOfOtherZero }] of places)
      if (isOfOtherZero) places.set(id, { missingRad: less(missingRad, by), seen: null });
  };
  const isStillRound = (loadId: string, round: Partial<Round> = {}) =>
    document.loads.some((load) => load.id === loadId && isSameRound(round, load));

  const hear = (word: Zeroing) => {
    const { loadId, isNew, round } = word;
    const isOfThis = word.rifleId === rifleId && isSameSighting(word, ofAnyZero);
    if (isOfThis) countFrom(word);
    const isOfRound = isOfThis && isStillRound(loadId, round);
    // By how much the scope was turned for other ammunition, what the load has by now doesn’t tell.
    const before = isOfRound ? places.get(loadId) : undefined;
    if (before?.isOfOtherZero) goOver(before.missingRad);
    else if (isNew && before) turn(inWholeClicks(before.missingRad, solution.inputs));
    else if (isNew) places.clear();
    if (isOfRound) places.set(loadId, { missingRad: HITS, seen: [] });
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
    if (before?.isOfOtherZero) goOver(less(before.missingRad, missingRad));
    else if (before && isKnocked) turn(less(before.missingRad, missingRad));
    places.set(load.id, { missingRad, seen: isKnocked ? [result] : [...seen, result] });
  };

  /** A rifle’s only load is zeroed whether anybody says so or not. */
  const begin = (shot: UsedSolutionShotEvent) => {
    const { load, calculation } = shot.snapshot;
    countFrom(calculation.inputs);
    const before = places.get(load.id);
    const isOpen = !before || before.isOfOtherZero;
    if (!isOpen || !isStillRound(load.id, load) || !formerZero(document, shot)?.isSure) return;
    if (before) goOver(before.missingRad);
    places.set(load.id, { missingRad: HITS, seen: [] });
  };

  const ledger = withScopesAsKnown(document, document.calibration);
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
  return new Map([...places].filter(([, { isOfOtherZero }]) => !isOfOtherZero));
}
