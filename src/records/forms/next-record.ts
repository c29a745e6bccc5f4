import { changedFields, type FieldsByMember } from '../../document/items/fields';
import type { PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { textOf } from '../../shared/stored-values';
import { listed } from '../../shared/words';
import { fieldProblem, fieldsIn, typedIn } from '../../ui/form/fields';
import { isOwnNote, ownNote } from '../app-notes';
import { shortened } from '../charges/noted-rounds';
import {
  draftOf,
  type Measured,
  nameOfForm,
  ownerOf,
  type RecordDraft,
  type RecordSaving,
} from './record-form';

// What is typed over a stored record may be the next one: whether it is, and what goes along with it.

/** Whether nobody could tell the entries from the stored record, were they a new one. */
export const isNamesake = <Form, Item extends PersonalRecord>(
  { form, untouched }: RecordDraft<Form>,
  { identity, toldApartBy = identity[0] }: RecordSaving<Form, Item>,
): boolean => [...identity, toldApartBy].every((key) => form[key] === untouched[key]);

/**
 * Whether the record would give way to what seems to be another one. Whoever opened the record may give it another name,
 * or correct the rest; with both, or with two things replaced that it is made of, it may as well be the next one. Whoever
 * finds it still there after a save corrects one thing at a time; and nobody makes the very same thing again under another name. What the record lacked for a solution, and what the app has filled in, only
 * completes it.
 */
export function isOtherRecord<Form extends object, Item extends PersonalRecord>(
  { form, untouched, entered, isStored, hasStayed = false }: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
): boolean {
  const { fields, facts = [], identity, madeOf = [], goesWithThat = [], remeasured = {} } = saving;
  if (!isStored) return false;
  const replaced = Object.entries(form).filter(([key, now]) => {
    const [before, text] = [untouched[key as keyof Form], now].map((value) => textOf(value).trim());
    return before && text && before !== text;
  });
  const isReplaced = (member: string) => replaced.some(([key]) => key === member);
  const told = hasStayed ? [...madeOf, ...goesWithThat] : madeOf;
  if (told.filter(isReplaced).length > 1) return true;
  if (!hasStayed) {
    const isSaid = ([key]: [string, unknown]) =>
      isReplaced(key) || (entered.has(key) && !facts.some((fact) => fact.key === key));
    const said = { ...untouched, ...Object.fromEntries(Object.entries(form).filter(isSaid)) };
    return isReplaced(identity[0]) && changedFields(fields, untouched, said).size > 1;
  }
  if (saving.isNext?.(form, untouched)) return true;
  const isWhole = madeOf.length > 0 && madeOf.every((member) => textOf(untouched[member]).trim() !== '');
  if (isWhole && isReplaced(identity[0]) && changedFields(fields, untouched, form).size === 1) return false;
  const others = { ...untouched, ...Object.fromEntries(replaced) };
  const changed = [...changedFields(fields, untouched, others)];
  const following = changed.flatMap((field) => remeasured[field] ?? []);
  return identity.some(isReplaced) || changed.filter((field) => !following.includes(field)).length > 1;
}

/** Whether the owner has said that this is the stored record. With one more name it may be the next one after all. */
export const isMeant = <Form, Item extends PersonalRecord>(
  { form, meantAs }: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
): boolean => meantAs === nameOfForm(form, saving);

/** The fields in which the user has entered something, also where that is what stood there. */
export function enteredFields<Form extends object>(
  { form, untouched, entered }: RecordDraft<Form>,
  fields: FieldsByMember,
): Set<string> {
  const isLeft = ([member, before]: [string, unknown]) =>
    !entered.has(member) || textOf(before).trim() === '';
  return changedFields(fields, Object.fromEntries(Object.entries(untouched).filter(isLeft)), form);
}

/** What was noted of one tool, setting or part is hardly true of the next. */
export const notesOfIt = ({ notes }: { notes: string }): Measured<{ notes: string }> => ({
  told: isOwnNote(notes) ? `the notes “${shortened(ownNote(notes))}”` : 'what the app has noted there',
  members: ['notes'],
});

/** What stands in the form only because it was measured for the stored record, were the entries another one. */
export function measuredElsewhere<Form extends object, Item extends PersonalRecord>(
  { form, untouched, entered, outcome }: RecordDraft<Form>,
  { measured }: RecordSaving<Form, Item>,
  document: LocalData,
): readonly Measured<Form>[] {
  // One that was deleted meanwhile is made again.
  if (outcome?.saved === false) return [];
  const isLeft = (member: keyof Form & string) => !entered.has(member) && form[member] === untouched[member];
  return (measured?.(form, untouched, document) ?? []).filter(
    ({ members: [member] }) => member && textOf(form[member]).trim() !== '' && isLeft(member),
  );
}

/** The same entries for a new record, without these. One that was deleted meanwhile is made again. */
export function asNewRecord<Form extends object, Item extends PersonalRecord>(
  { form, untouched, isStored, recordId, outcome, openedBeside }: RecordDraft<Form>,
  blank: Form,
  { ofAnother }: Pick<RecordSaving<Form, Item>, 'ofAnother'>,
  without: readonly Measured<Form>[] = [],
): RecordDraft<Form> {
  const emptied = without.flatMap(({ members }) => members.map((member) => [member, '']));
  const own: Form = { ...form, ...Object.fromEntries(emptied) };
  // What no field shows goes with the values that it was said of.
  const next = outcome?.saved !== false && ofAnother?.(own, untouched, isStored ? recordId : '');
  return { ...draftOf(blank), form: next || own, openedBeside };
}

/** The field that a new record can't do without, and that stands empty because its text was the stored one's. */
export function stillToEnter<Form extends object, Item extends PersonalRecord>(
  { form }: RecordDraft<Form>,
  former: Form,
  saving: RecordSaving<Form, Item>,
  document: LocalData,
): string | undefined {
  const subject = saving.judgedBeside?.({ form, recordId: '' }, document) ?? form;
  const emptied = fieldsIn(saving.lines).filter(({ key }) => typedIn(former, key) && !typedIn(form, key));
  return emptied.find((field) => fieldProblem(field, '', subject))?.key;
}

/**
 * Makes a new record of the entries, once the owner has said whether it has the same zero, or its charge the same velocity. Some of
 * several values may be the same: given `lookThrough`, they can go through them first.
 */
export function settleMeasured<Form extends object, Item extends PersonalRecord>(
  draft: RecordDraft<Form>,
  blank: Form,
  saving: RecordSaving<Form, Item>,
  { dialogs, document }: { dialogs: Pick<Dialogs, 'show'>; document: LocalData },
  goOnWith: (asNew: RecordDraft<Form>) => void,
  lookThrough?: (asNew: RecordDraft<Form>) => void,
): void {
  const measured = measuredElsewhere(draft, saving, document);
  const asNew = (without: typeof measured = []) => asNewRecord(draft, blank, saving, without);
  if (measured.length === 0) {
    goOnWith(asNew());
    return;
  }
  const values = listed(measured.map(({ told }) => told));
  const isInClicks = saving.facts?.some(
    ({ key }) => key && measured.some(({ members }) => members.includes(key)),
  );
  const harm = isInClicks ? ' If not, it would give wrong clicks.' : '';
  const message = `You entered ${values} for “${ownerOf(draft, saving, document)}”. Is that true of the new one, too?${harm}`;
  const look = lookThrough && measured.length > 1 ? () => lookThrough(asNew()) : undefined;
  askWhetherSame(dialogs, message, (isSame) => goOnWith(asNew(isSame ? [] : measured)), look);
}

/** Only their owner knows whether values of the stored record hold for the next one. */
export const askWhetherSame = (
  dialogs: Pick<Dialogs, 'show'>,
  message: string,
  goOn: (isSame: boolean) => void,
  lookThrough?: () => void,
): void =>
  dialogs.show({
    title: 'The same for the new one?',
    message,
    dismissable: true,
    buttons: [
      { label: 'NO, LEAVE IT EMPTY', onPress: () => goOn(false) },
      ...(lookThrough ? [{ label: 'LOOK THROUGH IT FIRST', onPress: lookThrough }] : []),
      { label: 'YES, KEEP IT', onPress: () => goOn(true) },
    ],
  });
