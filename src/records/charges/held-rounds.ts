import { numberOrNull, textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { FormField } from '../../ui/form/fields';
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
  heldPowder?: string;
}

/** The same among other words. */
export const UNKNOWN_CHARGE = 'an unknown charge';

/** As a whole sentence, wherever such rounds are told. */
export const nobodyKnows = (rounds: string): string => `Nobody knows what is in ${rounds}.`;

const heldGrainsText = (held: HeldGrains): string => (held === NOT_KNOWN ? UNKNOWN_CHARGE : weighed(held));

/** "42.3 gr", "Harrier", "42.3 gr Harrier" */
export const heldRoundText = ({ heldGrains, heldPowder }: Held): string =>
  [heldGrains && heldGrainsText(heldGrains), heldPowder].filter(Boolean).join(' ');

/** "THEY HOLD 42.3 GR", "THEY HOLD HARRIER" */
export const heldLabel = (held: Held, whoHold = 'THEY HOLD'): string =>
  held.heldGrains === NOT_KNOWN ? 'NOT TO BE FIRED' : `${whoHold} ${heldRoundText(held).toUpperCase()}`;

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
