import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { createTurns } from '../../src/platform/turns';
import { Refusal } from '../requests';

const BLOCK_SIZE = 8;
const PASSES = 3;
const HASH_BYTES = 32;

/** How much work one guess takes: the power of two scrypt is run with. */
export const PASSWORD_COST = 15;

/** The machine's other work goes on beside these. */
const MOST_AT_ONCE = 2;
const LONGEST_WAIT_MS = 10_000;

const takeTurn = createTurns(
  LONGEST_WAIT_MS,
  () => new Refusal(503, 'Too many people are signing in. Try again in a moment.'),
);
let turns = 0;

function derive(password: string, salt: Uint8Array, cost: number): Promise<Buffer> {
  const N = 2 ** cost;
  const options = { N, r: BLOCK_SIZE, p: PASSES, maxmem: 256 * BLOCK_SIZE * (N + PASSES) };
  turns += 1;
  return takeTurn(
    String(turns % MOST_AT_ONCE),
    () =>
      new Promise((resolve, reject) => {
        scrypt(password, salt, HASH_BYTES, options, (error, hash) => (error ? reject(error) : resolve(hash)));
      }),
  );
}

/** The cost is kept with the hash, so that it can be raised without locking anybody out. */
export async function hashPassword(password: string, cost: number): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, cost);
  return [cost, salt.toString('base64'), hash.toString('base64')].join('$');
}

/** Matches nothing, yet takes as long: the time doesn't tell which accounts exist. */
export function nobodysPassword(cost: number): string {
  return `${cost}$$`;
}

export async function passwordMatches(password: string, stored: string): Promise<boolean> {
  const [cost, salt = '', hash = ''] = stored.split('$');
  const expected = Buffer.from(hash, 'base64');
  const given = await derive(password, Buffer.from(salt, 'base64'), Number(cost));
  return given.length === expected.length && timingSafeEqual(given, expected);
}
