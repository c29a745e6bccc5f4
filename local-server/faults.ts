import { setTimeout as wait } from 'node:timers/promises';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context, HonoRequest, MiddlewareHandler } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { ApiEnv } from './api';

export type Fault =
  | { kind: 'delay'; ms: number }
  /** The connection breaks before the server has done anything. */
  | { kind: 'drop' }
  /** The server has done and stored everything, then the connection breaks. */
  | { kind: 'lose-reply' }
  /** The reply begins and never ends. */
  | { kind: 'endless-reply' }
  | { kind: 'status'; status: ContentfulStatusCode; body?: object | ((request: HonoRequest) => object) }
  /** Something between the phone and the server answers with a page of its own. */
  | { kind: 'page'; status: ContentfulStatusCode };

export interface Faults {
  /**
   * What happens to the next requests, once or as often as given, in the order of the calls. A target is the
   * beginning of a path below the API's address, with or without the method: "/beta/state", "PUT /beta/state".
   */
  next(target: string, fault: Fault, times?: number): void;
  clear(): void;
}

/** What a caller without a port sees of a broken connection; `fetch` fails in the same way. */
export class ConnectionLost extends TypeError {
  override message = 'fetch failed';
}

function breakConnection(context: Context<ApiEnv>): Response {
  const socket = context.env?.incoming?.socket;
  if (!socket) throw new ConnectionLost();
  socket.destroy();
  return RESPONSE_ALREADY_SENT;
}

function endlessReply({ env, req }: Context<ApiEnv>): Response {
  const { signal } = req.raw;
  const body = new ReadableStream<Uint8Array>({
    start(reply) {
      reply.enqueue(new TextEncoder().encode('{'));
      // Behind a port the broken connection ends the stream.
      if (!env?.incoming) signal.addEventListener('abort', () => reply.error(signal.reason));
    },
  });
  return new Response(body, { headers: { 'Content-Type': 'application/json' } });
}

/** Makes the server misbehave on purpose, so that tests see what the app does then. */
export function createFaults(apiPath: string): Faults & { middleware: MiddlewareHandler<ApiEnv> } {
  let waiting: { target: string; fault: Fault }[] = [];

  function take({ method, path }: { method: string; path: string }): Fault | undefined {
    const below = path.slice(apiPath.length);
    const index = waiting.findIndex(
      ({ target }) => below.startsWith(target) || `${method} ${below}`.startsWith(target),
    );
    return index < 0 ? undefined : waiting.splice(index, 1)[0]?.fault;
  }

  return {
    next(target, fault, times = 1) {
      for (let i = 0; i < times; i += 1) waiting.push({ target, fault });
    },
    clear() {
      waiting = [];
    },
    async middleware(context, next) {
      const fault = take(context.req);
      switch (fault?.kind) {
        case 'drop':
          return breakConnection(context);
        case 'endless-reply':
          return endlessReply(context);
        case 'status':
          return context.json(
            typeof fault.body === 'function' ? fault.body(context.req) : (fault.body ?? {}),
            fault.status,
          );
        case 'page':
          return context.html('<h1>Welcome to our hotel</h1>', fault.status);
        case 'delay':
          await wait(fault.ms);
      }
      await next();
      if (fault?.kind === 'lose-reply') return breakConnection(context);
    },
  };
}
