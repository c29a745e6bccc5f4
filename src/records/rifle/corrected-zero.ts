import { isNearlyAt } from '../../shared/near';
import type { RifleProfile } from '../record-types';

/** While a record had the zero at a wrong distance, all that was shot and said went by that. */
export interface CorrectedZero {
  since: string;
  until: string;
  wrongM: number;
  rightM: number;
}

type Corrected = Pick<RifleProfile, 'correctedZeros'>;

/** The distance of a zero that was told at that time, as it is known by now. */
export const zeroByNow = (
  { correctedZeros = [] }: Corrected,
  { at, zeroDistanceM }: { at: string; zeroDistanceM: number },
): number =>
  correctedZeros.find(
    ({ since, until, wrongM }) => since <= at && at < until && isNearlyAt(zeroDistanceM, wrongM),
  )?.rightM ?? zeroDistanceM;

/** A distance that was corrected before may have been another slip. */
export const withCorrectedZero = (
  { correctedZeros = [] }: Corrected,
  corrected: CorrectedZero,
): CorrectedZero[] => [
  ...correctedZeros.map((each) =>
    isNearlyAt(each.rightM, corrected.wrongM) ? { ...each, rightM: corrected.rightM } : each,
  ),
  corrected,
];
