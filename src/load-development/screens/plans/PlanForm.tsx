/*
 * Puts one revision of a plan on the page as a form and leads from the first key to the next
 * revision. PlanForm joins the form to the plan editor: typed text goes into the editor through
 * access, and texts, problems and order are read back from the editor's content. The sections get
 * the editor through a context, and PlanFrame watches its whole state to decide what the bar says
 * and does. Moves to a field go through the form's guide, be it on opening, after a refused save
 * or from SHOW WHERE.
 */
import { type ReactNode, useEffect, useMemo } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useCore } from '../../../core/core-context';
import { Form, useFormState, useStoredForm } from '../../../ui/form/Form';
import { fieldProblem, judgeTyped } from '../../../ui/form/fields';
import type { FormState, FormTextsAccess } from '../../../ui/form/form-state';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { revisionName } from '../../model/plans/revision-words';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import { isPending } from '../../plan-editor/editing-state';
import { keepLands, LANDS_KEY } from '../../plan-editor/inputs';
import type { PlanEditor } from '../../plan-editor/plan-editor';
import type { PlanField } from '../../plan-editor/plan-field';
import { mustBeNumber, pointKey } from '../../plan-editor/points';
import { progressionFields } from '../../plan-editor/step-fields';
import {
  fieldToMend,
  keysInOrder,
  measuredFields,
  openPowderKey,
} from '../../plan-editor/way-through-fields';
import { isProposed } from '../../templates/proposed-words';
import { currentInstead } from '../../workbench/place';
import { exportsRoute, planRoute, workspaceRoute } from '../../workbench/route/route';
import { noticeOfWords } from '../../workflow/loaded-boxes';
import { noticeOfCharges } from '../../workflow/still-published';
import { useBench, useIsLocked, useWorkbench, useWorkbenchState } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { LandsInDoubt } from '../LandsInDoubt';
import { StandingNotice } from '../Notices';
import { OtherMaxima } from '../OtherMaxima';
import type { PlaceProps } from '../place-props';
import { EarlierResults } from '../runs/EarlierResults';
import { BranchSection } from './BranchSection';
import { DraftSection } from './DraftSection';
import { HistoricalRevision } from './HistoricalRevision';
import { OldSheets } from './OldSheets';
import { OnTheShelf } from './OnTheShelf';
import { OtherDrafts } from './OtherDrafts';
import { PlanSection } from './PlanSection';
import { PlanEditorContext, useIsPlanPending, usePlanContent, usePlanEditor } from './plan-context';
import { RevisionHistory } from './RevisionHistory';
import { RunsByStep } from './RunsByStep';
import { SavedReceipt } from './SavedReceipt';
import { ServerConnection } from './ServerConnection';
import { StepsSection } from './StepsSection';
import { SuggestionSection } from './SuggestionSection';
import { TypedBefore } from './TypedBefore';

/** Where a plan that was only just begun goes on: at the first value of its ladder. */
function beginningOf({ revisionNumber, steps }: DevelopmentRevision): string | undefined {
  const [step] = steps;
  const [point] = step?.testPoints ?? [];
  // A later revision, or a single point with a value, means that the ladder is under way and
  // nobody needs leading to its start.
  const isBegun = revisionNumber > 1 || steps.some((each) => each.testPoints.some(({ value }) => value));
  if (!step || !point || isBegun) return undefined;
  // Where mustBeNumber holds for the step, its first progression field comes first; otherwise the
  // value of its first point does.
  return mustBeNumber(step) ? progressionFields(step)[0]?.key : pointKey(point.id, 'value');
}

interface PlanFormProps extends PlaceProps<'plan'> {
  editor: PlanEditor;
}

export function PlanForm({ editor, place }: PlanFormProps) {
  const { appState } = useCore().platform;
  const { planEditors } = useBench();
  // A phone may end an app in the background without a word, so what was typed is flushed as soon
  // as the app stops being active. What add returns is handed to React as the effect's cleanup.
  useEffect(
    () => appState.add((state) => state !== 'active' && void editor.flush().catch(() => {})),
    [appState, editor],
  );

  // Built once for each editor. Its functions ask for the content when they are called, so they
  // stay current from key to key although the object doesn't change.
  const access = useMemo((): FormTextsAccess<PlanField> => {
    const { saved, seen, shown: content } = editor;
    return {
      subscribe: editor.subscribe,
      textOf: (field) => field.load(content()),
      enter: (field, text) => void editor.edit(field.enter(text), field.key),
      problemOf: (field) => fieldProblem(field, field.load(content()), content()),
      // Judges the text it is given, or the one in the editor if none is given. The saved text and
      // its subject go along, so that what was typed can be told from what the revision already
      // held.
      judge(field, text = field.load(content())) {
        return judgeTyped(field, text, field.load(saved), {
          subject: seen(content()),
          knownSubject: seen(saved),
        });
      },
      countedAt: (field) =>
        isProposed(field.load(content())) ? undefined : field.counted?.(seen(content())),
      toCheck: () => measuredFields(seen(content())),
      order: () => keysInOrder(content()),
    };
  }, [editor]);
  // A save keeps no key away: what comes meanwhile belongs to the next revision.
  const isUnclear = useWorkbenchState(({ readback }) => readback !== null);
  // The selector ignores the state it is given and asks the editor. The store makes it run again
  // after a change, and it causes a new render only when the answer turns.
  const isReadOnly = useStore(editor, () => editor.isReadOnly());
  const { standBy } = useWorkbench();
  const units = useChosenUnits();
  const form = useStoredForm(
    { name: 'plan', onStrong: true, readOnly: isReadOnly || isUnclear, onStoodBy: standBy, units },
    access,
    place,
  );

  const { guide } = form;
  // Whoever was called away goes on in the field that they left.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the page opens.
  useEffect(() => {
    const { content, typedLast } = editor.getState();
    // The field typed in last counts only while changes are pending. Without any, revision 2 opens
    // with no jump, and a revision 1 with an empty ladder opens at its start.
    const goesOnAt = typedLast && isPending(content) ? typedLast : beginningOf(editor.revision);
    if (goesOnAt && !isReadOnly) guide.goTo(goesOnAt);
  }, [guide]);
  // Whoever comes from a run of an older revision sees that one until the current one has opened.
  useEffect(() => {
    // While the revision is read only the wish is not taken, and this runs again when isReadOnly
    // turns false. On opening it runs after the effect above, so its goTo comes second.
    const wanted = isReadOnly ? '' : planEditors.takeWanted();
    if (wanted) guide.goTo(wanted);
  }, [guide, isReadOnly, planEditors]);

  const { profile, revision, plan } = place;
  // The sections are made here and handed to PlanFrame as children. When only PlanFrame renders
  // again, React meets the same elements and can skip them; made inside PlanFrame, they would
  // render with each key.
  return (
    <PlanEditorContext value={editor}>
      <PlanFrame form={form} place={place}>
        <View style={{ gap: 14 }}>
          <PlanLinks place={place} />
          {/* It follows every key, which the revision that counts needn't wait for. */}
          {plan.activeRevisionId !== revision.id && <HistoricalRevision place={place} />}
          {isReadOnly && <TypedBefore place={place} />}
          <OtherDrafts place={place} />
          {/* Above the receipt: whoever pressed for it looks for it here. */}
          <SuggestionSection planId={plan.id} />
          <SavedReceipt place={place} />
          <AboveByNow place={place} />
          <LandsToMeasure place={place} />
          <OldSheets place={place} />
          <OnTheShelf place={place} />
          {plan.status === 'abandoned' && <LdNotice warning>{ABANDONED}</LdNotice>}
          <ServerConnection profile={profile} />
          <EarlierResults place={place} />
          <RevisionHistory place={place} />
          <PlanSection place={place} />
          <StepsSection place={place} />
          {/* Above the fields it would push them away from the thumb with the first key. */}
          {!isReadOnly && <DraftSection />}
          <RunsByStep place={place} />
          <BranchSection />
        </View>
      </PlanFrame>
    </PlanEditorContext>
  );
}

/** What was planned before a maximum was entered or lowered, here or elsewhere, may lie on the bench on paper. */
function AboveByNow({ place }: PlaceProps<'plan'>) {
  // The words are looked at only if the charges give no notice, so one of the two shows at most.
  const notice = useMemo(() => noticeOfCharges(place) || noticeOfWords(place), [place]);
  return (
    <>
      <StandingNotice text={notice} />
      <OtherMaxima place={place} />
    </>
  );
}

/** Until it is measured in the barrel of now. */
function LandsToMeasure({ place }: PlaceProps<'plan'>) {
  const { edit, isReadOnly } = usePlanEditor();
  const { guide } = useFormState();
  const measuredAt = usePlanContent(({ fixedRecipe }) => fixedRecipe.landsMeasuredAt);
  // Another landsMeasuredAt in the form than in the revision means that the question was answered
  // in this draft, so it isn't asked again before the save.
  if (isReadOnly() || measuredAt !== place.revision.fixedRecipe.landsMeasuredAt) return null;
  return (
    <LandsInDoubt onEnter={() => guide.goTo(LANDS_KEY)} place={place}>
      <LdButton compact label="MEASURED: THE SAME AGAIN" onPress={() => edit(keepLands)} />
    </LandsInDoubt>
  );
}

/** Back, and to where the saved revision leaves the phone: what is still being changed isn't in it. */
function PlanLinks({ place: { plan, revision } }: PlaceProps<'plan'>) {
  const { planEditors } = useBench();
  const isPending = useIsPlanPending();
  return (
    <View style={[common.row, { justifyContent: 'space-between' }]}>
      <LdButton
        compact
        label="← WORKSPACE"
        onPress={() => planEditors.leaveFor(workspaceRoute(plan.rifleProjectileProfileId))}
      />
      <LdButton
        compact
        disabled={isPending}
        label="EXPORTS"
        onPress={() => planEditors.leaveFor(exportsRoute(revision))}
      />
    </View>
  );
}

const ABANDONED =
  'ABANDONED PLAN · READ ONLY — return to the Workspace and use the separately confirmed Reactivate action before editing or creating new work.';

const DRAFT_STATUS = {
  idle: 'UNSAVED PLAN CHANGES',
  saving: 'SAVING DRAFT ON THIS PHONE…',
  saved: 'DRAFT ON THIS PHONE · SAVE PLAN TO CONTINUE',
  failed: 'DRAFT SAVE NEEDS ATTENTION',
} as const;

interface PlanFrameProps extends PlaceProps<'plan'> {
  form: FormState;
  children: ReactNode;
}

/** Follows every key, so that the page inside needn't. */
function PlanFrame({ form, place, children }: PlanFrameProps) {
  const { planEditors } = useBench();
  const editor = usePlanEditor();
  // Its own next revision is no other phone's.
  const current = editor.isReadOnly() ? currentInstead(place) : undefined;
  const isLocked = useIsLocked();
  const pending = useIsPlanPending();
  // Without a selector this renders at each change of the store. That also keeps commitHint below
  // up to date, which is a plain call and subscribes to nothing.
  const { content, draft, draftProblem, problem, mendAt, isCommitting } = useStore(editor);
  const hint = editor.commitHint();
  // Whoever was asked for a charge or its limits and wants to change them is led there.
  const wanted = problem ? mendAt || openPowderKey(content) : undefined;
  // What fieldToMend finds in the content comes first, then the field that the editor names in
  // mendAt, then the powder field. An empty mendAt falls through to the last because of the ||.
  const toMend = pending ? (fieldToMend(content) ?? wanted) : undefined;

  /** What leads on when SAVE can't. */
  function otherwise() {
    // A draft that failed comes before a field to mend, since what was typed may not be stored
    // anywhere until the retry works.
    if (draft === 'failed') {
      return { label: 'RETRY SAVE DRAFT', onPress: () => void editor.flush().catch(() => {}) };
    }
    return toMend ? { label: 'SHOW WHERE', onPress: () => form.guide.goTo(toMend) } : undefined;
  }

  async function commit() {
    await editor.commit();
    // Read again from the store: the mendAt of the render is from before the commit, and this
    // closure doesn't see the new one.
    const { mendAt } = editor.getState();
    if (mendAt) form.guide.goTo(mendAt);
  }

  const save = {
    label: isCommitting ? 'SAVING PLAN…' : pending ? 'SAVE PLAN & CONTINUE' : 'PLAN SAVED',
    disabled: isLocked || hint !== '',
    onPress: () => form.check() && void commit(),
  };

  function status(): string {
    // That another revision counts is told first, whatever the draft's state; the state is added
    // only where the content still has changes.
    if (current) {
      const counts = `${revisionName(current, editor.revision).toUpperCase()} OF THIS PLAN COUNTS BY NOW`;
      if (!isPending(content)) return counts;
      return `${counts} · ${draft === 'saved' ? 'WHAT YOU TYPED IS KEPT AT THE TOP OF THIS PAGE' : DRAFT_STATUS[draft]}`;
    }
    // A failed draft is told even when nothing is pending.
    if (pending || draft === 'failed') return DRAFT_STATUS[draft];
    const saved = `REVISION ${editor.revision.revisionNumber} SAVED`;
    // The content can still hold changes although pending is false, and then the line mustn't say
    // that there are none.
    return isPending(content) ? `${saved} · YOUR CHANGES ARE NOT IN IT` : `${saved} · NO UNSAVED CHANGES`;
  }

  return (
    <Form
      bar={{
        // Whoever was typing when another phone saved the plan looks for the reason here.
        save: current
          ? {
              label: 'RETURN TO CURRENT REVISION',
              disabled: isLocked,
              onPress: () => void planEditors.leaveFor(planRoute(current)),
            }
          : save,
        cancel: otherwise(),
        status: [status(), pending && hint].filter(Boolean).join('\n'),
        error: [...new Set([problem, draftProblem])].filter(Boolean).join('\n'),
      }}
      form={form}
    >
      {children}
    </Form>
  );
}
