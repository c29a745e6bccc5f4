import type { Core } from '../../../core/core';
import { isSameContent } from '../../../shared/same-content';
import { isPending } from '../../plan-editor/editing-state';
import type { Workbench } from '../workbench';
import type { PlanEditors } from './plan-editors';

interface BegunChangesPorts extends Pick<Core, 'navigation'> {
  workbench: Workbench;
  planEditors: Pick<PlanEditors, 'settled'>;
}

/**
 * Whoever enters a lower maximum means it at once, also where they go on to the boxes without saving the plan. Only while somebody
 * types in that plan, half a number counts nowhere.
 */
export function followBegunChanges({ workbench, planEditors, navigation }: BegunChangesPorts): () => void {
  const typedInto = () => {
    const { view, planId } = workbench.getState().route;
    return navigation.getState().tab === 'development' && view === 'plan' ? planId : undefined;
  };
  let lookedFrom: string | undefined | null = null;

  async function look(): Promise<void> {
    const from = typedInto();
    if (workbench.getState().phase !== 'open' || from === lookedFrom) return;
    lookedFrom = from;
    await planEditors.settled();
    // One that can't be read says so where its plan is opened.
    const drafts = await workbench
      .repository()
      .listPlanEditorDrafts()
      .catch(() => []);
    if (from !== lookedFrom) return;
    const begun = drafts
      .filter(({ planId, state }) => planId !== from && isPending(state))
      .map(({ baseRevisionId, state }) => ({ baseRevisionId, ...state }));
    if (isSameContent(begun, workbench.getState().snapshot.begun ?? [])) return;
    workbench.setState(({ snapshot }) => ({ snapshot: { ...snapshot, begun } }));
  }

  const stops = [workbench.subscribe(look), navigation.subscribe(look)];
  void look();
  return () => {
    for (const stop of stops) stop();
  };
}
