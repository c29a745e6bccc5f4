import { changedFields, type FieldsByMember, withFieldsOf } from '../../document/items/fields';
import { itemsOf, type PersonalItems, withItems } from '../../document/items/items';
import type { PersonalItemRef } from '../../document/items/kinds';
import { notesMet } from '../../document/items/lines';
import type { LocalData } from '../../document/local-data';
import { textOf } from '../../shared/stored-values';
import { type FormTexts, typedIn } from '../../ui/form/fields';

/** What somebody entered in the form of a stored record. */
export interface Entered<Texts> {
  /** What would stand there had nobody entered anything. */
  untouched: Texts;
  form: Texts;
  /** The record's fields in which an entry takes the place of what was entered elsewhere meanwhile. */
  contested: ReadonlySet<string>;
  /** The members of the form whose own values were changed elsewhere once something else had been entered there. */
  overtaken: ReadonlySet<string>;
  /** The form as it stood whenever the record was changed elsewhere: a typed velocity belongs to the charge that it had then. */
  typedBeside: readonly Texts[];
}

interface FormFields {
  fields: FieldsByMember;
  /** See `ENTERED_AS_ONE`. */
  enteredAsOne?: FieldsByMember;
}

/**
 * The entries after the record was changed elsewhere, from what its form said `before` to what it says `now`. What was
 * entered stays, and all else follows: a save must never bring a former charge back.
 */
export function followTexts<Texts extends object>(
  { fields, enteredAsOne = fields }: FormFields,
  entries: Entered<Texts>,
  before: Texts,
  now: Texts,
): Entered<Texts> {
  const { untouched, form, contested, overtaken, typedBeside } = entries;
  const changed = changedFields(enteredAsOne, before, now);
  if (changed.size === 0) return entries;
  const entered = changedFields(enteredAsOne, untouched, form);
  const [arrived, met] = [false, true].map(
    (isEntered) => new Set([...changed].filter((part) => entered.has(part) === isEntered)),
  ) as [Set<string>, Set<string>];
  met.delete('notes');
  const changedMembers = [...changedFields({}, before, now)];
  const [last = untouched] = typedBeside.slice(-1);
  const isEnteredSince = [...changedFields(enteredAsOne, last, form)].some((part) => entered.has(part));
  return {
    untouched: withFieldsOf(enteredAsOne, untouched, now, changed),
    form: {
      ...withFieldsOf(enteredAsOne, form, now, arrived),
      ...notesMet(untouched, now, form),
    },
    contested: new Set([
      ...contested,
      ...changedFields(fields, withFieldsOf(enteredAsOne, form, now, met), form),
    ]),
    overtaken: new Set([
      ...overtaken,
      ...changedMembers.filter((member) => met.has(textOf(enteredAsOne[member] ?? member))),
    ]),
    typedBeside: isEnteredSince ? [...typedBeside, form] : typedBeside,
  };
}

/** The entries once their owner has said which value is right. */
export const withHeard = <Entries extends Pick<Entered<unknown>, 'overtaken'>>(
  entries: Entries,
  key: string,
): Entries => ({ ...entries, overtaken: new Set([...entries.overtaken].filter((each) => each !== key)) });

/** What the record says by now where that was changed after something else had been entered. */
export const changedTo = (now: FormTexts, { overtaken }: Pick<Entered<FormTexts>, 'overtaken'>): FormTexts =>
  Object.fromEntries([...overtaken].map((key) => [key, typedIn(now, key)]));

/** The document as it would be, had the record been saved as it was typed then: what belonged together stands there. */
export const withSavedThen = (
  document: LocalData,
  { kind, id }: PersonalItemRef,
  typed: object,
): LocalData => {
  // What it was made of earlier tells nothing of a value that was only typed then.
  const then = { ...typed, formerRecipes: undefined };
  const items = itemsOf(document, kind).map((item) => (item.id === id ? { ...item, ...then } : item));
  return withItems(document, kind, items as PersonalItems);
};
