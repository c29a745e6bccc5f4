import type { BallisticSolution, SolutionInputs } from '../../ballistics/firing-solution-types';
import type { LocalData } from '../../document/local-data';
import { isSameMounted, type Mounted, mountedOn } from '../../records/mounted';
import { markedClick } from '../../records/scope-click';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger } from '../ledger/ledger-types';

const MEASURED = [
  'zeroDistanceM',
  'sightHeightMm',
  'clickUnit',
  'clickValue',
] as const satisfies readonly (keyof SolutionInputs)[];

/** What a rifle's zero belongs to: with another barrel, scope, mount or turret comes another zero. */
export interface Sighting extends Pick<SolutionInputs, (typeof MEASURED)[number]>, Mounted {}

/** A rifle and load as they are zeroed: those of a solution, or of the records. */
export interface ZeroedPair extends Pick<BallisticSolution, 'rifleId' | 'loadId' | 'calibrationAdjustment'> {
  inputs: Pick<SolutionInputs, (typeof MEASURED)[number]>;
}

export function sightingOf(
  { rifles }: Pick<LocalData, 'rifles'>,
  { rifleId, inputs }: Pick<ZeroedPair, 'rifleId' | 'inputs'>,
): Sighting {
  const { zeroDistanceM, sightHeightMm, clickUnit, clickValue } = inputs;
  const rifle = rifles.find(({ id }) => id === rifleId);
  return { zeroDistanceM, sightHeightMm, clickUnit, clickValue, ...mountedOn(rifle) };
}

/** What one of them doesn't say is no difference. */
export const isSameSighting = (one: Partial<Sighting>, other: Partial<Sighting>): boolean => {
  const [a, b] = [asMarked(one), asMarked(other)];
  return (
    MEASURED.every((part) => a[part] === undefined || b[part] === undefined || a[part] === b[part]) &&
    isSameMounted(one, other)
  );
};

/** Whoever has measured how far the turret moves has the same one as before. */
function asMarked(sighting: Partial<Sighting>): Partial<Sighting> {
  const { clickUnit, clickValue } = sighting;
  return clickUnit && clickValue
    ? { ...sighting, clickValue: markedClick({ clickUnit, clickValue }) }
    : sighting;
}

/** When the rifle was last shot with another scope, barrel or mount than these; empty if it never was. */
export const lastShotWithOther = (ledger: CalibrationLedger, rifleId: string, mounted: Mounted): string =>
  mountedShot(ledger).findLast((shot) => shot.rifleId === rifleId && !isSameMounted(shot, mounted))?.at ?? '';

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
