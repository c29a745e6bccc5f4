import { availableParallelism, loadavg } from 'node:os';
import type { CDPSession, Page } from 'playwright-core';
import { say } from './say';

/** A cheap phone beside a desktop. */
const SLOWED_BY = 6;

/** What somebody sees of a touch. */
interface Seen {
  /** From touching it until the screen shows that. */
  pressMs: number;
  /** From letting go until the next picture. */
  pictureMs: number;
  /** Until nothing changes any more. */
  stableMs: number;
}

/** How long the page's thread computed: other programs on the machine hardly change that. */
interface Computed {
  /** Without letting the page answer. */
  freezeMs: number;
  workMs: number;
}

export interface Timing extends Seen, Computed {
  name: string;
}

/** Runs in the page, from its first moment on. */
function watchPage() {
  const REST_MS = 1500;
  const LONGEST_MS = 20_000;
  const NEVER = Number.POSITIVE_INFINITY;
  let touched = 0;
  let press = NEVER;
  let began = 0;
  let picture = NEVER;
  let lastChange = 0;
  let lastWork = 0;

  /** The time at which what was drawn last is seen. */
  function atNextPicture(tell: (at: number) => void) {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => tell(performance.now());
      port2.postMessage(null);
    });
  }

  for (const kind of ['pointerdown', 'keydown']) {
    const onTouch = ({ timeStamp }: Event) => {
      touched = timeStamp;
    };
    addEventListener(kind, onTouch, { capture: true });
  }

  function onPress({ timeStamp }: Event) {
    if (picture !== NEVER) return;
    began = timeStamp;
    atNextPicture((at) => {
      picture = Math.min(picture, at);
    });
  }
  for (const kind of ['pointerup', 'keydown']) addEventListener(kind, onPress, { capture: true });

  let isChangeSeen = true;
  new MutationObserver(() => {
    if (!isChangeSeen) return;
    isChangeSeen = false;
    atNextPicture((at) => {
      isChangeSeen = true;
      lastChange = at;
      if (touched > 0) press = Math.min(press, at);
    });
  }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true });

  new PerformanceObserver((list) => {
    for (const { startTime, duration } of list.getEntries()) {
      lastWork = startTime + duration;
    }
  }).observe({ type: 'longtask', buffered: true });

  const watch = {
    begin() {
      began = performance.now();
      touched = 0;
      press = NEVER;
      picture = NEVER;
      lastChange = 0;
    },
    /** Resolves once the page has been at rest for a while, or never is. */
    async rest(): Promise<Seen> {
      const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
      do await wait(100);
      while (
        performance.now() < Math.min(Math.max(began, lastChange, lastWork) + REST_MS, began + LONGEST_MS)
      );
      return {
        pressMs: press - touched,
        pictureMs: picture - began,
        stableMs: Math.max(picture, lastChange) - began,
      };
    },
  };
  Object.assign(globalThis, { watch });
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** In microseconds of the thread's own time. */
  tdur?: number;
  args?: { name?: string };
}

/** The longest task of a page's thread, in milliseconds. */
function longestTask(events: readonly TraceEvent[]): number {
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
  const isOfPage = ({ name, args }: TraceEvent) => name === 'thread_name' && args?.name === 'CrRendererMain';
  const threads = new Set(events.filter(isOfPage).map(threadOf));
  return events
    .filter((event) => event.name.endsWith('RunTask') && threads.has(threadOf(event)))
    .reduce((longest, { tdur = 0 }) => Math.max(longest, tdur / 1000), 0);
}

/** Slows the page down to a cheap phone, and times what is done there. */
export async function createStopwatch(page: Page) {
  const chrome: CDPSession = await page.context().newCDPSession(page);
  await page.addInitScript(watchPage);
  await chrome.send('Performance.enable', { timeDomain: 'threadTicks' });
  await chrome.send('Emulation.setCPUThrottlingRate', { rate: SLOWED_BY });
  const timings: Timing[] = [];
  let events: TraceEvent[] = [];
  chrome.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])));

  async function computedMs(): Promise<number> {
    const { metrics } = await chrome.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  }

  async function measure(name: string, act: () => Promise<Omit<Timing, 'name' | 'freezeMs'>>): Promise<void> {
    events = [];
    await chrome.send('Tracing.start', { categories: 'toplevel' });
    const isTraced = new Promise((resolve) => chrome.once('Tracing.tracingComplete', resolve));
    const measured = await act().finally(async () => {
      await chrome.send('Tracing.end');
      await isTraced;
    });
    const timing = { name, ...measured, freezeMs: longestTask(events) };
    timings.push(timing);
    say(line(timing));
  }

  const seen = () => page.evaluate<Seen>('watch.rest()');

  /** Looking for a button by its role, again and again, would take the slowed page half a second. */
  const shows = (sight: () => unknown) => page.waitForFunction(sight, undefined, { polling: 50 });

  return {
    timings,

    /** From the app's icon to its first screen: when the first picture is there, and when clicks can be asked for. */
    start: (open: () => Promise<unknown>): Promise<void> =>
      measure('start', async () => {
        const began = performance.now();
        await open();
        await shows(() => document.querySelector('img'));
        const pictureMs = performance.now() - began;
        await shows(() => document.body.textContent.includes('CALCULATE + ANNOUNCE'));
        const stableMs = performance.now() - began;
        const workMs = await computedMs();
        await seen();
        return { pressMs: pictureMs, pictureMs, stableMs, workMs };
      }),

    time: (name: string, act: () => Promise<unknown>): Promise<void> =>
      measure(name, async () => {
        await page.evaluate('watch.begin()');
        const before = await computedMs();
        await act();
        return { ...(await seen()), workMs: (await computedMs()) - before };
      }),
  };
}

const ms = (value: number) => `${Math.round(value)}`.padStart(7);

export const HEADING = `${['press', 'picture', 'stable', 'freeze', 'work'].map((word) => word.padStart(7)).join(' ')}  touch`;

export const line = ({ name, pressMs, pictureMs, stableMs, freezeMs, workMs }: Timing) =>
  `${[pressMs, pictureMs, stableMs, freezeMs, workMs].map(ms).join(' ')}  ${name}`;

/** How many programs wanted a core in the last minute. */
export const business = () =>
  `${loadavg()[0]!.toFixed(0)} programs want the machine’s ${availableParallelism()} cores`;
