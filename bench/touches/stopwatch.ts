import { availableParallelism, loadavg } from 'node:os';
import type { CDPSession, Page } from 'playwright-core';
import { say } from './say';

/** A cheap phone beside a desktop. */
const SLOWED_BY = 6;

/** What somebody sees of a touch. */
interface Seen {
  /** From letting go until the next picture. */
  pictureMs: number;
  /** Until nothing changes any more. */
  stableMs: number;
  /** The longest time in which the page answered nothing. */
  freezeMs: number;
}

export interface Timing extends Seen {
  name: string;
  /** How long the page's thread computed: other programs on the machine hardly change that. */
  workMs: number;
}

/** Runs in the page, from its first moment on. */
function watchPage() {
  const REST_MS = 1500;
  const LONGEST_MS = 20_000;
  const NEVER = Number.POSITIVE_INFINITY;
  let began = 0;
  let picture = NEVER;
  let lastChange = 0;
  let longest = 0;
  let lastWork = 0;

  /** The time at which what was drawn last is seen. */
  function atNextPicture(tell: (at: number) => void) {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => tell(performance.now());
      port2.postMessage(null);
    });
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
    });
  }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true });

  new PerformanceObserver((list) => {
    for (const { startTime, duration } of list.getEntries()) {
      lastWork = startTime + duration;
      if (lastWork > began) longest = Math.max(longest, duration);
    }
  }).observe({ type: 'longtask', buffered: true });

  const watch = {
    begin() {
      began = performance.now();
      picture = NEVER;
      lastChange = 0;
      longest = 0;
    },
    /** Resolves once the page has been at rest for a while, or never is. */
    async rest(): Promise<Seen> {
      const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
      do await wait(100);
      while (
        performance.now() < Math.min(Math.max(began, lastChange, lastWork) + REST_MS, began + LONGEST_MS)
      );
      return {
        pictureMs: picture - began,
        stableMs: Math.max(picture, lastChange) - began,
        freezeMs: longest,
      };
    },
  };
  Object.assign(globalThis, { watch });
}

/** Slows the page down to a cheap phone, and times what is done there. */
export async function createStopwatch(page: Page) {
  const chrome: CDPSession = await page.context().newCDPSession(page);
  await page.addInitScript(watchPage);
  await chrome.send('Performance.enable', { timeDomain: 'threadTicks' });
  await chrome.send('Emulation.setCPUThrottlingRate', { rate: SLOWED_BY });
  const timings: Timing[] = [];

  async function computedMs(): Promise<number> {
    const { metrics } = await chrome.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  }

  const seen = () => page.evaluate<Seen>('watch.rest()');

  return {
    timings,

    /** From the app's icon to its first screen: when the first picture is there, and when the menu is. */
    async start(open: () => Promise<unknown>): Promise<void> {
      const began = performance.now();
      await open();
      await page.getByRole('img').first().waitFor();
      const pictureMs = performance.now() - began;
      await page.getByLabel('Open app menu').waitFor();
      const stableMs = performance.now() - began;
      const { freezeMs } = await seen();
      const timing = { name: 'start', pictureMs, stableMs, freezeMs, workMs: await computedMs() };
      timings.push(timing);
      say(line(timing));
    },

    async time(name: string, act: () => Promise<unknown>): Promise<Timing> {
      await page.evaluate('watch.begin()');
      const before = await computedMs();
      await act();
      const timing = { name, ...(await seen()), workMs: (await computedMs()) - before };
      timings.push(timing);
      say(line(timing));
      return timing;
    },
  };
}

const ms = (value: number) => `${Math.round(value)}`.padStart(7);

export const HEADING = `${['picture', 'stable', 'freeze', 'work'].map((word) => word.padStart(7)).join(' ')}  touch`;

export const line = ({ name, pictureMs, stableMs, freezeMs, workMs }: Timing) =>
  `${[pictureMs, stableMs, freezeMs, workMs].map(ms).join(' ')}  ${name}`;

/** How many programs wanted a core in the last minute. */
export const business = () =>
  `${loadavg()[0]!.toFixed(0)} programs want the machine’s ${availableParallelism()} cores`;
