import { typedVelocities, velocitiesLeft } from '../../chronograph/velocity-lists';
import { nowAfter } from '../../shared/times';
import { fieldProblem } from '../../ui/form/fields';
import { timeOfCapture } from '../model/analysis/captures';
import { appendDevelopmentShotObservations } from '../model/evidence/run-collections';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  GroupMeasurements,
  SummaryCapture,
} from '../model/records/run-types';
import { updateDevelopmentRun } from '../model/runs/runs';
import { shotWithVelocity } from '../model/runs/shot-with-velocity';
import { createDevelopmentId } from '../model/values/ids';
import { type RunContent, type RunDraft, withEntries } from './draft';
import { highestShotNumber, shotsFired } from './points';
import { fieldsOfRun } from './run-fields';

/** A press on SAVE: what it took along, and by what a stored run shows that it holds that. */
export interface Press {
  draft: RunDraft;
  savedAt: string;
  /** Of the first shot, capture or cycle that it adds: all of them are stored, or none. */
  firstAddedId: string | null;
}

/** A save as it goes out. Sent again after a refusal, it is the same to the last id. */
export interface PreparedSave {
  press: Press;
  run: DevelopmentRun;
  /** The version that it follows. */
  follows: string;
}

const typedShot = (shotNumber: number, velocityFps: number): DevelopmentShot =>
  shotWithVelocity({ id: createDevelopmentId('manual_shot'), shotNumber, velocityFps, source: 'manual' });

type Measured = GroupMeasurements & Pick<SummaryCapture, 'notes'>;

const measuredIn = (result: DevelopmentPointResult): Measured => ({
  groupSizeMm: result.groupSizeMm,
  groupSizeMoa: result.groupSizeMoa,
  meanRadiusMm: result.meanRadiusMm,
  centroidXmm: result.centroidXmm,
  centroidYmm: result.centroidYmm,
  summaryAverageVelocityFps: result.summaryAverageVelocityFps,
  summaryEsFps: result.summaryEsFps,
  summarySdFps: result.summarySdFps,
  notes: result.notes,
});

/** What was measured anew is kept beside what was measured before. */
export function newCaptures(
  saved: DevelopmentPointResult | undefined,
  result: DevelopmentPointResult,
  ofShots = 0,
): SummaryCapture[] {
  const measured = measuredIn(result);
  const members = Object.keys(measured) as (keyof Measured)[];
  if (saved && members.every((member) => saved[member] === measured[member])) return [];
  const id = createDevelopmentId('manual_result_capture');
  const capturedAt = timeOfCapture(result.captures);
  const typed = { id, source: 'manual', sourceReference: null, capturedAt, ...measured } as const;
  return [ofShots > 0 ? { ...typed, ofShots } : typed];
}

const idsIn = ({ results }: DevelopmentRun): string[] =>
  results.flatMap(({ shots, captures, functionObservations }) =>
    [...shots, ...captures, ...functionObservations].map(({ id }) => id),
  );

/** The saved run with all that was typed. What reads as no value leaves its place empty. */
export function prepareSave(
  content: Pick<RunContent, 'run' | 'draft'> & Partial<Pick<RunContent, 'takenBack'>>,
): PreparedSave {
  const { run: saved, draft, takenBack } = content;
  const savedAt = nowAfter(saved.updatedAt);
  const typed = withEntries(content);
  const results = typed.results.map((result, i) => {
    const held = highestShotNumber(result.shots);
    const velocities = typedVelocities(draft.velocities[result.id]);
    const { shots } = appendDevelopmentShotObservations(
      result,
      velocities.map((velocityFps, place) => typedShot(held + 1 + place, velocityFps)),
    );
    const fired = shotsFired(result, velocities.length, takenBack);
    return {
      ...result,
      shots,
      actualShotsFired: fired,
      // What follows from velocities, nobody has counted.
      ...(velocities.length > 0 && result.actualShotsFired === 0 && { countedShots: 0 }),
      captures: [...result.captures, ...newCaptures(saved.results[i], result, fired)],
      functionObservations: [...result.functionObservations, ...(draft.cycles[result.id] ?? [])],
    };
  });
  const run = updateDevelopmentRun(typed, { results }, savedAt);
  const held = new Set(idsIn(saved));
  const firstAddedId = idsIn(run).find((id) => !held.has(id)) ?? null;
  return { press: { draft, savedAt, firstAddedId }, run, follows: saved.updatedAt };
}

/** Whether a press was stored after all, however it seemed to end and whoever saved the run since. */
export const isStored = ({ savedAt, firstAddedId }: Press, run: DevelopmentRun): boolean =>
  run.updatedAt === savedAt || (firstAddedId !== null && idsIn(run).includes(firstAddedId));

const filtered = <Value>(
  members: Readonly<Record<string, Value>>,
  keep: (value: Value) => boolean,
): Record<string, Value> => Object.fromEntries(Object.entries(members).filter(([, value]) => keep(value)));

/** What is left to save: what was typed since the press, and what reads as no value. */
export function draftSince({ draft: pressed }: Press, draft: RunDraft, saved: DevelopmentRun): RunDraft {
  const entries = fieldsOfRun(saved).flatMap((field) => {
    const entry = draft.entries[field.key];
    if (!entry) return [];
    const isTypedOn = entry.text !== pressed.entries[field.key]?.text;
    if (!isTypedOn && !fieldProblem(field, entry.text, saved)) return [];
    return [[field.key, { ...entry, over: field.load(saved) }]];
  });
  const velocities = Object.entries(draft.velocities).map(([id, text]) => [
    id,
    velocitiesLeft(text, pressed.velocities[id] ?? ''),
  ]);
  return {
    entries: Object.fromEntries(entries),
    velocities: filtered(Object.fromEntries(velocities), (text) => text !== ''),
    cycles: filtered(
      Object.fromEntries(
        Object.entries(draft.cycles).map(([id, cycles]) => [
          id,
          cycles.filter((cycle) => !pressed.cycles[id]?.some((held) => held.id === cycle.id)),
        ]),
      ),
      (cycles) => cycles.length > 0,
    ),
  };
}
