import type { PhonePart } from '../document/document-part';
import { fieldwiseListPart } from '../document/items/item-part';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { preferStored } from '../shared/prefer-stored';
import { membersOf, textOf } from '../shared/stored-values';
import type { PairInUse } from './active-pair';
import { withRecipeParts } from './join/recipe-parts';
import { RECORD_FIELDS } from './join/record-fields';
import { settleMounted } from './join/settle-fields';
import { settleLoad } from './join/settle-load';
import { withFormerNames } from './names/former-names';
import { asNamedAlike } from './parts/part-names';
import { normalizeComponents } from './repair/component';
import { normalizeEquipment, normalizeEquipmentSettings } from './repair/equipment';
import { normalizeLoads } from './repair/load';
import { normalizeRifles } from './repair/rifle';
import { withRemounted } from './rifle/mounted';
import { withNotesKept } from './rounds/noted-lines';
import { withVerifiedEnded } from './rounds/verified';
import { withVelocityTimes } from './velocity/velocity-time';

const { rifle, load, component, equipment, equipmentSetting } = RECORD_FIELDS;
const rifleList = fieldwiseListPart((stored) => normalizeRifles(stored), rifle, settleMounted, asNamedAlike);
export const rifles: typeof rifleList = {
  ...rifleList,
  edited: (before, after, inHistory) =>
    rifleList.edited!(before, withFormerNames(before, withRemounted(before, after, inHistory))),
};
const loadList = fieldwiseListPart(
  (stored, document) => normalizeLoads(stored, document.rifles),
  load,
  settleLoad,
  withRecipeParts,
);
export const loads: typeof loadList = {
  ...loadList,
  edited: (before, after) =>
    loadList.edited!(
      before,
      withFormerNames(
        before,
        withNotesKept(before, withVerifiedEnded(before, withVelocityTimes(before, after))),
      ),
    ),
};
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

/** The rifle and load that were last in use together: still known once one of them is put away or deleted. */
export const lastPair: PhonePart<PairInUse | null> = {
  belongsTo: 'phone',
  empty: () => null,
  repair(stored, { rifles: allRifles, loads: allLoads, activeRifleId: rifleId, activeLoadId: loadId }) {
    const nameIn = (records: readonly { id: string; name: string }[], wanted: string) =>
      records.find(({ id }) => id === wanted)?.name ?? '';
    const known = membersOf(stored);
    const pair = loadId
      ? { rifleId, rifleName: nameIn(allRifles, rifleId), loadId, loadName: nameIn(allLoads, loadId) }
      : {
          rifleId: textOf(known.rifleId),
          rifleName: textOf(known.rifleName),
          loadId: textOf(known.loadId),
          loadName: textOf(known.loadName),
        };
    return pair.loadId ? preferStored(stored, pair) : null;
  },
};

/** The load that each rifle was last in use with, by the rifle's id: whoever goes back to a rifle goes on with that. */
export const lastLoads: PhonePart<Readonly<Record<string, string>>> = {
  belongsTo: 'phone',
  empty: () => ({}),
  repair(stored, { activeRifleId: rifleId, activeLoadId: loadId }) {
    const known = Object.entries(membersOf(stored)).map(([rifle, load]) => [rifle, textOf(load)]);
    return preferStored(stored, { ...Object.fromEntries(known), ...(loadId && { [rifleId]: loadId }) });
  },
};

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
