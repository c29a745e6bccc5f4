/*
 * Checks which foreign powder otherPowderOnSheet reads in the handwriting beside a table. The
 * load's title and numbers that look like bullet weights are blanked first, and only the remaining
 * words are searched for powders. The same object serves as recipe and as load, so both agree on
 * the powder.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LoadProfile } from '../../records/record-types';
import { normalizeComponents } from '../../records/repair/component';
import type { ReloadPhotoDraft } from '../photo/draft';
import { otherPowderOnSheet } from './load-on-sheet';

const LOAD = {
  id: 'load-1',
  name: 'Suédois',
  powder: 'RB-160',
  powderChargeGrains: 42,
  bulletWeightGrains: 140,
} as LoadProfile;
const OTHER = { id: 'load-2', name: 'Match 168', powder: 'RB-140', bulletWeightGrains: 168 } as LoadProfile;

// A comma or slash before 140 leaves the number without a name, and “Oryx” is no powder, so it is
// blanked as a weight. Behind “RB”, “R” or “Powder” it stays, and RB-140 is found.
test.each([
  ['Long range / 140 match', undefined],
  ['Long range, 140 gr', undefined],
  ['Oryx 140', undefined],
  ['RB-140, 42 gr', 'RB-140'],
  ['R 140', 'RB-140'],
  ['Powder 140', 'RB-140'],
  ['140 match, RB 140', 'RB-140'],
])('%j beside a table names the powder %s, whatever bullet the load has', (unresolvedText, powder) => {
  // At 156 the written 140 is not this load's own weight, and the outcome must still be the same.
  for (const bulletWeightGrains of [140, 156]) {
    const load = { ...LOAD, bulletWeightGrains };
    const document = { ...createDefaultData(), loads: [load, OTHER] };
    const draft = { unresolvedText } as ReloadPhotoDraft;
    expect(otherPowderOnSheet(document, draft, load, load)).toBe(powder);
  }
});

test('a sheet may call the powder by a name that it had before', () => {
  const components = normalizeComponents([
    { id: 'tin', categoryCode: 'powder', name: 'Norrvik Prime', names: ['Norrvik N204'] },
  ]);
  const load = { ...LOAD, powder: 'Norrvik Prime' };
  const document = { ...createDefaultData(), components, loads: [load, { ...OTHER, powder: 'N204' }] };
  const draft = { unresolvedText: 'N204, 42 gr' } as ReloadPhotoDraft;
  expect(otherPowderOnSheet(document, draft, load, load)).toBeUndefined();
  // Without the component's former name, nothing makes N204 one with Norrvik Prime, so the same
  // words now name another powder.
  expect(otherPowderOnSheet({ ...document, components: [] }, draft, load, load)).toBe('N204');
});
