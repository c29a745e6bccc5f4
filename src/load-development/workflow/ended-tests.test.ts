/*
 * Edits a plan whose ladder was already shot and checks when endedTestsQuestion asks before
 * results stop counting. Where points were only added, its answer names them in apart, and
 * setApart moves them to a step of their own. The revised plan then goes through runsCountedFor,
 * to prove that the first step really keeps its run.
 */
import { expect, test } from 'vitest';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import type { DevelopmentTestPoint } from '../model/records/plan-types';
import { charge, ladder } from '../model/testing/plan-fixture';
import { group, shootStep } from '../model/testing/shot-step';
import { editingStateOf } from '../plan-editor/editing-state';
import { setApart } from '../plan-editor/steps';
import { runsCountedFor } from './counting-runs';
import { endedTestsQuestion } from './ended-tests';

/**
 * One run with five shots at each of three charges: the 15 shots that the question counts.
 */
const shot = shootStep(ladder(['41', '41.5', '42']), [
  [41, 41.5, 42].map(() => ({ ...group(12), actualShotsFired: 5 })),
]);
const { plan, revision, runs } = shot;
const snapshot = { revisions: [revision], runs, dispositions: [] };
const opened = editingStateOf(plan, revision);
const [step] = opened.steps as [(typeof opened.steps)[number]];

/**
 * The label is deliberately out of place, so the test can see it become “Point 1” in the new step.
 */
const pointAt = (grains: string): DevelopmentTestPoint => ({
  ...step.testPoints[0]!,
  ...{ id: `point-${grains}`, label: 'Point 4', value: grains, quantity: charge(grains) },
});

const withPoints = (testPoints: readonly DevelopmentTestPoint[], changed = {}) => ({
  ...opened,
  ...changed,
  steps: [{ ...step, testPoints }],
});

const asked = (content = opened, known = snapshot) => endedTestsQuestion(revision, content, known);

test('one more point leaves what was shot as it is, in another step', () => {
  const [first, ...others] = step.testPoints;
  const more = withPoints([first!, pointAt('41.2'), ...others]);
  const { question, apart } = asked(more)!;
  expect(question.title).toBe('Test 41.2 gr in another step?');
  expect(question.message).toMatch(/^15 shots of “Charge ladder” would count no more/);

  const { stepId, pointIds } = apart[0]!;
  const parted = setApart(stepId, pointIds)(more);
  // Once the added point stands apart, the shot step is as it was, and there is nothing left to
  // ask.
  expect(asked(parted)).toBeNull();
  expect(parted.steps.map(({ name, order }) => [name, order])).toEqual([
    ['Charge ladder', 0],
    ['Charge ladder 2', 1],
  ]);
  expect(parted.steps[1]!.testPoints).toMatchObject([{ id: 'point-41.2', order: 0, label: 'Point 1' }]);
  const next = reviseDevelopmentPlan({ plan, current: revision, patch: parted, changeReason: 'One more' });
  // The run belongs to the former revision, so that one has to be in the list for its step to be
  // matched with the new one.
  const counted = runsCountedFor(next.revision, { ...snapshot, revisions: [revision, next.revision] });
  expect(next.revision.steps.map(({ id }) => counted(id))).toEqual([runs, []]);
});

test('whoever changes what was shot hears what that ends', () => {
  const [first, second] = step.testPoints;
  // Here 41.9 gr replaces 42 gr, so a shot point is gone. Another step for the new charge wouldn't
  // bring it back, and apart stays empty.
  const { question, apart } = asked(withPoints([first!, second!, pointAt('41.9')]))!;
  expect(question).toMatchObject({ title: 'Shoot “Charge ladder” again?', isCancelFirst: true });
  expect(question.message).toContain('point 3: 41.9 gr in place of 42 gr');
  expect(apart).toEqual([]);
});

// No question comes up without shots to lose, nor with another powder, which makes every round a
// different one. Reversing the points changes their order but not what is tested.
test.each([
  ['nothing was shot', withPoints([...step.testPoints, pointAt('41.2')]), { ...snapshot, runs: [] }],
  [
    'all rounds are others',
    withPoints([...step.testPoints, pointAt('41.2')], {
      fixedRecipe: { ...opened.fixedRecipe, powderName: 'Harrier', powderManufacturer: '' },
    }),
    snapshot,
  ],
  ['the same points stand in another order', withPoints([...step.testPoints].reverse()), snapshot],
])('nobody is asked where %s', (_, content, known) => {
  expect(asked(content, known)).toBeNull();
});
