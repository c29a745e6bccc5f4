import type { Core } from '../../core/core';
import { JUDGED_BY, withSeenAbove } from './ended-warnings';
import { createWarnedRounds } from './warned-rounds';

/** Whoever types isn't kept waiting for years of boxes. */
const AFTER_MS = 1000;

/** Notes of which rounds somebody is warned, so that they hear of it once that ends. */
export function createEndedWarnings({ documents, platform, subject }: Core) {
  const warned = subject(createWarnedRounds);
  return {
    watch(): () => void {
      let stopWaiting = () => {};
      const note = () => {
        stopWaiting();
        stopWaiting = platform.timers.after(AFTER_MS, () => {
          if (documents.getState().isRead) documents.update(withSeenAbove(warned.getState()), false);
        });
      };
      const stops = [
        documents.subscribe((now, before) => {
          const isJudgedAnew = JUDGED_BY.some((part) => now.document[part] !== before.document[part]);
          if (isJudgedAnew || now.isRead !== before.isRead) note();
        }),
        warned.subscribe(note),
      ];
      note();
      return () => {
        stopWaiting();
        for (const stop of stops) stop();
      };
    },
  };
}
