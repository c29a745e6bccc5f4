import { remembered } from '../../../shared/remembered';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentPointResult, DevelopmentRun, DevelopmentShot } from '../records/run-types';
import { effectiveDevelopmentDispositions } from './dispositions';
import { holdsObservation, normalizeDevelopmentRunEvidenceCollections } from './run-collections';

/** Ids of shots. */
export type TakenBack = ReadonlySet<string>;

export const NONE_TAKEN_BACK: TakenBack = new Set();

/** What the log says of a shot that was written down by mistake. A shot that only went wrong is left out otherwise. */
export const TAKEN_BACK = {
  targetType: 'shot_all',
  decision: 'exclude',
  reason: 'data_entry_error',
} as const satisfies Partial<DevelopmentDisposition>;

type Said = Pick<DevelopmentDisposition, keyof typeof TAKEN_BACK>;

const isMistake = ({ decision, reason }: Said): boolean =>
  decision === TAKEN_BACK.decision && reason === TAKEN_BACK.reason;

export const isTakingBack = (said: Said): boolean =>
  said.targetType === TAKEN_BACK.targetType && isMistake(said);

/** The same, or that its velocity was mistyped. */
export const isNoShot = (said: Said): boolean =>
  isTakingBack(said) || (said.targetType === 'shot_velocity' && isMistake(said));

const targetsOf = (isMeant: (said: Said) => boolean) =>
  remembered(
    (dispositions: readonly DevelopmentDisposition[]): TakenBack =>
      new Set(
        [...effectiveDevelopmentDispositions(dispositions).values()]
          .filter(isMeant)
          .map(({ targetId }) => targetId),
      ),
  );

/** Shots that were written down where they were never fired, such as a round of another charge. */
export const takenBackShots = targetsOf(isTakingBack);

/**
 * These, and the mistyped velocities. What is saved is never removed, but nobody has fired or measured them: they are no
 * evidence, not even raw.
 */
export const mistakenShots = targetsOf(isNoShot);

/** The result as it was really shot; itself where nothing was taken back. */
export const resultWithout = (
  result: DevelopmentPointResult,
  takenBack: TakenBack,
): DevelopmentPointResult => {
  // A hole in the target was shot, whatever was written of its velocity.
  const isFired = ({ id, impactXmm }: DevelopmentShot) => !takenBack.has(id) || impactXmm !== null;
  return takenBack.size === 0 || result.shots.every(isFired)
    ? result
    : { ...result, shots: result.shots.filter(isFired) };
};

/** The same for all of a run. */
export function runWithout(run: DevelopmentRun, takenBack: TakenBack): DevelopmentRun {
  const results = run.results.map((result) => resultWithout(result, takenBack));
  return results.every((result, i) => result === run.results[i]) ? run : { ...run, results };
}

/** The runs as they are counted: with the lists that older ones lack, and without what was written down by mistake. */
export function countedRuns(
  runs: readonly DevelopmentRun[],
  dispositions: readonly DevelopmentDisposition[],
): DevelopmentRun[] {
  const takenBack = mistakenShots(dispositions);
  return runs.map((run) => runWithout(normalizeDevelopmentRunEvidenceCollections(run), takenBack));
}

/** What was taken back and entered anew is known by the same file, and still is another shot than the first one. */
export const sourceOf = (reference: string | null): string => reference?.replace(/#\d+$/, '') ?? '';

/** How often the round has stood in the run. */
export const countOf = (reference: string | null): number =>
  Number(/#(\d+)$/.exec(reference ?? '')?.[1] ?? 1);

/** The name of a file by which the run doesn't hold the observation yet. */
export function openReference(
  { results }: Pick<DevelopmentRun, 'results'>,
  source: string,
  observationId: string,
): string {
  const isHeld = (reference: string) =>
    results.some(({ shots }) => holdsObservation(shots, 'velocity', reference, observationId));
  let reference = source;
  for (let count = 2; isHeld(reference); count += 1) reference = `${source}#${count}`;
  return reference;
}
