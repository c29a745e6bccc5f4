import type { DevelopmentSyncState } from '../../account/development-session/sync-state';
import type { Core } from '../../core/core';
import {
  awaitsReader,
  isUnsent,
  READ_FIRST,
  withOverruled,
  withoutOverruled,
} from '../../document/join/overruled-edits';
import type { LocalData } from '../../document/local-data';
import { membersOf, textOf } from '../../shared/stored-values';
import type { DevelopmentPlan } from '../model/records/plan-types';
import type { LoadDevelopmentOutboxRecord } from '../store/queue/outbox';
import type { Workbench } from './workbench';

/** What has no plan, such as a template, is told last. */
function changedPlans(
  waiting: readonly Pick<LoadDevelopmentOutboxRecord, 'entityId' | 'payloadJson'>[],
  plans: readonly Pick<DevelopmentPlan, 'id' | 'title'>[],
): string[] {
  const ids = new Set(
    waiting.map(({ entityId, payloadJson }) => textOf(membersOf(JSON.parse(payloadJson)).planId) || entityId),
  );
  const changed = plans.filter(({ id }) => ids.has(id));
  const names = changed.map(({ title }) => `“${title}”`);
  return changed.length < ids.size ? [...names, 'other entries'] : names;
}

/** In one notice with what was changed elsewhere, where that still stands there. */
function withUnsentDevelopment(document: LocalData, development: readonly string[]): LocalData {
  const told = document.overruledEdits.find(isUnsent);
  const others = told ? withoutOverruled(document, told) : document;
  return withOverruled(others, [{ unsent: [], ...told, development }]);
}

/**
 * Somebody else may have had the phone: whoever has signed in reads of what was saved before, and only then does that go
 * to the others.
 */
export function createUnsentChanges(
  { documents }: Pick<Core, 'documents'>,
  workbench: Pick<Workbench, 'repository' | 'getState'>,
  { takeUnsentSince }: Pick<DevelopmentSyncState, 'takeUnsentSince'>,
) {
  return {
    /** Why nothing may leave the phone yet; empty where it may. */
    async heldBack(): Promise<string> {
      const since = takeUnsentSince();
      if (since !== null) {
        const waiting = await workbench.repository().listOutstandingOutbox(500);
        // A server that was set up again is told of older ones, too.
        const unsent = waiting.filter(({ createdAt }) => createdAt > since);
        const changed = changedPlans(unsent, workbench.getState().snapshot.plans);
        if (changed.length > 0) {
          documents.update((current) => withUnsentDevelopment(current, changed), false);
        }
      }
      return awaitsReader(documents.latest()) ? READ_FIRST : '';
    },

    /** Gives its own end. */
    onRead: (goOn: () => void): (() => void) =>
      documents.subscribe(({ document }, { document: before }) => {
        if (document.overruledEdits === before.overruledEdits) return;
        if (awaitsReader(before) && !awaitsReader(document)) goOn();
      }),
  };
}
