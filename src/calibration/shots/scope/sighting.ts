import type { BallisticSolution, SolutionInputs } from '../../../ballistics/firing-solution-types';
import type { LocalData } from '../../../document/local-data';
import { isSameMounted, type Mounted, mountedOn } from '../../../records/rifle/mounted';
import { isSameClick, isSameSight, type Sight, sightOf } from '../../../records/rifle/sight';
import { isNearlyAt } from '../../../shared/near';
import { remembered } from '../../../shared/remembered';
import type {
  CalibrationLedger,
  UsedSolutionShotEvent,
  UsedSolutionSnapshot,
} from '../../ledger/ledger-types';

/** What a rifle's zero belongs to: with another barrel, scope, mount or turret comes another zero. */
export interface Sighting extends Sight, Pick<SolutionInputs, 'zeroDistanceM'>, Mounted {}

/** A rifle and load as they are zeroed: those of a solution, or of the records. */
export interface ZeroedPair extends Pick<BallisticSolution, 'rifleId' | 'loadId' | 'calibrationAdjustment'> {
  inputs: Sight & Pick<SolutionInputs, 'zeroDistanceM'>;
}

export function sightingOf(
  { rifles }: Pick<LocalData, 'rifles'>,
  { rifleId, inputs }: Pick<ZeroedPair, 'rifleId' | 'inputs'>,
): Sighting {
  const rifle = rifles.find(({ id }) => id === rifleId);
  return { zeroDistanceM: inputs.zeroDistanceM, ...sightOf(inputs), ...mountedOn(rifle) };
}

/** What the zero of a shot belonged to. */
export const sightingThen = ({
  rifle,
  calculation,
}: Pick<UsedSolutionSnapshot, 'rifle' | 'calculation'>): Sighting => ({
  ...calculation.inputs,
  ...mountedOn(rifle),
});

/** The same in clicks as they are known by now. What its record said of them then is the same sight. */
export function sightingByNow({
  snapshot,
  actualInitialDial: { clickUnit, clickValue },
}: Pick<UsedSolutionShotEvent, 'snapshot' | 'actualInitialDial'>): Sighting {
  const then = sightingThen(snapshot);
  return isSameClick(then, { clickUnit, clickValue })
    ? then
    : { ...then, clickUnit, clickValue, wrongSights: [...(then.wrongSights ?? []), sightOf(then)] };
}

/** What one of them doesn't say is no difference. */
export const isSameSighting = (one: Partial<Sighting>, other: Partial<Sighting>): boolean =>
  isSameZeroDistance(one, other) && hasSameSight(one, other) && isSameMounted(one, other);

/** 110 yards are the 100 m of somebody who has changed the unit. */
export const isSameZeroDistance = (one: Partial<Sighting>, other: Partial<Sighting>): boolean =>
  !one.zeroDistanceM || !other.zeroDistanceM || isNearlyAt(one.zeroDistanceM, other.zeroDistanceM);

/** Its owner may have corrected what the record said of it. */
const hasSameSight = (one: Partial<Sighting>, other: Partial<Sighting>): boolean =>
  sightsOf(one).some((sight) => sightsOf(other).some((others) => isSameSight(sight, others)));

const sightsOf = (sighting: Partial<Sighting>): readonly Partial<Sight>[] => [
  sighting,
  ...(sighting.wrongSights ?? []),
];

/** When the rifle was last shot with another scope, barrel or mount than these; empty if it never was. */
export function lastShotWithOther(ledger: CalibrationLedger, rifleId: string, mounted: Mounted): string {
  const last = mountedShot(ledger).findLast(
    (shot) => shot.rifleId === rifleId && !isSameMounted(shot, mounted),
  );
  const { remountedAt = last?.at } = mounted;
  // Another phone may not have heard yet of what was changed: its later shots end nothing that was seen with these.
  return last && remountedAt && remountedAt < last.at ? remountedAt : (last?.at ?? '');
}

/** All that each rifle was shot with, and its last shot, in the order of these. */
const mountedShot = remembered((ledger: CalibrationLedger) => {
  const last = new Map<string, Mounted & { rifleId: string; at: string }>();
  for (const { usedAt: at, snapshot } of ledger.shotEvents) {
    const shot = { rifleId: snapshot.rifle.id, ...mountedOn(snapshot.rifle) };
    const key = JSON.stringify(shot);
    if (at > (last.get(key)?.at ?? '')) last.set(key, { ...shot, at });
  }
  return [...last.values()].sort((a, b) => (a.at < b.at ? -1 : 1));
});
