/*
 * Plays a save that switches from one load to another, then changes what is stored of the first
 * and asks formerUse whether the way back is still open. Each row gives the former load's later
 * state.
 */
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import { putAway } from '../../document/items/lifecycle';
import { normalizeData } from '../../document/normalize';
import type { LoadProfile } from '../record-types';
import { formerUse, newUseOf } from './new-use';

/**
 * It keeps the rifle of the first load, so the switch changes the load alone.
 */
const next = { ...exampleLoad, id: 'load-2', name: 'Next load' };
const trash = { action: 'trash', nextState: 'trashed' } as const;

test.each<[what: string, loads: LoadProfile[], isOffered: boolean]>([
  ['is there', [exampleLoad], true],
  ['lies in Trash', [putAway(exampleLoad, trash, '2026-05-01T08:00:00.000Z')], false],
  ['was deleted for good', [], false],
  ['is for another rifle by now', [{ ...exampleLoad, rifleId: 'rifle-2' }], false],
])(
  'the way back to the load that was in use before is offered only while that can be used: it %s',
  (_, loads, isOffered) => {
    const before = normalizeData({
      ...createDefaultData(),
      rifles: [exampleRifle],
      loads: [exampleLoad],
      activeRifleId: exampleRifle.id,
      activeLoadId: exampleLoad.id,
    });
    const saved = normalizeData({ ...before, loads: [exampleLoad, next], activeLoadId: next.id });
    // There is a new use to tell of because another load was active before; a first load would
    // give undefined.
    const newUse = newUseOf(false, before, saved)!;
    const former = formerUse(newUse, normalizeData({ ...saved, loads: [...loads, next] }));
    expect(former?.loadId).toBe(isOffered ? exampleLoad.id : undefined);
  },
);
