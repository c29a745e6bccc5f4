import { useState } from 'react';
import { useStore } from 'zustand';
import {
  createDevelopmentSession,
  ESTABLISHING,
} from '../../../account/development-session/development-session';
import { useSubject } from '../../../core/core-context';
import { QuietLine } from '../../../ui/QuietLine';
import { isOpen } from '../../workbench/place';
import { useBench, useIsLocked, usePlace, useWorkbenchState } from '../bench-context';
import { ConflictResolutionPanel } from './ConflictResolutionPanel';
import { OutOfStep } from './OutOfStep';

/** Nothing while the service can be reached. */
const loadDevelopmentLocalStatus = (connected: boolean) =>
  connected ? undefined : 'CONNECTED SYNC UNAVAILABLE — LOCAL WORKBENCH ACTIVE';

/** How phone and server get on, as far as the owner should know or can do something about it. */
export function SyncNotices() {
  const { sync } = useBench();
  const place = usePlace();
  const isLocked = useIsLocked();
  const isBusy = useStore(sync, (state) => state.isBusy);
  const conflict = useUndisturbed(useStore(sync, (state) => state.conflict));
  const revisions = useWorkbenchState(({ snapshot }) => snapshot.revisions);
  /** Why the service can't be reached, if anybody knows; null while it can. */
  const disconnection = useUndisturbed(
    useStore(
      useSubject(createDevelopmentSession),
      ({ loadDevelopmentRequest, connectedDevelopmentReason }) =>
        loadDevelopmentRequest || connectedDevelopmentReason === ESTABLISHING
          ? null
          : connectedDevelopmentReason,
    ),
  );
  const localStatus = loadDevelopmentLocalStatus(disconnection === null);
  return (
    <>
      {localStatus && <QuietLine texts={disconnection ? [localStatus, disconnection] : [localStatus]} />}
      {conflict && (
        <ConflictResolutionPanel
          busy={isLocked || isBusy}
          conflict={conflict}
          onResolve={sync.resolve}
          onRetry={sync.retry}
          revisions={revisions}
        />
      )}
      {!isOpen('plan', place) && <OutOfStep />}
    </>
  );
}

/**
 * What comes and goes by itself moves the page, and the field that a finger is just reaching for: it waits until nothing is
 * left to be saved.
 */
function useUndisturbed<Value>(value: Value): Value {
  const { isPending } = useBench();
  const [shown, setShown] = useState(value);
  if (value === shown || isPending()) return shown;
  setShown(value);
  return value;
}
