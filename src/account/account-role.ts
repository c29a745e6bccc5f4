import { latestRun } from '../shared/latest-run';
import type { Session } from './session';
import { recordOf } from './sign-in';
import type { ServerRequest } from './transport';

/** Learns after each sign-in whether the account is the server's owner. Gives the function that stops it. */
export function followAccountRole(session: Session, request: ServerRequest): () => void {
  const runs = latestRun();
  async function ask() {
    const run = runs.begin();
    const reply = await request('/me').catch(() => null);
    if (!run.isLatest()) return;
    const isOwner = recordOf(recordOf(reply).user).role === 'owner';
    session.setState({ accountRole: reply === null ? null : isOwner ? 'owner' : 'member' });
  }
  const stop = session.subscribe(({ authPhase }, before) => {
    if (authPhase === before.authPhase) return;
    if (authPhase === 'signedIn' && session.token()) ask();
    else runs.cancel();
  });
  return () => {
    stop();
    runs.cancel();
  };
}
