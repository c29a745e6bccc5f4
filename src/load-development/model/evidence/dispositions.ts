import { grouped } from '../../../shared/grouped';
import { compareText } from '../../../shared/text-order';
import type { DevelopmentDisposition, DispositionTarget } from '../records/evidence-types';
import { scopeOfRun } from '../records/run-scope';
import type { DevelopmentRun } from '../records/run-types';
import { type CreationOptions, isoTime } from '../values/creation';
import { optionalText } from '../values/field-rules';
import { createDevelopmentId } from '../values/ids';

export function createDevelopmentDisposition(
  choice: Pick<DevelopmentDisposition, 'targetType' | 'targetId' | 'decision' | 'reason' | 'timing'> & {
    run: DevelopmentRun;
    note?: string;
    keeps?: readonly string[];
  } & CreationOptions,
): DevelopmentDisposition {
  const { run, targetId, reason, timing, keeps = [] } = choice;
  const createdAt = isoTime(choice.now);
  if (!targetId.trim()) throw new Error('A disposition target is required.');
  if (reason === 'called_shooter_error' && timing !== 'called_at_shot') {
    throw new Error('A called-shooter-error exclusion must have been called at the shot.');
  }
  return {
    schemaVersion: 1,
    id: createDevelopmentId('disposition', choice.randomSource),
    ...scopeOfRun(run),
    targetType: choice.targetType,
    targetId,
    decision: choice.decision,
    reason,
    timing,
    note: optionalText(choice.note),
    createdAt,
    ...(keeps.length > 0 && { keeps }),
  };
}

/** The choice that counts for each target, by run, target type and target. */
export type EffectiveDispositions = ReadonlyMap<string, DevelopmentDisposition>;

const targetKey = (runId: string, targetType: DispositionTarget, targetId: string): string =>
  `${runId}|${targetType}|${targetId}`;

const keyOf = ({ runId, targetType, targetId }: DevelopmentDisposition): string =>
  targetKey(runId, targetType, targetId);

const byTime = (a: DevelopmentDisposition, b: DevelopmentDisposition): number =>
  compareText(a.createdAt, b.createdAt) || compareText(a.id, b.id);

/** The latest choice counts; of two made in the same millisecond the greater id, so that all phones analyse alike. */
export function effectiveDevelopmentDispositions(
  dispositions: readonly DevelopmentDisposition[],
): EffectiveDispositions {
  const inTimeOrder = [...dispositions].sort(byTime);
  const latest = new Map(inTimeOrder.map((disposition) => [keyOf(disposition), disposition]));
  for (const crossed of crossedAmong([...latest.values()])) latest.delete(keyOf(crossed));
  return latest;
}

/**
 * Each of two phones may take back the double that the other one keeps: then both would be gone, and nobody wanted that. The later
 * choice counts here, too, and the other shot stays.
 */
function crossedAmong(latest: readonly DevelopmentDisposition[]): DevelopmentDisposition[] {
  const keeping = latest.filter(({ decision, keeps }) => decision === 'exclude' && keeps);
  if (keeping.length < 2) return [];
  const byTarget = grouped(keeping, ({ targetId }) => targetId);
  const isCrossed = (said: DevelopmentDisposition) =>
    said.keeps?.some((kept) =>
      byTarget.get(kept)?.some((later) => later.keeps?.includes(said.targetId) && byTime(said, later) < 0),
    );
  return keeping.filter(isCrossed);
}

interface Observation {
  effective: EffectiveDispositions;
  runId: string;
  pointResultId?: string | null;
  shotId?: string | null;
  metric: 'velocity' | 'impact' | 'group';
}

/** The exclusion that leaves an observation out, the widest first: the whole run's, its point's, or its own. */
export function exclusionOfObservation(observation: Observation): DevelopmentDisposition | null {
  const { effective, runId, pointResultId, shotId, metric } = observation;
  const levels: [DispositionTarget, string | null | undefined][] = [
    ['run', runId],
    ['point_group', pointResultId],
    ['shot_all', shotId],
    [metric === 'velocity' ? 'shot_velocity' : 'shot_impact', shotId],
  ];
  for (const [targetType, targetId] of levels) {
    const choice = targetId && effective.get(targetKey(runId, targetType, targetId));
    if (choice && choice.decision === 'exclude') return choice;
  }
  return null;
}

/** Whether the owner's choices leave an observation in. Taking back a shot never undoes the exclusion of its run. */
export const developmentObservationIncluded = (observation: Observation): boolean =>
  exclusionOfObservation(observation) === null;

/** The last word on a shot's velocity or impact, whether it was spoken of that alone or of the whole shot. */
export function latestChoiceOnShot(
  effective: EffectiveDispositions,
  runId: string,
  shotId: string,
  metric: 'velocity' | 'impact',
): DevelopmentDisposition | null {
  const choices = [`shot_${metric}` as const, 'shot_all' as const].flatMap(
    (targetType) => effective.get(targetKey(runId, targetType, shotId)) ?? [],
  );
  return choices.sort(byTime).at(-1) ?? null;
}
