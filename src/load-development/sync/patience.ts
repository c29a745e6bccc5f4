import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { ServerRequestError } from '../../shared/server-request';
import { nowMs } from '../../shared/times';

const FIRST_WAIT_MS = 45_000;
const LONGEST_WAIT_MS = 3_600_000;

interface Refused {
  error: ServerRequestError;
  waitMs: number;
  since: number;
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
        // To ask for a file costs little, and another phone may send it at any time.
        if (options?.method !== 'POST') return api(path, options);
        const last = refused.get(path);
        const waitedMs = last ? nowMs() - last.since : 0;
        // Below 0 the phone's clock was set back.
        if (last && waitedMs >= 0 && waitedMs < last.waitMs) throw last.error;
        try {
          const reply = await api(path, options);
          refused.delete(path);
          return reply;
        } catch (error) {
          if (error instanceof ServerRequestError) {
            const waitMs = last ? Math.min(last.waitMs * 2, LONGEST_WAIT_MS) : FIRST_WAIT_MS;
            refused.set(path, { error, waitMs, since: nowMs() });
          }
          throw error;
        }
      },
  };
}
