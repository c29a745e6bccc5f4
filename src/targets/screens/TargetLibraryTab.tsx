/*
 * Connects the target library screen to the app: going back opens the solution tab, the measured
 * sheets are reached through the dope parts, and output comes from the shared targets.
 */
import { useCore, useSubject } from '../../core/core-context';
import { createDopeParts } from '../../records/dope-parts';
import { createTargets } from '../targets';
import { TargetLibraryScreen } from './TargetLibraryScreen';

export function TargetLibraryTab() {
  const { navigation } = useCore();
  const { leadTo } = useSubject(createDopeParts);
  return (
    <TargetLibraryScreen
      onBack={() => navigation.navigateToTab('solution')}
      onMeasurable={() => leadTo('sheet')}
      output={useSubject(createTargets).library}
    />
  );
}
