import { createStore } from 'zustand/vanilla';
import { latestRun } from '../../shared/latest-run';
import { createDevelopmentSafetyAcknowledgement } from '../model/plans/safety-notice';
import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import { carriedOver, isPending } from '../plan-editor/editing-state';
import { createPlanEditor, type PlanEditor } from '../plan-editor/plan-editor';
import type { PlanEditorDraft } from '../store/plan-commits/plan-editor-draft';
import { wholeReason } from './guarded-writes';
import { requireDone } from './require-done';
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

  function opened(plan: DevelopmentPlan, revision: DevelopmentRevision, restored: PlanEditorDraft | null) {
    const { editor: before } = store.getState();
    const typedOn = before?.revision.id === revision.parentRevisionId && before.typedSinceCommit();
    return createPlanEditor(
      { plan, revision, restored, carried: typedOn ? carriedOver(typedOn, revision) : undefined },
      {
        isReadOnly: () => isReadOnly(revision),
        saveDraft: (draft) => workbench.repository().savePlanEditorDraft(draft),
        async commit(content, reason, draft) {
          await requireDone(workbench, workbench.do.commitRevision(content, reason, draft));
        },
        async acknowledge() {
          const { profile } = workbench.place();
          const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: profile! });
          await requireDone(workbench, workbench.do.acceptSafetyNotice(acknowledgement));
          return acknowledgement;
        },
      },
    );
  }

  async function open(plan: DevelopmentPlan, revision: DevelopmentRevision): Promise<void> {
    const { isLatest } = openings.begin();
    openedRevisionId = revision.id;
    // From one revision to the next the page stays: somebody may be typing into it.
    if (store.getState().editor?.plan.id !== plan.id) store.setState(NONE);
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

  /** Goes elsewhere once all that was typed is stored; the editor says why when it can't be. */
  async function leaveFor(route: LoadDevelopmentRoute): Promise<void> {
    const { editor } = store.getState();
    const isStored = await (editor?.flush() ?? Promise.resolve()).then(
      () => true,
      () => false,
    );
    if (isStored) workbench.goTo(route);
  }

  return {
    ...store,
    follow,
    leaveFor,

    /** One place up; false where the workbench begins. */
    goBack(): boolean {
      const above = workbench.above();
      if (above) void leaveFor(above);
      return above !== null;
    },

    /** After a draft that couldn't be read. */
    retry(): void {
      openedRevisionId = '';
      follow();
    },

    /** Whether the plan that lies open holds changes that are no revision yet. */
    isPending(): boolean {
      const { editor } = store.getState();
      return editor?.revision.id === workbench.place().revision?.id && editor?.isPending() === true;
    },
  };
}

export type PlanEditors = ReturnType<typeof createPlanEditors>;
