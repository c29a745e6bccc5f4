import { voiceIn } from '../../core/busy';
import type { Core } from '../../core/core';
import type { Workbench } from './workbench';

/** A save that is over sooner is nothing to read about. */
const WORTH_SAYING_MS = 300;

/** The main screen says what is being saved, wherever the page is scrolled to. */
function tellBusy({ working, platform }: Core, workbench: Workbench): () => void {
  const say = voiceIn(working);
  let cancel = () => {};
  const stop = workbench.subscribe(({ busy }, before) => {
    if (busy === before.busy) return;
    cancel();
    if (busy === '') say(null);
    else cancel = platform.timers.after(WORTH_SAYING_MS, () => say(`${busy.toUpperCase()}…`));
  });
  return () => {
    stop();
    cancel();
    say(null);
  };
}

/** A failure stands on the app's line of news until something has succeeded. */
function tellProblems({ session }: Core, workbench: Workbench): () => void {
  let takeBack = () => {};
  const stop = workbench.subscribe((now, before) => {
    const problem = now.problem || now.openFailure;
    if (problem === (before.problem || before.openFailure)) return;
    takeBack();
    takeBack = problem ? session.report(problem) : () => {};
  });
  return () => {
    stop();
    takeBack();
  };
}

/** What isn't saved, or may not be as the screen shows it, is looked after before anything else. */
export const keepHere = ({ navigation, alert }: Core, isUnsettled: () => boolean): (() => void) =>
  navigation.guard((from, to) => {
    const isLeaving = from.tab === 'development' && to.tab !== 'development';
    if (!isLeaving || !isUnsettled()) return true;
    alert(
      'Keep your changes',
      'Save the current plan or run and confirm any pending inputs before leaving Load Development. Nothing has been discarded.',
    );
    return false;
  });

/** What the rest of the app hears of the workbench, until the function that this gives is called. */
export function tellApp(core: Core, workbench: Workbench): () => void {
  const stops = [tellBusy, tellProblems].map((tell) => tell(core, workbench));
  return () => {
    for (const stop of stops) stop();
  };
}
