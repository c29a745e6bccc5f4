import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { compareText } from '../../shared/text-order';
import { setupNames } from '../session/session-setup';

/** A rifle and its load that an import may be saved to. */
export interface ChronographImportDestination {
  loadId: string;
  loadName: string;
  rifleId: string;
  rifleName: string;
  cartridge: string;
  label: string;
}

type Setups = Pick<LocalData, 'rifles' | 'loads'> & Partial<Pick<LocalData, 'settings'>>;

/** Those that are neither archived nor in Trash. A rifle takes its loads along. */
export function visibleSetups({ rifles, loads, settings }: Setups): Setups {
  const visibleRifles = rifles.filter(isPersonalItemVisible);
  const ids = new Set(visibleRifles.map(({ id }) => id));
  return {
    settings,
    rifles: visibleRifles,
    loads: loads.filter((load) => isPersonalItemVisible(load) && ids.has(load.rifleId)),
  };
}

export function listChronographImportDestinations(setups: Setups): ChronographImportDestination[] {
  const { rifles, loads } = setups;
  const rifleById = new Map(rifles.map((rifle) => [rifle.id, rifle]));
  return loads
    .flatMap((load) => {
      const { id: loadId, name: loadName, rifleId, cartridge } = load;
      const rifle = rifleById.get(rifleId);
      if (!rifle) return [];
      const label = [...setupNames({ load, rifle }, setups), cartridge].join(' · ');
      return { loadId, loadName, rifleId, rifleName: rifle.name, cartridge, label };
    })
    .sort((a, b) => compareText(a.label, b.label));
}

/** Where an import may go by now. */
export const chronographImportDestinations = (document: Setups): ChronographImportDestination[] =>
  listChronographImportDestinations(visibleSetups(document));

/** The only destination is chosen already; among several the user has the choice. */
export function initialChronographImportLoadId(
  destinations: readonly ChronographImportDestination[],
): string | null {
  const [only, ...others] = destinations;
  return only && others.length === 0 ? only.loadId : null;
}

export function requireChronographImportDestination(
  destinations: readonly ChronographImportDestination[],
  loadId: string | null,
): ChronographImportDestination {
  if (destinations.length === 0) {
    throw new Error('Create a rifle and load before importing chronograph evidence.');
  }
  if (!loadId) {
    throw new Error(
      'Choose the exact destination rifle and load before saving or applying this chronograph import.',
    );
  }
  const destination = destinations.find((candidate) => candidate.loadId === loadId);
  if (destination) return destination;
  throw new Error(
    'The selected destination rifle/load is no longer available. Review the import and choose again.',
  );
}
