import { partKind } from '../../records/catalog/categories';
import { isClickOfRifle, SCOPE_CLICK, specificationName } from '../../records/catalog/facts';
import { isCode } from '../../records/parts/components';
import { namedMeasureDoubt } from '../../records/plausible/named-measure';
import { ABOUT } from '../../records/record-words';
import { isRecord, listOf, type Stored, textOf } from '../../shared/stored-values';
import { spaced } from '../../shared/words';
import { numberProblem } from '../../ui/form/fields';
import { parseEditorNumber } from '../../ui/form/typed-number';
import { type EditField, text } from './fields';
import { besidePublished, clickOf } from './judged-fields';

const YES = ['true', 'yes', 'y', 'ja', '1'];
const NO = ['false', 'no', 'n', 'nee', '0'];

const specificationsOf = ({ values }: Stored): Stored[] => listOf(values).filter(isRecord);

/** Its place in the list would tell nothing: another page or phone may have removed the one before it. */
const keysOf = ({ fieldKey }: Stored) => ({
  value: `componentValue.${textOf(fieldKey)}`,
  unit: `componentUnit.${textOf(fieldKey)}`,
});

/** What stands before the text of this field when that is told, also once its value is gone: "Weight 140", "Weight in gr". */
export function nameOfSpecification(key: string): string | undefined {
  const [, part, fieldKey] = /^component(Value|Unit)\.(.+)/.exec(key) ?? [];
  return fieldKey && specificationName({ fieldKey }) + (part === 'Unit' ? ' in' : '');
}

/** The specification values of a component: for each, its value and its unit side by side. */
export function specificationFields(component: Stored): EditField[][] {
  return specificationsOf(component).map((specification) => {
    const keys = keysOf(specification);
    const value = text(keys.value, specificationName(specification), undefined, {
      hint: `Origin: ${isClickOfRifle(specification) ? 'the form of its rifle' : spaced(textOf(specification.origin))}`,
      keyboard: typeof specification.value === 'number' ? 'decimal' : undefined,
      doubt: (typed, part) =>
        namedMeasureDoubt(
          `${partKind(textOf(component.categoryCode))} ${specificationName(specification)}`,
          typed,
          textOf(part[keys.unit]),
        ),
      doubtAmong: besidePublished(ABOUT.component, keys.unit, specificationName(specification)),
      load: () => textOf(specification.value),
      read: (typed) => readValue(typed, specification),
    });
    const isClick = specification.fieldKey === SCOPE_CLICK.fieldKey;
    return [
      isClick ? clickOf(value, keys.unit) : value,
      text(keys.unit, 'Unit', undefined, {
        load: () => textOf(specification.unit),
        read: (typed) => typed.trim() || null,
      }),
    ];
  });
}

/** A value stays what it was: a number, a yes or no, or a text. What only looks like a number becomes a text. */
function readValue(typed: string, specification: Stored): unknown {
  const name = specificationName(specification);
  if (typeof specification.value === 'number') {
    return isCode(typed) ? typed.trim() : parseEditorNumber(typed, name);
  }
  if (typeof specification.value !== 'boolean') return typed;
  const word = typed.trim().toLowerCase();
  if (YES.includes(word)) return true;
  if (NO.includes(word)) return false;
  throw new Error(`${name} must be Yes or No.`);
}

/** Puts the values that were read back into the component's list, each in its own place. */
export function readSpecifications(read: Stored, component: Stored): Stored {
  const { categoryCode, name, manufacturer, model, partNumber, notes } = read;
  const values = specificationsOf(component).map((specification) => {
    const keys = keysOf(specification);
    return { ...specification, value: read[keys.value], unit: read[keys.unit] };
  });
  return { categoryCode, name, manufacturer, model, partNumber, notes, values };
}

export function specificationProblem({ values }: Stored): string | undefined {
  const keys = new Set<string>();
  for (const specification of listOf(values) as Stored[]) {
    const fieldKey = textOf(specification.fieldKey);
    if (!fieldKey.trim()) return 'Component value field is required.';
    if (keys.has(fieldKey)) return `Component value '${fieldKey}' appears more than once.`;
    keys.add(fieldKey);
    const problem =
      typeof specification.value === 'number' &&
      numberProblem(specification.value, specificationName(specification));
    if (problem) return problem;
  }
  return undefined;
}

/** Only a value that changed gets a new time. */
export function stampSpecifications(edited: Stored, stored: Stored, at: string): Stored {
  const known = new Map(
    specificationsOf(stored).map((specification) => [specification.fieldKey, specification]),
  );
  const values = (listOf(edited.values) as Stored[]).map((specification) => {
    const before = known.get(specification.fieldKey);
    const isSame =
      before &&
      ['value', 'unit', 'label'].every(
        (member) => (before[member] ?? null) === (specification[member] ?? null),
      );
    return isSame ? before : { ...specification, updatedAt: at };
  });
  return { ...edited, values };
}
