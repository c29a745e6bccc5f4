import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { useBench } from '../bench-context';

export function RetrySync() {
  const { sync } = useBench();
  const isBusy = useStore(sync, (state) => state.isBusy);
  return <LdButton disabled={isBusy} label={isBusy ? 'CONNECTING…' : 'RETRY'} onPress={sync.retry} />;
}
