import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { roundTo } from '../../shared/numbers';
import { numberOr, type Stored, textOf } from '../../shared/stored-values';
import {
  GRAINS_PER_GRAM,
  GRAINS_PER_POUND,
  gramsInGrains,
  KG_PER_GRAIN,
  METRES_PER_FOOT,
  storedText,
  weighed,
} from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { caseCapacityOf } from '../cartridges/case-capacities';
import { isRimfire } from '../cartridges/same-cartridge';
import { weightsIn } from '../charges/numbers/weights-in-words';
import { isOneBullet, weightsInName } from '../parts/bullet-names';
import { bulletsOfCartridge, mayBeOfSize, sizeInBullet } from '../parts/bullet-sizes';
import type { LoadProfile } from '../record-types';
import { doubtOf, GRAINS, keptInGrams, otherMeaning, PLAUSIBLE } from './plausible';

/** What a load's values are judged beside; 0 where one isn't known. */
export interface LoadValues {
  cartridge: string;
  weightGrains: number;
  diameterInches: number;
  velocityFps: number;
  chargeGrains: number;
}

/** What is asked about itself makes no other value doubtful. */
const soundOr0 = (measure: Parameters<typeof doubtOf>[0], value: unknown): number =>
  doubtOf(measure, value) ? 0 : numberOr(value, 0);

export const valuesOfLoad = (load: Stored): LoadValues => ({
  cartridge: textOf(load.cartridge),
  weightGrains: soundOr0('bulletWeightGrains', load.bulletWeightGrains),
  diameterInches: soundOr0('bulletDiameterInches', load.bulletDiameterInches),
  velocityFps: soundOr0('muzzleVelocityFps', load.muzzleVelocityFps),
  chargeGrains: soundOr0('powderChargeGrains', load.powderChargeGrains),
});

/**
 * What a grain of powder gives the bullet. Black powder gives some 13 joules, a good rifle 80 and a rimfire 150; a
 * velocity in metres per second looks like 7, a charge in grams like 1,200.
 */
function joulesPerGrain({
  weightGrains,
  velocityFps,
  chargeGrains,
}: Pick<LoadValues, 'weightGrains' | 'velocityFps' | 'chargeGrains'>): number | undefined {
  if (!weightGrains || !velocityFps || !chargeGrains) return undefined;
  return (weightGrains * KG_PER_GRAIN * (velocityFps * METRES_PER_FOOT) ** 2) / 2 / chargeGrains;
}
const LEAST_JOULES = 10;
/** No rifle of a smaller calibre is loaded with black powder any more. */
const BLACK_POWDER_INCHES = 0.35;
const LEAST_SMOKELESS_JOULES = 35;
/** With a bullet. Only round balls are faster. */
const FASTEST_BLACK_POWDER_FPS = 1700;
/** Between this and the speed of sound, hardly any of these is loaded. */
const SLOW_SMOKELESS_FPS = 1700;
const MOST_JOULES = 250;

/** Few people enter the diameter. */
const inchesOf = ({ diameterInches, cartridge = '' }: Partial<LoadValues>): number | undefined =>
  diameterInches || bulletsOfCartridge(cartridge)[0];

/** Few loads are slower than sound, but many fly at this number of metres per second. */
const SLOW_FPS = 1200;
/** Only the .17 ones are faster. */
const FASTEST_RIMFIRE_FPS = 2400;
const LEAST_RIMFIRE_INCHES = 0.2;

/**
 * Whether a charge is so small that the same number of grams would fit into the case. It vouches for no velocity: in grams and metres per
 * second, the two look like a load that is slower than sound.
 */
const mayBeGrams = ({ cartridge, chargeGrains }: Partial<LoadValues>): boolean =>
  !!chargeGrains && chargeGrains * GRAINS_PER_GRAM <= (caseCapacityOf(cartridge ?? '') ?? 0);

export function velocityDoubt(velocityFps: number, load: LoadValues): Doubt | undefined {
  const doubt = doubtOf('muzzleVelocityFps', velocityFps);
  if (doubt || !velocityFps) return doubt;
  const joules = mayBeGrams(load) ? undefined : joulesPerGrain({ ...load, velocityFps });
  const inches = inchesOf(load);
  const isOfRimfire = isRimfire(load.cartridge);
  if (isOfRimfire && inches && inches > LEAST_RIMFIRE_INCHES && velocityFps > FASTEST_RIMFIRE_FPS) {
    return {
      message: `${storedText(velocityFps, 'fps')} is faster than any rimfire of this calibre. Is it right?`,
    };
  }
  const [least, slow] =
    inches && inches < BLACK_POWDER_INCHES
      ? [LEAST_SMOKELESS_JOULES, SLOW_SMOKELESS_FPS]
      : [LEAST_JOULES, SLOW_FPS];
  // Without a charge, nothing tells a slow load from a fast one in another unit.
  const isSlow = joules === undefined ? velocityFps < slow && !isOfRimfire : joules < least;
  if (!isSlow) return undefined;
  const isSubsonic = velocityFps < SLOW_FPS;
  const slowFor = joules === undefined ? 'this calibre' : `${weighed(load.chargeGrains)} of powder`;
  const beside =
    isSubsonic && joules === undefined ? 'as slow as a subsonic load' : `very slow for ${slowFor}`;
  const slowDoubt = isSubsonic
    ? {
        message: `${storedText(velocityFps, 'fps')} is ${beside}. Metres per second?`,
        instead: otherMeaning('muzzleVelocityFps', velocityFps).instead,
      }
    : { message: `${storedText(velocityFps, 'fps')} is ${beside}. Is it right?` };
  return joules === undefined ? { ...slowDoubt, isPossible: true } : slowDoubt;
}

/** The most that any case for it holds. */
export const roomIn = (cartridge = ''): number =>
  caseCapacityOf(cartridge) ?? PLAUSIBLE.powderChargeGrains.to;

export const chargeDoubt = (chargeGrains: number, load: LoadValues): Doubt | undefined =>
  doubtOf('powderChargeGrains', chargeGrains, { fits: canBeMeantFor(chargeGrains, load) }) ??
  overfullDoubt(chargeGrains, load) ??
  tooLittleDoubt(chargeGrains, load);

/** How many times its load's charge a number may be that is offered in place of a slip. */
const NEAR_LOAD = 1.3;

/** Whether another number can be what was meant: its case holds that, it drives the bullet, and its load has about as much. */
const canBeMeantFor =
  (typedGrains: number, load: LoadValues) =>
  (grains: number): boolean => {
    const ofLoad = load.chargeGrains === typedGrains ? 0 : load.chargeGrains;
    const isNear = !ofLoad || (grains <= ofLoad * NEAR_LOAD && grains >= ofLoad / NEAR_LOAD);
    return isNear && grains <= (caseCapacityOf(load.cartridge) ?? grains) && !tooLittleDoubt(grains, load);
  };

export function overfullDoubt(chargeGrains: number, load: LoadValues): Doubt | undefined {
  const { cartridge } = load;
  const waterGrains = caseCapacityOf(cartridge);
  if (!waterGrains || chargeGrains <= waterGrains) return undefined;
  const [question, inGrains] = GRAINS;
  const meant = inGrains(chargeGrains);
  const isMeant = canBeMeantFor(chargeGrains, load)(meant);
  return {
    message: `${weighed(chargeGrains)} of powder is more than a ${cartridge} holds: its case is full with about ${waterGrains} gr of water. ${isMeant ? question : 'Is it right?'}`,
    ...(isMeant && { instead: String(meant), ...keptInGrams(chargeGrains) }),
  };
}

/** Whether so little powder drives no bullet out of a rifle, whoever loads it: too little for its case, or for what it has been seen to do. */
export const isNoCharge = (chargeGrains: number, load: Partial<LoadValues>): boolean =>
  mayBeGrams({ ...load, chargeGrains }) ||
  (!doubtOf('muzzleVelocityFps', load.velocityFps) &&
    (joulesPerGrain({ weightGrains: 0, velocityFps: 0, ...load, chargeGrains }) ?? 0) > MOST_JOULES);

/** A scale may show grams. */
export function tooLittleDoubt(
  chargeGrains: number,
  load: Pick<LoadValues, 'weightGrains' | 'velocityFps'> & Partial<LoadValues>,
): Doubt | undefined {
  // A velocity in another unit is asked about itself.
  if (doubtOf('muzzleVelocityFps', load.velocityFps)) return undefined;
  const joules = joulesPerGrain({ ...load, chargeGrains });
  const isTooFast = joules !== undefined && joules > MOST_JOULES;
  const isLittle =
    !isTooFast &&
    (mayBeGrams({ ...load, chargeGrains }) ||
      (joules === undefined && chargeGrains > 0 && chargeGrains < load.weightGrains * leastPowder(load)));
  if (!isTooFast && !isLittle) return undefined;
  const bullet = load.weightGrains ? `behind ${load.weightGrains} gr` : `for a ${load.cartridge}`;
  const beside = isLittle ? bullet : `for ${storedText(load.velocityFps, 'fps')}`;
  const what = `${weighed(chargeGrains)} of powder is too little ${beside}.`;
  const inGrams = chargeGrains * GRAINS_PER_GRAM;
  const room = caseCapacityOf(load.cartridge ?? '') ?? Number.POSITIVE_INFINITY;
  const joulesInGrams = isLittle ? undefined : joulesPerGrain({ ...load, chargeGrains: inGrams });
  const mayBeBlack =
    (inchesOf(load) ?? 0) >= BLACK_POWDER_INCHES && load.velocityFps < FASTEST_BLACK_POWDER_FPS;
  const leastJoules = mayBeBlack ? LEAST_JOULES : LEAST_SMOKELESS_JOULES;
  const isCharge =
    inGrams <= room &&
    (joulesInGrams === undefined ? inGrams < (load.weightGrains || Infinity) : joulesInGrams >= leastJoules);
  // Nobody is offered a charge that no case for this bullet holds.
  return isCharge
    ? { message: `${what} Grams?`, instead: String(gramsInGrains(chargeGrains)) }
    : { message: `${what} Is it right?` };
}

/**
 * Of the bullet's weight. A rimfire has a fortieth of it in powder, and every other rifle more. Where nobody knows how much the case holds,
 * so little may be grams as long as that is less than the bullet: 4.9 behind 225 gr.
 */
const leastPowder = ({ cartridge = '' }: Partial<LoadValues>): number =>
  cartridge.trim() && !caseCapacityOf(cartridge) && !isRimfire(cartridge) ? 1 / GRAINS_PER_GRAM : 1 / 45;

/** The most that a bullet can do worse than the standard G7 one. */
const MOST_FORM_FACTOR = 4;
/** Turned bullets of these calibres fly better than any others. Nobody turns them for 9.3 mm, or so short. */
const LARGE_INCHES = 0.37;
const SHORT = 0.6;

/**
 * The most that a bullet can do better than that one. A G1 value looks twice as good, and a short bullet has no room for a long point:
 * it is what most people hunt with.
 */
function leastFormFactor(weightGrains: number, diameter: number): number {
  const slenderness = weightGrains / GRAINS_PER_POUND / diameter ** 3;
  if (slenderness < SHORT) return 0.97;
  if (diameter >= LARGE_INCHES) return 0.74;
  return slenderness < 0.95 ? 0.92 : 0.78;
}

export function g7Doubt(
  bcG7: number,
  { cartridge, weightGrains, diameterInches }: LoadValues,
  isPublished = false,
): Doubt | undefined {
  const doubt = doubtOf('bcG7', bcG7);
  const diameter = inchesOf({ diameterInches, cartridge });
  if (doubt || !bcG7 || !weightGrains || !diameter) return doubt;
  const formFactor = weightGrains / GRAINS_PER_POUND / diameter ** 2 / bcG7;
  if (formFactor > MOST_FORM_FACTOR) {
    return {
      message: `${bcG7} is less than any bullet of this weight and diameter has. Is the point in its place?`,
      instead: String(Number((bcG7 * 10).toPrecision(6))),
    };
  }
  if (formFactor >= leastFormFactor(weightGrains, diameter)) return undefined;
  const estimate = roundTo(bcG7 * G7_OF_G1, 3);
  const wayOn = isPublished
    ? 'The maker’s G7 is about half its G1.'
    : `For a G1 of ${bcG7}, a G7 of ${estimate} is a first estimate, until you have the maker’s or have calibrated.`;
  const fact = `${bcG7} is more than a bullet of this weight and diameter can have.`;
  return {
    message: `${fact} ${wayOn} Is it a G1 value?`,
    fact,
    instead: isPublished ? undefined : String(estimate),
    // Empty, the field waits for the true one, or leaves it to the published.
    answer: { label: 'YES, CLEAR IT', enters: '' },
  };
}

/** Nobody has published an estimate. */
export const publishedG7Doubt = (bcG7: number, load: LoadValues): Doubt | undefined =>
  g7Doubt(bcG7, load, true);

/** For the long boat-tailed bullets of precision rifles. */
export const G7_OF_G1 = 0.51;

export const G7_HINT =
  'Ballistic coefficient: how well the bullet keeps its speed. Take its maker’s G7 value, not G1. A box that says neither means G1: half of that is a first estimate.';

export const VELOCITY_HINT =
  'How fast the bullet leaves the barrel. Without a chronograph, begin with the number on the box, or on its maker’s page: your first groups farther out than the zero show whether it is right.';

const misfit = (size: string, cartridge: string) => `A bullet of ${size} does not fit a ${cartridge}.`;

type OfBullet = Pick<LoadValues, 'cartridge' | 'diameterInches'> & Partial<LoadValues>;

/** Why a bullet can't be fired from this cartridge, by its diameter or, where nobody entered that, by its name. */
export function bulletMisfit(bullet: string, { cartridge, diameterInches }: OfBullet): string | undefined {
  const fitting = bulletsOfCartridge(cartridge);
  if (diameterInches) {
    return mayBeOfSize([diameterInches], fitting) ? undefined : misfit(`${diameterInches} in`, cartridge);
  }
  const size = sizeInBullet(bullet);
  return size && !mayBeOfSize(size.inches, fitting) ? misfit(size.told, cartridge) : undefined;
}

const ofAnotherRifle = (message: string): Doubt => ({ message: `${message} Is it for another rifle?` });

export function diameterDoubt(diameterInches: number, load: LoadValues): Doubt | undefined {
  const doubt = doubtOf('bulletDiameterInches', diameterInches);
  const wrong = diameterInches ? bulletMisfit('', { ...load, diameterInches }) : undefined;
  return doubt ?? (wrong ? ofAnotherRifle(wrong) : undefined);
}

/** The same for a bullet of which only the name tells the diameter, and for one whose name tells another weight. */
export function bulletDoubt(bullet: string, load: OfBullet): Doubt | undefined {
  const wrong = load.diameterInches ? undefined : bulletMisfit(bullet, load);
  if (wrong) return ofAnotherRifle(wrong);
  const { weightGrains = 0 } = load;
  const told = weightsIn(bullet);
  // "2.69 g" is read in both units.
  const own = told.flatMap(({ shown, grains }) => (isWeight(grains, weightGrains) ? shown : []));
  const other = told.find(({ shown }) => !own.includes(shown));
  return weightGrains > 0 && other
    ? {
        message: `“${other.shown}” is written here, and this bullet weighs ${weightGrains} gr. Is it right?`,
      }
    : undefined;
}

/** The same for one whose name tells no diameter: all other loads with this bullet are for rifles that take another one. */
export function bulletElsewhereDoubt(
  bullet: string,
  { cartridge, weightGrains, diameterInches }: LoadValues,
  loads: readonly LoadProfile[],
  loadId: unknown,
): Doubt | undefined {
  if (!bullet.trim() || diameterInches || sizeInBullet(bullet)) return undefined;
  // Until its weight is entered, a name often tells it.
  const weights = weightGrains ? [weightGrains] : weightsInName(bullet);
  const named = (weights.length > 0 ? weights : [0]).map((weight) => ({
    bullet,
    bulletWeightGrains: weight,
  }));
  const alike = loads.filter(
    (other) =>
      other.id !== loadId && isPersonalItemVisible(other) && named.some((each) => isOneBullet(other, each)),
  );
  const fitting = bulletsOfCartridge(cartridge);
  const [first] = alike;
  return first && alike.every((other) => !mayBeOfSize(bulletsOfCartridge(other.cartridge), fitting))
    ? ofAnotherRifle(
        `“${first.name}” has this bullet in ${first.cartridge}, and a ${cartridge} takes another diameter.`,
      )
    : undefined;
}

/** Boxes tell grams to a tenth, and scales a little more. */
const ROUNDING_GRAINS = 0.05 * GRAINS_PER_GRAM;
const isWeight = (told: number, grains: number) =>
  Math.abs(told - grains) <= Math.max(ROUNDING_GRAINS, grains / 100);

/** Grains to the cube of the diameter: a round ball has 1,500, the longest bullets 9,000. */
const LIGHTEST = 1400;
const HEAVIEST = 9500;

export function weightDoubt(
  weightGrains: number,
  { cartridge, diameterInches }: LoadValues,
): Doubt | undefined {
  const doubt = doubtOf('bulletWeightGrains', weightGrains);
  const diameters = diameterInches ? [diameterInches] : bulletsOfCartridge(cartridge);
  if (doubt || !weightGrains || diameters.length === 0) return doubt;
  const least = LIGHTEST * Math.min(...diameters) ** 3;
  const most = HEAVIEST * Math.max(...diameters) ** 3;
  if (weightGrains >= least && weightGrains <= most) return undefined;
  const bullets = diameterInches ? `bullet of ${diameterInches} in` : `bullet for a ${cartridge}`;
  const inGrams = weightGrains * GRAINS_PER_GRAM;
  return weightGrains < least
    ? {
        message: `${weightGrains} gr is lighter than any ${bullets}. ${inGrams < most ? 'Grams?' : 'Is it right?'}`,
        instead: inGrams < most ? String(Math.round(inGrams)) : undefined,
      }
    : { message: `${weightGrains} gr is heavier than any ${bullets}. Is it right?` };
}
