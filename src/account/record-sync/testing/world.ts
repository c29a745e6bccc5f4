import type { Timers } from '../../../shared/timers';
import { seededRandom } from '../../../testing/seeded-random';

interface Event {
  dueMs: number;
  run: () => unknown;
}

/** Lets everything that waits for nothing but its turn go on. */
const settle = () => new Promise((resolve) => setImmediate(resolve));

/** A time that passes from event to event, and chances that one seed decides. */
export function createWorld(seed: number) {
  const random = seededRandom(seed);
  let nowMs = Date.parse('2026-05-01T06:00:00.000Z');
  let events: Event[] = [];

  const timers: Timers = {
    after(ms, run) {
      const event = { dueMs: nowMs + ms, run };
      events.push(event);
      return () => {
        events = events.filter((other) => other !== event);
      };
    },
  };

  async function pass(ms: number): Promise<void> {
    await settle();
    const endMs = nowMs + ms;
    for (;;) {
      let next: Event | undefined;
      for (const event of events)
        if (event.dueMs <= endMs && (!next || event.dueMs < next.dueMs)) next = event;
      if (!next) break;
      events.splice(events.indexOf(next), 1);
      nowMs = next.dueMs;
      await next.run();
      await settle();
    }
    nowMs = endMs;
  }

  return {
    timers,
    nowMs: () => nowMs,
    nowIso: () => new Date(nowMs).toISOString(),
    random,
    chance: (probability: number) => random() < probability,
    between: (least: number, most: number) => least + Math.floor(random() * (most - least + 1)),
    pick: <Item>(items: readonly Item[]): Item | undefined => items[Math.floor(random() * items.length)],
    pass,

    /** Waits for something that only happens as time passes. */
    async until<Result>(promise: Promise<Result>): Promise<Result> {
      let isSettled = false;
      const mark = () => {
        isSettled = true;
      };
      promise.then(mark, mark);
      await settle();
      while (!isSettled) await pass(100);
      return promise;
    },
  };
}

export type World = ReturnType<typeof createWorld>;
