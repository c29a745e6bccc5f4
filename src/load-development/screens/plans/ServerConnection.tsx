import { useStore } from 'zustand';
import { LdNotice } from '../../../ui/strong/panels';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { useBench } from '../bench-context';
import { RetrySync } from '../sync/RetrySync';

const NOT_MET =
  'Before its first run, this workspace needs the server once. Connect this phone while you have reception; everything else works without.';

/** A run needs the server's ids: whoever plans at home should hear of that there, not on the range. */
export function ServerConnection({ profile: { id, canonicalScope } }: { profile: RifleProjectileProfile }) {
  const { sync } = useBench();
  const problem = useStore(sync, ({ workspaceProblems }) => workspaceProblems[id]);
  if (canonicalScope) return null;
  return (
    <>
      <LdNotice warning>{problem || NOT_MET}</LdNotice>
      <RetrySync />
    </>
  );
}
