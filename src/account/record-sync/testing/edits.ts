import type { Edit } from './hand';
import {
  applyCalibration,
  calculate,
  designWorksheet,
  fire,
  goToTheRange,
  logMeasurement,
  markHole,
  observe,
  photographTarget,
} from './history-edits';
import { add, decide, deleteForGood, loadRounds, moveOne, propose, readBook, write } from './record-edits';
import type { World } from './world';

/** What people do, and how often. A new subject joins the simulation with its edits here. */
const EDITS: Record<string, [edit: Edit, weight: number]> = {
  add: [add, 6],
  write: [write, 12],
  archive: [moveOne('archive', ['active']), 2],
  trash: [moveOne('trash', ['active', 'archived']), 3],
  restore: [moveOne('restore', ['archived', 'trashed']), 3],
  deleteForGood: [deleteForGood, 2],
  readBook: [readBook, 4],
  loadRounds: [loadRounds, 2],
  propose: [propose, 1],
  decide: [decide, 1],
  calculate: [calculate, 2],
  fire: [fire, 2],
  observe: [observe, 3],
  applyCalibration: [applyCalibration, 1],
  goToTheRange: [goToTheRange, 2],
  logMeasurement: [logMeasurement, 2],
  designWorksheet: [designWorksheet, 1],
  photographTarget: [photographTarget, 1],
  markHole: [markHole, 2],
};

export function pickEdit(world: World): [name: string, edit: Edit] {
  const often = Object.entries(EDITS).flatMap(([name, [edit, weight]]) =>
    Array.from({ length: weight }, (): [string, Edit] => [name, edit]),
  );
  return world.pick(often)!;
}
