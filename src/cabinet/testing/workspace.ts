/*
 * Builds documents for tests: a default one filled with linked records, and from it one in which
 * chosen records are in Trash. Each record's id is the name of its kind, which lets own make a
 * reference from the kind alone; a renamed id would break that. Times are fixed, so results don't
 * depend on the clock.
 */
import { createDefaultData } from '../../document/defaults';
import type { PersonalItemCollection, PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { applyLifecycleAction, planLifecycleAction } from '../lifecycle-plans';

export const ANNA = { accountId: 'anna' };
export const TIME = '2026-05-01T06:07:08.000Z';
/**
 * Exactly one day after TIME, so a change stamped with it can be told from the records' own times.
 */
export const LATER = '2026-05-02T06:07:08.000Z';

const times = { createdAt: TIME, updatedAt: TIME };

/** All linked with one another; each is called like its kind. */
const ONE_OF_EACH: Readonly<Record<PersonalItemCollection, readonly object[]>> = {
  rifles: [{ id: 'rifle', name: 'Match rifle', make: 'Tikka', caliber: '6.5 Creedmoor', ...times }],
  loads: [
    {
      id: 'load',
      rifleId: 'rifle',
      name: 'Match load',
      cartridge: '6.5 Creedmoor',
      bcG7: 0.25,
      componentAttachments: [{ componentId: 'component', role: 'powder', attachedAt: TIME }],
      ...times,
    },
  ],
  components: [{ id: 'component', name: 'H4350', categoryCode: 'powder', ...times }],
  reloadingEquipment: [{ id: 'equipment', name: 'Press', category: 'Press', ...times }],
  equipmentSettings: [
    {
      id: 'equipmentSetting',
      equipmentId: 'equipment',
      rifleId: 'rifle',
      loadId: 'load',
      title: 'Die position',
      value: '3.5',
      recordedAt: '2026-05-01',
      ...times,
    },
  ],
  reloadBatches: [
    { id: 'reloadBatch', loadId: 'load', lot: 'Lot 1', photoDraftId: 'reloadPhotoDraft', ...times },
  ],
  reloadPhotoDrafts: [
    {
      id: 'reloadPhotoDraft',
      capturePurpose: 'reload_batch',
      localImageUri: 'file:///documents/reload-photos/1.jpg',
      loadId: 'another-load',
      targetBatchId: 'reloadBatch',
      ...times,
    },
  ],
  dopeRecords: [{ id: 'dopeRecord', rifleId: 'rifle', loadId: 'load', distanceM: 600, ...times }],
  chronographSessions: [{ id: 'chronographSession', loadId: 'load', fileName: 'May.csv', ...times }],
};

/** Anna's record: one of each kind, and whatever else a test needs. */
export function workspace(changes: { [Member in keyof LocalData]?: unknown } = {}): LocalData {
  // Later spreads win, and a member in changes replaces the whole list: with loads: [] there is no
  // load left, though activeLoadId is still handed over as 'load'.
  return normalizePersonalItemData({
    ...createDefaultData(),
    updatedAt: TIME,
    activeRifleId: 'rifle',
    activeLoadId: 'load',
    ...ONE_OF_EACH,
    ...changes,
  });
}

/** The workspace's own record of a kind. */
export const own = (kind: PersonalItemKind): PersonalItemRef => ({ kind, id: kind });

export function trashed(document: LocalData, ...kinds: PersonalItemKind[]): LocalData {
  // Each step plans on the document the step before it returned, because the token confirms a plan
  // for that very document. For 'rifle', 'load' the load is planned with the rifle already in
  // Trash. Without kinds the document comes back as it was.
  return kinds.reduce((current, kind) => {
    const { token } = planLifecycleAction(current, own(kind), 'trash');
    const options = { confirmedPlanToken: token, at: TIME };
    return applyLifecycleAction(current, own(kind), 'trash', options).data;
  }, document);
}
