import { typedVelocities } from '../../chronograph/velocity-lists';
import { counted as countedOf } from '../../shared/words';
import { runWithout, type TakenBack, takenBackShots } from '../model/evidence/taken-back';
import type { DevelopmentStep, FiringOrder } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { batchesOfRun } from '../model/runs/reload-batches';
import {
  type ChronographReview,
  type DevelopmentChronographImport,
  type LeftOut,
  reviewDevelopmentChronographMapping,
  roundIdOf,
} from './chronograph-import';
import type { RunDraft } from './draft';
import {
  chargesOf,
  firedPlaces,
  inFiredOrder,
  missedBefore,
  type PointRounds,
  plannedOrder,
  pointByPoint,
  roundsLeft,
} from './firing-order';
import { likelyOrder } from './likely-order';
import type { MeasuredRound, MeasuredSession } from './measured-sessions';
import { missedRound, type Turn } from './missed-round';
import { mayHave, notedCharge, noteOn, type PlannedPowder } from './noted-charges';
import {
  type CountedRounds,
  countedRounds,
  isKnownTo,
  type Known,
  roundIdsIn,
  saidOfRounds,
  sessionOfRun,
} from './rounds-so-far';

/** What the owner said of single rounds: the test point that each belongs to, or null for none. */
export type RoundChoices = Readonly<Record<string, string | null>>;

export interface SharedRound {
  id: string;
  velocityFps: number | null;
  /** Null while it belongs to none. */
  testPointId: string | null;
  review: ChronographReview;
  /** It is a shot by now, of this run or of another one. */
  isCounted: boolean;
  /** What was written of it in the chronograph. */
  note: string;
  /** The charge that is written there, where the round stands at another one or at none. */
  otherCharge: string;
  /** What else is written of it there, such as “double feed”. */
  remark: string;
  isMisread: boolean;
  /** Somebody has said that its velocity doesn't count: it won't as a shot either. */
  leftOut?: LeftOut;
}

const MISREAD: LeftOut = { reason: 'chronograph_error', timing: 'after_review', note: '' };
const LEFT_OUT_OF_SESSION: LeftOut = { reason: 'other', timing: 'after_review', note: '' };

/** The run whose rounds were measured, and all that is known of how they were fired. */
export interface FiredRun {
  run: DevelopmentRun;
  step: Pick<DevelopmentStep, 'firingOrder'> | null;
  snapshot: Known;
  /** What the plan says is in them; without it, no note is compared. */
  powder?: PlannedPowder;
}

/** What the owner says of a session, and what else they have typed. */
interface Said {
  choices?: RoundChoices;
  /** Of these rounds only where they are themselves: those after them stay. */
  alone?: readonly string[];
  /** Whether the velocities of these rounds are left out. */
  leftOut?: Readonly<Record<string, boolean>>;
  /** Where it was another one than planned. */
  order?: FiringOrder;
  typed?: RunDraft['velocities'];
}

/** How many rounds each test point has, and how many of them were measured otherwise. */
function roundsByPoint(
  { run, snapshot }: FiredRun,
  counted: CountedRounds,
  takenBack: TakenBack,
  typed: RunDraft['velocities'],
): PointRounds[] {
  const ofSession = [...counted.values()];
  const batches = batchesOfRun(snapshot.developmentBatches, run);
  return runWithout(run, takenBack).results.map(({ id, testPointId, shots }) => {
    // Whoever hasn't counted them loaded what was planned.
    const loaded =
      batches.find((batch) => batch.testPointId === testPointId)?.actualRoundsLoaded ??
      run.intendedSampleCountsByTestPoint[testPointId] ??
      0;
    const measured = shots.filter(({ velocityFps }) => velocityFps !== null).length;
    const fromHere = ofSession.filter((point) => point === testPointId).length;
    return { loaded, fired: measured - fromHere + typedVelocities(typed[id]).length };
  });
}

export interface SharedSession {
  /** As it was reviewed last. */
  session: DevelopmentChronographImport;
  /** In which they were shared out: where it is open, the owner has to say where rounds belong. */
  order: FiringOrder;
  /** In which the plan lists its points. */
  planned: FiringOrder;
  /** The velocities speak for this order, and not for the planned one or for where the rounds stand: the owner has to say. */
  otherOrder: FiringOrder | null;
  /** As they were fired. */
  rounds: readonly SharedRound[];
  /** Where else some of them are shots. */
  otherRuns: readonly DevelopmentRun[];
  /** The charge of each is written in the chronograph: then no order matters. */
  isTold: boolean;
  /** How many are of no charge because they were left out of the session, unless their owner says otherwise. */
  sighters: number;
  /** Why they may stand at the wrong charges: one round too many or too few moves all that follow. Empty while all is well. */
  doubt: string;
  /** Which one the chronograph seems to have missed. */
  missed: MissedRound | null;
}

export interface MissedRound {
  /** The test point that it was fired at. */
  testPointId: string;
  /** The round after it, and where that one was fired. */
  nextId: string;
  nextPointId: string;
}

/** Many begin a new series with each charge: a handful of rounds doesn't say which one it was. */
const isOneSeries = (rounds: number, ofPoints: readonly PointRounds[]): boolean =>
  ofPoints.length > 1 && rounds > 1 && ofPoints.some(({ loaded }) => rounds <= loaded);

/**
 * The rounds that were left out of their session, where the others are just what was loaded: sighters, which are of no charge. A misread
 * one keeps its place.
 */
function oneTooMany(
  rounds: readonly MeasuredRound[],
  isLeftOut: (round: MeasuredRound) => boolean,
  loaded: readonly number[],
): ReadonlySet<string> {
  const leftOut = rounds.filter(isLeftOut).map(roundIdOf);
  const isLoaded = (count: number) => count > 0 && loaded.includes(count);
  return new Set(isLoaded(rounds.length - leftOut.length) && !isLoaded(rounds.length) ? leftOut : []);
}

/**
 * The order in which a powder ladder was most likely fired, where its velocities contradict these places. What else is tested
 * hardly changes them.
 */
function orderBehind(
  velocities: readonly (number | null)[],
  places: readonly number[],
  { run: { results } }: FiredRun,
  ofPoints: readonly PointRounds[],
): FiringOrder | null {
  const charges = chargesOf(results);
  if (!charges) return null;
  const chargesAt = (fired: readonly number[]) => fired.map((place) => charges[place]!);
  // An order of their own is most likely that of the list.
  const inList = pointByPoint([...charges.keys()], ofPoints);
  return likelyOrder(velocities, chargesAt(places), (order) =>
    chargesAt(order === 'custom' ? inList : firedPlaces(results, order, ofPoints)),
  );
}

const sumOf = (counts: readonly number[]) => counts.reduce((sum, count) => sum + count, 0);

const NO_POWDER: PlannedPowder = { rounds: [], bulletGrains: 0 };

/**
 * Gives each round to the test point whose charge is written of it, else to the one whose turn it was. Where the owner put a
 * round, those after it go on; where only the owner knows the order, nothing is guessed.
 */
export function shareOut(
  fired: FiredRun,
  importData: MeasuredSession,
  { choices = {}, alone = [], leftOut: toldLeftOut = {}, order: toldOrder, typed = {} }: Said = {},
): SharedSession {
  const { run, snapshot, powder = NO_POWDER } = fired;
  const { results } = run;
  const session = sessionOfRun(run, importData, snapshot.evidence);
  const measuredNow = new Map(
    importData.shots.map((shot, i) => [session.mappings[i]!.physicalRoundId, shot]),
  );
  const notes = new Map([...measuredNow].map(([id, shot]) => [id, noteOn(importData, shot)]));
  const charges = new Map([...new Set(notes.values())].map((note) => [note, notedCharge(note, powder)]));
  const notedOf = (shot: MeasuredRound) => charges.get(notes.get(roundIdOf(shot)) ?? '');
  const takenBack = takenBackShots(snapshot.dispositions);
  const idOf = roundIdsIn(session, snapshot);
  const { counted, otherRuns } = countedRounds(run, idOf, snapshot, takenBack);
  const said = saidOfRounds(idOf, snapshot);
  function leftOutOf(id: string): LeftOut | undefined {
    if (id in toldLeftOut) return toldLeftOut[id] ? MISREAD : undefined;
    const last = said.get(id);
    if (!last) return measuredNow.get(id)?.isLeftOut ? LEFT_OUT_OF_SESSION : undefined;
    const { decision, reason, timing, note } = last;
    return decision === 'exclude' ? { reason, timing, note } : undefined;
  }
  const ofPoints = roundsByPoint(fired, counted, takenBack, typed);
  const lacking = ofPoints.map(roundsLeft);
  const rejected = new Set(
    session.mappings.flatMap(({ review, physicalRoundId }) => (review === 'rejected' ? physicalRoundId : [])),
  );
  const shots = inFiredOrder(session.completeImport.shots);
  const left = sumOf(lacking);
  const isSaidToBeOut = (id: string) => (id in choices ? choices[id] === null : rejected.has(id));
  const isSaidToBeOfRun = (shot: MeasuredRound) => {
    const id = roundIdOf(shot);
    return counted.has(id) ? counted.get(id) !== null : !isSaidToBeOut(id);
  };
  const sighters = oneTooMany(
    shots.filter(isSaidToBeOfRun),
    (shot) => {
      const id = roundIdOf(shot);
      return !counted.has(id) && !(id in toldLeftOut) && !notedOf(shot) && !!measuredNow.get(id)?.isLeftOut;
    },
    [left, ...lacking],
  );
  const isSighter = (id: string) => sighters.has(id) && !(id in choices);
  const isLeftOut = (id: string) => isSaidToBeOut(id) || isSighter(id);
  const isOfRun = (shot: MeasuredRound) => isSaidToBeOfRun(shot) && !isSighter(roundIdOf(shot));
  const measured = shots.filter(isOfRun).length;
  /** Where several test points have the charge, their order still counts. */
  const isToldOf = (shot: MeasuredRound) => {
    const charge = notedOf(shot);
    return (
      charge !== undefined &&
      results.filter((result) => mayHave(powder, result.testPointId, charge)).length < 2
    );
  };
  const noted = shots.filter((shot) => isOfRun(shot) && isToldOf(shot)).length;
  const isTold = noted > 0 && noted === measured;
  const lost = missedBefore(shots);
  const isEachKnown = measured + sumOf(lost) === left;
  // At a single test point, every order is the same.
  const onlyOrder = results.length === 1 ? 'ascending' : undefined;
  const planned = onlyOrder ?? plannedOrder(results, fired.step?.firingOrder ?? 'custom');
  const isSeries = isOneSeries(shots.length - sighters.size, ofPoints);
  const velocities = shots.flatMap((shot, i) => [
    ...Array<null>(isEachKnown ? lost[i]! : 0).fill(null),
    ...(isOfRun(shot) ? [shot.v0Fps] : []),
  ]);
  const added = shots.flatMap((shot) => {
    const pointId = counted.get(roundIdOf(shot));
    return pointId ? results.findIndex(({ testPointId }) => testPointId === pointId) : [];
  });
  // Earlier releases knew no firing order: what they have added is judged, too.
  const isAdded = added.length > 0 && added.length === measured;
  const isJudged = isAdded || (toldOrder === undefined && counted.size === 0 && !isSeries && noted === 0);
  const places = isAdded ? added : firedPlaces(results, planned, ofPoints);
  const otherOrder = isJudged ? orderBehind(velocities, places, fired, ofPoints) : null;
  const order = onlyOrder ?? toldOrder ?? (isSeries || otherOrder ? 'custom' : planned);
  const turns = firedPlaces(results, order, ofPoints);
  let next = 0;
  let begun = -1;
  const taken: Turn[] = [];

  /** Goes on behind the point's next turn. Where that has passed, more rounds were fired than anybody loaded. */
  function follow(place: number, { id, velocityFps }: Pick<SharedRound, 'id' | 'velocityFps'>): void {
    const ahead = turns.indexOf(place, next);
    // In a round robin the turn comes again: then the round was fired right after this point's last one.
    const isPast = order === 'round_robin' && ahead - next > results.length / 2;
    if (ahead >= 0 && !isPast) {
      next = ahead + 1;
      taken.push({ id, velocityFps, turn: ahead });
    }
    begun = place;
    lacking[place]! -= 1;
  }

  /** Whoever shot the points in an order of their own names the first round of each. */
  const nextPlace = () => (order === 'custom' && lacking[begun]! > 0 ? begun : turns[next]);

  /** Charges that the owner has put elsewhere, whatever is written: those after such a round follow it. */
  const overruled = new Set<number>();
  const strays: string[] = [];

  const rounds = shots.map((shot, i): SharedRound => {
    if (isEachKnown) next += lost[i]!;
    const id = roundIdOf(shot);
    const isCounted = counted.has(id);
    const charge = notedOf(shot);
    const isHere = ({ testPointId }: { testPointId: string }) =>
      !charge || overruled.has(charge.grains) || mayHave(powder, testPointId, charge);
    const leftOut = isCounted ? undefined : leftOutOf(id);
    const told = (testPointId: string | null, review: ChronographReview): SharedRound => ({
      ...(leftOut && { leftOut }),
      ...{ id, velocityFps: shot.v0Fps, isCounted, note: notes.get(id) ?? '', testPointId, review },
      remark: (!charge && measuredNow.get(id)?.notes) || '',
      isMisread: measuredNow.get(id)?.isMisread ?? false,
      otherCharge:
        charge && review !== 'rejected' && !(testPointId && mayHave(powder, testPointId, charge))
          ? charge.shown
          : '',
    });
    const choice = isCounted ? counted.get(id) : isLeftOut(id) ? null : choices[id];
    const chosen = results.find(({ testPointId }) => testPointId === choice);
    const isAlone = choice !== undefined && alone.includes(id);
    if (chosen && charge && !isAlone && !isHere(chosen)) overruled.add(charge.grains);
    const possible = results.filter(isHere);
    const due = results[nextPlace() ?? -1];
    const inTurn = possible.length === 1 && charge ? possible[0] : due && isHere(due) ? due : undefined;
    // Whoever names a single round has fired it in the turn that it had.
    const followed = isAlone ? inTurn : choice === null ? undefined : (chosen ?? inTurn);
    if (followed) follow(results.indexOf(followed), { id, velocityFps: shot.v0Fps });
    if (choice === null) return told(null, isCounted ? 'confirmed' : 'rejected');
    if (!chosen && charge && possible.length === 0) strays.push(charge.shown);
    const result = chosen ?? inTurn;
    return result ? told(result.testPointId, 'confirmed') : told(null, 'unreviewed');
  });
  const isTooMany = rounds.some(({ review }) => review === 'unreviewed');
  const isAsked = !isTold && turns.length > 0 && (isTooMany || next < turns.length);
  const missed = isAsked && !isTooMany ? missedRound(taken, turns) : null;
  const skipped = turns.filter((_, i) => i < next && !taken.some(({ turn }) => turn === i));
  const missedRounds = Object.fromEntries(
    results.map(({ testPointId }, place) => {
      const own = rounds.filter((round) => round.testPointId === testPointId);
      // Whoever went on to the next charge had fired all of this one.
      const isLeft = order === 'custom' && own.length > 0 && place !== begun;
      const missing = isLeft ? Math.max(0, lacking[place]!) : skipped.filter((each) => each === place).length;
      return [testPointId, missing + own.filter(({ velocityFps }) => velocityFps === null).length];
    }),
  );
  return {
    session: { ...session, missedRounds },
    order,
    planned,
    otherOrder,
    rounds,
    otherRuns,
    isTold,
    sighters: shots.filter((shot) => isSighter(roundIdOf(shot))).length,
    doubt:
      strays.length > 0
        ? atNoPoint(strays)
        : isAsked
          ? (isTooMany ? tooMany : tooFew)(measured, left, sumOf(ofPoints.map(({ loaded }) => loaded)))
          : '',
    missed: missed && {
      nextId: missed.nextId,
      testPointId: results[missed.place]!.testPointId,
      nextPointId: results[missed.nextPlace]!.testPointId,
    },
  };
}

const atNoPoint = (strays: readonly string[]) =>
  `“${[...new Set(strays)].join('”, “')}” is written of ${countedOf(strays.length, 'round')}, and no test point of this run has that charge. Press each one that is not of this run, and leave it out.`;

/** Whether rounds of the session that were added to the run seem to stand at other charges than they were fired with. */
export function seemsMisplaced(fired: FiredRun, importData: MeasuredSession): boolean {
  if (!isKnownTo(fired, importData)) return false;
  const { otherOrder, rounds } = shareOut(fired, importData);
  return otherOrder !== null && rounds.every(({ isCounted }) => isCounted);
}

/** Some may have their velocities from elsewhere. */
function loadedText(left: number, loaded: number, only = ''): string {
  if (left === loaded) return `${only}${loaded} were loaded`;
  if (left === 0) return `all ${loaded} that were loaded have a velocity already`;
  return `${only}${left} of the ${loaded} that were loaded ${left === 1 ? 'has' : 'have'} no velocity yet`;
}

const tooFew = (measured: number, left: number, loaded: number) =>
  `The chronograph has ${countedOf(measured, 'round')}, and ${loadedText(left, loaded)}. If it missed one, press the first round after that and choose its test point: those after it follow.`;

const tooMany = (measured: number, left: number, loaded: number) =>
  `The chronograph has ${countedOf(measured, 'round')}, and ${loadedText(left, loaded, 'only ')}. Press each one that is not of this run, such as a sighter, and leave it out.`;

/** The session as it is to be applied. What is counted already stays as it was reviewed then. */
export const reviewedSession = (
  { results }: DevelopmentRun,
  session: DevelopmentChronographImport,
  rounds: readonly SharedRound[],
): DevelopmentChronographImport => {
  const testPointIds = results.map(({ testPointId }) => testPointId);
  return rounds
    .filter(({ isCounted }) => !isCounted)
    .reduce(
      (reviewed, { id, testPointId, review, leftOut }) =>
        reviewDevelopmentChronographMapping(reviewed, id, testPointId, review, testPointIds, '', leftOut),
      session,
    );
};
