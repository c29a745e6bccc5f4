import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { ServerRequestError } from '../../shared/server-request';

const FIRST_WAIT_MS = 45_000;
const LONGEST_WAIT_MS = 3_600_000;

interface Refused {
  error: ServerRequestError;
  waitMs: number;
  until: number;
}

/** A photo costs as much each time that it is refused: what the server has just refused is asked again later and later. */
export function createPatience() {
  const refused = new Map<string, Refused>();
  return {
    end: () => refused.clear(),

    /** Fails with the server's last words until it is time to ask again. */
    with:
      (api: LoadDevelopmentRequest): LoadDevelopmentRequest =>
      async (path, options) => {
        const asked = `${options?.method ?? 'GET'} ${path}`;
        const last = refused.get(asked);
        if (last && Date.now() < last.until) throw last.error;
        try {
          const reply = await api(path, options);
          refused.delete(asked);
          return reply;
        } catch (error) {
          if (error instanceof ServerRequestError) {
            const waitMs = last ? Math.min(last.waitMs * 2, LONGEST_WAIT_MS) : FIRST_WAIT_MS;
            refused.set(asked, { error, waitMs, until: Date.now() + waitMs });
          }
          throw error;
        }
      },
  };
}
