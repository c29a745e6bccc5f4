import { clickRadians } from '../../../ballistics/angles';
import { leastMissRad } from '../../../ballistics/group-centre';
import { isHitAtZero } from '../../../ballistics/missing-at-zero';
import type { RifleProfile } from '../../../records/record-types';
import { mountedOn, ownScopeOf, scopePartOf } from '../../../records/rifle/mounted';
import { sightOf } from '../../../records/rifle/sight';
import { rememberedFor } from '../../../shared/remembered';
import { justBefore } from '../../../shared/times';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { flightLedger, OF_SHOTS, type Shots } from '../flight-ledger';
import { isSameLoad, isSameRound, roundOf } from '../learned/same-round';
import { sightingThen } from '../scope/sighting';
import { disprovedBy, isApartAtZero, isSightedSo, resultsAtZero, type ZeroResult } from './zero-results';
import { byTime, type KnownZeroing, toldZeroings, type Zeroing } from './zeroing';

export type Zeroed = Shots;

/**
 * When scopes were zeroed by their owner's word, and when shots speak for it. What was shot before either may count from another
 * zero. Only a word ends what a load was seen to do: a miss may have been a fluke.
 */
export const knownZeroings = rememberedFor(OF_SHOTS, (document: Zeroed): readonly KnownZeroing[] => {
  const told = toldZeroings(document);
  const shown = shownZeroings(flightLedger(document), told, document.rifles);
  return shown.length > 0 ? [...told, ...shown].sort(byTime) : told;
});

/** What was found out with a scope since it was last turned. */
interface SinceTurned {
  at: string;
  hittingRifles: Set<string>;
  missed: Map<string, ZeroResult>;
}

/**
 * A load that missed at the zero and hits there by the same clicks speaks for a scope that was turned in between, and so does one that goes
 * farther away as if it had never missed; or a hit on another rifle than the one that the scope was zeroed on.
 */
function shownZeroings(
  ledger: CalibrationLedger,
  told: readonly Zeroing[],
  rifles: readonly RifleProfile[],
): KnownZeroing[] {
  const ownScopes = new Map(rifles.map((rifle) => [rifle.id, ownScopeOf(rifle)]));
  const scopes = new Map<string, SinceTurned>();
  const turned = (scope: string, at = ''): SinceTurned => {
    const since = { at, hittingRifles: new Set<string>(), missed: new Map<string, ZeroResult>() };
    scopes.set(scope, since);
    return since;
  };
  const hear = ({ rifleId, loadId, scopePart = rifleId, isNew, at }: Zeroing) => {
    const since = (!isNew && scopes.get(scopePart)) || turned(scopePart, at);
    // One without a load says that no load hits.
    if (loadId) since.hittingRifles.add(rifleId);
    since.missed.delete(loadId);
  };
  const words = [...told].sort(byTime);
  const results = resultsAtZero(ledger);
  const shown: KnownZeroing[] = [];
  for (const result of results) {
    const { usedAt, snapshot } = result.shot;
    const { load } = snapshot;
    const rifle = { ...snapshot.rifle, ownScope: ownScopes.get(snapshot.rifle.id) };
    while (words[0] && words[0].at < usedAt) hear(words.shift()!);
    const scope = scopePartOf(rifle) ?? rifle.id;
    const since = scopes.get(scope) ?? turned(scope);
    const missed = since.missed.get(load.id);
    const isMended = !!missed && isSameAmmunition(missed, result) && isMissMended(missed, result);
    const isHit = isHitAtZero(result.missingClicks);
    const isOnOther = isHit && since.hittingRifles.size > 0 && !since.hittingRifles.has(rifle.id);
    const now = isMended || isOnOther ? turned(scope, usedAt) : since;
    if (isMended) shown.push(zeroingOf(result, rifle, missed, knownUntil(results, missed)));
    else if (isOnOther) shown.push(zeroingOf(result, rifle));
    if (isHit) {
      now.hittingRifles.add(rifle.id);
      now.missed.delete(load.id);
      continue;
    }
    now.missed.set(load.id, result);
    const next = results.find(({ shot }) => shot.usedAt > usedAt && shot.snapshot.load.id === load.id);
    const ending = words.find(({ rifleId, scopePart = rifleId, loadId, isNew }) =>
      isNew ? scopePart === scope : loadId === load.id,
    );
    // Beside the load that the scope is zeroed with, each time it is, another one misses by the same all the while.
    const isBesideOther = !!ending && ending.loadId !== load.id && !!next && ending.at < next.shot.usedAt;
    if (isBesideOther && isSameMiss(result, next)) continue;
    const until = [next?.shot.usedAt ?? [], ending?.at ?? []].flat().sort()[0];
    const flown = wordOnMiss(told, results, result, now.at) ? undefined : disprovedBy(ledger, result, until);
    if (!flown) continue;
    const turn = zeroingOf(flown, rifle, result, knownUntil(results, result));
    // That shot counts from the next zero.
    const at = justBefore(turn.at);
    shown.push({ ...turn, at });
    words.push({ ...turn, at });
    words.sort(byTime);
  }
  return shown;
}

/**
 * The owner's word that the scope wasn't zeroed since this miss, or since an earlier one of the same size: whoever shoots there again has
 * seen that it is still so.
 */
export const wordOnMiss = (
  words: readonly Zeroing[],
  results: readonly ZeroResult[],
  last: ZeroResult,
  since: string,
): Zeroing | undefined =>
  words.findLast(({ stillMisses, at }) => {
    const said = stillMisses && results.find(({ observation }) => observation.id === stillMisses);
    return said && at > since && isSameLoad(said.shot, last.shot) && isSameMiss(said, last);
  });

const isSameMiss = ({ missingClicks: one }: ZeroResult, { missingClicks: other, click }: ZeroResult) =>
  (['elevation', 'wind'] as const).every(
    (turret) => Math.abs(one[turret] - other[turret]) * clickRadians(click) <= leastMissRad(),
  );

const isSameAmmunition = ({ shot: { snapshot } }: ZeroResult, { shot }: ZeroResult): boolean =>
  isSightedSo(shot, snapshot.rifle.id, sightingThen(snapshot)) &&
  isSameRound(snapshot.load, shot.snapshot.load);

/** On a turret that it missed by, it hits now, or misses to the other side, and by more than chance does. */
function isMissMended(miss: ZeroResult, result: ZeroResult): boolean {
  const [before, now] = [miss.missingClicks, result.missingClicks];
  const isMended = (turret: 'elevation' | 'wind') =>
    before[turret] !== 0 && before[turret] * now[turret] <= 0 && isApartAtZero(turret, miss, result);
  return isMended('elevation') || (!now.isWindOpen && isMended('wind'));
}

/** When exactly it was turned, nobody knows: a miss since the last one from before may be of now. */
const knownUntil = (results: readonly ZeroResult[], last: ZeroResult): string[] =>
  results.flatMap(({ shot }) => (shot.usedAt <= last.shot.usedAt ? shot.id : []));

function zeroingOf(
  result: ShotResult,
  rifle: RifleProfile,
  missed?: ZeroResult,
  knownShots?: readonly string[],
): KnownZeroing {
  const { usedAt, snapshot } = result.shot;
  const { load, calculation } = snapshot;
  return {
    zeroDistanceM: calculation.inputs.zeroDistanceM,
    ...sightOf(calculation.inputs),
    ...mountedOn(rifle),
    rifleId: rifle.id,
    loadId: load.id,
    round: roundOf(load),
    at: usedAt,
    isNew: true,
    shownBy: { missed, result },
    ...(knownShots && { knownShots }),
  };
}
