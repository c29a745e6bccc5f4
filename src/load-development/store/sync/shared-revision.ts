/*
 * Brings two versions of a plan onto one revision when `equalRevisions` pairs the revisions that
 * they name. The plan's stored revisions are read, the two named ones are looked up among them,
 * and a query for runs decides which side gives way. In every other case the given pair comes back
 * unchanged, and nothing is written here.
 */
import { isWhole } from '../../kinds/record-members';
import { equalRevisions } from '../../model/plans/same-revision';
import type { DevelopmentPlan } from '../../model/records/plan-types';
import type { StoreHandle } from '../tables/handle';
import { readRecord } from '../tables/record-rows';
import type { ContestedKind, Version } from './server-versions';

interface TwoVersions {
  local: Version;
  remote: Version;
}

/**
 * The phone's version and the server's. Where both phones have changed a plan in the same way, each in a revision of its own,
 * both name one revision.
 */
export async function withSharedRevision(
  handle: StoreHandle,
  name: ContestedKind,
  versions: TwoVersions,
): Promise<TwoVersions> {
  if (name !== 'plans') return versions;
  const { local, remote } = versions as Record<keyof TwoVersions, DevelopmentPlan>;
  if (local.activeRevisionId === remote.activeRevisionId) return versions;
  const rows = await handle.all(
    'SELECT payload_json FROM ld_revisions WHERE account_id = ? AND plan_id = ?',
    [handle.accountId, local.id],
  );
  const revisions = rows
    .map(({ payload_json }) => readRecord('revisions', String(payload_json)))
    .filter((revision) => isWhole('revisions', revision));
  const [ours, theirs] = [local, remote].map(({ activeRevisionId }) =>
    revisions.find(({ id }) => id === activeRevisionId),
  );
  // A revision that isn't stored, or isn't whole, leaves the pair alone. With equal revisions r1
  // here and r2 there, a run on r1 puts both on r1; without one both name r2.
  if (!ours || !theirs || !equalRevisions(revisions, ours).includes(theirs)) return versions;
  // Runs can't move to another revision.
  return (await hasRuns(handle, ours.id))
    ? { local, remote: { ...remote, activeRevisionId: ours.id } }
    : { local: { ...local, activeRevisionId: theirs.id }, remote };
}

const hasRuns = async (handle: StoreHandle, revisionId: string): Promise<boolean> =>
  (await handle.first('SELECT 1 FROM ld_runs WHERE account_id = ? AND revision_id = ?', [
    handle.accountId,
    revisionId,
  ])) !== null;
