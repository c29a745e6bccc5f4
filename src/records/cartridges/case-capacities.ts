import { rememberedText } from '../../shared/remembered';
import { bulletsOfCartridge, mayBeOfSize } from '../parts/bullet-sizes';
import { isKnownCartridge, plainCartridge } from './cartridge-names';
import { isSameCartridge } from './same-cartridge';

/**
 * About how many grains of water the roomiest case of each holds, and how long it may be in millimetres. No powder is heavier
 * than water.
 */
const CASES: readonly [cartridge: string, waterGrains: number, lengthMm: number][] = [
  ['.204 Ruger', 34, 46.99],
  ['.222 Remington', 27, 43.18],
  ['.223 Remington', 31, 44.7],
  ['5.56x45', 31, 44.7],
  ['.224 Valkyrie', 35, 40.64],
  ['.22-250 Remington', 46, 48.56],
  ['.220 Swift', 49, 56.01],
  ['6mm PPC', 35, 38.5],
  ['6mm BR', 40, 39.62],
  ['6mm Creedmoor', 54, 48.77],
  ['.243 Winchester', 56, 51.94],
  ['6.5 Grendel', 37, 38.7],
  ['6.5x47 Lapua', 50, 47],
  ['6.5 Creedmoor', 54, 48.77],
  ['.260 Remington', 55, 51.69],
  ['6.5x55', 59, 55],
  ['6.5 PRC', 70, 51.56],
  ['.270 Winchester', 69, 64.52],
  ['7mm-08 Remington', 54, 51.69],
  ['7x57', 61, 57],
  ['7x64', 70, 64],
  ['7mm Remington Magnum', 87, 63.5],
  ['.300 Blackout', 28, 34.75],
  ['7.62x39', 38, 38.81],
  ['.30-30 Winchester', 47, 51.79],
  ['.308 Winchester', 58, 51.18],
  ['.303 British', 59, 56.44],
  ['7.62x54R', 67, 53.72],
  ['.30-06 Springfield', 71, 63.35],
  ['.300 WSM', 82, 53.34],
  ['.300 Winchester Magnum', 96, 66.55],
  ['8x57', 65, 57],
  ['.338 Winchester Magnum', 89, 63.5],
  ['.338 Lapua Magnum', 118, 69.2],
  ['9.3x62', 80, 62],
  ['.375 H&H Magnum', 98, 72.39],
];

const caseOf = rememberedText((cartridge) => CASES.find(([name]) => isSameCartridge(name, cartridge)));

/** Undefined for a cartridge that isn't among them. */
export const caseCapacityOf = (cartridge: string): number | undefined => caseOf(cartridge)?.[1];
export const caseLengthOf = (cartridge: string): number | undefined => caseOf(cartridge)?.[2];

/** Cartridges of one bore are told apart by these. Of Norma and Lapua there is also brass. */
const FAMILY =
  /\b(?:win|rem|weatherby|ruger|nosler|creedmoor|grendel|valkyrie|prc|wssm|wsm|r?saum|rum|(?:norma|lapua)(?= mag))\b/g;

/** A "300 Win" may be a .300 Winchester Magnum, or a Short one. */
const MADE_BY: Readonly<Record<string, string>> = {
  wssm: 'win',
  wsm: 'win',
  rsaum: 'rem',
  saum: 'rem',
  rum: 'rem',
};

const familiesIn = (cartridge: string): readonly string[] =>
  (plainCartridge(cartridge).match(FAMILY) ?? []).map((family) => MADE_BY[family] ?? family);

function areOfOtherFamilies(one: string, other: string): boolean {
  const [own, others] = [familiesIn(one), familiesIn(other)];
  return own.length > 0 && others.length > 0 && !own.some((family) => others.includes(family));
}

/** Whether two names surely mean two cartridges. A .223 Remington and a 5.56 hold as much, and take each other's rounds. */
function areTwoCartridges(one: string, other: string): boolean {
  const [room, otherRoom] = [caseCapacityOf(one), caseCapacityOf(other)];
  if (room !== undefined && otherRoom !== undefined) return room !== otherRoom;
  return isKnownCartridge(one) && isKnownCartridge(other);
}

/**
 * Whether two names may mean one cartridge: surely not where those are known to take other bullets, or another amount of powder, and
 * neither are a .300 Norma Magnum and a .300 Winchester Magnum.
 */
export const mayBeSameCartridge = (one: string, other: string): boolean =>
  isSameCartridge(one, other) ||
  (!areTwoCartridges(one, other) &&
    !areOfOtherFamilies(one, other) &&
    mayBeOfSize(bulletsOfCartridge(one), bulletsOfCartridge(other)));

/** The same of a cartridge with several names: one of them may be unheard of, and another one tell that these are two. */
export const mayBeOneCalled = (names: readonly string[], other: string): boolean =>
  names.every((name) => mayBeSameCartridge(name, other));
