import type { PersonalRecord } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { asNamedAlike, withNamesFollowed } from '../parts/part-names';
import { followTexts } from './follow-texts';
import { ownerOf, type RecordDraft, type RecordSaving } from './record-form';

/**
 * The draft beside its record as that is now: another phone may have changed it. What the user entered stays, and every
 * other field follows the record, so that a save writes only what was entered.
 */
export function followRecord<Form extends object, Item extends PersonalRecord>(
  before: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
  document: LocalData,
): RecordDraft<Form> {
  const { record: former, recordId, outcome } = before;
  const record = saving.find(document, recordId);
  if (!former) return newAsKnown(before, saving, document);
  if (record === former) return before;
  if (!record) return outcome?.saved === false ? before : ofNobody(before, saving, document);
  const [known] = asNamedAlike(former, record);
  const [then, now] = [known as Item, record].map((each) => saving.formOf(each, before.form)) as [Form, Form];
  const [untouched, form] = withNamesFollowed(before.untouched, before.form, { ...record, ...now });
  return {
    ...before,
    ...followTexts(saving, { ...before, untouched, form }, then, now),
    record,
    // "Saved" would be said of what nobody finds.
    outcome: isPersonalItemVisible(record) ? outcome : null,
  };
}

function newAsKnown<Form extends object, Item extends PersonalRecord>(
  before: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
  document: LocalData,
): RecordDraft<Form> {
  const asKnown = (each: Form) => saving.newAsKnown?.(each, document) ?? each;
  const form = asKnown(before.form);
  const untouched = asKnown(before.untouched);
  return form === before.form && untouched === before.untouched ? before : { ...before, form, untouched };
}

/** The draft whose record is gone. */
export function ofNobody<Form extends object, Item extends PersonalRecord>(
  draft: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
  document: LocalData,
): RecordDraft<Form> {
  const message = `${ownerOf(draft, saving, document)} was deleted for good while this form was open. Your entries are still here.`;
  return { ...draft, outcome: { saved: false, message } };
}
