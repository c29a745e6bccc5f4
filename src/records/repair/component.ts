/*
 * Repairs the stored list of the user’s own components, with their names, values and catalogue
 * reference. A component without a name is dropped, and so are single values that have no field
 * key or that nobody entered. Members this code doesn’t know are carried along, so repairing
 * doesn’t lose them.
 */
import { entriesOf, personalListNormalizer, type WithEvery } from '../../document/repair/item-list';
import { idOf, recordTimes } from '../../document/repair/values';
import { firstText } from '../../shared/first-text';
import { preferStored } from '../../shared/prefer-stored';
import { listOf, type Stored, textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { COMPONENT_VALUE_ORIGINS, type ComponentRecord, type ComponentValue } from '../record-types';
import { normalizeCatalogReference } from './catalog-references';

export const normalizeComponents = personalListNormalizer((stored): WithEvery<ComponentRecord> | null => {
  // The former name of categoryCode is taken out here, so that it isn’t carried along with the
  // rest.
  const { category, ...kept } = stored;
  const name = textOf(stored.name);
  if (!name) return null;
  // What is kept comes first, so that each repaired member below replaces its stored one.
  return {
    ...kept,
    id: idOf(stored, 'component'),
    categoryCode: firstText(stored.categoryCode, category, 'other'),
    name,
    names: namesIn(stored.names),
    namesTakenBack: namesIn(stored.namesTakenBack),
    manufacturer: textOf(stored.manufacturer),
    model: textOf(stored.model),
    partNumber: textOf(stored.partNumber),
    notes: textOf(stored.notes),
    catalogReference: normalizeCatalogReference(stored.catalogReference),
    values: entriesOf(stored.values, normalValue),
    archivedAt: firstText(stored.archivedAt) || null,
    ...recordTimes(stored),
  };
});

function namesIn(stored: unknown): string[] | undefined {
  // An empty list becomes undefined, the same as no names at all.
  const names = listOf(stored).map(textOf).filter(Boolean);
  return names.length > 0 ? preferStored(stored, names) : undefined;
}

/** Earlier releases wrote the charge of whichever load was saved last into its powder. */
const isChargeOfSomeLoad = ({ fieldKey, label }: Stored) => fieldKey === 'charge_gr' && label === 'Charge';

/**
 * Weights, lengths, diameters and ballistic coefficients of a bullet: a real one is above 0.
 */
const OF_LOADS = [
  'projectile_weight_gr',
  'bc_g7',
  'published_bc_g7',
  'projectile_length_in',
  'projectile_diameter_in',
];

/** Earlier releases also wrote what nobody had entered: as 0, which none of these can be. */
const isNeverEntered = ({ fieldKey, value, origin }: Stored) =>
  value === 0 && origin === 'user_entered' && OF_LOADS.includes(textOf(fieldKey));

/**
 * Both checks look at the stored value before defaults are filled in: a 0 for bc_g7 is dropped
 * only when it is marked user_entered, not when its origin is missing. An origin that isn’t known
 * becomes user_entered afterwards. For label and unit, undefined stays undefined, and a unit of
 * null stays null.
 */
function normalValue(stored: Stored): ComponentValue | null {
  const fieldKey = firstText(stored.fieldKey, stored.field_key);
  if (!fieldKey || isChargeOfSomeLoad(stored) || isNeverEntered(stored)) return null;
  const { label, unit } = stored;
  return {
    fieldKey,
    label: label === undefined ? undefined : textOf(label),
    value: stored.value,
    unit: unit === undefined || unit === null ? unit : textOf(unit),
    origin: COMPONENT_VALUE_ORIGINS.find((origin) => origin === stored.origin) ?? 'user_entered',
    updatedAt: firstText(stored.updatedAt, nowIso()),
  };
}
