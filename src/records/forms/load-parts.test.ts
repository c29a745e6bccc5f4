import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import { lifecycleOf, putAway } from '../../document/items/lifecycle';
import { ensureManualComponent } from '../parts/components';
import { withLoadMade } from './load-parts';

test('a load that nobody has typed brings no part back that its owner has put in Trash', () => {
  const powder = { categoryCode: 'powder', name: 'Heron 7' };
  const { component } = ensureManualComponent({ components: [], formerRecords: [] }, powder);
  const trash = { action: 'trash', nextState: 'trashed' } as const;
  const inTrash = putAway(component!, trash, '2026-05-01T08:00:00.000Z');
  const document = { ...createDefaultData(), components: [inTrash] };
  const { components, loads } = withLoadMade(document, { ...exampleLoad, powder: 'Heron 7' });
  expect(loads).toHaveLength(1);
  expect(components.filter(({ name }) => name === 'Heron 7').map(lifecycleOf)).toMatchObject([
    { state: 'trashed' },
  ]);
});
