import { preferStored } from '../../../shared/prefer-stored';
import { isSameContent } from '../../../shared/same-content';
import type { DevelopmentPointResult, DevelopmentRun, DevelopmentShot } from '../records/run-types';

/** What is only ever added to a point result, and what the owner reads when something else was tried. */
const COLLECTIONS = [
  {
    collection: 'shots',
    removed: 'Raw shot observations are append-only and cannot be removed.',
    changed: 'Raw shot observations are immutable; append a correction or disposition instead.',
  },
  {
    collection: 'captures',
    removed: 'Summary captures are append-only and cannot be removed.',
    changed: 'Summary captures are immutable; append a corrected capture instead.',
  },
  {
    collection: 'functionObservations',
    removed: 'Function observations are append-only and cannot be removed.',
    changed: 'Function observations are immutable; append a corrected protocol observation instead.',
  },
] as const;

/** Gives a stored run the lists that older ones lack; a complete run is returned as it is. */
export function normalizeDevelopmentRunEvidenceCollections(run: DevelopmentRun): DevelopmentRun {
  const results = run.results.map((result) => {
    const missing = COLLECTIONS.filter(({ collection }) => !Array.isArray(result[collection]));
    const empty = Object.fromEntries(missing.map(({ collection }) => [collection, []]));
    return missing.length > 0 ? { ...result, ...empty } : result;
  });
  return preferStored(run, { ...run, results: preferStored(run.results, results) });
}

/** Adds shots to a point result. What was imported before isn't added again; typed shots always are. */
export function appendDevelopmentShotObservations(
  result: DevelopmentPointResult,
  newShots: readonly DevelopmentShot[],
): DevelopmentPointResult {
  const shots = [...result.shots];
  for (const shot of newShots) {
    const isHeld =
      (shot.velocityFps !== null &&
        holdsObservation(
          shots,
          'velocity',
          shot.velocitySourceReference,
          shot.velocitySourceObservationId,
        )) ||
      (shot.impactXmm !== null &&
        holdsObservation(shots, 'impact', shot.impactSourceReference, shot.impactSourceObservationId));
    if (!isHeld) shots.push({ ...shot });
  }
  return { ...result, shots };
}

/** Two files can number their rounds alike: only the source and the observation's id in it tell one from another. */
export function holdsObservation(
  shots: readonly DevelopmentShot[],
  dimension: 'velocity' | 'impact',
  sourceReference: string | null,
  observationId: string | null,
): boolean {
  if (!sourceReference || !observationId) return false;
  return shots.some(
    (shot) =>
      shot[`${dimension}SourceReference`] === sourceReference &&
      shot[`${dimension}SourceObservationId`] === observationId,
  );
}

/** Fails when the next version of a saved run lost or changed an observation. Both must hold their lists. */
export function assertDevelopmentRunEvidenceAppendOnly(previous: DevelopmentRun, next: DevelopmentRun): void {
  for (const result of previous.results) {
    const nextResult = next.results.find(
      ({ id, testPointId }) => id === result.id && testPointId === result.testPointId,
    );
    if (!nextResult) throw new Error('A saved run cannot remove or replace an existing point result.');
    for (const { collection, removed, changed } of COLLECTIONS) {
      const nextEntries: readonly { id: string }[] = nextResult[collection] ?? [];
      for (const entry of result[collection] ?? []) {
        const versions = nextEntries.filter(({ id }) => id === entry.id);
        if (versions.length === 0) throw new Error(removed);
        if (!versions.some((version) => isSameContent(entry, version))) throw new Error(changed);
      }
    }
  }
}
