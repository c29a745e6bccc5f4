import { typedVelocities } from '../../chronograph/velocity-lists';
import { grouped } from '../../shared/grouped';
import { compareText } from '../../shared/text-order';
import { runWithout, type TakenBack, takenBackShots } from '../model/evidence/taken-back';
import type { DevelopmentDisposition } from '../model/records/evidence-types';
import type { DevelopmentRun, DevelopmentShot } from '../model/records/run-types';
import { mayShow } from '../model/runs/shown-velocity';
import { isOfFile } from './without-files';

/** Shots of one test point that were probably fired once, and stand there twice. */
interface TypedTwice {
  /** From 1. */
  place: number;
  /** All but the first of each. */
  again: readonly DevelopmentShot[];
  /** The first of each came from a chronograph's file. */
  isInFile: boolean;
}

/** One velocity alone is soon like another one. */
const LEAST_ALIKE = 2;

/**
 * Two phones that can't hear each other may be told of the same shots: each has them typed, or one has the chronograph's file. Equal
 * velocities can still be different shots, so that the owner is asked, and what anybody has said of a shot is an answer.
 */
export function typedTwice(
  run: DevelopmentRun,
  dispositions: readonly DevelopmentDisposition[],
): TypedTwice[] {
  const isOpen = openAmong(dispositions);
  const points = runWithout(run, takenBackShots(dispositions)).results.map(({ shots }, i) => {
    const typed = shots.filter(isOpen);
    return { place: i + 1, typed, isInFile: areAmong(typed, shots.filter(isOfFile)) };
  });
  const isChance = points.flatMap(({ typed, isInFile }) => (isInFile ? typed : [])).length < LEAST_ALIKE;
  return points
    .map(({ place, typed, isInFile }) =>
      isInFile && !isChance
        ? { place, again: typed, isInFile }
        : { place, again: typedOnBoth(typed), isInFile: false },
    )
    .filter(({ again }) => again.length > 0);
}

type Typed = DevelopmentShot & { velocityFps: number };

/** Finds the typed shots of which nobody has said anything yet. */
function openAmong(dispositions: readonly DevelopmentDisposition[]) {
  const judged = new Set(dispositions.map(({ targetId }) => targetId));
  return (shot: DevelopmentShot): shot is Typed =>
    shot.source === 'manual' && shot.velocityFps !== null && !judged.has(shot.id);
}

interface PlacedRound {
  testPointId: string | null;
  velocityFps: number | null;
}

/**
 * The run without what was typed there, and whether that was read off the chronograph which gives it these rounds: the first ones of each test
 * point, one after the other.
 */
export function typedApart(
  run: DevelopmentRun,
  dispositions: readonly DevelopmentDisposition[],
  drafts: Readonly<Record<string, string>>,
) {
  const isOpen = openAmong(dispositions);
  const typed = run.results.map(({ id, testPointId, shots }) => ({
    testPointId,
    velocities: [
      ...shots.filter(isOpen).map(({ velocityFps }) => velocityFps),
      ...typedVelocities(drafts[id]),
    ],
  }));
  const isEnough = typed.flatMap(({ velocities }) => velocities).length >= LEAST_ALIKE;
  return {
    runWithout: {
      ...run,
      results: run.results.map((result) => ({
        ...result,
        shots: result.shots.filter((shot) => !isOpen(shot)),
      })),
    },
    mayBeReadOff: isEnough,
    isReadOff: (rounds: readonly PlacedRound[]): boolean =>
      typed.every(({ testPointId, velocities }) => {
        const own = rounds.filter((round) => round.testPointId === testPointId);
        return velocities.every((fps, i) => own[i]?.velocityFps != null && mayShow(fps, own[i].velocityFps));
      }),
  };
}

/** What stays at its test point and may be the same shot, once those that are `gone` count no longer. */
export function doublesOf({ results }: DevelopmentRun, shotId: string, gone: TakenBack): string[] {
  const isIt = ({ id }: DevelopmentShot) => id === shotId;
  const { shots = [] } = results.find((result) => result.shots.some(isIt)) ?? {};
  const fps = shots.find(isIt)?.velocityFps ?? null;
  const isDouble = ({ velocityFps: other }: DevelopmentShot) =>
    fps !== null && other !== null && (mayShow(fps, other) || mayShow(other, fps));
  return shots.filter((shot) => !isIt(shot) && !gone.has(shot.id) && isDouble(shot)).map(({ id }) => id);
}

/** One phone numbers all that is typed there on: only two give a number twice. */
function typedOnBoth(typed: readonly Typed[]): Typed[] {
  const alike = grouped(typed, ({ shotNumber, velocityFps }) => `${shotNumber} ${velocityFps}`);
  // Both phones must ask about the same ones.
  return [...alike.values()].flatMap((same) => [...same].sort((a, b) => compareText(a.id, b.id)).slice(1));
}

/** Whether each may be another one of these. */
function areAmong(typed: readonly Typed[], measured: readonly DevelopmentShot[]): boolean {
  const left = measured.flatMap(({ velocityFps }) => velocityFps ?? []).sort((a, b) => a - b);
  const slowestFirst = typed.map(({ velocityFps }) => velocityFps).sort((a, b) => a - b);
  return slowestFirst.every((fps) => {
    const place = left.findIndex((each) => mayShow(fps, each));
    left.splice(0, place + 1);
    return place >= 0;
  });
}
