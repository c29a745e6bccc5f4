import type { PhonePart } from '../document/document-part';
import { fieldwiseListPart } from '../document/items/item-part';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { textOf } from '../shared/stored-values';
import { RECORD_FIELDS } from './record-fields';
import { normalizeComponents } from './repair/component';
import { normalizeEquipment, normalizeEquipmentSettings } from './repair/equipment';
import { normalizeLoads } from './repair/load';
import { normalizeRifles } from './repair/rifle';

const { rifle, load, component, equipment, equipmentSetting } = RECORD_FIELDS;
export const rifles = fieldwiseListPart((stored) => normalizeRifles(stored), rifle);
export const loads = fieldwiseListPart((stored, document) => normalizeLoads(stored, document.rifles), load);
export const components = fieldwiseListPart((stored) => normalizeComponents(stored), component);
export const reloadingEquipment = fieldwiseListPart((stored) => normalizeEquipment(stored), equipment);
export const equipmentSettings = fieldwiseListPart(
  (stored, document) => normalizeEquipmentSettings(stored, document),
  equipmentSetting,
);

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
