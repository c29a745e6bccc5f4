import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { MM_PER_INCH } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { bulletsOfCartridge } from '../parts/bullet-sizes';
import type { LoadProfile, RifleProfile } from '../record-types';
import { spinStability, thickestInches } from '../rounds/spin-stability';
import { doubtOf } from './plausible';
import { type LoadValues, valuesOfLoad } from './plausible-load';

/** The thin air of high mountains gives a quarter more. */
const SURELY_TUMBLES = 0.8;

/** Why a bullet can't fly out of a barrel with this twist, as far as all of its values are known. */
export function tumblingDoubt(
  lengthInches: number,
  load: LoadValues,
  twistInches: number,
): Doubt | undefined {
  const stability = spinStability(lengthInches, load, twistInches);
  return stability !== null && stability < SURELY_TUMBLES
    ? {
        message: `A bullet of ${load.weightGrains} gr that is ${lengthInches} in long would tumble out of a barrel with a twist of 1:${twistInches}. Are its length and the twist right?`,
        isPossible: true,
      }
    : undefined;
}

/** The longest have some six calibers, and the shortest rounds ten. */
const MOST_CALIBERS = 7;

export function bulletLengthDoubt(
  lengthInches: number,
  load: LoadValues,
  twistInches: number,
): Doubt | undefined {
  const doubt = doubtOf('bulletLengthInches', lengthInches);
  const inches = thickestInches(load);
  if (doubt || !lengthInches) return doubt;
  return inches && lengthInches > inches * MOST_CALIBERS
    ? {
        message: `${lengthInches} in is longer than any bullet of this calibre. Is it the length of the whole cartridge?`,
      }
    : tumblingDoubt(lengthInches, load, twistInches);
}

/** The twist that the load's bullet gets; 0 where nobody says it, as of a former barrel. */
export function twistFor(
  { rifleId, cartridge }: Pick<LoadProfile, 'rifleId' | 'cartridge'>,
  rifles: readonly RifleProfile[],
): number {
  const rifle = rifles.find(({ id }) => id === rifleId);
  return rifle && isSameCartridge(rifle.caliber, cartridge) ? rifle.twistInches : 0;
}

/** Only thick bullets, or round ones, fly with less spin. */
const SLOWEST_TWIST = 20;
const THIN_INCHES = 0.35;
/** Short .22 barrels often have just that twist. */
const LEAST_BARREL_INCHES = 17;

type Barrel = Pick<RifleProfile, 'id' | 'caliber' | 'barrelLengthMm'>;

/** What looks mistyped in a twist: by itself, beside the barrel, or beside the bullets that it has to spin. */
export function twistDoubt(
  twistInches: number,
  { id, caliber, barrelLengthMm }: Barrel,
  loads: readonly LoadProfile[],
): Doubt | undefined {
  const doubt = doubtOf('twistInches', twistInches);
  if (doubt || !twistInches) return doubt;
  const bullets = bulletsOfCartridge(caliber);
  const isThin = bullets.length > 0 && Math.max(...bullets) < THIN_INCHES;
  const isBarrel =
    twistInches >= LEAST_BARREL_INCHES && Math.abs(barrelLengthMm / MM_PER_INCH - twistInches) < 0.2;
  if (isThin && (isBarrel || twistInches > SLOWEST_TWIST)) {
    const question = isBarrel ? 'Is it the barrel’s length?' : 'Is it right?';
    return { message: `1:${twistInches} is a slow twist for a ${caliber}. ${question}` };
  }
  return loads
    .filter(
      (load) =>
        load.rifleId === id && isPersonalItemVisible(load) && isSameCartridge(load.cartridge, caliber),
    )
    .map((load) => tumblingDoubt(load.bulletLengthInches ?? 0, valuesOfLoad({ ...load }), twistInches))
    .find(Boolean);
}
