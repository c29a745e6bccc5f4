import type { Context, MiddlewareHandler } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { isRecord } from '../src/shared/stored-values';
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

const notJson = () => new Refusal(400, 'The request is not valid JSON.');
const notRecord = () => new Refusal(400, 'The request must be a JSON object.');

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
  let value: unknown;
  try {
    value = JSON.parse(new TextDecoder().decode(body));
  } catch {
    throw notJson();
  }
  if (!isRecord(value)) throw notRecord();
  return value;
}

/** Members of the JSON object in a body that may be long, each as it was written. */
export async function readMembers<Name extends string>(
  context: Context<ApiEnv>,
  names: Name[],
  limitBytes: number,
  tooLarge: string,
): Promise<Partial<Record<Name, Buffer>>> {
  const body = await readBody(context, limitBytes, tooLarge);
  const members = await findMembers(body, names).catch(() => {
    throw notJson();
  });
  if (!members) throw notRecord();
  return members;
}

const LONGEST_BODY_BYTES = 50 * MEGABYTE;
const MOST_BYTES_AT_ONCE = 6 * LONGEST_BODY_BYTES;

/**
 * A body lies in the memory until its request is answered, so those of one account have a limit together. Their
 * number has none: a phone without reception leaves many behind that never end.
 */
export function limitedBodies(): MiddlewareHandler<ApiEnv> {
  const underWay = new Map<string, number>();
  return async ({ get, req }, next) => {
    const isUntold = ['Transfer-Encoding', 'Content-Encoding'].some((name) => req.header(name) !== undefined);
    const told = isUntold ? LONGEST_BODY_BYTES : Number(req.header('Content-Length') ?? 0);
    const bytes = Math.min(told, LONGEST_BODY_BYTES);
    const { id } = get('account');
    const before = underWay.get(id) ?? 0;
    if (before + bytes > MOST_BYTES_AT_ONCE) {
      throw new Refusal(503, 'Too much is being sent from your account at once. Try again in a moment.');
    }
    underWay.set(id, before + bytes);
    try {
      await next();
    } finally {
      underWay.set(id, underWay.get(id)! - bytes);
    }
  };
}
