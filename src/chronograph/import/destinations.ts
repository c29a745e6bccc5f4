import type { Question } from '../../core/asking';
import { isPersonalItemVisible, lifecycleOf } from '../../document/items/lifecycle';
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

/** The others: rounds out of an old notebook were often shot with a load that was put away since. */
function archivedDestinations(document: Setups): (ChronographImportDestination & { since: string })[] {
  const isKept = (item: Setups['rifles' | 'loads'][number]) => lifecycleOf(item).state !== 'trashed';
  const { rifles, loads } = document;
  const kept = { ...document, rifles: rifles.filter(isKept), loads: loads.filter(isKept) };
  const inUse = new Set(visibleSetups(document).loads.map(({ id }) => id));
  return listChronographImportDestinations(kept)
    .filter(({ loadId }) => !inUse.has(loadId))
    .map((destination) => {
      const { loadId, rifleId } = destination;
      const times = [...rifles, ...loads].flatMap((item) =>
        item.id === loadId || item.id === rifleId ? (lifecycleOf(item).archivedAt ?? []) : [],
      );
      return { ...destination, since: times.sort()[0] ?? '' };
    });
}

/** As they are chosen from: one in the archive is taken out of it first. */
export const destinationChoices = (document: Setups): { value: string; label: string }[] => [
  ...chronographImportDestinations(document).map(({ loadId: value, label }) => ({ value, label })),
  ...archivedDestinations(document).map(({ loadId: value, label }) => ({
    value,
    label: `${label} · in the archive`,
  })),
];

/** Asked where the chosen load is in the archive; null for one in use. */
export function archivedQuestion(document: Setups, loadId: string): Question | null {
  const archived = archivedDestinations(document).find((destination) => destination.loadId === loadId);
  return archived
    ? {
        title: `Take ${archived.loadName} out of the archive?`,
        message: `Rounds are saved only to a load that you use. Once they are, you can archive it again in MY WORKSPACE.`,
        confirm: 'TAKE IT OUT',
      }
    : null;
}

/** Whether rounds of that day may have been shot with a load that was put away since. */
export const mayBeOfArchived = (document: Setups, firedOn: string): boolean =>
  firedOn !== '' && archivedDestinations(document).some(({ since }) => since >= firedOn);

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
