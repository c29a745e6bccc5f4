import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, type BrowserContext, chromium, type FileChooser, type Page } from 'playwright-core';
import { afterAll, onTestFinished } from 'vitest';
import { createLocalServer, type LocalServerOptions } from '../local-server/server';
import { findChromium, root } from '../scripts/tools.mjs';

export const OWNER = { email: 'shooter@example.com', password: 'a long range phrase' };

let browser: Promise<Browser> | undefined;
afterAll(async () => (await browser)?.close());

async function startBrowser(): Promise<Browser> {
  const executablePath = await findChromium();
  if (!executablePath) throw new Error('Chromium is missing. "npm test" installs it.');
  const args = [
    '--autoplay-policy=no-user-gesture-required',
    // This machine may have no microphone: the browser's own beeps stand in for it, and nobody is asked.
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
  ];
  // However long a busy machine takes to it: the journey's own limit ends what hangs.
  return chromium.launch({ executablePath, args, timeout: 0 });
}

/** A fresh server with the built app, as `npm start` runs it. */
export async function startServer(options: Pick<LocalServerOptions, 'weatherFile' | 'releaseFolder'> = {}) {
  const server = createLocalServer({
    dataFolder: ':memory:',
    pageFolder: join(root, 'dist'),
    passwordCost: 1,
    ...options,
  });
  onTestFinished(() => server.close());
  return { ...server, address: await server.listen(0) };
}

/** A phone of its own: its storage is shared with no other. */
export async function newPhone(viewport = PHONE): Promise<BrowserContext> {
  browser ??= startBrowser();
  const phone = await (await browser).newContext({
    viewport,
    deviceScaleFactor: 2,
    hasTouch: true,
    locale: 'en-ZA',
  });
  // Printing a page takes a busy machine long. Whoever waits for what never comes waits once.
  phone.setDefaultTimeout(180_000);
  onTestFinished(() => phone.close());
  return phone;
}

/** Larger text, as somebody chose it in the phone's settings; only what is drawn follows it, not what the app asks. */
export const enlargeText = (phone: BrowserContext, scale: number) =>
  phone.addInitScript((by) => {
    const insert = CSSStyleSheet.prototype.insertRule;
    CSSStyleSheet.prototype.insertRule = function (rule, index) {
      const enlarged = rule.replace(/(font-size|line-height):([\d.]+)px/g, `$1:calc($2px*${by})`);
      return insert.call(this, enlarged, index);
    };
  }, scale);

/** The phone's clock is that much ahead in every page that it opens from now on, until `setClock` corrects it there. */
export const putClockAhead = (phone: BrowserContext, ms: number) =>
  phone.addInitScript((aheadMs) => {
    const clock = Object.assign(window, { aheadMs });
    const TrueDate = Date;
    window.Date = class extends TrueDate {
      static override now = () => TrueDate.now() + clock.aheadMs;
      constructor(...given: []) {
        super(...((given.length > 0 ? given : [TrueDate.now() + clock.aheadMs]) as []));
      }
    } as DateConstructor;
  }, ms);

export const setClock = (page: Page, aheadMs: number) =>
  page.evaluate((ms) => void Object.assign(window, { aheadMs: ms }), aheadMs);

export async function openApp(address: string, phone?: BrowserContext): Promise<Page> {
  const page = await (phone ?? (await newPhone())).newPage();
  await page.goto(address);
  return page;
}

/** Nobody types before the page is drawn; by then the cursor is in the field that the app leads on to. */
export async function press(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).click();
  await page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
}

/** Gives these files to a button that asks for them. */
export async function pickFiles(
  page: Page,
  button: string,
  files: Parameters<FileChooser['setFiles']>[0],
): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await press(page, button);
  await (await chooser).setFiles(files);
}

/** A photo with no code on it that would belong to another record. */
export const takePicture = async (page: Page, name = 'target.jpg', mimeType = 'image/jpeg') => ({
  name,
  mimeType,
  buffer: await page.screenshot({ type: 'jpeg' }),
});

/** The file that comes out of the app at a press. */
export async function receiveFile(page: Page, button: string): Promise<{ name: string; bytes: Buffer }> {
  const download = page.waitForEvent('download');
  await press(page, button);
  const file = await download;
  return { name: file.suggestedFilename(), bytes: readFileSync(await file.path()) };
}

/** Makes the owner's account with a record that was made on another phone; a later sign-in brings it. */
export async function storeRecord(address: string, record: object): Promise<void> {
  const send = (path: string, method: string, body: object, headers = {}) =>
    fetch(`${address}/api/v1${path}`, {
      method,
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(body),
    });
  const { token } = await (await send('/auth/bootstrap', 'POST', OWNER)).json();
  const authorization = { Authorization: `Bearer ${token}` };
  await fetch(`${address}/api/v1/beta/state`, { headers: authorization });
  // Without its time, it would pass for an empty record that no phone has ever sent.
  const state = { rifles: [], loads: [], updatedAt: new Date().toISOString(), ...record };
  const stored = await send('/beta/state', 'PUT', { state }, { ...authorization, 'If-Match': 'W/"1"' });
  if (!stored.ok) throw new Error(await stored.text());
}

/** Creates the owner on a new server, or signs in, from the sign-in screen. */
export async function signIn(page: Page, { email, password } = OWNER): Promise<void> {
  await page.getByLabel('Email address').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: /^(SIGN IN|CREATE ACCOUNT)$/ }).click();
  // Whoever signs in again does so over the open record, whose menu is there all the time.
  await page.getByLabel('Password').first().waitFor({ state: 'detached' });
  await page.getByLabel('Open app menu').waitFor();
}

export async function openTab(page: Page, tab: string): Promise<void> {
  await page.getByLabel('Open app menu').click();
  await page.getByRole('tab', { name: tab, exact: true }).click();
}

/** Invites somebody on the settings page; gives the code. */
export async function invite(owner: Page, email: string): Promise<string> {
  await owner.getByLabel("Friend's email").fill(email);
  await press(owner, 'CREATE STANDARD INVITATION');
  await press(owner, 'OK');
  const code = owner.getByLabel(`Invitation for ${email}`).getByText('CURRENT ONE-TIME CODE');
  return (await code.innerText()).split(': ')[1]!;
}

/** The server has all that this phone has. */
export async function isInStep(page: Page): Promise<void> {
  await page.getByLabel(/Cabinet no local edits queued/).waitFor();
  await page.getByLabel(/Load Development synchronized\./).waitFor();
}

/** The app looks for news then, without leaving the page that is open. */
export const comeToFront = (page: Page) =>
  page.evaluate(() => ['pagehide', 'pageshow'].forEach((name) => void dispatchEvent(new Event(name))));

const FADE_MS = 350;
const PHONE = { width: 412, height: 915 };

/** A picture for people to look at, in `test-results/`; a greater height shows more of a long page. */
export async function photograph(page: Page, name: string, height?: number): Promise<void> {
  const screen = page.viewportSize() ?? PHONE;
  if (height) await page.setViewportSize({ ...screen, height });
  await page.waitForTimeout(FADE_MS);
  await page.screenshot({ path: join(root, 'test-results', `${name}.png`) });
  if (height) await page.setViewportSize(screen);
}
