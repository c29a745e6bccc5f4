import { useEffect } from 'react';
import { Text } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import type { AppStateName } from '../../platform/app-state';
import { cardStyles } from '../../ui/styles/card';
import { changesSinceSeen, clicksOf } from '../seen-clicks';
import { createSolution } from '../solution';
import { type ToldClicks, toldClicks } from '../told-clicks';

/** As long as it takes to read them: the second tap of a double one brings others. */
const SEEN_AFTER_MS = 1500;

/** What rifle, load, angle or the clicks themselves have become since somebody last looked at some, whoever changed it. */
export function ChangedInputs({ solution, isCurrent }: { solution: BallisticSolution; isCurrent: boolean }) {
  const told = useDocument((document) => toldClicks(document, solution));
  useSeen(solution, told);
  const seen = useDocument((document) => document.seenClicks);
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const settings = useDocument((document) => document.settings);
  if (!isCurrent) return null;
  const changes = changesSinceSeen(seen, { ...clicksOf({ rifles, loads }, solution), told }, settings);
  const texts = changes.map(({ input, was, now, isOfOther }) =>
    was === now
      ? `another ${input} called ${now}`
      : `${isOfOther ? 'its ' : ''}${input} ${was}\u00a0→\u00a0${now}`,
  );
  return texts.length > 0 ? (
    <Text aria-live="polite" style={cardStyles.warning}>
      Since your last clicks: {texts.join(', ')}.
    </Text>
  ) : null;
}

/** Counts the clicks as seen once they have stood before somebody for a moment. */
function useSeen(solution: BallisticSolution, told: ToldClicks): void {
  const { appState, timers } = useCore().platform;
  const { wereSeen } = useSubject(createSolution);
  useEffect(() => {
    let stopWaiting = () => {};
    function follow(state: AppStateName): void {
      stopWaiting();
      if (state === 'active') stopWaiting = timers.after(SEEN_AFTER_MS, () => wereSeen(solution, told));
    }
    follow(appState.current());
    const stopFollowing = appState.add(follow);
    return () => {
      stopWaiting();
      stopFollowing();
    };
  }, [solution, told, appState, timers, wereSeen]);
}
