import { readTypedNumber } from '../../ui/form/typed-number';
import type { LoadForm } from './load-form';
import type { RifleForm } from './rifle-form';
import { clickInForce } from './rifle-scope';

/** What a solution needs, by the name under which it misses it, and the field that gives it. */
export interface NeededFact<Form> {
  fact: string;
  key: keyof Form & string;
  /** What the form has of it, where that isn't simply the field's text. */
  given?(form: Form): unknown;
}

export const RIFLE_FACTS: readonly NeededFact<RifleForm>[] = [
  { fact: 'Rifle profile name', key: 'name' },
  { fact: 'Chambering / caliber', key: 'caliber' },
  { fact: 'Barrel length', key: 'barrel' },
  { fact: 'Twist rate', key: 'twist' },
  { fact: 'Measured sight height', key: 'sight' },
  { fact: 'Zero distance', key: 'zero' },
  {
    fact: 'Turret click unit/value',
    key: 'manualClickValue',
    given: (form) => clickInForce(form).clickValue,
  },
];

export const LOAD_FACTS: readonly NeededFact<LoadForm>[] = [
  { fact: 'Load name', key: 'name' },
  { fact: 'Projectile', key: 'bullet' },
  { fact: 'Projectile weight', key: 'weight' },
  {
    fact: 'G7 ballistic coefficient',
    key: 'bc',
    given: ({ bc, publishedBc }) => (isGiven(bc) ? bc : publishedBc),
  },
  { fact: 'Measured muzzle velocity', key: 'velocity' },
];

/** A measure of 0 is none. */
function isGiven(value: unknown): boolean {
  const text = String(value).trim();
  return text !== '' && readTypedNumber(text) !== 0;
}

/** What a solution still waits for, from the top of the form. */
export const missingFacts = <Form>(facts: readonly NeededFact<Form>[], form: Form): NeededFact<Form>[] =>
  facts.filter(({ key, given }) => !isGiven(given ? given(form) : form[key]));
