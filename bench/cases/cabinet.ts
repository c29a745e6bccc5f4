/*
 * Times building the cabinet's sections, moving 200 records to Trash and emptying Trash, on
 * documents of 3,000 and 9,000 records. Each run first edits one DOPE record and normalizes the
 * document, then hands it to the action. The edited document is carried to the next run, but the
 * action's result is dropped, so the Trash cases find the same work waiting again.
 */
import { applyBulkLifecycleAction, planBulkLifecycleAction } from '../../src/cabinet/bulk';
import { applyEmptyCabinetTrash, planEmptyCabinetTrash } from '../../src/cabinet/deletion/empty-trash';
import { buildPersonalItemCabinet } from '../../src/cabinet/view-model';
import { createDefaultData } from '../../src/document/defaults';
import type { PersonalItemKind, PersonalItemRef } from '../../src/document/items/kinds';
import type { LocalData } from '../../src/document/local-data';
import { normalizePersonalItemData } from '../../src/document/normalize';
import type { BenchCase } from '../harness';

const TIME = '2026-05-01T06:07:08.000Z';
const account = { accountId: 'account-1', appPrivateRoots: ['file:///documents/'] };

/** Records of one kind, the first few of them in Trash, in no order of time. */
function many(kind: string, count: number, trashed: number, members: (index: number) => object): object[] {
  // The times are scattered by a remainder: with 100 records, the second is 7919 % 100 = 19
  // seconds after TIME and the third 38. The members come last, so they would win over a common
  // field of the same name.
  return Array.from({ length: count }, (_, i) => ({
    id: `${kind}-${i}`,
    name: `${kind} ${i}`,
    createdAt: TIME,
    updatedAt: new Date(Date.parse(TIME) + ((i * 7919) % count) * 1000).toISOString(),
    ...(i < trashed && { trashedAt: TIME }),
    ...members(i),
  }));
}

/** 3,000 records for each `size`, and 200 of them in Trash whatever the size. Every batch has its photo. */
function recordOf(size: number): LocalData {
  const rifles = 100 * size;
  const loads = 300 * size;
  const velocitiesFps = Array.from({ length: 20 }, (_, shot) => 2700 + shot);
  // The remainders also make live records refer to trashed ones: at size 1, load 100 is not in
  // Trash but belongs to rifle 0, which is. Whoever changes a count here has to keep the totals of
  // 3,000 and 200.
  return normalizePersonalItemData({
    ...createDefaultData(),
    rifles: many('rifle', rifles, 10, () => ({ caliber: '6.5 Creedmoor' })),
    loads: many('load', loads, 30, (i) => ({
      rifleId: `rifle-${i % rifles}`,
      componentAttachments: [
        { componentId: `component-${i}`, role: 'powder', attachedAt: TIME },
        { componentId: `component-${i % 7}`, role: 'primer', attachedAt: TIME },
      ],
    })),
    components: many('component', 600 * size, 40, () => ({ categoryCode: 'powder' })),
    reloadingEquipment: many('equipment', 200 * size, 10, () => ({ category: 'Die' })),
    equipmentSettings: many('setting', 300 * size, 20, (i) => ({
      equipmentId: `equipment-${i % 200}`,
      loadId: `load-${i % loads}`,
      title: `Die position ${i}`,
      value: '3.5',
    })),
    reloadBatches: many('batch', 600 * size, 40, (i) => ({
      loadId: `load-${i % loads}`,
      photoUri: `file:///documents/reload-photos/${i}.jpg`,
    })),
    dopeRecords: many('dope', 700 * size, 30, (i) => ({
      rifleId: `rifle-${i % rifles}`,
      loadId: `load-${i % loads}`,
      distanceM: 100 + i,
    })),
    chronographSessions: many('session', 200 * size, 20, (i) => ({
      loadId: `load-${i % loads}`,
      rawVelocitiesFps: velocitiesFps,
      acceptedVelocitiesFps: velocitiesFps,
    })),
  });
}

/** Runs on a record in which a DOPE record has just changed, and with it the calibration history. */
function afterChange(opened: LocalData, run: (document: LocalData) => unknown): () => void {
  let document = opened;
  let changes = 0;
  return () => {
    changes += 1;
    // Index 500 exists at both sizes, with 700 and 2,100 DOPE records. The other records stay the
    // same objects, and the counter makes each note differ from the one before.
    const dopeRecords = document.dopeRecords.map((dope, i) =>
      i === 500 ? { ...dope, notes: `Note ${changes}` } : dope,
    );
    document = normalizePersonalItemData({ ...document, dopeRecords }, account);
    run(document);
  };
}

function emptyTrash(document: LocalData) {
  // The plan's two tokens are passed straight back as the confirmations, with the same document
  // and account that it was made for.
  const plan = planEmptyCabinetTrash(document, { ...account, startingRevision: 1 });
  const confirmed = { confirmedReviewToken: plan.token, confirmedFinalToken: plan.finalConfirmationToken };
  return applyEmptyCabinetTrash(document, plan, { ...account, ...confirmed });
}

function trashTwoHundred(document: LocalData) {
  // Starting at 100 passes over the trashed ones, which recordOf puts below index 30 in both
  // kinds, so the two hundreds make 200 records still to be moved.
  const hundred = (kind: PersonalItemKind, items: readonly { id: string }[]): PersonalItemRef[] =>
    items.slice(100, 200).map(({ id }) => ({ kind, id }));
  const refs = [...hundred('load', document.loads), ...hundred('dopeRecord', document.dopeRecords)];
  const plan = planBulkLifecycleAction(document, refs, 'trash', account);
  return applyBulkLifecycleAction(document, plan, { ...account, confirmedPlanToken: plan.token });
}

const record = recordOf(1);
/**
 * Both Trash cases start from this one document, but each afterChange keeps its own current
 * version, so their edits don't mix.
 */
const largeRecord = recordOf(3);
const states = ['active', 'archived', 'trashed'] as const;

export const cases: BenchCase[] = [
  {
    name: "the cabinet's sections for 3,000 records",
    run: afterChange(record, (document) => buildPersonalItemCabinet(document, { states })),
  },
  { name: 'cabinet: 200 of 9,000 records moved to Trash', run: afterChange(largeRecord, trashTwoHundred) },
  { name: 'cabinet: Trash with 200 of 9,000 records emptied', run: afterChange(largeRecord, emptyTrash) },
];
