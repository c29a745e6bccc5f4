import { membersOf, textOf } from '../../shared/stored-values';
import { type FormField, typedIn } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { factNumber } from '../catalog/facts';
import { inchesOf } from '../catalog/g7-options';
import type { CatalogReferences } from '../record-types';
import { isSameCartridge } from '../same-cartridge';

/** What the owner entered, and what a choice from the catalogue would put there. */
export interface OwnValue {
  key: string;
  label: string;
  own: string;
  published: string;
}

function isSame(one: string, other: string): boolean {
  const [a, b] = [one, other].map(readTypedNumber);
  return a === null || b === null ? one.trim() === other.trim() || isSameCartridge(one, other) : a === b;
}

/** What a form has of the catalogue's items, as it writes it. */
const publishedIn = (references: CatalogReferences): string[] =>
  Object.values(references).flatMap(({ canonicalName, manufacturer, model, variant, publishedFacts }) => [
    canonicalName,
    manufacturer,
    `${model} ${variant}`,
    ...publishedFacts.flatMap(({ value }) => {
      const [word = ''] = textOf(value).toLowerCase().split('-');
      return [
        textOf(value),
        word,
        textOf(inchesOf(factNumber(value))),
        textOf(value).replace(/^1\s*:\s*/, ''),
      ];
    }),
  ]);

/**
 * The owner's own values that a choice from the catalogue would replace. What was published of the former choice goes with
 * it, as does what an empty form says.
 */
export function ownValuesReplaced<Form extends object>(
  fields: readonly Pick<FormField, 'key' | 'label'>[],
  { before, after, blank }: Readonly<Record<'before' | 'after' | 'blank', Form>>,
): OwnValue[] {
  const published = publishedIn((membersOf(before).catalogReferences ?? {}) as CatalogReferences);
  return fields.flatMap(({ key, label }) => {
    const [own, now] = [typedIn(before, key), typedIn(after, key)];
    const isOwn = !isSame(own, typedIn(blank, key)) && !published.some((text) => isSame(text, own));
    return isOwn && !isSame(own, now) ? [{ key, label, own, published: now }] : [];
  });
}

/** What to ask before they are. */
export const ownValuesText = (values: readonly OwnValue[]): string =>
  [
    'The catalog has other values than you entered. Keep yours if they are of the one that you chose:',
    ...values.map(
      ({ label, own, published }) =>
        `${label}: ${own} (${published ? `published: ${published}` : 'it would be emptied'})`,
    ),
  ].join('\n');
