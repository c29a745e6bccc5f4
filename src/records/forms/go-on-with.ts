import { withoutLot } from '../charges/names/words-of-name';
import type { FormRequest } from '../form-requests';
import type { LoadProfile } from '../record-types';
import { type Driven, drivenOf, isOtherRound, withFormerRecipe } from '../rounds/former-recipes';
import type { OtherMean } from '../velocity/measured-velocity';
import { entriesOfMeasured } from '../velocity/retold-velocities';
import { type LoadForm, loadFormOf } from './load-form';

const WITH_LOT = ['bullet', 'powder'] as const satisfies (keyof Driven & keyof LoadForm)[];

const withoutLots = (rounds: Driven): Driven => ({
  ...drivenOf(rounds),
  ...Object.fromEntries(WITH_LOT.map((part) => [part, withoutLot(rounds[part])])),
});

/**
 * A load's form with the next lot of its powder or bullet, and what was measured with that. Undefined where the rounds differ by more:
 * another charge is another load.
 */
export function goOnWith(load: LoadProfile, rounds: Driven, measured: OtherMean): FormRequest | undefined {
  if (isOtherRound(withoutLots(load), withoutLots(rounds))) return undefined;
  const next = loadFormOf(withFormerRecipe(load, rounds));
  const lots = WITH_LOT.filter((part) => next[part] !== load[part]);
  return {
    kind: 'load',
    id: load.id,
    entries: {
      ...Object.fromEntries(lots.map((part) => [part, next[part]])),
      ...entriesOfMeasured(measured),
    },
  };
}
