/*
 * Changes the powder of a load in two ways, by its form and by an edit in the cabinet, and checks
 * what its batches say afterwards. Both ways have to give the same result, so one test body runs
 * over them. A batch that names no powder follows its load until the load really gets another one,
 * and then keeps the former name as its own.
 */
import { expect, test } from 'vitest';
import { updatePersonalItem } from '../../cabinet/edit/update-item';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { normalizeData } from '../../document/normalize';
import { loadSaving } from '../forms/load-saving';

const TIME = '2031-01-01T00:00:00.000Z';

const VALUES = { primer: 'Large', brass: 'Norvik', bcG7: 0.3, publishedBcG7: 0.3, muzzleVelocityFps: 2700 };

/**
 * Both take the document and the new powder and return the changed document, which lets the test
 * chain them.
 */
const WAYS = {
  form: (document: LocalData, powder: string) => {
    const form = { ...loadSaving.formOf(document.loads[0]!), powder };
    return loadSaving.change(form, 'match', () => true)(document);
  },
  cabinet: (document: LocalData, powder: string) => {
    const edit = { kind: 'load', values: { ...document.loads[0]!, powder } } as const;
    return updatePersonalItem(document, { kind: 'load', id: 'match' }, edit as never);
  },
};

test.each(Object.entries(WAYS))('rounds without a powder of their own keep their load’s: %s', (_, change) => {
  const load = { id: 'match', name: 'Match', rifleId: 'ridge', cartridge: '6.5 Creedmoor', updatedAt: TIME };
  const rifle = { id: 'ridge', name: 'Ridge', caliber: '6.5 Creedmoor', updatedAt: TIME };
  const before = normalizeData({
    ...createDefaultData(),
    rifles: [rifle],
    loads: [{ ...load, bullet: 'Fielding 140', bulletWeightGrains: 140, powder: 'Kestrl N 150', ...VALUES }],
    reloadBatches: [
      { id: 'blank', loadId: 'match', powder: '', updatedAt: TIME },
      { id: 'own', loadId: 'match', powder: 'Osprey', updatedAt: TIME },
      { id: 'other', loadId: 'x', powder: '', updatedAt: TIME },
    ],
  } as never);
  const powdersIn = ({ reloadBatches }: LocalData) =>
    reloadBatches.map((batch) => (batch as { powder?: string }).powder);
  // This merely mends the spelling of the same powder, so nothing is written into the blank batch.
  const mended = change(before, 'Kestrel N 150');
  expect(powdersIn(mended)).toEqual(['', 'Osprey', '']);
  // Harrier is another powder, so the blank batch takes the mended name that the load had until
  // then. By the change to Merlin it has a powder of its own and never gets Harrier. The batch of
  // load x stays blank throughout.
  expect(powdersIn(change(change(mended, 'Harrier'), 'Merlin'))).toEqual(['Kestrel N 150', 'Osprey', '']);
});
