/*
 * Builds rings, one-piece mounts and rails for three makers. Three tubes times four heights make
 * 12 sizes, each sold as ring and as mount, and with 4 rails that is 28 specs a maker, 84 in all.
 */
import type { SampleSpec } from './sample-item';

const MAKERS = ['Klavebord', 'Ravenmark', 'Stonegrip'];
const TUBES_MM = [30, 34, 36];
const HEIGHTS_MM = [25, 30, 36, 39];
const ACTIONS = [
  'Eldermoor Ridgeline',
  'Haldenfjord Fjell 4',
  'Quarrystone Long Range',
  'Tarnwick T20 Match',
];

const sizes = TUBES_MM.flatMap((tubeMm) => HEIGHTS_MM.map((heightMm) => ({ tubeMm, heightMm })));

export const mounting: SampleSpec[] = MAKERS.flatMap((manufacturer) => [
  ...sizes.flatMap(({ tubeMm, heightMm }): SampleSpec[] => {
    // Both measures belong in the variant: the key is made from the name, so sizes of one model
    // would otherwise share a key.
    const variant = `${tubeMm} mm, ${heightMm} mm high`;
    const facts: SampleSpec['facts'] = [
      ['tube_diameter_mm', tubeMm, 'mm'],
      ['height_mm', heightMm, 'mm'],
    ];
    return [
      { category: 'ring', manufacturer, model: 'Steel Rings', variant, facts },
      {
        category: 'mount',
        manufacturer,
        model: 'One-Piece Mount',
        variant,
        facts: [...facts, ['cant_moa', 20, 'MOA']],
      },
    ];
  }),
  ...ACTIONS.map(
    (action): SampleSpec => ({
      category: 'base',
      manufacturer,
      model: 'Rail',
      variant: `for ${action}`,
      facts: [['cant_moa', 20, 'MOA']],
    }),
  ),
]);
