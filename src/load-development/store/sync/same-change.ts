import { isWhole } from '../../kinds/record-members';
import { isSameChange } from '../../model/plans/same-revision';
import type { DevelopmentPlan } from '../../model/records/plan-types';
import type { StoreHandle } from '../tables/handle';
import { readRecord } from '../tables/record-rows';
import type { ContestedKind, Version } from './server-versions';

/**
 * Two phones can make the same change of a plan, each in a revision of its own. That is nothing to choose between: then the
 * version names the other one's revision in place of its own.
 */
export async function withSameChange(
  handle: StoreHandle,
  name: ContestedKind,
  version: Version,
  other: Version,
): Promise<Version> {
  if (name !== 'plans') return version;
  const { id, activeRevisionId: ownId } = version as DevelopmentPlan;
  const { activeRevisionId, activeBranchId } = other as DevelopmentPlan;
  if (ownId === activeRevisionId) return version;
  const rows = await handle.all(
    'SELECT payload_json FROM ld_revisions WHERE account_id = ? AND plan_id = ?',
    [handle.accountId, id],
  );
  const revisions = rows
    .map(({ payload_json }) => readRecord('revisions', String(payload_json)))
    .filter((revision) => isWhole('revisions', revision));
  return isSameChange(revisions, ownId, activeRevisionId)
    ? { ...version, activeRevisionId, activeBranchId }
    : version;
}
