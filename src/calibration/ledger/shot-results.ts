import { ownNote } from '../../records/app-notes';
import { knownGrains } from '../../records/charges/held-rounds';
import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { listed } from '../../shared/words';
import { findShot, observationsOf } from './ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationProposal,
  DopeObservation,
  RoundsShot,
  UsedSolutionShotEvent,
} from './ledger-types';
import { isContradicted } from './legacy-evidence';

/** The observations that no other one corrects: a sound chain of corrections leaves exactly one. */
export function uncorrected<
  Observation extends { readonly id: string; readonly supersedesObservationId?: string | null },
>(observations: readonly Observation[]): Observation[] {
  const corrected = new Set(observations.map(({ supersedesObservationId }) => supersedesObservationId));
  return observations.filter(({ id }) => !corrected.has(id));
}

/** The result that counts for a shot; null while it has none. */
export function effectiveObservationForShot(
  ledger: CalibrationLedger,
  shotEventId: string,
): DopeObservation | null {
  const observations = observationsOf(ledger, shotEventId);
  if (observations.length === 0) return null;
  const [effective, ...others] = uncorrected(observations);
  if (effective && others.length === 0) return effective;
  throw new Error(`Shot event ${shotEventId} has an ambiguous observation correction chain.`);
}

/** Whether its rounds were none of its load's, or held something else: a result tells nothing of how that flies then. */
export const isShotWithOthers = ({ otherRounds, heldGrains, heldPowder }: Partial<RoundsShot>): boolean =>
  otherRounds !== undefined || !!heldGrains || !!heldPowder;

export function isOfOtherRounds(ledger: CalibrationLedger, shotEventId: string): boolean {
  const result = effectiveObservationForShot(ledger, shotEventId);
  return result !== null && isShotWithOthers(result);
}

/** Results that don't count, because another phone's were there first. */
export const contradictedResults = remembered((legacyEvidence: CalibrationLedger['legacyEvidence']) =>
  legacyEvidence.filter(isContradictedResult).map(({ snapshot }) => snapshot as unknown as DopeObservation),
);

export const isContradictedResult = (entry: CalibrationLedger['legacyEvidence'][number]): boolean =>
  isContradicted(entry) && 'shotEventId' in entry.snapshot && 'rawEvidence' in entry.snapshot;

/** What another phone said last of a shot, which may have corrected what it said first. */
function lastWord(others: readonly DopeObservation[], result: DopeObservation): DopeObservation {
  const correction = others.findLast(({ supersedesObservationId }) => supersedesObservationId === result.id);
  return correction ? lastWord(others, correction) : result;
}

/** What another phone said otherwise in place of this result, be it the first or a correction; null once somebody has corrected that. */
export function otherResultOf(
  { legacyEvidence }: CalibrationLedger,
  observation: DopeObservation,
): DopeObservation | null {
  const { shotEventId, supersedesObservationId: corrected } = observation;
  const others = contradictedResults(legacyEvidence).filter((other) => other.shotEventId === shotEventId);
  return (
    others
      .filter(({ supersedesObservationId }) => (supersedesObservationId ?? null) === (corrected ?? null))
      .map((other) => lastWord(others, other))
      .findLast((other) => !saysNothingElse(other, observation)) ?? null
  );
}

/** Another phone's results that only repeat what counts. */
export function repeatedResults(ledger: CalibrationLedger): DopeObservation[] {
  const others = contradictedResults(ledger.legacyEvidence);
  return others.filter((other) => {
    const counting = effectiveObservationForShot(ledger, other.shotEventId);
    return counting && saysNothingElse(lastWord(others, other), counting);
  });
}

/** All numbers that were seen at the target, as finely as anybody measures: 3 cm are 30 mm. */
const measured = ({ group: { shotCount, centre, size }, observedCorrection, heldGrains }: DopeObservation) =>
  [
    shotCount,
    centre?.verticalMm,
    centre?.horizontalMm,
    size?.extremeSpreadMm,
    size?.meanRadiusMm,
    observedCorrection?.elevation.clicks,
    observedCorrection?.wind.clicks,
    knownGrains(heldGrains) || null,
  ].map((value) => (value == null ? null : roundTo(value, 3)));

/** Whether two phones were told the same of a shot, or this one less. */
function saysNothingElse(other: DopeObservation, counting: DopeObservation): boolean {
  const [note, known] = [other, counting].map(({ notes }) => ownNote(notes));
  return (
    other.rawEvidence.method === counting.rawEvidence.method &&
    other.confidence.level === counting.confidence.level &&
    (!other.wasCalm || !!counting.wasCalm) &&
    (note === '' || note === known) &&
    other.heldPowder === counting.heldPowder &&
    other.otherRounds === counting.otherRounds &&
    isSameContent(measured(other), measured(counting))
  );
}

/** What two phones have said differently of a shot, until somebody has saved which of it is right. */
export const disputedResults = remembered((ledger: CalibrationLedger): readonly ShotResult[] => {
  const shotIds = new Set(contradictedResults(ledger.legacyEvidence).map(({ shotEventId }) => shotEventId));
  return [...shotIds].flatMap((shotId) => {
    const shot = findShot(ledger, shotId);
    const observation = shot && effectiveObservationForShot(ledger, shotId);
    return observation && otherResultOf(ledger, observation) ? { shot, observation } : [];
  });
});

/** The same of one rifle and load. */
export const disputedOf = (
  ledger: CalibrationLedger,
  { rifleId, loadId }: Readonly<Record<'rifleId' | 'loadId', string>>,
): readonly ShotResult[] =>
  disputedResults(ledger).filter(
    ({ shot: { snapshot } }) => snapshot.rifle.id === rifleId && snapshot.load.id === loadId,
  );

/** The shots that still wait for a result, the latest first. */
export const listPendingObservationShots = remembered(
  (ledger: CalibrationLedger): readonly UsedSolutionShotEvent[] =>
    ledger.shotEvents
      .filter(({ id }) => !effectiveObservationForShot(ledger, id))
      .reverse()
      .sort((a, b) => compareTimes(b.usedAt, a.usedAt)),
);

function compareTimes(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** A shot and the result that counts for it. */
export interface ShotResult {
  shot: UsedSolutionShotEvent;
  observation: DopeObservation;
}

type ResultLink = Readonly<Record<'shotEventId' | 'observationId', string>>;

/** The shot and result that a record names, while that is still the result that counts. */
export function effectiveResult(
  ledger: CalibrationLedger,
  { shotEventId, observationId }: ResultLink,
): ShotResult | null {
  const shot = findShot(ledger, shotEventId);
  const observation = effectiveObservationForShot(ledger, shotEventId);
  return shot && observation?.id === observationId ? { shot, observation } : null;
}

/** The results that a candidate was fitted or judged by. */
const linksBehind = (
  { calibrationWorkflowEvents }: CalibrationLedger,
  { id, evidence }: CalibrationProposal,
): readonly ResultLink[] => [
  ...evidence,
  ...calibrationWorkflowEvents.flatMap((event) =>
    event.type === 'holdout_evaluated' && event.proposalId === id ? event.evaluation.rows : [],
  ),
];

export const resultsBehind = (ledger: CalibrationLedger, proposal: CalibrationProposal): string[] =>
  linksBehind(ledger, proposal).map(({ observationId }) => observationId);

/** A result that no longer stands as a candidate was made of it. */
export interface ReplacedResult {
  distanceM: number;
  /** The one in its place; empty where its owner has put it away. */
  by: string;
  /** Only a note was added, or what else no calibration is made of. */
  saysSame: boolean;
}

/** Those among them; the blind result that has proved a candidate is one of them. `standing` leaves out what was put away. */
export const replacedBehind = (
  ledger: CalibrationLedger,
  proposal: CalibrationProposal,
  standing = ledger,
): ReplacedResult[] =>
  linksBehind(ledger, proposal).flatMap(({ shotEventId, observationId }) => {
    const shot = findShot(ledger, shotEventId);
    if (!shot) return [];
    const { distanceM } = shot.target;
    if (!findShot(standing, shotEventId)) return { distanceM, by: '', saysSame: false };
    const now = effectiveObservationForShot(ledger, shotEventId);
    if (now?.id === observationId) return [];
    const then = observationsOf(ledger, shotEventId).find(({ id }) => id === observationId);
    return { distanceM, by: now?.id ?? '', saysSame: !!now && !!then && saysSameElevation(then, now) };
  });

/** Those that speak against it. */
export const overturnedBehind = (...behind: Parameters<typeof replacedBehind>): ReplacedResult[] =>
  replacedBehind(...behind).filter(({ saysSame }) => !saysSame);

/** "600 m was corrected since", or "600 m that was corrected since"; empty for none. */
export function replacedText(results: readonly ReplacedResult[], between = ' '): string {
  const where = listed([...new Set(results.map(({ distanceM }) => `${distanceM} m`))]);
  const ways = [
    results.some(({ by }) => by !== '') && 'corrected',
    results.some(({ by }) => by === '') && 'put away',
  ];
  return where && `${where}${between}was ${ways.filter(Boolean).join(' or ')} since`;
}

/** The centre of no group is known better. */
const SAME_MOA = 0.03;

/** Whoever only adds a note has corrected nothing that a calibration was made of. */
function saysSameElevation(then: DopeObservation, now: DopeObservation): boolean {
  const [before, after] = [then, now].map(({ observedCorrection }) => observedCorrection?.elevation.moa);
  return (
    before !== undefined &&
    after !== undefined &&
    Math.abs(before - after) < SAME_MOA &&
    then.confidence.level === now.confidence.level &&
    then.group.shotCount === now.group.shotCount
  );
}

const settledResults = remembered(
  (ledger: CalibrationLedger): ReadonlySet<string> =>
    new Set(ledger.calibrationProposals.flatMap((proposal) => resultsBehind(ledger, proposal))),
);

/** Whether a candidate rests on the result, and goes on doing so when that is corrected. */
export const isSettled = (ledger: CalibrationLedger, observationId: string): boolean =>
  settledResults(ledger).has(observationId);
