import type { PersonalItemKind } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { type KnownCharge, knownWhileEdited, loadNotice, maximumNotice } from '../records/known-charge';
import type { LoadProfile } from '../records/record-types';
import { ABOUT, wordsNotice } from '../records/record-words';
import type { ReloadBatchRow } from '../reloading/batch/batch-row';
import { greatestCharge } from '../reloading/batch/charge';
import { recordBatchOf } from '../reloading/batch/stored-batches';
import { knownForRounds } from '../reloading/editor/value-doubts';
import { numberOr, type Stored } from '../shared/stored-values';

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

type Warn = (item: Stored, document: LocalData) => string;

const WARNINGS: Partial<Record<PersonalItemKind, Warn>> = {
  load: (load, { publishedCharges }) => loadNotice(load as unknown as LoadProfile, publishedCharges),
  reloadBatch(row, document) {
    const batch = recordBatchOf(row as unknown as ReloadBatchRow);
    const grains = batch ? greatestCharge(batch) : numberOr(row.powderChargeGrains, 0);
    return maximumNotice(grains ?? 0, knownOfBatch(row, document), [row.lot, row.notes]);
  },
};

/** What stands at a record for as long as it gives more powder than is published by now, whoever said that it is right. */
export const chargeWarning = (kind: PersonalItemKind, item: Stored, document: LocalData): string =>
  kind in ABOUT
    ? wordsNotice(kind as keyof typeof ABOUT, item, document)
    : (WARNINGS[kind]?.(item, document) ?? '');
