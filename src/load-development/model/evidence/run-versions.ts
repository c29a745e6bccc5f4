import { preferStored } from '../../../shared/prefer-stored';
import { isSameContent } from '../../../shared/same-content';
import { compareText } from '../../../shared/text-order';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  SummaryCapture,
} from '../records/run-types';
import { countedAnew, countOf, type ShotCount } from '../runs/shots-among';
import { MATERIALIZED_NOTES } from './hydration';
import { holdsObservation } from './run-collections';

// What becomes of a run that was saved on two phones.

/** What somebody has found out about the rounds of a test point. No capture tells who has done so later. */
const FOUND = [
  'heldGrains',
  'grainsOfSome',
  'heldPowder',
  'groupsShot',
] as const satisfies readonly (keyof DevelopmentPointResult)[];

/**
 * The chosen version with all that was observed on either phone: shots, captures and function checks are only ever added,
 * so both versions come to the same. It is the chosen one itself when that lacks nothing.
 */
export const withAllObservations = (chosen: DevelopmentRun, other: DevelopmentRun): DevelopmentRun =>
  withResultsOf(chosen, other, (result, counterpart) => {
    const joined = withObservationsOf(counterpart, result);
    // Where nobody has counted them here, the other phone may have.
    const count = countOf(joined.actualShotsFired > 0 ? joined : counterpart);
    const found = FOUND.flatMap((member) => {
      const told = result[member] ?? counterpart[member];
      return told ? [[member, told]] : [];
    });
    return { ...joined, ...measuredBeside(result, counterpart), ...count, ...Object.fromEntries(found) };
  });

/** The same, but each version says itself what was measured. */
export const withAddedObservations = (chosen: DevelopmentRun, other: DevelopmentRun): DevelopmentRun =>
  withResultsOf(chosen, other, (result, counterpart) => withObservationsOf(counterpart, result));

function withResultsOf(
  chosen: DevelopmentRun,
  other: DevelopmentRun,
  join: (result: DevelopmentPointResult, counterpart: DevelopmentPointResult) => DevelopmentPointResult,
): DevelopmentRun {
  const repeated = repeatedRounds(chosen, other);
  const counterparts = new Map(
    other.results.map((result) => [result.testPointId, withoutShots(result, repeated)]),
  );
  const joined = chosen.results.map((stored) => {
    const result = withoutShots(stored, repeated);
    const counterpart = counterparts.get(result.testPointId);
    return counterpart ? preferStored(result, join(result, counterpart)) : result;
  });
  const results = preferStored(chosen.results, joined);
  if (results === chosen.results) return chosen;
  const { updatedAt } = chosen.updatedAt < other.updatedAt ? other : chosen;
  return { ...chosen, results, updatedAt };
}

/**
 * Two phones may have given one round to different test points. It was fired once: it stays where it was put last, and the other
 * shots that were made of it are given. Whether that was right, the owner is asked (`run-editor/placed-apart.ts`).
 */
function repeatedRounds({ results }: DevelopmentRun, other: DevelopmentRun): ReadonlySet<DevelopmentShot> {
  const placed = results.flatMap(({ testPointId, shots }) => {
    const others = other.results.find((result) => result.testPointId === testPointId)?.shots ?? [];
    return [...shots, ...others].sort(byNumber).flatMap((shot) => {
      const round = roundOf(shot);
      return round === null ? [] : { round, shot, testPointId };
    });
  });
  placed.sort((a, b) => compareText(b.shot.placedAt ?? '', a.shot.placedAt ?? ''));
  const kept = new Map<string, (typeof placed)[number]>();
  const repeated = new Set<DevelopmentShot>();
  for (const each of placed) {
    const last = kept.get(each.round);
    if (!last) kept.set(each.round, each);
    else if (last.testPointId !== each.testPointId || !isSameContent(last.shot, each.shot)) {
      repeated.add(each.shot);
    }
  }
  return repeated;
}

/** By what a round is known wherever it stands; null for a shot that was typed, and stays there. */
function roundOf(shot: DevelopmentShot): string | null {
  const {
    id,
    placedAt,
    velocitySourceReference: reference,
    velocitySourceObservationId: observationId,
  } = shot;
  if (reference) return observationId && `${reference} ${observationId}`;
  return placedAt ? id : null;
}

const withoutShots = (
  result: DevelopmentPointResult,
  left: ReadonlySet<DevelopmentShot>,
): DevelopmentPointResult =>
  result.shots.some((shot) => left.has(shot))
    ? { ...result, shots: result.shots.filter((shot) => !left.has(shot)) }
    : result;

/** What was made of an imported observation comes last: it gives way to the shot that was imported with it. */
const byNumber = (a: DevelopmentShot, b: DevelopmentShot): number =>
  Number(a.notes === MATERIALIZED_NOTES) - Number(b.notes === MATERIALIZED_NOTES) ||
  a.shotNumber - b.shotNumber ||
  compareText(a.id, b.id) ||
  (a.velocityFps ?? 0) - (b.velocityFps ?? 0) ||
  compareText(a.notes, b.notes);

function withObservationsOf(
  other: DevelopmentPointResult,
  result: DevelopmentPointResult,
): DevelopmentPointResult {
  const shots = joinedList(result.shots, other.shots, (a, b) => a.shotNumber - b.shotNumber);
  const captures = joinedList(result.captures, other.captures, byTime);
  const functionObservations = joinedList(result.functionObservations, other.functionObservations, byTime);
  return { ...result, ...counted(result, other, shots), captures, functionObservations };
}

/** What an owner, a photo or a file says of a test point as a whole. */
export const MEASURED = [
  'groupSizeMm',
  'groupSizeMoa',
  'meanRadiusMm',
  'centroidXmm',
  'centroidYmm',
  'summaryAverageVelocityFps',
  'summaryEsFps',
  'summarySdFps',
  'notes',
] as const satisfies readonly (keyof DevelopmentPointResult & keyof SummaryCapture)[];

/** Whoever types sees all of the values and may empty them. A file of velocities says nothing of the group. */
const measurementsIn = ({ captures }: DevelopmentPointResult) =>
  captures.filter((capture) => capture.source === 'manual' || MEASURED.some((member) => capture[member]));

/**
 * What the other phone measured at this point while nobody did here: each measurement is kept among the captures, so these
 * tell who has the later one. Where both have measured, only what nobody has found here.
 */
function measuredBeside(
  result: DevelopmentPointResult,
  other: DevelopmentPointResult,
): Partial<DevelopmentPointResult> {
  const [captures, others] = [measurementsIn(result), measurementsIn(other)];
  const isBehind = countBeyond(captures, others) === 0 && countBeyond(others, captures) > 0;
  // An import or a photo names only what it has measured, and leaves the rest as it was captured before.
  const isAsCaptured = MEASURED.every(
    (member) => !result[member] || captures.some((capture) => capture[member] === result[member]),
  );
  const isOpen = (member: (typeof MEASURED)[number]) =>
    !result[member] && captures.every((capture) => !capture[member]);
  const members = isBehind && isAsCaptured ? MEASURED : MEASURED.filter(isOpen);
  return Object.fromEntries(members.map((member) => [member, other[member]]));
}

const isMeasuredAlike = (a: DevelopmentPointResult, b: DevelopmentPointResult): boolean =>
  MEASURED.every((member) => (a[member] || null) === (b[member] || null));

/** Whether each phone has found out something else about the same rounds, and neither says what both began with. */
const haveFoundApart = (
  result: DevelopmentPointResult,
  other: DevelopmentPointResult,
  before: DevelopmentPointResult | undefined,
): boolean =>
  FOUND.some((member) => {
    const [here, there, origin] = [result, other, before].map((each) => each?.[member]);
    return here && there && here !== there && here !== origin && there !== origin;
  });

/**
 * Whether each phone has measured a point that the other one measured otherwise, without knowing of that. Whoever has come
 * back to what both began with says nothing against the other one.
 */
export const haveMeasuredApart = (
  run: DevelopmentRun,
  other: DevelopmentRun,
  origin: DevelopmentRun | null = null,
): boolean =>
  run.results.some((result) => {
    const isOfPoint = ({ testPointId }: DevelopmentPointResult) => testPointId === result.testPointId;
    const counterpart = other.results.find(isOfPoint);
    const before = origin?.results.find(isOfPoint);
    if (!counterpart) return false;
    if (haveFoundApart(result, counterpart, before)) return true;
    if (before && isMeasuredAlike(before, result)) return false;
    const [here, there] = [measurementsIn(result), measurementsIn(counterpart)];
    if (countBeyond(here, there) === 0 || countBeyond(there, here) === 0) return false;
    const [ours, theirs] = [
      { ...result, ...measuredBeside(result, counterpart) },
      { ...counterpart, ...measuredBeside(counterpart, result) },
    ];
    return !isMeasuredAlike(ours, theirs);
  });

type Entries = readonly { id: string }[];

/** How many of the entries the other list lacks. */
export const countBeyond = (entries: Entries, others: Entries): number =>
  entries.filter(({ id }) => !others.some((other) => other.id === id)).length;

const byTime = (a: { capturedAt: string }, b: { capturedAt: string }): number =>
  compareText(a.capturedAt, b.capturedAt);

/** The longer list if it holds the other one; else all entries, in an order that every phone comes to. */
function joinedList<Entry extends { id: string }>(
  chosen: readonly Entry[],
  other: readonly Entry[],
  compare: (a: Entry, b: Entry) => number,
): readonly Entry[] {
  if (isWithin(other, chosen)) return chosen;
  if (isWithin(chosen, other)) return other;
  const entries = new Map([...other, ...chosen].map((entry) => [entry.id, entry]));
  return [...entries.values()].sort((a, b) => compare(a, b) || compareText(a.id, b.id));
}

/** Whether the list has all of the entries, in their order. */
function isWithin(entries: readonly { id: string }[], list: readonly { id: string }[]): boolean {
  let found = 0;
  for (const { id } of list) if (id === entries[found]?.id) found += 1;
  return found === entries.length;
}

/**
 * Whoever holds all of the shots has counted them. Where this version lacks some, what was measured tells how many there were
 * at least: two phones give the same numbers to different shots.
 */
function counted(
  result: DevelopmentPointResult,
  other: DevelopmentPointResult,
  all: readonly DevelopmentShot[],
): Pick<DevelopmentPointResult, 'shots'> & ShotCount {
  const isSame = isWithin(result.shots, other.shots) && isWithin(other.shots, result.shots);
  const shots = isSame ? result.shots : preferStored(result.shots, withoutStandIns(all));
  if (shots === result.shots) return { shots, ...countOf(result) };
  if (result.shots.length + result.actualShotsFired === 0) return { shots, ...countOf(other) };
  const measured = (member: 'velocityFps' | 'impactXmm') =>
    shots.filter((shot) => shot[member] !== null).length;
  return { shots, ...countedAnew(result, Math.max(measured('velocityFps'), measured('impactXmm'))) };
}

/** What was made of an imported observation gives way to the shot that was imported with it. */
function withoutStandIns(shots: readonly DevelopmentShot[]): readonly DevelopmentShot[] {
  const imported = shots.filter(({ notes }) => notes !== MATERIALIZED_NOTES);
  const isHeld = ({ velocityFps, sourceReference, sourceObservationId }: DevelopmentShot) => {
    const dimension = velocityFps === null ? 'impact' : 'velocity';
    return holdsObservation(imported, dimension, sourceReference, sourceObservationId);
  };
  return shots.filter((shot) => shot.notes !== MATERIALIZED_NOTES || !isHeld(shot));
}
