/*
 * Renders the whole load-development tab over an account with four rifles, and checks which form
 * is asked for when a rifle without a usable bullet is chosen. The request is read from the same
 * core that the tab was rendered with.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { connectedApp } from '../../../account/testing/connected-app';
import { exampleLoad, exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import { createFormRequests } from '../../../records/form-requests';
import { renderIn } from '../../../testing/render-in';
import { openedBench } from '../../workbench/testing/opened-bench';
import { LoadDevelopmentTab } from '../LoadDevelopmentTab';

test('the way to the forms leads to the rifle that was chosen, not to the one in use', async () => {
  const { core } = await connectedApp();
  const another = (id: string, caliber = '.308 Win') => ({ ...exampleRifle, id, name: id, caliber });
  core.documents.update((document) => ({
    ...document,
    rifles: [exampleRifle, another('Pa 308'), another('Old', ''), another('Rebarrelled')],
    loads: [
      exampleLoad,
      { ...exampleLoad, id: 'of-old', rifleId: 'Old' },
      { ...exampleLoad, id: 'of-former-barrel', rifleId: 'Rebarrelled' },
    ],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
  }));
  await openedBench(core);
  renderIn(core, <LoadDevelopmentTab />);
  const control = (name: RegExp) => screen.getByRole('button', { name });
  const press = (name: RegExp) => act(async () => void fireEvent.click(control(name)));
  // The choice stays locked while records may still be on their way, so a press made earlier would
  // do nothing.
  await act(() => vi.waitUntil(() => control(/^OTHERS/).ariaDisabled !== 'true'));
  // Each rifle lacks something else: the first has no load, the second no calibre, the third a
  // load that needs mending. The pattern for GO TO MY matches the way to the rifles as well as to
  // the loads.
  for (const [rifle, asked] of [
    [/^Pa 308/, { kind: 'load', rifleId: 'Pa 308' }],
    [/^Old/, { kind: 'rifle', id: 'Old' }],
    [/^Rebarrelled/, { kind: 'load', id: 'of-former-barrel' }],
  ] as const) {
    await press(/^OTHERS/);
    await press(rifle);
    await press(/^GO TO MY/);
    expect(core.subject(createFormRequests).getState().request).toEqual(asked);
  }
});
