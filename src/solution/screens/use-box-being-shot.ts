import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { createRoundsBeingShot } from '../rounds-being-shot';

/** The box that the next shot comes from. */
export function useBoxBeingShot() {
  const { lastWord, boxNow } = useSubject(createRoundsBeingShot);
  useStore(lastWord);
  return useDocument(boxNow);
}

/** The same where its rounds aren't what the load has now. */
export function useOtherBoxBeingShot() {
  const { lastWord, otherBoxNow } = useSubject(createRoundsBeingShot);
  useStore(lastWord);
  return useDocument(otherBoxNow);
}
