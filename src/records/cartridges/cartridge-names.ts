import { rememberedText } from '../../shared/remembered';
import { bareName } from '../../shared/words';
import { isSlip } from '../charges/names/letter-slips';
import { normalizeChambering } from './chambering';

// What shooters call cartridges. In which order its words stand, and whether a gap or hyphen parts them, tells nothing.

/** Each with its everyday names. What several cartridges are called, such as "300 Magnum", isn't here. */
const CARTRIDGES: readonly (readonly [cartridge: string, ...alsoCalled: string[]])[] = [
  ['.17 HMR'],
  ['.22 LR', '.22', '5.6x15R'],
  ['.22 WMR', '.22 Magnum'],
  ['.22 Hornet', '5.6x35R'],
  ['.204 Ruger', '.204'],
  ['.222 Remington', '.222'],
  ['.223 Remington', '.223'],
  ['5.56x45', '5.56', '5.56 NATO'],
  ['.224 Valkyrie'],
  ['.22-250 Remington', '.22-250'],
  ['.220 Swift'],
  ['6mm ARC'],
  ['6mm PPC'],
  ['6mm BR', '6mm BR Norma', '6mm BR Remington'],
  ['6mm GT'],
  ['6mm Creedmoor'],
  ['6mm Remington'],
  ['.243 Winchester', '.243'],
  ['.25-06 Remington', '.25-06'],
  ['6.5 Grendel'],
  ['6.5x47 Lapua', '6.5 Lapua'],
  ['6.5 Creedmoor', '6.5x48'],
  ['.260 Remington', '.260'],
  [
    '6.5x55',
    ...['Swede', 'Swedish', 'Swedish Mauser', 'Krag', 'SE', 'Skan', 'Scan'].flatMap((maker) => [
      `6.5 ${maker}`,
      `6.5x55 ${maker}`,
    ]),
    '6.5x55 Mauser',
    'Swede',
    'Swedish Mauser',
  ],
  ['6.5-284 Norma', '6.5-284', '6.5x284'],
  ['6.5 PRC', '6.5 Precision Rifle Cartridge'],
  ['.264 Winchester Magnum'],
  ['6.8 Western'],
  ['.270 Winchester', '.270'],
  ['.270 WSM'],
  ['7mm-08 Remington', '7mm-08'],
  ['7x57', '7x57 Mauser', '7mm Mauser', '.275 Rigby'],
  ['7x64', '7x64 Brenneke', '7mm Brenneke'],
  ['7x65R'],
  ['.280 Remington', '.280'],
  ['.280 Ackley Improved', '.280 AI'],
  ['.284 Winchester', '.284'],
  ['7mm PRC'],
  ['7mm Remington Magnum', '7mm Magnum'],
  ['7mm STW', '7mm Shooting Times Westerner'],
  ['.28 Nosler'],
  ['.300 Blackout', '.300 AAC Blackout', '.300 AAC'],
  ['7.62x39', '7.62 Soviet'],
  ['.30-30 Winchester', '.30-30', '.30 Winchester'],
  ['.308 Winchester', '.308', '7.62x51', '7.62 NATO'],
  ['.303 British', '.303'],
  ['7.5x55', '7.5x55 Swiss', '7.5 Swiss'],
  ['7.62x54R', '7.62x54', '7.62 Russian'],
  ['.30-06 Springfield', '.30-06', '7.62x63'],
  ['.300 WSM'],
  ['.300 Winchester Magnum'],
  ['.300 PRC'],
  ['.300 Norma Magnum', '.300 Norma'],
  ['.300 Weatherby Magnum', '.300 Weatherby'],
  ['.300 RUM'],
  ['8x57 IS', '8mm Mauser', '7.92x57', '7.92 Mauser'],
  ['.338 Federal'],
  ['.338 Winchester Magnum', '.338 Winchester'],
  ['.338 Norma Magnum', '.338 Norma'],
  ['.338 Lapua Magnum', '.338 Lapua', '8.6x70'],
  ['9.3x62', '9.3x62 Mauser'],
  ['9.3x74R'],
  ['.375 H&H Magnum', '.375 H&H', '.375 HH', '.375 Holland', '.375 Holland & Holland'],
];

/** How names are written that mean one. Each step counts on the ones before it. */
const SPELLING_STEPS: readonly [written: RegExp, compared: string][] = [
  [/\.(?!\d)/g, ''],
  [/^[ck]al | [ck]al$/g, ''],
  [/(?<=\d)-?mm/g, ''],
  [/(?<=\d)(?=w\b|l\b|[a-z]{2})/g, ' '],
  // "7x57 R" is rimmed, and no 7x57.
  [/(?<=x\d+) (?=r\b)/g, ''],
  [/(?<=x\d+) nato$/g, ''],
  [/\b(win|rem)(?=mag\b)/g, '$1 '],
  [/\b(?:lfb|long rifle)\b/g, 'lr'],
  [/\b(?:w|wcf)\b/g, 'win'],
  [/\b(?:l|lap)\b/g, 'lapua'],
  [/\bwm\b/g, 'win mag'],
  [/\brm\b/g, 'rem mag'],
  [/\blm\b/g, 'lapua mag'],
  [/\bwby\b/g, 'weatherby'],
  [/\b(?:creed(?!-)|cm)\b/g, 'creedmoor'],
  [/\bblk\b/g, 'blackout'],
  [/\b(?:spr|sprg|sprfld)\b/g, 'springfield'],
  [/\bwin short mag\b/g, 'wsm'],
  [/\brem ultra mag\b/g, 'rum'],
];

const spelled = (cartridge: string): string =>
  SPELLING_STEPS.reduce(
    (name, [written, compared]) => name.replace(written, compared),
    normalizeChambering(cartridge),
  );

const isNumber = (word: string): boolean => /^\d/.test(word);

/** "PRC 6,5" and "6.5 PRC", "30-06" and "3006": numbers keep their order. A round 2.80 inches long is no .280. */
function keyOf(name: string): string {
  const words = name.split(/[\s-]+/);
  const others = words.filter((word) => !isNumber(word)).sort();
  return [...words.filter(isNumber), ...others].join('').replace(/(?<!^\d)\.|\.(?!\d)/g, '');
}

/** Some leave out the point: "65 Creedmoor". */
const KNOWN: ReadonlyMap<string, string> = new Map(
  CARTRIDGES.flatMap(([cartridge, ...alsoCalled]) =>
    [cartridge, ...alsoCalled].flatMap((name) => {
      const key = keyOf(spelled(name));
      return [key, bareName(key)].map((each) => [each, spelled(cartridge)] as const);
    }),
  ),
);

/** Long enough for a slip. */
const LONG_WORDS = /[a-z]{5,}/g;
const KNOWN_WORDS = [
  ...new Set(CARTRIDGES.flat().flatMap((name) => name.toLowerCase().match(LONG_WORDS) ?? [])),
];

/** "6.5 Creedmor" as it was meant. */
const withoutSlips = (cartridge: string): string =>
  cartridge
    .toLowerCase()
    .replace(LONG_WORDS, (word) => KNOWN_WORDS.find((known) => isSlip(known, word)) ?? word);

/** One name for a cartridge, whatever shooters call it; as it was written for one that isn't known. */
export const plainCartridge = rememberedText((cartridge): string => {
  const name = spelled(cartridge);
  return KNOWN.get(keyOf(name)) ?? KNOWN.get(keyOf(spelled(withoutSlips(cartridge)))) ?? name;
});

/** The same for two names of one cartridge; empty where there is none. */
export const cartridgeKey = rememberedText((cartridge): string => keyOf(plainCartridge(cartridge)));

export const isKnownCartridge = (cartridge: string): boolean => KNOWN.has(cartridgeKey(cartridge));
