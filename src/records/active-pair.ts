import type { Notice } from '../core/asking';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { remembered } from '../shared/remembered';
import { assessLoadRifleCompatibility, type Made } from './cartridges/load-fit';
import type { LoadProfile, RifleProfile } from './record-types';
import { knownCaliber } from './repair/rifle';

/** A rifle and load, and what they were called. */
export interface PairInUse {
  rifleId: string;
  rifleName: string;
  loadId: string;
  loadName: string;
}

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

const anyThatFit = remembered(({ id, caliber }: RifleProfile): Made => ({ rifleId: id, cartridge: caliber }));

/** Which rounds may be fired next: those of the load in use and, until one is chosen, whatever fits the rifle. */
export function roundsInUse(document: LocalData): LoadProfile | Made | undefined {
  const rifle = activeRifle(document);
  return activeLoad(document) ?? (rifle && anyThatFit(rifle));
}

/** A rifle's loads, the likeliest to be meant first: the one that it was last used with, then the latest. */
export function loadsByUse(
  { loads, lastLoads }: Pick<LocalData, 'loads' | 'lastLoads'>,
  rifleId: string,
): LoadProfile[] {
  const latestFirst = loads.filter((load) => load.rifleId === rifleId).reverse();
  const isLastUsed = ({ id }: LoadProfile) => id === lastLoads[rifleId];
  return [...latestFirst.filter(isLastUsed), ...latestFirst.filter((load) => !isLastUsed(load))];
}

/** The document with another rifle and load in use, as far as they can be. */
export const withPair = (
  document: LocalData,
  { rifleId, loadId }: Pick<PairInUse, 'rifleId' | 'loadId'>,
) => ({
  ...document,
  activeRifleId: rifleId,
  activeLoadId: loadId,
});

/**
 * The document with another rifle in use, and the load that this one was last shot with. Where only one can be fired in it, there is nothing
 * left to choose.
 */
export function withRifle(document: LocalData, activeRifleId: string): LocalData {
  const rifleOnly = { ...document, activeRifleId, activeLoadId: '' };
  const usable = document.loads.filter(({ id }) => activeLoad({ ...rifleOnly, activeLoadId: id }));
  const last = usable.find(({ id }) => id === document.lastLoads[activeRifleId]);
  const load = last ?? (usable.length === 1 ? usable[0] : undefined);
  return load ? { ...rifleOnly, activeLoadId: load.id } : rifleOnly;
}

interface Misfit extends Notice {
  /** The record in which it is mended. */
  toMend: { kind: 'rifle' | 'load'; id: string };
}

/** Why a load can't become its rifle's active one, and the way out. */
export function misfitNotice(rifle: RifleProfile, load: LoadProfile): Misfit | undefined {
  const { compatible, candidateChambering, warnings } = assessLoadRifleCompatibility(rifle, load);
  if (compatible) return undefined;
  if (knownCaliber(rifle) === null) {
    return {
      toMend: { kind: 'rifle', id: rifle.id },
      title: `${rifle.name} has no caliber yet`,
      message: `So nobody can tell whether ${load.name} fits it. Open the rifle with EDIT and enter its caliber.`,
    };
  }
  return {
    toMend: { kind: 'load', id: load.id },
    title: candidateChambering
      ? `${load.name} does not fit ${rifle.name}`
      : `${load.name} has no cartridge yet`,
    message: `${warnings.join(' ')}\n\nIf it is made for this rifle after all, open it with EDIT and ${candidateChambering ? 'say so there' : "save it: it then takes over the rifle's chambering"}.`,
  };
}

/** Why none of a rifle's loads can be used, though it has some. What is to be mended in the rifle is said once. */
export function misfitsOfRifle(
  { rifles, loads }: Pick<LocalData, 'rifles' | 'loads'>,
  rifleId: string,
): Misfit[] {
  const rifle = rifles.find(({ id }) => id === rifleId);
  if (!rifle) return [];
  const own = loads.filter((load) => load.rifleId === rifleId && isPersonalItemVisible(load));
  const misfits = own.flatMap((load) => misfitNotice(rifle, load) ?? []);
  return misfits.filter(({ toMend }, at) => at === 0 || toMend.kind === 'load');
}
