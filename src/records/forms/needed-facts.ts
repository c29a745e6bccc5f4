import { numberOr, textOf } from '../../shared/stored-values';
import { readTypedNumber } from '../../ui/form/typed-number';
import type { LoadProfile, RifleProfile } from '../record-types';
import type { LoadForm } from './load-form';
import type { RifleForm } from './rifle-form';
import { clickInForce } from './rifle-scope';

/** What a solution needs, by the name under which it misses it, and the field that gives it. */
export interface NeededFact<Form, Profile = unknown> {
  fact: string;
  /** None for what saving the record puts right by itself. */
  key?: keyof Form & string;
  isRecorded(profile: Profile): boolean;
  /** What the form has of it, where that isn't simply the field's text. */
  given?(form: Form): unknown;
}

const isFilled = (value: unknown): boolean => textOf(value).trim() !== '';
const isPositive = (value: unknown): boolean => numberOr(value, 0) > 0;

export const TURRET_CLICK = 'Turret click unit/value';
export const BULLET_WEIGHT = 'Projectile weight';

/** From the top of the form. */
export const RIFLE_FACTS: readonly NeededFact<RifleForm, RifleProfile>[] = [
  { fact: 'Rifle profile name', key: 'name', isRecorded: ({ name }) => isFilled(name) },
  { fact: 'Chambering / caliber', key: 'caliber', isRecorded: ({ caliber }) => isFilled(caliber) },
  { fact: 'Barrel length', key: 'barrel', isRecorded: ({ barrelLengthMm }) => isPositive(barrelLengthMm) },
  { fact: 'Twist rate', key: 'twist', isRecorded: ({ twistInches }) => isPositive(twistInches) },
  {
    fact: 'Measured sight height',
    key: 'sight',
    isRecorded: ({ sightHeightMm }) => isPositive(sightHeightMm),
  },
  { fact: 'Zero distance', key: 'zero', isRecorded: ({ zeroDistanceM }) => isPositive(zeroDistanceM) },
  {
    fact: TURRET_CLICK,
    key: 'manualClickValue',
    isRecorded: ({ clickUnit, clickValue }) =>
      isPositive(clickValue) && (clickUnit === 'moa' || clickUnit === 'mil'),
    given: (form) => clickInForce(form).clickValue,
  },
];

export const LOAD_FACTS: readonly NeededFact<LoadForm, LoadProfile>[] = [
  { fact: 'Load name', key: 'name', isRecorded: ({ name }) => isFilled(name) },
  { fact: 'Load cartridge', isRecorded: ({ cartridge }) => isFilled(cartridge) },
  { fact: 'Projectile', key: 'bullet', isRecorded: ({ bullet }) => isFilled(bullet) },
  {
    fact: BULLET_WEIGHT,
    key: 'weight',
    isRecorded: ({ bulletWeightGrains }) => isPositive(bulletWeightGrains),
  },
  {
    fact: 'G7 ballistic coefficient',
    key: 'bc',
    isRecorded: ({ bcG7, publishedBcG7 }) => isPositive(bcG7) || isPositive(publishedBcG7),
    given: ({ bc, publishedBc }) => (isGiven(bc) ? bc : publishedBc),
  },
  {
    fact: 'Measured muzzle velocity',
    key: 'velocity',
    isRecorded: ({ muzzleVelocityFps }) => isPositive(muzzleVelocityFps),
  },
];

/** A measure of 0 is none. */
function isGiven(value: unknown): boolean {
  const text = String(value).trim();
  return text !== '' && readTypedNumber(text) !== 0;
}

export interface MissingFact {
  fact: string;
  key: string;
}

/** What a solution still waits for that the form can give, from its top. */
export const missingFacts = <Form>(facts: readonly NeededFact<Form>[], form: Form): MissingFact[] =>
  facts.flatMap(({ fact, key, given }) =>
    key && !isGiven(given ? given(form) : form[key]) ? { fact, key } : [],
  );
