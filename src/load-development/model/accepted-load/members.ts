/*
 * Checks and normalises the single values of a recipe before they are stored. Text is trimmed and
 * refused, not cut, when it is too long; components are rebuilt from their known members. A
 * quantity is compared with the tested one, then built anew from its entered text. A Measure
 * carries the units and wording for one kind of quantity, so that the same functions serve the
 * charge and the lengths.
 */
import { textOf } from '../../../shared/stored-values';
import type { AcceptedComponentSource } from '../records/outcome-types';
import { canonicalDecimalCompare } from '../values/decimals';
import { COMPONENT_LENGTH, TEXT_LENGTH } from '../values/field-rules';
import type { DevelopmentVariable } from '../values/quantity';
import {
  createCanonicalDevelopmentQuantity,
  type DevelopmentQuantity,
  isSameUnit,
  semanticOf,
} from '../values/quantity';

// The rules for the single members of an accepted load.

export function acceptedText(value: unknown, label: string, maximumLength: number): string {
  const text = textOf(value).trim();
  if (!text) throw new Error(`${label} is required.`);
  // Counted after trimming, and a text of exactly the maximum length still passes.
  if (text.length > maximumLength) throw new Error(`${label} is too long.`);
  return text;
}

/** May be empty. */
export function acceptedNotes(value: unknown, maximumLength = TEXT_LENGTH): string {
  const text = textOf(value).trim();
  if (text.length > maximumLength) throw new Error('Accepted-load notes are too long.');
  return text;
}

/** `name` is what the component is, such as "Powder". */
export function acceptedComponent(source: AcceptedComponentSource, name: string): AcceptedComponentSource {
  const required = (value: string, member: string) =>
    acceptedText(value, `${name} ${member}`, COMPONENT_LENGTH);
  if (source.kind === 'free_text') {
    return { kind: 'free_text', label: required(source.label, 'description') };
  }
  // Copied member by member, so anything else on the source is dropped. Key, version and label are
  // required; an empty manufacturer or model becomes null.
  return {
    kind: 'catalog',
    catalogKey: required(source.catalogKey, 'catalog key'),
    catalogVersion: required(source.catalogVersion, 'catalog version'),
    label: required(source.label, 'catalog label'),
    manufacturer: acceptedNotes(source.manufacturer, COMPONENT_LENGTH) || null,
    model: acceptedNotes(source.model, COMPONENT_LENGTH) || null,
  };
}

/** What a component is called, however that is spaced and capitalised. */
export const wordsOf = (label: string): string => label.trim().replace(/\s+/g, ' ').toLowerCase();

interface Measure {
  variable: DevelopmentVariable;
  name: string;
  /** Names the whole entry, where that says more than the name. */
  label: string;
  units: readonly string[];
  unitRule: string;
}

const lengthMeasure = (variable: DevelopmentVariable, name: string): Measure => ({
  variable,
  name,
  label: name,
  units: ['mm', 'in', 'thou'],
  unitRule: 'mm, in, or thou',
});

export const COAL = lengthMeasure('coal_mm', 'COAL');
export const CBTO = lengthMeasure('cbto_mm', 'CBTO');
export const JUMP = lengthMeasure('jump_thousandths_in', 'Jump');

const POWDER_CHARGE: Measure = {
  variable: 'powder_charge_grains',
  name: 'Powder charge',
  label: 'Exact powder charge and unit',
  units: ['gr', 'g', 'mg'],
  unitRule: 'gr, g, or mg',
};

type Given = DevelopmentQuantity | null | undefined;

export function acceptedPowderCharge(given: Given, tested: DevelopmentQuantity | null): DevelopmentQuantity {
  const charge = acceptedQuantity(POWDER_CHARGE, given, tested);
  if (!charge) throw new Error(`${POWDER_CHARGE.label} is required.`);
  // This bound is for the charge alone, as lengths go through acceptedQuantity without it. Zero is
  // refused along with negative values.
  if (canonicalDecimalCompare(charge.canonicalDecimal, '0') <= 0) {
    throw new Error('Powder charge must be greater than zero.');
  }
  return charge;
}

/** The value that was tested, else the given one, which must not differ from it. */
export function acceptedQuantity(
  measure: Measure,
  given: Given,
  tested: DevelopmentQuantity | null,
): DevelopmentQuantity | null {
  // Compared only where both exist. With 41.5 gr tested, an entry of 41.6 gr throws and a missing
  // one gives 41.5 gr; where the test left the value open, the entry is used.
  if (given && tested && !isSameQuantity(given, tested)) {
    throw new Error(
      `${measure.name} differs from the selected test point. Save a separate manual load for a changed recipe.`,
    );
  }
  // Where both exist they are equal by now, and the tested one goes first so that the load keeps
  // its entered text.
  const quantity = tested ?? given;
  return quantity ? exactQuantity(measure, quantity) : null;
}

/**
 * The entered text doesn't count, and nothing is converted: 1 g and 1000 mg differ here.
 */
function isSameQuantity(a: DevelopmentQuantity, b: DevelopmentQuantity): boolean {
  return a.semantic === b.semantic && isSameUnit(a.unit, b.unit) && a.canonicalDecimal === b.canonicalDecimal;
}

/**
 * The canonical value is worked out again instead of being believed: an entered text of 41.5
 * beside a canonical 41.6 throws. The unit is trimmed and put in lower case before it is looked
 * up, so " GR " is stored as gr.
 */
function exactQuantity(
  { variable, name, label, units, unitRule }: Measure,
  { semantic, enteredText, canonicalDecimal, ...entered }: DevelopmentQuantity,
): DevelopmentQuantity {
  const unit = entered.unit.trim().toLowerCase();
  if (semantic !== semanticOf(variable) || !unit) {
    throw new Error(`${label} has an invalid semantic or unit.`);
  }
  if (!units.includes(unit)) throw new Error(`${name} unit must be ${unitRule}.`);
  const exact = createCanonicalDevelopmentQuantity({ enteredText, unit, variable });
  if (!exact || exact.canonicalDecimal !== canonicalDecimal) {
    throw new Error(`${label} must contain one exact base-10 value.`);
  }
  return exact;
}
