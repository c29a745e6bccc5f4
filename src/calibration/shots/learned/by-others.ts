import type { Environment } from '../../../ballistics/environment/environment';
import { centreSpreadRad } from '../../../ballistics/group-centre';
import {
  elevationInWindOf,
  moreInLevelWindRad,
  wasWindLevel,
  withoutZeroMiss,
} from '../../../ballistics/slope-wind';
import type { LocalData } from '../../../document/local-data';
import { isNearlyAt } from '../../../shared/near';
import { isReadLater } from '../../../shared/read-later';
import { rememberedBeside } from '../../../shared/remembered';
import { findShot } from '../../ledger/ledger-lookup';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { withRoundsAsKnown } from '../../ledger/rounds-then';
import type { ShotResult } from '../../ledger/shot-results';
import { isKnownZero } from './accounts';
import { ofUnknownAirRad } from './causes-of-miss';
import type { ExpectedCentre } from './expected-centre';
import { knownNow } from './known-now';
import { LEARNED_FROM } from './learned-from';
import { reckonedWays } from './reckoned-ways';
import { isChance, nearestTo } from './repeated-miss';
import { askedThen } from './result-by-now';
import { tellingResults } from './telling-results';
import { hasSameZero, isNoGroup } from './told-miss';
import { isWarmthUnknown, usualAir } from './unknown-air';
import { knownThen } from './velocity-then';

/** What the other results of a load say of one shot. */
export interface ByOthers {
  /** Where its centre is expected, one for each likely way to read them. */
  centred: readonly ExpectedCentre[];
  /** Which angle each group of the same distance asks for by itself, whatever its zero and clicks were. */
  askedThereRad: readonly number[];
  /** The group that tells most of that place. */
  nearest: ShotResult;
}

/** Null where no group tells. At the zero, the scope may have been turned: `zeroOfLoad` knows more of that. */
export const byOthers = rememberedBeside(
  LEARNED_FROM,
  (document: LocalData, shot: UsedSolutionShotEvent): ByOthers | null => {
    const { calculation: solution, environment } = shot.snapshot;
    const { load } = (findShot(withRoundsAsKnown(document, document.calibration), shot.id) ?? shot).snapshot;
    const { distanceM, inputs, calibrationAdjustment } = solution;
    if (calibrationAdjustment || isNearlyAt(distanceM, inputs.zeroDistanceM)) return null;
    const areSessionsRead = !isReadLater(document.chronographSessions);
    const { ledger, ownZero, known } = knownNow(document, solution, load, areSessionsRead);
    const asKnown = findShot(ledger, shot.id);
    if (!asKnown || !hasSameZero(asKnown, solution) || shot.usedAt <= known.turnedAt) return null;
    const shotEvents = ownZero.ledger.shotEvents.filter(({ id }) => id !== shot.id);
    const others = { ...ownZero.ledger, shotEvents };
    const { telling } = tellingResults(others, solution, load, known);
    const groups = telling.filter((result) => !isNoGroup(result));
    // What counted from a zero of which nobody knows speaks against nothing.
    const ofKnownZero = groups.filter(({ formerZero }) => !formerZero || isKnownZero(formerZero));
    if (ofKnownZero.length === 0) return null;
    const ofFlight = withoutZeroMiss(shot, known.missingRad);
    // An old hit was calculated in the air of its entry.
    const isAirUnknown = isWarmthUnknown(solution, shot);
    const air = isAirUnknown ? { ...environment, ...usualAir(ledger, shot) } : environment;
    const askedIn = (fps: number, then: Environment) => askedThen(solution, shot, fps, then) ?? 0;
    // Its velocity may have been measured only later.
    const askedWith = (fps: number) => askedIn(fps, air);
    const ofAirRad = isAirUnknown
      ? askedWith(inputs.muzzleVelocityFps) - askedIn(inputs.muzzleVelocityFps, environment)
      : 0;
    const askedRad = elevationInWindOf(ofFlight) + known.missingRad + ofAirRad;
    const openAirRad = isAirUnknown ? ofUnknownAirRad({ distanceM, askedRad }) : 0;
    const { fps } = knownThen(shot, known.measured);
    const moreRad = askedWith(fps) - askedWith(inputs.muzzleVelocityFps);
    const levelWindRad = wasWindLevel(ofFlight) ? 0 : moreInLevelWindRad(solution);
    const all = reckonedWays(solution, telling, known);
    // A shot or two that went astray speak against no group, but those that agree tell of a knocked scope.
    const isOfAll = all.lastBeforeMove !== undefined || groups.length === telling.length;
    const { ways } = isOfAll ? all : reckonedWays(solution, groups, known);
    // A scope that is off sends all of them equally far beside.
    const ofScope = groups
      .filter((result) => !result.formerZero && !isChance(result))
      .map(({ readings, observation, shot: { target } }) => ({
        rad: askedRad + readings[0]!.missedRad,
        openRad: centreSpreadRad(observation.group, target.distanceM),
      }));
    const ofWays = ways.flatMap(({ expected }) =>
      expected.flatMap(({ missedRad, openRad }) =>
        [...new Set([0, moreRad])].map((more) => ({ rad: askedRad + more + missedRad, openRad })),
      ),
    );
    return {
      askedThereRad: groups
        .filter((result) => isNearlyAt(result.shot.target.distanceM, distanceM))
        .map(({ readings }) => askedRad + readings[0]!.missedRad),
      centred: [...ofScope, ...ofWays].map(({ rad, openRad }) => ({
        ...{ rad, levelWindRad },
        openRad: Math.hypot(openRad, openAirRad),
      })),
      nearest: ownZero.asStored(nearestTo(distanceM, ofKnownZero)),
    };
  },
);
