import { onTestFinished } from 'vitest';
import { createLocalServer, type LocalServerOptions } from './server';

export const OWNER = { email: 'owner@example.com', password: 'a long enough phrase' };

/** A server in memory, and a short way to ask it. */
export function startServer(options: Partial<LocalServerOptions> = {}) {
  const server = createLocalServer({ dataFolder: ':memory:', passwordCost: 1, ...options });
  let stopped: Promise<void> | null = null;
  /** Ends the server before the test does, to start another one with its data. */
  const stop = () => {
    stopped ??= server.close();
    return stopped;
  };
  onTestFinished(stop);

  async function ask(request: string, body?: unknown, headers: Record<string, string> = {}) {
    const [method, path] = request.split(' ');
    const reply = await server.request(`/api/v1${path}`, { method, headers, body: JSON.stringify(body) });
    const text = await reply.text();
    return { status: reply.status, headers: reply.headers, body: text ? JSON.parse(text) : null };
  }

  async function signIn(request: string, body: unknown) {
    const reply = await ask(request, body);
    return { Authorization: `Bearer ${reply.body.token}` };
  }

  return { server, ask, signIn, stop };
}

export async function startServerWithOwner(options?: Partial<LocalServerOptions>) {
  const started = startServer(options);
  const owner = await started.signIn('POST /auth/bootstrap', OWNER);

  /** Signs in a further account, invited by the owner. */
  async function addMember(email: string) {
    const { body } = await started.ask('POST /invites', { email }, owner);
    return started.signIn('POST /auth/register', { ...OWNER, email, inviteCode: body.code });
  }

  return { ...started, owner, addMember };
}
