/** Nobody answered, or only something on the way to the server: what was asked waits, and another try may get through. */
export class ServerUnreachableError extends Error {}

export const isUnreachable = (error: unknown): error is ServerUnreachableError =>
  error instanceof ServerUnreachableError;

/** The JSON of a reply's text; an empty text is an empty record. Undefined: it isn't JSON. */
export function parseReply(text: string): unknown {
  if (!text.trim()) return {};
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** What a failing reply tells the user, whichever of the usual members carries it. */
export function serverSentence(body: unknown, members = ['detail', 'message', 'error']): string | undefined {
  if (typeof body !== 'object' || body === null) return undefined;
  const told = members.map((member) => (body as Record<string, unknown>)[member]).find(Boolean);
  return told === undefined ? undefined : String(told);
}

/** Whether the server itself, and no network on the way to it, asks for a new sign-in. */
export const asksForSignIn = (status: unknown, reply: unknown): boolean =>
  status === 401 && serverSentence(reply) !== undefined;

/** What a proxy says when the server behind it is off, or doesn't answer it. */
const GATEWAY_FAILURES = new Set([502, 503, 504]);

/** Proxies answer these with a page or with nothing; the server itself always gives its reason. */
export function requireServer({ status }: Response, text: string): void {
  if (!GATEWAY_FAILURES.has(status) || serverSentence(parseReply(text)) !== undefined) return;
  throw new ServerUnreachableError(
    `The server could not be reached: it may be off. Only its proxy answered (${status}).`,
  );
}
