export const CONNECTED_REQUEST_TIMEOUT_MS = 15_000;

/** The weakest signal that a long text still gets through: 0.08 Mbit/s. */
const LEAST_BYTES_PER_MS = 10;

export type Fetcher = (url: string, init: RequestInit) => Promise<Response>;

export interface RequestLimit {
  /** Begins the sentence the user reads when the limit has passed. */
  operationName: string;
  /** For the way to the server, and again for the reply's way back. What is long gets more. */
  timeoutMs?: number;
  fetcher?: Fetcher;
}

/** The limit ends with the reply's head; for a reply whose body is read too, use `fetchTextWithTimeout`. */
export function fetchWithTimeout(
  url: string,
  init: RequestInit | undefined,
  limit: RequestLimit,
): Promise<Response> {
  return requestWithin(url, init, limit, (response) => response);
}

/** The reply and its whole body, all inside the limit. */
export function fetchTextWithTimeout(
  url: string,
  init: RequestInit | undefined,
  limit: RequestLimit,
): Promise<{ response: Response; text: string }> {
  return requestWithin(url, init, limit, async (response) => ({ response, text: await response.text() }));
}

async function requestWithin<Result>(
  url: string,
  init: RequestInit | undefined,
  { operationName, timeoutMs = CONNECTED_REQUEST_TIMEOUT_MS, fetcher = fetch }: RequestLimit,
  read: (response: Response) => Result | Promise<Result>,
): Promise<Result> {
  if (!Number.isFinite(timeoutMs) || timeoutMs <= 0) {
    throw new Error('Connected request timeout must be a positive finite number.');
  }
  const request = new AbortController();
  const callerSignal = init?.signal;
  const abort = () => request.abort(callerSignal?.reason);
  if (callerSignal?.aborted) abort();
  callerSignal?.addEventListener('abort', abort);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let endNow = () => {};
  const allow = (bytes: number) => {
    clearTimeout(timer);
    timer = setTimeout(() => endNow(), timeoutMs + bytes / LEAST_BYTES_PER_MS);
  };
  // Not every platform ends the reading of a body when its request is aborted, so the limit doesn't wait for that.
  const overdue = new Promise<never>((_, reject) => {
    endNow = () => {
      reject(new Error(`${operationName} took too long. Local data remains safe; reconnect and retry.`));
      request.abort();
    };
  });
  try {
    allow(typeof init?.body === 'string' ? init.body.length : 0);
    const reply = fetcher(url, { ...init, signal: request.signal }).then((response) => {
      allow(Number(response.headers?.get('Content-Length')) || 0);
      return read(response);
    });
    return await Promise.race([reply, overdue]);
  } finally {
    clearTimeout(timer);
    callerSignal?.removeEventListener('abort', abort);
  }
}
