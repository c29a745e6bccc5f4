import { textOf } from '../../shared/stored-values';
import { type Doubt, mayBeBlank, numberField, textField } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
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
import { plausible } from '../plausible';
import { chargeDoubt, diameterDoubt, g7Doubt, type LoadValues, velocityDoubt } from '../plausible-load';
import type { ValuedLoad } from '../provenance';
import type { CatalogReferences, LoadProfile, RifleProfile } from '../record-types';
import { type FormChange, measure, NOTES, type RecordDraft } from './record-form';

/** A load as it is typed: texts, in grains, inches and feet per second whatever the display units. */
export interface LoadForm extends ProjectileFields {
  /** The rifle that the load was begun for. Only while it is the active one may the load be saved. */
  rifleId: string;
  name: string;
  cartridge: string;
  velocity: string;
  powder: string;
  charge: string;
  primer: string;
  brass: string;
  notes: string;
  catalogReferences: CatalogReferences;
  /** Said of the recipe, though no field shows it. */
  unshown: Pick<LoadProfile, 'acceptedLoadProvenance' | 'muzzleVelocityTemperatureC'>;
}

const NO_PROJECTILE: ProjectileFields = {
  bullet: '',
  weight: '',
  length: '',
  diameter: '',
  bc: '',
  publishedBc: '',
  publishedG7FactKey: '',
};

export function emptyLoadForm(rifle: Pick<RifleProfile, 'id' | 'caliber'> | undefined): LoadForm {
  return {
    rifleId: rifle?.id ?? '',
    name: '',
    cartridge: rifle?.caliber ?? '',
    ...NO_PROJECTILE,
    velocity: '',
    powder: '',
    charge: '',
    primer: '',
    brass: '',
    notes: '',
    catalogReferences: {},
    unshown: {},
  };
}

export function loadFormOf(load: LoadProfile): LoadForm {
  return {
    rifleId: load.rifleId,
    name: load.name,
    cartridge: load.cartridge,
    bullet: load.bullet,
    weight: String(load.bulletWeightGrains),
    length: textOf(load.bulletLengthInches),
    diameter: textOf(load.bulletDiameterInches),
    bc: String(load.bcG7),
    publishedBc: String(load.publishedBcG7),
    publishedG7FactKey: load.publishedG7FactKey ?? '',
    velocity: String(load.muzzleVelocityFps),
    powder: load.powder,
    charge: String(load.powderChargeGrains),
    primer: load.primer,
    brass: load.brass,
    notes: load.notes,
    catalogReferences: load.catalogReferences ?? {},
    unshown: {
      acceptedLoadProvenance: load.acceptedLoadProvenance,
      muzzleVelocityTemperatureC: load.muzzleVelocityTemperatureC,
    },
  };
}

export const isOfSameBullet = (load: LoadProfile, other: LoadProfile): boolean =>
  load.rifleId === other.rifleId && load.bullet === other.bullet;

/** What another load of the rifle says of the same bullet, for one without a ballistic coefficient. */
export function knownOfBullet(load: LoadProfile, loads: readonly LoadProfile[]): Partial<LoadForm> {
  const hasG7 = ({ bcG7, publishedBcG7 }: LoadProfile) => bcG7 > 0 || publishedBcG7 > 0;
  const like = loads.find((other) => isOfSameBullet(other, load) && hasG7(other));
  if (!like || hasG7(load)) return {};
  const { length, diameter, bc, publishedBc, publishedG7FactKey, catalogReferences } = loadFormOf(like);
  const { projectile } = catalogReferences;
  return {
    ...{ length, diameter, bc, publishedBc, publishedG7FactKey },
    ...(projectile && { catalogReferences: { ...load.catalogReferences, projectile } }),
  };
}

export const LOAD_NAME = textField('name', 'Load name', {
  placeholder: '140 gr match load',
  missing: 'Enter a load name.',
});

/** A value that is judged beside the others of the form. */
const judged = (doubt: (value: number, load: LoadValues) => Doubt | undefined) => ({
  doubt: (value: number | undefined, form: LoadForm) => doubt(value ?? 0, enteredValues(form)),
});

const enteredValues = ({ cartridge, weight, diameter, velocity, charge }: LoadForm): LoadValues => ({
  cartridge,
  weightGrains: readTypedNumber(weight) ?? 0,
  diameterInches: readTypedNumber(diameter) ?? 0,
  velocityFps: readTypedNumber(velocity) ?? 0,
  chargeGrains: readTypedNumber(charge) ?? 0,
});

export const LOAD_VALUES = [
  textField('bullet', 'Bullet'),
  { ...measure('weight', 'Bullet weight', 'gr'), ...plausible('bulletWeightGrains') },
  {
    ...mayBeBlank(numberField('length', 'Projectile length', { suffix: 'in' }), undefined),
    ...plausible('bulletLengthInches'),
  },
  {
    ...mayBeBlank(numberField('diameter', 'Projectile diameter', { suffix: 'in' }), undefined),
    ...judged(diameterDoubt),
  },
  { ...measure('bc', 'Working / measured G7 BC'), ...judged(g7Doubt) },
  { ...measure('publishedBc', 'Published / reference G7 BC'), ...judged(g7Doubt) },
  { ...measure('velocity', 'Muzzle velocity', 'fps'), ...judged(velocityDoubt) },
  textField('powder', 'Powder'),
  { ...measure('charge', 'Charge', 'gr'), ...judged(chargeDoubt) },
  textField('primer', 'Primer'),
  textField('brass', 'Brass'),
] as const;

export const LOAD_LINES = [LOAD_NAME, LOAD_VALUES, NOTES] as const;

/** The values whose badges the form shows, as they would be saved now. */
export function valuedLoadOf({ form, recordId, isStored }: RecordDraft<LoadForm>): ValuedLoad {
  return {
    id: isStored ? recordId : '',
    muzzleVelocityFps: readTypedNumber(form.velocity) ?? 0,
    bcG7: readTypedNumber(form.bc) ?? 0,
    publishedBcG7: readTypedNumber(form.publishedBc) ?? 0,
    publishedG7FactKey: form.publishedG7FactKey,
    catalogReferences: form.catalogReferences,
  };
}

/** Takes a typed text. What the catalogue said of another bullet or value doesn't stay with the new one. */
export function enterLoadText(form: LoadForm, key: string, text: string): FormChange<LoadForm> {
  if (key === 'bullet') return enterBullet(form, text);
  if (key === 'publishedBc') return enterPublishedG7(form, text);
  return { form: { ...form, [key]: text } };
}

function enterBullet(form: LoadForm, bullet: string): FormChange<LoadForm> {
  const { projectile, ...catalogReferences } = form.catalogReferences;
  if (!projectile || bullet.trim() === projectile.canonicalName) return { form: { ...form, bullet } };
  return {
    form: { ...form, ...NO_PROJECTILE, bullet, catalogReferences },
    status:
      'Projectile identity changed manually. Catalog source, dimensions, and G7 values were cleared; enter and verify the new data.',
  };
}

function enterPublishedG7(form: LoadForm, publishedBc: string): FormChange<LoadForm> {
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
  const { fields } = applyProjectileCatalogSelection(form, {
    canonicalName: projectile.canonicalName,
    facts: detail.facts,
    weightGr: catalogFactNumber(detail, 'projectile.weight_gr'),
    lengthMm: catalogFactNumber(detail, 'projectile.length_mm'),
    diameterMm: catalogFactNumber(detail, 'projectile.diameter_mm'),
  });
  return {
    form: { ...fields, catalogReferences: { ...form.catalogReferences, projectile } },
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
