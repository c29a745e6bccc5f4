import type { Notice } from '../core/asking';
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

/** Why a load can't become its rifle's active one, and the way out. */
export function misfitNotice(rifle: RifleProfile, load: LoadProfile): Notice | undefined {
  const { compatible, warnings } = assessLoadRifleCompatibility(rifle, load);
  if (compatible) return undefined;
  return {
    title: `${load.name} does not fit ${rifle.name}`,
    message: `${warnings.join(' ')}\n\nIf it is made for this rifle after all, open it with EDIT and save it: it then takes over the rifle's chambering.`,
  };
}
