import { changedFields, type FieldsByMember, withFieldsOf } from '../../document/items/fields';
import { itemsOf, type PersonalItems, withItems } from '../../document/items/items';
import type { PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import { notesMet } from '../../document/items/lines';
import type { LocalData } from '../../document/local-data';
import { type FormLine, type FormTexts, fieldsIn, typedIn } from '../../ui/form/fields';
import type { Overtaken } from '../../ui/form/overtaken';
import { BELONGS_TO } from '../join/record-fields';

/** What somebody entered in the form of a stored record. */
export interface Entered<Texts> {
  /** What would stand there had nobody entered anything. */
  untouched: Texts;
  form: Texts;
  /**
   * What was changed elsewhere once something else had been entered there, each by what is entered as one. It ends with its
   * owner's answer: what they have just decided is no news to them, on any phone.
   */
  overtaken: ReadonlySet<string>;
  /** The form as it stood whenever the record was changed elsewhere: a typed velocity belongs to the charge that it had then. */
  typedBeside: readonly Texts[];
  /**
   * What the record said when another thing was entered in place of its own, such as a bullet: what belonged to that one may
   * still stand in the form, though the record names a third one by now.
   */
  enteredOver?: Texts | undefined;
}

interface FormFields {
  kind: PersonalItemKind;
  fields: FieldsByMember;
  /** See `ENTERED_AS_ONE`. */
  enteredAsOne?: FieldsByMember;
}

/** These entries, and what was found out of the things that they name. */
const withBelongings = (kind: PersonalItemKind, entries: ReadonlySet<string>): Set<string> => {
  const belongings = Object.entries(BELONGS_TO[kind] ?? {}).filter(([, named]) => entries.has(named));
  return new Set([...entries, ...belongings.map(([each]) => each)]);
};

/**
 * The entries after the record was changed elsewhere, from what its form said `before` to what it says `now`. What was
 * entered stays, and all else follows: a save must never bring a former charge back.
 */
export function followTexts<Texts extends object>(
  { kind, fields, enteredAsOne = fields }: FormFields,
  entries: Entered<Texts>,
  before: Texts,
  now: Texts,
): Entered<Texts> {
  const { untouched, form, overtaken, typedBeside, enteredOver = untouched } = entries;
  const changed = changedFields(enteredAsOne, before, now);
  if (changed.size === 0) return entries;
  const entered = changedFields(enteredAsOne, untouched, form);
  const kept = withBelongings(kind, entered);
  const arrived = new Set([...changed].filter((part) => !kept.has(part)));
  const met = [...changed].filter((part) => kept.has(part) && part !== 'notes');
  const [last = untouched] = typedBeside.slice(-1);
  const isEnteredSince = [...changedFields(enteredAsOne, last, form)].some((part) => entered.has(part));
  return {
    untouched: withFieldsOf(enteredAsOne, untouched, now, changed),
    form: {
      ...withFieldsOf(enteredAsOne, form, now, arrived),
      ...notesMet(untouched, now, form),
    },
    overtaken: new Set([...overtaken, ...met]),
    typedBeside: isEnteredSince ? [...typedBeside, form] : typedBeside,
    enteredOver: kept.size > entered.size ? enteredOver : undefined,
  };
}

/** What stood in the form and in the record earlier, beside which entries are judged, too. */
export const textsThen = <Texts>({
  typedBeside,
  enteredOver,
}: Pick<Entered<Texts>, 'typedBeside' | 'enteredOver'>): { texts: Texts; wasSaved: boolean }[] => [
  ...typedBeside.map((texts) => ({ texts, wasSaved: false })),
  ...(enteredOver ? [{ texts: enteredOver, wasSaved: true }] : []),
];

/** The record's fields in which a save takes the place of what was entered elsewhere meanwhile, and nobody was asked. */
export const fieldsReplaced = <Texts extends object>(
  { fields, enteredAsOne = fields }: FormFields,
  { untouched, form, overtaken }: Entered<Texts>,
): Set<string> => changedFields(fields, withFieldsOf(enteredAsOne, form, untouched, overtaken), form);

const entryOf = ({ fields, enteredAsOne = fields }: FormFields, key: string): string => {
  const entry = enteredAsOne[key] ?? key;
  return typeof entry === 'string' ? entry : key;
};

/**
 * The entries once their owner has said which one is right. What was entered together is so together, and what belongs to
 * it goes with it: `isGivenUp` where the record has the right one.
 */
export function withHeard<Texts extends object, Entries extends Entered<Texts>>(
  saving: FormFields,
  entries: Entries,
  key: string,
  isGivenUp: boolean,
): Entries {
  const { fields, enteredAsOne = fields, kind } = saving;
  const { untouched, form, overtaken, enteredOver } = entries;
  const heard = withBelongings(kind, new Set([entryOf(saving, key)]));
  const isThing = heard.size > 1;
  // Whoever keeps a thing says nothing yet of what is left of the former one; whoever keeps a value has answered for that.
  const settled = isThing && !isGivenUp ? new Set<string>() : heard;
  return {
    ...entries,
    form: isGivenUp ? withFieldsOf(enteredAsOne, form, untouched, heard) : form,
    overtaken: new Set([...overtaken].filter((each) => !heard.has(each))),
    enteredOver: enteredOver && withFieldsOf(enteredAsOne, enteredOver, untouched, settled),
  };
}

/**
 * What to ask because the record was changed after something else had been entered, each entry once. `told` names the texts
 * of a form where these say too little. What belongs to another entry is asked about only where both have that.
 */
export function overtakenIn<Texts extends object>(
  saving: FormFields,
  { untouched, form, overtaken }: Pick<Entered<Texts>, 'untouched' | 'form' | 'overtaken'>,
  lines: readonly FormLine[],
  told: (texts: Texts) => FormTexts = (texts) => texts,
): Overtaken[] {
  const [now, here] = [told(untouched), told(form)];
  const keysOf = (entry: string) =>
    fieldsIn(lines).flatMap(({ key }) => (entryOf(saving, key) === entry ? key : []));
  const isOther = (entry = '') =>
    overtaken.has(entry) &&
    keysOf(entry).some((key) => typedIn(now, key).trim() !== typedIn(here, key).trim());
  return [...overtaken].flatMap((entry) => {
    const keys = keysOf(entry);
    const textsOf = (texts: FormTexts) => keys.map((key) => typedIn(texts, key));
    return keys.length === 0 || isOther(BELONGS_TO[saving.kind]?.[entry])
      ? []
      : { keys, now: textsOf(now), here: textsOf(here) };
  });
}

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
