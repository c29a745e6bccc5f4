import { numberOrNull, textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { FormField } from '../../ui/form/fields';
import type { Bullet } from '../parts/bullet-names';
import type { LoadProfile } from '../record-types';

// Whoever weighs again, or looks at the bottle, may find that rounds hold something else than they should.

/** What stands for a charge that nobody can say, such as that of a double one. Such rounds aren't to be fired. */
export const NOT_KNOWN = 'not known';

export type HeldGrains = number | typeof NOT_KNOWN;

/** As it was stored or typed; null where neither a number nor that stands there. */
export const readHeldGrains = (value: unknown, read = numberOrNull): HeldGrains | null =>
  textOf(value).trim().toLowerCase() === NOT_KNOWN ? NOT_KNOWN : read(value);

/** As far as it is a number. */
export const knownGrains = (held: HeldGrains | null | undefined): number =>
  held && held !== NOT_KNOWN ? held : 0;

/** Of what a batch and some of its rounds are said to have: words beside them are held to that. */
export const greaterOf = (...held: readonly (HeldGrains | null | undefined)[]): number =>
  Math.max(...held.map(knownGrains));

/** What somebody has found in rounds. */
export interface Held {
  heldGrains?: HeldGrains | null;
  /** What only some of them hold. */
  grainsOfSome?: HeldGrains | null;
  heldPowder?: string;
}

/** The same among other words. */
export const UNKNOWN_CHARGE = 'an unknown charge';

/** What words may say of rounds. */
export interface PerhapsHeld extends Held {
  /** Another bullet, as it is told. */
  otherBullet?: string;
  /** Where it is surely which. */
  meantBullet?: Bullet;
}

/** As a whole sentence, wherever such rounds are told. */
export const nobodyKnows = (rounds: string): string => `Nobody knows what is in ${rounds}.`;

const heldGrainsText = (held: HeldGrains): string => (held === NOT_KNOWN ? UNKNOWN_CHARGE : weighed(held));

/** "42.3 gr", "Harrier", "42.3 gr Harrier" */
export const heldRoundText = ({ heldGrains, heldPowder }: Held): string =>
  [heldGrains && heldGrainsText(heldGrains), heldPowder].filter(Boolean).join(' ');

/** "THEY HOLD 42.3 GR", "SOME HOLD 42.3 GR" */
export const heldLabel = (held: string, whoHold = 'THEY HOLD'): string => `${whoHold} ${held.toUpperCase()}`;

/** What may be true of rounds, and what is recorded of them then. */
export interface HeldAnswer {
  label: string;
  member: keyof Held;
  /** Undefined where their owner has to say how much it is. */
  value?: HeldGrains | string;
  /** What all of them have in truth: where the bullet of rounds is recorded, that says more than the value. */
  bullet?: Bullet;
}

/** The owner of such rounds is told not to fire them. */
export const NOBODY_KNOWS = 'NOBODY KNOWS WHAT THEY HOLD';

/**
 * All answers to what rounds hold, wherever that is asked, if it may be `perhaps`: all of them do, some do, or nobody knows. Whoever meant
 * something else keeps what is recorded.
 */
export function heldAnswers(
  { heldGrains, heldPowder, otherBullet, meantBullet: bullet }: PerhapsHeld = {},
  whoHold = 'THEY HOLD',
): readonly HeldAnswer[] {
  const value = knownGrains(heldGrains) || undefined;
  const charge = value ? weighed(value) : 'another charge';
  const isOfCharge = value !== undefined || !(heldGrains || heldPowder);
  return [
    ...(isOfCharge
      ? ([
          { label: heldLabel(charge, whoHold), member: 'heldGrains', value },
          { label: heldLabel(charge, 'SOME HOLD'), member: 'grainsOfSome', value },
        ] as const)
      : []),
    ...(heldPowder
      ? ([
          { label: heldLabel(heldPowder, whoHold), member: 'heldPowder', value: heldPowder },
          // Nobody can tell which of them do, and each has its own maximum.
          { label: heldLabel(heldPowder, 'SOME HOLD'), member: 'grainsOfSome', value: NOT_KNOWN },
        ] as const)
      : []),
    ...(otherBullet
      ? ([
          // Their charge is known, and too much for that one: nobody is to fire them, either.
          { label: heldLabel(otherBullet, 'IT IS'), member: 'heldGrains', value: NOT_KNOWN, bullet },
          { label: heldLabel(otherBullet, 'SOME HAVE'), member: 'grainsOfSome', value: NOT_KNOWN },
        ] as const)
      : []),
    { label: NOBODY_KNOWS, member: 'heldGrains', value: NOT_KNOWN },
  ];
}

/** Said before anybody records them with something else. */
export const recordedWith = (held: string): string => `These rounds were recorded with ${held}.`;

/** A field for the charge of rounds that exist. */
export const orNotKnown = <Field extends FormField>(field: Field): Field => ({
  ...field,
  read: (typed: string) => readHeldGrains(typed, () => null) ?? field.read(typed),
  problem: (value: unknown, beside: unknown) =>
    value === NOT_KNOWN ? undefined : field.problem?.(value, beside),
  doubt: (value: unknown, beside: unknown) =>
    value === NOT_KNOWN ? undefined : field.doubt?.(value, beside),
});

/** A load as these rounds were, in place of what it has. */
export const asHeld = <Load extends Pick<LoadProfile, 'powderChargeGrains' | 'powder'>>(
  load: Load,
  { heldGrains, heldPowder }: Held,
): Load => ({
  ...load,
  powderChargeGrains: knownGrains(heldGrains) || load.powderChargeGrains,
  powder: heldPowder || load.powder,
});
