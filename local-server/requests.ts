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

/** The JSON object in a request's body; `tooLarge` is said when it takes more than the limit. */
export async function readRecord(
  request: Request,
  limitBytes = MEGABYTE,
  tooLarge = 'This request is too large for the server.',
): Promise<Record<string, unknown>> {
  const text = await readText(request, limitBytes);
  if (text === null) throw new Refusal(413, tooLarge);
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new Refusal(400, 'The request is not valid JSON.');
  }
  if (!isRecord(value)) throw new Refusal(400, 'The request must be a JSON object.');
  return value;
}

/** Who is cut off while still sending hears no reply, so a good deal more than the limit is taken and thrown away. */
const PATIENCE = 10;

/** Null when it is longer than the limit. */
async function readText({ body }: Request, limitBytes: number): Promise<string | null> {
  const decoder = new TextDecoder();
  let text = '';
  let sizeBytes = 0;
  for await (const chunk of body ?? []) {
    sizeBytes += chunk.length;
    if (sizeBytes <= limitBytes) text += decoder.decode(chunk, { stream: true });
    else text = '';
    if (sizeBytes > PATIENCE * limitBytes) break;
  }
  return sizeBytes <= limitBytes ? text + decoder.decode() : null;
}
