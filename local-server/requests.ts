import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { isRecord } from '../src/shared/stored-values';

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

/** The JSON object in a request's body. */
export async function readRecord(request: Request, limitBytes = MEGABYTE): Promise<Record<string, unknown>> {
  const text = await readText(request, limitBytes);
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new Refusal(400, 'The request is not valid JSON.');
  }
  if (!isRecord(value)) throw new Refusal(400, 'The request must be a JSON object.');
  return value;
}

async function readText({ headers, body }: Request, limitBytes: number): Promise<string> {
  const requireRoom = (sizeBytes: number) => {
    if (sizeBytes <= limitBytes) return;
    throw new Refusal(413, `The request is larger than ${limitBytes / MEGABYTE} MB.`);
  };
  requireRoom(Number(headers.get('Content-Length')));
  const decoder = new TextDecoder();
  let text = '';
  let sizeBytes = 0;
  for await (const chunk of body ?? []) {
    sizeBytes += chunk.length;
    requireRoom(sizeBytes); // a length need not be announced, nor be true
    text += decoder.decode(chunk, { stream: true });
  }
  return text + decoder.decode();
}
