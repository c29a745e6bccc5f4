import { setImmediate as othersAreServed } from 'node:timers/promises';
import type { Context } from 'hono';

/** JSON that is made while it is sent, so that it never lies in the memory whole. */
export interface LongText {
  bytes: number;
  pieces(): Iterable<string>;
}

/** Some milliseconds' work. */
const PIECE_CHARACTERS = 200_000;

function* inLargePieces(parts: readonly (string | LongText)[]): Generator<string> {
  let text = '';
  for (const part of parts) {
    for (const piece of typeof part === 'string' ? [part] : part.pieces()) {
      text += piece;
      if (text.length < PIECE_CHARACTERS) continue;
      yield text;
      text = '';
    }
  }
  yield text;
}

/** The phone is told the length first: it waits longer for a long reply. */
export function sendLongJson(context: Context, parts: readonly (string | LongText)[]): Response {
  const bytes = parts.reduce(
    (sum, part) => sum + (typeof part === 'string' ? Buffer.byteLength(part) : part.bytes),
    0,
  );
  const pieces = inLargePieces(parts);
  const encoder = new TextEncoder();
  const body = new ReadableStream<Uint8Array>({
    async pull(reply) {
      await othersAreServed();
      const { done, value } = pieces.next();
      if (done) reply.close();
      else reply.enqueue(encoder.encode(value));
    },
  });
  return context.body(body, 200, {
    'Content-Type': 'application/json',
    'Content-Length': String(bytes),
  });
}
