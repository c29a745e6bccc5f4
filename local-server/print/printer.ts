import type { Browser } from 'playwright-core';
import { findChromium } from '../../scripts/tools.mjs';
import { createTurns } from '../../src/platform/turns';
import { errorText } from '../../src/shared/error-text';
import { Refusal } from '../requests';
import { exactPages, type PrintedPages } from './exact-pages';

export interface PrintOrder {
  html: string;
  widthPt: number;
  heightPt: number;
}

export interface Printer {
  /** `customer` is who waits for it. */
  print(order: PrintOrder, customer: string): Promise<PrintedPages>;
  close(): Promise<void>;
}

/** Together less than the minute that the app waits, so that it hears what became of its document. */
const LONGEST_WAIT_MS = 10_000;
const LONGEST_PRINT_MS = 45_000;

const POINTS_PER_INCH = 72;
/** The page gets everything inside its HTML; it must not reach this machine's other servers. */
const NO_NETWORK = '--host-resolver-rules=MAP * ~NOTFOUND';

const DOCUMENT = 'http://document.invalid/';

/** In a sandbox the page can't lead anywhere else while it is being printed. */
const sandboxed = (body: string) => ({
  body,
  contentType: 'text/html; charset=utf-8',
  headers: { 'Content-Security-Policy': 'sandbox' },
});

/** Root can't have one, and some systems allow nobody to: there the document's own must do. */
let hasSandbox = true;

async function startBrowser(): Promise<Browser> {
  const executablePath = await findChromium();
  if (!executablePath) {
    throw new Refusal(
      503,
      'PDF files are made with Chromium, which was not found. Install it, or name it in TALLOWVANE_CHROMIUM.',
    );
  }
  const { chromium } = await import('playwright-core');
  const launch = () => chromium.launch({ executablePath, chromiumSandbox: hasSandbox, args: [NO_NETWORK] });
  return launch().catch((error) => {
    if (!errorText(error, '').includes('sandboxing failed')) throw error;
    if (hasSandbox) {
      console.warn(
        'Chromium has no sandbox here, so a fault in it would open this machine to printed documents. Start the server as an ordinary user, on a system that lets it have one.',
      );
    }
    hasSandbox = false;
    return launch();
  });
}

/** Chromium as a printer of one document at a time. It starts with the first one, and again after a crash. */
function createChromium(longestPrintMs: number) {
  let running: Promise<Browser> | null = null;

  function browser(): Promise<Browser> {
    if (running) return running;
    const started = startBrowser();
    const forget = () => {
      if (running === started) running = null;
    };
    started.then((it) => it.on('disconnected', forget), forget);
    running = started;
    return started;
  }

  async function printIn(browser: Browser, { html, widthPt, heightPt }: PrintOrder): Promise<PrintedPages> {
    const context = await browser.newContext({ javaScriptEnabled: false, offline: true });
    try {
      const page = await context.newPage();
      await page.route('**', (route) =>
        route.request().url() === DOCUMENT ? route.fulfill(sandboxed(html)) : route.abort(),
      );
      await page.goto(DOCUMENT, { waitUntil: 'load', timeout: 0 });
      const pdf = await page.pdf({
        width: `${widthPt / POINTS_PER_INCH}in`,
        height: `${heightPt / POINTS_PER_INCH}in`,
        printBackground: true,
      });
      return exactPages(pdf, widthPt, heightPt);
    } finally {
      await context.close();
    }
  }

  async function printInTime(order: PrintOrder): Promise<PrintedPages> {
    const started = await browser();
    let ended: Promise<void> | null = null;
    // Nothing else stops a document that would take for ever.
    const limit = setTimeout(() => {
      ended = started.close();
    }, longestPrintMs);
    try {
      return await printIn(started, order);
    } catch (error) {
      if (!ended) throw error;
      await ended; // the next document needs a new browser
      throw new Refusal(422, 'This document takes too long to print. Print fewer pages at a time.');
    } finally {
      clearTimeout(limit);
    }
  }

  return {
    print: printInTime,

    async close() {
      const browser = await running?.catch(() => null);
      await browser?.close();
    },
  };
}

/** Who prints without pause keeps one of them busy; the second starts when it is needed. */
const PRINTERS = 2;

export function createPrinter(longestPrintMs = LONGEST_PRINT_MS): Printer {
  const all = Array.from({ length: PRINTERS }, () => createChromium(longestPrintMs));
  const free = [...all];
  const takeTurn = createTurns(
    LONGEST_WAIT_MS,
    () => new Refusal(503, 'The server is busy printing other documents. Try again in a minute.'),
    PRINTERS,
  );

  return {
    print: (order, customer) =>
      takeTurn(customer, async () => {
        const chromium = free.pop()!;
        try {
          return await chromium.print(order);
        } finally {
          free.push(chromium);
        }
      }),

    async close() {
      await Promise.all(all.map((chromium) => chromium.close()));
    },
  };
}
