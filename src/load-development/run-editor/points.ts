import { typedVelocities } from '../../chronograph/velocity-lists';
import { sizesInChosenUnits } from '../../shared/units-in-text';
import { counted, listed } from '../../shared/words';
import { ofGroupsText, SEVERAL, shotsSized } from '../model/analysis/group-shots';
import { holdsResult } from '../model/analysis/run-evidence';
import { summedUp } from '../model/analysis/told-velocities';
import { NONE_TAKEN_BACK, resultWithout, type TakenBack } from '../model/evidence/taken-back';
import { labelText, variedAt, variedText } from '../model/plans/point-words';
import { type ChargeWarnings, roundCharges, roundName } from '../model/plans/round-charge';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentPointResult, DevelopmentShot } from '../model/records/run-types';
import { roundsToFire } from '../model/runs/reload-batches';
import { shotsAmong } from '../model/runs/shots-among';
import { cycleOf, type RunContent } from './draft';
import { isCycleBegun } from './function-cycle';
import { isAtPoint, pointFields } from './run-fields';
import { type ChosenVelocityUnit, summaryText, velocityStatistics } from './velocities';

type PointValue = Pick<
  DevelopmentPointResult,
  'testPointQuantity' | 'testPointLabel' | 'testPointValue' | 'testPointUnit'
>;

const plannedAt = (point: PointValue) => ({
  quantity: point.testPointQuantity,
  value: point.testPointValue,
  unit: point.testPointUnit,
  label: point.testPointLabel,
});

/** What was changed at a test point. */
export const pointLabel = (point: PointValue): string => variedText(plannedAt(point));

/** What the rounds of each test point of a plan are called, by its id. */
export type PointNames = ReadonlyMap<string, string>;

export const pointNames = (revision: DevelopmentRevision, warnings?: ChargeWarnings): PointNames =>
  new Map(
    revision.steps
      .flatMap((step) => roundCharges(revision, step, warnings))
      .map((round) => [round.point.id, roundName(round)]),
  );

/** The same behind its place in the plan, for lists that say no more of the point: "Point 3 · 41.4 gr". */
export function numberedPoint(
  point: PointValue & Pick<DevelopmentPointResult, 'testPointId'>,
  names: PointNames,
): string {
  const name = names.get(point.testPointId) ?? pointLabel(point);
  const label = labelText(point.testPointLabel, variedAt(plannedAt(point)));
  return name.includes(label) ? name : `${label} · ${name}`;
}

export const highestShotNumber = (shots: readonly DevelopmentShot[]): number =>
  shots.reduce((highest, { shotNumber }) => Math.max(highest, shotNumber), 0);

/** How many shots there were once so many more are recorded. */
export const shotsFired = (
  result: DevelopmentPointResult,
  more: number,
  takenBack: TakenBack = NONE_TAKEN_BACK,
): number => Math.max(result.actualShotsFired, shotsAmong(resultWithout(result, takenBack).shots) + more);

/**
 * The same of a saved run and what was typed since: a point that was told without its mistakes no longer shows how its shots were
 * numbered.
 */
export function firedAt(
  { run, draft, takenBack }: Pick<RunContent, 'run' | 'draft' | 'takenBack'>,
  resultId: string,
): number {
  const result = run.results.find(({ id }) => id === resultId);
  return result ? shotsFired(result, typedVelocities(draft.velocities[resultId]).length, takenBack) : 0;
}

type Fired = [
  fired: number,
  result: DevelopmentPointResult,
  runId: string,
  boxes: readonly DevelopmentBatch[],
];

const besideBox = (fired: number, loaded: number): string =>
  `${counted(fired, 'shot')} for a box of ${counted(loaded, 'round')}`;

/** 0 where nobody has counted them. */
function loadedFor(...[, { testPointId }, runId, boxes]: Fired): number {
  const box = boxes.find((each) => each.runId === runId && each.testPointId === testPointId);
  return (box && roundsToFire(box)) ?? 0;
}

/** Whoever sees more shots than rounds has noted some of them twice, maybe on two phones. Empty where there aren't more. */
export function moreThanLoaded(...point: Fired): string {
  const [fired, loaded] = [point[0], loadedFor(...point)];
  return loaded > 0 && fired > loaded ? besideBox(fired, loaded) : '';
}

/** The same with what to do. Fewer shots are told, too, where a chronograph has counted them: it may have missed some. */
export function otherThanLoaded(...point: Fired): string {
  const more = moreThanLoaded(...point);
  if (more) {
    return `${more}. What was noted twice, maybe on two phones, can be left out in SHOT DISPOSITIONS.`;
  }
  const [fired, { shots, actualShotsFired, countedShots }] = point;
  const loaded = loadedFor(...point);
  if (loaded === 0 || fired === loaded) return '';
  const isOfFile = shots.some(({ velocitySourceReference }) => velocitySourceReference);
  return isOfFile && countedShots !== actualShotsFired
    ? `${besideBox(fired, loaded)}. If the chronograph has missed one, correct the number of shots fired.`
    : '';
}

/**
 * What to ask whoever has measured so many shots, as long as nobody says how many groups they were. Empty where they are hardly more than one.
 * A size that is being typed is that of all.
 */
export function askedOfGroups(
  result: DevelopmentPointResult,
  fired: number,
  planned: number,
  isSizeTyped: boolean,
): string {
  const sized = isSizeTyped ? null : shotsSized({ ...result, actualShotsFired: fired });
  if (sized === null && fired < SEVERAL * planned) return '';
  const others = new Set(
    result.captures.flatMap(({ ofShots, groupSizeMm }) => (ofShots && groupSizeMm) || []),
  );
  others.delete(result.groupSizeMm!);
  const told = [
    `${counted(fired, 'shot')}, and`,
    sized === null ? `${planned} were planned.` : `the size was entered for ${sized} of them.`,
    sized !== null &&
      others.size > 0 &&
      `Entered there, too: ${listed([...others].map((mm) => `${mm} mm`))}.`,
    'Several groups? Enter the mean of their sizes, and how many they were. Enter 1 if all of them are one group.',
  ];
  return told.filter(Boolean).join(' ');
}

export const hasResults = ({
  actualShotsFired,
  shots,
  captures,
  functionObservations,
}: DevelopmentPointResult): boolean =>
  actualShotsFired > 0 || shots.length + captures.length + functionObservations.length > 0;

type Typed = Pick<RunContent, 'run' | 'draft'>;

const isTypedAt = ({ draft }: Typed, id: string): boolean =>
  Boolean(draft.velocities[id]?.trim()) || Object.keys(draft.entries).some((key) => isAtPoint(key, id));

/** The first test point of which nothing is known yet. */
export const nextPoint = (typed: Typed): string | null =>
  typed.run.results.find((result) => !hasResults(result) && !isTypedAt(typed, result.id))?.id ?? null;

/** Whether somebody was writing down what was measured, and hasn't saved it. */
export const holdsTypedResults = (content: RunContent): boolean =>
  content.run.results.some(
    ({ id }) => isTypedAt(content, id) || id in content.draft.cycles || isCycleBegun(cycleOf(content, id)),
  );

/** What the chronograph summed up, also before it is saved; nothing where single velocities tell more. */
export function chronographSummary(
  { run, draft: { entries } }: Pick<RunContent, 'run' | 'draft'>,
  id: string,
  place: number,
  units: ChosenVelocityUnit,
): string {
  const { shots, device } = pointFields(id, place);
  const typed = [shots, ...device].reduce((entered, field) => {
    const entry = entries[field.key];
    return entry ? field.enter(entered, entry.text) : entered;
  }, run);
  const result = typed.results.find((each) => each.id === id);
  return result && result.summaryAverageVelocityFps !== null ? summaryText(summedUp(result), units) : '';
}

const heldFields = (resultId: string) => {
  const { charge, ofSome, powder } = pointFields(resultId, 0);
  return [charge, ofSome, powder];
};

/** Whether somebody was typing what the rounds of the point really hold, and hasn't saved it. */
export const isHeldTyped = ({ draft: { entries } }: Pick<RunContent, 'draft'>, resultId: string): boolean =>
  heldFields(resultId).some(({ key }) => key in entries);

/** Whether any rounds of the point exist, by what is saved or was typed: these may turn out to hold something else than planned. */
export function haveRounds(
  { run, batches, draft }: Pick<RunContent, 'run' | 'batches' | 'draft'>,
  result: DevelopmentPointResult,
): boolean {
  return (
    hasResults(result) ||
    holdsResult(result) ||
    batches.some((box) => box.testPointId === result.testPointId && (box.actualRoundsLoaded ?? 0) > 0) ||
    isHeldTyped({ draft }, result.id) ||
    heldFields(result.id).some(({ load }) => load(run) !== '')
  );
}

/** What counts of a point's velocities and cycles, with what waits for the save. */
export function pointSummary(
  result: DevelopmentPointResult,
  typed: string,
  /** In millimetres. */
  groupSize: string,
  excludedShots: ReadonlySet<string>,
  units: ChosenVelocityUnit & Parameters<typeof sizesInChosenUnits>[1],
  chronograph = '',
): string {
  const { shots, functionObservations: cycles, groupSizeMm } = result;
  const ofGroups = Number(groupSize) === groupSizeMm ? ofGroupsText(result) : '';
  const counted = shots.filter(({ id }) => !excludedShots.has(id));
  const velocities = [...counted.flatMap(({ velocityFps }) => velocityFps ?? []), ...typedVelocities(typed)];
  const excluded = shots.length - counted.length;
  const hasSingle = velocities.length > 0 || shots.some(({ velocityFps }) => velocityFps !== null);
  const parts = [
    hasSingle ? velocities.length > 0 && velocityStatistics(velocities, units) : chronograph,
    excluded > 0 && `${excluded} excluded`,
    groupSize && sizesInChosenUnits(`${groupSize} mm`, units) + ofGroups,
    cycles.length > 0 && `${cycles.filter(({ passed }) => passed).length} of ${cycles.length} cycles passed`,
  ];
  return parts.filter(Boolean).join(' · ');
}
