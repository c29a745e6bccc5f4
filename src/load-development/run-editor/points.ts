import type { DevelopmentPointResult, DevelopmentShot } from '../model/records/run-types';
import { developmentQuantityLabel } from '../model/values/quantity';
import type { RunContent } from './draft';
import { parseVelocityList, velocityStatistics } from './velocities';

/** What was changed at a test point, as it stands on the box of rounds. */
export function pointLabel(result: DevelopmentPointResult): string {
  const { testPointQuantity, testPointLabel, testPointValue, testPointUnit } = result;
  if (testPointQuantity || testPointValue === null) {
    return developmentQuantityLabel(testPointQuantity, testPointLabel);
  }
  return `${testPointValue} ${testPointUnit ?? ''}`.trim();
}

export const highestShotNumber = (shots: readonly DevelopmentShot[]): number =>
  shots.reduce((highest, { shotNumber }) => Math.max(highest, shotNumber), 0);

/** How many shots there were once so many more are recorded. */
export const shotsFired = ({ actualShotsFired, shots }: DevelopmentPointResult, more: number): number =>
  Math.max(actualShotsFired, highestShotNumber(shots) + more);

export const hasResults = ({
  actualShotsFired,
  shots,
  captures,
  functionObservations,
}: DevelopmentPointResult): boolean =>
  actualShotsFired > 0 || shots.length + captures.length + functionObservations.length > 0;

/** The first test point of which nothing is known yet. */
export function nextPoint({ run, draft }: Pick<RunContent, 'run' | 'draft'>): string | null {
  const typed = Object.keys(draft.entries);
  const isBegun = (id: string) =>
    Boolean(draft.velocities[id]?.trim()) || typed.some((key) => key.startsWith(`point.${id}.`));
  return run.results.find((result) => !hasResults(result) && !isBegun(result.id))?.id ?? null;
}

/** All that is known of a point's velocities, what waits for the save included. */
export function pointSummary({ shots }: DevelopmentPointResult, typed: string, groupSize: string): string {
  const velocities = [...shots.flatMap(({ velocityFps }) => velocityFps ?? []), ...parseVelocityList(typed)];
  const parts = [velocities.length > 0 && velocityStatistics(velocities), groupSize && `${groupSize} mm`];
  return parts.filter(Boolean).join(' · ');
}
