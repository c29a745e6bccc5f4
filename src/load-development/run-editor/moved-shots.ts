import { orderedDevelopmentCaptures } from '../model/analysis/captures';
import {
  mistakenShots,
  openReference,
  resultWithout,
  sourceOf,
  type TakenBack,
} from '../model/evidence/taken-back';
import type { DevelopmentDisposition } from '../model/records/evidence-types';
import type { DevelopmentPointResult, DevelopmentRun, DevelopmentShot } from '../model/records/run-types';
import { updateDevelopmentRun } from '../model/runs/runs';
import { importedShotId } from '../model/runs/shot-with-velocity';
import { createDevelopmentId } from '../model/values/ids';
import { highestShotNumber, shotsFired } from './points';
import { newCaptures } from './save';

/** The shot once more, at another test point: what is saved never changes its place. */
function copyOf(run: DevelopmentRun, shot: DevelopmentShot, shotNumber: number): DevelopmentShot {
  const { velocitySourceReference: reference, velocitySourceObservationId: observationId } = shot;
  if (!reference || !observationId) return { ...shot, id: createDevelopmentId('moved_shot'), shotNumber };
  const sourceReference = openReference(run, sourceOf(reference), observationId);
  return {
    ...shot,
    id: importedShotId(sourceReference, observationId),
    shotNumber,
    sourceReference,
    velocitySourceReference: sourceReference,
  };
}

const SIZES = ['groupSizeMm', 'groupSizeMoa', 'meanRadiusMm', 'centroidXmm', 'centroidYmm'] as const;

type Group = readonly [size: (typeof SIZES)[number], measured: number][];

const isLeftEmpty = (
  { actualShotsFired }: DevelopmentPointResult,
  leaving: readonly DevelopmentShot[],
  staying: readonly DevelopmentShot[],
): boolean => staying.length === 0 && actualShotsFired <= leaving.length;

/**
 * The group that leaves with these shots: all that was measured of it where nobody has fired any more, or what the row of a file brought
 * along, as far as it still stands and none of its shots stays.
 */
function groupOf(
  result: DevelopmentPointResult,
  leaving: readonly DevelopmentShot[],
  staying: readonly DevelopmentShot[],
): Group {
  if (isLeftEmpty(result, leaving, staying)) {
    return SIZES.flatMap((size) => (result[size] === null ? [] : [[size, result[size]] as const]));
  }
  const filesOf = (shots: readonly DevelopmentShot[]) =>
    new Set(shots.map((shot) => sourceOf(shot.velocitySourceReference)));
  const [left, kept] = [filesOf(leaving), filesOf(staying)];
  const ofRow = orderedDevelopmentCaptures(result.captures).findLast(({ sourceReference }) => {
    const file = sourceReference?.split(':')[0];
    return file && left.has(file) && !kept.has(file);
  });
  return SIZES.flatMap((size) => {
    const measured = ofRow?.[size] ?? null;
    return measured !== null && measured === result[size] ? [[size, measured] as const] : [];
  });
}

const withMeasured = (
  result: DevelopmentPointResult,
  sizes: readonly (readonly [string, number | null])[],
  notes = result.notes,
): DevelopmentPointResult => {
  const measured = { ...result, ...Object.fromEntries(sizes), notes };
  return { ...measured, captures: [...result.captures, ...newCaptures(result, measured)] };
};

/**
 * The run as it was really fired, once these shots are taken back: they stand at another test point, or with null at none.
 * Their group goes with all of them, and what was written of them, too: it is of the charge that they had. Holes stay where they are,
 * since a target shows whose they are.
 */
export function withMovedShots(
  run: DevelopmentRun,
  shots: readonly DevelopmentShot[],
  testPointId: string | null,
  takenBack: TakenBack,
): DevelopmentRun {
  const ids = new Set(shots.map(({ id }) => id));
  const gone = new Set([...takenBack, ...ids]);
  const hasSuch = ({ shots: held }: DevelopmentPointResult, { velocityFps }: DevelopmentShot) =>
    held.some((shot) => shot.velocityFps === velocityFps && !gone.has(shot.id));
  /** Moved earlier, and to another test point than these. */
  const isElsewhere = (shot: DevelopmentShot) => {
    const holders = run.results.filter((result) => hasSuch(result, shot));
    return holders.length > 0 && holders.every((holder) => holder.testPointId !== testPointId);
  };
  const groups: Group[] = [];
  const notes: string[] = [];
  const cleared = run.results.map((result) => {
    const leaving = result.shots.filter(({ id }) => ids.has(id));
    if (leaving.length === 0) return result;
    const left = { ...result, actualShotsFired: Math.max(0, result.actualShotsFired - leaving.length) };
    if (result.testPointId === testPointId) return left;
    const staying = result.shots.filter(({ id }) => !gone.has(id));
    const group = groupOf(result, leaving, staying);
    // Shots that were moved one by one may have gone to several test points: then it is the group of none.
    const isWhole = result.shots.every((shot) => !takenBack.has(shot.id) || !isElsewhere(shot));
    if (isWhole && group.length > 0) groups.push(group);
    const doNotesLeave = testPointId !== null && isWhole && isLeftEmpty(result, leaving, staying);
    if (doNotesLeave) notes.push(result.notes);
    return withMeasured(
      left,
      group.map(([size]) => [size, null]),
      doNotesLeave ? '' : result.notes,
    );
  });
  const results = cleared.map((left) => {
    if (left.testPointId !== testPointId) return left;
    const highest = highestShotNumber(left.shots);
    const copies = shots.map((shot, i) => copyOf(run, shot, highest + 1 + i));
    const arrived = { ...left, shots: [...left.shots, ...copies] };
    const counted = { ...arrived, actualShotsFired: shotsFired(arrived, 0, gone) };
    const hasGroup = SIZES.some((size) => left[size] !== null);
    const group = groups.length === 1 && !hasGroup ? groups[0]! : [];
    return withMeasured(counted, group, [left.notes, ...notes].filter(Boolean).join('\n'));
  });
  return updateDevelopmentRun(run, { results });
}

/** What nobody would find at any test point any more, once these shots are moved: "a group of 25 mm". */
export function groupLostWith(...[run, ...move]: Parameters<typeof withMovedShots>): string {
  const sizesOf = ({ results }: DevelopmentRun) =>
    results.flatMap(({ groupSizeMm, groupSizeMoa }) => [
      ...(groupSizeMm === null ? [] : [`${groupSizeMm} mm`]),
      ...(groupSizeMoa === null ? [] : [`${groupSizeMoa} MOA`]),
    ]);
  const kept = sizesOf(withMovedShots(run, ...move));
  // Two groups may measure the same.
  const lost = sizesOf(run).filter((size) => {
    const at = kept.indexOf(size);
    if (at >= 0) kept.splice(at, 1);
    return at < 0;
  });
  return lost.length > 0 ? `a group of ${lost.join(' and ')}` : '';
}

/** A mistyped velocity was no shot, and is one again once that is taken back. */
export function withShotsCounted(
  run: DevelopmentRun,
  dispositions: readonly DevelopmentDisposition[],
  latest: DevelopmentDisposition,
): DevelopmentRun {
  const [before, after] = [mistakenShots(dispositions), mistakenShots([...dispositions, latest])];
  const results = run.results.map((result) => {
    const more = resultWithout(result, after).shots.length - resultWithout(result, before).shots.length;
    return more === 0 ? result : { ...result, actualShotsFired: Math.max(0, result.actualShotsFired + more) };
  });
  return results.every((result, i) => result === run.results[i])
    ? run
    : updateDevelopmentRun(run, { results });
}
