import { isSameContent } from '../../shared/same-content';
import { membersOf } from '../../shared/stored-values';
import type { CatalogReferences, ReplacedEntries, RifleProfile } from '../record-types';
import { type AnyLine, readableMembers, textsOfRecord } from './record-lines';

/**
 * What a choice has put in the place of the owner's entries, by what was chosen: undone, they come back. Those that a
 * published part had filled in are nobody's.
 */
export type Replaced = Readonly<Record<string, { own: object; chosen: object; wasPublished?: boolean }>>;

interface Replacing {
  replaced: Replaced;
  catalogReferences: CatalogReferences;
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
  const first = { own: pick(before, members), wasPublished: what in before.catalogReferences };
  const known = { ...(before.replaced[what] ?? first), chosen: pick(after, members) };
  return { ...after, replaced: { ...before.replaced, [what]: known } };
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

/** What the record keeps of that, in its own members: a published part may be taken out long after it was saved. */
export function keptOfReplaced(
  lines: readonly AnyLine[],
  { replaced, catalogReferences }: Replacing,
  blank: object,
): Record<string, ReplacedEntries> | undefined {
  const kept = Object.entries(replaced).flatMap(([role, { own, chosen, wasPublished }]) => {
    const by = catalogReferences[role]?.researchKey;
    const told = lines.filter(({ key }) => key in own);
    const [entered, unentered, published] = [own, blank, chosen].map((texts) => readableMembers(told, texts));
    return !by || wasPublished || isSameContent(entered, unentered)
      ? []
      : [[role, { by, own: entered, chosen: published } as ReplacedEntries] as const];
  });
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

/** The same in its form. Where an older release has put another part since, nothing is known of that. */
export const replacedOfRecord = (
  lines: readonly AnyLine[],
  { replaced, catalogReferences = {} }: Pick<RifleProfile, 'replaced' | 'catalogReferences'>,
): Replaced =>
  Object.fromEntries(
    Object.entries(catalogReferences).flatMap(([role, { researchKey }]) => {
      const { by, ...stored } = membersOf(membersOf(replaced)[role]);
      const [own, chosen] = [membersOf(stored.own), membersOf(stored.chosen)];
      // What was empty before the choice isn’t stored, and is to be empty again.
      const told = lines.filter(({ member }) => member in own || member in chosen);
      const texts = { own: textsOfRecord(told, own), chosen: textsOfRecord(told, chosen) };
      return by === researchKey ? [[role, texts]] : [];
    }),
  );
