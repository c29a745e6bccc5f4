import { clickRadians, wholeClicks } from '../../../ballistics/angles';
import { type MissingClicks, radToCentre } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import { compareText } from '../../../shared/text-order';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { flightLedger } from '../flight-ledger';
import { isSameRound, type Round } from '../learned/same-round';
import { withScopesAsKnown } from '../scope/scope-then';
import { isSameSighting, lastShotWithOther, sightingOf, type ZeroedPair } from '../scope/sighting';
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
  const exactRad = placesOf(document, solution, until).get(loadId)?.missingRad;
  if (!exactRad) return undefined;
  const [elevation, wind] = [wholeClicks(exactRad.elevation, inputs), wholeClicks(exactRad.wind, inputs)];
  return elevation === 0 && wind === 0
    ? undefined
    : { loadId, zeroedWith: set.loadId, missingClicks: { elevation, wind, exactRad } };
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
  if (!known) return false;
  const exactRad = less(result.missingClicks.exactRad, known.missingClicks.exactRad);
  const left = { ...result, missingClicks: { ...result.missingClicks, exactRad } };
  return !TURRETS.some((turret) => isApartAtZero(turret, left));
}

type Angles = ReturnType<typeof radToCentre>;

/** Where a load hits at the zero, counted from the scales as they are. */
interface Place {
  missingRad: Angles;
  /** What was seen of it since they were last turned; null where it only follows from another load. */
  seen: readonly ZeroResult[] | null;
}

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

/** The places of a rifle’s loads. Whatever turns or knocks its scope moves all of them by the same angle. */
function placesOf(document: Held, solution: ZeroedPair, until = '\uffff'): ReadonlyMap<string, Place> {
  const { rifleId } = solution;
  const sighting = sightingOf(document, solution);
  const places = new Map<string, Place>();
  const turn = (by: Angles) => {
    for (const [id, { missingRad }] of places)
      places.set(id, { missingRad: less(missingRad, by), seen: null });
  };
  const isStillRound = (loadId: string, round: Partial<Round> = {}) =>
    document.loads.some((load) => load.id === loadId && isSameRound(round, load));

  const hear = (word: Zeroing) => {
    const { loadId, isNew, round } = word;
    const isOfNow = word.rifleId === rifleId && isSameSighting(word, sighting);
    const before = isOfNow && places.get(loadId);
    if (isNew && before) turn(inWholeClicks(before.missingRad, solution.inputs));
    else if (isNew) places.clear();
    if (isOfNow && isStillRound(loadId, round)) places.set(loadId, { missingRad: HITS, seen: [] });
  };
  const see = (result: ZeroResult) => {
    const { load } = result.shot.snapshot;
    if (!isStillRound(load.id, load)) return;
    const before = places.get(load.id);
    const seen = before?.seen ?? [];
    const missingRad = radToCentre(togetherAtZero([...seen, result])!.missingClicks);
    const isApart = (turret: (typeof TURRETS)[number]) =>
      missingRad[turret] !== before?.missingRad[turret] && isApartAtZero(turret, result, seen.at(-1));
    const isKnocked = !!before?.seen && TURRETS.some(isApart);
    if (isKnocked) turn(less(before.missingRad, missingRad));
    places.set(load.id, { missingRad, seen: isKnocked ? [result] : [...seen, result] });
  };

  /** A rifle’s only load is zeroed whether anybody says so or not. */
  const begin = (shot: UsedSolutionShotEvent) => {
    const { load } = shot.snapshot;
    const isZeroed =
      !places.has(load.id) && isStillRound(load.id, load) && formerZero(document, shot)?.isSure;
    if (isZeroed) places.set(load.id, { missingRad: HITS, seen: [] });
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
  const results = zeroResults(flightLedger(document), rifleId, sighting).map((result) => ({
    at: result.shot.usedAt,
    tell: () => see(result),
  }));
  const firstShots = document.loads.flatMap(({ id }) => {
    const shot = ledger.shotEvents.find(
      (each) => each.snapshot.load.id === id && isSightedSo(each, rifleId, sighting),
    );
    return shot ? { at: shot.usedAt, tell: () => begin(shot) } : [];
  });
  const happened = [...firstShots, ...words, ...results].filter(({ at }) => at > since && at < until);
  for (const { tell } of happened.sort((one, other) => compareText(one.at, other.at))) tell();
  return places;
}
