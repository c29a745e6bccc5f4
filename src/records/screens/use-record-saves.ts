import type { DocumentChange } from '../../document/document-store';
import { withFieldsOf } from '../../document/items/fields';
import type { PersonalRecord } from '../../document/items/kinds';
import { makeId } from '../../shared/ids';
import { membersOf, textOf } from '../../shared/stored-values';
import type { FormState } from '../../ui/form/form-state';
import { withCalledRight, withConfirmed } from '../called-right';
import { followRecord } from '../forms/follow-record';
import { isMeant, isOtherRecord } from '../forms/next-record';
import {
  draftOfRecord,
  nameOfForm,
  ownerOf,
  type RecordDraft,
  type RecordSaving,
  seenFrom,
} from '../forms/record-form';
import type { SaveAnswer } from '../forms/save-answers';
import { saveDraft } from '../forms/save-record';
import { withPartCalled } from '../parts/renamed-part';
import { withRifleBack } from '../put-away';
import { askWhichIsMeant, madeOfStored, type waysToNew } from './new-record-ways';
import type { RecordScreenProps } from './record-screen';
import { useAfterDrawing } from './use-after-drawing';
import { usePartQuestion } from './use-part-question';

/** How a save is meant. */
interface SaveWay {
  /** What solutions go on with: this record, what they have, or this one only where no other is in use. */
  use: 'this' | 'former' | 'this if free';
  /** Goes elsewhere once it is stored. */
  then?: () => void;
}

export const AND_USE: SaveWay = { use: 'this' };
export const AS_IT_IS: SaveWay = { use: 'this if free' };

interface FormToSave<Form extends object, Item extends PersonalRecord> {
  draft: RecordDraft<Form>;
  saving: RecordSaving<Form, Item>;
  /** Its documents have what was answered so far. */
  screen: RecordScreenProps;
  form: FormState;
  toNew: ReturnType<typeof waysToNew<Form, Item>>;
  setDraft(draft: RecordDraft<Form>): void;
  change(form: Form): void;
  /** The owner has said that the entries are the stored record's. */
  keepMeant(): void;
  answer(given: SaveAnswer): void;
  /** Shows what the save has made of the draft. */
  show(draft: RecordDraft<Form>): void;
  onSaved(): void;
}

/** The way from a save button to the record, with what is asked before. */
export function useRecordSaves<Form extends object, Item extends PersonalRecord>({
  draft,
  saving,
  screen,
  form,
  toNew,
  setDraft,
  change,
  keepMeant,
  answer,
  show,
  onSaved,
}: FormToSave<Form, Item>) {
  const { kind } = saving;
  const { documents, dialogs } = screen;

  /** Whether the entries can be saved; if not, the user is told why. What can be mended at once is, and the save begins `again`. */
  function isComplete(way: SaveWay, again: (way: SaveWay) => void): boolean {
    const isLeaving = way.then !== undefined;
    const refusal = saving.refusal(draft.form, seenFrom(draft, saving, documents.latest()), isLeaving);
    if (!refusal) return form.check();
    const { title, message, rifleToRestore: id } = refusal;
    const restoreAndSave = () => {
      if (!id) return;
      answer({ change: withRifleBack(id) });
      again(way);
    };
    dialogs.show({
      title,
      message,
      buttons: id
        ? [
            { label: 'KEEP EDITING', look: 'cancel' },
            { label: 'RESTORE IT AND SAVE', onPress: restoreAndSave },
          ]
        : [{ label: 'OK', onPress: () => void form.check() }],
    });
    return false;
  }

  const questionOfNew = () => saving.questionOfNew?.(draft, documents.latest(), screen);

  function storeAnswered(way: SaveWay): void {
    if (isComplete(way, saveAnswered)) store(draft, way);
  }
  const saveAnswered = useAfterDrawing(storeAnswered);
  const saveAgain = useAfterDrawing(save);
  const saveAsNewAgain = useAfterDrawing(saveAsNew);

  const asksForPart = usePartQuestion({ dialogs, answers: draft.answers ?? [], answer, save });
  /** Where more was typed over, it is the next record rather than another name for a part. */
  function renamedParts() {
    const parts = (draft.isStored && saving.renamedParts?.(draft, documents.latest())) || [];
    return parts.filter(({ member }) => {
      const form = { ...draft.form, [member]: membersOf(draft.untouched)[member] };
      return !isOtherRecord({ ...draft, form }, saving);
    });
  }

  function save(way: SaveWay) {
    if (asksForPart(renamedParts(), way)) return;
    const renamed = draft.isStored ? saving.renamed?.(draft, documents.latest()) : undefined;
    const isOther = renamed !== undefined || isOtherRecord(draft, saving);
    const question = isOther || !draft.isStored ? questionOfNew() : undefined;
    if (!question && !isComplete(way, saveAgain)) return;
    function goOn() {
      if (!question) store(draft, way);
      else
        question((next, toEnter) => {
          change(next);
          if (toEnter) form.guide.goTo(toEnter);
          else saveAnswered(way);
        });
    }
    if (!isOther || isMeant(draft, saving)) {
      goOn();
      return;
    }
    askWhichIsMeant(dialogs, {
      message: [
        `These fields belong to “${ownerOf(draft, saving, documents.latest())}”. CHANGE IT puts your entries in its place; ADD A NEW ONE leaves it as it is.`,
        saving.renamedAlong?.(draft, documents.latest()),
      ]
        .filter(Boolean)
        .join(' '),
      ...renamed,
      cancel: 'KEEP EDITING',
      // Whoever only corrects one on the way elsewhere keeps what is in use; a new one counts as it would have on the page.
      add: () => saveAsNewOne(way.use === 'former' ? { ...way, ...AS_IT_IS } : way),
      change(weightGrains, keeps) {
        keepMeant();
        if (keeps) answer({ change: withConfirmed(keeps) });
        if (weightGrains)
          answer({ change: withPartCalled(draft.recordId, nameOfForm(draft.form, saving), weightGrains) });
        // What rests on the stored record couldn't be judged before.
        if (question) goOn();
        else saveAnswered(way);
      },
    });
  }

  const saveAsNewOne = (way: SaveWay) =>
    toNew.save(
      (asNew) => store(asNew, way),
      () => saveAnswered(way),
    );

  function saveAsNew(): void {
    if (questionOfNew() || isComplete(AS_IT_IS, saveAsNewAgain)) saveAsNewOne(AS_IT_IS);
  }

  function completing(unsaved: RecordDraft<Form>): RecordDraft<Form> {
    const noted = unsaved.isStored ? undefined : saving.completes?.(unsaved.form, documents.latest());
    if (!noted) return unsaved;
    const known = draftOfRecord(noted, saving);
    // A unit alone says nothing of the value that was noted.
    const said = Object.entries(unsaved.form).filter(([key, text]) => key !== 'unit' && textOf(text).trim());
    const entered = new Set(said.map(([key]) => textOf(saving.fields[key as keyof Form])));
    return { ...known, form: withFieldsOf(saving.fields, known.form, unsaved.form, entered) };
  }

  function store(begun: RecordDraft<Form>, way: SaveWay) {
    const unsaved = completing(begun);
    const goOn = ({ change, form = unsaved.form }: { change?: DocumentChange; form?: Form }) =>
      storeWith(change, { ...unsaved, form }, way);
    if (saving.settle) saving.settle(unsaved, documents.latest(), screen, goOn);
    else goOn({});
  }

  function storeWith(settled: DocumentChange | undefined, unsaved: RecordDraft<Form>, way: SaveWay) {
    // Behind a dialog, or over a new name, the entries were judged beside what another phone has changed since.
    const followed = followRecord(unsaved, saving, documents.latest());
    if (followed.record !== unsaved.record) {
      setDraft(followed);
      saveAnswered(way);
      return;
    }
    const id = unsaved.recordId || makeId(saving.idPrefix);
    const answered = withCalledRight({ kind, id }, form.calledRight());
    const withAnswers: DocumentChange = (document) => answered(settled?.(document) ?? document);
    // By an answer, a load may fit its rifle that didn't when the button was pressed.
    const own = { ...unsaved, recordId: madeOfStored(unsaved) ?? madeOfStored(draft) ?? '' };
    const isOtherUsed = way.use === 'this if free' && saving.usedInstead?.(own, documents.latest());
    const keepsUse = way.use === 'former' || Boolean(isOtherUsed);
    const saved = saveDraft({ ...unsaved, recordId: id }, saving, documents, keepsUse, withAnswers);
    if (saved.outcome === unsaved.outcome) {
      // What the storage refused as a new record stays where it was typed: another one may have been begun already.
      if (draft.isStored === unsaved.isStored) setDraft(saved);
      return;
    }
    if (!saved.outcome?.saved) {
      show(saved);
      return;
    }
    onSaved();
    show(saved);
    if (!way.then) return;
    way.then();
    // The form, which says so, is out of sight.
    if (saved.newUse) screen.showStatus(saved.newUse.said);
  }

  return { save, saveAsNew };
}
