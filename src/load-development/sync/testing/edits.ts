/*
 * Chooses what the simulated owner does next, with frequent work more likely than rare work. The
 * table ties each edit to a weight, and `pickEdit` draws from it through the world, which supplies
 * the chance. Adding, moving or reweighting an entry therefore changes which edits a given seed
 * leads to.
 */
import type { World } from '../../../account/record-sync/testing/world';
import type { Edit } from './hand';
import * as plans from './plan-edits';
import * as runs from './run-edits';

/** What the owner does, and how often. */
const EDITS: Record<string, [edit: Edit, weight: number]> = {
  openWorkspace: [plans.openWorkspace, 3],
  enterChambering: [plans.enterChambering, 1],
  writePlan: [plans.writePlan, 3],
  revise: [plans.revise, 3],
  branch: [plans.branch, 1],
  goBack: [plans.goBack, 1],
  changeStatus: [plans.changeStatus, 2],
  reactivate: [plans.reactivate, 1],
  hideOrShow: [plans.hideOrShow, 1],
  keepAsTemplate: [plans.keepAsTemplate, 1],
  publishTemplate: [plans.publishTemplate, 1],
  planRun: [plans.planRun, 4],
  shoot: [runs.shoot, 8],
  readChronograph: [runs.readChronograph, 3],
  readTarget: [runs.readTarget, 3],
  measureGroup: [runs.measureGroup, 4],
  weigh: [runs.weigh, 2],
  checkFunction: [runs.checkFunction, 2],
  note: [runs.note, 4],
  date: [runs.date, 2],
  progress: [runs.progress, 3],
  fillIn: [runs.fillIn, 1],
  repeat: [runs.repeat, 2],
  shootMore: [runs.shootMore, 1],
  loadBatches: [runs.loadBatches, 6],
  takeOver: [runs.takeOver, 4],
  judge: [runs.judge, 3],
  photograph: [runs.photograph, 2],
  conclude: [runs.conclude, 3],
  shareArchive: [runs.shareArchive, 1],
  bringArchive: [runs.bringArchive, 1],
};

export function pickEdit(world: World): [name: string, edit: Edit] {
  // Each edit is listed as often as its weight says: `shoot` fills 8 of 77 places, `branch` one.
  // Weights must be whole numbers, as a fraction is cut off, and an edit with weight 0 would never
  // be drawn.
  const often = Object.entries(EDITS).flatMap(([name, [edit, weight]]) =>
    Array.from({ length: weight }, (): [string, Edit] => [name, edit]),
  );
  return world.pick(often)!;
}
