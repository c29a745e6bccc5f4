import type { PersonalRecord } from '../../document/items/kinds';
import type { Dialogs } from '../../platform/dialogs';
import { settleMeasured, stillToEnter } from '../forms/next-record';
import { draftOf, nameOfForm, type RecordDraft, type RecordSaving } from '../forms/record-form';
import type { RenamedPart } from '../parts/part-questions';
import type { RecordScreenProps } from './record-screen';

/** Whoever fills in another one over a stored record may mean the next. */
export function askWhichIsMeant(
  dialogs: Pick<Dialogs, 'show'>,
  question: Record<'message' | 'cancel', string> &
    Partial<RenamedPart> & {
      add(): void;
      /** With what a bullet weighs, where its owner has said that, too. */
      change(weightGrains?: number, keeps?: readonly string[]): void;
    },
): void {
  const { asNamed, byBothNames } = question;
  dialogs.show({
    title: question.title ?? 'Change it, or add a new one?',
    message: question.message,
    buttons: [
      { label: question.cancel, look: 'cancel' },
      { label: question.other ?? 'ADD A NEW ONE', onPress: question.add },
      ...(asNamed ? [{ label: asNamed.same, onPress: () => question.change(asNamed.weightGrains) }] : []),
      ...(byBothNames
        ? [{ label: byBothNames.same, onPress: () => question.change(undefined, byBothNames.keeps) }]
        : []),
      { label: question.same ?? 'CHANGE IT', onPress: () => question.change(undefined, question.keeps) },
    ],
  });
}

/** The stored record that entries are, or were typed over. */
export const madeOfStored = <Form>({ isStored, recordId, madeOf }: RecordDraft<Form>): string | undefined =>
  isStored ? recordId : madeOf;

interface FormOnScreen<Form, Item extends PersonalRecord> {
  draft: RecordDraft<Form>;
  saving: RecordSaving<Form, Item>;
  screen: Pick<RecordScreenProps, 'dialogs' | 'documents'>;
  emptyForm(previous?: Form, begunFor?: string): Form;
  /** Shows a new record in place of the one on the screen. What else was begun waits beside it. */
  begin(draft: RecordDraft<Form>): void;
  goTo(key: string): void;
}

/** The ways from the entries on the screen to a new record, each with what only their owner can tell of it. */
export function waysToNew<Form extends object, Item extends PersonalRecord>({
  draft,
  saving,
  screen: { dialogs, documents },
  emptyForm,
  begin,
  goTo,
}: FormOnScreen<Form, Item>) {
  /** What only stands in these entries because of the stored record doesn't become a new one's unasked. */
  const settle = (
    next: Form,
    goOnWith: (asNew: RecordDraft<Form>) => void,
    lookThrough?: (asNew: RecordDraft<Form>) => void,
  ) =>
    settleMeasured(
      { ...draft, form: next },
      emptyForm(next),
      saving,
      { dialogs, document: documents.latest() },
      goOnWith,
      lookThrough,
    );

  /** Goes on with these entries in a new record's form. */
  function beginWith(next: Form, then = () => {}) {
    const madeOf = madeOfStored(draft);
    begin({
      ...draftOf(emptyForm(next, saving.begunFor?.(next))),
      form: next,
      madeOf,
      // What was said of the stored record isn't this one's.
      answers: draft.answers?.filter(({ isEntered }) => !isEntered),
    });
    then();
  }

  return {
    beginWith,
    takeAlong: (next: Form) => settle(next, ({ form }) => beginWith(form)),

    /** Stores a new record, or begins it with an answer that has to be drawn and judged before it is saved. */
    save(store: (asNew: RecordDraft<Form>) => void, saveOnceDrawn: () => void): void {
      const question = saving.questionOfNew?.(draft, documents.latest(), { dialogs });
      const isMadeAgain = draft.outcome?.saved === false;
      const goOnWith = (next: Form, toEnter?: string) => {
        const goOn = (asNew: RecordDraft<Form>) => {
          const missing = toEnter ?? stillToEnter(asNew, next, saving, documents.latest());
          // Its field asks about a name that is the stored record's.
          if (
            question ||
            missing ||
            (!isMadeAgain && nameOfForm(asNew.form, saving) === nameOfForm(draft.untouched, saving))
          )
            beginWith(asNew.form, missing ? () => goTo(missing) : saveOnceDrawn);
          else store(asNew);
        };
        settle(next, goOn, ({ form }) => beginWith(form));
      };
      if (question) question(goOnWith);
      else goOnWith(draft.form);
    },
  };
}
