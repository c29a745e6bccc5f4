/*
 * Checks what a phone tells its user about edits made offline that have not been sent. In both
 * tests phone a edits offline, restarts, calls tellUnsent and only then gets its connection back.
 * The edits then wait in overruledEdits instead of reaching the other phone, and taking the unsent
 * entry out with withoutOverruled lets them go.
 */
import { expect, test } from 'vitest';
import { isUnsent, withoutOverruled } from '../../document/join/overruled-edits';
import type { DocumentSettings } from '../../document/local-data';
import { overruledText } from '../../records/join/replaced-values';
import type { Hand } from './testing/hand';
import { calculate, fire } from './testing/history-edits';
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
  // Both steps come while a is still offline, so the new brass and primer have not been sent when
  // the connection returns.
  a.restart();
  a.app.sync.tellUnsent(() => {});
  a.phone.weather = FAIR;
  await world.pass(MINUTE);
  expect(toldOn(a)).toEqual([expect.stringContaining('Brass: Nightjar stands now, not Lapwing.')]);
  // Whoever presses SYNC has not read it either.
  expect(await a.sync()).toMatchObject({ done: false });
  await b.sync();
  expect(b.find('load', 'l')).toMatchObject({ brass: 'Lapwing', primer: 'P1' });

  b.put('load', 'l', { brass: 'Pipit' });
  await world.pass(MINUTE);
  // The unsent entry comes first. Its brass line is gone, because b's Pipit has replaced Nightjar
  // and is told in an entry of its own; the primer, which b left alone, is still told as unsent.
  const [unsent, replaced] = toldOn(a);
  expect(unsent).toContain('Primer: P2 stands now, not P1.');
  expect(unsent).not.toContain('Pipit');
  expect(replaced).toContain('Brass: Pipit stands now, not Nightjar.');

  a.edit((document) => withoutOverruled(document, document.overruledEdits.find(isUnsent)!), false);
  await world.pass(MINUTE);
  await b.sync();
  // The two phones' edits end up side by side: the brass from b, the primer from a.
  expect(b.find('load', 'l')).toMatchObject({ brass: 'Pipit', primer: 'P2' });
});

test('only what somebody has done is told, and nothing that follows from it', async () => {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  const choose = ({ edit }: Owned, settings: Partial<DocumentSettings>) =>
    edit((document) => ({ ...document, settings: { ...document.settings, ...settings } }), false);
  a.put('rifle', 'r', { name: 'Long range' });
  a.put('load', 'l', { name: 'Match', rifleId: 'r' });
  await world.pass(3000);
  await b.sync();
  // This change is b's own, so a must not tell it: the first expectation below has no line about
  // settings.
  choose(b, { distanceUnit: 'yd' });
  await b.sync();
  await world.pass(MINUTE);
  // Taking the unsent entry out at the end also clears the way for the second round, whose list
  // would otherwise still hold the first one's entry.
  const signIn = async () => {
    a.restart();
    a.app.sync.tellUnsent(() => {});
    a.phone.weather = FAIR;
    await world.pass(MINUTE);
    const told = toldOn(a);
    a.edit((document) => withoutOverruled(document, document.overruledEdits.find(isUnsent)!), false);
    await world.pass(MINUTE);
    // Drops the first line of each text, so that the expectations compare just the lines that name
    // changes.
    return told.map((text) => text.split('\n').slice(1));
  };
  a.phone.weather = OFFLINE;
  a.put('chronographSession', 's', { name: 'Tuesday', loadId: 'l', rawVelocitiesFps: [2700, 2710] });
  a.edit((document) => calculate(document, { world, now: a.app.nowIso() } as Hand));
  // One text with a single line: the session is told, but not what calculate added to the
  // document.
  expect(await signIn()).toEqual([[expect.stringMatching(/was added\.$/)]]);

  a.phone.weather = OFFLINE;
  a.put('equipment', 'e', { name: 'Scale' });
  a.edit((document) => fire(document, { name: 'own', now: a.app.nowIso() } as Hand));
  choose(a, { windUnit: 'mps' });
  expect(await signIn()).toEqual([
    ['“Scale” was added.', 'Also changed: settings and range days and shots.'],
  ]);
});
