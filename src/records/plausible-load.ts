import { numberOr, type Stored, textOf } from '../shared/stored-values';
import {
  GRAINS_PER_GRAM,
  GRAINS_PER_POUND,
  KG_PER_GRAIN,
  METRES_PER_FOOT,
  MM_PER_INCH,
} from '../shared/units';
import type { Doubt } from '../ui/form/fields';
import { normalizeChambering } from './chambering';
import { doubtOf } from './plausible';

/** What a load's values are judged beside; 0 where one isn't known. */
export interface LoadValues {
  cartridge: string;
  weightGrains: number;
  diameterInches: number;
  velocityFps: number;
  chargeGrains: number;
}

export const valuesOfLoad = (load: Stored): LoadValues => ({
  cartridge: textOf(load.cartridge),
  weightGrains: numberOr(load.bulletWeightGrains, 0),
  diameterInches: numberOr(load.bulletDiameterInches, 0),
  velocityFps: numberOr(load.muzzleVelocityFps, 0),
  chargeGrains: numberOr(load.powderChargeGrains, 0),
});

/**
 * What a grain of powder gives the bullet. Black powder gives some 13 joules, a good rifle 80 and a rimfire 150; a
 * velocity in metres per second looks like 7, a charge in grams like 1,200.
 */
function joulesPerGrain({ weightGrains, velocityFps, chargeGrains }: LoadValues): number | undefined {
  if (!weightGrains || !velocityFps || !chargeGrains) return undefined;
  return (weightGrains * KG_PER_GRAIN * (velocityFps * METRES_PER_FOOT) ** 2) / 2 / chargeGrains;
}
const LEAST_JOULES = 10;
const MOST_JOULES = 250;

/** Few loads are slower than sound, but many fly at this number of metres per second. */
const SLOW_FPS = 1200;
const RIMFIRE = /rimfire|\b(?:lr|wmr|hmr|hm2|mach 2)\b/;

export function velocityDoubt(velocityFps: number, load: LoadValues): Doubt | undefined {
  const doubt = doubtOf('muzzleVelocityFps', velocityFps);
  if (doubt || !velocityFps) return doubt;
  const joules = joulesPerGrain({ ...load, velocityFps });
  // Without a charge, nothing tells a slow load from a fast one in another unit.
  const isSlow =
    joules === undefined
      ? velocityFps < SLOW_FPS && !RIMFIRE.test(normalizeChambering(load.cartridge))
      : joules < LEAST_JOULES;
  if (!isSlow) return undefined;
  const beside =
    joules === undefined ? 'as slow as a subsonic load' : `very slow for ${load.chargeGrains} gr of powder`;
  return {
    message: `${velocityFps} fps is ${beside}. Metres per second?`,
    instead: String(Math.round(velocityFps / METRES_PER_FOOT)),
  };
}

export function chargeDoubt(chargeGrains: number, load: LoadValues): Doubt | undefined {
  const doubt = doubtOf('powderChargeGrains', chargeGrains);
  const joules = joulesPerGrain({ ...load, chargeGrains });
  if (doubt || joules === undefined || joules <= MOST_JOULES) return doubt;
  return {
    message: `${chargeGrains} gr of powder is too little for ${load.velocityFps} fps. Grams?`,
    instead: String(Number((chargeGrains * GRAINS_PER_GRAM).toFixed(1))),
  };
}

/** The most that a bullet can do better than the standard G7 one, and worse. A G1 value looks twice as good. */
const FORM_FACTOR = { least: 0.74, most: 4 };

export function g7Doubt(
  bcG7: number,
  { cartridge, weightGrains, diameterInches }: LoadValues,
): Doubt | undefined {
  const doubt = doubtOf('bcG7', bcG7);
  // Few people enter the diameter, and the cartridge's name is near enough.
  const diameter = diameterInches || nominalBoreInches(cartridge);
  if (doubt || !bcG7 || !weightGrains || !diameter) return doubt;
  const formFactor = weightGrains / GRAINS_PER_POUND / diameter ** 2 / bcG7;
  if (formFactor > FORM_FACTOR.most) {
    return {
      message: `${bcG7} is less than any bullet of this weight and diameter has. Is the point in its place?`,
      instead: String(Number((bcG7 * 10).toPrecision(6))),
    };
  }
  return formFactor < FORM_FACTOR.least
    ? {
        message: `${bcG7} is more than a bullet of this weight and diameter can have. The maker’s G7 is about half its G1. Is it a G1 value?`,
        // Half of it would be a guess. Empty, the field waits for the true one, or leaves it to the published.
        answer: { label: 'YES, CLEAR IT', enters: '' },
      }
    : undefined;
}

/** The size in a cartridge's name, in inches: ".308", "300", "30-06", "6.5 mm", "8x57". */
function nominalBoreInches(cartridge: string): number | undefined {
  if (/gauge|\bga\b|\bbore\b/i.test(cartridge)) return undefined;
  const [written] = /\.?\d+(?:[.,]\d+)?/.exec(cartridge) ?? [];
  if (!written) return undefined;
  const size = Number(written.replace(',', '.'));
  if (size < 1) return size;
  if (size < 16) return size / MM_PER_INCH;
  if (size < 100) return size / 100;
  return size < 1000 ? size / 1000 : undefined;
}

/** Names give the bore, the groove or neither exactly: a .444 takes bullets of .429, a .404 those of .423. */
const NARROWER_INCHES = 0.026;
const WIDER_INCHES = 0.02;

export function diameterDoubt(diameterInches: number, { cartridge }: LoadValues): Doubt | undefined {
  const doubt = doubtOf('bulletDiameterInches', diameterInches);
  const bore = nominalBoreInches(cartridge);
  if (doubt || !diameterInches || bore === undefined) return doubt;
  const difference = diameterInches - bore;
  return difference > WIDER_INCHES || difference < -NARROWER_INCHES
    ? { message: `A bullet of ${diameterInches} in does not fit a ${cartridge}. Is it for another rifle?` }
    : undefined;
}
