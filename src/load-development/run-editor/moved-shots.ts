import { nowAfter } from '../../shared/times';
import { orderedDevelopmentCaptures, timeOfCapture } from '../model/analysis/captures';
import { isMeasured } from '../model/analysis/numeric-summary';
import { openReference, sourceOf, type TakenBack } from '../model/evidence/taken-back';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  SummaryCapture,
} from '../model/records/run-types';
import { heldOtherCharge } from '../model/runs/held-charge';
import { NOTHING_MEASURED, updateDevelopmentRun } from '../model/runs/runs';
import { importedShotId, movedShotId } from '../model/runs/shot-with-velocity';
import { createDevelopmentId } from '../model/values/ids';
import { highestShotNumber } from './points';
import { newCaptures } from './save';
import {
  countWithout,
  fileOf,
  isOfFile,
  isRowStanding,
  measuredWithoutFiles,
  withRounds,
} from './without-files';

/** The shot once more, at another test point: what is saved never changes its place. */
function copyOf(run: DevelopmentRun, shot: DevelopmentShot, shotNumber: number): DevelopmentShot {
  const { velocitySourceReference: reference, velocitySourceObservationId: observationId } = shot;
  const placedAt = nowAfter(shot.placedAt ?? '');
  if (!reference || !observationId) {
    const held = new Set(run.results.flatMap(({ shots }) => shots.map(({ id }) => id)));
    let id = movedShotId(shot.id);
    // Another phone may have said meanwhile that the first one counts all the same.
    while (held.has(id)) id = movedShotId(id);
    return { ...shot, id, shotNumber, placedAt };
  }
  const sourceReference = openReference(run, sourceOf(reference), observationId);
  return {
    ...shot,
    id: importedShotId(sourceReference, observationId),
    shotNumber,
    sourceReference,
    velocitySourceReference: sourceReference,
    placedAt,
  };
}

const SIZES = ['groupSizeMm', 'groupSizeMoa', 'meanRadiusMm', 'centroidXmm', 'centroidYmm'] as const;
/** What is told of a group beside them. */
const OF_GROUP = [...SIZES, 'groupsShot'] as const;

type Sizes = Partial<Pick<DevelopmentPointResult, (typeof OF_GROUP)[number]>>;

/** A group on its way: all that was measured of it, and what of that a file has told. */
interface Group {
  sizes: Sizes;
  ofFile: Sizes;
}

const sizesIn = (result: DevelopmentPointResult, isOfGroup: (size: string) => boolean = () => true): Sizes =>
  Object.fromEntries(
    OF_GROUP.flatMap((size) => (isMeasured(result[size]) && isOfGroup(size) ? [[size, result[size]]] : [])),
  );

const emptied = (sizes: Sizes) => Object.fromEntries(Object.keys(sizes).map((size) => [size, null]));

const withMeasured = (
  result: DevelopmentPointResult,
  measured: Partial<DevelopmentPointResult>,
  look: Pick<SummaryCapture, 'isRestored' | 'wentWith'> = {},
): DevelopmentPointResult => {
  const next = { ...result, ...measured };
  const captures = newCaptures(result, next).map((capture) => ({ ...capture, ...look }));
  return { ...next, captures: [...result.captures, ...captures] };
};

/** What a file has told of a group is known as that also where it has moved to. */
function withTold(
  result: DevelopmentPointResult,
  { ofFile }: Group,
  shots: readonly DevelopmentShot[],
): DevelopmentPointResult {
  const shot = shots.find(isOfFile);
  if (!shot?.velocitySource || Object.keys(ofFile).length === 0) return result;
  const capture: SummaryCapture = {
    id: createDevelopmentId('moved_capture'),
    source: shot.velocitySource,
    sourceReference: sourceOf(shot.velocitySourceReference),
    capturedAt: timeOfCapture(result.captures),
    ...NOTHING_MEASURED,
    ...ofFile,
    notes: '',
  };
  return { ...result, ...ofFile, captures: [...result.captures, capture] };
}

/**
 * The run as it was really fired, once these shots are taken back: they stand at another test point, or with null at none.
 * Their group goes with all of them where somebody typed them, and what was written of them always: it is of the charge that they had.
 * Holes stay where they are, since a target shows whose they are. So does what was found in rounds: some may be left in their box.
 */
export function withMovedShots(
  run: DevelopmentRun,
  shots: readonly DevelopmentShot[],
  testPointId: string | null,
  takenBack: TakenBack,
  /** With velocities that were never fired: no count holds them. */
  mistaken: TakenBack = takenBack,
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
    const staying = result.shots.filter(({ id }) => !gone.has(id));
    const fired = leaving.filter(({ id }) => !mistaken.has(id));
    const left = { ...result, ...countWithout(result, fired, staying) };
    if (result.testPointId === testPointId) return left;
    const { notes: ownNotes = result.notes, ...own } = measuredWithoutFiles(result, staying);
    const isLeftEmpty = staying.length === 0 && left.actualShotsFired === 0;
    // A chronograph's rounds can stand at the wrong charge; the group was measured on the target of this one, and what was typed stays. Of a
    // box that held another charge, the target shows what that one has shot.
    const isOtherBox = testPointId !== null && heldOtherCharge(result);
    const doesAllLeave = isLeftEmpty && (isOtherBox || !leaving.every(isOfFile));
    const ofFile = sizesIn(result, (size) => size in own);
    const sizes = doesAllLeave ? sizesIn(result) : ofFile;
    // Shots that were moved one by one may have gone to several test points: then it is the group of none.
    const isWhole = result.shots.every((shot) => !takenBack.has(shot.id) || !isElsewhere(shot));
    if (isWhole && Object.keys(sizes).length > 0) groups.push({ sizes, ofFile });
    const restored = withMeasured(
      left,
      { ...own, notes: testPointId === null ? ownNotes : result.notes },
      { isRestored: true },
    );
    const doNotesLeave = testPointId !== null && isWhole && isLeftEmpty;
    if (doNotesLeave) notes.push(result.notes);
    const typed = doesAllLeave ? sizesIn(result, (size) => !(size in own)) : {};
    return withMeasured(
      restored,
      {
        ...emptied(typed),
        ...(doNotesLeave ? { notes: '' } : {}),
      },
      testPointId === null ? { wentWith: { shotIds: leaving.map(({ id }) => id), sizes: typed } } : {},
    );
  });
  const results = cleared.map((left) => {
    if (left.testPointId !== testPointId) return left;
    const highest = highestShotNumber(left.shots);
    const copies = shots.map((shot, i) => copyOf(run, shot, highest + 1 + i));
    const arrived = { ...left, ...withRounds(left, [...left.shots, ...copies], gone) };
    const hasGroup = SIZES.some((size) => left[size] !== null);
    const [group] = groups.length === 1 && !hasGroup ? groups : [];
    return withMeasured(group ? withTold(arrived, group, copies) : arrived, {
      ...group?.sizes,
      notes: [left.notes, ...notes].filter(Boolean).join('\n'),
    });
  });
  return updateDevelopmentRun(run, { results });
}

/** The run with the group that went with this shot, once all that went are back and nobody has measured another one. */
export function withGroupBack(run: DevelopmentRun, shotId: string, takenBack: TakenBack): DevelopmentRun {
  const results = run.results.map((result) => {
    const went = orderedDevelopmentCaptures(result.captures).findLast(({ wentWith }) =>
      wentWith?.shotIds.includes(shotId),
    )?.wentWith;
    const isOver = !went || went.shotIds.some((id) => takenBack.has(id));
    return isOver || SIZES.some((size) => result[size] !== null) ? result : withMeasured(result, went.sizes);
  });
  return results.every((result, i) => result === run.results[i])
    ? run
    : updateDevelopmentRun(run, { results });
}

/** The run without what the rows of a file said of groups, also where they told of no shot. */
export function withoutRows(run: DevelopmentRun, file: string, takenBack: TakenBack): DevelopmentRun {
  const results = run.results.map((result) => {
    const { captures } = result;
    const rows = captures.flatMap((capture) => (fileOf(capture) === file ? capture.sourceReference! : []));
    const standing = [...new Set(rows)].filter((row) => isRowStanding(captures, row));
    if (standing.length === 0) return result;
    const staying = result.shots.filter(({ id }) => !takenBack.has(id));
    const left = { ...result, ...measuredWithoutFiles(result, staying, file) };
    const restoring = standing.flatMap((sourceReference) =>
      newCaptures(undefined, left).map((capture) => ({ ...capture, sourceReference, isRestored: true })),
    );
    return { ...left, captures: [...captures, ...restoring] };
  });
  return results.every((result, i) => result === run.results[i])
    ? run
    : updateDevelopmentRun(run, { results });
}

const sizesOf = (results: readonly DevelopmentPointResult[]): string[] =>
  results.flatMap(({ groupSizeMm, groupSizeMoa }) => [
    ...(groupSizeMm === null ? [] : [`${groupSizeMm} mm`]),
    ...(groupSizeMoa === null ? [] : [`${groupSizeMoa} MOA`]),
  ]);

const groupOf = (sizes: readonly string[]): string =>
  sizes.length > 0 ? `a group of ${sizes.join(' and ')}` : '';

/** What nobody would find at any test point any more, once these shots are moved: "a group of 25 mm". */
export function groupLostWith(...[run, ...move]: Parameters<typeof withMovedShots>): string {
  const kept = sizesOf(withMovedShots(run, ...move).results);
  // Two groups may measure the same.
  return groupOf(
    sizesOf(run.results).filter((size) => {
      const at = kept.indexOf(size);
      if (at >= 0) kept.splice(at, 1);
      return at < 0;
    }),
  );
}

/** The test points that these shots were the last to leave, though their rounds held another charge than planned. */
export const otherBoxesLeft = (
  { results }: DevelopmentRun,
  shots: readonly DevelopmentShot[],
  takenBack: TakenBack,
): string[] =>
  results
    .filter(
      (result) =>
        heldOtherCharge(result) &&
        result.actualShotsFired === 0 &&
        result.shots.every(({ id }) => takenBack.has(id)) &&
        result.shots.some(({ id }) => shots.some((shot) => shot.id === id)),
    )
    .map(({ testPointId }) => testPointId);

/** What stays with others where these shots were, though its rounds held another charge: then it is of that one, as they are. */
export function groupLeftBy(...[run, shots, ...to]: Parameters<typeof withMovedShots>): string {
  const { results } = withMovedShots(run, shots, ...to);
  return groupOf(
    sizesOf(
      results.filter(
        (result) =>
          heldOtherCharge(result) &&
          result.testPointId !== to[0] &&
          result.shots.some(({ id }) => shots.some((shot) => shot.id === id)),
      ),
    ),
  );
}
