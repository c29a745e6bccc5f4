import { lotIn, withLot } from '../../../records/charges/names/words-of-name';
import { grouped } from '../../../shared/grouped';
import { remembered } from '../../../shared/remembered';
import { powderNamedAt } from '../plans/plan-powders';
import type { DevelopmentRevision } from '../records/plan-types';
import type { DevelopmentBatch, DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import { holdsResult } from './run-evidence';

// Powder runs out at the bench, in the middle of a run. The same charge of another lot has another velocity, and another group: what was
// loaded with it is no repetition, nor one more step of a ladder.

/** What tells with which lot something was loaded. */
export interface KnownOfLots {
  developmentBatches?: readonly DevelopmentBatch[];
  revisions?: readonly DevelopmentRevision[];
}

/** “Lot 87” and “87” are one. */
export const isSameLot = (one: string, other: string): boolean => lotKey(one) === lotKey(other);

const lotKey = (lot = ''): string => lotIn(withLot('-', lot.trim()));

const ofOtherLots = remembered((boxes: readonly DevelopmentBatch[]) =>
  boxes.filter(({ powderLot }) => powderLot),
);

const NO_BOXES: readonly DevelopmentBatch[] = [];

/** The lot of these rounds, where it is another one than their plan names; empty otherwise. */
export const otherLotOf = (
  { id }: Pick<DevelopmentRun, 'id'>,
  testPointId: string,
  { developmentBatches = NO_BOXES }: KnownOfLots,
): string =>
  ofOtherLots(developmentBatches).find((box) => box.runId === id && box.testPointId === testPointId)
    ?.powderLot ?? '';

interface ShotResult {
  run: DevelopmentRun;
  result: DevelopmentPointResult;
}

/** Each powder of a step that compares several has lots of its own. */
function powderAt({ run, result }: ShotResult, { revisions }: KnownOfLots): string {
  const revision = revisions?.find(({ id }) => id === run.revisionId);
  const step = revision?.steps.find(({ id }) => id === run.stepId);
  const point = step?.testPoints.find(({ id }) => id === result.testPointId);
  return step && point ? powderNamedAt(step, point) : '';
}

const pointsIn = (shot: readonly ShotResult[]): number =>
  new Set(shot.map(({ result }) => result.testPointId)).size;

/** Whether anything was loaded with another lot than was planned. */
export const hasOtherLot = (runs: readonly DevelopmentRun[], known: KnownOfLots): boolean =>
  runs.some((run) => run.results.some(({ testPointId }) => otherLotOf(run, testPointId, known)));

/**
 * The results that don't count beside the others: those that count are of the lot with which most test points were shot, or of the last of
 * several with as many.
 */
export function ofOtherLot(runs: readonly DevelopmentRun[], known: KnownOfLots): ShotResult[] {
  if (!hasOtherLot(runs, known)) return [];
  const shot = [...runs]
    .sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1))
    .flatMap((run) => run.results.filter(holdsResult).map((result) => ({ run, result })));
  return [...grouped(shot, (each) => powderAt(each, known)).values()].flatMap((ofPowder) => {
    const lotOf = ({ run, result }: ShotResult) => lotKey(otherLotOf(run, result.testPointId, known));
    const lots = [...grouped(ofPowder, lotOf).values()];
    const [counted] = [...lots].sort(
      (a, b) => pointsIn(b) - pointsIn(a) || ofPowder.indexOf(b.at(-1)!) - ofPowder.indexOf(a.at(-1)!),
    );
    return lots.flatMap((ofLot) => (ofLot === counted ? [] : ofLot));
  });
}
