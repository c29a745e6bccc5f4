import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { membersOf } from '../../shared/stored-values';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';

/** Shots that two phones have given to different test points. */
export interface PlacedApart {
  shotIds: readonly string[];
  /** The test point where they were put last, and now stand. */
  here: string;
  there: string;
}

/** Where each shot was ever put, by its id: whoever moves it on one phone makes another shot of it. */
const placings = remembered((evidence: readonly EvidenceEnvelope[]) =>
  grouped(
    evidence.flatMap(({ payload }) =>
      payload.kind === 'shot_observation'
        ? { id: membersOf(payload.shot).id, testPointId: String(payload.testPointId) }
        : [],
    ),
    ({ id }) => id,
  ),
);

/**
 * Which of two phones was right, no clock knows: the owner is asked. What anybody has said of all these shots since is an answer.
 */
export function placedApart(
  run: DevelopmentRun,
  { evidence, dispositions }: Pick<LoadDevelopmentSnapshot, 'evidence' | 'dispositions'>,
): PlacedApart[] {
  const judged = new Set(dispositions.map(({ targetId }) => targetId));
  const placed = placings(evidence);
  const apart = runWithout(run, takenBackShots(dispositions)).results.flatMap(
    ({ testPointId: here, shots }) =>
      shots.flatMap(({ id }) => {
        const other = placed.get(id)?.find(({ testPointId: there }) => there !== here);
        return other && !judged.has(id) ? { id, here, there: other.testPointId } : [];
      }),
  );
  return [...grouped(apart, ({ here, there }) => `${here} ${there}`).values()].map((shots) => ({
    shotIds: shots.map(({ id }) => id),
    here: shots[0]!.here,
    there: shots[0]!.there,
  }));
}
