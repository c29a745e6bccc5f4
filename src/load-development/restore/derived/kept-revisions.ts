import { grouped } from '../../../shared/grouped';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';

/** Every plan shows a revision that is there. One without any can't be opened, and is left out. */
export function keepRevisions({ plans, revisions, warnings }: ReplayedCabinet): void {
  const revisionsOf = grouped(revisions.values(), ({ planId }) => planId);
  for (const plan of plans.values()) {
    const own = revisionsOf.get(plan.id);
    if (!own) {
      plans.delete(plan.id);
      warnings.push(`Canonical plan ${plan.id} has no restorable revision.`);
    } else if (!revisions.has(plan.activeRevisionId)) {
      const latest = own.reduce((a, b) => (b.revisionNumber > a.revisionNumber ? b : a));
      plans.set(plan.id, { ...plan, activeRevisionId: latest.id, activeBranchId: latest.branchId });
    }
  }
}
