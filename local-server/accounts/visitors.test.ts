/*
 * Checks how the server tells its visitors apart, and what hangs on that: who may take an
 * ownerless server, whose guesses slow down whom, and which address the app is told to use.
 * Requests go straight to the app with made-up socket addresses, so that one machine can play
 * strangers, proxies and the owner. The remaining tests check that settings which could match
 * nothing stop the server from starting.
 */
import { expect, test } from 'vitest';
import { OWNER, startServer, startServerWithOwner } from '../testing';

const SERVER = '192.168.1.5';
const STRANGER = '192.168.1.66';

/** Asks as a request that came over the network. */
function comingFrom(
  { server }: ReturnType<typeof startServer>,
  remoteAddress: string,
  localAddress = SERVER,
) {
  // Stands in for what the Node adapter passes along with a request. Without it isAtThisMachine
  // would say yes to everybody, as for a call from the same process.
  const env = { incoming: { socket: { remoteAddress, localAddress } } };
  return async (request: string, body?: unknown, headers: Record<string, string> = {}) => {
    const [method, path] = request.split(' ');
    // The host goes into the URL because the server reads the name it was called by from there.
    // The default is a local name, so a row that gives no Host is decided by something else.
    const address = `http://${headers.Host ?? 'localhost:8080'}/api/v1${path}`;
    const reply = await server.app.request(address, { method, headers, body: JSON.stringify(body) }, env);
    return { status: reply.status, body: await reply.json() };
  };
}

const PAGE = 'https://range.example.com';
const PUBLIC = { allowedOrigins: [PAGE] };

// The first two rows meet all conditions of isAtThisMachine, and each of the others breaks just
// one: equal socket addresses, no proxy header, a local host name, or no public page or proxy in
// the settings.
test.each([
  ['a browser on the same machine', '127.0.0.1', '127.0.0.1', {}, {}, true],
  ['the same, by the network address', SERVER, SERVER, { Host: `${SERVER}:8080` }, {}, true],
  ['another device', STRANGER, SERVER, {}, {}, false],
  ['a visitor behind a proxy', '127.0.0.1', '127.0.0.1', { 'X-Forwarded-For': '203.0.113.7' }, {}, false],
  [
    'a visitor whose proxy names the scheme alone',
    '127.0.0.1',
    '127.0.0.1',
    { 'X-Forwarded-Proto': 'https' },
    {},
    false,
  ],
  ['a visitor behind a silent proxy', '127.0.0.1', '127.0.0.1', { Host: 'range.example.com' }, {}, false],
  ['whoever comes to a page with a public address', '127.0.0.1', '127.0.0.1', {}, PUBLIC, false],
  ['whoever comes where a proxy is expected', '::1', '::1', {}, { proxies: ['127.0.0.1'] }, false],
])('whether an ownerless server is free to take: %s', async (_, remote, local, headers, options, isFree) => {
  const started = startServer(options);
  const ask = comingFrom(started, remote, local);
  // The status must be asked first: where the server is free, the next request gives it an owner.
  expect((await ask('GET /auth/status', undefined, headers)).body.bootstrapRequired).toBe(isFree);
  expect((await ask('POST /auth/bootstrap', OWNER, headers)).status).toBe(isFree ? 201 : 403);
});

test("from elsewhere the first owner registers with the code in the server's window, once", async () => {
  const started = startServer();
  const ask = comingFrom(started, STRANGER);
  const register = (inviteCode: string, email = OWNER.email) =>
    ask('POST /auth/register', { ...OWNER, email, inviteCode });

  expect((await ask('POST /auth/login', OWNER)).body.message).toContain('window shows');
  expect((await register('0123456789')).body.message).toContain('window shows');
  const code = started.server.ownerCode()!;
  // The code is sent with blanks, a hyphen and capitals, which codeIn has to take away again.
  expect(await register(` ${code.slice(0, 5)}-${code.slice(5).toUpperCase()} `)).toMatchObject({
    status: 201,
    body: { user: { role: 'owner' } },
  });
  expect(started.server.ownerCode()).toBeNull();
  // With an owner in place the same code is looked up as an invitation like any other, and there
  // is none.
  expect((await register(code, 'second@example.com')).status).toBe(403);
});

test.each([
  ["a stranger's guesses don't hold up the owner behind the same named proxy", ['127.0.0.1'], 200],
  ['nobody escapes the delay by naming another address', [], 429],
])('%s', async (_, proxies, status) => {
  const ask = comingFrom(await startServerWithOwner({ proxies }), '127.0.0.1');
  const signIn = (password: string, address: string) =>
    ask('POST /auth/login', { ...OWNER, password }, { 'X-Forwarded-For': `10.0.0.1, ${address}` });
  for (let guess = 0; guess < 5; guess += 1) await signIn('wrong password', STRANGER);
  expect((await signIn(OWNER.password, STRANGER)).status).toBe(429);
  expect((await signIn(OWNER.password, '203.0.113.7')).status).toBe(status);
});

test('all addresses of one IPv6 line are one visitor', async () => {
  const started = await startServerWithOwner();
  const signIn = async (password: string, address: string) =>
    (await comingFrom(started, address)('POST /auth/login', { ...OWNER, password })).status;
  for (let guess = 1; guess <= 5; guess += 1) {
    expect(await signIn('wrong password', `2001:db8:0:70${guess}::1`)).toBe(401);
  }
  expect(await signIn(OWNER.password, '2001:db8::7ff:8:0:0:1')).toBe(429);
  expect(await signIn(OWNER.password, '2001:db8:0:8ff::1')).toBe(200);
});

test.each(['proxy', '172.18.0.0/16'])(
  'does not start with the proxy %j, which would match nothing',
  (proxy) => {
    expect(() => startServer({ proxies: [proxy] })).toThrow(`"${proxy}" is none`);
  },
);

// The setting has capitals, the default port and a slash at its end. A browser's Origin header has
// none of these, so the texts would never be equal as they stand.
test('takes a page by the name that browsers give it', async () => {
  const { ask } = startServer({ allowedOrigins: ['https://Range.example.com:443/'] });
  const reply = await ask('GET /auth/status', undefined, { Origin: PAGE });
  expect(reply.status).toBe(200);
});

test.each(['range.example.com', 'https://range.example.com/app', '*'])(
  'does not start with the page %j, which no browser would name',
  (page) => {
    expect(() => startServer({ allowedOrigins: [page] })).toThrow(`"${page}" is none`);
  },
);

// The first three calls have a local host name and no local page to show for it, so wayHere takes
// them for a proxy's and gives the public page. The Referer of the last one is local, so it keeps
// the host it called. The allowed localhost:8081 is passed over as a public page, though it comes
// first.
test.each([
  ['a phone behind a proxy that tells nothing', '127.0.0.1:8080', {}, `${PAGE}/api`],
  ['a browser behind it', '127.0.0.1:8080', { Referer: `${PAGE}/` }, `${PAGE}/api`],
  ['a phone behind a proxy in a container', 'tallowvane:8080', {}, `${PAGE}/api`],
  ["the owner's own browser beside it", 'localhost:8080', { Referer: 'http://localhost:8080/' }, null],
])('%s is told where load development is', async (_, host, headers, address) => {
  const started = startServer({ allowedOrigins: ['http://localhost:8081', PAGE], proxies: ['127.0.0.1'] });
  const { ownerCode } = started.server;
  const owner = await started.signIn('POST /auth/register', { ...OWNER, inviteCode: ownerCode() });
  const ask = comingFrom(started, '127.0.0.1');
  const asked = { ...owner, ...headers, Host: host };
  const { body } = await ask('GET /auth/load-development-session', undefined, asked);
  expect(body.apiBaseUrl).toBe(address ?? `http://${host}/api`);
  // A friend is on another machine, wherever the owner sits.
  const invited = await ask('POST /invites', { email: 'friend@example.com' }, asked);
  expect(invited.body.registrationUrl).toBe(PAGE);
});

// Each request names another account, so the delay on guessing stops none of them and they all
// queue up under one visitor.
test('a flood of sign-ins keeps only its sender waiting', async () => {
  const started = await startServerWithOwner();
  const flooding = comingFrom(started, STRANGER);
  let left = 400;
  const flood = Array.from({ length: left }, async (_, i) => {
    await flooding('POST /auth/login', { ...OWNER, email: `${i}@example.com` });
    left -= 1;
  });
  expect((await comingFrom(started, '192.168.1.7')('POST /auth/login', OWNER)).status).toBe(200);
  // Had the owner stood in the same queue, few would be left by now. Requests that wait too long
  // are refused and still count down, so the flood comes to an end.
  expect(left).toBeGreaterThan(300);
  await Promise.all(flood);
});
