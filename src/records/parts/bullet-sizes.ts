import { rememberedText } from '../../shared/remembered';
import { plainCartridge } from '../cartridges/cartridge-names';
import { normalizeChambering } from '../cartridges/chambering';

/**
 * The diameters of bullets in inches, each with the sizes by which cartridges and bullets are called. Few names give the
 * diameter: a .444 takes bullets of .429, a 7.62 those of .308 or .311.
 */
const SIZES: readonly [inches: number, names: string][] = [
  [0.172, '17 172'],
  [0.204, '20 204'],
  [0.221, '5.45'],
  [0.224, '5.56 5.6 5.7 22 218 219 220 221 222 223 224 225'],
  [0.228, '5.6'],
  [0.243, '6 24 240 243 244'],
  [0.257, '25 250 256 257'],
  [0.264, '6.5 26 260 264'],
  [0.268, '6.5'],
  [0.277, '6.8 27 270 277'],
  [0.284, '7 28 280 284'],
  [0.3, '7.35'],
  [0.308, '7.5 7.62 7.65 30 300 307 308 303'],
  [0.311, '7.62 7.65 7.7 303 310'],
  [0.3125, '7.65 303 32'],
  [0.318, '8'],
  [0.321, '32'],
  [0.323, '7.92 8 325'],
  [0.33, '8 318'],
  [0.338, '8.6 33 338 340'],
  [0.348, '348'],
  [0.352, '351'],
  [0.355, '9 350'],
  [0.358, '9 35 350 356 357 358 360 38'],
  [0.366, '9.3 360 366'],
  [0.375, '9.5 37 375 376 378'],
  [0.377, '38'],
  [0.401, '10 38 40 400'],
  [0.408, '40 400 408'],
  [0.411, '41 400 405'],
  [0.416, '416'],
  [0.423, '10.75 404 423'],
  [0.429, '44 444 445'],
  [0.452, '45 450 454 460'],
  [0.458, '45 450 458 460'],
  [0.474, '470 475 480'],
  [0.5, '50 500'],
  [0.505, '505'],
  [0.51, '12.7 50 500'],
];

const BY_NAME: ReadonlyMap<string, readonly number[]> = new Map(
  SIZES.flatMap(([, names]) => names.split(' ')).map((name) => [
    name,
    SIZES.flatMap(([inches, names]) => (names.split(' ').includes(name) ? inches : [])),
  ]),
);

/** Shotguns are called by other sizes, and a muzzle loader takes patched balls and sabots. */
const OTHER_GUNS = /gauge|\bga\b|\bbore\b|muzzle|musket/;

const bulletsOf = (name: string): readonly number[] | undefined =>
  BY_NAME.get(/\d+(?:\.\d+)?/.exec(name)?.[0] ?? '');

/** What bullets a cartridge can take; none where its name doesn't tell. A "Swede" has no number of its own. */
export const bulletsOfCartridge = rememberedText((cartridge): readonly number[] => {
  const name = normalizeChambering(cartridge);
  return OTHER_GUNS.test(name) ? [] : (bulletsOf(name) ?? bulletsOf(plainCartridge(cartridge)) ?? []);
});

const IN_MILLIMETRES_OR_CALIBER = /(?<![\d.])(\d{1,2}(?:\.\d{1,2})?)\s*-?(?:mm|cal)\b/;
const IN_INCHES = /(?<!\d)0?\.(\d{3})(?!\d)/;
/** Such numbers look like diameters. */
const DRAG = /\b(?:bc|g1|g7)\b/;

/** Makers round, and lead bullets are a little thicker. */
const ROUNDING_INCHES = 0.0025;

/** Whether any of these bullets can be one of those; also where nobody knows. */
export const mayBeOfSize = (bullets: readonly number[], others: readonly number[]): boolean =>
  bullets.length === 0 ||
  others.length === 0 ||
  bullets.some((one) => others.some((other) => Math.abs(one - other) < ROUNDING_INCHES));

/** Whether the bullets of one load may fit another one's cartridge: makers give bullets of several diameters one name and weight. */
export const mayTakeBulletOf = (one: { cartridge: string }, other: { cartridge: string }): boolean =>
  mayBeOfSize(bulletsOfCartridge(one.cartridge), bulletsOfCartridge(other.cartridge));

const isDiameter = (inches: number): boolean =>
  mayBeOfSize(
    [inches],
    SIZES.map(([known]) => known),
  );

/** The size in a bullet's name, as "8 mm", "30 cal" or ".308" tell it, and the diameters that it may mean. */
export function sizeInBullet(bullet: string): { told: string; inches: readonly number[] } | undefined {
  const name = bullet.toLowerCase().replace(/(\d),(?=\d)/g, '$1.');
  const [told = '', size = ''] = IN_MILLIMETRES_OR_CALIBER.exec(name) ?? [];
  const known = BY_NAME.get(size);
  if (known) return { told, inches: known };
  const [point = ''] = DRAG.test(name) ? [] : (IN_INCHES.exec(name) ?? []);
  return isDiameter(Number(point)) ? { told: point, inches: [Number(point)] } : undefined;
}
