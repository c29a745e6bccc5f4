import { numberOrNull, textOf } from '../../shared/stored-values';
import { MIL_PER_MOA } from '../../shared/units';
import type { DoubtAnswer } from '../../ui/form/fields';
import { SCOPE_CLICK } from '../catalog/facts';
import type {
  CatalogReference,
  CatalogReferences,
  ClickUnit,
  ComponentRecord,
  PublishedFact,
} from '../record-types';

/** How far one click of the turret moves the point of aim. */
interface ClickSetting {
  clickUnit: ClickUnit;
  clickValue: number;
}

interface CatalogClickSetting extends ClickSetting {
  referenceRole: ScopeRole;
  reference: CatalogReference;
}

type ScopeRole = 'turret' | 'scope';

/** What the rules below read of a rifle; a form in progress has the same members, its numbers still as typed. */
export interface ScopeSetup {
  scopeAdjustmentSource?: string;
  manualClickUnit?: string;
  manualClickValue?: number | string;
  clickUnit: ClickUnit;
  clickValue: number | string;
  scope?: string;
  catalogReferences?: CatalogReferences;
}

const LARGEST_CLICK_VALUE = 10;

export const MANUAL_SCOPE_CLICK_CHOICES: Readonly<
  Record<ClickUnit, readonly { value: string; label: string }[]>
> = {
  moa: [
    { value: '0.125', label: '⅛ MOA per click' },
    { value: '0.25', label: '¼ MOA per click' },
    { value: '0.5', label: '½ MOA per click' },
    { value: '1', label: '1 MOA per click' },
    { value: 'custom', label: 'Other / custom' },
  ],
  mil: [
    { value: '0.05', label: '0.05 MRAD per click' },
    { value: '0.1', label: '0.1 MRAD per click' },
    { value: '0.2', label: '0.2 MRAD per click' },
    { value: 'custom', label: 'Other / custom' },
  ],
};

const MOST_USUAL: Readonly<Record<ClickUnit, string>> = { moa: '0.25', mil: '0.1' };

const usualIn = (unit: ClickUnit): readonly DoubtAnswer[] =>
  MANUAL_SCOPE_CLICK_CHOICES[unit]
    .filter(({ value }) => value !== 'custom')
    .sort((a, b) => Number(b.value === MOST_USUAL[unit]) - Number(a.value === MOST_USUAL[unit]))
    .map(({ value }) => ({ label: clickText(unit, value), enters: `${value} ${unit}` }));

const MOA_FRACTIONS: Readonly<Record<string, string>> = { '0.125': '⅛', '0.25': '¼', '0.5': '½' };

const UNIT_WORDS: ReadonlyMap<string, ClickUnit> = new Map([
  ['moa', 'moa'],
  ['mil', 'mil'],
  ['mils', 'mil'],
  ['mrad', 'mil'],
]);

export const readClickUnit = (word: string): ClickUnit | undefined =>
  UNIT_WORDS.get(word.trim().toLowerCase());

/** The turret is what is dialled, so its published click counts before the scope's. */
const SCOPE_ROLES: readonly ScopeRole[] = ['turret', 'scope'];

/** The click value as a number, or null when no turret could have it. */
export function validClickValue(value: unknown): number | null {
  const clicks = numberOrNull(value);
  return clicks !== null && clicks > 0 && clicks <= LARGEST_CLICK_VALUE ? clicks : null;
}

export function catalogAdjustmentFromReference(
  reference: CatalogReference,
  role: ScopeRole,
): CatalogClickSetting | undefined {
  const valueFact = firstScopeFact(reference.publishedFacts, 'click_value');
  const unitFact = firstScopeFact(reference.publishedFacts, 'adjustment_unit');
  const clickValue = validClickValue(valueFact?.value);
  const unitText = textOf(unitFact?.value ?? valueFact?.unit);
  const clickUnit = readClickUnit(unitText);
  if (clickValue === null || !clickUnit) return undefined;
  return { clickUnit, clickValue, referenceRole: role, reference };
}

function firstScopeFact(facts: readonly PublishedFact[], field: string): PublishedFact | undefined {
  return facts.find(({ fieldKey }) => SCOPE_ROLES.some((role) => fieldKey === `${role}.${field}`));
}

export function catalogScopeAdjustment(
  references: CatalogReferences | undefined,
): CatalogClickSetting | undefined {
  for (const role of SCOPE_ROLES) {
    const reference = references?.[role];
    const setting = reference && catalogAdjustmentFromReference(reference, role);
    if (setting) return setting;
  }
  return undefined;
}

export function scopeAdjustmentSource(
  rifle: Pick<ScopeSetup, 'scopeAdjustmentSource'>,
): 'manual' | 'catalog' {
  return rifle.scopeAdjustmentSource === 'catalog' ? 'catalog' : 'manual';
}

export function manualScopeAdjustment(rifle: ScopeSetup): Pick<ScopeSetup, 'clickUnit' | 'clickValue'> {
  const { manualClickUnit, manualClickValue } = rifle;
  return {
    clickUnit: manualClickUnit === 'mil' || manualClickUnit === 'moa' ? manualClickUnit : rifle.clickUnit,
    clickValue: validClickValue(manualClickValue) ?? rifle.clickValue,
  };
}

/** The list entry that stands for a click value: "custom" for an uncommon one, empty for an impossible one. */
export function matchingManualClickChoice(unit: ClickUnit, value: unknown): string {
  const clickValue = validClickValue(value);
  if (clickValue === null) return '';
  const choice = MANUAL_SCOPE_CLICK_CHOICES[unit].find((common) => Number(common.value) === clickValue);
  return choice?.value ?? 'custom';
}

/** No turret that works moves farther from what is marked on it. */
export const WORST_TRACKING = 0.1;

/** What the turret is marked in, where a click was measured to be a little more or less. */
export const markedClick = ({ clickUnit, clickValue }: ClickSetting): number =>
  MANUAL_SCOPE_CLICK_CHOICES[clickUnit]
    .map(({ value }) => Number(value))
    .find((marked) => Math.abs(clickValue / marked - 1) <= WORST_TRACKING) ?? clickValue;

/** The same in mil: by that, an angle that somebody tells or reads on the turret is so many clicks. */
export const markedClickMil = (turret: ClickSetting): number =>
  markedClick(turret) * (turret.clickUnit === 'moa' ? MIL_PER_MOA : 1);

/** "¼ MOA", by which a turret is known again, however its clicks were measured since. People read `clickTextOf`. */
export const markedClickText = (turret: ClickSetting): string =>
  clickText(turret.clickUnit, markedClick(turret));

/** "0.097 MRAD", as it was entered: whoever multiplies clicks by it gets the angle. */
export const clickTextOf = ({ clickUnit, clickValue }: ClickSetting): string =>
  clickText(clickUnit, clickValue);

/** Whether turrets usually have it, and so the list, too. */
export const isCommonClick = (unit: ClickUnit, value: unknown): boolean =>
  !['', 'custom'].includes(matchingManualClickChoice(unit, value));

/** What to press where nobody has said yet what a click is. Only the turret's owner knows: none of them stands there by itself. */
export const USUAL_CLICKS: Readonly<Record<ClickUnit, readonly DoubtAnswer[]>> = {
  moa: usualIn('moa'),
  mil: usualIn('mil'),
};

/** Why a rifle that had a click can't be saved without one: in another unit, the former one says nothing. */
export function clickToChoose(unit: ClickUnit, stored: ClickSetting | undefined): string | undefined {
  const former = stored && stored.clickUnit !== unit && clickText(stored.clickUnit, stored.clickValue);
  return former
    ? `It was ${former}. Choose what one click is in ${unit === 'mil' ? 'MRAD' : 'MOA'}: it stands on the turret.`
    : undefined;
}

/**
 * Names the click setting in force. Saved solutions keep this text and count as stale once it differs, so its
 * wording can't change without outdating every one of them.
 */
export function scopeAdjustmentBasisLabel(rifle: ScopeSetup): string {
  const basis = clickBasis(rifle.clickUnit, rifle.clickValue);
  if (scopeAdjustmentSource(rifle) === 'manual') return `MANUAL · ${basis}`;
  const { scope, turret } = rifle.catalogReferences ?? {};
  const name = rifle.scope?.trim() || scope?.canonicalName || turret?.canonicalName || 'CATALOG SCOPE';
  return `${name} · ${basis}`;
}

function clickBasis(unit: string, value: unknown): string {
  const click = clickText(unit, value);
  return click ? `${click}/CLICK` : 'INCOMPLETE CLICK SETTING';
}

/** What was entered, or is published, of a scope that is kept as a part: its unit may be a fact of its own, and without one nobody knows. */
export function clickFactOfPart({
  values,
}: Pick<ComponentRecord, 'values'>): (ClickSetting & { updatedAt: string }) | undefined {
  const known = values.find(({ fieldKey }) => fieldKey === SCOPE_CLICK.fieldKey);
  const ofUnit = values.find(({ fieldKey }) => fieldKey === 'scope.adjustment_unit');
  const clickUnit = readClickUnit(textOf(known?.unit) || textOf(ofUnit?.value));
  const clickValue = validClickValue(known?.value);
  return known && clickUnit && clickValue !== null
    ? { clickUnit, clickValue, updatedAt: known.updatedAt }
    : undefined;
}

/** The same as it is told; empty where nobody knows. */
export function clickOfPart(part: Pick<ComponentRecord, 'values'>): string {
  const click = clickFactOfPart(part);
  return click ? clickText(click.clickUnit, click.clickValue) : '';
}

/** Such as "¼ MOA"; empty when no turret could have it. */
export function clickText(unit: string, value: unknown): string {
  const clickValue = validClickValue(value);
  if (clickValue === null) return '';
  const amount = (unit === 'moa' && MOA_FRACTIONS[clickValue]) || String(clickValue);
  return `${amount} ${unit === 'mil' ? 'MRAD' : 'MOA'}`;
}

export function activeCatalogScopeResearchKey(rifle: ScopeSetup): string | null {
  if (scopeAdjustmentSource(rifle) === 'manual') return null;
  const { scope, turret } = rifle.catalogReferences ?? {};
  return turret?.researchKey || scope?.researchKey || null;
}
