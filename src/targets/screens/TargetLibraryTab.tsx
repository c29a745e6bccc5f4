import { useCore, useSubject } from '../../core/core-context';
import { createTargets } from '../targets';
import { TargetLibraryScreen } from './TargetLibraryScreen';

export function TargetLibraryTab() {
  const { navigation } = useCore();
  return (
    <TargetLibraryScreen
      onBack={() => navigation.navigateToTab('solution')}
      output={useSubject(createTargets).library}
    />
  );
}
