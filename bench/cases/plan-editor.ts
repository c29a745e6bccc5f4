/*
 * Measures one key press in the plan editor on a large plan: the edit, the new state and its
 * canonical JSON. One editor lives through all runs, so every key is typed into the plan that the
 * last one left. Its ports keep nothing and refuse to commit or acknowledge.
 */
import { createReadyPlan, ladder } from '../../src/load-development/model/testing/plan-fixture';
import { canonicalDevelopmentJson } from '../../src/load-development/model/values/fingerprint';
import { createPlanEditor } from '../../src/load-development/plan-editor/plan-editor';
import { enterPoint } from '../../src/load-development/plan-editor/points';
import { parseDevelopmentPlanEditorDraft } from '../../src/load-development/store/plan-commits/plan-editor-draft';
import type { BenchCase } from '../harness';

const charges = Array.from({ length: 30 }, (_, i) => (41 + i / 10).toFixed(1));
const steps = Array.from({ length: 10 }, (_, i) => {
  const step = ladder(charges, { id: `step-${i}`, name: `Ladder ${i + 1}` });
  // Each ladder is built from the same charges, so the number of the step goes in front of the
  // point ids to keep all 300 apart.
  return { ...step, testPoints: step.testPoints.map((point) => ({ ...point, id: `${i}-${point.id}` })) };
});
const { profile, plan, revision } = createReadyPlan(steps);
const editor = createPlanEditor(
  { plan, revision, restored: null },
  {
    isReadOnly: () => false,
    profile: () => profile,
    async saveDraft(draft) {
      // Does the checking and writing out of a draft but stores nothing.
      canonicalDevelopmentJson(parseDevelopmentPlanEditorDraft(draft));
    },
    ask: async () => true,
    commit: () => Promise.reject(new Error('Nothing is committed here.')),
    acknowledge: () => Promise.reject(new Error('Nothing is accepted here.')),
  },
);
/**
 * The last point of the last step, so a search from the front has to pass the other 299.
 */
const last = revision.steps.at(-1)!;
const point = last.testPoints.at(-1)!;
let key = 0;

/** Another text with every call. */
function typed(): string {
  key += 1;
  // Runs through 41, 42 and so on to 49, then 40, so a key never repeats the value before it.
  return `4${key % 10}`;
}

export const cases: BenchCase[] = [
  {
    name: 'a key in a plan of 10 steps with 30 points each, with its draft',
    run() {
      editor.edit(enterPoint(last.id, point.id, 'value', typed()));
      const { content } = editor.getState();
      return canonicalDevelopmentJson(content).length;
    },
  },
];
