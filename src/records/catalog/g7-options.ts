import { roundTo } from '../../shared/numbers';
import { compareText } from '../../shared/text-order';
import { METRES_PER_FOOT, MM_PER_INCH, velocityText } from '../../shared/units';
import type { PublishedFact } from '../record-types';
import type { CatalogFact } from './catalog-types';
import { factNumber } from './facts';

const LARGEST_G7 = 2;
/** One published G7 coefficient, with the velocities it holds for. */
export interface PublishedG7Option {
  factKey: string;
  value: number;
  unit: string | null;
  contextKey: string;
  velocityBandKey: string;
  velocityMinMps: number | null;
  velocityMaxMps: number | null;
  /** Valid at every velocity; any other value the user must choose themselves. */
  isUniversal: boolean;
}

type G7Fact = CatalogFact | PublishedFact;

/** The G7 values that a projectile publishes, the universal ones first. G1 values are never among them. */
export function listPublishedG7Options(facts: readonly G7Fact[]): PublishedG7Option[] {
  const options = facts.flatMap((fact, position) => publishedG7Option(fact, position) ?? []);
  return options.sort(
    (a, b) =>
      Number(b.isUniversal) - Number(a.isUniversal) ||
      compareNumbers(a.velocityMinMps ?? -Infinity, b.velocityMinMps ?? -Infinity) ||
      compareNumbers(a.velocityMaxMps ?? Infinity, b.velocityMaxMps ?? Infinity) ||
      compareText(a.factKey, b.factKey),
  );
}

/** A difference won't do: that of two infinities isn't a number. */
function compareNumbers(a: number, b: number): number {
  return a === b ? 0 : a < b ? -1 : 1;
}

function publishedG7Option(fact: G7Fact, position: number): PublishedG7Option | undefined {
  const value = factNumber(fact.value);
  if (
    fact.fieldKey !== 'projectile.bc_g7' ||
    (fact.valueKind || 'published') !== 'published' ||
    (fact.selectionRole || 'published_default') !== 'published_default' ||
    value === null ||
    value <= 0 ||
    value > LARGEST_G7
  ) {
    return undefined;
  }
  const contextKey = fact.contextKey?.trim() || 'default';
  const velocityBandKey = fact.velocityBandKey?.trim() || 'all';
  const velocityMinMps = finiteOrNull(fact.velocityMinMps);
  const velocityMaxMps = finiteOrNull(fact.velocityMaxMps);
  return {
    factKey: factKeyOf(fact) || `${fact.fieldKey}:${contextKey}:${velocityBandKey}:${position}`,
    value,
    unit: typeof fact.unit === 'string' ? fact.unit : null,
    contextKey,
    velocityBandKey,
    velocityMinMps,
    velocityMaxMps,
    isUniversal: velocityBandKey === 'all' && velocityMinMps === null && velocityMaxMps === null,
  };
}

function factKeyOf(fact: G7Fact): string {
  return ('factKey' in fact ? fact.factKey : (fact as CatalogFact).key)?.trim() ?? '';
}

function finiteOrNull(value: unknown): number | null {
  return Number.isFinite(value) ? (value as number) : null;
}

export function universalPublishedG7Option(options: readonly PublishedG7Option[]): PublishedG7Option | null {
  return options.find((option) => option.isUniversal) ?? null;
}

const holdsAt = ({ velocityMinMps: min, velocityMaxMps: max }: PublishedG7Option, mps: number): boolean =>
  (min ?? 0) <= mps && mps <= (max ?? Infinity);

/** What is published for this velocity where the chosen value isn't. A band that only has a name tells neither. */
export function publishedInstead(
  options: readonly PublishedG7Option[],
  factKey: string,
  velocityFps: number,
): { chosen: PublishedG7Option; right: PublishedG7Option } | undefined {
  const mps = velocityFps * METRES_PER_FOOT;
  const chosen = options.find((option) => option.factKey === factKey);
  if (!chosen || mps <= 0 || holdsAt(chosen, mps)) return undefined;
  const isBounded = ({ velocityMinMps: min, velocityMaxMps: max }: PublishedG7Option) => min !== max;
  const right = options.find((option) => (option.isUniversal || isBounded(option)) && holdsAt(option, mps));
  return right && { chosen, right };
}

/** The makers' metres per second, and beside them what the shooter's chronograph shows. */
export function publishedG7VelocityBandLabel(option: PublishedG7Option, velocityUnit = 'mps'): string {
  const { velocityMinMps: min, velocityMaxMps: max } = option;
  if (option.isUniversal) return 'all published velocities';
  const chosen = [min, max].flatMap((mps) => (mps === null ? [] : mps / METRES_PER_FOOT));
  const beside = velocityUnit === 'mps' ? '' : ` (${velocityText(chosen, { velocityUnit }, '–')})`;
  if (min !== null && max !== null) return `${metresText(min)}–${metresText(max)} m/s${beside}`;
  if (min !== null) return `at least ${metresText(min)} m/s${beside}`;
  if (max !== null) return `up to ${metresText(max)} m/s${beside}`;
  return option.velocityBandKey.replace(/[-_]+/g, ' ');
}

function metresText(mps: number): string {
  return Number.isInteger(mps) ? String(mps) : mps.toFixed(1);
}

/** The fields of the load form that a projectile from the catalogue fills. */
export interface ProjectileFields {
  bullet: string;
  weight: string;
  length: string;
  diameter: string;
  bc: string;
  publishedBc: string;
  publishedG7FactKey: string;
}

interface ProjectileSelection {
  canonicalName: string;
  facts: readonly G7Fact[];
  weightGr?: number;
  lengthMm?: number;
  diameterMm?: number;
}

/** Fills in the selected projectile. Only a G7 value for all velocities is taken without asking. */
export function applyProjectileCatalogSelection<Form extends ProjectileFields>(
  form: Form,
  selection: ProjectileSelection,
): { fields: Form } {
  const universal = universalPublishedG7Option(listPublishedG7Options(selection.facts));
  const publishedBc = numberText(universal?.value);
  return {
    fields: {
      ...form,
      bullet: selection.canonicalName || form.bullet,
      weight: numberText(selection.weightGr),
      length: inchesText(selection.lengthMm),
      diameter: inchesText(selection.diameterMm),
      bc: publishedBc,
      publishedBc,
      publishedG7FactKey: universal?.factKey ?? '',
    },
  };
}

function numberText(value: number | undefined): string {
  return value === undefined ? '' : String(value);
}

const inchesText = (millimetres: number | undefined): string =>
  numberText(inchesOf(millimetres ?? null) ?? undefined);

/** A published length as a load holds it. */
export const inchesOf = (millimetres: number | null): number | null =>
  millimetres === null ? null : roundTo(millimetres / MM_PER_INCH, 4);
