import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { useBench } from '../bench-context';

const NOT_MET =
  'Runs can begin once this workspace has met the server. Connect this phone while you have reception; everything else works without.';

/** A run needs the server's ids: whoever plans at home should hear of that there, not on the range. */
export function ServerConnection({ profile: { id, canonicalScope } }: { profile: RifleProjectileProfile }) {
  const { scopes } = useBench();
  const problem = useStore(scopes, (problems) => problems[id]);
  const isBusy = useStore(scopes.busy) !== null;
  if (canonicalScope) return null;
  return (
    <>
      <LdNotice warning>{problem || NOT_MET}</LdNotice>
      <LdButton disabled={isBusy} label={isBusy ? 'CONNECTING…' : 'RETRY'} onPress={scopes.retry} />
    </>
  );
}
