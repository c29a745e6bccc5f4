import { isHitAtZero } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { isSameMounted, mountedOn, remountedOn } from '../../../records/rifle/mounted';
import { isSameHeight } from '../../../records/rifle/sight';
import { dayText } from '../../../shared/times';
import { flightLedger } from '../flight-ledger';
import { isSameRound } from '../learned/same-round';
import {
  isSameSighting,
  isSameZeroDistance,
  type Sighting,
  sightingOf,
  sightingThen,
  type ZeroedPair,
} from '../scope/sighting';
import type { Zeroed } from './shown-zeroings';
import { disprovedBy, lastAtLaterZero, resultsAtZero, type ZeroResult } from './zero-results';
import { toldZeroings, type Zeroing } from './zeroing';

/** Why what was known of a load at the zero says nothing of it any more. */
export interface EndedZero {
  /** Goes on after "not confirmed since". */
  change: string;
  /** A scope that was just put on may be off by any angle. */
  isRemounted?: boolean;
  /** The scope is zeroed at another distance by now, and nobody has said with which load. */
  isElsewhere?: boolean;
  /** What the load last did there, if that was a miss and nobody says that the scope was touched. */
  miss?: ZeroResult;
}

/** When a rifle got another scope, barrel or mount. Before it had a load, nobody had zeroed it: its record was only filled in. */
export const remountedWithLoad = (
  loads: readonly LoadProfile[],
  { id, remountedAt = '' }: Pick<RifleProfile, 'id' | 'remountedAt'>,
): string => (loads.some((load) => load.rifleId === id && load.createdAt < remountedAt) ? remountedAt : '');

/** `set`: who last set the scales of the scope to 0; `calibratedAt`: from when on a calibration makes up for misses. */
export function endedZero(
  document: Zeroed & Pick<LocalData, 'loads'>,
  solution: ZeroedPair,
  set: Zeroing | undefined,
  calibratedAt: string,
): EndedZero | undefined {
  const { rifleId, loadId } = solution;
  const now = sightingOf(document, solution);
  const remountedAt = remountedWithLoad(document.loads, { id: rifleId, ...now });
  const since = set?.at ?? '';
  const word = toldZeroings(document).findLast(
    (said) => said.rifleId === rifleId && said.loadId === loadId && said.at >= since,
  );
  const ledger = flightLedger(document);
  const result = resultsAtZero(ledger).findLast(
    ({ shot: { snapshot, usedAt } }) =>
      snapshot.rifle.id === rifleId && snapshot.load.id === loadId && usedAt > (word?.at ?? since),
  );
  const lastAt = [since, word?.at ?? '', result?.shot.usedAt ?? ''].sort().at(-1)!;
  if (remountedAt > lastAt) {
    const rifle = document.rifles.find(({ id }) => id === rifleId);
    // Its owner has said by when it was on, and not the day.
    const isSaid = rifle?.formerMounted?.at(-1)?.isSaid;
    const day = dayText(rifle ? remountedOn(rifle) : remountedAt);
    return { change: `${REMOUNTED}${isSaid ? '' : ` on ${day}`}`, isRemounted: true };
  }
  const load = document.loads.find(({ id }) => id === loadId);
  const isOfNow = ({ shot: { snapshot, usedAt } }: ZeroResult) =>
    !!load && isSameRound(snapshot.load, load) && usedAt > calibratedAt;
  const atNow = lastAtLaterZero(
    ledger,
    now,
    ({ usedAt, snapshot: { rifle, load } }) =>
      rifle.id === rifleId && load.id === loadId && usedAt > lastAt && isSameMounted(mountedOn(rifle), now),
  );
  if (atNow && isOfNow(atNow) && !isHitAtZero(atNow.missingClicks)) {
    const before = sightingThen(atNow.shot.snapshot);
    return { change: changeOf(before, now), isElsewhere: isZeroedElsewhere(before, now), miss: atNow };
  }
  const snapshot = result?.shot.snapshot;
  const then = snapshot ? sightingThen(snapshot) : word;
  if (!then || isSameSighting(then, now)) return undefined;
  const isMiss =
    result &&
    !isHitAtZero(result.missingClicks) &&
    isSameMounted(then, now) &&
    isOfNow(result) &&
    !disprovedBy(ledger, result);
  return {
    change: changeOf(then, now),
    isRemounted: !isSameMounted(then, now),
    isElsewhere: isZeroedElsewhere(then, now),
    ...(isMiss && { miss: result }),
  };
}

const isZeroedElsewhere = (then: Partial<Sighting>, now: Sighting): boolean =>
  isSameMounted(then, now) && !isSameZeroDistance(then, now);

const REMOUNTED = 'scope, barrel or mount was changed';

function changeOf(then: Partial<Sighting>, now: Sighting): string {
  if (!isSameMounted(then, now)) return REMOUNTED;
  if (isZeroedElsewhere(then, now)) {
    return `the zero was changed from ${then.zeroDistanceM} m`;
  }
  return `the rifle’s ${isSameHeight(then, now) ? 'click' : 'sight height'} was changed`;
}
