/*
 * Provides a browser and a server that hold years of records, ready for timing. The first run
 * fills a server, lets a browser sign in and synchronise, and keeps both data folders in the build
 * folder. Later runs find that folder and skip the making. Each run then copies it to a temporary
 * folder, starts server and browser on the copy, and removes the copy when the test ends. The
 * browser's storage belongs to an origin, so the address has to stay the same in making and in
 * use.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { isInStep, signIn } from '../../e2e/harness';
import { openDevelopmentService } from '../../local-server/load-development/testing';
import { createLocalServer, type LocalServerOptions } from '../../local-server/server';
import { OWNER, startServerWithOwner } from '../../local-server/testing';
import { findChromium, root } from '../../scripts/tools.mjs';
import { fullAccount } from '../../src/load-development/store/testing/full-account';
import { syncedPhone } from '../../src/load-development/sync/testing/synced-phone';
import { documentOfYears } from '../../src/testing/years';
import { say } from './say';

/** Kept between runs, because it takes minutes to make. Each run works with a copy. */
const KEPT = join(root, 'build/account-of-years');

/** What the browser takes for the server's address, whatever its port: it keeps the records under that name. */
const ADDRESS = 'http://localhost';

const serverOf = (folder: string): LocalServerOptions => ({
  dataFolder: join(folder, 'server'),
  pageFolder: process.env.TALLOWVANE_PAGE ?? join(root, 'dist'),
});

async function openPhone(folder: string, port: string): Promise<BrowserContext> {
  return chromium.launchPersistentContext(join(folder, 'phone'), {
    executablePath: await findChromium(),
    args: [`--host-resolver-rules=MAP localhost:80 127.0.0.1:${port}`],
    viewport: { width: 412, height: 915 },
    deviceScaleFactor: 2,
    hasTouch: true,
    locale: 'en-ZA',
  });
}

const portOf = (address: string) => new URL(address).port;

/** Tells a new server what somebody has written down in years. */
async function tellServer(folder: string) {
  const started = await startServerWithOwner(serverOf(folder));
  const { ask, owner } = started;
  await ask('GET /beta/state', undefined, owner);
  const state = { ...documentOfYears(), updatedAt: new Date().toISOString() };
  // The condition lets the write through only while the state is at version 1, so this works on a
  // new server and not on one that was already written to.
  const { status, body } = await ask('PUT /beta/state', { state }, { ...owner, 'If-Match': 'W/"1"' });
  if (status !== 200) throw new Error(JSON.stringify(body));

  const { ownerUserId } = await openDevelopmentService(started, owner);
  const account = fullAccount(ownerUserId);
  const first = await syncedPhone(started);
  // The profiles go to the server first, without a scope. What the repository holds after the sync
  // then replaces them in the full account, which a second phone restores and sends.
  for (const profile of account.profiles) {
    await first.repository.saveProfile({ ...profile, canonicalScope: null });
  }
  await first.sync();
  const { profiles } = await first.repository.loadSnapshot();
  const phone = await syncedPhone(started);
  await phone.repository.restoreCanonicalOwnerSnapshotAtomic({ ...account, profiles });
  await phone.recount.set();
  await phone.sync();
  return started;
}

/** The server's data and a browser that has signed in and is in step with it. */
async function make(folder: string): Promise<void> {
  const { server, stop } = await tellServer(folder);
  const phone = await openPhone(folder, portOf(await server.listen(0)));
  phone.setDefaultTimeout(600_000);
  const page = await phone.newPage();
  await page.goto(ADDRESS);
  await signIn(page, OWNER);
  await isInStep(page);
  // The browser closes before the server stops, and both before the folder is renamed, so that
  // nothing still writes into it.
  await phone.close();
  await stop();
}

/** Somebody's phone and server after years of use. */
export async function openYears() {
  // Only the folder's existence counts. After a change to the records that are made here, it has
  // to be deleted by hand, or runs go on with the old ones.
  if (!existsSync(KEPT)) {
    say('Writing down years of records: this takes some minutes, once.');
    // The folder gets its final name only once it is complete. A run that breaks off leaves the
    // unfinished one, which the next run deletes before it starts again.
    const unfinished = `${KEPT}.unfinished`;
    rmSync(unfinished, { recursive: true, force: true });
    mkdirSync(unfinished, { recursive: true });
    await make(unfinished);
    renameSync(unfinished, KEPT);
  }
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-years-'));
  cpSync(KEPT, folder, { recursive: true });
  const server = createLocalServer({ ...serverOf(folder), passwordCost: 1 });
  const phone = await openPhone(folder, portOf(await server.listen(0)));
  phone.setDefaultTimeout(60_000);
  // Vitest accepts this only while a test runs, so `openYears` has to be called from inside one.
  onTestFinished(async () => {
    await phone.close();
    await server.close();
    rmSync(folder, { recursive: true, force: true });
  });
  return { phone, server, open: (page: Page) => page.goto(ADDRESS) };
}
