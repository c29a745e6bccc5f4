import { clickRadians } from '../../../ballistics/angles';
import { centreSpreadRad, leastMissRad, TELLING_SHOTS } from '../../../ballistics/group-centre';
import {
  howToZero,
  isHitAtZero,
  type MissingClicks,
  missingAtZero,
  radToCentre,
  tellsOfZero,
} from '../../../ballistics/missing-at-zero';
import { elevationInWindOf, withoutZeroMiss } from '../../../ballistics/slope-wind';
import { isSameClick } from '../../../records/rifle/sight';
import { velocitySince } from '../../../records/velocity/velocity-time';
import { grouped } from '../../../shared/grouped';
import { isNearlyAt } from '../../../shared/near';
import { remembered } from '../../../shared/remembered';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../../ledger/shot-results';
import { readSideways } from '../learned/read-sideways';
import { isSameRound } from '../learned/same-round';
import { SHOTS_OF_GROUP, shotCountOf } from '../learned/told-miss';
import { countedFrom } from '../scope/scope-then';
import { isSameSighting, type Sighting, sightingThen } from '../scope/sighting';

/** What a load did at the distance that its rifle is zeroed for. */
export interface ZeroResult extends ShotResult {
  missingClicks: MissingClicks;
  /** What one of these clicks is. */
  click: Pick<Sighting, 'clickUnit' | 'clickValue'>;
}

/** The results at this zero of a rifle, with any load, in the clicks of its turret; the latest last. */
export const zeroResults = (
  ledger: CalibrationLedger,
  rifleId: string,
  sighting: Sighting,
): readonly ZeroResult[] =>
  resultsAtZero(ledger).flatMap((result) =>
    isSightedSo(result.shot, rifleId, sighting)
      ? inClicksOf(sighting, result)
      : fromCorrectedZero(result, rifleId, sighting),
  );

/**
 * Whoever corrects 100 m to 100 yards has turned no scope: what tells of the one tells of the other. A hit that the new distance makes a
 * miss was one by the zero of then. Between distances that a bullet needs other clicks for, the scope was turned.
 */
function fromCorrectedZero(result: ZeroResult, rifleId: string, sighting: Sighting): ZeroResult[] {
  const { shot, observation } = result;
  const { zeroDistanceM } = sighting;
  const isOfScope = isSightedSo(shot, rifleId, { ...sighting, zeroDistanceM: 0 });
  if (!isOfScope || !tellsOfZero(shot, zeroDistanceM)) return [];
  const corrected = countedFrom(shot)(zeroDistanceM);
  const turnedRad = elevationInWindOf(corrected) - elevationInWindOf(shot);
  if (Math.abs(turnedRad) > leastMissRad()) return [];
  const counted = zeroResultOf({ shot: corrected, observation }, sighting);
  return counted
    .filter(({ missingClicks }) => isHitAtZero(missingClicks) || !isHitAtZero(result.missingClicks))
    .map((each) => ({ ...each, shot }));
}

/** The last of them that is meant. Whoever asks for each shot of years can't go through all of them every time. */
export function lastZeroResult(
  ledger: CalibrationLedger,
  rifleId: string,
  sighting: Sighting,
  isMeant: (shot: UsedSolutionShotEvent) => boolean,
): ZeroResult | undefined {
  const last = resultsAtZero(ledger).findLast(
    (result) =>
      isMeant(result.shot) &&
      isSightedSo(result.shot, rifleId, sighting) &&
      inClicksOf(sighting, result).length > 0,
  );
  return last && inClicksOf(sighting, last)[0];
}

const inClicksOf = (sighting: Sighting, result: ZeroResult): ZeroResult[] =>
  isSameClick(result.click, sighting) ? [result] : zeroResultOf(result, sighting);

/** Whether that rifle had this zero when the shot was fired, as far as its parts tell. */
export const isSightedSo = (
  { snapshot }: UsedSolutionShotEvent,
  rifleId: string,
  sighting: Sighting,
): boolean => snapshot.rifle.id === rifleId && isSameSighting(sightingThen(snapshot), sighting);

/** Of all rifles, as they were zeroed then. */
export const resultsAtZero = remembered((ledger: CalibrationLedger) =>
  ledger.shotEvents
    .flatMap((shot): ZeroResult[] => {
      const observation = effectiveObservationForShot(ledger, shot.id);
      if (!observation) return [];
      return zeroResultOf({ shot, observation }, shot.actualInitialDial);
    })
    .sort((a, b) => (a.shot.usedAt < b.shot.usedAt ? -1 : 1)),
);

function zeroResultOf({ shot, observation }: ShotResult, click: ZeroResult['click']): ZeroResult[] {
  if (!observation.observedCorrection) return [];
  const { elevation, wind } = observation.observedCorrection;
  const centredRad = { elevation: elevation.radians, wind: wind.radians };
  const { group, wasCalm } = observation;
  const missingClicks = missingAtZero(shot, centredRad, { ...group, wasCalm }, click);
  return missingClicks ? [{ shot, observation, missingClicks, click }] : [];
}

/**
 * What the last result of a load says together with those before it that chance may have set apart, each by its shots: one shot that hits
 * or misses says little beside a group. Earlier ones that it contradicts were shot before the scope was turned, and those of another charge
 * tell nothing of this one's.
 */
export function togetherAtZero(
  results: readonly ZeroResult[],
  tellingShots = TELLING_SHOTS,
): ZeroResult | undefined {
  const last = results.at(-1);
  if (!last) return undefined;
  const ofRound = results.filter(({ shot }) => isSameRound(shot.snapshot.load, last.shot.snapshot.load));
  const spreadOf = ({ shot, observation }: ZeroResult) =>
    centreSpreadRad(observation.group, shot.target.distanceM);
  const missedRad = { ...last.missingClicks.exactRad };
  let weight = spreadOf(last) ** -2;
  let [told, shotCount] = [last, shotCountOf(last)];
  for (const earlier of ofRound.slice(0, -1).reverse()) {
    if (shotCount >= tellingShots) break;
    const { exactRad, isWindOpen } = earlier.missingClicks;
    const spreadRad = spreadOf(earlier);
    const chanceRad = 2 * Math.hypot(spreadRad, weight ** -0.5);
    const isApart = (turret: 'elevation' | 'wind') =>
      Math.abs(exactRad[turret] - missedRad[turret]) > chanceRad;
    if (isWindOpen || last.missingClicks.isWindOpen || isApart('elevation') || isApart('wind')) break;
    if (shotCount >= SHOTS_OF_GROUP && isTurnedAsTold(earlier, missedRad)) break;
    const share = spreadRad ** -2 / (weight + spreadRad ** -2);
    for (const turret of ['elevation', 'wind'] as const) {
      missedRad[turret] += share * (exactRad[turret] - missedRad[turret]);
    }
    weight += spreadRad ** -2;
    shotCount += shotCountOf(earlier);
    if (shotCountOf(earlier) > shotCountOf(told)) told = earlier;
  }
  if (shotCount === shotCountOf(last)) return last;
  const { elevation, wind } = told.observation.observedCorrection!;
  const { exactRad } = told.missingClicks;
  const centredRad = {
    elevation: elevation.radians + missedRad.elevation - exactRad.elevation,
    wind: wind.radians + missedRad.wind - exactRad.wind,
  };
  const { wasCalm } = told.observation;
  const missingClicks = missingAtZero(told.shot, centredRad, { shotCount, wasCalm }, told.click);
  const isLastBeside = howToZero(last.missingClicks) !== '';
  return missingClicks
    ? { ...told, missingClicks: { ...missingClicks, ofShots: shotCount, isLastBeside } }
    : last;
}

/**
 * Whether later shots lie nearer to where the clicks take a load that it asked for than to where it was: whoever has turned the scope by a
 * click isn’t told to turn it by the same one again.
 */
function isTurnedAsTold(
  { missingClicks, click }: ZeroResult,
  missedRad: Readonly<Record<'elevation' | 'wind', number>>,
): boolean {
  const asked = (['elevation', 'wind'] as const).filter((turret) => missingClicks[turret] !== 0);
  const isNearer = (turret: 'elevation' | 'wind') => {
    const wasRad = missingClicks.exactRad[turret];
    const leftRad = wasRad - missingClicks[turret] * clickRadians(click);
    return Math.abs(missedRad[turret] - leftRad) < Math.abs(missedRad[turret] - wasRad);
  };
  return asked.length > 0 && asked.every(isNearer);
}

/** Whether no chance brings a miss together with that hit, or with the middle. */
export function isApartAtZero(turret: 'elevation' | 'wind', miss: ZeroResult, hit?: ZeroResult): boolean {
  const openOf = ({ shot, observation }: ZeroResult) =>
    2 * centreSpreadRad(observation.group, shot.target.distanceM);
  const chanceRad = Math.hypot(hit ? openOf(hit) : leastMissRad(), openOf(miss));
  const apartRad = miss.missingClicks.exactRad[turret] - (hit?.missingClicks.exactRad[turret] ?? 0);
  return Math.abs(apartRad) > chanceRad;
}

/**
 * The last result at what the record calls the zero by now, and didn't when it was shot. Where it hit on the turrets' scales holds, unless the
 * scope was zeroed anew.
 */
export function lastAtLaterZero(
  ledger: CalibrationLedger,
  sighting: Sighting,
  isMeant: (shot: UsedSolutionShotEvent) => boolean,
): ZeroResult | undefined {
  const { zeroDistanceM } = sighting;
  const shot = ledger.shotEvents.findLast(
    (each) =>
      isMeant(each) &&
      isNearlyAt(each.target.distanceM, zeroDistanceM) &&
      !isNearlyAt(each.snapshot.calculation.inputs.zeroDistanceM, zeroDistanceM) &&
      effectiveObservationForShot(ledger, each.id)?.observedCorrection,
  );
  const observation = shot && effectiveObservationForShot(ledger, shot.id);
  if (!shot || !observation) return undefined;
  const [result] = zeroResultOf({ shot: countedFrom(shot)(zeroDistanceM), observation }, sighting);
  return result && { ...result, shot };
}

/** What a velocity may be off that nobody has measured, as a share of it. */
const OPEN_VELOCITY = 0.02;
/** Two barrels differ by more, and it stays from the one that it was found out with. */
const OPEN_IN_OTHER_BARREL = 0.04;
/** Its drag moves a hit by a share that grows with the distance, until a calibration has found it. */
const OPEN_DRAG_PER_KM = 0.02;

/**
 * The first shot since that went farther away where the load's clicks alone would have it, and not lower or higher by what it had
 * missed at the zero, unless a later one missed so again. Only a group tells, and only one that neither scatter nor velocity explains
 * beside that miss. Whatever turns a scope moves all distances alike: where a nearer group missed as at the zero, drag hides that from a
 * farther one.
 */
export function disprovedBy(
  ledger: CalibrationLedger,
  zero: ZeroResult,
  until?: string,
): ShotResult | undefined {
  const flownShare = flownShareBefore(ledger, zero);
  const isMissOf = (shot: UsedSolutionShotEvent) => doesStillMiss(ledger, zero, shot, flownShare);
  const disproving: UsedSolutionShotEvent[] = [];
  for (const shot of shotsBetween(ledger, zero, zero.shot.usedAt, until)) {
    const isMiss = isMissOf(shot);
    if (isMiss) disproving.length = 0;
    else if (isMiss === false) disproving.push(shot);
  }
  if (disproving.length === 0) return undefined;
  const missedM = shotsBetween(ledger, zero, '', until)
    .filter((shot) => !isNearlyAt(shot.target.distanceM, zero.shot.target.distanceM) && isMissOf(shot))
    .map(({ target }) => target.distanceM);
  const shot = disproving.find(({ target }) => target.distanceM <= Math.min(...missedM));
  const observation = shot && effectiveObservationForShot(ledger, shot.id);
  return observation ? { shot, observation } : undefined;
}

/**
 * By which share of its angle the load’s last group farther away had missed before that: the same miss is its flight’s, and hides what the scope
 * does since. 0 where nothing tells.
 */
function flownShareBefore(ledger: CalibrationLedger, zero: ZeroResult): number {
  const { distanceM } = zero.shot.target;
  const isFarther = ({ target }: UsedSolutionShotEvent) =>
    target.distanceM > distanceM && !isNearlyAt(target.distanceM, distanceM);
  const before = shotsBetween(ledger, zero, '', zero.shot.usedAt).filter(isFarther).reverse();
  for (const shot of before) {
    const { observedCorrection, group } = effectiveObservationForShot(ledger, shot.id) ?? {};
    if (!observedCorrection || (group?.shotCount ?? 1) < SHOTS_OF_GROUP) continue;
    const askedRad = elevationInWindOf(shot);
    return askedRad > 0 ? observedCorrection.elevation.radians / askedRad - 1 : 0;
  }
  return 0;
}

/** By load and in their order: one of an earlier day may have been recorded last. */
const shotsByLoad = remembered(({ shotEvents }: CalibrationLedger) =>
  grouped(
    [...shotEvents].sort((one, other) => (one.usedAt < other.usedAt ? -1 : 1)),
    ({ snapshot }) => snapshot.load.id,
  ),
);

export const EVER = '9999';

/** Those of its load after a result at the zero, the latest last. */
export const shotsBetween = (
  ledger: CalibrationLedger,
  { shot: { snapshot } }: ZeroResult,
  since: string,
  until = EVER,
): UsedSolutionShotEvent[] =>
  (shotsByLoad(ledger).get(snapshot.load.id) ?? []).filter(
    (each) => each.usedAt > since && each.usedAt < until && isSameRound(each.snapshot.load, snapshot.load),
  );

/**
 * When a load that nobody had seen at the zero last hit farther away, before it missed there; empty where it didn’t. A group that missed there says
 * nothing of such a zero.
 */
export const hitFartherUntil = (ledger: CalibrationLedger, zero: ZeroResult, since: string): string =>
  shotsBetween(ledger, zero, since, zero.shot.usedAt).findLast(
    (each) => doesStillMiss(ledger, zero, each) === false && isHit(ledger, each),
  )?.usedAt ?? '';

function isHit(ledger: CalibrationLedger, shot: UsedSolutionShotEvent): boolean {
  const { observedCorrection, group } = effectiveObservationForShot(ledger, shot.id) ?? {};
  if (!observedCorrection) return false;
  const missedRad = observedCorrection.elevation.radians - elevationInWindOf(shot);
  return Math.abs(missedRad) < leastMissRad(group, shot.target.distanceM);
}

/** Whether the load had missed elsewhere by as much as it does at the zero. */
export const hadMissedAlike = (ledger: CalibrationLedger, zero: ZeroResult, since: string): boolean =>
  shotsBetween(ledger, zero, since, zero.shot.usedAt).some((each) => doesStillMiss(ledger, zero, each));

/** Null where the shot fits both, or neither. */
function doesStillMiss(
  ledger: CalibrationLedger,
  { shot, observation, missingClicks, click }: ZeroResult,
  later: UsedSolutionShotEvent,
  flownShare = 0,
): boolean | null {
  const result = effectiveObservationForShot(ledger, later.id);
  const shotCount = result?.group.shotCount ?? 1;
  if (!result?.observedCorrection || shotCount < SHOTS_OF_GROUP || result.confidence.level === 'low')
    return null;
  const askedRad = elevationInWindOf(withoutZeroMiss(later, radToCentre(missingClicks).elevation));
  const missedRad = result.observedCorrection.elevation.radians - askedRad;
  const missingRad = missingClicks.elevation * clickRadians(click);
  const scatterRad = Math.hypot(
    leastMissRad(observation.group, shot.target.distanceM),
    leastMissRad(result.group, later.target.distanceM),
  );
  // The drop goes by the square of the velocity.
  const isDragOpen = !later.snapshot.ballisticProfileVersion.sourceProposalId;
  const openDrag = isDragOpen ? (OPEN_DRAG_PER_KM * later.target.distanceM) / 1000 : 0;
  const openVelocity = isOfFormerBarrel(later.snapshot) ? OPEN_IN_OTHER_BARREL : OPEN_VELOCITY;
  const openShare = 2 * openVelocity + openDrag;
  const openRad = scatterRad + openShare * Math.abs(askedRad);
  const [isHit, isSameMiss] = [0, missingRad].map((rad) =>
    [0, flownShare * askedRad].some((flownRad) => Math.abs(missedRad - flownRad - rad) <= openRad),
  );
  // A scope that is as far off to the side as it was there hasn't been turned since: slow bullets hide that it is high.
  if (isHit && isBesideAlike({ shot: later, observation: result }, missingClicks.wind * clickRadians(click)))
    return null;
  return isHit === isSameMiss ? null : !isHit;
}

const isOfFormerBarrel = ({ rifle, load }: UsedSolutionShotEvent['snapshot']): boolean =>
  (rifle.formerBarrels ?? []).some(({ until }) => until > (velocitySince(load) ?? ''));

/** A misjudged wind may have done it as well: then it speaks for no scope that was turned, either. */
function isBesideAlike(later: ShotResult, missingRad: number): boolean {
  const { missedRad = 0 } = readSideways(later) ?? {};
  return missingRad !== 0 && Math.abs(missedRad - missingRad) <= Math.abs(missingRad) / 2;
}
