import type { Browser } from 'playwright-core';
import { findChromium } from '../../scripts/tools.mjs';
import { Refusal } from '../requests';
import { exactPages, type PrintedPages } from './exact-pages';

export interface PrintOrder {
  html: string;
  widthPt: number;
  heightPt: number;
}

export interface Printer {
  print(order: PrintOrder): Promise<PrintedPages>;
  close(): Promise<void>;
}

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

async function startBrowser(): Promise<Browser> {
  const executablePath = await findChromium();
  if (!executablePath) {
    throw new Refusal(
      503,
      'PDF files are made with Chromium, which was not found. Install it, or name it in TALLOWVANE_CHROMIUM.',
    );
  }
  const { chromium } = await import('playwright-core');
  return chromium.launch({ executablePath, args: [NO_NETWORK] });
}

/** Chromium as a printer. It starts with the first page to print, and again after a crash. */
export function createPrinter(): Printer {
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

  return {
    async print({ html, widthPt, heightPt }) {
      const context = await (await browser()).newContext({ javaScriptEnabled: false, offline: true });
      try {
        const page = await context.newPage();
        await page.route('**', (route) =>
          route.request().url() === DOCUMENT ? route.fulfill(sandboxed(html)) : route.abort(),
        );
        await page.goto(DOCUMENT, { waitUntil: 'load' });
        const pdf = await page.pdf({
          width: `${widthPt / POINTS_PER_INCH}in`,
          height: `${heightPt / POINTS_PER_INCH}in`,
          printBackground: true,
        });
        return exactPages(pdf, widthPt, heightPt);
      } finally {
        await context.close();
      }
    },

    async close() {
      const browser = await running?.catch(() => null);
      await browser?.close();
    },
  };
}
