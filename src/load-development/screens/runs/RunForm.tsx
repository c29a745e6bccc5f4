/*
 * Joins one run's editor to the general form: it tells the form how to read, enter, judge and
 * order the run's fields, and puts save, discard and a status line in the bar. The editor's store
 * holds both the saved run and the draft, and what is drawn here comes from narrow selectors on
 * it, so a key that changes none of their answers draws nothing anew. The access object reads the
 * store at the moment of each call and is rebuilt when the place, the step or the planned powder
 * changes, not for typing. While changes are pending and the pane is shown, the platform's back
 * button is held.
 */
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { askToDiscard } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { SOMETHING_ELSE } from '../../../records/charges/counted-as';
import { Form, useStoredForm } from '../../../ui/form/Form';
import type { FormTextsAccess } from '../../../ui/form/form-state';
import { usePaneShown } from '../../../ui/PersistentRecordPane';
import { useEvent } from '../../../ui/use-event';
import { isOnlyNameOf } from '../../model/evidence/remarks';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { isUnsaved, overtakenFields, toSettle, unconfirmedText, withEntries } from '../../run-editor/draft';
import {
  type EditorField,
  fieldDoubt,
  keysInOrder,
  notesOfBoxes,
  savedFields,
} from '../../run-editor/fields';
import type { RunEditor } from '../../run-editor/run-editor';
import type { Places } from '../../workbench/place';
import { orReleased } from '../../workflow/released-rounds';
import { bulletOfAll, countedBesideWords, runWordsDoubt } from '../../workflow/run-words';
import { useBench, useIsLocked, useWorkbench, useWorkbenchState } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { usePlannedPowder } from '../written-words';
import { RunBody } from './RunBody';
import { RunEditorContext, useSaveButton } from './run-context';
import { useHeldRounds } from './use-held-rounds';

const OVERTAKEN = 'Another phone saved something else meanwhile: see the top of this page before you save.';

interface RunFormProps {
  editor: RunEditor;
  place: Places['run'];
  step: DevelopmentStep;
}

export function RunForm({ editor, place, step }: RunFormProps) {
  const { alert, platform } = useCore();
  const { standBy, isStoodBy } = useWorkbench();
  const isLocked = useIsLocked();
  const isUnread = useWorkbenchState(({ readback }) => readback !== null);
  const isShown = usePaneShown();
  const isSaving = useStore(editor, (state) => state.isSaving);
  const problem = useStore(editor, (state) => state.problem);
  const unsaved = useStore(editor, ({ content }) => isUnsaved(content));
  // Reduced to a yes or no inside the selector, since the list of fields itself would be a new
  // value each time.
  const isOvertaken = useStore(editor, ({ content }) => overtakenFields(content).length > 0);
  const left = useStore(editor, (state) => state.left);
  const unconfirmed = useStore(editor, ({ content }) => unconfirmedText(content));
  const isPending = useStore(editor, editor.isPending);
  // The function that add returns takes the handler off again when nothing is pending any more,
  // the pane is hidden or the form goes away.
  useEffect(() => {
    if (!isPending || !isShown) return undefined;
    return platform.backButton.add(() => {
      // Read when the button is pressed, so the message names what is to be settled then.
      // Returning true reports the press as handled, which keeps the user on this run.
      alert('Keep your run changes', `${toSettle(editor.getState().content)} Nothing has been discarded.`);
      return true;
    });
  }, [isPending, isShown, platform, alert, editor]);

  const { sayOf: sayOfRounds } = useHeldRounds(place);
  const sayOf = useEvent(sayOfRounds);
  const { rounds: planned } = usePlannedPowder();
  const bullet = useMemo(() => bulletOfAll(step, place.profile), [step, place.profile]);
  const access = useMemo((): FormTextsAccess<EditorField> => {
    // Read at each call: a content kept from the time the access was made would answer with old
    // text.
    const now = () => editor.getState().content;
    // The new text is judged against the run with the whole draft applied, so it is compared with
    // what else was typed and not just with what was saved. Words that somebody stood by raise no
    // doubt of their own, but the check for released rounds is still made, and it gets both the
    // saved and the typed run.
    const wordsDoubt = (text: string, { key }: EditorField) => {
      const typed = withEntries(now());
      const doubt = isStoodBy(text) ? undefined : runWordsDoubt({ ...place, step, run: typed }, text, key);
      return orReleased(doubt, { ...place, step, run: now().run }, typed, text, key);
    };
    return {
      subscribe: editor.subscribe,
      textOf: (field) => field.load(now()),
      enter: (field, text) => editor.edit(field.enter(text)),
      problemOf: (field) => field.problemIn(now()),
      // What the entry was typed over, where the draft noted it. A field without such a note
      // answers with what it loads now.
      before: ({ key, load }) => now().draft.entries[key]?.over ?? load(now()),
      judge: (field, text) => fieldDoubt(field, now(), wordsDoubt, text),
      // No count is offered for a text that is merely a name of the step, nor where nothing is
      // counted beside the words.
      countedAt({ key, load }) {
        if (isOnlyNameOf(step, load(now()))) return undefined;
        const counted = countedBesideWords(planned, now(), key, bullet);
        // The assertion holds because leads is handed out in the branch where counted is set.
        const leads = () => void sayOf(counted!.pointIds);
        return (
          counted && {
            ...counted,
            otherwise: { label: SOMETHING_ELSE, answers: [{ label: SOMETHING_ELSE, keeps: [], leads }] },
          }
        );
      },
      // The notes of boxes come before the saved fields, and both are gathered from the content as
      // it stands when the check runs.
      toCheck: () => [...notesOfBoxes(now()), ...savedFields(now())],
      order: () => keysInOrder(now()),
    };
  }, [editor, place, step, isStoodBy, planned, bullet, sayOf]);
  // Whoever shoots on while a save runs goes on typing: that waits for the next one.
  const form = useStoredForm(
    { name: 'run', onStrong: true, readOnly: isUnread, onStoodBy: standBy, units: useChosenUnits() },
    access,
  );

  const { stages } = useBench();
  const wantedKey = useStore(stages, ({ fieldKey }) => fieldKey);
  const { guide } = form;
  // A field asked for from elsewhere is passed on to the form's own guide. The results view
  // listens to that guide and opens the test point the field is at.
  useEffect(() => {
    if (!wantedKey) return;
    stages.arrive();
    guide.goTo(wantedKey);
  }, [wantedKey, stages, guide]);

  const save = useSaveButton(editor, form);
  // The first that applies wins: saving, then fields to correct, then a save from another phone,
  // then unsaved changes. With nothing unsaved but something unconfirmed the value is false, so
  // the bar shows the unconfirmed text alone and doesn't call the run saved.
  const status = isSaving
    ? 'Saving run changes…'
    : left.length > 0
      ? `Correct or empty before leaving: ${left.map(({ name }) => name).join('; ')}`
      : isOvertaken
        ? OVERTAKEN
        : unsaved
          ? 'Unsaved changes · save before leaving this run.'
          : unconfirmed === '' && 'Run saved on this phone. Server sync is shown in the header.';
  return (
    <RunEditorContext value={editor}>
      <Form
        bar={{
          save,
          cancel:
            unsaved || unconfirmed !== ''
              ? {
                  label: 'DISCARD',
                  disabled: isLocked || isSaving,
                  // Discarding is handed over as a callback, for the question to come first. It is
                  // also offered when nothing is unsaved but something is still unconfirmed.
                  onPress: () => askToDiscard(platform.dialogs, editor.discard),
                }
              : undefined,
          status: [status, unconfirmed].filter(Boolean).join('\n'),
          error: problem,
        }}
        form={form}
      >
        <RunBody place={place} step={step} />
      </Form>
    </RunEditorContext>
  );
}
