/*
 * Turns the components and quantities of an accepted load into the server's form and back. Reading
 * back is strict: unknown kinds, extra members and disagreeing numbers throw an error that begins
 * with the caller's label. The way back isn't a full mirror, since a catalogue entry's version,
 * manufacturer and model aren't sent.
 */
import type { AcceptedComponentSource } from '../../model/records/outcome-types';
import { readDecimal, writeDecimal } from '../../model/values/decimals';
import { COMPONENT_LENGTH } from '../../model/values/field-rules';
import { isDevelopmentUuid, stableDevelopmentUuid } from '../../model/values/ids';
import type { DevelopmentQuantity, DevelopmentVariable } from '../../model/values/quantity';
import { exactKeys, optionalText, record, text, uuid } from '../field-checks';
import { type CanonicalQuantity, localQuantity, type SeatingBasis } from '../quantities';

// The members of an accepted load: how they are sent, and how they are read back.

/** The server knows catalogue entries by ids of its own kind. */
const catalogId = (catalogKey: string, catalogVersion: string): string =>
  isDevelopmentUuid(catalogKey)
    ? catalogKey.trim().toLowerCase()
    : stableDevelopmentUuid(`accepted-load-catalog|${catalogKey}|${catalogVersion}`);

export function sentComponent(component: AcceptedComponentSource) {
  const { kind, label } = component;
  // The label carries the full wording, so no manufacturer is split from it.
  if (kind === 'free_text') return { kind, manufacturer: null, label };
  return { kind, catalogId: catalogId(component.catalogKey, component.catalogVersion), label };
}

export function restoredAcceptedComponent(value: unknown, label: string): AcceptedComponentSource {
  const sent = record(value, label);
  // Called only within a branch, so an unsupported kind is reported before a bad label.
  const words = () => text(sent.label, `${label} label`, COMPONENT_LENGTH);
  if (sent.kind === 'catalog') {
    // An extra member is refused, not dropped; even a manufacturer is one here.
    exactKeys(sent, ['kind', 'catalogId', 'label'], label);
    // The key is now the id that was sent, and the version a fixed marker, as neither original can
    // be read from it.
    return {
      kind: 'catalog',
      catalogKey: uuid(sent.catalogId, `${label} catalog ID`),
      catalogVersion: 'canonical-owner-restore-v1',
      label: words(),
      manufacturer: null,
      model: null,
    };
  }
  if (sent.kind === 'free_text') {
    exactKeys(sent, ['kind', 'manufacturer', 'label'], label);
    const manufacturer = optionalText(sent.manufacturer, `${label} manufacturer`, COMPONENT_LENGTH);
    // Manufacturer "A" with label "B" gives "A B". A null one reads as empty, and trimming leaves
    // just "B".
    return { kind: 'free_text', label: `${manufacturer} ${words()}`.trim() };
  }
  throw new Error(`${label} has an unsupported source kind.`);
}

/** Keeps what was typed, decimal comma and all. */
export function sentQuantity(
  { canonicalDecimal, enteredText, unit }: DevelopmentQuantity,
  basis: SeatingBasis | null = null,
): CanonicalQuantity {
  const sentUnit = unit.toLowerCase();
  // The precision counts typed decimals, trailing zeros too: "42,50" gives 2 and "42" gives 0.
  return {
    canonicalValue: canonicalDecimal,
    canonicalUnit: sentUnit,
    enteredValue: enteredText,
    enteredUnit: sentUnit,
    displayPrecision: enteredText.split(/[.,]/)[1]?.length ?? 0,
    basis,
  };
}

/** Refuses a load whose typed charge isn't the one that it was made with. */
export function restoredAcceptedQuantity(
  value: unknown,
  variable: DevelopmentVariable,
  label: string,
): DevelopmentQuantity {
  const quantity = localQuantity(value, variable, label);
  const { canonicalValue } = record(value, label);
  const decimal = readDecimal(text(canonicalValue, `${label} canonical value`));
  // Writing the decimal anew puts it in the form of canonicalDecimal, so the two can be compared
  // as texts. A value that can't be read as a decimal fails with the same sentence.
  if (decimal && writeDecimal(decimal) === quantity.canonicalDecimal) return quantity;
  throw new Error(`${label} entered and canonical decimal values disagree.`);
}
