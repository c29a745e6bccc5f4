// `npm run kill-test [-- KILLS]`: kills the local server while it writes, starts it again and looks for everything
// that it had confirmed.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { buildServer, fail, installPackages } from './tools.mjs';

const SERVERS = 4;
const PHONES = 5;
const LONGEST_START_MS = 600;
const MOST_WRITES_IN_A_LIFE = 60;
const LONGEST_NOTE = 200_000;
const PASSWORD = 'a long enough phrase';

const kills = Number(process.argv[2] ?? 400);
// A word in place of the number becomes NaN, which isn't above zero either.
if (!(kills > 0)) fail('Say how many times the server is to be killed: npm run kill-test -- 400');

installPackages();
const program = await buildServer();
const upTo = (limit) => Math.floor(Math.random() * limit);
const count = { kills: 0, writes: 0 };

const running = new Set();
// The servers are processes of their own and could outlive this one. An exit handler can't wait
// for anything, but a signal is sent at once.
process.on('exit', () => {
  for (const server of running) server.kill('SIGKILL');
});

function launch(dataFolder) {
  // With port 0 the system picks a free one for each server, so that several run side by side;
  // addressOf reads it from what the server prints.
  const env = { ...process.env, PORT: '0', HOST: '127.0.0.1', TALLOWVANE_DATA: dataFolder };
  const server = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  running.add(server);
  return server.on('exit', () => running.delete(server));
}

async function addressOf(server) {
  let said = '';
  for await (const text of server.stdout) {
    said += text;
    const [address] = /http:\S+/.exec(said) ?? [];
    if (address) return `${address}/api/v1`;
  }
  throw new Error('The server did not start again.');
}

async function kill(server) {
  // The exit of a server that is already gone won't be announced again, so waiting for it would
  // never end. The second call, in the finally below, thus counts nothing.
  if (!running.has(server)) return;
  server.kill('SIGKILL');
  await once(server, 'exit');
  count.kills += 1;
}

async function ask(address, method, path, { body, headers } = {}) {
  const reply = await fetch(address + path, { method, headers, body: JSON.stringify(body) });
  const text = await reply.text();
  if (!reply.ok) throw new Error(`The server refused ${method} ${path}: ${text}`);
  return JSON.parse(text);
}

/** The owner's phone and those of invited friends, each with an account of its own. */
async function signUp(address) {
  const form = (i, inviteCode) => ({ body: { email: `${i}@example.com`, password: PASSWORD, inviteCode } });
  const phoneWith = ({ token }) => ({ headers: { Authorization: `Bearer ${token}` }, sent: 0, confirmed: 0 });
  const phones = [phoneWith(await ask(address, 'POST', '/auth/bootstrap', form(0)))];
  for (let i = 1; i < PHONES; i += 1) {
    const { code } = await ask(address, 'POST', '/invites', { ...form(i), headers: phones[0].headers });
    phones.push(phoneWith(await ask(address, 'POST', '/auth/register', form(i, code))));
  }
  return phones;
}

/**
 * noteOf(7, 3) is "7 7 7 ": number and length are enough to tell what the whole note must be, so
 * no copy of it is kept here.
 */
const noteOf = (number, length) => `${number} `.repeat(length);

/** What was confirmed must be there; what was on its way may be. */
async function check(address, phone) {
  const { revision, state } = await ask(address, 'GET', '/beta/state', phone);
  const { number = 0, length = 0, note = '' } = state;
  // With write 7 confirmed and 8 sent, the server may have 7 or 8, but not 6. Before the first
  // write both are 0, as is the default for a state without a number.
  if (![phone.confirmed, phone.sent].includes(number)) {
    throw new Error(`Write ${phone.confirmed} was confirmed, but the server has number ${number}.`);
  }
  if (note !== noteOf(number, length)) throw new Error(`Write ${number} is damaged.`);
  // The write that was cut off may have arrived. The phone goes on from what the server has, or
  // its next If-Match would name an old revision.
  Object.assign(phone, { revision, confirmed: number, sent: number });
}

/** Ends when the connection breaks. */
async function keepWriting(address, phone) {
  for (;;) {
    // Counted before the request, so that check knows of a write whose answer never came.
    phone.sent += 1;
    // A draw below a draw: short notes come up more often than long ones, with at most 19,998
    // repeats.
    const length = upTo(upTo(LONGEST_NOTE / 10));
    const state = { rifles: [], loads: [], number: phone.sent, length, note: noteOf(phone.sent, length) };
    const headers = { ...phone.headers, 'If-Match': `"${phone.revision}"` };
    try {
      phone.revision = (await ask(address, 'PUT', '/beta/state', { headers, body: { state } })).revision;
    } catch (error) {
      // A broken connection makes fetch throw a TypeError; a refusal from ask is a plain Error and
      // ends the test.
      if (error instanceof TypeError) return;
      throw error;
    }
    phone.confirmed = phone.sent;
    count.writes += 1;
  }
}

/** Ends at any moment after that many further writes. */
async function untilWritten(phones, writes) {
  const written = () => phones.reduce((sum, { confirmed }) => sum + confirmed, 0);
  const enough = written() + writes;
  do await wait(upTo(20));
  while (written() < enough);
}

async function killAgainAndAgain(dataFolder) {
  let phones;
  while (count.kills < kills) {
    const server = launch(dataFolder);
    try {
      // Now and then it dies while it starts, perhaps while it mends what the last kill has left.
      if (phones && upTo(5) === 0) {
        await wait(upTo(LONGEST_START_MS));
        // The finally below kills this server and counts it.
        continue;
      }
      const address = await addressOf(server);
      phones ??= await signUp(address);
      for (const phone of phones) await check(address, phone);
      const writing = Promise.all(phones.map((phone) => keepWriting(address, phone)));
      // The writers don't end by themselves while the server lives. If one is refused, its error
      // ends the race at once.
      await Promise.race([writing, untilWritten(phones, upTo(MOST_WRITES_IN_A_LIFE))]);
      await kill(server);
      // The kill breaks the connections, and so the writers return. They must be done before the
      // next check, since they change the same phones.
      await writing;
    } finally {
      await kill(server);
    }
  }
}

const folder = mkdtempSync(join(tmpdir(), 'tallowvane-kills-'));
const report = () => console.log(`${count.kills} kills, ${count.writes} confirmed writes`);
const reports = setInterval(report, 10_000);
try {
  // The loops share one count, and each finishes the life it is in: with 4 servers, 400 kills may
  // become 403.
  await Promise.all(Array.from({ length: SERVERS }, (_, i) => killAgainAndAgain(join(folder, `${i}`))));
} catch (error) {
  report();
  // The folder is removed only after a good end, so the damaged data can still be looked at.
  fail(`${error.message} The data is in ${folder}.`);
}
clearInterval(reports);
rmSync(folder, { recursive: true });
report();
console.log('Nothing that the server had confirmed was lost.');
