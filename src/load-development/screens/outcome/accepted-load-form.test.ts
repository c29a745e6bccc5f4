import { expect, test } from 'vitest';
import { projectAcceptedLoadToCabinet } from '../../model/accepted-load/cabinet-load';
import { confirmedLoads, twinOf } from '../../model/accepted-load/same-rounds';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import { withRecipeCharge } from '../../model/plans/recipe-charge';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import type { DevelopmentStep, FixedRecipe } from '../../model/records/plan-types';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { charge, createReadyPlan, ladder, quantity } from '../../model/testing/plan-fixture';
import { cycles, shootStep } from '../../model/testing/shot-step';
import {
  type AcceptedLoadTexts,
  acceptedLoadOf,
  depthLines,
  emptyForm,
  powderQuestion,
  roundsQuestion,
  sameBulletQuestion,
  testedValues,
} from './accepted-load-form';

const { profile, revision: planned } = createReadyPlan([
  ladder(['56', '56.5'], { variable: 'cbto_mm', kind: 'seating_depth' }),
]);
/** From before anybody was asked for the charge. */
const revision = { ...planned, fixedRecipe: withRecipeCharge(planned.fixedRecipe, null) };
const analysis = analysisWithCandidate(revision, 'point-2');
const decidedAt = (now: string) =>
  createDevelopmentDecision({
    analysis,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
    now,
  });
const [earlier, later] = [decidedAt('2026-08-20T10:00:00Z'), decidedAt('2026-08-21T10:00:00Z')];

const accept = (
  decision: typeof later,
  typed: Partial<AcceptedLoadTexts>,
  accepted: readonly AcceptedLoad[] = [],
) => {
  const selection = { profile, revision, analysis, decision };
  return acceptedLoadOf(selection, { ...emptyForm(selection, accepted), ...typed });
};

function acceptedAt(
  ready: ReturnType<typeof createReadyPlan>,
  pointId: string,
  stepId: string,
): AcceptedLoad {
  const found = { ...analysisWithCandidate(ready.revision, pointId), stepId };
  const choice = { candidateId: 'candidate-1', decision: 'selected_for_confirmation' as const };
  const decision = createDevelopmentDecision({ ...choice, analysis: found });
  const selection = { ...ready, profile, analysis: found, decision };
  return acceptedLoadOf(selection, emptyForm(selection, []));
}

test.each([
  ['56.5', 0, undefined],
  ['56.5', 1, 'In the rifle, 4 of 5 cycles passed.'],
  ['57.8', 0, 'Their bullets are seated into the rifling, which raises the pressure with the same charge.'],
])('rounds of %s mm with %i failures are accepted knowingly', (cbto, failures, asked) => {
  const step = ladder(['56', cbto], { variable: 'cbto_mm', kind: 'magazine_function' });
  const shot = shootStep(step, [[cycles(5, 0), cycles(5 - failures, failures)]]);
  const measured = {
    cbto: quantity('56', 'mm', 'cbto_mm'),
    landsContactCbto: quantity('57.6', 'mm', 'cbto_mm'),
  };
  const revision = { ...shot.revision, fixedRecipe: { ...shot.revision.fixedRecipe, ...measured } };
  const { pointAnalyses } = runDevelopmentAnalysis(shot);
  const analysis = { ...analysisWithCandidate(revision, 'point-2'), pointAnalyses };
  expect(roundsQuestion({ profile, revision, analysis, decision: later })?.message).toBe(asked);
});

test('a load that was accepted before is known again however it is typed', () => {
  const first = accept(earlier, { charge: '41.80' });
  const again = accept(later, { charge: '41,8', powder: ' kestrel  n 150', name: 'Again' });
  expect(twinOf(again, { acceptedLoads: [first] })).toBe(first);
  expect(twinOf(accept(later, { charge: '41.9' }), { acceptedLoads: [first] })).toBeNull();
  const { load } = projectAcceptedLoadToCabinet({ acceptedLoad: first, profile, existingLoads: [] });
  const beside = (grains: number) =>
    twinOf(again, { acceptedLoads: [first], loads: [{ ...load, powderChargeGrains: grains }] });
  expect([beside(41.8), beside(41)]).toEqual([first, null]);
});

const OWN = { variable: 'custom', customVariable: 'Configuration' } as const;
const PRIMERS = { variable: 'primer' } as const;
const cbto = (mm: string) => quantity(mm, 'mm', 'cbto_mm');

test.each<[string, string, Partial<FixedRecipe>, DevelopmentStep, string?]>([
  ['no other', '', {}, ladder(['41', '41.5'])],
  ['the tuner that was chosen', '', {}, ladder(['Tuner 1', 'Tuner 3'], OWN)],
  ['the primer that was chosen', '', { primer: 'Bench 7' }, ladder(['Bench 5', 'Bench 7'], PRIMERS)],
  ['another lot', '', { powderLot: '12' }, ladder(['41', '41.5'])],
  ['lands that were measured since', '', { landsContactCbto: cbto('57.6') }, ladder(['41', '41.5'])],
  ['another charge', '', {}, ladder(['40.5', '41']), 'another load'],
  ['another tuner', 'Tuner 3', {}, ladder(['41', '41.5']), 'another load'],
  ['another primer', '', { primer: 'Bench 7' }, ladder(['41', '41.5']), 'another load'],
  ['another depth', '', { cbto: cbto('57') }, ladder(['41', '41.5']), 'another load'],
])('rounds that confirm a load are that load, in its form and beside its velocity: %s', (...row) => {
  const [, value, changes, tested, isOther] = row;
  const before = createReadyPlan([tested]);
  const found = acceptedAt(before, 'point-2', 'step-1');
  const again = ladder([value], { ...OWN, id: 'later', kind: 'confirmation' });
  const confirmation = { ...again, testPoints: again.testPoints.map((point) => ({ ...point, id: 'again' })) };
  const planned = createReadyPlan([...before.revision.steps, confirmation]);
  const fixedRecipe = { ...withRecipeCharge(planned.revision.fixedRecipe, charge('41.5')), ...changes };
  const revision = { ...planned.revision, fixedRecipe, rifleProjectileProfileId: profile.id };
  const known = { acceptedLoads: [found] };
  expect(twinOf(acceptedAt({ ...planned, revision }, 'again', 'later'), known)).toBe(isOther ? null : found);
  expect(confirmedLoads(revision, revision.steps.at(-1)!, known)).toEqual(
    isOther ? [] : [{ testPointId: 'again', load: found }],
  );
});

test('whoever shot a confirmation before anybody asked how deep its bullets sat says so now', () => {
  const confirmation = ladder(['Once more'], { id: 'later', variable: 'primer', kind: 'confirmation' });
  const [point] = confirmation.testPoints;
  const steps = [...planned.steps, { ...confirmation, testPoints: [{ ...point!, id: 'again' }] }];
  const shot = { ...planned, steps };
  const found = { ...analysisWithCandidate(shot, 'again'), stepId: 'later' };
  const selection = { profile, revision: shot, analysis: found, decision: later };
  const [depth] = depthLines(testedValues(selection));
  expect(depth?.label).toBe('CBTO of the rounds that were shot (mm)');
  expect(['', '0', '56.9'].map((typed) => Boolean(depth?.problem?.(typed, {})))).toEqual([true, true, false]);
  const load = acceptedLoadOf(selection, { ...emptyForm(selection, []), charge: '41.5', depth: '56.9' });
  expect(load.recipe).toMatchObject({ cbto: { canonicalDecimal: '56.9', unit: 'mm' }, coal: null });
});

test('loads of one plan never begin with the same name, nor with a charge, which may be changed later', () => {
  const first = accept(earlier, { charge: '41.8' });
  expect(first.name).toBe('Fielding Match 140 gr · 56.5 mm');
  const second = accept(later, { charge: '41.9' }, [first]);
  expect(second.name).toBe(`${first.name} · Find the charge`);
  expect(accept(later, { charge: '42' }, [first, second]).name).toBe(`${second.name} (2)`);
  const charges = ladder(['41', '41.5']);
  // Nobody has called its points anything.
  const confirmation = {
    ...charges,
    variable: 'custom' as const,
    customVariable: 'Configuration',
    testPoints: charges.testPoints.map((point, i) => ({
      ...point,
      ...{ label: `Point ${i + 1}`, value: null, quantity: null, unit: null },
    })),
  };
  for (const step of [charges, confirmation]) {
    const ready = createReadyPlan([step]);
    const found = analysisWithCandidate(ready.revision, 'point-2');
    const decision = createDevelopmentDecision({
      analysis: found,
      candidateId: 'candidate-1',
      decision: 'selected_for_confirmation',
    });
    expect(emptyForm({ ...ready, analysis: found, decision }, []).name).toBe('Fielding Match 140 gr');
  }
});

test.each([
  ['N 150', 'N 150', null],
  ['Kestrel N-150', 'N 150', null],
  ['N 140', 'N 150', 'Is 42.4 gr published for N 140?'],
  ['N 140', '', 'Is 42.4 gr published for N 140?'],
])('a charge of %s is asked about unless the plan’s limits are for it: %j', (powder, powderName, title) => {
  const steps = [ladder(['N 133', powder], { variable: 'powder', kind: 'component_comparison' })];
  const ready = createReadyPlan(steps);
  const fixedRecipe = { ...ready.revision.fixedRecipe, powderName };
  const compared = { ...ready, revision: { ...ready.revision, fixedRecipe } };
  const found = analysisWithCandidate(compared.revision, 'point-2');
  const choice = {
    analysis: found,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
  } as const;
  const selection = { ...compared, analysis: found, decision: createDevelopmentDecision(choice) };
  const load = acceptedLoadOf(selection, { ...emptyForm(selection, []), charge: '42.4' });
  expect(powderQuestion(selection, load)?.title ?? null).toBe(title);
});

test('a load whose rounds were loaded under no name asks whether its charge is published for the powder that it gets', () => {
  const ready = createReadyPlan([ladder(['41', '41.5'])]);
  const fixedRecipe = { ...ready.revision.fixedRecipe, powderManufacturer: '', powderName: '' };
  const nameless = { ...ready.revision, fixedRecipe };
  const found = analysisWithCandidate(nameless, 'point-2');
  const choice = {
    analysis: found,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
  } as const;
  const decision = createDevelopmentDecision(choice);
  const title = (revision: typeof nameless) => {
    const selection = { profile, revision, analysis: found, decision };
    const load = acceptedLoadOf(selection, { ...emptyForm(selection, []), powder: 'Kestrel N 150' });
    return powderQuestion(selection, load)?.title;
  };
  expect([title(nameless), title(ready.revision)]).toEqual([
    'Is 41.5 gr published for Kestrel N 150?',
    undefined,
  ]);
});

test.each([
  ['Hornady 147', 'custom', true],
  ['Berger 140', 'custom', false],
  ['CCI 450', 'custom', false],
  ['Federal 210', 'primer', false],
] as const)(
  'a load of “%s” (%s) has the workspace’s bullet only if the owner says so',
  (value, variable, isAsked) => {
    const ready = createReadyPlan([ladder(['Plain', value], { variable, customVariable: 'Compared' })]);
    const found = analysisWithCandidate(ready.revision, 'point-2');
    const choice = {
      analysis: found,
      candidateId: 'candidate-1',
      decision: 'selected_for_confirmation',
    } as const;
    const question = sameBulletQuestion({
      ...ready,
      analysis: found,
      decision: createDevelopmentDecision(choice),
    });
    expect(question?.title).toBe(isAsked ? 'Do these rounds have the Fielding Match 140 gr?' : undefined);
  },
);
