/*
 * Puts a series of questions to the owner before a changed plan is committed, and ends the save
 * with a NotSaved, which carries a message and a field key, when an answer holds it back. Within
 * save the order is fixed: looked-up limits, powder names, lower maxima, then the charge. What the
 * first and third steps return goes into a single commitRevision, as the looked-up maxima and the
 * overrules. The steps read the workbench state afresh, since time passes while a dialog is open.
 * settleShots stands apart: save doesn't call it, and its caller gets an edit to apply, or null to
 * stop.
 */
import { ask, isConfirmed } from '../../../core/asking';
import type { Core } from '../../../core/core';
import type { LocalData } from '../../../document/local-data';
import type { Dialogs } from '../../../platform/dialogs';
import { withConfirmed } from '../../../records/called-right';
import { withEndRead } from '../../../records/charges/ended-warnings';
import { noLongerWarned, type WarnedRounds } from '../../../records/charges/warned-rounds';
import { isAmong } from '../../../records/parts/part-names';
import { named } from '../../model/plans/plan-powders';
import { isNamed, powderByNow, powderText, withPowderByNow } from '../../model/plans/powder';
import type { DevelopmentPlan, DevelopmentRevision } from '../../model/records/plan-types';
import type { RevisionContent } from '../../plan-editor/editing-state';
import { SOURCE } from '../../plan-editor/fields';
import { type Edit, MAXIMUM_ENTERED_FOR } from '../../plan-editor/inputs';
import { limitsQuestion } from '../../plan-editor/limits-question';
import { NotSaved } from '../../plan-editor/not-saved';
import { maximaEnteredFor } from '../../plan-editor/powder-places';
import { setApart } from '../../plan-editor/steps';
import { fieldWith, maximumKey } from '../../plan-editor/way-through-fields';
import type { PlanEditorDraft, PlanEditorState } from '../../store/plan-commits/plan-editor-draft';
import { otherChargeQuestion } from '../../workflow/chosen-rounds';
import { endedTestsQuestion } from '../../workflow/ended-tests';
import { jarOfPlan } from '../../workflow/jar-of-plan';
import { limitsInDoubt } from '../../workflow/looked-up';
import { maximumQuestion } from '../../workflow/maximum-questions';
import { type Maximum, maximaIn, revisionsOf } from '../../workflow/plan-words';
import { overruledBy } from '../../workflow/published-for-plans';
import { unwarnedByPlan } from '../../workflow/unwarned-by-plan';
import { type WhichPowderQuestion, whichPowderQuestion } from '../../workflow/which-powder-question';
import type { Workbench } from '../workbench';
import { requireDone, WordsToChange } from '../writes/require-done';

export interface PlanSavingPorts {
  workbench: Workbench;
  dialogs: Pick<Dialogs, 'show'>;
  /** They know what is published by plans and loads alike. */
  documents: Pick<Core['documents'], 'latest' | 'update'>;
  /**
   * A function rather than a value, because one save may read it twice: before the maxima question
   * and again after the commit.
   */
  warned: () => WarnedRounds;
}

/** Saves a changed plan as its next revision, once its owner has said what only they know of its powder, charges and shots. */
export function createPlanSaving({ workbench, dialogs, documents, warned }: PlanSavingPorts) {
  /** The maxima that their owner has looked up for what the plan's rounds are called by now: limits that hold for something else aren't saved. */
  async function lookedUpFor(
    { id }: DevelopmentPlan,
    revision: DevelopmentRevision,
    content: RevisionContent,
    typed: PlanEditorState,
  ): Promise<Maximum[]> {
    const { snapshot } = workbench.getState();
    const { powders: byNow, revisions } = snapshot;
    // Looked up again by id, so that the plan and its revisions come from the same snapshot. The
    // plan must still be in it.
    const plan = snapshot.plans.find((each) => each.id === id)!;
    // Its name may have been taken out since.
    const lastNamed = revisionsOf(revisions)(plan).find(({ fixedRecipe }) => isNamed(fixedRecipe));
    // The revision's own recipe counts while it names a powder. Otherwise the first named one
    // among the plan's revisions stands in, and if none was ever named, the revision stays as it
    // is.
    const { fixedRecipe } = isNamed(revision.fixedRecipe) ? revision : (lastNamed ?? revision);
    const enteredFor = typed.rawInputByKey[MAXIMUM_ENTERED_FOR];
    // Old recipe, new content and the typed powder all go through the same `byNow`, so that the
    // three are compared in the same terms. An empty entry is passed on as it is.
    const otherPowder = limitsQuestion(
      withPowderByNow({ ...revision, fixedRecipe }, byNow),
      withPowderByNow(content, byNow),
      enteredFor && powderText(powderByNow(named(enteredFor), byNow)),
    );
    const maxima = maximaIn(content);
    const isEntered = ({ powder }: Maximum) =>
      isAmong(maximaEnteredFor(typed), powderText(powderByNow(powder, byNow)));
    const entered = maxima.filter(isEntered);
    // Only maxima that weren't entered for their powder can be in doubt. `includes` compares by
    // identity, which works because `entered` holds the same objects as `maxima`.
    const doubt = limitsInDoubt(
      { plan, snapshot },
      maxima.filter((each) => !entered.includes(each)),
    );
    // At most one question is asked, and the one about another powder goes first.
    const question = otherPowder ?? doubt?.question;
    if (question && !(await isConfirmed(dialogs, question))) {
      throw new NotSaved('Not saved. Enter the published source and limits first.', SOURCE.key);
    }
    // Saying yes to the doubt vouches for the maxima that weren't entered, too. With two maxima of
    // which one was entered, that gives both; without a question, or after the one about another
    // powder, it gives just the entered one.
    return doubt && !otherPowder ? maxima : entered;
  }

  /** Whether lower maxima of others end with those that are saved; null where their owner goes back to change them. */
  const isLowerSettled = (
    { question, bothStand }: NonNullable<ReturnType<typeof maximumQuestion>>,
    unwarned: readonly string[],
  ) =>
    new Promise<boolean | null>((answer) => {
      // Three answers are possible: true ends the lower maxima, false lets both stand, null goes
      // back. The middle one is offered only where the question has a label for it.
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
    // Worked out only after the first question is settled, with the documents read again, so that
    // a name confirmed a moment ago already counts here.
    await settleName(content, whichPowderQuestion(place, content, documents.latest().publishedCharges));
  }

  async function settleName(
    content: RevisionContent,
    question: WhichPowderQuestion | undefined,
  ): Promise<void> {
    if (!question) return;
    // A promise keeps its first answer, so a dismissal that follows a pressed button changes
    // nothing.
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
    // Dismissing the dialog and choosing an answer that keeps nothing both end here, before the
    // documents are touched.
    if (keeps.length === 0) {
      throw new NotSaved('Not saved. Say first which powder it is.', maximumKey(content, question.maximum));
    }
    documents.update(withConfirmed(keeps));
  }

  /** Shots that would count no more go on to do so, where their owner has the new points in another step. */
  const settleShots = (revision: DevelopmentRevision, content: RevisionContent) =>
    new Promise<Edit | null>((answer) => {
      // Leaves the editor's state as it was. It is also the answer when there is nothing to ask,
      // so null is left to mean that the owner went back.
      const asItIs: Edit = (state) => state;
      const asked = endedTestsQuestion(revision, content, workbench.getState().snapshot);
      if (!asked) return answer(asItIs);
      const { question, apart } = asked;
      // Nothing is changed yet: this is an edit that, once applied, sets the points of each step
      // apart in turn, each on the state that the one before it gave.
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

  /** Which lower maxima of others end with those that are saved; `isEndRead`: their owner has read which warnings end, too. */
  async function settleMaxima(
    plan: DevelopmentPlan,
    revision: DevelopmentRevision,
    content: RevisionContent,
    typed: PlanEditorState,
    known: LocalData,
  ): Promise<{ overrules: ReturnType<typeof overruledBy>; isEndRead: boolean }> {
    const { snapshot } = workbench.getState();
    const place = { plan, snapshot };
    const isEntered = maximaEnteredFor(typed).length > 0;
    const asked = maximumQuestion(place, revision, content, known, isEntered);
    if (!asked) return { overrules: [], isEndRead: false };
    // Worked out before the owner is asked, as if they had agreed: the warnings that would end
    // depend on these overrules, and the question lists them.
    const overrules = overruledBy(place, asked.maxima);
    const patch = { ...content, overrules };
    const unwarned = unwarnedByPlan({ plan, revision, patch, snapshot }, known, warned());
    const isSettled = await isLowerSettled(asked, unwarned);
    if (isSettled === null) {
      throw new NotSaved(
        'Not saved. Compare the published maximum with its source.',
        maximumKey(content, asked.maxima[0]!.maximum),
      );
    }
    // Where both stand, nothing is overruled and no warning counts as read, even if the question
    // listed some. With an agreement, `isEndRead` is true only if at least one warning was listed.
    return isSettled ? { overrules, isEndRead: unwarned.length > 0 } : { overrules: [], isEndRead: false };
  }

  async function settleCharge(revision: DevelopmentRevision, content: RevisionContent): Promise<void> {
    const other = otherChargeQuestion(workbench.getState().snapshot, revision, content);
    if (other && !(await isConfirmed(dialogs, other.question))) {
      throw new NotSaved('Not saved. Change the charge of these rounds.', other.mendAt);
    }
  }

  // The plan itself stays unwritten until commitRevision. Confirmed powder names are kept earlier,
  // in settleNames, and remain so even if a later question stops the save.
  async function save(
    plan: DevelopmentPlan,
    revision: DevelopmentRevision,
    content: RevisionContent,
    reason: string,
    draft: PlanEditorDraft,
  ): Promise<void> {
    const lookedUp = await lookedUpFor(plan, revision, content, draft.state);
    await settleNames(plan, content);
    // Read after settleNames, which may have updated the documents. The same value serves the
    // maxima question and, after the commit, withEndRead, so both refer to what the owner was
    // shown.
    const known = documents.latest();
    const { overrules, isEndRead } = await settleMaxima(plan, revision, content, draft.state, known);
    await settleCharge(revision, content);
    try {
      const patch = { ...content, overrules };
      await requireDone(workbench, workbench.do.commitRevision(patch, reason, draft, lookedUp));
      // Reached only when the commit went through: an error from requireDone skips it, and the
      // warnings aren't marked as read for a plan that wasn't saved.
      if (isEndRead) documents.update(withEndRead(known, warned()));
    } catch (error) {
      // The editor says it beside its button, until the next key.
      workbench.setState({ problem: '' });
      // Only words that the owner can change become a NotSaved with a field to go to. Other errors
      // pass on unchanged.
      if (!(error instanceof WordsToChange)) throw error;
      throw new NotSaved(error.message, fieldWith(error.words, draft.state) ?? '');
    }
  }

  return { settleShots, save };
}
