import { useState } from 'react';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../core/core-context';
import { PostponableNotice } from '../../ui/TopNotice';
import { createDevelopmentSyncState } from './sync-state';

/** Two phones' versions of a run or plan wait for the owner's choice, and all of load development with them. */
export function UndecidedVersions() {
  const { navigation } = useCore();
  const { state } = useStore(useSubject(createDevelopmentSyncState));
  const isThere = useStore(navigation, ({ tab }) => tab === 'development');
  const [isPutAway, setPutAway] = useState(false);
  if (isPutAway && state === 'synchronized') setPutAway(false);
  if (state !== 'conflict' || isThere || isPutAway) return null;
  return (
    <PostponableNotice
      label="CHOOSE NOW"
      onLater={() => setPutAway(true)}
      onPress={() => navigation.goTo({ tab: 'development' })}
      text="Two phones have changed one run or plan. Until you choose, load development on this phone hears nothing of the others, and they nothing of it."
    />
  );
}
