/*
 * Tests the analysis view as a user meets it: by labels, button names and visible text, over
 * analyses that the real model computes from small fixtures. The shared fixture is a ladder of two
 * charges shot in two runs, with one exclusion. Each test opens the view with its own changes to a
 * full set of props, presses buttons, and then checks the text or the calls that reached the
 * mocked callbacks. A few render again with new props to see what the view keeps of its own state.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { expect, test, vi } from 'vitest';
import { localTimeText } from '../../../shared/times';
import { analysisWithChosenPoint } from '../../model/analysis/chosen-point';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import { withRecipeCharge } from '../../model/plans/recipe-charge';
import { withSameCharge } from '../../model/plans/same-charge';
import { ladder } from '../../model/testing/plan-fixture';
import { exclusionOf, group, judgedBy, shootStep, velocities } from '../../model/testing/shot-step';
import { createCanonicalDevelopmentQuantity } from '../../model/values/quantity';
import { LoadDevelopmentAnalysisView } from './LoadDevelopmentAnalysisView';

/**
 * One group for each point is enough for this rule, and its average may reach 14 mm, so few shots
 * suffice to produce a candidate.
 */
const step = judgedBy(ladder(['41', '42']), {
  strategy: 'group_precision_threshold',
  maximumAverageGroupSizeMm: 14,
  minimumGroupSamplesPerPoint: 1,
});
/**
 * At 41 gr the groups measure 12.345 and 11 mm, at 42 gr 33 and 35 mm, so only the first charge
 * stays below the limit. The odd decimals show whether the view rounds.
 */
const shot = shootStep(step, [
  [{ ...velocities(2700.004, 2711), ...group(12.345) }, group(33)],
  [group(11), group(35)],
]);
const [first, second] = shot.runs;
/**
 * The exclusion makes curated and raw figures differ: the group average of the first point is 12.3
 * mm without the second run's group and 11.7 mm with it. It also causes the warning and the status
 * that a later test looks for.
 */
const analysis = runDevelopmentAnalysis({ ...shot, dispositions: [exclusionOf(second!)] });
const [candidate] = analysis.candidates;

type Props = ComponentProps<typeof LoadDevelopmentAnalysisView>;

/**
 * The changes are spread last, so a test can replace any default, also a mocked callback. The
 * returned props hold the very mocks that were rendered.
 */
function open(changes: Partial<Props> = {}) {
  const props: Props = {
    ...shot,
    analysis,
    decisions: [],
    onBack: vi.fn(),
    onGenerate: vi.fn(),
    onDecision: vi.fn(),
    onOpenAudit: vi.fn(),
    onOpenExports: vi.fn(),
    onOpenNextDecision: vi.fn(),
    ...changes,
  };
  const { rerender } = render(<LoadDevelopmentAnalysisView {...props} />);
  return {
    ...props,
    // Starts again from the props given to open, not from the previous change. A second call
    // therefore drops what the first one changed.
    change: (next: Partial<Props>) => rerender(<LoadDevelopmentAnalysisView {...props} {...next} />),
  };
}

/**
 * getByRole throws unless exactly one button matches, so a bare call to this already checks that
 * the button is there.
 */
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const press = (name: string | RegExp) => fireEvent.click(button(name));
/**
 * Read from the aria attribute, which is where the disabled state of these buttons shows in the
 * page.
 */
const isDisabled = (name: string) => button(name).getAttribute('aria-disabled') === 'true';

const NOTE = 'Decision note (stored with the next decision)';
const GENERATE = 'GENERATE DETERMINISTIC ANALYSIS';
const RECALCULATE = 'RECALCULATE FROM SELECTED EVIDENCE';

// Pressing the first button must not clear the note, or the second call would carry an empty one.
test('a decision takes the note along, and the next one too', () => {
  const { onDecision } = open();
  fireEvent.change(screen.getByLabelText(NOTE), { target: { value: 'Looks flat' } });
  press('SELECT FOR CONFIRMATION');
  press('RECORD: NO CANDIDATE SELECTED');
  expect(vi.mocked(onDecision).mock.calls).toEqual([
    [candidate!.id, 'selected_for_confirmation', 'Looks flat'],
    [null, 'no_candidate_selected', 'Looks flat'],
  ]);
});

test('names only the runs that were counted: one of another barrel may be selected beside them', () => {
  // All results of the first run are marked as shot with another barrel. The run still counts as
  // selected, but it must be missing from the list of counted runs.
  open({ analysis: { ...analysis, otherBarrelResultIds: first!.results.map(({ id }) => id) } });
  screen.getByText('2 RUNS SELECTED');
  expect(button('Show RUNS COUNTED').textContent).toMatch(/RUNS COUNTED.*run 2/);
  expect(button('Show RUNS COUNTED').textContent).not.toContain('run 1');
});

test('shows what was found, what it rests on, and what was decided', () => {
  // The members are spread after the default decision, so a rejection passed in replaces
  // no_candidate_selected.
  const decided = (members: object, now: string) =>
    createDevelopmentDecision({ analysis, decision: 'no_candidate_selected', now, ...members });
  const rejection = { candidateId: candidate!.id, decision: 'rejected', note: 'Too windy' };
  // Handed over from oldest to newest, while the page is expected to show them the other way
  // round. The last one gets an unknown candidate id after it was made, so its card can show only
  // that id.
  open({
    decisions: [
      decided({}, '2026-08-20T10:00:00Z'),
      decided(rejection, '2026-08-21T10:00:00Z'),
      { ...decided(rejection, '2026-08-22T10:00:00Z'), candidateId: 'gone' },
    ],
  });
  // The figures are folded away at first and have to be opened before their text is part of the
  // page.
  press('Show FIGURES OF 2 POINTS');
  const page = document.body.textContent ?? '';
  // Texts of neighbouring elements run together in textContent, hence the missing spaces. The
  // velocity figures come from 2700.004 and 2711: their mean is 2705.502, the spread 10.996 and
  // the deviation about 7.78, each shown rounded.
  const inOrder = [
    '2 RUNS SELECTED',
    'CANDIDATE FOUND',
    'REPEATED PATTERN · CONFIRMATION REQUIRED · EXCLUSION SENSITIVE',
    '• Curated results contain user exclusions.',
    'REJECTEDgone',
    `REJECTEDSmallest recorded group average: 41 gr41 gr Kestrel N 150${localTimeText('2026-08-21T10:00:00Z')} · Too windy`,
    `NO CANDIDATE SELECTEDNo candidate selected${localTimeText('2026-08-20T10:00:00Z')}`,
    '2 runs · 2 groups · excluded velocity 0 · excluded impact 0',
    '2705.5 fps · N 2 · SD 7.78 · ES 11',
    '12.3\u00a0mm curated / 11.7\u00a0mm raw',
    '- fps · N 0 · SD - · ES -',
  ];
  const places = inOrder.map((text) => page.indexOf(text));
  // Checked by itself, because a missing text gives -1, and at the head of the list that would
  // still pass as sorted.
  expect(places).not.toContain(-1);
  expect(places).toEqual([...places].sort((a, b) => a - b));
});

test('the chart of a ladder names the charges that are above the published maximum by now, and what was noted of their rounds', () => {
  // Warnings and notes are keyed by the id of a test point. In this fixture point-1 is the 41 gr
  // charge and point-2 the 42 gr one.
  open({
    warnings: { 'point-2': 'ABOVE THE PUBLISHED 41.5 gr' },
    noted: { 'point-1': 'NOTED: “used Harrier”' },
  });
  screen.getByText('42 gr: ABOVE THE PUBLISHED 41.5 gr');
  screen.getByText('41 gr: NOTED: “used Harrier”');
});

test('a ladder of something else tells the powder in its rounds above its chart', () => {
  // The ladder varies a custom quantity, so its points name no powder charge. The charge has to
  // come from the recipe of the revision instead.
  const tuned = withSameCharge(ladder(['1', '2'], { variable: 'custom', customVariable: 'Tuner' }));
  const { revision, ...rest } = shootStep(tuned, [[velocities(2700), velocities(2710)]]);
  const charge = createCanonicalDevelopmentQuantity({
    enteredText: '41.5',
    unit: 'gr',
    variable: 'powder_charge_grains',
  });
  const charged = { ...revision, fixedRecipe: withRecipeCharge(revision.fixedRecipe, charge) };
  const tuning = { ...rest, revision: charged };
  // The analysis is made again from the changed revision, so that it fits the props beside it. One
  // point gets a warning and the other a note, which must both appear in the one line about the
  // powder.
  open({
    ...tuning,
    analysis: runDevelopmentAnalysis(tuning),
    warnings: { [tuned.testPoints[0]!.id]: 'ABOVE THE PUBLISHED 41 gr' },
    noted: { [tuned.testPoints[1]!.id]: 'NOTED: “used Harrier”' },
  });
  screen.getByText(
    /41\.5 gr Kestrel N 150 · ABOVE THE PUBLISHED 41 gr · .*41\.5 gr Kestrel N 150 · NOTED: “used Harrier”$/,
  );
});

test('what a chronograph summed up is told with its shots, and how the rules count it', () => {
  // Only a summary of five shots, without single velocities. The figures are expected to repeat
  // it, whereas the other point has one real shot and so shows dashes for deviation and spread.
  const sum = { actualShotsFired: 5, summaryAverageVelocityFps: 2700, summaryEsFps: 25, summarySdFps: 9.5 };
  const summedUp = shootStep(step, [[sum, velocities(2740)]]);
  open({ ...summedUp, analysis: runDevelopmentAnalysis(summedUp) });
  press('Show FIGURES OF 2 POINTS');
  screen.getByText('2700 fps · N 5 · SD 9.5 · ES 25');
  screen.getByText('2740 fps · N 1 · SD - · ES -');
  screen.getByText(
    /^The figures count all shots of a chronograph’s summary\. A rule .* takes the summary for one/,
  );
});

test('what a confirmation has shot waits for no other one', () => {
  const confirmation = shootStep(ladder(['41'], { kind: 'confirmation' }), [[group(12)]]);
  const point = { id: confirmation.revision.steps[0]!.testPoints[0]!.id, name: '41 gr' };
  const found = runDevelopmentAnalysis(confirmation);
  // The step has no rule and finds no candidate by itself, so the chosen point is added to the
  // analysis to get a card to look at.
  open({ ...confirmation, analysis: analysisWithChosenPoint(found, point, found.createdAt).analysis });
  // A string must match the whole name, so a button labelled SELECT FOR CONFIRMATION would not be
  // found here.
  button('SELECT');
  expect(document.body.textContent).not.toContain('CONFIRMATION REQUIRED');
});

test('a step without a rule leaves the decision to its owner, and isn’t called a failure', () => {
  // The same kind of step as above, but without a chosen point: the analysis stays inconclusive
  // and the wording must say whose decision it is.
  const manual = shootStep(ladder(['41'], { kind: 'confirmation' }), [[group(12)]]);
  open({ ...manual, analysis: runDevelopmentAnalysis(manual) });
  screen.getByText('INCONCLUSIVE · YOUR DECISION');
  screen.getByText(/^No candidate pattern .* you decide by what its shots show\.$/);
  button('Show FIGURES OF 1 POINT');
});

test('runs that differ in distance are not analysed together', () => {
  // Without an analysis both runs start out selected, and their distances of 100 and 200 m clash.
  // Deselecting the first one resolves that, and only the second is then passed on.
  const { onGenerate } = open({ analysis: null, runs: [first!, { ...second!, distanceM: 200 }] });
  expect(
    screen.getByText(
      /^Selected runs are not compatible.* Distance: 100 m \/ 200 m\. Correct what is wrong or missing/,
    ),
  ).toBeTruthy();
  expect(isDisabled(GENERATE)).toBe(true);
  press('Charge ladder - run 1 · initial');
  expect(screen.getByText('1 RUN SELECTED')).toBeTruthy();
  press(GENERATE);
  expect(onGenerate).toHaveBeenCalledWith([second!.id]);
});

test('another analysis brings its own runs, a redrawn list leaves the choice alone', () => {
  const { change, onGenerate } = open();
  press('Show RUNS COUNTED');
  press(/run 1 ·/);
  // A new array with the same runs, as a redraw would bring. The first run was deselected just
  // before and must stay so.
  change({ runs: [...shot.runs] });
  press(RECALCULATE);
  change({ analysis: runDevelopmentAnalysis({ ...shot, runs: [first!] }) });
  press(RECALCULATE);
  // The first call shows that the choice survived the new list. The second shows that another
  // analysis replaced it with its own run.
  expect(vi.mocked(onGenerate).mock.calls).toEqual([[[second!.id]], [[first!.id]]]);
});

test('a newer run counts once it was chosen and the analysis was made again', () => {
  // A date far ahead makes this run newer than any analysis, whatever the clock says while
  // testing.
  const newer = { ...second!, updatedAt: '2999-01-01T00:00:00Z' };
  // The analysis covers just the first run and is dated back to it, so the second one counts as
  // newer. Its missing distance must at first be reported as the obstacle.
  const { onGenerate, change } = open({
    analysis: { ...runDevelopmentAnalysis({ ...shot, runs: [first!] }), createdAt: first!.createdAt },
    runs: [first!, { ...newer, distanceM: null }],
  });
  screen.getByText(/^1 newer run is not counted yet.* Distance: 100.m \/ not entered\. Correct/);
  // With the distance in place the advice changes to selecting the run, but it isn't selected by
  // itself: the press below does that, and only then are both ids passed on.
  change({ runs: [first!, newer] });
  expect(screen.getByText(/^1 newer run is not counted yet\. Select/)).toBeTruthy();
  press(/run 2 ·/);
  press(RECALCULATE);
  expect(onGenerate).toHaveBeenCalledWith([first!.id, second!.id]);
});

test('a stale analysis can still be judged, but nothing is built on it', () => {
  open({ analysisStale: true });
  expect(
    screen.getByText(/^Results, dispositions, the plan’s rule, the barrel or a powder lot changed/),
  ).toBeTruthy();
  expect(isDisabled('OPEN NEXT DECISION')).toBe(true);
  expect(isDisabled('OPEN OPTIONAL AI AUDIT')).toBe(true);
  // Rejecting stays possible, since a decision belongs to the analysis it was made on, even when
  // the evidence has moved on.
  expect(isDisabled('REJECT')).toBe(false);
});

test('says what is missing', () => {
  const { change } = open({ analysis: null, runs: [] });
  expect(screen.getByText('0 RUNS SELECTED')).toBeTruthy();
  expect(isDisabled(GENERATE)).toBe(true);
  expect(screen.getByText(/^No frozen analysis yet/)).toBeTruthy();
  // With an unknown step the message has to be the whole page, which is why the complete text is
  // compared.
  change({ stepId: 'another' });
  expect(document.body.textContent).toBe('The selected analysis step is absent from this frozen revision.');
});
