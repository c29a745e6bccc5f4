/*
 * Checks which earlier notes are heard by somebody about to load a given charge. The notes of a
 * stored box and of a load are gathered from the document, and notedOfCharge sorts them into
 * pressing ones and others. The first two tests take the way through knownForBatch; the last calls
 * notedBefore itself, on a load that went through export and import.
 */
import { expect, test } from 'vitest';
import { notedOfCharge } from '../../records/charges/charge-doubts';
import { NOTHING_KNOWN } from '../../records/charges/known-charge';
import { loads } from '../../records/document-parts';
import { personalProfileCopy } from '../../records/profiles/profile-copy';
import { personalProfileExport } from '../../records/profiles/profile-export';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { createReloadRecordBatch } from './create-batch';
import { knownForBatch } from './known-rounds';
import { notedBefore } from './noted-before';
import { withRecordBatch } from './stored-batches';

const load = {
  id: 'load-1',
  name: 'L2',
  rifleId: 'rifle-1',
  cartridge: '.308 Win',
  bullet: 'Dornfeld 155',
  bulletWeightGrains: 155,
  powder: 'N140',
  powderChargeGrains: 44,
  notes: 'seated longer',
} as LoadProfile;

function heardAt(grains: number, ofNew: Partial<LoadProfile> = {}, notes = 'prim. flat, bolt sticky!') {
  // The new rounds belong to load-2, whose own note is emptied, so whatever is heard comes from
  // load-1 or its box. ofNew makes load-2 differ from them in one part.
  const loads = [load, { ...load, ...ofNew, id: 'load-2', notes: '' }];
  // Loaded with 45 gr against the load's 44, so that the expected lines show which charge each
  // note belongs to.
  const box = createReloadRecordBatch({
    id: 'box',
    loadId: load.id,
    loadedAt: '2023-02-20',
    lot: 'bx 7',
    intendedRoundCount: 50,
    powderChargeGrains: 45,
    notes,
  });
  const document = withRecordBatch(memoryDocuments({ loads }).latest(), box);
  const known = knownForBatch({ id: 'new', loadId: 'load-2' }, document);
  return notedOfCharge(grains, known);
}

const OF_BOX = 'At 45 gr you noted: “prim. flat, bolt sticky!” (bx 7)';
const OF_LOAD = 'At 44 gr you noted: “seated longer” (L2)';

// 44.5 gr lies between the two charges: the box's note at 45 is not heard, the load's at 44 still
// is. A different powder, bullet or rifle silences both.
test.each<[string, number, Partial<LoadProfile>, pressing: string[], others: string[]]>([
  ['as much', 45, {}, [OF_BOX], [OF_LOAD]],
  ['more', 46, {}, [OF_BOX], [OF_LOAD]],
  ['less', 44.5, {}, [], [OF_LOAD]],
  ['another powder', 45, { powder: 'N150' }, [], []],
  ['another bullet', 45, { bullet: 'Fielding 168', bulletWeightGrains: 168 }, [], []],
  ['another rifle', 45, { rifleId: 'rifle-2' }, [], []],
])('whoever loads %s hears what was noted of a box and a load', (_, grains, ofNew, pressing, others) => {
  expect(heardAt(grains, ofNew)).toEqual({ pressing, others });
});

test('that there was no sign of pressure is no warning', () => {
  const calm = 'At 45 gr you noted: “no pressure signs” (bx 7)';
  // With both notes in one list, the second line leaves out “you noted”.
  expect(heardAt(45, {}, 'no pressure signs')).toEqual({
    pressing: [],
    others: [calm, OF_LOAD.replace(' you noted', '')],
  });
});

test('a lent load brings along at which charge something was noted, and nobody here has noted it', () => {
  const rifle = {
    id: 'rifle-1',
    name: 'R',
    caliber: '.308 Win',
    componentAttachments: [],
  } as unknown as RifleProfile;
  const signs = { ...load, componentAttachments: [], notes: 'heavy bolt lift' };
  // The charge is lowered through loads.edited, not written straight into the load, so that the
  // note stays tied to the 44 gr it was written at although the load now says 42.
  const changed = loads.edited!(
    [signs],
    [{ ...signs, powderChargeGrains: 42, updatedAt: '2026-05-02T00:00:00.000Z' }],
  );
  const active = { rifles: [rifle], loads: changed, activeRifleId: rifle.id, activeLoadId: load.id };
  const file = personalProfileExport(memoryDocuments(active).latest());
  const document = personalProfileCopy(JSON.stringify(file)).addTo(memoryDocuments({}).latest());
  // The id is replaced because notedBefore leaves out notes whose id is that of the rounds asked
  // about.
  const remarks = notedBefore({ ...document.loads[0]!, id: 'new' }, document);
  expect(notedOfCharge(44, { ...NOTHING_KNOWN, remarks }).pressing).toEqual([
    'At 44 gr it was noted: “heavy bolt lift” (L2 (imported))',
  ]);
});
