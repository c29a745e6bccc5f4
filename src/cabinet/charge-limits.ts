import type { PersonalItemKind } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { type KnownCharge, knownWhileEdited, maximumNotice } from '../records/known-charge';
import type { EquipmentSettingRecord, LoadProfile } from '../records/record-types';
import { type Subject, subjectOfSetting, writtenNotice } from '../records/written-charges';
import type { ReloadBatchRow } from '../reloading/batch/batch-row';
import { greatestCharge } from '../reloading/batch/charge';
import { normalizeReloadRecordBatch } from '../reloading/batch/repair-batch';
import { knownForRounds } from '../reloading/editor/value-doubts';
import { listOf, membersOf, numberOr, type Stored, textOf } from '../shared/stored-values';

export function knownOfLoad(item: Stored, { loads, publishedCharges }: LocalData): KnownCharge {
  const load = item as unknown as LoadProfile;
  return knownWhileEdited(
    load,
    loads.find(({ id }) => id === load.id),
    publishedCharges,
  );
}

export const knownOfBatch = (batch: Stored, document: LocalData): KnownCharge =>
  knownForRounds(batch as unknown as ReloadBatchRow, document);

const titleOf = ({ name }: Stored): Subject => ({ title: textOf(name) });

/** What the words of records are about that have no charge of their own. Of a bullet, a weight is told, and no charge. */
export const ABOUT = {
  rifle: ({ id, name, caliber }: Stored): Subject => ({
    rifle: { id: textOf(id), caliber: textOf(caliber) },
    title: textOf(name),
  }),
  component: (part: Stored): Subject | undefined =>
    part.categoryCode === 'projectile' ? undefined : titleOf(part),
  equipment: titleOf,
  equipmentSetting: (setting: Stored, document: LocalData): Subject =>
    subjectOfSetting(setting as unknown as EquipmentSettingRecord, document),
};

const written =
  (kind: keyof typeof ABOUT, wordsOf: (item: Stored) => unknown[]): Warn =>
  (item, document) => {
    const about = ABOUT[kind](item, document);
    return about ? writtenNotice(wordsOf(item).map(textOf), about, document.publishedCharges) : '';
  };

type Warn = (item: Stored, document: LocalData) => string;

const WARNINGS: Partial<Record<PersonalItemKind, Warn>> = {
  rifle: written('rifle', ({ name, notes }) => [name, notes]),
  load: (load, document) =>
    maximumNotice(numberOr(load.powderChargeGrains, 0), knownOfLoad(load, document), [load.name, load.notes]),
  component: written('component', ({ name, notes, values }) => [
    name,
    notes,
    ...listOf(values).map((said) => {
      const { label, value, unit } = membersOf(said);
      return [label, value, unit].map(textOf).join(' ');
    }),
  ]),
  equipment: written('equipment', ({ name, notes }) => [name, notes]),
  equipmentSetting: written('equipmentSetting', ({ title, value, unit, notes }) => [
    title,
    `${textOf(value)} ${textOf(unit)}`,
    notes,
  ]),
  reloadBatch(row, document) {
    const batch = normalizeReloadRecordBatch(row.recordV2);
    const grains = batch ? greatestCharge(batch) : numberOr(row.powderChargeGrains, 0);
    return maximumNotice(grains ?? 0, knownOfBatch(row, document), [row.lot, row.notes]);
  },
};

/** What stands at a record for as long as it gives more powder than is published by now, whoever said that it is right. */
export const chargeWarning = (kind: PersonalItemKind, item: Stored, document: LocalData): string =>
  WARNINGS[kind]?.(item, document) ?? '';
