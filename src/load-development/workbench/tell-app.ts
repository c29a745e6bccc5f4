import { createDevelopmentSyncState } from '../../account/development-session/sync-state';
import { voiceIn } from '../../core/busy';
import type { Core } from '../../core/core';
import { latestRun } from '../../shared/latest-run';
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

/** Says whether the server may lack any of the records. */
function tellSyncState(core: Core, workbench: Workbench): () => void {
  const { session } = core;
  const { report } = core.subject(createDevelopmentSyncState);
  const looks = latestRun();

  async function look(): Promise<void> {
    const { isLatest } = looks.begin();
    if (workbench.getState().phase !== 'open') return;
    if (!session.getState().transportOnline) {
      report('offline', 'Changes are retained on this device.');
      return;
    }
    const waiting = await workbench
      .repository()
      .listOutstandingOutbox(1)
      .catch(() => null);
    if (!isLatest() || !waiting) return;
    if (waiting.length > 0) report('queued', 'Local changes are waiting for verification.');
    else report('synchronized');
  }

  const stops = [
    workbench.subscribe(({ snapshot, phase }, before) => {
      if (snapshot !== before.snapshot || phase !== before.phase) void look();
    }),
    session.subscribe(({ transportOnline }, before) => {
      if (transportOnline !== before.transportOnline) void look();
    }),
    looks.cancel,
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** What the rest of the app hears of the workbench, until the function that this gives is called. */
export function tellApp(core: Core, workbench: Workbench): () => void {
  const stops = [tellBusy, tellProblems, tellSyncState].map((tell) => tell(core, workbench));
  return () => {
    for (const stop of stops) stop();
  };
}
