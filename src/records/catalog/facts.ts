import { numberOrNull, textOf } from '../../shared/stored-values';
import { capitalized, spaced } from '../../shared/words';
import type { CatalogFact } from './catalog-types';

type RankedMember = 'contextKey' | 'velocityBandKey' | 'selectionRole' | 'valueKind' | 'verificationStatus';

/** One of the catalogue's, or of a record's copy. */
type RankedFact = Pick<CatalogFact, RankedMember | 'fieldKey' | 'value'>;

/** What makes one published fact better than another of the same field: the first difference decides. */
const PREFERENCES: readonly [member: RankedMember, bestFirst: readonly unknown[]][] = [
  ['contextKey', ['default']],
  ['velocityBandKey', ['all']],
  ['selectionRole', ['published_default', 'research_preferred', 'working']],
  ['valueKind', ['published']],
  ['verificationStatus', ['verified', 'unverified', 'disputed']],
];

/** The best fact published for a field; of equally good ones the first. */
export function findCatalogFact<Fact extends RankedFact>(
  facts: readonly Fact[],
  fieldKey: string,
): Fact | null {
  let best: Fact | null = null;
  for (const fact of facts) {
    if (fact.fieldKey === fieldKey && (!best || isBetter(fact, best))) best = fact;
  }
  return best;
}

function isBetter(fact: RankedFact, other: RankedFact): boolean {
  for (const [member, bestFirst] of PREFERENCES) {
    const difference = rank(fact[member], bestFirst) - rank(other[member], bestFirst);
    if (difference !== 0) return difference < 0;
  }
  return false;
}

function rank(value: unknown, bestFirst: readonly unknown[]): number {
  const position = bestFirst.indexOf(value);
  return position < 0 ? bestFirst.length : position;
}

/** What the catalogue calls a field: "barrel.length_mm" is the "length mm". */
export const factName = (fieldKey: string): string => spaced(fieldKey.slice(fieldKey.lastIndexOf('.') + 1));

type Specification = Partial<Record<'label' | 'fieldKey' | 'unit', unknown>>;

/** Under which a typed scope keeps the click that its rifle has. */
export const SCOPE_CLICK = { fieldKey: 'scope.click_value', label: 'Confirmed click value' } as const;

/** It is stored as confirmed and measured, and nobody may have done either: the rifle's form just holds it. */
export const isClickOfRifle = ({ fieldKey, label }: Specification): boolean =>
  fieldKey === SCOPE_CLICK.fieldKey && label === SCOPE_CLICK.label;

/** What a specification of a part is called. The catalogue's own come without a label but their key. */
export function specificationName(specification: Specification): string {
  if (isClickOfRifle(specification)) return 'Click value';
  const { label, fieldKey, unit } = specification;
  const [given, key] = [textOf(label), textOf(fieldKey)];
  if (given && given !== key) return given;
  const name = factName(key).replace(/\b(bc|g1|g7)\b/g, (code) => code.toUpperCase());
  const end = ` ${textOf(unit)}`;
  const told = name.endsWith(end) ? name.slice(0, -end.length) : name;
  return capitalized(told);
}

/** A value of any kind in words: lists and records as the catalogue holds them. */
export function formatCatalogValue(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** A published value as a number, also when it was published as text. */
export function factNumber(value: unknown): number | null {
  return typeof value === 'number' || typeof value === 'string' ? numberOrNull(value) : null;
}

interface HasFacts {
  facts: readonly RankedFact[];
}

/** The number published under the first of these fields that has one. */
export function catalogFactNumber({ facts }: HasFacts, ...fieldKeys: string[]): number | undefined {
  for (const fieldKey of fieldKeys) {
    const number = factNumber(findCatalogFact(facts, fieldKey)?.value);
    if (number !== null) return number;
  }
  return undefined;
}

/** The text published under the first of these fields that has one. */
export function catalogFactText({ facts }: HasFacts, ...fieldKeys: string[]): string | undefined {
  for (const fieldKey of fieldKeys) {
    const value = findCatalogFact(facts, fieldKey)?.value ?? '';
    const text = typeof value === 'object' ? '' : String(value).trim();
    if (text) return text;
  }
  return undefined;
}
