import { expect, test, vi } from 'vitest';
import { createDevelopmentSyncState } from '../../account/development-session/sync-state';
import { withoutOverruled } from '../../document/join/overruled-edits';
import { overruledText } from '../../records/replaced-values';
import { signedInApp } from '../../testing/signed-in-app';
import { createUnsentChanges } from './unsent-changes';
import type { Workbench } from './workbench';

test('what was saved before a sign-in is sent once its owner has read of it', async () => {
  const { core } = signedInApp();
  const { documents } = core;
  const state = core.subject(createDevelopmentSyncState);
  const queue = ['plan', 'plan', 'run'].map((entityId) => ({ entityId }));
  const repository = () => ({ listOutstandingOutbox: async () => queue });
  const { mayBegin, onRead } = createUnsentChanges(core, { repository } as unknown as Workbench, state);
  await mayBegin();

  state.tellUnsent();
  const goOn = vi.fn();
  onRead(goOn);
  for (const _ of ['told', 'still there']) await expect(mayBegin()).rejects.toThrow(/^Read at the top/);
  const [edit, ...others] = documents.latest().overruledEdits;
  expect(others).toEqual([]);
  expect(overruledText(documents.latest(), edit!)).toMatch(/Changed in LOAD DEVELOPMENT: 2 records\.$/);

  expect(goOn).not.toHaveBeenCalled();
  documents.update((current) => withoutOverruled(current, edit!), false);
  expect(goOn).toHaveBeenCalledOnce();
  await mayBegin();
});
