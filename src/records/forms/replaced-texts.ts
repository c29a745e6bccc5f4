import { isSameContent } from '../../shared/same-content';

/** What a choice has put in the place of the owner's entries, by what was chosen: undone, they come back. */
export type Replaced = Readonly<Record<string, { own: object; chosen: object }>>;

interface Replacing {
  replaced: Replaced;
}

export const pick = <Form extends object, Key extends keyof Form & string>(
  form: Form,
  keys: readonly Key[],
): Pick<Form, Key> => Object.fromEntries(keys.map((key) => [key, form[key]])) as Pick<Form, Key>;

/** The form after a choice, which knows what stood in these members before the first of its kind. */
export function remembering<Form extends Replacing>(
  before: Form,
  after: Form,
  what: string,
  members: readonly (keyof Form & string)[],
): Form {
  const own = before.replaced[what]?.own ?? pick(before, members);
  return { ...after, replaced: { ...before.replaced, [what]: { own, chosen: pick(after, members) } } };
}

/** The blank that a keyboard puts behind a word is nobody’s entry. */
const said = (value: unknown) => (typeof value === 'string' ? value.trim() : value);

/** The form without that choice. What was entered since stays. */
export function undone<Form extends Replacing>(form: Form, what: string): Form {
  const { [what]: known, ...replaced } = form.replaced;
  if (!known) return form;
  const chosen = known.chosen as Partial<Form>;
  const back = Object.entries(known.own).filter(([member]) =>
    isSameContent(said(form[member as keyof Form]), said(chosen[member as keyof Form])),
  );
  return { ...form, ...Object.fromEntries(back), replaced };
}
