/*
 * Builds the specs of cartridges, rifles and barrels from one table of chamberings. Each rifle and
 * barrel model is crossed with every chambering: 6 × 8 = 48 rifles and 3 × 8 = 24 barrels, beside
 * 8 cartridges. The lists are made once, when the module loads, and get their keys and part
 * numbers later from sampleItem.
 */
import type { SampleSpec } from './sample-item';

/** Name, bullet diameter in inches, twist in inches a turn, barrel length in millimetres. */
const CHAMBERINGS: readonly [name: string, diameterIn: number, twistIn: number, barrelMm: number][] = [
  ['.223 Remington', 0.224, 8, 610],
  ['6 mm Creedmoor', 0.243, 7.5, 660],
  ['6.5 Creedmoor', 0.264, 8, 660],
  ['7 mm Remington Magnum', 0.284, 8.5, 660],
  ['.308 Winchester', 0.308, 10, 610],
  ['30-06 Springfield', 0.308, 10, 610],
  ['.300 Winchester Magnum', 0.308, 9, 690],
  ['8 mm Mauser', 0.323, 9.5, 600],
];

const RIFLES = [
  ['Eldermoor', 'Ridgeline'],
  ['Eldermoor', 'Sentry'],
  ['Haldenfjord', 'Fjell 4'],
  ['Quarrystone', 'Long Range'],
  ['Quarrystone', 'Veld Light'],
  ['Tarnwick', 'T20 Match'],
] as const;

const BARRELS = [
  ['Boreholm', 'Sporter'],
  ['Spirelle', 'Heavy Palma'],
  ['Spirelle', 'Match Blank'],
] as const;

/**
 * No maker is set, so the part number stays empty and the facts fall back to the register as their
 * publisher.
 */
export const cartridges: SampleSpec[] = CHAMBERINGS.map(([name, diameterIn]) => ({
  category: 'cartridge_chambering',
  model: name,
  facts: [['bullet_diameter_in', diameterIn, 'in']],
}));

/**
 * The chambering doubles as the variant, which keeps the keys of one model's eight rifles apart.
 */
export const rifles: SampleSpec[] = RIFLES.flatMap(([manufacturer, model]) =>
  CHAMBERINGS.map(([chambering, , twistIn, barrelMm]) => ({
    category: 'rifle_variant',
    manufacturer,
    model,
    variant: chambering,
    lifecycle: model === 'Sentry' ? 'discontinued' : 'active',
    facts: [
      ['chambering', chambering],
      ['barrel_length_mm', barrelMm, 'mm'],
      // Makers write a twist in different ways.
      ['twist_rate_in', manufacturer === 'Haldenfjord' ? `1:${twistIn}` : twistIn, 'in'],
      // The Veld Light's data sheet leaves the direction out.
      ...(model === 'Veld Light' ? [] : ([['twist_direction', 'Right-hand']] satisfies SampleSpec['facts'])),
      ['magazine_capacity', 5, 'rounds'],
    ],
  })),
);

/**
 * A barrel is 50 mm longer here than on the rifle of the same chambering: 610 becomes 660.
 */
export const barrels: SampleSpec[] = BARRELS.flatMap(([manufacturer, model]) =>
  CHAMBERINGS.map(([chambering, , twistIn, barrelMm]) => ({
    category: 'barrel_variant',
    manufacturer,
    model,
    variant: chambering,
    facts: [
      ['chambering', chambering],
      ['length_mm', barrelMm + 50, 'mm'],
      ['twist_rate_in', twistIn, 'in'],
      ['twist_direction', model === 'Heavy Palma' ? 'Left-hand' : 'Right-hand'],
    ],
  })),
);
