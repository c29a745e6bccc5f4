import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import { catalogFactNumber } from '../catalog/facts';
import {
  applyProjectileCatalogSelection,
  listPublishedG7Options,
  type ProjectileFields,
  type PublishedG7Option,
  universalPublishedG7Option,
} from '../catalog/g7-options';
import { catalogReferenceFromDetail } from '../catalog/references';
import type { CatalogReference } from '../record-types';
import type { LoadForm } from './load-form';
import { withOtherPublishedG7 } from './load-g7';
import type { FormChange } from './record-form';
import { remembering, undone } from './replaced-texts';

const NO_PROJECTILE: ProjectileFields = {
  bullet: '',
  weight: '',
  length: '',
  diameter: '',
  bc: '',
  publishedBc: '',
  publishedG7FactKey: '',
};

/** Takes a typed text. What the catalogue said of another bullet or value doesn't stay with the new one. */
export function enterLoadText(form: LoadForm, key: string, text: string): FormChange<LoadForm> {
  if (key === 'bullet') return enterBullet(form, text);
  if (key === 'publishedBc') return enterPublishedG7(form, text);
  return { form: { ...form, [key]: text } };
}

type CatalogFacts = CatalogItemDetailReply['detail']['facts'] | CatalogReference['publishedFacts'];

const { bullet: _, ...NO_VALUES } = NO_PROJECTILE;
const OF_PROJECTILE = [
  ...(Object.keys(NO_VALUES) as (keyof typeof NO_VALUES)[]),
  'catalogReferences',
] as const;

/** What went with a bullet's name comes back with it: it takes one key too many, or a wrong choice, to lose it. */
function enterBullet(form: LoadForm, bullet: string): FormChange<LoadForm> {
  const { projectile, ...catalogReferences } = form.catalogReferences;
  const own: Partial<LoadForm> = form.replaced.projectile?.own ?? {};
  if (own.bullet && bullet.trim() === own.bullet.trim()) {
    const status = 'Your bullet is back, with what you had entered for it.';
    return { form: { ...form, ...NO_VALUES, catalogReferences, ...own, bullet, replaced: {} }, status };
  }
  const before = undone(form, 'bullet');
  if (bullet.trim() === before.catalogReferences.projectile?.canonicalName) {
    const status =
      before === form ? undefined : 'The published bullet is back, with what you had entered for it.';
    return { form: { ...before, bullet }, status };
  }
  if (!projectile) return { form: { ...form, bullet } };
  const cleared = { ...form, ...NO_VALUES, bullet, catalogReferences };
  const status =
    'Projectile identity changed manually. Catalog source, dimensions, and G7 values were cleared; enter and verify the new data.';
  return {
    form: remembering(form, cleared, 'bullet', OF_PROJECTILE),
    status: hasOwnValuesBeside(form, projectile)
      ? `${status} Your own values go with “${projectile.canonicalName}”: enter that name again, and they are back.`
      : status,
  };
}

/** What the catalogue says of a projectile, as the form has it. */
const filledIn = (form: LoadForm, canonicalName: string, facts: CatalogFacts): LoadForm =>
  applyProjectileCatalogSelection(form, {
    canonicalName,
    facts,
    weightGr: catalogFactNumber({ facts }, 'projectile.weight_gr'),
    lengthMm: catalogFactNumber({ facts }, 'projectile.length_mm'),
    diameterMm: catalogFactNumber({ facts }, 'projectile.diameter_mm'),
  }).fields;

/** Whether somebody has weighed or measured a published bullet themselves. */
function hasOwnValuesBeside(form: LoadForm, { canonicalName, publishedFacts }: CatalogReference): boolean {
  const { publishedBc, publishedG7FactKey } = form;
  const chosen = publishedG7FactKey ? { bc: publishedBc, publishedBc, publishedG7FactKey } : {};
  const published = { ...filledIn(form, canonicalName, publishedFacts), ...chosen };
  const keys = Object.keys(NO_VALUES) as (keyof typeof NO_VALUES)[];
  return keys.some((key) => form[key].trim() && form[key].trim() !== published[key]);
}

function enterPublishedG7(form: LoadForm, publishedBc: string): FormChange<LoadForm> {
  const ofItsBand = withOtherPublishedG7(form, publishedBc);
  if (ofItsBand) return { form: ofItsBand };
  const wasPublished = form.publishedG7FactKey !== '' && publishedBc !== form.publishedBc;
  return {
    form: { ...form, publishedBc, publishedG7FactKey: '' },
    status: wasPublished
      ? 'The published catalog snapshot is unchanged. Your edit is now a separate USER REFERENCE and is no longer source-bound.'
      : undefined,
  };
}

export function selectProjectile(form: LoadForm, reply: CatalogItemDetailReply): FormChange<LoadForm> {
  const { detail } = reply;
  const projectile = catalogReferenceFromDetail(reply);
  const fields = filledIn(form, projectile.canonicalName, detail.facts);
  const chosen: LoadForm = { ...fields, catalogReferences: { ...form.catalogReferences, projectile } };
  const { bullet: _, ...replaced } = form.replaced;
  return {
    form: remembering({ ...form, replaced }, chosen, 'projectile', ['bullet', ...OF_PROJECTILE]),
    status: missingG7Status(listPublishedG7Options(detail.facts)),
  };
}

function missingG7Status(options: readonly PublishedG7Option[]): string | undefined {
  if (options.length === 0) {
    return 'This projectile has no published G7 BC. Previous BC values were cleared; enter and verify your own G7 value. G1 was not substituted.';
  }
  return universalPublishedG7Option(options)
    ? undefined
    : 'This projectile has G7 data only for specific velocity bands. Choose the band that contains your expected muzzle velocity before using it.';
}
