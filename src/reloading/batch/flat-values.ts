/** The measurements that older releases kept at the stored row itself, and the fields that hold them now. */
export const FLAT_MEASUREMENTS = {
  coalMm: 'coal',
  cbtoMm: 'cbto',
  shoulderBumpMm: 'shoulder_bump',
  neckTensionMm: 'neck_tension',
  caseLengthMm: 'case_length',
  annealCycle: 'anneal_cycle',
} as const;

export type FlatMeasurement = keyof typeof FLAT_MEASUREMENTS;

export const FLAT_MEASUREMENT_NAMES = Object.keys(FLAT_MEASUREMENTS) as FlatMeasurement[];

export const POWDER_CHARGE_KEY = 'powder_charge';
