/*
 * Renders the notice about overruled edits over a prepared record and works through it by pressing
 * its buttons. The first test reads every entry away and checks the order and the count as it
 * goes; the second follows the button that leads from the notice to the records it speaks of. Both
 * look at what is on the page or at the navigation state, so they hold whatever way the sentences
 * and the ranking are worked out inside.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { OverruledEdits } from './OverruledEdits';

test('tells first of too much powder, then of what keeps all from the other phones, then of what moves the clicks in use, and how many there are', () => {
  // One grain above the 44 that the published plan below allows with the same powder, cartridge
  // and bullet. Without that plan, or with another powder on either side, this edit would have no
  // limit to exceed and no claim to come first.
  const tooMuch = {
    ...exampleLoad,
    id: 'load-2',
    name: 'Hot load',
    powder: 'Harrier 40',
    powderChargeGrains: 45,
  };
  // Both boxes share all of this and differ only in their charge, 40 against 41, which is the one
  // field that `differIn` names.
  const box = { loadId: 'load-3', lot: 'A6', loadedAt: '2026-05-01', rounds: 50 };
  const { core } = signedInApp({
    rifles: [exampleRifle],
    loads: [exampleLoad, { ...exampleLoad, id: 'load-3', name: 'Old load' }, tooMuch],
    reloadBatches: [
      { ...box, id: 'box-1', powderChargeGrains: 40 },
      { ...box, id: 'box-2', powderChargeGrains: 41 },
    ],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
    publishedCharges: [
      {
        planId: 'plan-1',
        rifleId: exampleRifle.id,
        plan: 'Ladder',
        cartridge: exampleLoad.cartridge,
        bullet: exampleLoad.bullet,
        bulletWeightGrains: exampleLoad.bulletWeightGrains,
        powder: 'Harrier 40',
        mostGrains: 44,
      },
    ],
    overruledEdits: [
      'Something was changed twice.',
      { kind: 'load', id: exampleLoad.id, values: { notes: 'clean first' } },
      { kind: 'load', id: 'load-3', values: { muzzleVelocityFps: 2600 } },
      { doubles: [{ kind: 'reloadBatch', id: 'box-1', other: 'box-2', differIn: ['powderChargeGrains'] }] },
      { kind: 'rifle', id: exampleRifle.id, values: { zeroDistanceM: 200 } },
      {
        unsent: [{ kind: 'load', id: 'load-3', name: 'Old load', did: 'changed', values: { notes: 'dry' } }],
      },
      { kind: 'load', id: 'load-2', values: { powderChargeGrains: 43 } },
    ],
  });
  renderIn(core, <OverruledEdits />);
  // Exactly the reverse of the order in which the edits are stored above, so the test can't pass
  // by showing them as they come.
  const told = [
    'Charge: 45',
    'Until you have read this',
    'Zero: 100',
    'Muzzle velocity: ',
    'two boxes “A6”',
    'Notes: ',
    'Something was changed',
  ];
  // Each round finds its sentence, checks the count and reads it away, so that the next must
  // follow. It begins with “1 of 7 to read”; at the seventh only one is left and the count has to
  // be gone.
  told.forEach((words, read) => {
    screen.getByText(new RegExp(words));
    const left = told.length - read;
    expect(screen.queryByText(/^1 of/)?.textContent ?? '').toBe(left > 1 ? `1 of ${left} to read` : '');
    fireEvent.click(screen.getByRole('button', { name: 'I HAVE READ THIS' }));
  });
  expect(screen.queryByRole('button')).toBeNull();
});

test('whoever reads what was changed before they signed in is led to each of it', () => {
  const unsent = [exampleRifle, exampleLoad].map(({ id, name }, i) => ({
    ...{ kind: (['rifle', 'load'] as const)[i]!, id, name },
    ...{ did: 'changed' as const, values: { notes: 'clean first' } },
  }));
  const { core } = signedInApp({
    ...{ rifles: [exampleRifle], loads: [exampleLoad] },
    overruledEdits: [{ unsent, development: ['“Ladder”'] }],
  });
  renderIn(core, <OverruledEdits />);
  // Presses the button under the name it must bear at that moment, and fails if another name is on
  // offer. It gives the page that this led to, and for the records the tab within them.
  const look = (name: string) => {
    fireEvent.click(screen.getByRole('button', { name: `LOOK AT ${name}` }));
    const { tab, recordTab } = core.navigation.getState();
    return tab === 'records' ? recordTab : tab;
  };
  const [rifle, load] = [exampleRifle, exampleLoad].map(({ name }) => `“${name}”`) as [string, string];
  // The fourth press expects the rifle again: after the last of three ways the round starts anew.
  expect([rifle, load, 'LOAD DEVELOPMENT', rifle].map(look)).toEqual([
    ...['rifles', 'loads', 'development', 'rifles'],
  ]);
});
