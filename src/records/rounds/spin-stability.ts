import { numberOr } from '../../shared/stored-values';
import { bulletsOfCartridge } from '../parts/bullet-sizes';
import { type LoadValues, valuesOfLoad } from '../plausible/plausible-load';
import type { LoadProfile, RifleProfile } from '../record-types';

/** Where only the cartridge tells it, the thickest that it takes: that one needs the least spin. */
export const thickestInches = ({ cartridge, diameterInches }: LoadValues): number =>
  diameterInches || Math.max(0, ...bulletsOfCartridge(cartridge));

/** The velocity for which Miller's rule is written. */
const RULE_FPS = 2800;

/** Miller's rule for the air at sea level: from 1 on, a bullet flies with its tip ahead. Null where a value of it is unknown. */
export function spinStability(lengthInches: number, load: LoadValues, twistInches: number): number | null {
  const { weightGrains, velocityFps } = load;
  const inches = thickestInches(load);
  if (![lengthInches, weightGrains, inches, twistInches].every((value) => value > 0)) return null;
  const ofRule = (30 * weightGrains) / (twistInches ** 2 * lengthInches * (1 + (lengthInches / inches) ** 2));
  return ofRule * ((velocityFps || RULE_FPS) / RULE_FPS) ** (1 / 3);
}

export function stabilityOfLoad({ twistInches }: RifleProfile, load: LoadProfile): number | null {
  const lengthInches = numberOr(load.bulletLengthInches, 0);
  // Fits fly thousands of bullets that nobody has measured.
  return lengthInches
    ? spinStability(lengthInches, valuesOfLoad({ ...load }), numberOr(twistInches, 0))
    : null;
}
