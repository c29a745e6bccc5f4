import type { Core } from '../core/core';
import { createAppPaper } from '../paper/paper';
import { createBatchBook } from './book/batch-book';

/** The batch book of the account that is signed in. */
export function createReloading(core: Core) {
  const { platform, documents, request, session } = core;
  const book = createBatchBook({ ...platform, documents, request, paper: core.subject(createAppPaper) });
  session.subscribe(({ verifiedAccountId }, before) => {
    if (verifiedAccountId !== before.verifiedAccountId) book.reset();
  });
  return book;
}
