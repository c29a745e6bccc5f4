/*
 * Turns the calibration ledger around, from records that name items to items with the records that
 * name them. `referencesByItem` builds the whole map from a ledger, and `auditReferences` looks up
 * one item in it under the key `kind:id`.
 */
import type { CalibrationLedger } from '../calibration/ledger/ledger-types';
import type { PersonalItemKind, PersonalItemRef } from '../document/items/kinds';
import { remembered } from '../shared/remembered';

/** The ledger's records by the item that they name. */
const referencesByItem = remembered((ledger: CalibrationLedger): ReadonlyMap<string, Set<string>> => {
  const byItem = new Map<string, Set<string>>();
  // Collects into a set, so a record that names an item twice is listed once.
  const add = (kind: PersonalItemKind, id: string, reference: string) => {
    const references = byItem.get(`${kind}:${id}`);
    if (references) references.add(reference);
    else byItem.set(`${kind}:${id}`, new Set([reference]));
  };
  const addPair = (rifleId: string, loadId: string, reference: string) => {
    add('rifle', rifleId, reference);
    add('load', loadId, reference);
  };
  for (const { id, rifleId, loadId } of ledger.profileVersions) addPair(rifleId, loadId, `profile:${id}`);
  for (const { id, rifleId, loadId } of ledger.rangeDays) addPair(rifleId, loadId, `range-day:${id}`);
  for (const { id, snapshot } of ledger.shotEvents) {
    addPair(snapshot.rifle.id, snapshot.load.id, `shot:${id}`);
    // A shot without a box counts for its rifle and load only.
    if (snapshot.fromBox) add('reloadBatch', snapshot.fromBox.id, `shot:${id}`);
  }
  for (const { id, sourceKind, sourceRecordId } of ledger.legacyEvidence) {
    // Any source other than 'dope' is taken for a chronograph session.
    const kind = sourceKind === 'dope' ? 'dopeRecord' : 'chronographSession';
    add(kind, sourceRecordId, `legacy-evidence:${id}`);
  }
  return byItem;
});

/** What the calibration history says about an item; it stays readable when the item is gone. */
export function auditReferences(ledger: CalibrationLedger, { kind, id }: PersonalItemRef): string[] {
  // An item that nothing names gives an empty list. The copy keeps the sorting away from the
  // shared set.
  return [...(referencesByItem(ledger).get(`${kind}:${id}`) ?? [])].sort();
}
