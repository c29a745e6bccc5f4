import { expect, test } from 'vitest';
import { isUnsent, withoutOverruled } from '../../document/join/overruled-edits';
import { overruledText } from '../../records/replaced-values';
import { household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const toldOn = ({ document }: Owned) =>
  document().overruledEdits.map((edit) => overruledText(document(), edit));

test('what was changed before signing in is told without what another phone has entered since', async () => {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  a.put('load', 'l', { name: 'Match', brass: 'Lapwing', primer: 'P1' });
  await world.pass(3000);
  await b.sync();
  a.phone.weather = OFFLINE;
  a.put('load', 'l', { brass: 'Nightjar', primer: 'P2' });
  a.restart();
  a.app.sync.tellUnsent(() => {});
  a.phone.weather = FAIR;
  await world.pass(MINUTE);
  expect(toldOn(a)).toEqual([expect.stringContaining('Brass: Nightjar now stands in place of Lapwing.')]);

  b.put('load', 'l', { brass: 'Pipit' });
  await world.pass(MINUTE);
  const [unsent, replaced] = toldOn(a);
  expect(unsent).toContain('Primer: P2 now stands in place of P1.');
  expect(unsent).not.toContain('Pipit');
  expect(replaced).toContain('Brass: Pipit now stands in place of Nightjar.');

  a.edit((document) => withoutOverruled(document, document.overruledEdits.find(isUnsent)!), false);
  await world.pass(MINUTE);
  await b.sync();
  expect(b.find('load', 'l')).toMatchObject({ brass: 'Pipit', primer: 'P2' });
});
