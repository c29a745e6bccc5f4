import { placesAmong } from '../../chronograph/same-rounds';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { compareText } from '../../shared/text-order';
import { runWithout, sourceOf, type TakenBack, takenBackShots } from '../model/evidence/taken-back';
import type { DevelopmentDisposition, EvidenceEnvelope } from '../model/records/evidence-types';
import type { DevelopmentRun, DevelopmentShot } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import {
  createDevelopmentChronographImport,
  type DevelopmentChronographImport,
  roundIdOf,
  sessionIn,
} from './chronograph-import';
import type { MeasuredSession } from './measured-sessions';
import { type FileOfRounds, fileOfRounds, filesOfRounds } from './rounds-in-files';

// What is known of a session's rounds before they are shared out: which of them are shots by now, and what was said of them.

export type Known = Pick<
  LoadDevelopmentSnapshot,
  'evidence' | 'runs' | 'dispositions' | 'developmentBatches'
>;

export const ALL_IN_RUNS = 'All of its rounds are in your runs.';

/** Of years of evidence, few are sessions; each session of the chronograph is held to all of these. */
const sessionsAmong = remembered((evidence: readonly EvidenceEnvelope[]) =>
  evidence.filter((each) => sessionIn(each) !== null),
);

type Rounds = Pick<MeasuredSession, 'shots'>;

/** The ids that a file's rounds have in an earlier file, by their own ones; null where that is of other rounds. */
function idsIn(earlier: FileOfRounds | null, { shots }: Rounds) {
  if (!earlier) return null;
  const pairs = placesAmong(earlier.rounds, shots).flatMap((place, i) =>
    place === null ? [] : [[roundIdOf(shots[i]!), earlier.rounds[place]!.id] as const],
  );
  return pairs.length > 0 ? new Map(pairs) : null;
}

/** The file with the ids that its rounds have in an earlier one. What was numbered anew may have those of others. */
function withIdsOf(earlier: FileOfRounds, importData: MeasuredSession): MeasuredSession {
  const ids = idsIn(earlier, importData);
  const taken = new Set(earlier.rounds.map(({ id }) => id));
  const file = importData.parserManifest.sourceSetSha256.slice(0, 12);
  const shots = importData.shots.map((shot) => {
    const own = roundIdOf(shot);
    const id = ids?.get(own) ?? (taken.has(own) ? `${file}:${own}` : own);
    return id === own ? shot : { ...shot, physicalRoundId: id };
  });
  return { ...importData, shots };
}

/** A session as it was reviewed for the run last, or as new to it. It may have gone on since, or come in another file. */
export function sessionOfRun(
  run: DevelopmentRun,
  importData: MeasuredSession,
  evidence: readonly EvidenceEnvelope[],
): DevelopmentChronographImport {
  const [last] = sessionsAmong(evidence)
    .filter((each) => each.runId === run.id && idsIn(fileOfRounds(each), importData))
    .sort((a, b) => compareText(b.createdAt, a.createdAt));
  const known = last && sessionIn(last);
  if (!known) return createDevelopmentChronographImport({ run, importData });
  if (known.sourceSetSha256 === importData.parserManifest.sourceSetSha256) return known;
  const session = createDevelopmentChronographImport({
    run,
    importData: withIdsOf(fileOfRounds(last)!, importData),
  });
  const reviewed = new Map(known.mappings.map((mapping) => [mapping.physicalRoundId, mapping]));
  const mappings = session.mappings.map((mapping) => reviewed.get(mapping.physicalRoundId) ?? mapping);
  return { ...session, id: known.id, mappings };
}

/** The rounds that are shots by now, each with its test point in this run; null in another one. */
export type CountedRounds = ReadonlyMap<string | null, string | null>;

/** Finds the id that the round of a shot has in the session; undefined for any other shot. */
export function roundIdsIn(
  rounds: Rounds,
  { evidence }: Pick<Known, 'evidence'>,
  /** The session itself, where these are its rounds. */
  session?: Pick<DevelopmentChronographImport, 'id' | 'mappings'>,
): (shot: DevelopmentShot) => string | undefined {
  /** By the name of a file, and a round's id there. */
  const ids = new Map(session?.mappings.map(({ physicalRoundId: id }) => [`${session.id} ${id}`, id]));
  for (const earlier of filesOfRounds(evidence)) {
    for (const [id, known] of idsIn(earlier, rounds) ?? []) ids.set(`${earlier.id} ${known}`, id);
  }
  return ({ velocitySourceReference, velocitySourceObservationId }) =>
    ids.get(`${sourceOf(velocitySourceReference)} ${velocitySourceObservationId}`);
}

/** The rounds that are shots by now, of whichever run. */
const heldRounds = (idOf: ReturnType<typeof roundIdsIn>, { runs }: Known, takenBack: TakenBack) =>
  runs.flatMap((holder) =>
    runWithout(holder, takenBack).results.flatMap(({ testPointId, shots }) =>
      shots.flatMap((shot) => {
        const id = idOf(shot);
        const file = sourceOf(shot.velocitySourceReference);
        return id === undefined ? [] : { id, holder, testPointId, file };
      }),
    ),
  );

/** By its id, what is settled of a round: it is a shot, in whichever run, or was left out of this one. */
export type SettledRounds = ReadonlyMap<string, 'in runs' | 'left out'>;

export function settledRounds(rounds: Rounds, runId: string, snapshot: Known): SettledRounds {
  const held = heldRounds(roundIdsIn(rounds, snapshot), snapshot, takenBackShots(snapshot.dispositions));
  const ofRun = filesOfRounds(snapshot.evidence).filter((file) => file.runId === runId);
  // The last review of each says all.
  const reviewed = new Map(ofRun.map((file) => [file.id, file]));
  const leftOut = [...reviewed.values()].flatMap((file) =>
    [...(idsIn(file, rounds) ?? [])].flatMap(([id, there]) => (file.rejected.has(there) ? id : [])),
  );
  return new Map([
    ...leftOut.map((id) => [id, 'left out'] as const),
    ...held.map(({ id }) => [id, 'in runs'] as const),
  ]);
}

export function countedRounds(
  run: DevelopmentRun,
  idOf: ReturnType<typeof roundIdsIn>,
  snapshot: Known,
  takenBack: TakenBack,
): {
  counted: CountedRounds;
  /** The files that gave them to this run, each with how many. */
  files: ReadonlyMap<string, number>;
  otherRuns: DevelopmentRun[];
} {
  const found = heldRounds(idOf, snapshot, takenBack);
  const isHere = (holder: DevelopmentRun) => holder.id === run.id;
  const ofFiles = grouped(
    found.filter(({ holder }) => isHere(holder)),
    ({ file }) => file,
  );
  return {
    counted: new Map(found.map(({ id, holder, testPointId }) => [id, isHere(holder) ? testPointId : null])),
    files: new Map([...ofFiles].map(([file, rounds]) => [file, rounds.length])),
    otherRuns: [...new Set(found.map(({ holder }) => holder))].filter((holder) => !isHere(holder)),
  };
}

/** The last word on the velocity of each round that was a shot before, also where it was taken back since. */
export function saidOfRounds(
  idOf: ReturnType<typeof roundIdsIn>,
  { runs, dispositions }: Known,
): ReadonlyMap<string, DevelopmentDisposition> {
  const said = dispositions.filter(({ targetType }) => targetType === 'shot_velocity');
  if (said.length === 0) return new Map();
  const shots = runs.flatMap(({ results }) => results.flatMap((result) => result.shots));
  const idOfShot = new Map(shots.map((shot) => [shot.id, idOf(shot)]));
  return new Map(
    said
      .sort((a, b) => compareText(a.createdAt, b.createdAt))
      .flatMap((each) => {
        const id = idOfShot.get(each.targetId);
        return id === undefined ? [] : [[id, each] as const];
      }),
  );
}

/** Whether rounds of the session were ever added to the run. */
export const isKnownTo = (
  { run, snapshot }: { run: DevelopmentRun; snapshot: Known },
  importData: MeasuredSession,
): boolean =>
  filesOfRounds(snapshot.evidence).some((file) => file.runId === run.id && idsIn(file, importData));

/**
 * Who has some of a session's rounds so far, and where the others may belong. Whatever was measured after rounds that a run has was fired there,
 * too; of the others, those runs were that were made before it. Rounds that were taken back out of a run may belong to any.
 */
export function sharedSoFar(
  importData: MeasuredSession,
  { createdAt = '' }: Pick<ChronographSession, 'createdAt'>,
  snapshot: Known,
): { holders: readonly DevelopmentRun[]; mayGoTo: (run: DevelopmentRun) => boolean } {
  const known = filesOfRounds(snapshot.evidence).flatMap((file) =>
    [...(idsIn(file, importData) ?? [])].map(([id, there]) => ({ id, isRejected: file.rejected.has(there) })),
  );
  if (known.length === 0) return { holders: [], mayGoTo: (run) => run.createdAt < createdAt };
  const held = heldRounds(roundIdsIn(importData, snapshot), snapshot, takenBackShots(snapshot.dispositions));
  const settled = new Set([...held, ...known.filter(({ isRejected }) => isRejected)].map(({ id }) => id));
  const holders = [...new Set(held.map(({ holder }) => holder))];
  const isWhole = importData.shots.every((shot) => settled.has(roundIdOf(shot)));
  const isHolder = (run: DevelopmentRun) => holders.some(({ id }) => id === run.id);
  return { holders, mayGoTo: (run) => holders.length === 0 || (!isWhole && isHolder(run)) };
}
