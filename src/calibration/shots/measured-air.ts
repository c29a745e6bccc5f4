import type { Environment } from '../../ballistics/environment/environment';
import { firedAt, isOnlyDayKnown } from '../../records/shot-time';
import type { CalibrationLedger, UsedSolutionShotEvent, UsedSolutionSnapshot } from '../ledger/ledger-types';
import { isMistake } from '../ledger/standing-shots';

const AIR = ['temperatureC', 'pressureHpa', 'humidityPct'] as const satisfies readonly (keyof Environment)[];

/** Releases that didn't say what nobody had measured kept the examples of a new phone, too. */
export const isAirMeasured = ({ unmeasured }: Pick<UsedSolutionSnapshot, 'unmeasured'>): boolean =>
  unmeasured !== undefined &&
  ![...unmeasured.examples, ...unmeasured.outdated].some((field) => AIR.some((name) => name === field));

/** The last shot that tells in which air something else was done, by when it was fired. */
export const lastInMeasuredAir = (
  ledger: CalibrationLedger,
  isMeant: (firedAt: string, shot: UsedSolutionShotEvent) => boolean,
): UsedSolutionShotEvent | undefined =>
  ledger.shotEvents.findLast(
    (shot) =>
      isAirMeasured(shot.snapshot) &&
      !isOnlyDayKnown(shot) &&
      isMeant(firedAt(shot), shot) &&
      !isMistake(ledger, shot.id),
  );
