import { RADIANS_PER_MOA } from '../../ballistics/angles';
import type { Environment } from '../../ballistics/environment/environment';
import { workingBcG7 } from '../../ballistics/firing-solution-inputs';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { roundTo } from '../../shared/numbers';
import { listed } from '../../shared/words';
import type { EvidenceRole, RangeDayRow } from '../ledger/ledger-types';
import { calculatedElevationMoa, flown } from '../profiles/predicted-elevation';
import { mayBeChance, provenInterval } from './g7-proof';
import { sum } from './g7-search';
import { USUAL_SIGMA_MOA } from './observation-sigma';

type PlannedRow = Pick<RangeDayRow, 'distanceM' | 'evidenceRole'>;

/** What a day can find out with groups that are measured as most are. */
export interface PlanOutlook {
  /** Why it would most likely end without a calibration. */
  doubts: readonly string[];
  /** Which G7 it would correct; empty where there are doubts, or nothing is fitted. */
  finds: string;
}

const NOTHING_FITTED: PlanOutlook = { doubts: [], finds: '' };

/** Errors of a G7 are tried and told in these steps. */
const STEP = 0.05;
/** A G7 is hardly ever farther off. */
const MOST_STEPS = 3;

/** A phone needs a while for each flight, and a plan is judged with every key. */
const FLOWN_STEPS = [-MOST_STEPS - 1, 0, MOST_STEPS + 1];

/** As a share of the present one. */
const dragAt = (steps: number): number => 1 / (1 + STEP * steps);

const percent = (steps: number): string => `${Math.round(100 * STEP * steps)} %`;

export function createPlanOutlook(rifle: RifleProfile, load: LoadProfile, environment: Environment) {
  const known = new Map<number, readonly number[]>();

  function flownMoa(targetDistanceM: number): readonly number[] {
    const elevations =
      known.get(targetDistanceM) ??
      FLOWN_STEPS.map((steps) =>
        calculatedElevationMoa(rifle, flown(load, workingBcG7(load) / dragAt(steps)), {
          ...environment,
          targetDistanceM,
        }),
      );
    known.set(targetDistanceM, elevations);
    return elevations;
  }

  /** What the calculator would dial with a G7 that is so many steps higher: a parabola through those that were flown. */
  const elevationMoa = (distanceM: number, steps: number): number =>
    sum(
      flownMoa(distanceM).map((elevation, i) =>
        FLOWN_STEPS.reduce(
          (part, other, j) =>
            i === j
              ? part
              : (part * (dragAt(steps) - dragAt(other))) / (dragAt(FLOWN_STEPS[i]!) - dragAt(other)),
          elevation,
        ),
      ),
    );

  const apartMoa = (distanceM: number, one: number, other: number): number =>
    Math.abs(elevationMoa(distanceM, one) - elevationMoa(distanceM, other));

  /** Whether the fit would accept the true G7, if that is so many steps higher than the present one. */
  function isFound(fitM: readonly number[], steps: number): boolean {
    const bcG7 = workingBcG7(load);
    const sensitivities = fitM.map(
      (distanceM) => apartMoa(distanceM, steps - 1, steps + 1) / (2 * STEP * bcG7),
    );
    const information = sum(sensitivities.map((each) => (each / USUAL_SIGMA_MOA) ** 2));
    const proof = { resultCount: fitM.length, information };
    return (
      provenInterval((1 + STEP * steps) * bcG7, proof) !== null && !mayBeChance(STEP * steps * bcG7, proof)
    );
  }

  const leastFound = (fitM: readonly number[], side: 1 | -1): number | undefined =>
    Array.from({ length: MOST_STEPS }, (_, i) => i + 1).find((steps) => isFound(fitM, side * steps));

  return (rows: readonly PlannedRow[]): PlanOutlook => {
    const distancesOf = (role: EvidenceRole) =>
      rows.filter(({ evidenceRole }) => evidenceRole === role).map(({ distanceM }) => distanceM);
    const [fitM, blindM] = [distancesOf('calibration_fit'), distancesOf('blind_holdout')];
    if (fitM.length === 0 || blindM.length === 0) return NOTHING_FITTED;
    try {
      const [tooHigh, tooLow] = [leastFound(fitM, -1), leastFound(fitM, 1)];
      const least = Math.min(tooHigh ?? MOST_STEPS, tooLow ?? MOST_STEPS);
      if (!tooHigh && !tooLow) return { doubts: [weakFit(fitM)], finds: '' };
      const isBlindSilent = blindM.every((distanceM) => apartMoa(distanceM, 0, -least) < USUAL_SIGMA_MOA);
      return isBlindSilent
        ? { doubts: [silentBlind(blindM)], finds: '' }
        : { doubts: [], finds: findsText(tooHigh, tooLow) };
    } catch {
      // What can't be calculated is said where it is calculated.
      return NOTHING_FITTED;
    }
  };

  function weakFit(fitM: readonly number[]): string {
    const farthestM = Math.max(...fitM);
    const moveCm = Math.tan(apartMoa(farthestM, 0, -MOST_STEPS) * RADIANS_PER_MOA) * farthestM * 100;
    return `These fit distances are too short to find a better G7: even one that is ${percent(MOST_STEPS)} wrong moves the hits at ${farthestM} m by only ${roundTo(moveCm, 2)} cm, which ${fitM.length} ordinary groups don’t prove. Fit more distances, and farther ones. If you have none, make every row RECORD ONLY: a muzzle velocity that was measured is worth more.`;
  }
}

function findsText(tooHigh: number | undefined, tooLow: number | undefined): string {
  const errors =
    tooHigh === tooLow && tooHigh
      ? `${percent(tooHigh)} wrong`
      : [tooHigh && `${percent(tooHigh)} too high`, tooLow && `${percent(tooLow)} too low`]
          .filter(Boolean)
          .join(' or ');
  const isExact = tooHigh === 1 && tooLow === 1;
  return `With ordinary groups, this day finds a better G7 only if yours is at least ${errors}. Otherwise it ends without a proposal.${isExact ? '' : ' One more fit distance, farther out, finds smaller errors.'}`;
}

const silentBlind = (blindM: readonly number[]): string =>
  `The blind shot at ${listed(blindM.map((distanceM) => `${distanceM} m`))} would prove nothing: the present G7 and a new one hit about the same there. Make the farthest distance of the day the BLIND HOLDOUT.`;
