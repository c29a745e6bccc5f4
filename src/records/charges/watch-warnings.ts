/*
 * Keeps the document's `seenAbove` up to date while the account is open. A change in the parts
 * named by `JUDGED_BY`, in `isRead` or in the store of warned rounds starts a short wait, after
 * which one look goes through the rounds in turns and stores what it found, unless it has been
 * overtaken.
 */
import type { Core } from '../../core/core';
import type { LocalData } from '../../document/local-data';
import { inTurns } from '../../shared/in-turns';
import { latestRun } from '../../shared/latest-run';
import { JUDGED_BY, seenAboveIn, withoutFormerEnds } from './ended-warnings';
import { createWarnedRounds } from './warned-rounds';

/** Whoever types isn't kept waiting for years of boxes. */
const AFTER_MS = 1000;

/**
 * Parts are compared by identity, so a change counts only if it puts a new object in place of the
 * old one.
 */
const isJudgedAnew = (document: LocalData, before: LocalData): boolean =>
  JUDGED_BY.some((part) => document[part] !== before[part]);

/** Notes of which rounds somebody is warned, so that they hear of it once that ends. */
export function createEndedWarnings({ documents, platform: { timers }, subject }: Core) {
  const warned = subject(createWarnedRounds);
  const looks = latestRun();

  async function look(): Promise<void> {
    const { isLatest } = looks.begin();
    const document = documents.latest();
    const seenAbove = await inTurns(seenAboveIn(document, warned.getState()), timers);
    // Another look follows what was changed meanwhile.
    if (!isLatest() || isJudgedAnew(documents.latest(), document) || seenAbove === document.seenAbove) return;
    documents.update((current) => ({ ...current, seenAbove }), false);
    // Read again, since the update above has replaced the document; `document` still has the
    // former `seenAbove` to compare with.
    const latest = documents.latest();
    const withoutFormer = withoutFormerEnds(seenAbove, document.seenAbove);
    if (withoutFormer(latest) !== latest) documents.update(withoutFormer);
  }

  return {
    watch(): () => void {
      let stopWaiting = () => {};
      const lookSoon = () => {
        // Each change starts the wait anew, so a look comes one second after the last of them.
        stopWaiting();
        stopWaiting = timers.after(AFTER_MS, () => {
          // Asked when the wait is over, not when it starts; once `isRead` changes, the
          // subscription below starts another wait.
          if (documents.getState().isRead) void look();
        });
      };
      const stops = [
        documents.subscribe((now, before) => {
          if (isJudgedAnew(now.document, before.document) || now.isRead !== before.isRead) lookSoon();
        }),
        warned.subscribe(lookSoon),
        looks.cancel,
      ];
      lookSoon();
      return () => {
        stopWaiting();
        for (const stop of stops) stop();
      };
    },
  };
}
