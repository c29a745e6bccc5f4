import type { CatalogItemDetail, CatalogItemDetailReply } from '../catalog/catalog-types';
import { CATALOG_CATEGORY_BY_ROLE, type CatalogRole } from '../catalog/categories';
import { catalogFactNumber, catalogFactText } from '../catalog/facts';
import { catalogReferenceFromDetail } from '../catalog/references';
import { replaceAttachment } from '../components';
import type { ComponentRecord } from '../record-types';
import { catalogAdjustmentFromReference, clickText } from '../scope-click';
import { applyBaseRifleCatalogSelection } from './base-rifle';
import type { FormChange } from './record-form';
import type { RifleForm } from './rifle-form';
import { clickInForce, enterRifleText, returnToManualScope, withPublishedClick } from './rifle-scope';

export type RiflePartRole = Exclude<CatalogRole, 'projectile'>;

/** The parts that may be the user's own, in the order in which they are offered. */
export const PERSONAL_PART_ROLES = ['scope', 'barrel', 'mount', 'ring', 'base', 'reticle', 'turret'] as const;
export type PersonalPartRole = (typeof PERSONAL_PART_ROLES)[number];

/** Puts a part selected from the catalogue into the form, with what it publishes. */
export function selectRiflePart(
  form: RifleForm,
  role: RiflePartRole,
  reply: CatalogItemDetailReply,
): FormChange<RifleForm> {
  if (role === 'rifle') return selectBaseRifle(form, reply);
  const reference = catalogReferenceFromDetail(reply);
  const selected = { ...form, catalogReferences: { ...form.catalogReferences, [role]: reference } };
  const name = reference.canonicalName;
  if (role === 'cartridge') return { form: { ...selected, caliber: name || form.caliber } };
  if (role === 'barrel') return { form: withBarrel(selected, reply.detail) };
  if (role !== 'scope' && role !== 'turret') return { form: selected };
  const next = withPublishedClick(role === 'scope' ? withNewScope(selected, name) : selected);
  const isComplete = catalogAdjustmentFromReference(reference, role) !== undefined;
  return {
    form: next,
    status: isComplete
      ? ownClickNews(form, next)
      : `The selected ${role} has no complete published click value and adjustment unit. It did not replace the current adjustment basis.`,
  };
}

/** Whoever entered a click of their own goes on with a published one, and must know. */
function ownClickNews(before: RifleForm, after: RifleForm): string | undefined {
  const [own, now] = [before, after]
    .map(clickInForce)
    .map(({ clickUnit, clickValue }) => clickText(clickUnit, clickValue));
  return before.scopeAdjustmentSource === 'manual' && own && own !== now
    ? `Clicks now count as the published ${now} in place of your ${own}. MANUAL SCOPE brings yours back.`
    : undefined;
}

/** Takes a published part out again. What was copied from it stays as the user's own entry, but for the name of a scope. */
export function removeRiflePart(form: RifleForm, role: RiflePartRole): RifleForm {
  if (role === 'scope') return returnToManualScope(form);
  const { [role]: _, ...catalogReferences } = form.catalogReferences;
  const without = { ...withPart(form, role), catalogReferences };
  return role === 'turret' ? withPublishedClick(without) : without;
}

function selectBaseRifle(form: RifleForm, reply: CatalogItemDetailReply): FormChange<RifleForm> {
  const reference = catalogReferenceFromDetail(reply);
  const selection = applyBaseRifleCatalogSelection(form, { reference, detailOrSnapshot: reply.detail });
  const { warnings, clearedReferenceRoles, clearedAttachmentRoles } = selection;
  if (warnings.length) {
    return {
      form: selection.form,
      status: warnings.join(' '),
      notice: { title: 'Verify missing rifle facts', message: warnings.join('\n') },
    };
  }
  const hasCleared = clearedReferenceRoles.length + clearedAttachmentRoles.length > 0;
  return {
    form: selection.form,
    status: hasCleared ? 'Rifle changed. Old chambering-dependent parts were cleared.' : undefined,
  };
}

function withBarrel(form: RifleForm, detail: CatalogItemDetail): RifleForm {
  const length = catalogFactNumber(detail, 'rifle.barrel_length_mm', 'barrel.length_mm');
  const twist = catalogFactNumber(detail, 'rifle.twist_rate_in', 'barrel.twist_rate_in');
  const direction = catalogFactText(detail, 'rifle.twist_direction', 'barrel.twist_direction');
  return {
    ...form,
    barrel: String(length ?? form.barrel),
    twist: String(twist ?? form.twist),
    twistDirection: direction?.toLowerCase().startsWith('l') ? 'left' : form.twistDirection,
  };
}

/** The old scope's reticle and turret don't fit the new one. */
function withNewScope(form: RifleForm, name: string): RifleForm {
  const { reticle: _, turret: __, ...catalogReferences } = form.catalogReferences;
  return {
    ...form,
    scope: name || form.scope,
    catalogReferences,
    componentAttachments: form.componentAttachments.filter(
      ({ role }) => role !== 'reticle' && role !== 'turret',
    ),
  };
}

/** The user's own parts that may take this role. */
export function matchingParts(
  visibleComponents: readonly ComponentRecord[],
  role: PersonalPartRole,
): ComponentRecord[] {
  const categories: string[] = [role, CATALOG_CATEGORY_BY_ROLE[role]];
  return visibleComponents.filter(({ categoryCode }) => categories.includes(categoryCode));
}

const withPart = (form: RifleForm, role: RiflePartRole, component?: ComponentRecord): RifleForm => ({
  ...form,
  componentAttachments: replaceAttachment(form.componentAttachments, role, component?.id),
});

/** Attaches one of the user's own parts in this role; without one the role is left empty. */
export function selectPersonalPart(
  form: RifleForm,
  role: RiflePartRole,
  component: ComponentRecord | undefined,
): FormChange<RifleForm> {
  // A save attaches the scope that is named.
  const named = role === 'scope' && component ? enterRifleText(form, 'scope', component.name) : { form };
  return { ...named, form: withPart(named.form, role, component) };
}
