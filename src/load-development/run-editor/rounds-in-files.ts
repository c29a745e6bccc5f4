import type { FiredRound } from '../../chronograph/same-rounds';
import { remembered } from '../../shared/remembered';
import { intakeIn } from '../model/evidence/intake-in';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import type { ControlledIntake } from '../model/records/intake-types';
import { roundIdOf, sessionIn } from './chronograph-import';
import { shownRunTime } from './run-times';

// A chronograph's rounds come into a run as a session that is shared out, or as a range record. They were fired once all the same.

/** A file that gave a run velocities, with its rounds by the ids that their shots name. */
export interface FileOfRounds {
  readonly id: string;
  readonly runId: string;
  readonly rounds: readonly (FiredRound & { readonly id: string })[];
  /** Those that were said to be of none of the run's test points. */
  readonly rejected: ReadonlySet<string>;
}

/** What the shot of a row's velocity names as its round; `place` counts from 0. */
export const intakeRoundId = (list: string, place: number): string => `${list}:${place + 1}`;

/** What was typed off a sheet is no file's: other shots may be just as fast. */
function roundsOfIntake({ rows, measured, firedAt }: ControlledIntake): FileOfRounds['rounds'] {
  const read = rows.filter(({ raw }) => raw.velocitiesFps);
  if (measured) {
    return read.flatMap(({ id }) => measured.map((round, i) => ({ ...round, id: intakeRoundId(id, i) })));
  }
  // Earlier releases have kept no more than the day.
  const date = shownRunTime(firedAt ?? null).slice(0, '2000-01-01'.length);
  return read.flatMap(({ id, proposed }) =>
    proposed.velocitiesFps.map((v0Fps, i) => ({ date, time: '', v0Fps, id: intakeRoundId(id, i) })),
  );
}

export const fileOfRounds = remembered((evidence: EvidenceEnvelope): FileOfRounds | null => {
  const { runId } = evidence;
  const session = sessionIn(evidence);
  if (session) {
    const { id, completeImport, mappings } = session;
    const rounds = completeImport.shots.map((shot) => ({ ...shot, id: roundIdOf(shot) }));
    const rejected = mappings.filter(({ review }) => review === 'rejected');
    return { id, runId, rounds, rejected: new Set(rejected.map(({ physicalRoundId }) => physicalRoundId)) };
  }
  const intake = intakeIn(evidence);
  const rounds = intake?.source === 'chronograph_file' ? roundsOfIntake(intake) : [];
  return intake && rounds.length > 0 ? { id: intake.id, runId, rounds, rejected: new Set() } : null;
});

/** Of years of evidence, few are such files; each session of the chronograph is held to all of these. */
export const filesOfRounds = remembered((evidence: readonly EvidenceEnvelope[]) =>
  evidence.flatMap((each) => fileOfRounds(each) ?? []),
);
