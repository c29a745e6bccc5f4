import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { bareName } from '../../shared/words';
import { readTypedNumber } from '../../ui/form/typed-number';
import { inUnit, namesUnit } from '../../ui/form/typed-unit';
import { partKind } from '../catalog/categories';
import type { ComponentRecord, ComponentValue } from '../record-types';
import { type Bullet, weightsInName } from './bullet-names';

// A part's values come from the catalogue, from its loads and from its owner, under several names.

/** What loads call the values of their bullet that the catalogue has, too. */
const PUBLISHED_AS: Readonly<Record<string, string>> = {
  'projectile.weight_gr': 'projectile_weight_gr',
  'projectile.bc_g7': 'published_bc_g7',
  'projectile.length_mm': 'projectile_length_in',
  'projectile.diameter_mm': 'projectile_diameter_in',
};

const measureOf = ({ fieldKey }: ComponentValue): string => PUBLISHED_AS[fieldKey] ?? fieldKey;

/** Whoever enters a value in the part's own form gives it a key of its own, under the same words. */
export const isSameMeasure = (...values: [ComponentValue, ComponentValue]): boolean => {
  const [word, otherWord] = values.map(({ label, fieldKey }) => bareName(label || fieldKey));
  const [measure, otherMeasure] = values.map(measureOf);
  return measure === otherMeasure || word === otherWord;
};

/** The weight by which bullets of one name differ, in grains; undefined where nobody has told it. Its owner may have written “11,7” and “g”. */
export function bulletWeight(values: readonly ComponentValue[] = []): number | undefined {
  const { value, unit } = values.find((each) => measureOf(each) === 'projectile_weight_gr') ?? {};
  const told = textOf(value);
  return readTypedNumber(inUnit(namesUnit(told, 'gr') ? told : `${told} ${unit ?? ''}`, 'gr')) || undefined;
}

/** All bullets that somebody here has loaded or bought, as far as their weight is told. Hardly any book has a line for each. */
export const bulletsAmong = remembered((parts: readonly ComponentRecord[]): readonly Bullet[] =>
  parts
    .filter(({ categoryCode }) => partKind(categoryCode) === 'projectile')
    .flatMap(({ name, values }) => {
      const [bulletWeightGrains] = [bulletWeight(values) ?? [], weightsInName(name)].flat();
      return bulletWeightGrains ? { bullet: name, bulletWeightGrains } : [];
    }),
);

/** The same values once its owner has said that it weighs something else. */
export const withBulletWeight = (values: readonly ComponentValue[], grains: number): ComponentValue[] =>
  values.map((each) =>
    measureOf(each) === 'projectile_weight_gr'
      ? { ...each, value: grains, unit: 'gr', origin: 'user_entered', updatedAt: nowIso() }
      : each,
  );

const isSaidIn = (said: readonly ComponentValue[], { fieldKey, value }: ComponentValue): boolean =>
  said.some((each) => each.fieldKey === fieldKey && each.value === value);

export const withoutValues = (
  known: readonly ComponentValue[],
  said: readonly ComponentValue[],
): ComponentValue[] => known.filter((value) => !isSaidIn(said, value));

/** A part's values with those that it lacks. What was only `said` by the same load follows it. */
export function withLacking(
  known: readonly ComponentValue[],
  told: readonly ComponentValue[],
  said: readonly ComponentValue[],
): ComponentValue[] {
  const kept = known.flatMap((value) => {
    const now = told.find(({ fieldKey }) => fieldKey === value.fieldKey);
    return isSaidIn(said, value) && now?.value !== value.value ? (now ?? []) : value;
  });
  return [...kept, ...told.filter((value) => !kept.some((other) => isSameMeasure(value, other)))];
}

/** The owner's own values stay beside the new ones. A value that says what it said before keeps its time. */
export function withPublishedAnew(
  known: readonly ComponentValue[],
  told: readonly ComponentValue[],
): ComponentValue[] {
  const isPublishedAnew = told.some(({ origin }) => origin === 'published_snapshot');
  const own = known.filter(
    ({ origin, fieldKey }) =>
      !(isPublishedAnew && origin === 'published_snapshot') &&
      !told.some((value) => value.fieldKey === fieldKey),
  );
  return [
    ...own,
    ...told.map(
      (value) => known.find((old) => isSameContent({ ...value, updatedAt: old.updatedAt }, old)) ?? value,
    ),
  ];
}
