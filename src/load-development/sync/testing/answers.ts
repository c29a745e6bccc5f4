import type { World } from '../../../account/record-sync/testing/world';
import type { Dialogs } from '../../../platform/dialogs';

const LONGEST_THOUGHT_MS = 20_000;

/** Whoever is asked something at a phone thinks for a while, and says yes or no. */
export function answering({ chance, between, timers }: World, look: () => void) {
  let timesDeclined = 0;
  const dialogs: Pick<Dialogs, 'show'> = {
    show({ buttons = [] }) {
      const isYes = chance(0.7);
      timers.after(between(500, LONGEST_THOUGHT_MS), () => {
        look();
        if (!isYes) timesDeclined += 1;
        // A question begins with the way back, and ends with its yes.
        buttons.at(isYes ? -1 : 0)?.onPress?.();
      });
    },
  };
  return { dialogs, timesDeclined: () => timesDeclined };
}
