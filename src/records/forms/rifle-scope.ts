import { inDecimals, readTypedNumber } from '../../ui/form/typed-number';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { isSurelyCalled } from '../parts/surely-called';
import { typedClick } from '../plausible/plausible-click';
import type { ClickUnit, RifleProfile } from '../record-types';
import {
  catalogScopeAdjustment,
  clickText,
  isCommonClick,
  matchingManualClickChoice,
} from '../rifle/scope-click';
import type { FormChange } from './record-form';
import { remembering, undone } from './replaced-texts';
import { type RifleForm, rifleFormOf } from './rifle-form';

/** What goes with a scope. */
export const SCOPE_ROLES: readonly string[] = ['scope', 'reticle', 'turret'];

const CLICK = ['manualClickUnit', 'manualClickChoice', 'manualClickValue'] as const;

/** Another unit asks for its click. Back in one in which that was entered, it is what it was there. */
export function chooseManualClickUnit(form: RifleForm, manualClickUnit: ClickUnit): RifleForm {
  if (manualClickUnit === form.manualClickUnit) return form;
  // Typed before its unit was chosen, it was meant for that.
  if (isCommonClick(manualClickUnit, readTypedNumber(form.manualClickValue))) {
    return enterCustomManualClickIncrement(form, `${form.manualClickValue} ${manualClickUnit}`);
  }
  const { click, ...replaced } = form.replaced;
  const own = click?.own as Pick<RifleForm, (typeof CLICK)[number]> | undefined;
  const open = { manualClickUnit, manualClickChoice: '', manualClickValue: '' };
  const isBack = own?.manualClickUnit === manualClickUnit;
  const next = { ...form, ...(isBack ? own : open), replaced };
  const isNothingLost = isBack && form.manualClickValue === '';
  return isNothingLost ? next : remembering({ ...form, replaced }, next, 'click', CLICK);
}

/** A common increment, or "custom", which leaves the value to be typed. */
export function chooseManualClickIncrement(form: RifleForm, manualClickChoice: string): RifleForm {
  const manualClickValue = manualClickChoice === 'custom' ? form.manualClickValue : manualClickChoice;
  return { ...form, manualClickChoice, manualClickValue };
}

export function enterCustomManualClickIncrement(form: RifleForm, manualClickValue: string): RifleForm {
  const told = typedClick(manualClickValue);
  if (told) {
    const { unit = form.manualClickUnit, value } = told;
    const choice = matchingManualClickChoice(unit, value);
    return { ...form, manualClickUnit: unit, manualClickChoice: choice || 'custom', manualClickValue: value };
  }
  return { ...form, manualClickChoice: 'custom', manualClickValue };
}

/** The click that the rifle is dialled with. */
export function clickInForce(form: RifleForm): { clickUnit: ClickUnit; clickValue: number | string } {
  const published =
    form.scopeAdjustmentSource === 'catalog' && catalogScopeAdjustment(form.catalogReferences);
  return published || { clickUnit: form.manualClickUnit, clickValue: inDecimals(form.manualClickValue) };
}

/** Dials with what the catalogue parts publish, or with the user's own setting when they publish nothing whole. */
export function withPublishedClick(form: RifleForm): RifleForm {
  const published = catalogScopeAdjustment(form.catalogReferences);
  return {
    ...form,
    scopeAdjustmentSource: published ? 'catalog' : 'manual',
    nominalClickUnit: published?.clickUnit ?? '',
    nominalClickValue: String(published?.clickValue ?? ''),
  };
}

/** The form with another scope, by the catalogue or one of the user's own. */
export const withChosenScope = (before: RifleForm, after: RifleForm): RifleForm =>
  remembering(before, after, 'scope', ['scope', ...CLICK]);

/**
 * Returns to a scope of the user's own: to that which stood there before another one was chosen. The published reticle and turret go
 * with their scope, and so does the click that was confirmed for it.
 */
export function returnToManualScope(form: RifleForm): RifleForm {
  const { scope } = form.catalogReferences;
  const isChosen = scope !== undefined || form.replaced.scope !== undefined;
  const own = form.replaced.scope || !scope ? undone(form, 'scope') : { ...form, scope: '' };
  return countingOwnClick({
    ...own,
    componentAttachments: isChosen
      ? form.componentAttachments.filter(({ role }) => !SCOPE_ROLES.includes(role))
      : form.componentAttachments,
  });
}

/** The form that counts by its owner’s own click, whatever is published of the scope and its turret. */
export function countingOwnClick(form: RifleForm): RifleForm {
  const { scope: _, reticle: __, turret: ___, ...catalogReferences } = form.catalogReferences;
  return withPublishedClick({ ...form, catalogReferences });
}

/** A scope that is still on goes on with its owner’s click, unless that was entered for another one: only what is published of it goes. */
export function withOwnClick(form: RifleForm): FormChange<RifleForm> {
  const { scope, componentAttachments } = form;
  const isInForce = !form.catalogReferences.scope || form.scopeAdjustmentSource === 'manual';
  const before = isInForce ? form : undone(form, 'scope');
  const own = countingOwnClick({ ...before, scope, componentAttachments });
  if (before.scope.trim() === '' || isSurelyCalled('scope', before.scope, scope)) return { form: own };
  return {
    form: {
      ...own,
      manualClickUnit: clickInForce(form).clickUnit,
      manualClickChoice: '',
      manualClickValue: '',
    },
    status: `Your clicks were entered for ${before.scope}. Enter what one click of ${scope} is.`,
  };
}

export function enterRifleText(form: RifleForm, key: string, text: string): FormChange<RifleForm> {
  if (key === 'scope') return enterScope(form, text);
  if (key === 'caliber') return { form: enterCaliber(form, text) };
  if (key === 'manualClickValue') return { form: enterCustomManualClickIncrement(form, text) };
  return { form: { ...form, [key]: text } };
}

/** The published chambering is given up with its name: a rifle has one caliber. */
function enterCaliber(form: RifleForm, caliber: string): RifleForm {
  const { cartridge, ...catalogReferences } = form.catalogReferences;
  if (!cartridge || isSameCartridge(cartridge.canonicalName, caliber)) return { ...form, caliber };
  const { cartridge: _, ...replaced } = form.replaced;
  return { ...form, caliber, catalogReferences, replaced };
}

/** Another name means another scope, so the published one is given up, and its click with it. */
function enterScope(form: RifleForm, scope: string): FormChange<RifleForm> {
  const publishedName = form.catalogReferences.scope?.canonicalName;
  const chosenName = publishedName ?? (form.replaced.scope && form.scope.trim());
  if (!chosenName || scope.trim() === chosenName) return { form: withTypedScope(form, scope) };
  const renamed = { ...returnToManualScope(form), scope };
  const [before, now] = [form, renamed]
    .map(clickInForce)
    .map((click) => clickText(click.clickUnit, click.clickValue));
  if (before === now) return { form: renamed };
  const next = now ? `Clicks now count as ${now}: check them.` : 'Enter what one click of this scope is.';
  return {
    form: renamed,
    status: `The ${publishedName ? 'published ' : ''}${before} click went with the scope’s old name. ${next}`,
  };
}

/**
 * A rifle that was changed outside of its form. What the catalogue says of its scope and chambering goes with their names; a click
 * that was changed, or that stood beside another scope, is the owner's own from now on.
 */
export function asEnteredElsewhere(rifle: RifleProfile, stored: RifleProfile): RifleProfile {
  const before = rifleFormOf(stored);
  const { form } = enterRifleText(enterCaliber(before, rifle.caliber), 'scope', rifle.scope);
  const { catalogReferences, componentAttachments } = form;
  const { clickUnit, clickValue } = rifle;
  const isOwnClick =
    form.scopeAdjustmentSource !== before.scopeAdjustmentSource ||
    clickUnit !== stored.clickUnit ||
    clickValue !== stored.clickValue;
  return {
    ...rifle,
    catalogReferences,
    componentAttachments,
    ...(isOwnClick && {
      scopeAdjustmentSource: 'manual',
      manualClickUnit: clickUnit,
      manualClickValue: clickValue,
    }),
  };
}

/** A scope that was typed is attached as a part by the save, and goes with its name. */
function withTypedScope(form: RifleForm, scope: string): RifleForm {
  const isEmptied = form.scope.trim() !== '' && scope.trim() === '';
  const componentAttachments = form.componentAttachments.filter(({ role }) => role !== 'scope');
  return { ...form, scope, ...(isEmptied && { componentAttachments }) };
}
