import { grouped } from '../../shared/grouped';
import { compareText } from '../../shared/text-order';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import type { DevelopmentDisposition } from '../model/records/evidence-types';
import type { DevelopmentRun, DevelopmentShot } from '../model/records/run-types';

/** Shots of one test point that were probably fired once, and stand there twice. */
interface TypedTwice {
  /** From 1. */
  place: number;
  /** All but the first of each. */
  again: readonly DevelopmentShot[];
}

/**
 * Two people may write down the same shots, each on a phone that can't hear the other one. One phone numbers all that is typed there
 * on: only two give a number twice. Equal velocities can still be different shots, so that the owner is asked, and what anybody has said
 * of a shot is an answer.
 */
export function typedTwice(
  run: DevelopmentRun,
  dispositions: readonly DevelopmentDisposition[],
): TypedTwice[] {
  const judged = new Set(dispositions.map(({ targetId }) => targetId));
  return runWithout(run, takenBackShots(dispositions)).results.flatMap(({ shots }, i) => {
    const typed = shots.filter(({ id, source, velocityFps }) => {
      return source === 'manual' && velocityFps !== null && !judged.has(id);
    });
    const alike = grouped(typed, ({ shotNumber, velocityFps }) => `${shotNumber} ${velocityFps}`);
    // Both phones must ask about the same ones.
    const again = [...alike.values()].flatMap((same) =>
      [...same].sort((a, b) => compareText(a.id, b.id)).slice(1),
    );
    return again.length > 0 ? { place: i + 1, again } : [];
  });
}
