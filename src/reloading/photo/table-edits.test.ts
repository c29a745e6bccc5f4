import { expect, test } from 'vitest';
import { createReloadPhotoDraft, type ReloadPhotoDraft } from './draft';
import { cellEdited, photoCellDoubt } from './table-edits';
import { normalizeReloadPhotoTableRows } from './table-rows';

test('a value that was hard to read is doubtful until it is typed, one that can’t be right for as long as it stands', () => {
  const stored = { id: 'row', powderChargeGrains: 415, sourceCoal: 2.8, sourceCbto: 2.1, lengthUnit: 'in' };
  const made = createReloadPhotoDraft({
    id: 'photo',
    ownerUserId: '',
    loadId: '',
    localImageUri: 'file:///1',
  });
  const { confidenceByField } = made;
  const draft = {
    ...made,
    rows: normalizeReloadPhotoTableRows([stored]),
    confidenceByField: { ...confidenceByField, coalMm: 0.5, cbtoMm: 0.9 },
  };
  const doubts = (current: ReloadPhotoDraft) =>
    (['powderChargeGrains', 'sourceCoal', 'sourceCbto', 'lot'] as const).map((column) =>
      photoCellDoubt(current, current.rows[0]!, column),
    );
  const tooMuch = expect.stringContaining('415 gr is more than any cartridge holds');
  expect(doubts(draft)).toEqual([tooMuch, '50% confidence', undefined, undefined]);
  // Whoever only sees that it was hard to read may find 415 on the sheet.
  const unsure = { ...draft, confidenceByField: { ...confidenceByField, powderChargeGrains: 0.5 } };
  expect(doubts(unsure)[0]).toMatch(/^50% confidence\. 415 gr is more than any cartridge holds/);
  const typed = { ...draft, ...cellEdited(draft, 'row', 'sourceCoal', '2.8') };
  expect(doubts(typed)).toEqual([tooMuch, undefined, undefined, undefined]);
  const named = { ...draft, ...cellEdited(draft, 'row', 'powderChargeGrains', '41.5') };
  const lotDoubt = (lot: string) => doubts({ ...named, ...cellEdited(named, 'row', 'lot', lot) })[3];
  expect(['N150 41.5 gr', 'N150 40 gr'].map(lotDoubt)).toEqual([
    undefined,
    '“40 gr” is written here, and this load has 41.5 gr. Is it right?',
  ]);
});
