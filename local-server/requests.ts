import { setImmediate as othersAreServed } from 'node:timers/promises';
import type { Context, MiddlewareHandler } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { ApiEnv } from './api';
import { findMembers } from './json-members';

/** A request the server turns down, with a sentence for the person in front of the app. */
export class Refusal extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    sentence: string,
    readonly members: Record<string, unknown> = {},
  ) {
    super(sentence);
  }
}

/** Sign-in shows the `message` of a failed reply, every other request its `detail`. */
export function failureBody(sentence: string, members: Record<string, unknown> = {}) {
  return { detail: sentence, message: sentence, ...members };
}

export const MEGABYTE = 1_000_000;
/** Read at once, whatever it holds: that takes a few milliseconds at most. */
const SHORT_BODY_BYTES = 100_000;

/** A list or a number that reads like a text is none. */
export const givenText = (value: unknown): string => (typeof value === 'string' ? value : '');

/** Long texts may come packed. */
function unpackedBody({ req }: Context<ApiEnv>): ReadableStream<Uint8Array> | null {
  const { body } = req.raw;
  const packing = req.header('Content-Encoding');
  if (!body || !packing) return body;
  if (packing !== 'gzip') throw new Refusal(415, 'This server unpacks requests that are packed with gzip.');
  return body.pipeThrough(new DecompressionStream('gzip'));
}

/** Says so to the phone, which sends its long texts packed then. */
export const takesPacked: MiddlewareHandler<ApiEnv> = async (context, next) => {
  await next();
  context.header('Accept-Encoding', 'gzip');
};

/** The end of each account's row of requests. */
const rows = new Map<string, Promise<void>>();

/** An account's requests are worked on one after the other, and everybody else's in between, however many it sends. */
async function takeTurn(context: Context<ApiEnv>): Promise<void> {
  const id = context.get('account')?.id;
  if (!id) return;
  const turn = (rows.get(id) ?? Promise.resolve()).then(() => othersAreServed());
  rows.set(id, turn);
  await turn;
  if (rows.get(id) === turn) rows.delete(id);
}

/** Who is cut off while still sending hears no reply, so a good deal more than the limit is taken and thrown away. */
const PATIENCE = 10;

/** `tooLarge` is said when it takes more than the limit. */
async function readBody(context: Context<ApiEnv>, limitBytes: number, tooLarge: string): Promise<Buffer> {
  // Kept in one piece: a body may come byte by byte, and a list of those would take a hundred times the room.
  let body = Buffer.alloc(0);
  let sizeBytes = 0;
  const chunks = unpackedBody(context) ?? [];
  try {
    for await (const chunk of chunks) {
      const start = sizeBytes;
      sizeBytes += chunk.length;
      if (sizeBytes > PATIENCE * limitBytes) break;
      if (sizeBytes > limitBytes) {
        body = Buffer.alloc(0);
        continue;
      }
      if (sizeBytes > body.length) body = Buffer.concat([body], Math.min(2 * sizeBytes, limitBytes));
      body.set(chunk, start);
    }
  } catch {
    throw new Refusal(400, 'The connection broke before the whole request had arrived.');
  }
  await takeTurn(context);
  // A body may take its time, and the sign-in may have ended meanwhile.
  context.get('admit')?.();
  if (sizeBytes > limitBytes) throw new Refusal(413, tooLarge);
  return body.subarray(0, sizeBytes);
}

/** The JSON object in a request's short body. */
export async function readRecord(
  context: Context<ApiEnv>,
  limitBytes = SHORT_BODY_BYTES,
): Promise<Record<string, unknown>> {
  const body = await readBody(context, limitBytes, 'This request is too large for the server.');
  await membersIn(body, []);
  return JSON.parse(new TextDecoder().decode(body));
}

/** Members of the JSON object in a body that may be long, each as it was written. */
export async function readMembers<Name extends string>(
  context: Context<ApiEnv>,
  names: Name[],
  limitBytes: number,
  tooLarge: string,
): Promise<Partial<Record<Name, Buffer>>> {
  const body = await readBody(context, limitBytes, tooLarge);
  return membersIn(body, names);
}

async function membersIn<Name extends string>(body: Buffer, names: readonly Name[]) {
  const members = await findMembers(body, names).catch(() => {
    throw new Refusal(400, 'The request is not valid JSON, or its values lie too deep in one another.');
  });
  if (!members) throw new Refusal(400, 'The request must be a JSON object.');
  return members;
}

const LONGEST_BODY_BYTES = 50 * MEGABYTE;
const MOST_BYTES_AT_ONCE = 6 * LONGEST_BODY_BYTES;

/**
 * A body lies in the memory until its request is answered, and a reply until it has arrived, so those of one account have
 * a limit together. Their number has none: a phone without reception leaves many behind that never end.
 */
export function limitedMemory(): MiddlewareHandler<ApiEnv> {
  const taken = new Map<string, number>();

  /** Gives the function that makes room again. */
  function take(account: string, bytes: number): () => void {
    const before = taken.get(account) ?? 0;
    if (before + bytes > MOST_BYTES_AT_ONCE) {
      throw new Refusal(
        503,
        'Too much is on its way to your account or from it at once. Try again in a moment.',
      );
    }
    taken.set(account, before + bytes);
    return () => void taken.set(account, taken.get(account)! - bytes);
  }

  return async (context, next) => {
    const { req, env } = context;
    const { id } = context.get('account');
    const isUntold = ['Transfer-Encoding', 'Content-Encoding'].some((name) => req.header(name) !== undefined);
    const told = isUntold ? LONGEST_BODY_BYTES : Number(req.header('Content-Length') ?? 0);
    const ends = [take(id, Math.min(told, LONGEST_BODY_BYTES))];
    context.set('makeRoom', (bytes) => {
      const end = take(id, bytes);
      // Without a port, whoever asked has the reply at once.
      if (env?.outgoing && !env.outgoing.destroyed) env.outgoing.once('close', end);
      else ends.push(end);
    });
    try {
      await takeTurn(context);
      context.get('admit')?.();
      await next();
    } finally {
      for (const end of ends) end();
    }
  };
}
