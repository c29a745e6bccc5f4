import type { Timers } from '../shared/timers';

/** Timers and a clock that only move when the test says so. */
export function manualTimers(startMs = Date.parse('2026-05-01T06:00:00.000Z')) {
  let nowMs = startMs;
  let waiting: { dueMs: number; run: () => void }[] = [];
  const timers: Timers = {
    after(ms, run) {
      const entry = { dueMs: nowMs + ms, run };
      waiting.push(entry);
      return () => {
        waiting = waiting.filter((other) => other !== entry);
      };
    },
  };
  return {
    timers,
    nowMs: () => nowMs,
    waiting: () => waiting.length,
    /** Lets the time pass, timers that fire on the way included. */
    pass(ms: number): void {
      const endMs = nowMs + ms;
      for (;;) {
        const next = waiting.filter(({ dueMs }) => dueMs <= endMs).sort((a, b) => a.dueMs - b.dueMs)[0];
        if (!next) break;
        waiting = waiting.filter((other) => other !== next);
        nowMs = next.dueMs;
        next.run();
      }
      nowMs = endMs;
    },
  };
}
