import { lotIn, withLot, withoutLot } from '../../records/charges/names/words-of-name';
import type { LoadProfile, VelocityOfShots } from '../../records/record-types';
import { entriesOfMeasured } from '../../records/velocity/retold-velocities';
import { textOf } from '../../shared/stored-values';
import { testedLots, testedRecipe } from '../model/accepted-load/tested-recipe';
import { otherLotIn } from '../model/analysis/counted-in';
import { isSameLot } from '../model/analysis/one-lot';
import type { DevelopmentAnalysis } from '../model/records/outcome-types';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentBatch } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { loadedFrom, type Records } from './loaded-boxes';

// From which lot of its powder a box was filled. The plan names one, and whoever opens another tin at the bench says so at each box that
// gets some of it: nobody knows of the others.

type Boxes = Pick<Records, 'developmentBatches' | 'revisions' | 'runs'>;

/** The powder of a test point, and the lot that the plan names for it. */
export function plannedPowder(
  revision: DevelopmentRevision,
  step: DevelopmentStep,
  testPointId: string,
): { powder: string; lot: string } {
  const point = step.testPoints.find(({ id }) => id === testPointId) ?? null;
  const recipe = testedRecipe(revision, step, point);
  return { powder: recipe.powder, lot: textOf(testedLots(revision, recipe).powderLotId).trim() };
}

function plannedIn({ runId, testPointId }: DevelopmentBatch, boxes: Boxes) {
  const { revision, step } = loadedFrom(runId, boxes);
  return revision && step ? plannedPowder(revision, step, testPointId) : { powder: '', lot: '' };
}

/** The lot that its rounds have, whoever says so; empty where nobody does. */
export const lotInBox = (box: DevelopmentBatch, boxes: Boxes): string =>
  box.powderLot ?? plannedIn(box, boxes).lot;

/** What a box keeps of it: nothing where it is the planned one. */
export const otherThanPlanned = (lot: string, box: DevelopmentBatch, boxes: Boxes): string =>
  isSameLot(lot, plannedIn(box, boxes).lot) ? '' : lot.trim();

/** Which lot of powder an analysis has measured at a test point, as far as anybody has said so. */
export function lotMeasuredAt(
  analysis: DevelopmentAnalysis,
  testPointId: string,
  results: Parameters<typeof otherLotIn>[2] & Pick<LoadDevelopmentSnapshot, 'revisions'>,
): string {
  const revision = results.revisions.find(({ id }) => id === analysis.revisionId);
  const step = revision?.steps.find(({ id }) => id === analysis.stepId);
  const planned = revision && step ? plannedPowder(revision, step, testPointId).lot : '';
  return otherLotIn(analysis, testPointId, results) || planned;
}

/** What takes a measured velocity over into the form of its load, whose powder gets the name of the lot that was measured. */
export function entriesWithLot(
  { powder }: Pick<LoadProfile, 'powder'>,
  measured: VelocityOfShots,
  results: Parameters<typeof lotMeasuredAt>[2] & Pick<LoadDevelopmentSnapshot, 'analyses'>,
) {
  const analysis = results.analyses.find(({ id }) => id === measured.analysisId);
  const lot = analysis ? lotMeasuredAt(analysis, measured.testPointId ?? '', results) : '';
  const known = lotIn(powder);
  return {
    ...entriesOfMeasured(measured),
    ...(lot && known && !isSameLot(known, lot) && { powder: withLot(withoutLot(powder), lot) }),
  };
}
