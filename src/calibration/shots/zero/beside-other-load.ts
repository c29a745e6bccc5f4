import { wholeClicks } from '../../../ballistics/angles';
import { type MissingClicks, radToCentre } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import { isSameZeroDistance, type ZeroedPair } from '../scope/sighting';
import type { Angles } from './loads-apart';
import { isAsKnown, placesOf } from './places';
import type { Zeroed } from './shown-zeroings';
import type { ZeroResult } from './zero-results';
import type { Zeroing } from './zeroing';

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
