import { personalListNormalizer, type WithEvery } from '../../document/repair/item-list';
import { idOf, recordTimes } from '../../document/repair/values';
import { firstText } from '../../shared/first-text';
import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { localDateOnly } from '../../shared/times';
import type { EquipmentRecord, EquipmentSettingRecord, LoadProfile, RifleProfile } from '../record-types';

export const normalizeEquipment = personalListNormalizer((stored): WithEvery<EquipmentRecord> | null => {
  const name = textOf(stored.name);
  if (!name) return null;
  return {
    id: idOf(stored, 'equipment'),
    category: firstText(stored.category, 'Other'),
    name,
    makeModel: firstText(stored.makeModel, stored.manufacturer, stored.model),
    serialNumber: textOf(stored.serialNumber),
    notes: textOf(stored.notes),
    ...recordTimes(stored),
  };
});

interface Linkable {
  rifles: readonly RifleProfile[];
  loads: readonly LoadProfile[];
}

/** A setting outlives its rifle and load; only the link to them ends. */
export const normalizeEquipmentSettings = personalListNormalizer(
  (stored, _position, { rifles, loads }: Linkable): WithEvery<EquipmentSettingRecord> | null => {
    const equipmentId = textOf(stored.equipmentId);
    const title = textOf(stored.title);
    const value = textOf(stored.value);
    if (!equipmentId || !title || !value) return null;
    return {
      id: idOf(stored, 'equipment-setting'),
      equipmentId,
      rifleId: linkTo(rifles, stored.rifleId),
      loadId: linkTo(loads, stored.loadId ?? stored.profileId),
      title,
      value,
      unit: textOf(stored.unit),
      notes: textOf(stored.notes),
      recordedAt: firstText(stored.recordedAt, stored.date, localDateOnly()),
      ...recordTimes(stored),
    };
  },
  ({ rifleId, loadId }, { rifles, loads }) =>
    (rifleId === null || idsOf(rifles).has(rifleId)) && (loadId === null || idsOf(loads).has(loadId)),
);

type Identified = readonly { id: string }[];

function linkTo(items: Identified, stored: unknown): string | null {
  const id = firstText(stored);
  return idsOf(items).has(id) ? id : null;
}

const idsOf = remembered((items: Identified): ReadonlySet<string> => new Set(items.map(({ id }) => id)));
