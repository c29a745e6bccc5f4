import { roundTo } from '../../src/shared/numbers';
import { GRAINS_PER_POUND, MM_PER_INCH } from '../../src/shared/units';
import type { SampleFact, SampleSpec } from './sample-item';

/** What shooters call a size of bullet, its diameter in inches and its weights in grains. */
const SIZES: readonly [size: string, diameterIn: number, weightsGr: readonly number[]][] = [
  ['.224', 0.224, [69, 77, 88]],
  ['6 mm', 0.243, [95, 105, 112]],
  ['6.5 mm', 0.264, [130, 140, 147]],
  ['7 mm', 0.284, [162, 175, 183]],
  ['.308', 0.308, [155, 168, 175, 200]],
  ['8 mm', 0.323, [180, 196]],
];

/** Each line's drag against the standard G7 bullet, and how its maker publishes it. */
const LINES: readonly [manufacturer: string, model: string, formFactorG7: number, publishes: Publishing][] = [
  ['Corvane', 'Longshore', 0.93, 'universal'],
  ['Lathebrook', 'Monolith', 0.98, 'bands'],
  ['Tessmark', 'Field Point', 1.18, 'g1'],
  ['Tessmark', 'Range Match', 1.02, 'universal'],
];

type Publishing = 'universal' | 'bands' | 'g1';

/** Between them the drag of a real bullet drifts away from the standard one. */
const BANDS = [
  { velocityBandKey: 'high', velocityMinMps: 850, factor: 1.015 },
  { velocityBandKey: 'middle', velocityMinMps: 600, velocityMaxMps: 850, factor: 1 },
  { velocityBandKey: 'low', velocityMaxMps: 600, factor: 0.97 },
];

export const projectiles: SampleSpec[] = LINES.flatMap(([manufacturer, model, formFactorG7, publishes]) =>
  SIZES.flatMap(([size, diameterIn, weightsGr]) =>
    weightsGr.map((weightGr) => ({
      category: 'projectile',
      manufacturer,
      model,
      variant: `${size} ${weightGr} gr`,
      facts: [
        ['weight_gr', weightGr, 'gr'],
        ['diameter_mm', roundTo(diameterIn * MM_PER_INCH, 2), 'mm'],
        ['length_mm', lengthMm(weightGr, diameterIn), 'mm'],
        ...dragFacts(weightGr / GRAINS_PER_POUND / diameterIn ** 2 / formFactorG7, publishes),
      ],
    })),
  ),
);

function dragFacts(bcG7: number, publishes: Publishing): SampleFact[] {
  // A G1 coefficient is about twice the G7 one of the same bullet.
  if (publishes === 'g1') return [['bc_g1', roundTo(bcG7 * 1.98, 3), 'lb/in²']];
  if (publishes === 'universal') return [['bc_g7', roundTo(bcG7, 3), 'lb/in²']];
  return BANDS.map(({ factor, ...band }) => ['bc_g7', roundTo(bcG7 * factor, 3), 'lb/in²', band]);
}

/** The length of a jacketed lead bullet whose point takes three tenths off its cylinder. */
function lengthMm(weightGr: number, diameterIn: number): number {
  const massG = weightGr * 0.0648;
  const areaCm2 = (Math.PI / 4) * (diameterIn * 2.54) ** 2;
  return roundTo((massG / (10.4 * 0.7 * areaCm2)) * 10, 1);
}
