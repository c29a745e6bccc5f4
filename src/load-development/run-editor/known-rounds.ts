import type { WrittenCharge } from '../../records/charges/numbers/weights-in-words';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { type DevelopmentChronographImport, type LeftOut, roundIdOf } from './chronograph-import';
import type { RunDraft } from './draft';
import { type FiredOrder, inFiredOrder, missedBefore } from './firing-order';
import type { MeasuredSession } from './measured-sessions';
import { notedCharge, noteOn, type PlannedPowder } from './noted-charges';
import { type CountedRounds, type Known, roundIdsIn, saidOfRounds } from './rounds-so-far';

// What the chronograph, the run and the owner say of each round, before any of them is shared out.

/** What the owner said of single rounds: the test point that each belongs to, or null for none. */
export type RoundChoices = Readonly<Record<string, string | null>>;

/** The run whose rounds were measured, and all that is known of how they were fired. */
export interface FiredRun {
  run: DevelopmentRun;
  step: Pick<DevelopmentStep, 'firingOrder'> | null;
  snapshot: Known;
  /** What the plan says is in them; without it, no note is compared. */
  powder?: PlannedPowder;
}

/** What the owner says of a session, and what else they have typed. */
export interface SaidOfSession {
  choices?: RoundChoices;
  /** Of these rounds only where they are themselves: those after them stay. */
  alone?: readonly string[];
  /** Whether the velocities of these rounds are left out. */
  leftOut?: Readonly<Record<string, boolean>>;
  /** Where it was another one than planned. */
  order?: FiredOrder;
  typed?: RunDraft['velocities'];
}

export interface KnownRound {
  id: string;
  velocityFps: number | null;
  /** The test point at which it surely stands: null where it is none of this run’s, undefined while that is open. */
  pointId: string | null | undefined;
  /** It is a shot by now, of this run or of another one. */
  isCounted: boolean;
  /** What was written of it in the chronograph. */
  note: string;
  /** The charge that this names. */
  charge: WrittenCharge | undefined;
  /** What else is written of it there, such as “double feed”. */
  remark: string;
  isMisread: boolean;
  /** Somebody has said that its velocity doesn't count: it won't as a shot either. */
  leftOut?: LeftOut;
  /** It was left out of its session, and the others are just what was loaded: a sighter, until its owner says otherwise. */
  isOneTooMany: boolean;
  isSighter: boolean;
  /** How many rounds the device has lost right before it, where all that were loaded are accounted for with those. */
  lostBefore: number;
}

export const isOfRun = ({ pointId }: Pick<KnownRound, 'pointId'>): boolean => pointId !== null;

const MISREAD: LeftOut = { reason: 'chronograph_error', timing: 'after_review', note: '' };
const LEFT_OUT_OF_SESSION: LeftOut = { reason: 'other', timing: 'after_review', note: '' };

export const sumOf = (counts: readonly number[]): number => counts.reduce((sum, count) => sum + count, 0);

export const NO_POWDER: PlannedPowder = { rounds: [], bulletGrains: 0 };

/** As they were fired. `lacking`: how many rounds each test point still has without a velocity. */
export function knownRounds(
  { snapshot, powder = NO_POWDER }: FiredRun,
  importData: MeasuredSession,
  session: DevelopmentChronographImport,
  counted: CountedRounds,
  lacking: readonly number[],
  { choices = {}, leftOut: toldLeftOut = {} }: SaidOfSession,
): KnownRound[] {
  const measuredNow = new Map(
    importData.shots.map((shot, i) => [session.mappings[i]!.physicalRoundId, shot]),
  );
  const charges = new Map<string, WrittenCharge | undefined>();
  const chargeIn = (note: string) => {
    if (!charges.has(note)) charges.set(note, notedCharge(note, powder));
    return charges.get(note);
  };
  const rejected = new Set(
    session.mappings.flatMap(({ review, physicalRoundId }) => (review === 'rejected' ? physicalRoundId : [])),
  );
  const said = saidOfRounds(roundIdsIn(session.completeImport, snapshot, session), snapshot);

  function pointOf(id: string): string | null | undefined {
    if (counted.has(id)) return counted.get(id);
    if (id in choices) return choices[id];
    return rejected.has(id) ? null : undefined;
  }

  function leftOutOf(id: string): LeftOut | undefined {
    if (id in toldLeftOut) return toldLeftOut[id] ? MISREAD : undefined;
    const last = said.get(id);
    if (!last) return measuredNow.get(id)?.isLeftOut ? LEFT_OUT_OF_SESSION : undefined;
    const { decision, reason, timing, note } = last;
    return decision === 'exclude' ? { reason, timing, note } : undefined;
  }

  const shots = inFiredOrder(session.completeImport.shots);
  const rounds = shots.map((shot) => {
    const id = roundIdOf(shot);
    const { notes = '', isMisread = false, isLeftOut = false } = measuredNow.get(id) ?? {};
    const isCounted = counted.has(id);
    const note = measuredNow.has(id) ? noteOn(importData, measuredNow.get(id)!) : '';
    const charge = chargeIn(note);
    const leftOut = isCounted ? undefined : leftOutOf(id);
    return {
      ...{ id, velocityFps: shot.v0Fps, pointId: pointOf(id), isCounted, note, charge, isMisread },
      ...(leftOut && { leftOut }),
      remark: charge ? '' : notes,
      mayBeSighter: isLeftOut && !isCounted && !(id in toldLeftOut) && !charge,
    };
  });
  const tooMany = oneTooMany(rounds.filter(isOfRun), lacking);
  const known = rounds.map(({ mayBeSighter: _, ...round }) => {
    const isOneTooMany = tooMany.has(round.id);
    const isSighter = isOneTooMany && !(round.id in choices);
    return { ...round, isOneTooMany, isSighter, ...(isSighter && { pointId: null }) };
  });
  const lost = missedBefore(shots);
  const isEachKnown = known.filter(isOfRun).length + sumOf(lost) === sumOf(lacking);
  return known.map((round, i) => ({ ...round, lostBefore: isEachKnown ? lost[i]! : 0 }));
}

/**
 * The rounds that were left out of their session, where the others are just what was loaded: sighters, which are of no charge. A misread
 * one keeps its place.
 */
function oneTooMany(
  rounds: readonly { id: string; mayBeSighter: boolean }[],
  lacking: readonly number[],
): ReadonlySet<string> {
  const leftOut = rounds.flatMap(({ id, mayBeSighter }) => (mayBeSighter ? id : []));
  const loaded = [sumOf(lacking), ...lacking];
  const isLoaded = (count: number) => count > 0 && loaded.includes(count);
  return new Set(isLoaded(rounds.length - leftOut.length) && !isLoaded(rounds.length) ? leftOut : []);
}
