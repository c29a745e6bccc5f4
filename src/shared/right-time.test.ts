import { expect, test } from 'vitest';
import { createRightTime } from './right-time';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** A phone whose clock is off by so much, and what it takes the time for, counted from the right one. */
function phone(offMs: number) {
  let [trueMs, awakeMs, off] = [Date.parse('2026-05-01T06:00:00.400Z'), 0.7, offMs];
  const start = () => createRightTime({ clockMs: () => trueMs + off, monotonicMs: () => awakeMs });
  let time = start();
  const own = {
    pass(ms: number) {
      trueMs += ms;
      awakeMs += ms;
      return own;
    },
    sleep(ms: number) {
      trueMs += ms;
      return own;
    },
    setClock(offMs: number) {
      time.now();
      off = offMs;
      return own;
    },
    /** The server answers in the middle of the time that the question takes. */
    ask(tookMs = 300, serverOffMs = 0) {
      const hear = time.ask();
      own.pass(tookMs / 2);
      const told = new Date(trueMs + serverOffMs).toUTCString();
      own.pass(tookMs / 2);
      hear(told);
      return own;
    },
    restart() {
      const stored = JSON.parse(JSON.stringify(time.known()));
      awakeMs = 0.2;
      time = start();
      time.recall(stored);
      return own;
    },
    errorMs: () => time.now() - trueMs,
  };
  return own;
}

type Phone = ReturnType<typeof phone>;

test.each<[what: string, offMs: number, (one: Phone) => Phone]>([
  [
    'a day ahead, without reception since',
    DAY,
    (one) =>
      one
        .ask()
        .pass(HOUR)
        .sleep(3 * HOUR),
  ],
  [
    'a day behind, without reception since',
    -DAY,
    (one) =>
      one
        .ask()
        .pass(HOUR)
        .sleep(3 * HOUR),
  ],
  ['the same after the app was closed', -DAY, (one) => one.ask().restart().pass(HOUR)],
  ['a day ahead, then put right', DAY, (one) => one.ask().pass(HOUR).setClock(0).pass(HOUR)],
  ['a day behind, then put right', -DAY, (one) => one.ask().pass(HOUR).setClock(0).pass(HOUR)],
  ['a day ahead, put right while the app was closed', DAY, (one) => one.ask().setClock(0).restart()],
  [
    'a year behind, put right while the app was closed',
    -365 * DAY,
    (one) => one.ask().pass(HOUR).setClock(0).restart().pass(HOUR),
  ],
  [
    'a year behind, closed and opened again',
    -365 * DAY,
    (one) =>
      one
        .ask()
        .restart()
        .sleep(9 * DAY),
  ],
  ['right, then set back by a slip', 0, (one) => one.ask().pass(HOUR).setClock(-DAY).pass(HOUR)],
  [
    'back in another year with an empty battery',
    0,
    (one) =>
      one
        .ask()
        .setClock(-9999 * DAY)
        .restart(),
  ],
  [
    'that, and put right by the network',
    0,
    (one) =>
      one
        .ask()
        .setClock(-9999 * DAY)
        .restart()
        .pass(HOUR)
        .sleep(HOUR)
        .setClock(0),
  ],
  [
    'right, while a power cut has set the server back',
    0,
    (one) =>
      one
        .ask()
        .pass(HOUR)
        .ask(300, -9999 * DAY),
  ],
  [
    'a day ahead like its server, until that is put right',
    DAY,
    (one) => one.ask(300, DAY).pass(HOUR).setClock(0).ask(),
  ],
  ['set ahead by a slip, until the server is heard', 0, (one) => one.ask().setClock(DAY).ask()],
])('knows the time on a phone that is %s', (_, offMs, live) => {
  const errorMs = live(phone(offMs)).errorMs();
  expect(Math.abs(errorMs)).toBeLessThan(1500);
  // Ids are made of it.
  expect(errorMs).toBe(Math.round(errorMs));
});

test('leaves a clock alone that may well be right, however slow the answer', () => {
  expect(phone(0).ask(20).ask(9000).ask(300).errorMs()).toBe(0);
  expect(phone(0).errorMs()).toBe(0);
});

test('tells how far it was ahead only of times that it told before that was put right', () => {
  let clock = Date.parse('2026-05-02T06:00:00.000Z');
  const time = createRightTime({ clockMs: () => clock, monotonicMs: () => 0 });
  const told = time.now();
  time.ask()('Fri, 01 May 2026 06:00:00 GMT');
  expect(Math.abs(time.aheadAt(told) - DAY)).toBeLessThan(MINUTE);
  // The next time, it happens while the app is closed.
  clock += 30 * DAY;
  expect(time.aheadAt(clock)).toBe(0);
});
