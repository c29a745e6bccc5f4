import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { ask, askToDiscard } from '../../core/asking';
import { createBusy } from '../../core/busy';
import type { UnsavedForms } from '../../core/unsaved-forms';
import type { DocumentChange } from '../../document/document-store';
import { findItem } from '../../document/items/items';
import type { PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { withCalledRight, withConfirmed } from '../../records/called-right';
import { hasForm, type TypedOver } from '../../records/form-requests';
import { NAMED_IN_LOAD, renamedInLoad } from '../../records/forms/renamed-in-load';
import { pick } from '../../records/forms/replaced-texts';
import {
  isAnyEntered,
  type SaveAnswer,
  withAnswerFollowed,
  withAnswers,
} from '../../records/forms/save-answers';
import { withPartCalled } from '../../records/parts/renamed-part';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { settleRifle } from '../../records/rifle/settle-rifle';
import { askWhichIsMeant } from '../../records/screens/new-record-ways';
import { settleRounds } from '../../reloading/book/settle-rounds';
import { errorText } from '../../shared/error-text';
import { makeId } from '../../shared/ids';
import { numberOr } from '../../shared/stored-values';
import type { FieldProblem, FormLine } from '../../ui/form/fields';
import { useEvent } from '../../ui/use-event';
import {
  baselineOf,
  documentsThen,
  type Entries,
  editedItem,
  editorFieldsChanged,
  entriesToKeep,
  followItem,
  heardEntries,
  keptEntries,
  otherRecordQuestion,
  overtakenEntries,
  renamedIn,
  untouched,
  withEntry,
  withoutLostEntries,
} from '../edit/edit-form';
import type { Draft } from '../edit/fields';
import { withItemAnew, withItemBack } from '../edit/outlived-item';
import { withEntries } from '../edit/update-item';

export interface ItemEditing {
  data: LocalData;
  target: PersonalItemRef;
  /** Saves the change to the newest document; fails with a sentence when it isn't stored. */
  onSave(change: (current: LocalData) => LocalData, saved: PersonalItemRef): void | Promise<void>;
  onDismiss(): void;
  /** Leads to the record's own form, which begins a new one of what was typed over it. */
  onOpenForm(target: PersonalItemRef, typedOver?: TypedOver): void;
  dialogs: Dialogs;
  unsavedForms: UnsavedForms;
}

/** The load as it was typed. What was emptied is to be found out anew. */
function typedLoad(data: LocalData, target: PersonalItemRef, draft: Entries['draft']): LoadProfile {
  const typed = editedItem(data, target, draft)?.typed;
  const [bulletWeightGrains, powderChargeGrains] = [typed?.bulletWeightGrains, typed?.powderChargeGrains].map(
    (value) => numberOr(value, 0),
  );
  return { ...typed, bulletWeightGrains, powderChargeGrains } as LoadProfile;
}

/** The rifle as it was typed. An emptied length is none. */
function typedRifle(data: LocalData, target: PersonalItemRef, draft: Entries['draft']): RifleProfile {
  const typed = editedItem(data, target, draft)?.typed;
  return { ...typed, barrelLengthMm: numberOr(typed?.barrelLengthMm, 0) } as RifleProfile;
}

/** The document with the item as it was last there, and that item once it was deleted for good elsewhere. */
function useLastKnown(document: LocalData, target: PersonalItemRef) {
  const stored = findItem(document, target);
  const [last, setLast] = useState(stored);
  if (stored && stored !== last) setLast(stored);
  const deleted = stored ? undefined : last;
  const data = useMemo(
    () => (deleted ? withItemBack(document, target, deleted) : document),
    [document, target, deleted],
  );
  return { data, deleted };
}

const CHANGED_MEANWHILE =
  'Another phone has changed this item since you pressed save. Look at it once more, and save again.';

/** What the user typed into one item, from its opening until it is saved or given up. */
export function useItemEditor({
  data: document,
  target,
  onSave,
  onDismiss,
  onOpenForm,
  dialogs,
  unsavedForms,
}: ItemEditing) {
  const [answers, setAnswers] = useState<readonly SaveAnswer[]>([]);
  const answered = useMemo(() => withAnswers(answers), [answers]);
  const { data, deleted } = useLastKnown(answered(document), target);
  const keptAs = `cabinet ${target.kind} ${target.id}`;
  const [kept] = useState(() => keptEntries(data, target, unsavedForms.read(keptAs)));
  const [known, setEntries] = useState<Entries>(() => kept ?? untouched(baselineOf(data, target)));
  const entries = followItem(data, target, known);
  if (entries !== known) setEntries(entries);
  const { baseline, draft, typedBeside, enteredOver } = entries;
  const [error, setError] = useState('');
  /** The form before each field last said something else: a choice that comes back has its value again. */
  const [earlier] = useState(() => new Map<string, Draft>());
  /** The name under which the owner has said that the entries are this item's. */
  const [meantAs, setMeantAs] = useState<string>();
  const [underWay] = useState(createBusy);
  const doing = useStore(underWay);
  /** An answer that comes once the editor is closed is about something that is no longer there. */
  const open = useRef(true);
  useEffect(() => {
    open.current = true;
    return () => {
      open.current = false;
    };
  }, []);
  /** Given up or kept for later, nobody has answered anything. */
  function unanswered(known: Entries): Entries {
    if (answers.length === 0) return known;
    const [before, after] = [document, data].map((each) => baselineOf(each, target)) as [Draft, Draft];
    const entered = { untouched: known.baseline, form: known.draft };
    const { untouched, form } = withAnswerFollowed(entered, after, before, NAMED_IN_LOAD);
    return { ...known, baseline: { ...untouched, ...pick(before, NAMED_IN_LOAD) }, draft: form };
  }
  const unsaved = unanswered(entries);
  const changed = editorFieldsChanged(unsaved.baseline, draft) || isAnyEntered(answers);
  const answer = useEvent((given: SaveAnswer) => setAnswers([...answers, given]));
  useEffect(() => {
    if (open.current) unsavedForms.keep(keptAs, entriesToKeep(unsaved));
  }, [unsavedForms, keptAs, unsaved]);

  /** Nothing that was entered is waiting any more. */
  function close() {
    open.current = false;
    unsavedForms.keep(keptAs, null);
    onDismiss();
  }

  /** Runs one action at a time; its failure is told beside the form, which stays as it is. */
  async function run(
    what: 'save' | 'action',
    action: () => void | Promise<void>,
    fallback: string,
  ): Promise<boolean> {
    const isDone = await underWay.run(what, async () => {
      setError('');
      try {
        await action();
        return true;
      } catch (failure) {
        setError(errorText(failure, fallback));
        return false;
      }
    });
    return isDone === true && open.current;
  }

  /** The entries are another record: its own form asks what else of this one holds for that. */
  function addAnew() {
    const record = findItem(withEntries(data, target, entries), target);
    if (record) onOpenForm(target, { record, taken: close });
  }

  const itemNow = useEvent(() => findItem(data, target));
  /** What was asked and answered is of the item as it stood then: one that was changed elsewhere meanwhile is judged anew. */
  function store(settled: DocumentChange) {
    const judged = findItem(data, target);
    return storeAs(target, (current) => {
      if (itemNow() !== judged) throw new Error(CHANGED_MEANWHILE);
      return withEntries(settled(current), target, entries);
    });
  }

  async function storeAs(saved: PersonalItemRef, change: DocumentChange) {
    const isSaved = await run(
      'save',
      async () => {
        // An entry that can't stand is told here, before the storage is asked.
        change(data);
        await onSave((current) => change(answered(current)), saved);
      },
      'This item could not be saved.',
    );
    if (isSaved) close();
  }

  return {
    /** With the item as it was, if it was deleted for good meanwhile. */
    data,
    isDeleted: deleted !== undefined,
    /** What a batch, shot or session is tied to doesn't go along to another one. */
    canSave: !deleted || hasForm(target.kind),
    isChanged: changed,
    baseline,
    draft,
    overtakenIn: (lines: readonly FormLine[]) => overtakenEntries(target, entries, lines),
    documentsThen: useMemo(
      () => documentsThen(data, target, { typedBeside, enteredOver }),
      [data, target, typedBeside, enteredOver],
    ),
    /** What was entered before the app ended is back. */
    isResumed: kept !== null && changed,
    error,
    busy: doing !== null,
    saving: doing === 'save',

    enter(key: string, entered: string) {
      const before = earlier.get(key);
      if (entered !== draft[key]) earlier.set(key, draft);
      const isOtherName = (NAMED_IN_LOAD as string[]).includes(key);
      if (isOtherName) setAnswers([]);
      setEntries((current) => ({
        ...(isOtherName ? unanswered(current) : current),
        draft: withEntry(data, target, current.draft, key, entered, before),
      }));
      setError('');
    },

    hear: (key: string, isGivenUp: boolean) =>
      setEntries((current) => heardEntries(target, current, key, isGivenUp)),

    asked: { answers, answer },
    /** Parts that may only have got another name, which is asked before anything beside them is judged. */
    renamedParts: () =>
      target.kind === 'load' && !deleted && draft.name === baseline.name
        ? NAMED_IN_LOAD.flatMap((member) => {
            const over = (enteredOver ?? baseline)[member] ?? '';
            return renamedInLoad(data, target.id, member, typedLoad(data, target, draft), over) ?? [];
          })
        : [],

    /** With the doubts that were answered by keeping what stands there. */
    save(doubts: readonly string[]) {
      if (deleted) {
        const anew = { ...target, id: makeId(target.kind) };
        const answeredAnew = withCalledRight(anew, doubts);
        void storeAs(anew, (current) => answeredAnew(withItemAnew(current, anew, deleted, entries)));
        return;
      }
      const rest = withoutLostEntries(data, target, entries);
      if (rest) {
        setEntries(rest.entries);
        setError(
          `You had entered ${rest.told}, and that value was removed elsewhere since. Add it on the Parts page if it is right; save again for the rest.`,
        );
        return;
      }
      const answered = withCalledRight(target, doubts);
      const storeWith = (settled: DocumentChange) => store((current) => answered(settled(current)));
      const saves: Partial<Record<PersonalItemKind, () => void>> = {
        rifle: () => settleRifle(dialogs, data, typedRifle(data, target, draft), storeWith),
        load: () => settleRounds(dialogs, data, typedLoad(data, target, draft), storeWith),
      };
      const save = saves[target.kind] ?? (() => void store(answered));
      const { name } = draft;
      const renamed = meantAs === name ? undefined : renamedIn(data, target, draft);
      if (renamed) {
        askWhichIsMeant(dialogs, {
          ...renamed,
          cancel: 'KEEP EDITING',
          add: addAnew,
          change(weightGrains, keeps) {
            setMeantAs(name);
            if (keeps) void storeWith(withConfirmed(keeps));
            else if (weightGrains) void storeWith(withPartCalled(target.id, name ?? '', weightGrains));
            else save();
          },
        });
        return;
      }
      const question = otherRecordQuestion(data, target, baseline, draft);
      const another = hasForm(target.kind) ? { label: 'ADD A NEW ONE', onPress: addAnew } : undefined;
      if (!question || meantAs === name) save();
      else
        ask(dialogs, { ...question, another }, () => {
          setMeantAs(name);
          save();
        });
    },

    /** Says beside the button why nothing was saved, where a field that can't stand is to blame. */
    refuse(problems: readonly FieldProblem[]) {
      setError(problems.find(({ mayStand }) => !mayStand)?.message ?? '');
    },

    requestDismiss() {
      if (underWay.getState()) return;
      if (!changed) {
        close();
        return;
      }
      askToDiscard(dialogs, () => {
        if (open.current && !underWay.getState()) close();
      });
    },

    /** For actions that concern the record as it is stored. */
    runOnSaved(action: () => void | Promise<void>) {
      if (underWay.getState()) return;
      if (changed) {
        dialogs.show({
          title: 'Save or discard your edits first',
          message: 'These record actions apply to the saved item. Your current edits are still in this form.',
        });
        return;
      }
      run('action', action, 'This action could not be completed. Try again.');
    },
  };
}
