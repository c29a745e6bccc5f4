import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import { ladder } from '../../model/testing/plan-fixture';
import { createPersonalWorkflowTemplate } from '../../templates/personal';
import { knownProfile, replayed, serverId, toldOf } from '../testing/history';

const own = createPersonalWorkflowTemplate({
  accountId: knownProfile.accountId,
  name: 'n'.repeat(240),
  description: 'For the winter',
  objective: 'hunting',
  steps: [ladder(['41', '41.5'])],
});

test('a template of the phone comes back, and isn’t sent again', () => {
  const told = toldOf({ templates: [own] });
  const { payload } = told[0]!;
  expect(told.map(({ type }) => type)).toEqual(['create_workflow_template_version']);
  const templates = [...replayed([...told, ...told]).templates.values()];
  expect(templates).toEqual([
    { ...own, description: '', serverManaged: true, serverTemplateVersionId: payload.id },
  ]);
  expect(toldOf({ templates })).toEqual([]);
  expect(
    toldOf({
      templates: [
        { ...own, visibility: 'built_in' },
        { ...own, accountId: null },
      ],
    }),
  ).toEqual([]);
  expect(() => toldOf({ templates: [{ ...own, accountId: serverId('somebody') }] })).toThrow(
    'Personal workflow templates need one reconciled owner scope before normalized sync.',
  );
});

const T = '2026-05-01T08:00:00.000Z';

/** A step as the browser describes it. */
const webStep = {
  id: serverId('step'),
  testDefinitionVersionId: serverId('test'),
  factors: [{ id: 'jump', name: 'Seating jump', role: 'changed' }],
  points: [{ id: serverId('point'), order: 0 }],
  sampleCount: 5,
  order: 1,
  name: 'Seating',
  method: 'seating_depth',
  chronograph: 'required',
};

function read(structure: Stored, members: Stored = {}) {
  const template = {
    id: serverId('version'),
    templateId: serverId('template'),
    version: 1,
    ownerUserId: null,
    visibility: 'community',
    name: 'Theirs',
    structure,
    createdAt: T,
    ...members,
  };
  const payload = { template, sanitisation: { recipeFree: true } };
  const { templates } = replayed([{ type: 'create_workflow_template_version', payload, occurredAt: T }]);
  return templates.get(serverId('template'))!;
}

test('the community’s templates belong to whoever has them in a workspace', () => {
  const other = { ...webStep, id: serverId('other'), order: 0, factors: [], name: 'First' };
  const { steps, ...template } = read({ objective: 'luck', steps: [webStep, other] });
  expect(template).toMatchObject({
    accountId: knownProfile.accountId,
    visibility: 'published',
    publicationStatus: 'published',
    objective: 'custom',
  });
  expect(steps).toMatchObject([
    { name: 'First', variable: 'custom', customVariable: 'Configuration' },
    {
      name: 'Seating',
      kind: 'seating_depth',
      variable: 'jump_thousandths_in',
      customVariable: null,
      chronographExpected: true,
      testPoints: [{ label: 'Point 1', value: null, shotsPlanned: 5 }],
    },
  ]);
});

test.each([
  [{}, {}, 'Canonical workflow template structure has no steps.'],
  [{ steps: [{ ...webStep, points: null }] }, {}, 'factors or points are malformed.'],
  [
    { steps: [{ ...webStep, sampleCount: 0 }] },
    {},
    'Canonical template sample count must be a whole number.',
  ],
  [{ steps: [ladder(['41'])] }, {}, 'claimed to be recipe-free but retained point values or notes.'],
  [{ steps: [] }, { ownerUserId: serverId('somebody') }, 'crossed the authenticated owner.'],
])('refuses a template: %#', (structure, members, message) => {
  expect(() => read(structure, members)).toThrow(message);
});
