import { useStore } from 'zustand';
import { LdNotice } from '../../../ui/strong/panels';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { useBench } from '../bench-context';
import { RetrySync } from '../sync/RetrySync';

/** Why the server doesn't take the workspace: until that is settled, all that is developed here stays on this phone. */
export function ServerConnection({ profile: { id, canonicalScope } }: { profile: RifleProjectileProfile }) {
  const { sync } = useBench();
  const problem = useStore(sync, ({ workspaceProblems }) => workspaceProblems[id]);
  if (canonicalScope || !problem) return null;
  return (
    <>
      <LdNotice warning>{problem}</LdNotice>
      <RetrySync />
    </>
  );
}
