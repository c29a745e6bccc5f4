import { effectiveDevelopmentDispositions } from '../evidence/dispositions';
import { isTakingBack, resultWithout, takenBackShots } from '../evidence/taken-back';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentPointResult, DevelopmentShot } from '../records/run-types';
import { mayShow } from '../runs/shown-velocity';
import { sizedBy } from './captures';

/**
 * How many shots were taken back since the size of their group was entered: it may be that of other rounds. A chronograph's may have stood
 * at the wrong charge, and say nothing against the target of this one.
 */
export function shotsLostFromGroup(
  result: DevelopmentPointResult,
  dispositions: readonly DevelopmentDisposition[],
): number {
  const sizedAt = sizedBy(result)?.capturedAt;
  if (sizedAt === undefined) return 0;
  const lost = new Set(
    [...effectiveDevelopmentDispositions(dispositions).values()]
      .filter((said) => isTakingBack(said) && said.createdAt > sizedAt)
      .map(({ targetId }) => targetId),
  );
  if (lost.size === 0) return 0;
  const { shots: standing } = resultWithout(result, takenBackShots(dispositions));
  // One that was noted twice is still there, maybe as its chronograph's file has it.
  const isStanding = (shot: DevelopmentShot) =>
    standing.some(
      ({ velocityFps: fps }) =>
        fps === shot.velocityFps ||
        (fps !== null && shot.velocityFps !== null && mayShow(shot.velocityFps, fps)),
    );
  const gone = result.shots.filter(
    (shot) => lost.has(shot.id) && !shot.velocitySourceReference && !isStanding(shot),
  );
  const last = Math.max(...gone.map(({ shotNumber }) => shotNumber));
  const since = standing.filter(({ shotNumber }) => shotNumber > last).length;
  // Whoever mistyped one of them has written it down anew. Where none of them is left, the group may have gone with them.
  return since === standing.length ? gone.length : Math.max(0, gone.length - since);
}
