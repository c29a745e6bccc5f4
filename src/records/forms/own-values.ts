import type { Dialogs } from '../../platform/dialogs';
import { membersOf, textOf } from '../../shared/stored-values';
import { type FormField, fieldsIn, typedIn } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { factNumber } from '../catalog/facts';
import { inchesOf } from '../catalog/g7-options';
import type { CatalogReferences } from '../record-types';
import { enterText, type FormChange, type RecordSaving } from './record-form';

/** What the owner entered, and what a choice from the catalogue would put there. */
interface OwnValue {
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
function ownValuesReplaced<Form extends object>(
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

const ownValuesText = (values: readonly OwnValue[]): string =>
  [
    'The catalog has other values than you entered. Keep yours if they are of the one that you chose:',
    ...values.map(
      ({ label, own, published }) =>
        `${label}: ${own} (${published ? `published: ${published}` : 'it would be emptied'})`,
    ),
  ].join('\n');

interface Choice<Form> {
  before: Form;
  /** What the choice makes of it. */
  chosen: FormChange<Form>;
  blank: Form;
  /** The fields that say what was chosen. */
  named: readonly string[];
}

/** Takes over what was chosen from the catalogue, once the owner has said whose values count where both have some. */
export function settleOwnValues<Form extends object>(
  { before, chosen, blank, named }: Choice<Form>,
  saving: Pick<RecordSaving<Form, never>, 'lines' | 'enter' | 'identity'>,
  dialogs: Pick<Dialogs, 'show'>,
  take: (change: FormChange<Form>) => void,
): void {
  const fields = fieldsIn(saving.lines).filter(({ key }) => !named.includes(key));
  const own = ownValuesReplaced(fields, { before, after: chosen.form, blank });
  const withOwn = (values: typeof own) =>
    values.reduce((next, { key }) => enterText(next, key, typedIn(before, key), saving).form, chosen.form);
  // What the record is called is its owner's affair always.
  const [name] = saving.identity;
  const asked = own.filter(({ key }) => key !== name);
  const published = { ...chosen, form: withOwn(own.filter(({ key }) => key === name)) };
  if (asked.length === 0) {
    take(published);
    return;
  }
  dialogs.show({
    title: 'Replace what you entered?',
    message: ownValuesText(asked),
    dismissable: true,
    buttons: [
      { label: 'CANCEL', look: 'cancel' },
      { label: 'KEEP MINE', onPress: () => take({ form: withOwn(own) }) },
      { label: 'TAKE THE PUBLISHED', onPress: () => take(published) },
    ],
  });
}
