import { expect, test } from 'vitest';
import { runsNeeded } from '../model/analysis/rule-needs';
import { obstaclesOf } from '../model/plans/executable';
import { createDevelopmentPlan, reviseDevelopmentPlan } from '../model/plans/plans';
import { charge, createReadyPlan, createWorkspace, ladder } from '../model/testing/plan-fixture';
import { BUILT_IN_DEVELOPMENT_TEMPLATES } from './built-in';
import { canonicalWorkflowTemplateVersionId, createPersonalWorkflowTemplate } from './personal';

test('every built-in template becomes a plan whose steps and points are its own', () => {
  const profile = createWorkspace();
  for (const template of BUILT_IN_DEVELOPMENT_TEMPLATES) {
    const { plan, revision } = createDevelopmentPlan({ profile, title: 'New', template });
    expect(plan.objective).toBe(template.objective);
    expect(revision.steps.map(({ name }) => name)).toEqual(template.steps.map(({ name }) => name));
    const ids = revision.steps.flatMap(({ id, testPoints }) => [id, ...testPoints.map((point) => point.id)]);
    const own = template.steps.flatMap(({ id, testPoints }) => [id, ...testPoints.map((point) => point.id)]);
    expect(ids.filter((id) => own.includes(id))).toEqual([]);
  }
  expect(new Set(BUILT_IN_DEVELOPMENT_TEMPLATES.map(({ id }) => id)).size).toBe(13);
});

test.each(
  BUILT_IN_DEVELOPMENT_TEMPLATES.flatMap(({ steps }) => steps.map((step) => [step.name, step] as const)),
)('%s, shot as it is proposed, meets its own rule with the runs that this asks for', (_, step) => {
  const { minimumCompatibleRuns, strategy } = step.analysisRule;
  if (strategy !== 'manual_only') expect(runsNeeded(step)).toBe(minimumCompatibleRuns);
});

const LADDERS_WITH_MORE = BUILT_IN_DEVELOPMENT_TEMPLATES.filter(
  ({ steps }) => steps.length > 1 && steps[0]!.variable === 'powder_charge_grains',
);

test.each(LADDERS_WITH_MORE.map((template) => [template.name, template] as const))(
  'the first step of “%s” is loaded before anybody knows what the next ones need',
  (_, template) => {
    const { plan, revision, acknowledgement } = createReadyPlan();
    const current = createDevelopmentPlan({ profile: createWorkspace(), title: 'New', template }).revision;
    const [first, ...later] = current.steps;
    const testPoints = first!.testPoints.map((point, i) => {
      const value = `${41 + i / 10}`;
      return { ...point, value, quantity: charge(value) };
    });
    const patch = { steps: [{ ...first!, testPoints }, ...later] };
    const planned = reviseDevelopmentPlan({
      plan,
      current: revision,
      changeReason: 'Charges',
      patch,
    }).revision;
    expect(obstaclesOf(planned, acknowledgement, planned.steps.slice(0, 1))).toEqual([]);
    expect(obstaclesOf(planned, acknowledgement, planned.steps.slice(1))).toHaveLength(1);
  },
);

test('a template keeps the structure of a plan, and nothing of its recipe', () => {
  const secret = 'my 41.5 gr of secret powder';
  const step = ladder(['41', '41.5'], { name: secret, instructions: secret, kind: 'velocity_ladder' });
  const points = step.testPoints.map((point, i) => ({ ...point, notes: secret, unit: i ? secret : ' GR' }));
  const entry = {
    accountId: 'account-1',
    name: secret,
    description: secret,
    objective: 'long_range_target' as const,
    steps: [{ ...step, testPoints: points }],
  };
  const published = createPersonalWorkflowTemplate({ ...entry, publish: true });
  expect(published).toMatchObject({
    name: 'long range target workflow draft',
    publicationStatus: 'draft_pending_moderation',
    steps: [
      {
        name: 'Velocity ladder',
        analysisRule: step.analysisRule,
        testPoints: [
          { label: 'Point 1', value: null, unit: 'gr', shotsPlanned: 5 },
          { label: 'Point 2', unit: null },
        ],
      },
    ],
  });
  expect(JSON.stringify(published)).not.toContain('secret');
  const personal = createPersonalWorkflowTemplate(entry);
  expect(personal).toMatchObject({ name: secret, publicationStatus: 'not_requested' });
  expect(personal.steps[0]?.testPoints[1]?.unit).toBe(secret);
  const next = { ...personal, revision: 2 };
  expect(canonicalWorkflowTemplateVersionId(next)).not.toBe(canonicalWorkflowTemplateVersionId(personal));
});
