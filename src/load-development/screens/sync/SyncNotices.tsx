import { useState } from 'react';
import { useStore } from 'zustand';
import {
  createDevelopmentSession,
  ESTABLISHING,
} from '../../../account/development-session/development-session';
import { useSubject } from '../../../core/core-context';
import { QuietLine } from '../../../ui/QuietLine';
import { useKeyboardShown } from '../../../ui/use-keyboard-shown';
import { isOpen } from '../../workbench/place';
import { useBench, useIsLocked, usePlace, useWorkbenchState } from '../bench-context';
import { ConflictResolutionPanel } from './ConflictResolutionPanel';
import { OutOfStep } from './OutOfStep';

const UNAVAILABLE = 'CONNECTED SYNC UNAVAILABLE — LOCAL WORKBENCH ACTIVE';
const CONNECTED = 'CONNECTED AGAIN';

/** How phone and server get on, as far as the owner should know or can do something about it. */
export function SyncNotices() {
  const { sync } = useBench();
  const place = usePlace();
  const isLocked = useIsLocked();
  const isBusy = useStore(sync, (state) => state.isBusy);
  const conflict = useQuestion();
  const records = useWorkbenchState(({ snapshot }) => snapshot);
  return (
    <>
      {/* A question moves the page anyway: whatever the line has held back is told along with it. */}
      <Disconnection key={conflict?.conflictId} />
      {conflict && (
        <ConflictResolutionPanel
          busy={isLocked || isBusy}
          conflict={conflict}
          onResolve={sync.resolve}
          onRetry={sync.retry}
          records={records}
        />
      )}
      {!isOpen('plan', place) && <OutOfStep />}
    </>
  );
}

/** Says that the service can't be reached, and why, if anybody knows. */
function Disconnection() {
  const reason = useStore(
    useSubject(createDevelopmentSession),
    ({ loadDevelopmentRequest, connectedDevelopmentReason }) =>
      loadDevelopmentRequest || connectedDevelopmentReason === ESTABLISHING
        ? null
        : connectedDevelopmentReason,
  );
  const isToldStill = useUndisturbed(reason !== null);
  if (!isToldStill) return null;
  // The line may have to keep its place. What it says is true all the same.
  return <QuietLine texts={reason === null ? [CONNECTED] : [UNAVAILABLE, reason].filter(Boolean)} />;
}

/**
 * The versions to choose between. Nothing is kept in step before that, and a save may be days away: a new question waits
 * only for the keyboard to go, because it moves the fields that somebody is typing into. Once answered, it goes at once.
 */
function useQuestion() {
  const conflict = useStore(useBench().sync, (state) => state.conflict);
  const isTyping = useKeyboardShown();
  const [wasAsked, setAsked] = useState(false);
  const isAsked = conflict !== null && (wasAsked || !isTyping);
  if (isAsked !== wasAsked) setAsked(isAsked);
  return isAsked ? conflict : null;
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
