import { createStore } from 'zustand/vanilla';
import { latestRun } from '../../shared/latest-run';
import { createDevelopmentSafetyAcknowledgement } from '../model/plans/safety-notice';
import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import { carriedOver, isPending } from '../plan-editor/editing-state';
import { createPlanEditor, type PlanEditor } from '../plan-editor/plan-editor';
import type { PlanEditorDraft } from '../store/plan-commits/plan-editor-draft';
import { wholeReason } from './guarded-writes';
import type { LoadDevelopmentRoute } from './route';
import { withLoadDevelopmentTimeout } from './time-limit';
import type { Workbench } from './workbench';

export interface OpenEditor {
  /** Null while its draft is looked for. */
  editor: PlanEditor | null;
  /** Why the draft can't be read: nothing is opened over it. */
  problem: string;
  /** The plan's other revisions that somebody began to change on this phone. */
  otherDrafts: number;
}

const NONE: OpenEditor = { editor: null, problem: '', otherDrafts: 0 };

/** Opens the plan that the workbench shows, as it was left: with every key that was typed into it. */
export function createPlanEditors(workbench: Workbench) {
  const store = createStore<OpenEditor>(() => NONE);
  const openings = latestRun();
  let openedRevisionId = '';

  const isReadOnly = (revision: DevelopmentRevision) => {
    const plan = workbench.getState().snapshot.plans.find(({ id }) => id === revision.planId);
    return plan?.activeRevisionId !== revision.id || plan.status === 'abandoned';
  };

  /** The workbench says itself why something wasn't saved; here it only has to be known. */
  async function requireDone(isDone: Promise<boolean>): Promise<void> {
    if (!(await isDone))
      throw new Error(workbench.getState().problem || workbench.getState().readback?.message);
  }

  function opened(plan: DevelopmentPlan, revision: DevelopmentRevision, restored: PlanEditorDraft | null) {
    const { editor: before } = store.getState();
    const typedOn = before?.revision.id === revision.parentRevisionId && before.typedSinceCommit();
    return createPlanEditor(
      { plan, revision, restored, carried: typedOn ? carriedOver(typedOn, revision) : undefined },
      {
        isReadOnly: () => isReadOnly(revision),
        saveDraft: (draft) => workbench.repository().savePlanEditorDraft(draft),
        discardDraft: (draft) => workbench.repository().deletePlanEditorDraft(draft),
        async commit(content, reason, draft) {
          await requireDone(workbench.do.commitRevision(content, reason, draft));
        },
        async acknowledge() {
          const { profile } = workbench.place();
          const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: profile! });
          await requireDone(workbench.do.acceptSafetyNotice(acknowledgement));
          return acknowledgement;
        },
      },
    );
  }

  async function open(plan: DevelopmentPlan, revision: DevelopmentRevision): Promise<void> {
    const { isLatest } = openings.begin();
    openedRevisionId = revision.id;
    // After a commit the page goes on showing what is typed into it.
    if (store.getState().editor?.revision.id !== revision.parentRevisionId) store.setState(NONE);
    try {
      const drafts = await withLoadDevelopmentTimeout(workbench.repository().listPlanEditorDrafts(plan.id), {
        operationName: 'Restoring the latest offline plan draft',
      });
      if (!isLatest()) return;
      const own = drafts.find(({ baseRevisionId }) => baseRevisionId === revision.id) ?? null;
      const otherDrafts = drafts.filter((draft) => draft !== own && isPending(draft.state)).length;
      store.setState({ editor: opened(plan, revision, own), otherDrafts, problem: '' });
    } catch (error) {
      if (isLatest()) store.setState({ ...NONE, problem: wholeReason(error) });
    }
  }

  /** Follows the plan that lies open. */
  function follow(): void {
    const { plan, revision } = workbench.place();
    if (plan && revision && revision.id !== openedRevisionId) void open(plan, revision);
  }

  return {
    ...store,
    follow,

    /** After a draft that couldn't be read. */
    retry(): void {
      openedRevisionId = '';
      follow();
    },

    /** Goes elsewhere once all that was typed is stored; the editor says why when it can't be. */
    async leaveFor(route: LoadDevelopmentRoute): Promise<void> {
      const { editor } = store.getState();
      const isStored = await (editor?.flush() ?? Promise.resolve()).then(
        () => true,
        () => false,
      );
      if (isStored) workbench.goTo(route);
    },
  };
}

export type PlanEditors = ReturnType<typeof createPlanEditors>;
