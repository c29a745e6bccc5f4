import { createStore } from 'zustand/vanilla';
import { isConfirmed, type Question } from '../../../core/asking';
import { saidWords } from '../../../records/charges/maximum-in-words';
import { latestRun } from '../../../shared/latest-run';
import { remembered } from '../../../shared/remembered';
import { isSameContent } from '../../../shared/same-content';
import { nowIso } from '../../../shared/times';
import { isSound } from '../../kinds/record-members';
import { powdersIn } from '../../model/plans/plan-powders';
import { withPowderByNow } from '../../model/plans/powder';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { equalRevisions } from '../../model/plans/same-revision';
import type { DevelopmentPlan, DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentQuantity } from '../../model/values/quantity';
import { carriedOver, isPending } from '../../plan-editor/editing-state';
import { createPlanEditor, type PlanEditor } from '../../plan-editor/plan-editor';
import { pointKey } from '../../plan-editor/points';
import { addConfirmation, confirmationOf } from '../../plan-editor/steps';
import { typedAgain } from '../../plan-editor/typed-again';
import type { PlanEditorDraft, PlanEditorState } from '../../store/plan-commits/plan-editor-draft';
import { asInCabinet } from '../../workflow/barrels';
import { heldByNow } from '../../workflow/limits';
import { type Plans, revisionsOf } from '../../workflow/plan-words';
import { lessForOthers } from '../../workflow/published-for-plans';
import { knownBehindBullet } from '../../workflow/still-published';
import { currentInstead, isOpen } from '../place';
import { type LoadDevelopmentRoute, planRoute } from '../route/route';
import { wholeReason } from '../writes/guarded-writes';
import { requireDone } from '../writes/require-done';
import { withLoadDevelopmentTimeout } from '../writes/time-limit';
import { createPlanSaving, type PlanSavingPorts } from './plan-saving';

export interface OpenEditor {
  /** Null while its draft is looked for. */
  editor: PlanEditor | null;
  /** Why the draft can't be read: nothing is opened over it. */
  problem: string;
  /** The plan's other revisions that somebody began to change on this phone. */
  otherDrafts: readonly string[];
  /** The revision that was saved last, since the app began. */
  receipt: { revisionId: string; savedAt: string } | null;
}

const NONE = { editor: null, problem: '', otherDrafts: [] };

const UNSTORED: Question = {
  title: 'Leave without your latest changes?',
  message:
    'This phone could not store them, and failed again just now. What was stored before is kept; the changes since then may be lost.',
  confirm: 'LEAVE WITHOUT THEM',
  cancel: 'STAY',
  isDestructive: true,
};

const CHANGED_HERE =
  'You have changed the same here. What you typed into the other revision is kept there: press SHOW THAT DRAFT to compare.';

/** Opens the plan that the workbench shows, as it was left: with every key that was typed into it. */
export function createPlanEditors(ports: PlanSavingPorts) {
  const { workbench, dialogs } = ports;
  const saving = createPlanSaving(ports);
  const store = createStore<OpenEditor>(() => ({ ...NONE, receipt: null }));
  const openings = latestRun();
  let openedRevisionId = '';
  let opening: Promise<void> = Promise.resolve();
  /** Chosen in the history. */
  let lookedAtId = '';
  /** The field for which the owner was sent to the plan. */
  let wantedKey = '';

  const isReadOnly = (revision: DevelopmentRevision) => {
    const plan = workbench.getState().snapshot.plans.find(({ id }) => id === revision.planId);
    return plan?.activeRevisionId !== revision.id || plan.status === 'abandoned';
  };

  /** The revision with its powder's name of today: the next one is saved with that. */
  const asCalledNow = (revision: DevelopmentRevision) =>
    isSound(revision) ? withPowderByNow(revision, workbench.getState().snapshot.powders) : revision;

  function opened(plan: DevelopmentPlan, revision: DevelopmentRevision, restored: PlanEditorDraft | null) {
    const { editor: before } = store.getState();
    const handed = before?.revision.id === revision.parentRevisionId ? before.handedOver() : null;
    const carried = handed ? carriedOver(handed, plan, revision) : undefined;
    const { profiles, plans, revisions } = workbench.getState().snapshot;
    const opened = profiles.find(({ id }) => id === plan.rifleProjectileProfileId)!;
    const everPlanned = [...new Set(revisionsOf(revisions)(plan).flatMap(powdersIn))];
    // A slip that was corrected since says nothing.
    const inForce = new Set(plans.map(({ activeRevisionId }) => activeRevisionId));
    const limitsBefore = revisions.flatMap(({ id, safetyEnvelope }) =>
      inForce.has(id) ? safetyEnvelope : [],
    );
    // Each of its fields asks for it.
    const heldIn = remembered((snapshot: Plans) =>
      remembered((content: PlanEditorState) => heldByNow({ plan, snapshot }, content)),
    );
    return createPlanEditor(
      { plan, revision: asCalledNow(revision), restored, carried, everPlanned, limitsBefore },
      {
        isReadOnly: () => isReadOnly(revision),
        profile: () => asInCabinet(opened, workbench.getState().snapshot),
        lessForOthers(recipe, grains) {
          const said = lessForOthers({ plan, snapshot: workbench.getState().snapshot }, recipe, grains);
          return said ? `Another bullet may take less. ${saidWords(said)}` : '';
        },
        behindBullet: (step, round) =>
          knownBehindBullet({ plan, snapshot: workbench.getState().snapshot }, step, round),
        heldByNow: (content) => heldIn(workbench.getState().snapshot)(content),
        async saveDraft(draft) {
          try {
            await workbench.repository().savePlanEditorDraft(draft);
          } catch (cause) {
            throw new Error(wholeReason(cause), { cause });
          }
        },
        ask: (question) => isConfirmed(dialogs, question),
        settleShots: (content) => saving.settleShots(revision, content),
        async commit(...drafted) {
          await saving.save(plan, revision, ...drafted);
          const { revisionId = '' } = workbench.getState().route;
          store.setState({ receipt: { revisionId, savedAt: nowIso() } });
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
    if (revision.id !== lookedAtId) lookedAtId = '';
    // From one revision to the next the page stays: somebody may be typing into it.
    if (store.getState().editor?.plan.id !== plan.id) store.setState(NONE);
    try {
      const drafts = await withLoadDevelopmentTimeout(workbench.repository().listPlanEditorDrafts(plan.id), {
        operationName: 'Restoring the latest offline plan draft',
      });
      if (!isLatest()) return;
      const own = drafts.find(({ baseRevisionId }) => baseRevisionId === revision.id) ?? null;
      const others = drafts.filter((draft) => draft !== own && isPending(draft.state));
      const otherDrafts = others.map(({ baseRevisionId }) => baseRevisionId);
      store.setState({ editor: opened(plan, revision, own), otherDrafts, problem: '' });
      goOnInEqual();
    } catch (error) {
      // What came after a commit waits in the old editor for the next try.
      if (isLatest()) store.setState({ problem: wholeReason(error) });
    }
  }

  /**
   * Another phone can have made the same change: the page moves on to the revision that counts, unless something is typed here,
   * or the owner wants to see this very one.
   */
  function goOnInEqual(): void {
    const place = workbench.place();
    const { editor } = store.getState();
    if (!isOpen('plan', place) || place.route.view !== 'plan' || editor?.revision.id !== place.revision.id)
      return;
    const current = currentInstead(place);
    if (!current || lookedAtId === place.revision.id) return;
    if (!isSameContent(editor.getState().content, editor.saved)) return;
    if (equalRevisions(place.snapshot.revisions.filter(isSound), place.revision).includes(current)) {
      workbench.goTo(planRoute(current));
    }
  }

  /** Whether the powder of the revision that lies open was renamed since, and nobody is changing the plan. */
  function isCalledOtherwise(revision: DevelopmentRevision): boolean {
    const { editor } = store.getState();
    if (editor?.revision.id !== revision.id || isPending(editor.getState().content)) return false;
    return !isSameContent(asCalledNow(revision).fixedRecipe, editor.revision.fixedRecipe);
  }

  /** Follows the plan that lies open. */
  function follow(): void {
    const { plan, revision } = workbench.place();
    const isOther = revision?.id !== openedRevisionId || isCalledOtherwise(revision);
    if (plan && revision && isOther) opening = open(plan, revision);
    else goOnInEqual();
  }

  /** Fails once in silence, since the editor says why; whoever still wants to go then is asked. */
  async function mayLeave(editor: PlanEditor): Promise<boolean> {
    const failedBefore = editor.getState().draft === 'failed';
    try {
      await editor.flush();
      return true;
    } catch {
      return failedBefore && (await isConfirmed(dialogs, UNSTORED));
    }
  }

  /** Goes elsewhere once all that was typed is stored. */
  async function leaveFor(route: LoadDevelopmentRoute): Promise<void> {
    const { editor } = store.getState();
    if (!editor || (await mayLeave(editor))) workbench.goTo(route);
  }

  return {
    ...store,
    follow,
    leaveFor,

    /** Goes on in the version of the plan that the owner has just chosen: nothing is planned or printed by the one that was given up. */
    async showChosen(planId: string): Promise<void> {
      const place = workbench.place();
      const { view, stepId, runId } = place.route;
      const isOfResults = view !== 'plan' && view !== 'offline_targets' && (stepId || runId);
      if (!isOpen('plan', place) || place.plan.id !== planId || isOfResults) return;
      const current = currentInstead(place);
      if (current) await leaveFor(planRoute(current));
    },

    /** Opens a revision of the history, whichever counts. */
    lookAt(revision: DevelopmentRevision): void {
      lookedAtId = isReadOnly(revision) ? revision.id : '';
      void leaveFor(planRoute(revision));
    },

    /** Goes on in the current revision with what was typed into the one that lies open; false where it stays there. */
    async takeAlong(current: DevelopmentRevision): Promise<boolean> {
      const { editor: from } = store.getState();
      await leaveFor(planRoute(current));
      await opening;
      const { editor } = store.getState();
      if (!from || editor?.revision.id !== current.id) return false;
      const { content: typed, typedLast } = from.getState();
      const enter = (state: PlanEditorState) => {
        const entered = typedAgain(from.saved, typed, state);
        if (!entered) throw new Error(CHANGED_HERE);
        return entered;
      };
      if (!editor.edit(enter, typedLast)) return false;
      const isStored = await editor.flush().then(
        () => true,
        () => false,
      );
      // What this phone can't store here stays there, too.
      if (!isStored) return true;
      from.discard();
      await from.flush().catch(() => {});
      store.setState(({ otherDrafts }) => ({
        otherDrafts: otherDrafts.filter((id) => id !== from.revision.id),
      }));
      return true;
    },

    /** Opens the plan where something is to be entered. */
    openAt(revision: DevelopmentRevision, key: string): void {
      wantedKey = key;
      workbench.goTo(planRoute(revision));
    },

    /** Opens the plan with one more step, which shoots a chosen charge again. It is saved as every change. */
    async planConfirmation(current: DevelopmentRevision, charge: DevelopmentQuantity): Promise<void> {
      const step = confirmationOf(charge);
      const shots = pointKey(step.testPoints[0]!.id, 'shots');
      wantedKey = shots;
      await leaveFor(planRoute(current));
      await opening;
      const { editor } = store.getState();
      if (editor?.revision.id === current.id) editor.edit(addConfirmation(step), shots);
    },

    /** Nobody is led there twice. */
    takeWanted(): string {
      const key = wantedKey;
      wantedKey = '';
      return key;
    },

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

    /** Once what was typed is stored, as far as it can be. */
    settled: (): Promise<unknown> => Promise.resolve(store.getState().editor?.flush()).catch(() => null),

    /** Whether the plan that lies open holds changes that are no revision yet. */
    isPending(): boolean {
      const { editor } = store.getState();
      const { route, revision } = workbench.place();
      return route.view === 'plan' && editor?.revision.id === revision?.id && editor?.isPending() === true;
    },
  };
}

export type PlanEditors = ReturnType<typeof createPlanEditors>;
