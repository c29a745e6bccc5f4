import type { DevelopmentSyncState } from '../../account/development-session/sync-state';
import type { Core } from '../../core/core';
import { awaitsReader, withOverruled } from '../../document/join/overruled-edits';
import type { Workbench } from './workbench';

const WAITS = 'Read at the top of the page what was changed on this phone before you signed in.';

/**
 * Somebody else may have had the phone: whoever has signed in reads of what was saved before, and only then does that go
 * to the others.
 */
export function createUnsentChanges(
  { documents }: Pick<Core, 'documents'>,
  { repository }: Pick<Workbench, 'repository'>,
  { takeUnsentToTell }: Pick<DevelopmentSyncState, 'takeUnsentToTell'>,
) {
  return {
    async mayBegin(): Promise<void> {
      if (takeUnsentToTell()) {
        const waiting = await repository().listOutstandingOutbox(500);
        const { size: development } = new Set(waiting.map(({ entityId }) => entityId));
        const told = { unsent: [], development };
        if (development > 0) documents.update((current) => withOverruled(current, [told]), false);
      }
      if (awaitsReader(documents.latest())) throw new Error(WAITS);
    },

    /** Gives its own end. */
    onRead: (goOn: () => void): (() => void) =>
      documents.subscribe(({ document }, before) => {
        const isSame = document.overruledEdits === before.document.overruledEdits;
        if (!isSame && awaitsReader(before.document) && !awaitsReader(document)) goOn();
      }),
  };
}
