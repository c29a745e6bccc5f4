import { createStore } from 'zustand/vanilla';
import { ask, isConfirmed, type Question } from '../../../core/asking';
import type { Core } from '../../../core/core';
import type { Dialogs } from '../../../platform/dialogs';
import { withConfirmed } from '../../../records/called-right';
import { withEndRead } from '../../../records/charges/ended-warnings';
import { saidWords } from '../../../records/charges/maximum-in-words';
import { noLongerWarned, type WarnedRounds } from '../../../records/charges/warned-rounds';
import { isAmong } from '../../../records/parts/part-names';
import { latestRun } from '../../../shared/latest-run';
import { remembered } from '../../../shared/remembered';
import { isSameContent } from '../../../shared/same-content';
import { nowIso } from '../../../shared/times';
import { isSound } from '../../kinds/record-members';
import { named, powdersIn } from '../../model/plans/plan-powders';
import { isNamed, powderByNow, powderText, withPowderByNow } from '../../model/plans/powder';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { equalRevisions } from '../../model/plans/same-revision';
import type { DevelopmentPlan, DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentQuantity } from '../../model/values/quantity';
import { carriedOver, isPending, type RevisionContent } from '../../plan-editor/editing-state';
import { SOURCE } from '../../plan-editor/fields';
import type { Edit } from '../../plan-editor/inputs';
import { MAXIMUM_ENTERED_FOR } from '../../plan-editor/inputs';
import { limitsQuestion } from '../../plan-editor/limits-question';
import { NotSaved } from '../../plan-editor/not-saved';
import { createPlanEditor, type PlanEditor } from '../../plan-editor/plan-editor';
import { pointKey } from '../../plan-editor/points';
import { maximaEnteredFor } from '../../plan-editor/powder-places';
import { addConfirmation, confirmationOf, setApart } from '../../plan-editor/steps';
import { typedAgain } from '../../plan-editor/typed-again';
import { fieldWith, maximumKey } from '../../plan-editor/way-through-fields';
import type { PlanEditorDraft, PlanEditorState } from '../../store/plan-commits/plan-editor-draft';
import { asInCabinet } from '../../workflow/barrels';
import { otherChargeQuestion } from '../../workflow/chosen-rounds';
import { endedTestsQuestion } from '../../workflow/ended-tests';
import { jarOfPlan } from '../../workflow/jar-of-plan';
import { heldByNow } from '../../workflow/limits';
import { limitsInDoubt } from '../../workflow/looked-up';
import { maximumQuestion } from '../../workflow/maximum-questions';
import { type Maximum, maximaIn, type Plans, revisionsOf } from '../../workflow/plan-words';
import { lessForOthers, overruledBy } from '../../workflow/published-for-plans';
import { knownBehindBullet } from '../../workflow/still-published';
import { unwarnedByPlan } from '../../workflow/unwarned-by-plan';
import { type WhichPowderQuestion, whichPowderQuestion } from '../../workflow/which-powder-question';
import { currentInstead, isOpen } from '../place';
import { type LoadDevelopmentRoute, planRoute } from '../route/route';
import type { Workbench } from '../workbench';
import { wholeReason } from '../writes/guarded-writes';
import { requireDone, WordsToChange } from '../writes/require-done';
import { withLoadDevelopmentTimeout } from '../writes/time-limit';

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

interface PlanEditorsPorts {
  workbench: Workbench;
  dialogs: Pick<Dialogs, 'show'>;
  /** They know what is published by plans and loads alike. */
  documents: Pick<Core['documents'], 'latest' | 'update'>;
  warned: () => WarnedRounds;
}

/** Opens the plan that the workbench shows, as it was left: with every key that was typed into it. */
export function createPlanEditors({ workbench, dialogs, documents, warned }: PlanEditorsPorts) {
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

  /** The maxima that their owner has looked up for what the plan's rounds are called by now: limits that hold for something else aren't saved. */
  async function lookedUpFor(
    { id }: DevelopmentPlan,
    revision: DevelopmentRevision,
    content: RevisionContent,
    typed: PlanEditorState,
  ): Promise<Maximum[]> {
    const { snapshot } = workbench.getState();
    const { powders: byNow, revisions } = snapshot;
    const plan = snapshot.plans.find((each) => each.id === id)!;
    // Its name may have been taken out since.
    const lastNamed = revisionsOf(revisions)(plan).find(({ fixedRecipe }) => isNamed(fixedRecipe));
    const { fixedRecipe } = isNamed(revision.fixedRecipe) ? revision : (lastNamed ?? revision);
    const enteredFor = typed.rawInputByKey[MAXIMUM_ENTERED_FOR];
    const otherPowder = limitsQuestion(
      withPowderByNow({ ...revision, fixedRecipe }, byNow),
      withPowderByNow(content, byNow),
      enteredFor && powderText(powderByNow(named(enteredFor), byNow)),
    );
    const maxima = maximaIn(content);
    const isEntered = ({ powder }: Maximum) =>
      isAmong(maximaEnteredFor(typed), powderText(powderByNow(powder, byNow)));
    const entered = maxima.filter(isEntered);
    const doubt = limitsInDoubt(
      { plan, snapshot },
      maxima.filter((each) => !entered.includes(each)),
    );
    const question = otherPowder ?? doubt?.question;
    if (question && !(await isConfirmed(dialogs, question))) {
      throw new NotSaved('Not saved. Enter the published source and limits first.', SOURCE.key);
    }
    return doubt && !otherPowder ? maxima : entered;
  }

  /** Whether lower maxima of others end with those that are saved; null where their owner goes back to change them. */
  const isLowerSettled = (
    { question, bothStand }: NonNullable<ReturnType<typeof maximumQuestion>>,
    unwarned: readonly string[],
  ) =>
    new Promise<boolean | null>((answer) => {
      const another = bothStand ? { label: bothStand, onPress: () => answer(false) } : undefined;
      const message = [question.message, ...noLongerWarned(unwarned)].join('\n');
      ask(
        dialogs,
        { ...question, message, another },
        () => answer(true),
        () => answer(null),
      );
    });

  /** Keeps what the owner says of their names for powders: the plan is held to what is published by that. */
  async function settleNames(plan: DevelopmentPlan, content: RevisionContent): Promise<void> {
    const place = { plan, snapshot: workbench.getState().snapshot };
    await settleName(content, jarOfPlan(place, content, documents.latest()));
    await settleName(content, whichPowderQuestion(place, content, documents.latest().publishedCharges));
  }

  async function settleName(
    content: RevisionContent,
    question: WhichPowderQuestion | undefined,
  ): Promise<void> {
    if (!question) return;
    const keeps = await new Promise<readonly string[]>((answer) =>
      dialogs.show({
        title: 'Which powder is it?',
        message: question.message,
        dismissable: true,
        onDismiss: () => answer([]),
        buttons: question.answers.map((each) => ({
          label: each.label,
          // Pressed out of habit, it would let charges of another powder through.
          look: each === question.answers.at(-1) ? 'destructive' : undefined,
          onPress: () => answer(each.keeps),
        })),
      }),
    );
    if (keeps.length === 0) {
      throw new NotSaved('Not saved. Say first which powder it is.', maximumKey(content, question.maximum));
    }
    documents.update(withConfirmed(keeps));
  }

  /** Shots that would count no more go on to do so, where their owner has the new points in another step. */
  const settleShots = (revision: DevelopmentRevision, content: RevisionContent) =>
    new Promise<Edit | null>((answer) => {
      const asItIs: Edit = (state) => state;
      const asked = endedTestsQuestion(revision, content, workbench.getState().snapshot);
      if (!asked) return answer(asItIs);
      const { question, apart } = asked;
      const setAllApart: Edit = (state) =>
        apart.reduce((before, { stepId, pointIds }) => setApart(stepId, pointIds)(before), state);
      const another = question.another && { ...question.another, onPress: () => answer(setAllApart) };
      ask(
        dialogs,
        { ...question, another },
        () => answer(asItIs),
        () => answer(null),
      );
    });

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
        settleShots: (content) => settleShots(revision, content),
        async commit(content, reason, draft) {
          const lookedUp = await lookedUpFor(plan, revision, content, draft.state);
          await settleNames(plan, content);
          const { snapshot } = workbench.getState();
          const asked = maximumQuestion(
            { plan, snapshot },
            revision,
            content,
            documents.latest(),
            maximaEnteredFor(draft.state).length > 0,
          );
          const known = documents.latest();
          const settled = asked ? overruledBy({ plan, snapshot }, asked.maxima) : [];
          const patch = { ...content, overrules: settled };
          const unwarned = asked ? unwarnedByPlan({ plan, revision, patch, snapshot }, known, warned()) : [];
          const isSettled = asked && (await isLowerSettled(asked, unwarned));
          if (asked && isSettled === null) {
            throw new NotSaved(
              'Not saved. Compare the published maximum with its source.',
              maximumKey(content, asked.maxima[0]!.maximum),
            );
          }
          const otherCharge = otherChargeQuestion(snapshot, revision, content);
          if (otherCharge && !(await isConfirmed(dialogs, otherCharge.question))) {
            throw new NotSaved('Not saved. Change the charge of these rounds.', otherCharge.mendAt);
          }
          try {
            const overrules = isSettled ? settled : [];
            await requireDone(
              workbench,
              workbench.do.commitRevision({ ...content, overrules }, reason, draft, lookedUp),
            );
            if (isSettled && unwarned.length > 0) documents.update(withEndRead(known, warned()));
          } catch (error) {
            // The editor says it beside its button, until the next key.
            workbench.setState({ problem: '' });
            if (!(error instanceof WordsToChange)) throw error;
            throw new NotSaved(error.message, fieldWith(error.words, draft.state) ?? '');
          }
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
