import { expect, test, vi } from 'vitest';
import { createDevelopmentSyncState } from '../../account/development-session/sync-state';
import { withoutOverruled } from '../../document/join/overruled-edits';
import { overruledText } from '../../records/join/replaced-values';
import { signedInApp } from '../../testing/signed-in-app';
import { createUnsentChanges } from './unsent-changes';
import type { Workbench } from './workbench';

test('what was saved before a sign-in is sent once its owner has read of it', async () => {
  const { core } = signedInApp();
  const { documents } = core;
  const state = core.subject(createDevelopmentSyncState);
  const queue = [
    { entityId: 'seating', payloadJson: '{}', createdAt: '2026-04-30T06:00:00.000Z' },
    { entityId: 'ladder', payloadJson: '{}', createdAt: '2026-05-02T06:00:00.000Z' },
    { entityId: 'run', payloadJson: '{"planId":"ladder"}', createdAt: '2026-05-02T06:00:00.000Z' },
    { entityId: 'template', payloadJson: '{}', createdAt: '2026-05-02T06:00:00.000Z' },
  ];
  const plans = ['ladder', 'seating'].map((id) => ({ id, title: `Winter ${id}` }));
  const workbench = {
    repository: () => ({ listOutstandingOutbox: async () => queue }),
    getState: () => ({ snapshot: { plans } }),
  } as unknown as Workbench;
  const { heldBack, onRead } = createUnsentChanges(core, workbench, state);
  expect(await heldBack()).toBe('');

  state.tellUnsent('2026-05-01T06:00:00.000Z');
  const goOn = vi.fn();
  onRead(goOn);
  for (const _ of ['told', 'still there']) expect(await heldBack()).toMatch(/^Read at the top/);
  const [edit, ...others] = documents.latest().overruledEdits;
  expect(others).toEqual([]);
  expect(overruledText(documents.latest(), edit!)).toMatch(
    /Changed in LOAD DEVELOPMENT: “Winter ladder” and other entries\.$/,
  );

  expect(goOn).not.toHaveBeenCalled();
  documents.update((current) => withoutOverruled(current, edit!), false);
  expect(goOn).toHaveBeenCalledOnce();
  expect(await heldBack()).toBe('');
});
