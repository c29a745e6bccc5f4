import { useCore, useSubject } from '../../core/core-context';
import { createSheetRequests } from '../sheet-requests';
import { createTargets } from '../targets';
import { TargetLibraryScreen } from './TargetLibraryScreen';

export function TargetLibraryTab() {
  const { navigation } = useCore();
  return (
    <TargetLibraryScreen
      onBack={() => navigation.navigateToTab('solution')}
      onMeasurable={useSubject(createSheetRequests).printSheet}
      output={useSubject(createTargets).library}
    />
  );
}
