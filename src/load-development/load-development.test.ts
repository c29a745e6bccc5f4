import { expect, onTestFinished, test, vi } from 'vitest';
import { createAccount } from '../account/account';
import { createDevelopmentSession } from '../account/development-session/development-session';
import { createDevelopmentSyncState } from '../account/development-session/sync-state';
import { LOOK_EVERY_MS } from '../account/record-sync/last-heard';
import { connectedApp } from '../account/testing/connected-app';
import type { RifleProfile } from '../records/record-types';
import { createLoadDevelopment } from './load-development';
import { ladder, projectile, rifle } from './model/testing/plan-fixture';
import { enterTitle } from './plan-editor/inputs';

const CABINET = '/bootstrap/cabinet';

/** The app of a signed-in owner who has opened the tab, and a workspace there. */
async function openedTab(calibre: string | null = rifle.calibre) {
  const app = await connectedApp();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { core, connection } = app;
  const service = core.subject(createDevelopmentSession);
  onTestFinished(service.watch());
  const isConnected = () => vi.waitUntil(() => service.getState().loadDevelopmentRequest !== null);
  await isConnected();
  const development = core.subject(createLoadDevelopment);
  const opened = async () => {
    await vi.waitUntil(() => development.getState()?.workbench.getState().phase === 'open');
    return development.getState()!;
  };
  const { workbench, sync } = await opened();
  onTestFinished(async () => {
    connection.isLost = true;
    await vi.waitUntil(() => !sync.getState().isBusy);
  });
  connection.replies[CABINET] = () => Response.json({ detail: 'Closed for repairs.' }, { status: 503 });
  await workbench.do.openWorkspace({ ...rifle, calibre }, projectile);
  return { ...app, isConnected, opened, development, workbench, sync };
}

test('a failure stands on the app’s own line until something succeeds', async () => {
  const { core, workbench } = await openedTab();
  const news = () => core.session.getState().statusLine;
  const database = core.storage.database();
  database.exec(`CREATE TRIGGER full BEFORE INSERT ON ld_plans
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  expect(await workbench.do.createPlan('Ladder')).toBe(false);
  expect(news()).toContain('storage is full');
  database.exec('DROP TRIGGER full');
  expect(await workbench.do.createPlan('Ladder')).toBe(true);
  expect(news()).toBe('');
  expect(workbench.getState().snapshot.plans).toHaveLength(1);
});

test('whoever doesn’t see what is stored stays, and reads it again first', async () => {
  const { core, workbench, shown } = await openedTab();
  core.navigation.goTo({ tab: 'development' });
  vi.spyOn(workbench.repository(), 'loadSnapshot')
    .mockResolvedValueOnce(workbench.getState().snapshot)
    .mockRejectedValueOnce(new Error('It took too long.'));
  expect(await workbench.do.createPlan('Ladder')).toBe(true);
  core.navigation.navigateToTab('solution');
  expect(shown.at(-1)?.title).toBe('Keep your changes');
  expect(core.navigation.getState().tab).toBe('development');

  await workbench.reloadSavedRecords();
  expect(workbench.place().plan?.title).toBe('Ladder');
  core.navigation.navigateToTab('solution');
  expect(core.navigation.getState().tab).toBe('solution');
});

test('what isn’t saved asks whoever leaves, and waits for them as it was typed', async () => {
  const { core, development, workbench, shown } = await openedTab();
  const { navigation } = core;
  const { planEditors } = development.getState()!;
  await workbench.do.createPlan('Ladder');
  await vi.waitUntil(() => planEditors.getState().editor);
  planEditors.getState().editor!.edit(enterTitle('Summer ladder'));
  navigation.goTo({ tab: 'development' });
  navigation.setMenuOpen(true);
  navigation.navigateToTab('solution');
  expect(navigation.getState()).toMatchObject({ tab: 'development', menuOpen: true });
  const later = shown.at(-1)?.buttons?.find(({ label }) => label === 'SAVE LATER');
  later?.onPress?.();
  expect(navigation.getState()).toMatchObject({ tab: 'solution', menuOpen: false });
  navigation.goTo({ tab: 'development' });
  expect(planEditors.isPending()).toBe(true);
  expect(navigation.goTo({ tab: 'solution' })).toBe(false);
});

test('a plan’s draft keeps nobody elsewhere', async () => {
  const { development, workbench } = await openedTab();
  const { planEditors, isPending } = development.getState()!;
  await workbench.do.createPlan('Ladder');
  await vi.waitUntil(() => planEditors.getState().editor);
  planEditors.getState().editor!.edit(enterTitle('Summer ladder'));
  expect(isPending()).toBe(true);
  workbench.goTo({ ...workbench.getState().route, view: 'exports' });
  expect(isPending()).toBe(false);
});

test('what the server could not take goes once it can, also after the connection was lost', async () => {
  const { core, connection, workbench } = await openedTab();
  const state = core.subject(createDevelopmentSyncState);
  await vi.waitUntil(() => state.getState().detail.endsWith('Closed for repairs.'));
  core.session.happened({ type: 'serverLost' });
  await vi.waitUntil(() => state.getState().state === 'offline');

  connection.replies = {};
  core.session.happened({ type: 'serverHeard' });
  await vi.waitUntil(() => state.getState().state === 'synchronized');
  expect(workbench.getState().snapshot.profiles[0]?.canonicalScope).toBeTruthy();
});

test('a rifle whose chambering was added later reaches the server, too', async () => {
  const { core, connection, workbench, sync } = await openedTab(null);
  connection.replies = {};
  sync.retry();
  const { id } = workbench.getState().snapshot.profiles[0]!;
  const problem = () => sync.getState().workspaceProblems[id];
  await vi.waitUntil(() => problem()?.startsWith('Rifle chambering is required'));
  const completed = { id: rifle.id, name: rifle.name, caliber: '6.5 mm' } as RifleProfile;
  core.documents.update((document) => ({ ...document, rifles: [completed] }));
  sync.retry();
  await vi.waitUntil(() => workbench.getState().snapshot.profiles[0]?.canonicalScope);
  expect(workbench.getState().snapshot.profiles[0]?.rifle.calibre).toBe('6.5 mm');
  expect(problem()).toBeUndefined();
});

test('a phone that is merely left on says nothing of its looks at the server', async () => {
  const { core, connection, sync, time } = await openedTab();
  const state = core.subject(createDevelopmentSyncState);
  connection.replies = {};
  sync.retry();
  await vi.waitUntil(() => state.getState().detail.startsWith('0 uploaded'));
  const told = vi.fn();
  onTestFinished(state.subscribe(told));
  // Its own timer would be counted, too.
  core.subject(createAccount).lastHeard.forget();
  for (let look = 0; look < 3; look += 1) {
    const asked = connection.requests.length;
    const waiting = time.waiting();
    time.pass(LOOK_EVERY_MS);
    await vi.waitUntil(() => connection.requests.length > asked && time.waiting() === waiting);
  }
  expect(told).not.toHaveBeenCalled();
});

test('a template goes to the community as soon as it is made, and comes back as others get it', async () => {
  const { connection, development, workbench } = await openedTab();
  const { communityTemplates } = development.getState()!;
  connection.replies = {};
  await workbench.do.createPlan('Ladder');
  await workbench.do.saveAsTemplate('Mine', true, [ladder(['41'])]);
  const own = () => workbench.getState().snapshot.templates;
  await communityTemplates.publish(own()[0]!);
  expect(own()[0]).toMatchObject({
    publicationStatus: 'pending_moderation',
    publicationId: expect.any(String),
  });
  await communityTemplates.install(communityTemplates.getState().offered![0]!);
  expect(own()).toHaveLength(2);
  await communityTemplates.withdraw(own().find(({ publicationId }) => publicationId)!);
  expect(communityTemplates.getState().offered).toEqual([]);

  connection.isLost = true;
  await communityTemplates.browse();
  expect(communityTemplates.getState().problem).toBe(
    'The server could not be reached. Check your connection.',
  );
});

test('the next account sees nothing of it, and its server hears nothing of it', async () => {
  const { core, account, ask, connection, isConnected, opened } = await openedTab();
  const friend = { email: 'friend@example.com', password: 'a long enough phrase' };
  const owner = { Authorization: `Bearer ${core.session.token()}` };
  const { body } = await ask('POST /invites', { email: friend.email }, owner);
  await ask('POST /auth/register', { ...friend, inviteCode: body.code });
  await account.signOut();
  // A pass that is under way ends in the owner's name, however long that takes.
  const owners = new Set(connection.requests.map(({ token }) => token));
  account.signInForm.setState(friend);
  await account.signIn();
  await isConnected();
  const { workbench } = await opened();
  expect(workbench.getState().snapshot.profiles).toEqual([]);
  const heard = connection.requests.filter(({ token }) => !owners.has(token));
  expect(heard.length).toBeGreaterThan(0);
  expect(heard.filter(({ address }) => address.endsWith(CABINET))).toEqual([]);
});
