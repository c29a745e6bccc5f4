import { textOf } from '../../shared/stored-values';
import { partKind } from '../catalog/categories';
import { isAmong } from '../parts/part-names';
import { bulletWeight, isSameMeasure } from '../parts/part-values';
import { lotOfPart } from '../parts/tins';
import type { ComponentRecord, ComponentValue } from '../record-types';

// One part may have several records: one was typed, another came with a file or from a second phone.

/** What differs between two accounts of one bullet. */
const WORKED_OUT = ['bc_g7', 'published_bc_g7', 'projectile_length_in'];

const differs = (one: unknown, other: unknown): boolean => {
  const [said, says] = [textOf(one), textOf(other)];
  return said !== '' && says !== '' && !isAmong([said], says);
};

const isOtherValue = (one: ComponentValue, other: ComponentValue): boolean =>
  isSameMeasure(one, other) &&
  !WORKED_OUT.includes(one.fieldKey) &&
  String(one.value) !== String(other.value);

/**
 * Whether two records of one name are of one part, as far as they tell. Whoever has noted the lot of only one of them may
 * have two cans, and what is published has its true name already.
 */
export const isOnePartTwice = (one: ComponentRecord, other: ComponentRecord): boolean =>
  isOneProduct(one, other) && lotOfPart(one) === lotOfPart(other);

/** The same, whichever can each is. */
export const isOneProduct = (one: ComponentRecord, other: ComponentRecord): boolean =>
  partKind(one.categoryCode) === partKind(other.categoryCode) &&
  isAmong([one.name], other.name) &&
  one.catalogReference?.researchKey === other.catalogReference?.researchKey &&
  bulletWeight(one.values) === bulletWeight(other.values) &&
  !(['manufacturer', 'model', 'partNumber'] as const).some((member) => differs(one[member], other[member])) &&
  !one.values.some((value) => other.values.some((each) => isOtherValue(value, each)));
