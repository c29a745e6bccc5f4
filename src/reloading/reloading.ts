import type { Core } from '../core/core';
import { createOtherPhones } from '../core/other-phones';
import type { SessionState } from '../core/session';
import { createUnsavedForms } from '../core/unsaved-forms';
import { createWaysOut } from '../paper/ways-out';
import { createWarnedRounds } from '../records/charges/warned-rounds';
import { createBatchBook } from './book/batch-book';
import { BATCHES } from './book/rounds-at-hand';

/** The batch book of the account that is signed in. */
export function createReloading(core: Core) {
  const { platform, documents, request, session, askServer } = core;
  const paper = createWaysOut({ ...platform, askServer }, 'reloading');
  const unsavedForms = core.subject(createUnsavedForms);
  const book = createBatchBook({
    ...platform,
    working: core.working,
    tellDone: core.tellDone,
    goOn: core.goOn,
    documents,
    request,
    paper,
    hearFirst: core.subject(createOtherPhones).hearFirst,
    unsavedForms,
  });
  session.onAccountChange(book.reset);
  const openBatch = (id: string) =>
    core.navigation.goTo({ tab: 'records', recordTab: 'reloading' }, () => book.openBatch(id));
  const isConnected = ({ authPhase, transportOnline }: SessionState) =>
    authPhase === 'signedIn' && transportOnline;
  return {
    ...book,
    /** Batches are warned of from here on. Photos that were taken without reception are read as soon as there is some. */
    watch() {
      core.subject(createWarnedRounds).setState({ batches: { ...BATCHES, open: openBatch } });
      return session.subscribe((now, before) => {
        if (isConnected(now) && !isConnected(before)) void book.photo.readQueued();
      });
    },
  };
}
