import type { LocalData } from '../../document/local-data';
import type { RifleProfile } from '../../records/record-types';
import { type Sight, sightOf } from '../../records/rifle/sight';
import { remembered } from '../../shared/remembered';
import { numberOrNull } from '../../shared/stored-values';
import { findShot, observationsOf } from '../ledger/ledger-lookup';
import type { CalibrationLedger, CalibrationProposal, DopeObservation } from '../ledger/ledger-types';
import { resultsBehind, type ShotResult } from '../ledger/shot-results';
import { resultAsKnown } from '../ledger/sight-then';
import { flown, predictedElevationMoa } from './predicted-elevation';

/** A fitted coefficient by what is known of its scope now. */
export interface FittedByNow {
  bcG7: number;
  /** What its results are read with. */
  sight: Sight;
  /** They fit one only as they were read before: what was said of the scope since may be what is wrong. */
  isRefuted?: boolean;
}

type Records = Pick<LocalData, 'rifles' | 'calibration'>;

/** The coefficient that a calibration gives by now. */
export function g7ByNow({ rifles, calibration }: Records, proposal: CalibrationProposal): unknown {
  const rifle = rifles.find(({ id }) => id === proposal.baseProfile.rifleId);
  return (rifle && fittedByNow(calibration, proposal, rifle)?.bcG7) ?? proposal.candidateValues.bcG7;
}

/** The results that a calibration has made this coefficient of: it has learned from them already. */
export const learnedInto = (document: Records, bcG7: number): ReadonlySet<string> =>
  new Set(
    document.calibration.calibrationProposals
      .filter((proposal) => numberOrNull(g7ByNow(document, proposal)) === bcG7)
      .flatMap((proposal) => resultsBehind(document.calibration, proposal)),
  );

type Link = Readonly<Record<'shotEventId' | 'observationId', string>>;

/**
 * Whoever corrects a click corrects the angle of all that was dialled with it, and so what a calibration has found: its results are
 * kept, and say it anew. Null where it wasn't a coefficient alone that was fitted.
 */
export function fittedByNow(
  ledger: CalibrationLedger,
  proposal: CalibrationProposal,
  rifle: RifleProfile,
): FittedByNow | null {
  const { changes, residuals, evidence } = proposal;
  const found = changes.length === 1 && changes[0]?.key === 'bc_g7' ? changes[0].after : null;
  const fitted = resultsOf(
    ledger,
    evidence.filter(({ inclusion }) => inclusion === 'fit'),
  );
  if (typeof found !== 'number' || fitted.length === 0) return null;
  const known = fitted.map((result) => resultAsKnown(result, rifle));
  const fittedMoa = new Map(residuals.map((residual) => [residual.observationId, residual.observedMoa]));
  const isAsFitted = known.every(
    ({ shot, observation }, i) =>
      Math.abs(observedMoa(observation) - (fittedMoa.get(observation.id) ?? Number.NaN)) < SAME_MOA &&
      shot.snapshot.rifle.sightHeightMm === fitted[i]!.shot.snapshot.rifle.sightHeightMm,
  );
  if (isAsFitted) return { bcG7: found, sight: sightWith(known[0]!) };
  const judged = resultsOf(ledger, judgedRows(ledger, proposal)).map((result) =>
    resultAsKnown(result, rifle),
  );
  const bcG7 = fittedAnew(proposal)(known, judged);
  return bcG7 === null
    ? { bcG7: found, sight: sightWith(fitted[0]!), isRefuted: true }
    : { bcG7, sight: sightWith(known[0]!) };
}

const SAME_MOA = 1e-6;

const observedMoa = ({ observedCorrection }: DopeObservation): number =>
  observedCorrection?.elevation.moa ?? Number.NaN;

const sightWith = ({ shot: { snapshot, actualInitialDial } }: ShotResult): Sight =>
  sightOf({ ...actualInitialDial, sightHeightMm: snapshot.rifle.sightHeightMm });

/** As they stood then: what was corrected since is told as that. */
const resultsOf = (ledger: CalibrationLedger, links: readonly Link[]): ShotResult[] =>
  links.flatMap(({ shotEventId, observationId }) => {
    const shot = findShot(ledger, shotEventId);
    const observation = observationsOf(ledger, shotEventId).find(({ id }) => id === observationId);
    return shot && observation ? [{ shot, observation }] : [];
  });

/** The blind results that it was judged by. */
const judgedRows = (
  { calibrationWorkflowEvents: events }: CalibrationLedger,
  { id, evidence }: CalibrationProposal,
): readonly Link[] => [
  ...evidence.filter(({ inclusion }) => inclusion === 'holdout'),
  ...events.flatMap((event) =>
    event.type === 'holdout_evaluated' && event.proposalId === id ? event.evaluation.rows : [],
  ),
];

/** Trajectories take a phone long, and rifles are edited all the time. */
const fittedAnew = remembered((proposal: CalibrationProposal) => {
  const answers = new Map<string, number | null>();
  return (fitted: readonly ShotResult[], judged: readonly ShotResult[]): number | null => {
    const key = JSON.stringify([...fitted, ...judged].map(sightWith));
    const answer = answers.has(key) ? answers.get(key)! : fitAgain(proposal, fitted, judged);
    answers.set(key, answer);
    return answer;
  };
});

const MOST_STEPS = 8;
/** Of the drag. */
const TRIED_SHARE = 0.02;
const SAME_SHARE = 1e-6;
/** As a candidate is judged. */
const MOST_BLIND_MOA = 0.5;

/** Goes on from what was found: a drop grows nearly in step with the drag, so few trajectories do. */
function fitAgain(
  { changes, residuals, fitterDiagnostics }: CalibrationProposal,
  fitted: readonly ShotResult[],
  judged: readonly ShotResult[],
): number | null {
  const { searchLowerBcG7: lower = 0, searchUpperBcG7: upper = Number.POSITIVE_INFINITY } = fitterDiagnostics;
  const missedMoa = (results: readonly ShotResult[], bcG7: number): number[] =>
    results.map(({ shot, observation }) => {
      const { rifle, load, ballisticProfileVersionId } = shot.snapshot;
      const predicted = predictedElevationMoa(rifle, flown(load, bcG7), shot, ballisticProfileVersionId);
      return observedMoa(observation) - predicted;
    });
  const weightOf = new Map(residuals.map(({ observationId, weight }) => [observationId, weight]));
  const weights = fitted.map(({ observation }) => weightOf.get(observation.id) ?? 0);
  const weighed = (one: readonly number[], other: readonly number[]) =>
    weights.reduce((sum, weight, i) => sum + weight * one[i]! * other[i]!, 0);

  let bcG7 = Number(changes[0]!.after);
  let missed = missedMoa(fitted, bcG7);
  const missedWithLess = missedMoa(fitted, bcG7 / (1 + TRIED_SHARE));
  const perShare = missed.map((moa, i) => (moa - missedWithLess[i]!) / TRIED_SHARE);
  for (let step = 0; step < MOST_STEPS; step += 1) {
    const share = weighed(perShare, missed) / weighed(perShare, perShare);
    bcG7 /= 1 + share;
    if (!(bcG7 > lower && bcG7 < upper)) return null;
    if (Math.abs(share) < SAME_SHARE) break;
    missed = missedMoa(fitted, bcG7);
  }
  const squares = missedMoa(judged, bcG7).map((moa) => moa ** 2);
  const meanSquare = squares.reduce((sum, square) => sum + square, 0) / Math.max(1, squares.length);
  return Math.sqrt(meanSquare) <= MOST_BLIND_MOA ? bcG7 : null;
}
