import { latestRun } from '../shared/latest-run';
import type { Session } from './session';
import { recordOf } from './sign-in';
import type { ServerRequest } from './transport';

/**
 * Learns whether the account is the server's owner: after signing in, or once the server can be reached. Gives the
 * function that stops it.
 */
export function followAccountRole(session: Session, request: ServerRequest): () => void {
  const runs = latestRun();
  async function ask() {
    const run = runs.begin();
    const reply = await request('/me').catch(() => null);
    if (!run.isLatest()) return;
    const isOwner = recordOf(recordOf(reply).user).role === 'owner';
    session.setState({ accountRole: reply === null ? null : isOwner ? 'owner' : 'member' });
  }
  const stop = session.subscribe(({ authPhase, accountRole, transportOnline }, before) => {
    const hasSignedIn = authPhase !== before.authPhase;
    const isBack = accountRole === null && transportOnline && !before.transportOnline;
    if (authPhase !== 'signedIn') runs.cancel();
    else if ((hasSignedIn || isBack) && session.token()) ask();
  });
  return () => {
    stop();
    runs.cancel();
  };
}
