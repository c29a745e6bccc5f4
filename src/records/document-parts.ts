import type { PhonePart } from '../document/document-part';
import { listPart } from '../document/items/item-part';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { textOf } from '../shared/stored-values';
import { normalizeComponents } from './repair/component';
import { normalizeEquipment, normalizeEquipmentSettings } from './repair/equipment';
import { normalizeLoads } from './repair/load';
import { normalizeRifles } from './repair/rifle';

export const rifles = listPart((stored) => normalizeRifles(stored));
export const loads = listPart((stored, document) => normalizeLoads(stored, document.rifles));
export const components = listPart((stored) => normalizeComponents(stored));
export const reloadingEquipment = listPart((stored) => normalizeEquipment(stored));
export const equipmentSettings = listPart((stored, document) => normalizeEquipmentSettings(stored, document));

export const activeRifleId = selection((document) => document.rifles);
export const activeLoadId = selection(({ loads: all, activeRifleId: rifleId }) =>
  rifleId ? all.filter((load) => load.rifleId === rifleId) : [],
);

/** An archived or trashed record can't be the one in use. */
function selection(choices: (document: LocalData) => readonly { id: string }[]): PhonePart<string> {
  return {
    belongsTo: 'phone',
    empty: () => '',
    repair(stored, document) {
      const id = textOf(stored);
      const item = choices(document).find((candidate) => candidate.id === id);
      return item && isPersonalItemVisible(item) ? item.id : '';
    },
  };
}
