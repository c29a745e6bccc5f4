import { createStore } from 'zustand/vanilla';
import type { Core } from '../../../core/core';
import { isOnlyDayKnown } from '../../../records/shot-time';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';

/** A shot of an earlier day with a slip in it, which its shooter is about to record again: all else of it needn't be typed anew. */
export function createRecordedAgain({ documents, session }: Core) {
  const lastShotId = () => documents.latest().calibration.shotEvents.at(-1)?.id;
  const store = createStore<{ shot?: UsedSolutionShotEvent; lastId?: string }>(() => ({}));
  session.onAccountChange(() => store.setState({}, true));
  return {
    begin: (shot: UsedSolutionShotEvent) =>
      store.setState(isOnlyDayKnown(shot) ? { shot, lastId: lastShotId() } : {}, true),
    /** Undefined once it is recorded. */
    open(): UsedSolutionShotEvent | undefined {
      const { shot, lastId } = store.getState();
      return lastId === lastShotId() ? shot : undefined;
    },
  };
}
