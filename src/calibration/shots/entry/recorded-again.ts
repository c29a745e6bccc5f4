import type { Core } from '../../../core/core';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import { isOnlyDayKnown } from '../../../records/shot-time';
import { membersOf, textOf } from '../../../shared/stored-values';
import { findShot } from '../../ledger/ledger-lookup';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';

/** Which one that is outlives the app's end under this name. */
const RECORDED_AGAIN = 'shot recorded again';

/** A shot of an earlier day with a slip in it, which its shooter is about to record again: all else of it needn't be typed anew. */
export function createRecordedAgain({ documents, subject }: Core) {
  const unsaved = subject(createUnsavedForms);
  const ledger = () => documents.latest().calibration;
  const lastShotId = () => ledger().shotEvents.at(-1)?.id;
  return {
    begin: (shot: UsedSolutionShotEvent) =>
      unsaved.remember(
        RECORDED_AGAIN,
        isOnlyDayKnown(shot) ? { shotId: shot.id, lastId: lastShotId() } : null,
      ),
    /** Undefined once it is recorded. */
    open(): UsedSolutionShotEvent | undefined {
      const { shotId, lastId } = membersOf(unsaved.read(RECORDED_AGAIN));
      return lastId === lastShotId() ? findShot(ledger(), textOf(shotId)) : undefined;
    },
  };
}
