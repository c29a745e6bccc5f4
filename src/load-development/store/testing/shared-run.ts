import { expect } from 'vitest';
import type { DevelopmentRun } from '../../model/records/run-types';
import { createRun } from '../../model/testing/plan-fixture';
import { createDevelopmentId } from '../../model/values/ids';
import { type ConflictingVersions, LoadDevelopmentSyncConflictError } from '../sync/conflict-error';
import type { LoadDevelopmentConflictResolutionRequest } from '../sync/conflict-resolution';
import { openPlannedStore } from './open-store';

type Choice = LoadDevelopmentConflictResolutionRequest['choice'];
type Members = Partial<DevelopmentRun>;

/** The question that a version of the server leads to. */
export async function conflictOf(pull: Promise<unknown>): Promise<LoadDevelopmentSyncConflictError> {
  const error = await pull.catch((failure: unknown) => failure);
  expect(error).toBeInstanceOf(LoadDevelopmentSyncConflictError);
  return error as LoadDevelopmentSyncConflictError;
}

/** A phone that has a run from the server, and ways to change it here and to show what other phones made of it. */
export async function openSharedRun() {
  const store = await openPlannedStore();
  const { repository, revision, acknowledgement } = store;
  const planned = createRun({ revision, acknowledgement });
  const run = async () => (await repository.loadSnapshot()).runs[0]!;
  const show = (members: Members, canonicalCommandId = createDevelopmentId('outbox'), isFirstTold = false) =>
    repository.applyRemoteProjection(
      'test_run',
      { ...planned, ...members },
      { canonicalCommandId, isFirstTold },
    );
  await show({});
  return {
    ...store,
    planned,
    run,
    show,
    change: async (members: Members) => repository.saveRun({ ...(await run()), ...members }),
    choose: (conflict: ConflictingVersions, choice: Choice) =>
      repository.resolveSyncConflict({
        ...conflict,
        expectedLocalFingerprint: conflict.localFingerprint,
        expectedRemoteFingerprint: conflict.remoteFingerprint,
        choice,
      }),
    /** What the server is still to hear of it. */
    waiting: async () =>
      (await repository.listOutstandingOutbox()).filter(({ entityType }) => entityType === 'run'),
  };
}
