import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import { boxNoteOf } from './boxes';

test.each([
  [41.5, '2026-05-01', /^Its rounds are from “Old box”/],
  [42.3, '2026-05-01', /^$/],
  // The box wasn't loaded yet.
  [41.5, '2026-01-01', /^$/],
])('a shot with %s gr on %s names the box that it came from: %s', (powderChargeGrains, firedOn, told) => {
  const load = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 42.3 };
  const box = {
    id: 'old',
    loadId: load.id,
    loadedAt: '2026-02-14',
    lot: 'Old box',
    powderChargeGrains: 41.5,
  };
  const reloadBatches = [box] as unknown as LocalData['reloadBatches'];
  expect(boxNoteOf({ ...load, powderChargeGrains }, load, firedOn, { reloadBatches })).toMatch(told);
});
