/*
 * Runs the development session inside a connected app whose server replies can be replaced and
 * whose time is moved by hand. The tests follow one connection through its life: exchange,
 * renewal, failure, loss of the server, refusal of a session and the end of the sign-in. Much of
 * this happens in promises after a timer or an event, so they wait for the state to change before
 * they check it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { connectedApp } from '../testing/connected-app';
import { createDevelopmentSession } from './development-session';

const EXCHANGE = '/auth/load-development-session';

/** A signed-in app whose connection to the load-development service stands. */
async function connected() {
  const app = await connectedApp();
  const development = app.core.subject(createDevelopmentSession);
  // Nothing connects until the session is watched; the function that watch gives back stops it
  // when the test ends.
  onTestFinished(development.watch());
  const isConnected = () => development.getState().loadDevelopmentRequest !== null;
  await vi.waitUntil(isConnected);
  // Counts the exchanges since the app began, so the first connection is already 1.
  const exchanges = () => app.connection.requests.filter(({ address }) => address.endsWith(EXCHANGE)).length;
  return { ...app, development, exchanges, isConnected };
}

test('asks the service with a token of its own, for as long as the account stays', async () => {
  const { development, core, account, connection } = await connected();
  // The status is fetched only once the connection stands, so it needs a wait of its own.
  await vi.waitUntil(() => development.getState().developmentServiceStatus.api !== 'not checked');
  expect(development.getState()).toMatchObject({
    connectedDevelopmentReason: '',
    developmentServiceStatus: { api: 'API 1.0.0 / 1 · compatible' },
  });
  const [exchange, diagnostics] = ['session', 'diagnostics'].map((end) =>
    connection.requests.find(({ address }) => address.endsWith(end)),
  );
  // The exchange shows the account's token; the service gets the one that came out of the
  // exchange.
  expect(exchange?.token).toBe(`Bearer ${core.session.token()}`);
  expect(diagnostics?.token).toMatch(/^Bearer ./);
  expect(diagnostics?.token).not.toBe(exchange?.token);

  await account.signOut();
  expect(development.getState()).toMatchObject({ ownerUserId: null, loadDevelopmentRequest: null });
});

test('renews the session in time, and explains why there is none', async () => {
  const { development, connection, exchanges, isConnected, time, setAppState } = await connected();
  // A renewal comes after 15 minutes at the latest. One millisecond before, there is still only
  // the first exchange.
  time.pass(15 * 60_000 - 1);
  expect(exchanges()).toBe(1);
  connection.replies[EXCHANGE] = () => Response.json({ detail: 'Closed for repairs.' }, { status: 503 });
  // The renewal is due now, and its failure drops the connection although the old session had time
  // left.
  time.pass(1);
  await vi.waitUntil(() => !isConnected());
  expect(development.getState().connectedDevelopmentReason).toBe(
    'Connected Load Development unavailable: Closed for repairs. Retrying shortly.',
  );
  // The phone's clock is ahead.
  const { ownerUserId } = development.getState();
  const session = { accessToken: 'token', apiBaseUrl: 'https://range.example.com', ownerUserId };
  // To a phone whose clock is ahead, a session that was just issued looks like this one: already
  // over.
  const over = { ...session, expiresAt: '2020-01-01T00:00:00.000Z', displayName: '', locale: '' };
  connection.replies[EXCHANGE] = () => Response.json(over);
  // Dropping the connection set the remaining time to 0, so coming to the foreground tries again
  // at once, without waiting for a timer.
  setAppState('active');
  await vi.waitUntil(() =>
    /expired or too close to expiry\. Set this phone’s date/.test(
      development.getState().connectedDevelopmentReason,
    ),
  );
  connection.replies = {};
  setAppState('active');
  await vi.waitUntil(isConnected);
  expect(development.getState().connectedDevelopmentReason).toBe('');
});

test('without a connection the owner stays, and the service waits for the server to be heard', async () => {
  const { development, core, isConnected } = await connected();
  const { ownerUserId } = development.getState();
  // Collects the owner of each state on the way. A null in between, however short, would show up
  // at the end and would have closed the owner's screens.
  const owners = new Set<string | null>();
  onTestFinished(development.subscribe((state) => owners.add(state.ownerUserId)));
  core.session.happened({ type: 'serverLost' });
  // This reason appears only for an account that has connected before, which is read from secure
  // storage first; hence the wait.
  await vi.waitUntil(() => development.getState().connectedDevelopmentReason.startsWith('Offline: '));
  expect(isConnected()).toBe(false);
  // While the server is lost, this asks the account's server instead of the service; the
  // connection follows once that has answered.
  development.reconnect();
  await vi.waitUntil(isConnected);
  expect([...owners]).toEqual([ownerUserId]);
});

test('goes on by itself once the way to the service is mended', async () => {
  const { development, connection, isConnected, time } = await connected();
  const { ownerUserId } = development.getState();
  const inAnHour = new Date(Date.now() + 3_600_000).toISOString();
  const session = { accessToken: 'token', expiresAt: inAnHour, ownerUserId, displayName: '', locale: '' };
  const namedAt = (apiBaseUrl: string) => () => Response.json({ ...session, apiBaseUrl });
  const BROKEN = 'https://broken.example.com';
  // The exchange succeeds but names an address that can't be reached, so the failure shows only
  // when the service is first asked.
  connection.replies = {
    [EXCHANGE]: namedAt(BROKEN),
    '/diagnostics': () => Promise.reject(new TypeError('Network request failed')),
  };
  const before = development.getState().loadDevelopmentRequest;
  time.pass(15 * 60_000);
  // Each session has a request function of its own. Neither the old one nor null will do: the
  // renewed session must stand.
  await vi.waitUntil(() => ![before, null].includes(development.getState().loadDevelopmentRequest));

  // The proxy is being worked on, and says now this, now that.
  connection.replies[EXCHANGE] = namedAt('http://127.0.0.1:8080');
  // The timer for asking anew is set only after the account's server has answered. Time therefore
  // moves in steps of 10 seconds, or one leap might pass before the timer exists.
  await vi.waitUntil(() => {
    time.pass(10_000);
    return !isConnected();
  });
  expect(development.getState().connectedDevelopmentReason).toContain('without https');

  connection.replies = {};
  await vi.waitUntil(() => {
    time.pass(10_000);
    return isConnected();
  });
});

test('begins a new session where the server has forgotten it, but not without end', async () => {
  const { development, connection, exchanges, isConnected, time } = await connected();
  const PLANS = '/v1/load-development/sync/pull?cursor=0&limit=1';
  const refusal = () => Response.json({ detail: 'This session has ended.' }, { status: 401 });
  // Takes the request of the moment, while `first` below stays bound to the first session.
  const ask = () => development.getState().loadDevelopmentRequest!(PLANS);
  connection.replies = { [PLANS]: refusal };
  const first = development.getState().loadDevelopmentRequest!;
  // Both are refused, but only the first refusal replaces the session. The second finds that its
  // request is no longer the current one, so there are two exchanges and not three.
  await expect(Promise.all([first(PLANS), first(PLANS)])).rejects.toThrow('This session has ended.');
  await vi.waitUntil(isConnected);
  expect(exchanges()).toBe(2);

  // The new session is refused within five minutes of the replacement, so the connection is
  // dropped without another exchange.
  await expect(ask()).rejects.toThrow('This session has ended.');
  // A late refusal of the first session changes nothing any more.
  await expect(first(PLANS)).rejects.toThrow('This session has ended.');
  expect(isConnected()).toBe(false);
  expect(development.getState().connectedDevelopmentReason).toBe(
    'Connected Load Development unavailable: This session has ended.',
  );
  time.pass(60_000);
  expect(exchanges()).toBe(2);

  connection.replies = {};
  // Reconnecting by hand isn't held back by the five minutes.
  development.reconnect();
  await vi.waitUntil(isConnected);
  expect(await ask()).toMatchObject({ changes: [] });
});

test('tells the whole app that the server has ended the sign-in', async () => {
  const { development, core, ask, time } = await connected();
  const owner = { Authorization: `Bearer ${core.session.token()}` };
  // Ends the sign-in at the server without the app's sign-out, so the phone learns of it only at
  // the next renewal.
  await ask('POST /auth/logout', undefined, owner);
  time.pass(15 * 60_000);
  const { session } = core;
  const sentence = expect.stringMatching(
    /^The server has ended this phone’s sign-in\. Sign in again in SETTINGS:/,
  );
  await vi.waitFor(() => expect(development.getState().connectedDevelopmentReason).toEqual(sentence));
  // The account's own state knows it too, not just this connection.
  expect(session.getState().signInEnded).toBe(true);
});
