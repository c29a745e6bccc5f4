import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import type { ReloadBatchRow } from '../batch/batch-row';
import { isLoadChanged } from './load-names';

test.each([
  [{ primer: 'BR2 lot 3' }, false],
  [{ powder: 'Harrier lot 3' }, false],
  [{ primer: 'BR4' }, true],
  [{ powder: 'Harrier SC' }, true],
  // By mistake, its load once said that it had as much.
  [{ powderChargeGrains: 43 }, true],
  [{ powderChargeGrains: 41.5 }, false],
])('whoever wrote %j on a box has another load by now: %s', (says, isChanged) => {
  const rounds = { ...exampleLoad, powder: 'Harrier', primer: 'BR2', powderChargeGrains: 41.5 };
  const wrong = { ...rounds, powderChargeGrains: 43, until: '2026-05-01T10:00:00.000Z' };
  const load = { ...rounds, wrongRecipes: [wrong] };
  const document = { loads: [load] } as unknown as LocalData;
  expect(isLoadChanged(document, { loadId: load.id, ...says } as ReloadBatchRow)).toBe(isChanged);
});
