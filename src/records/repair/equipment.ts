/*
 * Repairs the stored list of equipment and that of the settings made with it. Equipment needs a
 * name; a setting needs its equipment, a title and a value, or it is dropped. Settings are
 * repaired against the document, because their links to a rifle and a load are checked there.
 */
import type { LocalData } from '../../document/local-data';
import { personalListNormalizer, type WithEvery } from '../../document/repair/item-list';
import { idOf, recordTimes } from '../../document/repair/values';
import { firstText } from '../../shared/first-text';
import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { localDateOnly } from '../../shared/times';
import { formerRecord } from '../names/former-records';
import type { EquipmentRecord, EquipmentSettingRecord } from '../record-types';

export const normalizeEquipment = personalListNormalizer((stored): WithEvery<EquipmentRecord> | null => {
  // These two are read into makeModel below and don’t stay beside it.
  const { manufacturer, model, ...kept } = stored;
  const name = textOf(stored.name);
  if (!name) return null;
  return {
    ...kept,
    id: idOf(stored, 'equipment'),
    category: firstText(stored.category, 'Other'),
    name,
    makeModel: firstText(stored.makeModel, manufacturer, model),
    serialNumber: textOf(stored.serialNumber),
    notes: textOf(stored.notes),
    ...recordTimes(stored),
  };
});

type Linkable = Pick<LocalData, 'rifles' | 'loads' | 'formerRecords'>;

/** A setting outlives its rifle and load, and goes on saying which one it was made for: it never suits every other. */
export const normalizeEquipmentSettings = personalListNormalizer(
  (stored, _position, document: Linkable): WithEvery<EquipmentSettingRecord> | null => {
    // Former names of loadId and recordedAt: they are read below where the present ones are
    // missing, and not kept.
    const { profileId, date, ...kept } = stored;
    const equipmentId = textOf(stored.equipmentId);
    const title = textOf(stored.title);
    const value = textOf(stored.value);
    // All three are texts by now, so a value of “0” passes.
    if (!equipmentId || !title || !value) return null;
    return {
      ...kept,
      id: idOf(stored, 'equipment-setting'),
      equipmentId,
      rifleId: linkTo(document, 'rifle', stored.rifleId),
      loadId: linkTo(document, 'load', stored.loadId ?? profileId),
      title,
      value,
      unit: textOf(stored.unit),
      notes: textOf(stored.notes),
      recordedAt: firstText(stored.recordedAt, date, localDateOnly()),
      ...recordTimes(stored),
    };
  },
  ({ rifleId, loadId }, document) =>
    rifleId === linkTo(document, 'rifle', rifleId) && loadId === linkTo(document, 'load', loadId),
);

type Identified = readonly { id: string }[];

/**
 * Keeps an id that belongs to a present record or to a former one that the document remembers; any
 * other becomes null. The settings’ last function compares with the same result, so a link counts
 * as sound only if it would come through unchanged.
 */
function linkTo(document: Linkable, kind: 'rifle' | 'load', stored: unknown): string | null {
  const id = firstText(stored);
  const items = kind === 'rifle' ? document.rifles : document.loads;
  return id && (idsOf(items).has(id) || formerRecord(document, { kind, id })) ? id : null;
}

/**
 * Goes by the list it was made from, so checking two links for each setting needn’t walk through
 * all rifles and loads.
 */
const idsOf = remembered((items: Identified): ReadonlySet<string> => new Set(items.map(({ id }) => id)));
