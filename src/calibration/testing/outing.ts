import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import { createDefaultEnvironment, type Environment } from '../../ballistics/environment/environment';
import type { Unmeasured } from '../../ballistics/environment/provenance';
import { calculateBallistics } from '../../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import type { Attempt } from '../../core/steps';
import type { LoadProfile } from '../../records/record-types';
import { sidedTextOf } from '../../ui/form/sides';
import { createEmptyCalibrationLedger, normalizeCalibrationLedger } from '../ledger/ledger';
import type {
  CalibrationLedger,
  CalibrationRangeDay,
  EvidenceRole,
  UsedSolutionShotEvent,
} from '../ledger/ledger-types';
import type { LedgerStep } from '../ledger/step';
import { calibratedPair } from '../profiles/calibrated-values';
import { proposalCards } from '../proposals/card';
import { fitRangeDaySteps, freezeFittedCandidate } from '../proposals/propose-candidate';
import { decideProposal, type ProposalAction } from '../proposals/review';
import { completeRangeDay } from '../range-day/controls';
import { rangeDayInUse } from '../range-day/lifecycle';
import { startPlannedRangeDay } from '../range-day/start';
import { fireSolution } from '../shots/entry/fire';
import type { ResultEntries } from '../shots/entry/result-entries';
import { saveShotResult } from '../shots/entry/save-result';
import { withClicksAsKnown } from '../shots/scope/scope-then';
import { MEASURED } from './measured-entries';

export const actorId = 'owner@example.org';
export const rifle = exampleRifle;

/** Every call is a minute later. */
function createClock(): () => string {
  let ms = Date.parse('2026-05-01T08:00:00.000Z');
  return () => {
    ms += 60_000;
    return new Date(ms).toISOString();
  };
}

/** The step itself; a refusal fails with its title and sentence. */
export function taken<Step extends LedgerStep>(attempt: Attempt<Step>): Step {
  if (attempt.refusal) throw new Error(`${attempt.refusal.title}: ${attempt.refusal.message}`);
  return attempt;
}

/** How far above its aim a shot goes, in centimetres, when the turret is dialled up by this angle. */
export function impactCm(
  dialRad: number,
  load: LoadProfile,
  environment: Environment,
  zeroedRifle = rifle,
): number {
  const { elevationRadSigned } = calculateBallistics(zeroedRifle, load, environment);
  return Math.tan(dialRad - elevationRadSigned) * environment.targetDistanceM * 100;
}

/** A shooter whose bullets fly with another coefficient than the calculator believes. */
export function createShooter({
  trueBcG7 = 0.26,
  load = exampleLoad,
  ledger = createEmptyCalibrationLedger(),
  conditions = {},
  unmeasured,
  rangeDayId,
  now = createClock(),
}: {
  trueBcG7?: number;
  load?: LoadProfile;
  ledger?: CalibrationLedger;
  conditions?: Partial<Environment>;
  /** What of them nobody has entered. */
  unmeasured?: Unmeasured;
  /** The Range Day that is shot with this phone. */
  rangeDayId?: string;
  now?: () => string;
} = {}) {
  const environmentAt = (targetDistanceM: number): Environment => ({
    ...createDefaultEnvironment(),
    ...conditions,
    targetDistanceM,
  });

  const shooter = {
    now,
    rifle,
    load,
    ledger,
    trueBcG7,
    actor: () => ({ at: now(), actorId }),

    /** Stores what a step leaves behind, and reads it again as the next start of the app does. */
    take<Step extends LedgerStep>(attempt: Attempt<Step>): Step {
      const step = taken(attempt);
      shooter.ledger = normalizeCalibrationLedger(JSON.parse(JSON.stringify(step.ledger)));
      return step;
    },

    /** Plans and starts a day with these distances. */
    startDay(
      roles: Readonly<Record<number, EvidenceRole>> = {
        300: 'calibration_fit',
        400: 'calibration_fit',
        500: 'blind_holdout',
      },
    ): CalibrationRangeDay {
      const rows = Object.entries(roles).map(([distanceM, evidenceRole]) => ({
        id: `row-${distanceM}`,
        distanceM: Number(distanceM),
        purpose: 'trajectory_validation' as const,
        evidenceRole,
      }));
      const outing = { rows, rifle: shooter.rifle, load: shooter.load, paperSize: 'a4' as const };
      return shooter.take(startPlannedRangeDay(shooter.ledger, outing, shooter.actor())).day;
    },

    calculate(distanceM: number) {
      const pair = calibratedPair(shooter.ledger, shooter.rifle, shooter.load);
      const solution = calculateBallistics(pair.rifle, pair.load, environmentAt(distanceM));
      return { solution, rifle: pair.rifle, load: pair.load };
    },

    /** Dials what the calculator says, and fires. */
    fire(distanceM: number, currentTargetId = 'QNT-000000000000', windDial = '0'): UsedSolutionShotEvent {
      const { solution, ...pair } = shooter.calculate(distanceM);
      const { elevationClicks, elevationDirection } = solution;
      shooter.take(
        fireSolution(shooter.ledger, {
          ...pair,
          solution,
          staleReasons: [],
          unmeasured,
          rangeDayId,
          elevationDial: `${elevationDirection === 'DOWN' ? '-' : ''}${elevationClicks}`,
          windDial,
          currentTargetId,
          usedAt: now(),
        }),
      );
      return shooter.ledger.shotEvents.at(-1)!;
    },

    /** Measures how high the shot went, which its true coefficient decides, and enters that; `lowMoa` is luck. */
    enterResult(shot: UsedSolutionShotEvent, entries: Partial<ResultEntries> = {}, lowMoa = 0) {
      const { target, actualInitialDial: dial } = shot;
      const trueLoad = { ...shooter.load, bcG7: shooter.trueBcG7 };
      const dialRad = dial.elevationClicks * clickRadians(dial) - lowMoa * RADIANS_PER_MOA;
      const impactVertical = impactCm(
        dialRad,
        trueLoad,
        environmentAt(target.distanceM),
        shooter.rifle,
      ).toFixed(12);
      const read = {
        ...MEASURED,
        confidence: 'high',
        impactVertical: sidedTextOf(impactVertical),
        ...entries,
      } as const satisfies ResultEntries;
      return shooter.take(saveShotResult(shooter.ledger, shot.id, read, now()));
    },

    /** What the results of the day in use say. */
    fit() {
      const steps = fitRangeDaySteps(withClicksAsKnown({ rifles: [shooter.rifle] }, shooter.ledger));
      let step = steps.next();
      while (!step.done) step = steps.next();
      if (step.value.refusal) throw new Error(step.value.refusal.message);
      return step.value.fit;
    },

    /** Freezes it as the day's candidate. */
    propose: () => shooter.take(freezeFittedCandidate(shooter.ledger, shooter.fit(), shooter.actor())),

    completeDay: () =>
      shooter.take(completeRangeDay(shooter.ledger, rangeDayInUse(shooter.ledger)!.id, shooter.actor())),

    /** The latest proposal, as its card shows it. */
    card: () =>
      proposalCards(shooter.ledger, shooter, { chronographSessions: [], confirmedChanges: [] }).at(-1)!,

    decide(action: ProposalAction, note = '') {
      const { rifle, load } = shooter;
      const decision = { proposal: shooter.card().proposal, rifle, load, note, ...shooter.actor() };
      return shooter.take(decideProposal(shooter.ledger, action, decision));
    },

    /** A whole Range Day, from the plan to the calibration in force. */
    calibrate(
      distancesM: readonly [number, number, blind: number] = [300, 400, 500],
      beforeApply = () => {},
    ): void {
      const [near, far, blind] = distancesM;
      shooter.startDay({ [near]: 'calibration_fit', [far]: 'calibration_fit', [blind]: 'blind_holdout' });
      for (const distanceM of [near, far]) shooter.enterResult(shooter.fire(distanceM));
      shooter.propose();
      shooter.enterResult(shooter.fire(blind));
      shooter.completeDay();
      for (const action of ['evaluate', 'review'] as const) shooter.decide(action);
      beforeApply();
      shooter.decide('apply');
    },
  };
  return shooter;
}
