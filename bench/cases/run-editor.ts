/*
 * Measures the run editor on 30 points with 50 shots each, while 50 more typed velocities wait at
 * every point. Opening includes what is worked out for the points. The key and the save share one
 * editor, so a save includes whatever keys came before it. The ports do nothing, which leaves only
 * the editor's own work.
 */
import { typedVelocities } from '../../src/chronograph/velocity-lists';
import { createDefaultSettings } from '../../src/document/settings';
import { createDevelopmentReloadBatches } from '../../src/load-development/model/runs/reload-batches';
import { createReadyPlan, createRun, ladder } from '../../src/load-development/model/testing/plan-fixture';
import { overtakenFields, unsavable } from '../../src/load-development/run-editor/draft';
import { ofRun, shotsField, velocitiesField } from '../../src/load-development/run-editor/fields';
import { nextPoint, pointSummary } from '../../src/load-development/run-editor/points';
import { createRunEditor } from '../../src/load-development/run-editor/run-editor';
import { pointFields } from '../../src/load-development/run-editor/run-fields';
import { prepareSave } from '../../src/load-development/run-editor/save';
import { velocityStatistics } from '../../src/load-development/run-editor/velocities';
import { withShots } from '../../src/load-development/store/testing/full-account';
import type { BenchCase } from '../harness';

const POINTS = 30;
const SHOTS = 50;
const NONE: ReadonlySet<string> = new Set();
const units = createDefaultSettings();

/**
 * Starts at 41.10 and ends at 41.39. Two decimals throughout keep the charges distinct, as 41.1
 * and 41.10 would be the same number.
 */
const ready = createReadyPlan([ladder(Array.from({ length: POINTS }, (_, i) => `41.${i + 10}`))]);
const run = withShots(createRun(ready), POINTS * SHOTS);
const batches = createDevelopmentReloadBatches({ ...ready, run });
const ports = { save: async () => {}, confirmBatch: async () => {}, keep: () => {} };

/** Fifty more velocities wait for the save at every point. */
const list = Array.from({ length: SHOTS }, (_, i) => 2700 + i).join('\n');
const velocities = Object.fromEntries(run.results.map(({ id }) => [id, list]));
/**
 * Passed in as a draft kept from earlier, so the editor opens with unsaved velocities.
 */
const kept = { draft: { velocities } };

function open() {
  const editor = createRunEditor({ run, batches, kept }, ports);
  const { content } = editor.getState();
  nextPoint(content);
  // The summaries are dropped, since only the work of making one for every point counts.
  for (const result of run.results)
    pointSummary(result, content.draft.velocities[result.id] ?? '', '', NONE, units);
  return editor;
}

const editor = open();
/**
 * The last of the 30 points, so a search from the front passes all the others.
 */
const { id } = run.results[POINTS - 1]!;
const field = velocitiesField(id, POINTS);
const { groupSize, notes } = pointFields(id, POINTS);
const shown = [field, shotsField(id, POINTS), ofRun(groupSize), ofRun(notes)];
let keys = 0;

export const cases: BenchCase[] = [
  { name: `run editor: opened on ${POINTS} points with ${SHOTS} shots, as many typed`, run: open },
  {
    name: 'run editor: a key there, with the fields and statistics that it moves',
    run() {
      keys += 1;
      // Enters the whole text again, as a text field does: the 50 waiting velocities and a 51st,
      // which is 2701 at the first key and returns to 2700 at the hundredth.
      editor.edit(field.enter(`${list}\n${2700 + (keys % 100)}`));
      const { content } = editor.getState();
      // Each field is asked for its value and its problem after the key, though only one of the
      // four was typed into.
      for (const each of shown) [each.load(content), each.problemIn(content)];
      editor.isPending();
      unsavable(content);
      overtakenFields(content);
      pointSummary(run.results[POINTS - 1]!, field.load(content), '', NONE, units);
      // Returns the statistics of the text as it now stands in the field, read back from the new
      // state.
      return velocityStatistics(typedVelocities(field.load(content)));
    },
  },
  { name: 'run editor: a save made of all that', run: () => prepareSave(editor.getState().content) },
];
