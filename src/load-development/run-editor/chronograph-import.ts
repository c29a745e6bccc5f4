import { isRecord } from '../../shared/stored-values';
import { readTypedDate } from '../../ui/form/typed-date';
import { appendDevelopmentShotObservations } from '../model/evidence/run-collections';
import { NONE_TAKEN_BACK, openReference, runWithout, sourceOf } from '../model/evidence/taken-back';
import type { DevelopmentDisposition, EvidenceEnvelope } from '../model/records/evidence-types';
import { scopeOfRun } from '../model/records/run-scope';
import type { DevelopmentRun, DevelopmentShot } from '../model/records/run-types';
import { updateDevelopmentPointResult } from '../model/runs/runs';
import { importedShot } from '../model/runs/shot-with-velocity';
import { type Instant, isoTime } from '../model/values/creation';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../model/values/fingerprint';
import { stableDevelopmentUuid } from '../model/values/ids';
import { inFiredOrder } from './firing-order';
import type { MeasuredRound, MeasuredSession } from './measured-sessions';
import { highestShotNumber } from './points';
import { readRunTime } from './run-times';
import { withRounds } from './without-files';

// A chronograph's session for one run: the owner says of each round to which test point it belongs.

/** The run that a session was read for. */
export interface DevelopmentChronographScope extends ReturnType<typeof scopeOfRun> {
  readonly schemaVersion: 1;
  readonly stepId: string;
  readonly scopeFingerprint: string;
}

export type ChronographReview = 'unreviewed' | 'confirmed' | 'rejected';

export interface ChronographMapping {
  readonly physicalRoundId: string;
  /** Null while the round belongs to none. */
  readonly testPointId: string | null;
  readonly review: ChronographReview;
  readonly note: string;
  /** The round was fired, and its velocity doesn't count. */
  readonly leftOut?: LeftOut;
}

/** Why it doesn't. */
export type LeftOut = Pick<DevelopmentDisposition, 'reason' | 'timing' | 'note'>;

export interface DevelopmentChronographImport {
  readonly schemaVersion: 1;
  readonly id: string;
  readonly scope: DevelopmentChronographScope;
  readonly source: 'labradar' | 'garmin';
  readonly sourceSetSha256: string;
  readonly parsedModelSha256: string;
  readonly completeImport: MeasuredSession;
  readonly mappings: readonly ChronographMapping[];
  /** How many more were fired at each test point than the chronograph has. */
  readonly missedRounds?: Readonly<Record<string, number>>;
  readonly importedAt: string;
}

/** The session that a piece of evidence keeps; null for any other evidence. */
export function sessionIn({ kind, payload }: EvidenceEnvelope): DevelopmentChronographImport | null {
  const isSession =
    kind === 'chronograph_import' && Array.isArray(payload.mappings) && isRecord(payload.completeImport);
  return isSession ? (payload as unknown as DevelopmentChronographImport) : null;
}

export function createDevelopmentChronographScope(run: DevelopmentRun): DevelopmentChronographScope {
  const scope = { schemaVersion: 1 as const, ...scopeOfRun(run), stepId: run.stepId };
  return Object.freeze({ ...scope, scopeFingerprint: developmentFingerprint(scope) });
}

export function assertDevelopmentChronographScope(
  { scopeFingerprint }: DevelopmentChronographScope,
  run: DevelopmentRun,
): void {
  if (createDevelopmentChronographScope(run).scopeFingerprint !== scopeFingerprint) {
    throw new Error('Chronograph evidence scope integrity failed.');
  }
}

export const roundIdOf = ({ physicalRoundId, seriesId, shotId }: MeasuredRound): string =>
  physicalRoundId || `${seriesId || 'unknown'}:${shotId}`;

/**
 * Tells a session from all others, whichever of its files were read, and how far it had gone. A chronograph can give each day's
 * rounds the same ids.
 */
function sessionMark({ shots: [first], parserManifest }: MeasuredSession): string {
  if (!first) return parserManifest.sourceSetSha256;
  return [roundIdOf(first), first.date, first.time, first.v0Fps].join('|');
}

export function createDevelopmentChronographImport(entry: {
  run: DevelopmentRun;
  importData: MeasuredSession;
  priorSourceSetHashes?: readonly string[];
  importedAt?: Instant;
}): DevelopmentChronographImport {
  const { run, importData, priorSourceSetHashes = [], importedAt } = entry;
  const { sourceSetSha256, parsedModelSha256 } = importData.parserManifest;
  if (priorSourceSetHashes.includes(sourceSetSha256)) {
    throw new Error('This exact chronograph source set was already imported.');
  }
  return immutableDevelopmentSnapshot({
    schemaVersion: 1,
    // Both phones of an owner may read the session before they hear of each other.
    id: stableDevelopmentUuid(`chronograph-import|${run.id}|${sessionMark(importData)}`),
    scope: createDevelopmentChronographScope(run),
    source: importData.source ?? 'labradar',
    sourceSetSha256,
    parsedModelSha256,
    completeImport: importData,
    mappings: importData.shots.map(
      (shot): ChronographMapping => ({
        physicalRoundId: roundIdOf(shot),
        testPointId: null,
        review: 'unreviewed',
        note: '',
      }),
    ),
    importedAt: isoTime(importedAt),
  });
}

/** Says to which test point a round belongs, or with null that it belongs to none. */
export function reviewDevelopmentChronographMapping(
  session: DevelopmentChronographImport,
  physicalRoundId: string,
  testPointId: string | null,
  review: ChronographReview,
  testPointIds: readonly string[],
  note = '',
  leftOut?: LeftOut,
): DevelopmentChronographImport {
  if (testPointId !== null && !testPointIds.includes(testPointId)) {
    throw new Error('Chronograph round cannot map outside the frozen run.');
  }
  const isRound = (mapping: ChronographMapping) => mapping.physicalRoundId === physicalRoundId;
  if (!session.mappings.some(isRound)) throw new Error('Chronograph physical round was not found.');
  const reviewed = { physicalRoundId, testPointId, review, note: note.trim(), ...(leftOut && { leftOut }) };
  const mappings = session.mappings.map((mapping) => (isRound(mapping) ? reviewed : mapping));
  return immutableDevelopmentSnapshot({ ...session, mappings });
}

/** How many were fired at the test point besides those that the session has velocities of. */
export function missedIn(
  { missedRounds, mappings, completeImport }: DevelopmentChronographImport,
  testPointId: string,
): number {
  if (missedRounds) return missedRounds[testPointId] ?? 0;
  const own = new Set(
    mappings.flatMap((each) => (each.testPointId === testPointId ? each.physicalRoundId : [])),
  );
  return completeImport.shots.filter((round) => round.v0Fps === null && own.has(roundIdOf(round))).length;
}

/** Null where its day is open: "01-05-2026" is one day to some and another to others. */
function firedAt({ date, time }: MeasuredRound, { shots: [first], firedOn }: MeasuredSession): string | null {
  const day = (date === first?.date && firedOn) || readTypedDate(date)?.slice(0, 10);
  return day ? (readRunTime(`${day} ${time}`) ?? readRunTime(day)) : null;
}

/** The run with the confirmed rounds. One that any of its points holds already is passed over: it was fired once. */
export function applyDevelopmentChronographImport(
  run: DevelopmentRun,
  session: DevelopmentChronographImport,
  takenBack = NONE_TAKEN_BACK,
): DevelopmentRun {
  assertDevelopmentChronographScope(session.scope, run);
  const isOfSession = ({ velocitySourceReference }: DevelopmentShot) =>
    sourceOf(velocitySourceReference) === session.id;
  const held = new Set(
    runWithout(run, takenBack).results.flatMap(({ shots }) =>
      shots.filter(isOfSession).map((shot) => shot.velocitySourceObservationId),
    ),
  );
  const mappings = new Map(session.mappings.map((mapping) => [mapping.physicalRoundId, mapping]));
  const places = new Map<string, number>();
  let applied = run;
  for (const round of inFiredOrder(session.completeImport.shots)) {
    const roundId = roundIdOf(round);
    const mapping = mappings.get(roundId);
    if (mapping?.review !== 'confirmed' || mapping.testPointId === null) continue;
    const { testPointId } = mapping;
    const place = (places.get(testPointId) ?? 0) + 1;
    places.set(testPointId, place);
    if (round.v0Fps === null) continue;
    const result = applied.results.find((each) => each.testPointId === testPointId);
    if (!result) throw new Error('Confirmed chronograph mapping no longer belongs to the run.');
    if (held.has(roundId)) continue;
    // A round that was left out at first finds its place taken.
    const isTaken = result.shots.some((shot) => isOfSession(shot) && shot.shotNumber === place);
    const measured = {
      shotNumber: isTaken ? highestShotNumber(result.shots) + 1 : place,
      velocityFps: round.v0Fps,
      source: 'chronograph_file',
      sourceReference: openReference(applied, session.id, roundId),
      sourceObservationId: roundId,
    } as const;
    const shot = importedShot(measured, {
      firedAt: firedAt(round, session.completeImport),
      notes: mapping.note,
    });
    const { shots } = appendDevelopmentShotObservations(result, [shot]);
    applied = updateDevelopmentPointResult(
      applied,
      testPointId,
      withRounds(result, shots, takenBack, missedIn(session, testPointId)),
    );
  }
  return applied;
}
