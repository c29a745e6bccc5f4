import { workingBcG7 } from '../../ballistics/firing-solution-inputs';
import { CALCULATOR_NAMES, type CalculatorKey } from '../../calibration/profiles/calculator-values';
import type { DoubtfulValue, LapsedValue } from '../../calibration/profiles/calibrated-values';
import type { DocumentSettings } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { textOf } from '../../shared/stored-values';
import { bcText, distanceText, unitName, velocityText } from '../../shared/units';
import { listed } from '../../shared/words';
import type { FiringContext } from '../firing-context';
import type { ProfileDetailValues } from './ActiveProfileBar';

type Units = Pick<DocumentSettings, 'distanceUnit' | 'velocityUnit'>;

/** What the solution is calculated with, as the profile card shows it; undefined without a complete pair. */
export function profileDetailValues(
  {
    activeRifle,
    activeLoad,
    activeLoadProvenance,
    calibratedRifle = activeRifle,
    calibratedLoad = activeLoad,
  }: FiringContext,
  units: Units,
): ProfileDetailValues | undefined {
  if (!activeRifle || !activeLoad || !calibratedRifle || !calibratedLoad) return undefined;
  const velocity = (load: LoadProfile) => velocityText(load.muzzleVelocityFps, units);
  const g7Bc = (load: LoadProfile) => bcText(workingBcG7(load));
  /** The record's own source, unless the applied calibration gives another value than the record. */
  const source = (text: typeof g7Bc, badge?: string) =>
    text(calibratedLoad) === text(activeLoad) ? badge : `APPLIED CALIBRATION · RECORD ${text(activeLoad)}`;
  return {
    muzzleVelocity: velocity(calibratedLoad),
    muzzleVelocityProvenance: source(velocity, activeLoadProvenance?.muzzleVelocity.badge),
    g7Bc: g7Bc(calibratedLoad),
    g7BcProvenance: source(g7Bc, activeLoadProvenance?.workingG7.badge),
    zeroDistance: distanceText(calibratedRifle.zeroDistanceM, units),
  };
}

const CALCULATOR_TEXTS: Readonly<Record<CalculatorKey, (value: unknown, units: Units) => string>> = {
  muzzleVelocityFps: (value, units) => velocityText(Number(value), units),
  bcG7: (value) => bcText(Number(value)),
  zeroDistanceM: (value, units) => distanceText(Number(value), units),
  sightHeightMm: (value) => `${value} mm`,
  clickUnit: (value) => unitName(textOf(value)),
  clickValue: textOf,
};

/** What the shooter must know of the calibrated values since the records have changed, a sentence or two each. */
export const calibrationCautions = (
  { lapsedValues, doubtfulValues }: Pick<FiringContext, 'lapsedValues' | 'doubtfulValues'>,
  units: Units,
): string[] => [
  ...lapsedValues.map((lapsed) => lapsedText(lapsed, units)),
  ...doubtfulValues.flatMap((doubtful) => doubtfulText(doubtful, units)),
];

function lapsedText({ key, calibratedValue, recordValue, isNewBullet }: LapsedValue, units: Units): string {
  const [calibrated, recorded] = [calibratedValue, recordValue].map((value) =>
    CALCULATOR_TEXTS[key](value, units),
  );
  const end = isNewBullet ? 'was found with another bullet' : 'ended when the record was changed';
  return `The solution uses the record’s ${CALCULATOR_NAMES[key]} ${recorded}: the calibrated ${calibrated} ${end}.`;
}

/** A change too small to be shown is none. */
function doubtfulText({ key, calibratedValue, changes }: DoubtfulValue, units: Units): string[] {
  const told = changes.flatMap((change) => {
    const [before, now] = [change.before, change.now].map((value) =>
      CALCULATOR_TEXTS[change.key](value, units),
    );
    return before === now ? [] : `${CALCULATOR_NAMES[change.key]} ${before} (now ${now})`;
  });
  if (told.length === 0) return [];
  const calibrated = `${CALCULATOR_NAMES[key]} ${CALCULATOR_TEXTS[key](calibratedValue, units)}`;
  return [
    `The calibrated ${calibrated} was found with ${listed(told)}. If the old value was a mistake, revert the calibration or calibrate again.`,
  ];
}
