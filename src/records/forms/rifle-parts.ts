import { fieldTimeOf } from '../../document/items/fields';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { isSameContent } from '../../shared/same-content';
import { membersOf, textOf } from '../../shared/stored-values';
import { capitalized, listed } from '../../shared/words';
import { textField } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import { CATALOG_CATEGORY_BY_ROLE, type CatalogRole } from '../catalog/categories';
import { catalogFactNumber, catalogFactText, SCOPE_CLICK } from '../catalog/facts';
import { catalogReferenceFromDetail } from '../catalog/references';
import { replaceAttachment } from '../parts/components';
import { isOnePart, namesOf } from '../parts/part-names';
import { isSurelyCalled } from '../parts/surely-called';
import type { CatalogReference, ComponentRecord, RifleProfile } from '../record-types';
import { formerScopeOf } from '../rifle/former-scope';
import {
  catalogAdjustmentFromReference,
  clickFactOfPart,
  clickOfPart,
  clickText,
} from '../rifle/scope-click';
import { twistIn } from '../rifle/twist';
import { applyBaseRifleCatalogSelection, twistDirectionIn } from './base-rifle';
import type { FormChange } from './record-form';
import { remembering, undone } from './replaced-texts';
import type { RifleForm } from './rifle-form';
import {
  clickInForce,
  countingOwnClick,
  enterCustomManualClickIncrement,
  enterRifleText,
  returnToManualScope,
  SCOPE_ROLES,
  withChosenScope,
  withPublishedClick,
} from './rifle-scope';

export type RiflePartRole = Exclude<CatalogRole, 'projectile'>;

/** The parts that may be the user's own, in the order in which they are offered. */
export const PERSONAL_PART_ROLES = ['scope', 'barrel', 'mount', 'ring', 'base', 'reticle', 'turret'] as const;
export type PersonalPartRole = (typeof PERSONAL_PART_ROLES)[number];

/** The parts that no field names. */
export const CHOSEN_PARTS = PERSONAL_PART_ROLES.filter((role) => role !== 'scope').map((role) => ({
  ...textField(`${role}Part`, capitalized(role)),
  role,
}));

/** What they are called, by the keys of these. */
export const partsTold = (
  { catalogReferences, componentAttachments }: RifleForm,
  { components }: Pick<LocalData, 'components'>,
): Record<string, string> =>
  Object.fromEntries(
    CHOSEN_PARTS.map(({ key, role }) => {
      const attached = componentAttachments.find((part) => part.role === role);
      const own = components.find(({ id }) => id === attached?.componentId);
      return [key, catalogReferences[role]?.canonicalName ?? own?.name ?? ''];
    }),
  );

/** Puts a part selected from the catalogue into the form, with what it publishes. */
export function selectRiflePart(
  form: RifleForm,
  role: RiflePartRole,
  reply: CatalogItemDetailReply,
): FormChange<RifleForm> {
  return role === 'rifle'
    ? selectBaseRifle(form, reply)
    : withPublishedPart(form, role, catalogReferenceFromDetail(reply));
}

function withPublishedPart(
  form: RifleForm,
  role: Exclude<RiflePartRole, 'rifle'>,
  reference: CatalogReference,
): FormChange<RifleForm> {
  const withReference = (before: RifleForm): RifleForm => ({
    ...withPart(before, role),
    catalogReferences: { ...before.catalogReferences, [role]: reference },
  });
  const selected = withReference(form);
  const name = reference.canonicalName;
  if (role === 'cartridge') {
    const named = { ...selected, caliber: name || form.caliber };
    return { form: remembering(form, named, role, ['caliber']) };
  }
  if (role === 'barrel') {
    // Length and twist of the former one are wrong for the next, also where nothing is published of that.
    const own = form.catalogReferences.barrel ? removeRiflePart(form, role).form : form;
    const barrelled = withBarrel(withReference(own), reference);
    return { form: remembering(own, barrelled, role, ['barrel', 'twist', 'twistDirection']) };
  }
  if (role !== 'scope' && role !== 'turret') return { form: selected };
  const next = withPublishedClick(
    role === 'scope' ? withChosenScope(form, withNewScope(form, reference)) : selected,
  );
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

/**
 * Takes a part out again, and gives back what it has replaced. What was copied from a stored one stays as the user's own entry, but for
 * the name of a scope and the measures of a barrel.
 */
export function removeRiflePart(form: RifleForm, role: RiflePartRole): FormChange<RifleForm> {
  if (role === 'scope') return { form: returnToManualScope(form) };
  const { [role]: removed, ...catalogReferences } = form.catalogReferences;
  const without = { ...undone(withPart(form, role), role), catalogReferences };
  if (role === 'turret') return { form: withPublishedClick(without) };
  return role === 'barrel' && removed && !form.replaced.barrel
    ? withoutBarrel(without, removed)
    : { form: without };
}

/** Nobody knows any more what stood there before a barrel that was saved with the rifle. */
function withoutBarrel(form: RifleForm, barrel: CatalogReference): FormChange<RifleForm> {
  const blank: RifleForm = { ...form, barrel: '', twist: '', twistDirection: 'right' };
  const published = withBarrel(blank, barrel);
  const own = (['barrel', 'twist', 'twistDirection'] as const).filter((key) => form[key] !== published[key]);
  const emptied = { ...blank, ...Object.fromEntries(own.map((key) => [key, form[key]])) };
  return isSameContent(emptied, form)
    ? { form }
    : {
        form: emptied,
        status: `Length and twist were those of ${barrel.canonicalName}. Enter what your barrel has.`,
      };
}

/** Taken out again, a published rifle gives back what its owner had entered; what it filled in stays. */
function withBaseRifle(before: RifleForm, after: RifleForm): RifleForm {
  const { barrel: _, cartridge: __, ...replaced } = before.replaced;
  const own = OF_RIFLE.filter((key) => before[key].trim() !== '');
  return remembering({ ...before, replaced }, after, 'rifle', own);
}

const OF_RIFLE = ['name', 'make', 'model', 'caliber', 'barrel', 'twist', 'twistDirection'] as const;

function selectBaseRifle(form: RifleForm, reply: CatalogItemDetailReply): FormChange<RifleForm> {
  const reference = catalogReferenceFromDetail(reply);
  const selection = applyBaseRifleCatalogSelection(form, { reference, detailOrSnapshot: reply.detail });
  const { warnings, clearedReferenceRoles, clearedAttachmentRoles } = selection;
  if (warnings.length) {
    return {
      form: withBaseRifle(form, selection.form),
      status: warnings.join(' '),
      notice: { title: 'Verify missing rifle facts', message: warnings.join('\n') },
    };
  }
  const hasCleared = clearedReferenceRoles.length + clearedAttachmentRoles.length > 0;
  return {
    form: withBaseRifle(form, selection.form),
    status: hasCleared ? 'Rifle changed. Old chambering-dependent parts were cleared.' : undefined,
  };
}

function withBarrel(form: RifleForm, { publishedFacts }: CatalogReference): RifleForm {
  const barrel = { facts: publishedFacts };
  const length = catalogFactNumber(barrel, 'rifle.barrel_length_mm', 'barrel.length_mm');
  const twist = twistIn(catalogFactText(barrel, 'rifle.twist_rate_in', 'barrel.twist_rate_in') ?? '');
  const direction = twistDirectionIn(
    catalogFactText(barrel, 'rifle.twist_direction', 'barrel.twist_direction'),
  );
  return {
    ...form,
    barrel: String(length ?? form.barrel),
    twist: String(twist ?? form.twist),
    twistDirection: direction || form.twistDirection,
  };
}

/** The old scope goes, and its reticle and turret don't fit the new one. */
function withNewScope(form: RifleForm, scope: CatalogReference): RifleForm {
  const { reticle: _, turret: __, ...catalogReferences } = form.catalogReferences;
  return {
    ...form,
    scope: scope.canonicalName || form.scope,
    catalogReferences: { ...catalogReferences, scope },
    componentAttachments: form.componentAttachments.filter(({ role }) => !SCOPE_ROLES.includes(role)),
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

/**
 * Attaches one of the user's own parts in this role, with what is known of it. Without one the role is left empty: what names
 * the part goes, too, or the save would attach it again.
 */
export function selectPersonalPart(
  form: RifleForm,
  role: PersonalPartRole,
  component: ComponentRecord | undefined,
  rifles: readonly RifleProfile[] = [],
  rifleId = '',
): FormChange<RifleForm> {
  if (!component) {
    const removed = removeRiflePart(form, role);
    // What its owner had typed before they chose a part is back, and names none of those.
    const isNamed = role === 'scope' && removed.form.scope === form.scope;
    return isNamed ? enterRifleText(removed.form, role, '') : removed;
  }
  // Its owner may call a published part otherwise by now.
  const catalogReference = component.catalogReference && {
    ...component.catalogReference,
    canonicalName: component.name,
  };
  const isClickKnown = role === 'scope' && hasEnteredClick(component);
  const known =
    catalogReference && !isClickKnown
      ? withPublishedPart(form, role, catalogReference)
      : role === 'scope'
        ? nameOwnScope(form, component, rifles, rifleId)
        : // The save would attach a published one in its place.
          removeRiflePart(form, role);
  const chosen = withPart(known.form, role, component);
  // A published click, of this scope or of one before, would count in its place.
  return { ...known, form: isClickKnown ? countingOwnClick(chosen) : chosen };
}

/** Whoever has measured what a click of their scope is knows it better than the catalogue. */
const hasEnteredClick = ({ values }: ComponentRecord): boolean =>
  values.some(({ fieldKey, origin }) => fieldKey === SCOPE_CLICK.fieldKey && origin !== 'published_snapshot');

/** Beside no scope yet, a click was entered for the one to come, unless it is left of one that was taken off. */
function enteredForNext(
  { scope, manualClickUnit: clickUnit, manualClickValue }: RifleForm,
  stored: RifleProfile | undefined,
): string {
  const clickValue = readTypedNumber(manualClickValue) ?? 0;
  return scope.trim() || formerScopeOf({ clickUnit, clickValue }, stored)
    ? ''
    : clickText(clickUnit, clickValue);
}

/**
 * Whether a click was entered while its scope was called something else, and nobody has said that this is the same: the record of one
 * that is on no rifle may have become the next scope's.
 */
function isClickOfOther(part: ComponentRecord, enteredAt: string, rifles: readonly RifleProfile[]): boolean {
  const isSame = (name: string) =>
    isSurelyCalled('scope', name, part.name) || rifles.some((rifle) => isOnePart(rifle, name, part.name));
  return fieldTimeOf(part, 'name') > enteredAt && !namesOf(part).every(isSame);
}

/** A save attaches the scope that is named. One that was on another rifle has the click that was entered there. */
function nameOwnScope(
  form: RifleForm,
  part: ComponentRecord,
  rifles: readonly RifleProfile[],
  rifleId: string,
): FormChange<RifleForm> {
  const { id, name } = part;
  // Back on the rifle that it was on, its clicks are what they were there.
  if (textOf(membersOf(form.replaced.scope?.own).scope) === name) return { form: returnToManualScope(form) };
  const named = enterRifleText(form, 'scope', name);
  const click = clickFactOfPart(part);
  const [entered, before] = [
    enteredForNext(
      form,
      rifles.find((rifle) => rifle.id === rifleId),
    ),
    clickOfPart(part),
  ];
  if (entered && before && entered !== before) {
    return {
      form: withChosenScope(form, named.form),
      status: `Your clicks of ${entered} stay, though ${before} was entered for ${name} before. Check which is right.`,
    };
  }
  const others = rifles
    .filter((rifle) => isPersonalItemVisible(rifle) && rifle.scope === name && rifle.clickValue > 0)
    .map(({ clickUnit, clickValue }) => clickText(clickUnit, clickValue));
  const clicks = new Set(click ? [before, ...others] : []);
  const doubt =
    clicks.size > 1
      ? `Your rifles count the clicks of ${name} as ${listed([...clicks])}.`
      : click && isClickOfOther(part, click.updatedAt, rifles)
        ? `${before} was entered before this scope was called ${name}.`
        : '';
  if (doubt) {
    const open = { ...named.form, manualClickChoice: '', manualClickValue: '' };
    return { form: withChosenScope(form, open), status: `${doubt} Enter what one click really is.` };
  }
  if (!click) {
    const kept = clickText(named.form.manualClickUnit, readTypedNumber(named.form.manualClickValue));
    const isAnother = form.componentAttachments.some(
      ({ role, componentId }) => role === 'scope' && componentId !== id,
    );
    return {
      ...named,
      form: withChosenScope(form, named.form),
      status:
        named.status ??
        (isAnother && kept ? `Clicks still count as ${kept}. Check that ${name} has them, too.` : undefined),
    };
  }
  const next = enterCustomManualClickIncrement(named.form, `${click.clickValue} ${click.clickUnit}`);
  const now = clickText(next.manualClickUnit, next.manualClickValue);
  return {
    form: withChosenScope(form, next),
    status: `Clicks now count as ${now}, as was entered for this scope before. Check them.`,
  };
}
