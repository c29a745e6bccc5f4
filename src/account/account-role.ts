import type { Session } from '../core/session';
import { latestRun } from '../shared/latest-run';
import type { ServerRequest } from '../shared/server-request';
import { membersOf } from '../shared/stored-values';
import { saysItListens } from '../voice/server-voice';

/**
 * Learns whether the account is the server's owner, and what the server can do for it: after signing in, or once the
 * server can be reached. Gives the function that stops it.
 */
export function followAccountRole(session: Session, request: ServerRequest): () => void {
  const runs = latestRun();
  async function ask() {
    const run = runs.begin();
    const reply = await request('/me').catch(() => null);
    if (!run.isLatest()) return;
    const isOwner = membersOf(membersOf(reply).user).role === 'owner';
    session.happened({ type: 'roleLearned', role: reply === null ? null : isOwner ? 'owner' : 'member' });
    session.happened({ type: 'hearingLearned', serverListens: saysItListens(reply) });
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
