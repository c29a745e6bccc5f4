import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { assessLoadRifleCompatibility } from './chambering';
import type { LoadProfile, RifleProfile } from './record-types';

export function activeRifle({ rifles, activeRifleId }: LocalData): RifleProfile | undefined {
  const rifle = rifles.find(({ id }) => id === activeRifleId);
  return rifle && isPersonalItemVisible(rifle) ? rifle : undefined;
}

/** The active rifle's own load. One of another chambering never counts, however it came to be chosen. */
export function activeLoad(document: LocalData): LoadProfile | undefined {
  const rifle = activeRifle(document);
  const load = document.loads.find(({ id }) => id === document.activeLoadId);
  const isUsable =
    rifle &&
    load?.rifleId === rifle.id &&
    isPersonalItemVisible(load) &&
    assessLoadRifleCompatibility(rifle, load).compatible;
  return isUsable ? load : undefined;
}
