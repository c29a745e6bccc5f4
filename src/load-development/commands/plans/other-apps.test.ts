/*
 * Replays commands as a browser would have written them and checks the plans, branches, steps and
 * recipes that come out. Small builders make a valid command each, and a test changes only the
 * members it is about. History is replayed from the start for every case, so no state is shared
 * between tests. The last tests call the vocabulary functions directly, without a replay.
 */
import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import { MANUAL_DEVELOPMENT_ANALYSIS_RULE } from '../../model/plans/analysis-rule';
import { charge, quantity } from '../../model/testing/plan-fixture';
import { replayed, serverId } from '../testing/history';
import { analysisRuleOf, firingOrderOf, stepKindOf, variableOf } from './vocabulary';

// What comes from the browser, where plans are described in other words.

const planId = serverId('plan');
const revisionId = serverId('revision');
const testId = serverId('test');
const nodeId = serverId('node');
const T = '2026-05-01T08:00:00.000Z';

const command = (type: string, payload: Stored, occurredAt = T) => ({ type, payload, occurredAt });

const plan = command('create_plan', { id: planId, name: 'From the browser' });
const revision = command('create_plan_revision', {
  planId,
  id: revisionId,
  branchId: serverId('branch'),
  basedOnRevisionId: null,
  revision: 1,
  contentHash: 'hash',
  createdAt: T,
});

/**
 * Members are spread last, so a test can replace any of them, even with a malformed value.
 */
const definition = (members: Stored = {}) =>
  command('create_test_definition_version', {
    planId,
    definition: {
      id: testId,
      revisionId,
      workflowNodeId: nodeId,
      method: 'ladder',
      factors: [{ id: serverId('factor'), key: 'charge', label: 'Powder charge', role: 'changed' }],
      protocol: { instructions: 'Clean first' },
      evidenceRequirements: ['velocity_summary'],
      defaultSampleCount: 3,
      contentHash: 'hash',
      ...members,
    },
  });

/**
 * The plan can be changed apart from the node, which lets a test send a node under the wrong plan.
 */
const node = (members: Stored, ofPlan = planId) =>
  command('upsert_workflow_node', {
    planId: ofPlan,
    node: { id: nodeId, revisionId, testDefinitionVersionId: null, title: 'Ladder', ...members },
  });

/**
 * Each argument is the factor values of one point, and its place in the list becomes the order,
 * starting at 0.
 */
const points = (...factorValues: unknown[]) =>
  command('create_test_points', {
    planId,
    testDefinitionVersionId: testId,
    points: factorValues.map((values, order) => ({
      id: serverId(`point ${order}`),
      testDefinitionVersionId: testId,
      order,
      factorValues: values,
    })),
  });

/**
 * The plan and its revision always go first; the steps returned are those of that one revision.
 */
const stepsAfter = (...commands: ReturnType<typeof command>[]) =>
  replayed([plan, revision, ...commands]).revisions.get(revisionId)!.steps;

const grains = (enteredValue: string) => ({
  kind: 'quantity',
  quantity: { enteredValue, enteredUnit: 'gr' },
});

test('a plan made in the browser becomes one of the phone’s', () => {
  // The node is told before the definition that points to it, and the two still become one step.
  // The second node has no definition at all.
  const steps = stepsAfter(
    node({ instructions: 'Slowly', rank: '2' }),
    definition(),
    points({ [serverId('factor')]: grains('41,5') }),
    node({ id: serverId('other node'), title: 'Confirm', rank: 1 }),
  );
  // Sorted by rank and not by arrival: 'Confirm' was told last but has rank 1. The rank '2'
  // arrives as text and counts as a number.
  expect(steps.map(({ name }) => name)).toEqual(['Confirm', 'Ladder']);
  // The definition's instructions win over the node's 'Slowly'. The asked-for velocity summary
  // makes a chronograph expected, and the default sample count of 3 becomes the shots planned for
  // the point.
  expect(steps[1]).toMatchObject({
    id: nodeId,
    testDefinitionVersionId: testId,
    factorDefinitionId: serverId('factor'),
    order: 2,
    kind: 'custom',
    variable: 'powder_charge_grains',
    customVariable: null,
    chronographExpected: true,
    targetExpected: false,
    instructions: 'Clean first',
    testPoints: [{ label: '41,5 gr', quantity: charge('41,5'), shotsPlanned: 3 }],
  });
});

/**
 * The id that definition() gives its only factor; values under another key would not belong to it.
 */
const factor = serverId('factor');
const both = {
  [factor]: { kind: 'text', value: 'A' },
  [serverId('second')]: { kind: 'boolean', value: true },
};

// Besides the value, the label is checked: it falls back to 'Point 1' for an empty text (order 0
// plus 1) and is cut to 240 characters while the value keeps all 2000. A category is read from its
// label and trimmed, and false must survive as text instead of counting as empty.
test.each([
  [
    { kind: 'text', value: 'Lot A' },
    { value: 'Lot A', label: 'Lot A' },
  ],
  [
    { kind: 'text', value: '' },
    { value: null, label: 'Point 1' },
  ],
  [
    { kind: 'text', value: 'x'.repeat(2000) },
    { value: 'x'.repeat(2000), label: 'x'.repeat(240) },
  ],
  [
    { kind: 'category', label: ' Red ' },
    { value: 'Red', label: 'Red' },
  ],
  [
    { kind: 'boolean', value: false },
    { value: 'false', label: 'false' },
  ],
])('a point whose factor is %j', (value, expected) => {
  // No node is sent here: a definition alone is enough to make a step.
  const [step] = stepsAfter(definition(), points({ [factor]: value }));
  expect(step!.testPoints[0]).toMatchObject({ quantity: null, unit: null, notes: '', ...expected });
});

test('two factors at once are kept as they were sent', () => {
  const factors = [factor, serverId('second')].map((id) => ({ id, label: 'Primer', role: 'changed' }));
  const [step] = stepsAfter(definition({ factors }), points(both));
  // The whole matrix is kept as JSON in value and notes, since a point has room for one value; its
  // label comes from the first factor.
  const value = JSON.stringify(both);
  expect(step).toMatchObject({ variable: 'custom', customVariable: 'Canonical factor matrix' });
  expect(step!.testPoints[0]).toMatchObject({
    value,
    label: 'A',
    notes: `Canonical factor values: ${value}`,
  });
});

// Each case breaks one rule: an unknown revision, a malformed member, a count sent as text, points
// before their definition, a title one character over 240, or a node whose plan is not the plan of
// its revision.
test.each([
  [[definition({ revisionId: serverId('unknown') })], 'Canonical history referenced unknown revision'],
  [[definition({ factors: null })], 'factors or evidence requirements are malformed.'],
  [[definition({ defaultSampleCount: '3' })], 'Canonical default sample count must be a whole number.'],
  [[definition(), points({})], 'Canonical test point has no factor values.'],
  [[definition(), points({ [factor]: { kind: 'date' } })], 'unsupported canonical factor value.'],
  [[points({ [factor]: grains('41') })], 'Canonical history referenced unknown test definition'],
  [[node({ title: 'x'.repeat(241) })], 'Canonical workflow node title is missing or invalid.'],
  [
    [command('create_plan', { id: serverId('other'), name: 'Other' }), node({}, serverId('other'))],
    'Canonical workflow node crossed its plan revision.',
  ],
])('refuses what makes no sense: %#', (commands, message) => {
  expect(() => stepsAfter(...commands)).toThrow(message);
});

// An unknown lifecycle such as 'archived' leaves the status at 'draft', and taking a plan out of
// the archive gives 'draft' too.
test.each([
  ['transition_plan', { lifecycle: 'completed' }, 'complete'],
  ['transition_plan', { lifecycle: 'stopped' }, 'abandoned'],
  ['transition_plan', { lifecycle: 'paused' }, 'paused'],
  ['transition_plan', { lifecycle: 'archived' }, 'draft'],
  ['set_plan_archived', { archivedAt: T }, 'abandoned'],
  ['set_plan_archived', { archivedAt: null }, 'draft'],
])('%s with %j makes a new plan %s', (type, payload, status) => {
  // Later than the plan itself, so the check shows that updatedAt moves even when the status stays
  // the same.
  const later = '2026-05-02T08:00:00.000Z';
  const { plans } = replayed([plan, command(type, { planId, ...payload }, later)]);
  expect(plans.get(planId)).toMatchObject({ status, updatedAt: later });
});

test('a branch is known by its own name once it was announced', () => {
  const announced = { planId, id: serverId('branch'), name: 'Plan B', parentBranchId: null, createdAt: T };
  const branch = command('branch_plan', { ...announced, forkedFromRevisionId: null });
  // The branch is announced before the revision that lies on it. The revision must then use that
  // branch instead of adding a second one, and it becomes the plan's active revision.
  const { branches, plans } = replayed([plan, branch, revision]);
  expect([...branches.values()]).toMatchObject([{ id: serverId('branch'), label: 'Plan B' }]);
  expect(plans.get(planId)).toMatchObject({
    activeBranchId: serverId('branch'),
    activeRevisionId: revisionId,
  });
});

/**
 * The basis decides which measure the value fills: with 'jump' it is read as a jump in thousandths
 * of an inch.
 */
const seated = { seatingBasis: 'jump', seatingValue: { enteredValue: '20', enteredUnit: 'thou' } };

// An empty protocol is accepted, and an empty seating value gives no jump. Where both name a
// primer, fixedRecipe wins over fixedConfiguration, and its spaces are kept.
test.each([
  [{}, {}],
  [
    { fixedConfiguration: { powder: 'N 150', cartridge: '6.5 Ridge', ...seated } },
    {
      powderName: 'N 150',
      jump: quantity('20', 'thou', 'jump_thousandths_in'),
      jumpThousandthsIn: 20,
      additional: {
        cartridge: '6.5 Ridge',
        projectileLabel: '',
        casePreparation: '',
        firearmConfiguration: '',
      },
    },
  ],
  [{ fixedConfiguration: { ...seated, seatingValue: '' } }, { jump: null }],
  [{ fixedRecipe: { primer: ' Large ' }, fixedConfiguration: { primer: 'Small' } }, { primer: ' Large ' }],
])('reads the recipe of %j', (protocol, expected) => {
  const { revisions } = replayed([plan, revision, definition({ protocol })]);
  expect(revisions.get(revisionId)!.fixedRecipe).toMatchObject({ powderLot: '', coal: null, ...expected });
});

// The name has to bear out the key: 'cbto_mm' with an empty name stays custom. Words count as a
// whole, so 'Charcoal' is not read as 'coal', and 'Case length' is about brass and not about
// overall length.
test.each([
  ['powder_charge', 'Charge weight', 'powder_charge_grains'],
  ['depth', 'Seating depth (CBTO)', 'cbto_mm'],
  ['cbto_mm', '', 'custom'],
  ['cbto_mm', 'cbto mm', 'cbto_mm'],
  ['', 'Charcoal', 'custom'],
  ['', 'Cartridge overall length', 'coal_mm'],
  ['', 'Case length', 'brass'],
  ['', 'Ammunition temp', 'temperature_c'],
  // The phone's own word for what its owner named himself.
  ['custom', 'Primer seating', 'custom'],
])('the factor %j, %j is %s', (key, name, variable) => {
  expect(variableOf(key, name)).toBe(variable);
});

test('words that the phone doesn’t know become custom, and unknown rules are judged by the owner', () => {
  expect(['audette', 'ocw', 'ladder', null].map(stepKindOf)).toEqual([
    'audette_ladder',
    'ocw',
    'custom',
    'custom',
  ]);
  expect(['randomised_balanced', 'descending', 'random'].map(firingOrderOf)).toEqual([
    'randomized',
    'descending',
    'custom',
  ]);
  // A known strategy is laid over the manual rule, which fills in the rest. With an unknown one
  // the whole rule is given up, including its count of 5.
  const rule = { strategy: 'velocity_adjacent_window', adjacentPointCount: 5 } as const;
  expect(analysisRuleOf(rule)).toEqual({ ...MANUAL_DEVELOPMENT_ANALYSIS_RULE, ...rule });
  expect(analysisRuleOf({ ...rule, strategy: 'magic' })).toEqual(MANUAL_DEVELOPMENT_ANALYSIS_RULE);
});
