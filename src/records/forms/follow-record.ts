import { changedFields, withFieldsOf } from '../../document/items/fields';
import type { PersonalRecord } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { notesMet } from '../../document/items/lines';
import type { LocalData } from '../../document/local-data';
import { textOf } from '../../shared/stored-values';
import { asNamedAlike, withNamesFollowed } from '../part-names';
import { fieldsOfKind } from '../record-fields';
import { nameOfForm, type RecordDraft, type RecordSaving } from './record-form';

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
  if (!record) return outcome?.saved === false ? before : ofNobody(before, saving);
  const now = saving.formOf(record);
  const [known] = asNamedAlike(former, record);
  const [untouched, form] = withNamesFollowed(before.untouched, before.form, { ...record, ...now });
  const renamed = { ...before, untouched, form };
  const alone = followingAlone(saving, renamed, known, record);
  const draft = withAlone(renamed, Object.values(alone), now);
  const changed = changedFields(
    fieldsOfKind(saving.kind) ?? {},
    { ...known, ...membersIn(record, Object.keys(alone) as (keyof Item)[]) },
    record,
  );
  // "Saved" would be said of what nobody finds.
  const followed = { ...draft, record, outcome: isPersonalItemVisible(record) ? outcome : null };
  if (changed.size === 0) return followed;

  const entered = changedFields(saving.fields, draft.untouched, draft.form);
  const arrived = new Set([...changed].filter((field) => !entered.has(field)));
  const contested = [...changed].filter((field) => entered.has(field) && field !== 'notes');
  return {
    ...followed,
    form: {
      ...withFieldsOf(saving.fields, draft.form, now, arrived),
      ...notesMet(draft.untouched, now, draft.form),
    },
    untouched: withFieldsOf(saving.fields, draft.untouched, now, changed),
    contested: new Set([...draft.contested, ...contested]),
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

/** The members that follow the record beside entries in the rest of their field, with their place in the form. */
function followingAlone<Form, Item extends PersonalRecord>(
  { kind, followsAlone = [], foundAnew = [] }: RecordSaving<Form, Item>,
  { form, untouched }: RecordDraft<Form>,
  known: PersonalRecord,
  record: Item,
): { readonly [member: string]: keyof Form & string } {
  const fields = fieldsOfKind(kind) ?? {};
  const found = foundAnew.filter(([, key]) => form[key] === untouched[key]);
  const members = found.map(([member]) => member);
  const others = changedFields(fields, { ...known, ...membersIn(record, members) }, record);
  // A charge that was changed elsewhere has its own velocity, and none that fits the one that is typed here.
  const isFieldTheSame = found.every(([member]) => !others.has(textOf(fields[member])));
  return {
    ...Object.fromEntries(followsAlone.map((key) => [key, key])),
    ...(isFieldTheSame && Object.fromEntries(found)),
  };
}

const membersIn = <Holder extends object>(holder: Holder, keys: readonly (keyof Holder)[]): Partial<Holder> =>
  Object.fromEntries(keys.map((key) => [key, holder[key]])) as Partial<Holder>;

function withAlone<Form>(
  draft: RecordDraft<Form>,
  followsAlone: readonly (keyof Form & string)[],
  now: Form & object,
): RecordDraft<Form> {
  const { form, untouched } = draft;
  if (followsAlone.length === 0) return draft;
  const isEntered = (key: keyof Form) => form[key] !== untouched[key];
  const followed = followsAlone.filter((key) => !isEntered(key));
  return {
    ...draft,
    form: { ...form, ...membersIn(now, followed) },
    untouched: { ...untouched, ...membersIn(now, followsAlone) },
  };
}

/** The draft whose record is gone. */
export function ofNobody<Form extends object, Item extends PersonalRecord>(
  draft: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
): RecordDraft<Form> {
  const message = `${nameOfForm(draft.untouched, saving)} was deleted for good while this form was open. Your entries are still here.`;
  return { ...draft, outcome: { saved: false, message } };
}
