import { placesAmong } from '../../chronograph/same-rounds';
import { compareText } from '../../shared/text-order';
import { runWithout, sourceOf, takenBackShots } from '../model/evidence/taken-back';
import type { DevelopmentRun, DevelopmentShot } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { filesOfRounds } from './rounds-in-files';
import { typedTwice } from './typed-twice';

/** Shots of one test point that stand in the run once more, because two phones were told of them. */
interface CountedTwice {
  /** From 1. */
  place: number;
  /** All but the first of each. */
  again: readonly DevelopmentShot[];
  /** "typed on two phones" */
  how: string;
}

type Told = Pick<LoadDevelopmentSnapshot, 'evidence' | 'dispositions'>;

/** What anybody has said of a shot is an answer. */
export const countedTwice = (run: DevelopmentRun, told: Told): CountedTwice[] => [
  ...typedTwice(run, told.dispositions).map(({ isInFile, ...twice }) => ({
    ...twice,
    how: isInFile ? 'typed, and came in the chronograph’s file, too' : 'typed on two phones',
  })),
  ...broughtTwice(run, told),
];

const nameOf = (file: string, round: string | null) => `${file} ${round}`;

/** One phone has shared a session out, and the other one has brought it in as a range record. */
function broughtTwice(run: DevelopmentRun, { evidence, dispositions }: Told): CountedTwice[] {
  const own = filesOfRounds(evidence).filter(({ runId }) => runId === run.id);
  const files = [...new Map(own.map((file) => [file.id, file])).values()];
  if (files.length < 2) return [];
  const { results } = runWithout(run, takenBackShots(dispositions));
  const judged = new Set(dispositions.map(({ targetId }) => targetId));
  const name = ({ velocitySourceReference, velocitySourceObservationId }: DevelopmentShot) =>
    nameOf(sourceOf(velocitySourceReference), velocitySourceObservationId);
  const standing = new Set(results.flatMap(({ shots }) => shots.map(name)));
  // Both phones must ask about the same ones.
  files.sort((a, b) => compareText(a.id, b.id));
  const doubles = new Set(
    files.flatMap((file, i) =>
      files.slice(0, i).flatMap((earlier) =>
        placesAmong(earlier.rounds, file.rounds).flatMap((place, round) => {
          const isThere = place !== null && standing.has(nameOf(earlier.id, earlier.rounds[place]!.id));
          return isThere ? nameOf(file.id, file.rounds[round]!.id) : [];
        }),
      ),
    ),
  );
  return results.flatMap(({ shots }, i) => {
    const again = shots.filter((shot) => doubles.has(name(shot)) && !judged.has(shot.id));
    return again.length > 0 ? { place: i + 1, again, how: 'brought in by two files' } : [];
  });
}
