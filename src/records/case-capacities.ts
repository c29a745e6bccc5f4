import { rememberedText } from '../shared/remembered';
import { bulletsOfCartridge, mayBeOfSize } from './bullet-sizes';
import { isSameCartridge } from './same-cartridge';

/** About how many grains of water the roomiest case of each holds. No powder is heavier than water. */
const CAPACITIES: readonly [cartridge: string, waterGrains: number][] = [
  ['.204 Ruger', 34],
  ['.222 Remington', 27],
  ['.223 Remington', 31],
  ['5.56 NATO', 31],
  ['5.56x45', 31],
  ['.224 Valkyrie', 35],
  ['.22-250 Remington', 46],
  ['.220 Swift', 49],
  ['6mm PPC', 35],
  ['6mm BR', 40],
  ['6mm Creedmoor', 54],
  ['.243 Winchester', 56],
  ['6.5 Grendel', 37],
  ['6.5x47 Lapua', 50],
  ['6.5 Creedmoor', 54],
  ['.260 Remington', 55],
  ['6.5x55', 59],
  ['6.5 PRC', 70],
  ['.270 Winchester', 69],
  ['7mm-08 Remington', 54],
  ['7x57', 61],
  ['7x64', 70],
  ['7mm Remington Magnum', 87],
  ['.300 Blackout', 28],
  ['7.62x39', 38],
  ['.30-30 Winchester', 47],
  ['.308 Winchester', 58],
  ['.303 British', 59],
  ['7.62x54R', 67],
  ['.30-06 Springfield', 71],
  ['.300 WSM', 82],
  ['.300 Winchester Magnum', 96],
  ['8x57', 65],
  ['.338 Winchester Magnum', 89],
  ['.338 Lapua Magnum', 118],
  ['9.3x62', 80],
  ['.375 H&H Magnum', 98],
];

/** Undefined for a cartridge that isn't among them. */
export const caseCapacityOf = rememberedText(
  (cartridge): number | undefined => CAPACITIES.find(([name]) => isSameCartridge(name, cartridge))?.[1],
);

/** Whether two names may mean one cartridge: surely not where those are known to take other bullets, or another amount of powder. */
export function mayBeSameCartridge(one: string, other: string): boolean {
  const [roomOfOne, roomOfOther] = [caseCapacityOf(one), caseCapacityOf(other)];
  const isOtherCase = roomOfOne !== undefined && roomOfOther !== undefined && roomOfOne !== roomOfOther;
  return !isOtherCase && mayBeOfSize(bulletsOfCartridge(one), bulletsOfCartridge(other));
}
