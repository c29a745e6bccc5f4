/*
 * Checks when a box or load named in the notes of a batch raises the question of what its rounds
 * hold. knownForRounds gathers what the shared document says, notesDoubt judges the words by it,
 * and heldByWords turns the doubt into what would be recorded. The last test takes whole rows
 * through notedAtBatch instead.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import { heldByWords } from '../../records/charges/held-instead';
import { notesDoubt } from '../../records/charges/words';
import { notedAtBatch } from '../editor/batch-notices';
import type { ReloadBatchRow } from './batch-row';
import { knownForRounds } from './known-rounds';

const RECIPE = {
  rifleId: 'rifle',
  cartridge: '.308 Winchester',
  bullet: 'Norvik Match',
  bulletWeightGrains: 168,
  powder: 'Kestrel 40',
};
const load = (name: string, powderChargeGrains: number, more = {}) => ({
  id: name,
  name,
  ...RECIPE,
  powderChargeGrains,
  ...more,
});
/**
 * Each box is of the load Declan 42; what sets it apart, such as the powder of V-7, comes in
 * `more`.
 */
const box = (lot: string, powderChargeGrains: number, more = {}) => ({
  id: lot,
  lot,
  loadId: 'Declan 42',
  powderChargeGrains,
  ...more,
});
const DOCUMENT = {
  components: [],
  formerRecords: [],
  confirmedChanges: [],
  loads: [
    load('Declan 42', 42),
    load('Declan 168', 44),
    load('Creed 140', 44, { cartridge: '6.5 Creedmoor' }),
  ],
  reloadBatches: [
    box('T442', 44.2),
    box('MK-001', 43.5),
    box('D1', 42.5),
    box('V-7', 40, { powder: 'Vega 21' }),
    box('X9', 42, { isChargeUnknown: true }),
    box('Sunday', 45),
  ],
  publishedCharges: [
    { ...RECIPE, planId: 'p', plan: 'Winter', mostGrains: 43 },
    { ...RECIPE, planId: 'v', plan: 'Vega', powder: 'Vega 21', mostGrains: 39 },
  ],
} as unknown as LocalData;

// The plans allow 43 grains, or 39 of Vega 21: T442 with 44.2 and V-7 with 40 are above, D1 with
// 42.5 is not. Creed 140 has 44, but another cartridge, and "Sunday" has no digit, so it isn't
// taken for a name.
test.each([
  ['half of them are from T442', { heldGrains: 44.2 }],
  ['igual que MK-001, tan calientes', { heldGrains: 43.5 }],
  ['loaded like Declan 168', { heldGrains: 44 }],
  ['rest of V-7 is in here, too', { heldPowder: 'Vega 21' }],
  ['5 aus X9', {}],
  // These hold no more than they may.
  ['20 from box D1', undefined],
  ['for Sunday, like Creed 140', undefined],
])(
  'whoever names another box or load of theirs is asked whether these rounds hold the same: “%s”',
  (words, held) => {
    const known = { ...knownForRounds({ id: 'new', loadId: 'Declan 42' }, DOCUMENT), ofLoad: 42 };
    const doubt = notesDoubt(words, known);
    // Undefined means no doubt; an empty object is a doubt without an amount to fill in, as for
    // X9, whose charge is unknown.
    expect(doubt && heldByWords(words, known, doubt)).toEqual(held);
  },
);

test('a box that is named in its own notes is no other one', () => {
  // The id is that of the stored box, so its 44.2 grains are not held against itself.
  const known = { ...knownForRounds({ id: 'T442', loadId: 'Declan 42' }, DOCUMENT), ofLoad: 42 };
  expect(notesDoubt('T442 taken apart', known)).toBeUndefined();
});

test('two boxes of one name say nothing of each other, unless the notes name it', () => {
  const noted = (notes: string) => {
    // Same lot, other id: the name finds both rows, and only the id tells which is their own.
    const row = { ...box('T442', 42), id: 'second', notes } as unknown as ReloadBatchRow;
    return notedAtBatch({ ...DOCUMENT, reloadBatches: [...DOCUMENT.reloadBatches, row] }, row);
  };
  expect(noted('')).toEqual([]);
  expect(noted('half from the old T442')).toMatchObject([{ held: { heldGrains: 44.2 } }]);
});
