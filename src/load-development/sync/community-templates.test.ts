/*
 * Checks how community templates are browsed, matched with one's own, published, withdrawn,
 * reported and installed. A mocked service gives one fixed reply to every call and records what it
 * was asked, so a test can look at both the request and the result. Fixtures are shared between
 * tests and varied by spreading them into new objects, so they must not be changed in place.
 */
import { expect, test, vi } from 'vitest';
import type { Stored } from '../../shared/stored-values';
import { ladder } from '../model/testing/plan-fixture';
import { stableDevelopmentUuid } from '../model/values/ids';
import { createPersonalWorkflowTemplate } from '../templates/personal';
import {
  asOffered,
  browseCommunityWorkflowTemplates,
  type CommunityWorkflowTemplateRecord,
  installCommunityWorkflowTemplate,
  publishPersonalWorkflowTemplate,
  reportCommunityWorkflowTemplate,
  withdrawCommunityWorkflowTemplate,
} from './community-templates';

const accountId = 'bfc91708-6f9f-5468-87ef-fbac43c771b5';
/**
 * The same text gives the same id, so an expectation can name an id again without keeping it in a
 * variable.
 */
const id = stableDevelopmentUuid;
const draft = createPersonalWorkflowTemplate({
  accountId,
  name: 'My own words',
  description: '',
  objective: 'hunting',
  steps: [ladder(['41', '41.5'])],
  publish: true,
});
const { objective, steps } = draft;

/**
 * Written in the service's snake case. It has no template_kind and no alias, which lets the test
 * of the whole list show what they default to: 'personal' and null.
 */
const row = {
  template_id: id('template'),
  template_version_id: id('version'),
  publication_id: id('publication'),
  name: 'Ladder',
  version_number: 2,
  structure: { objective, steps },
  created_at: '2026-05-01T08:00:00+02:00',
};

/** A service that gives this reply, and what it was asked. */
function service(reply: unknown = {}) {
  // The parameters are unused but declared, so that the recorded calls have typed paths and
  // options.
  const api = vi.fn(async (_path: string, _options?: { body?: unknown; headers?: Stored }) => reply);
  // Looks at the first call only; tests that make several calls read the mock's list themselves.
  return { api, body: () => api.mock.calls[0]?.[1]?.body };
}

test('what is offered doesn’t say that it waits for the moderators', async () => {
  // The draft was created with an empty description, so its description here is whatever the
  // creating function left in it. That must come out as null, while words of the author's own are
  // kept.
  const offers = [
    { ...row, description: draft.description },
    { ...row, description: 'Two ladders' },
  ];
  const list = await browseCommunityWorkflowTemplates(service({ templates: offers }).api);
  expect(list.map(({ description }) => description)).toEqual([null, 'Two ladders']);
});

test('a submitted template is published once the server offers it, whether it has moderators or not', async () => {
  const publicationId = id('publication');
  const submitted = { ...draft, publicationId, publicationStatus: 'pending_moderation' as const };
  const offered = await browseCommunityWorkflowTemplates(service({ templates: [row] }).api);
  expect(asOffered(submitted, offered)).toMatchObject({
    publicationStatus: 'published',
    description: expect.not.stringContaining('moderation'),
  });
  // No list, an empty list and a list with only another publication all leave the template as it
  // was. `toBe` asks for the very same object, not an equal copy.
  for (const others of [null, [], [{ ...offered[0]!, publicationId: id('another') }]]) {
    expect(asOffered(submitted, others)).toBe(submitted);
  }
  // A withdrawn template must not turn back into a published one while the list still offers it.
  const withdrawn = { ...submitted, publicationStatus: 'withdrawn' as const };
  expect(asOffered(withdrawn, offered)).toBe(withdrawn);
});

test('the list is read whole, or not at all', async () => {
  const { api } = service({ templates: [row, { ...row, template_kind: 'standard', publication_id: null }] });
  const [first, standard] = await browseCommunityWorkflowTemplates(api);
  // 08:00 at +02:00 is 06:00 in UTC, so times are normalised as they are read.
  expect(first).toMatchObject({
    templateKind: 'personal',
    versionNumber: 2,
    createdAt: '2026-05-01T06:00:00.000Z',
    publicAlias: null,
  });
  // A standard template may have no publication id, whereas the table below refuses an empty one.
  expect(standard).toMatchObject({ templateKind: 'standard', publicationId: null });
});

// Each message is matched as a substring, so the last one can leave out the start of its sentence.
// In the case with two rows the first is good, which shows that one bad row refuses the whole
// list. Its account id has the shape of a UUID and is still not accepted as a template id.
test.each([
  [[], 'Template repository returned an invalid record.'],
  [{}, 'Template repository omitted its template list.'],
  [{ templates: [null] }, 'Template repository row returned an invalid record.'],
  [{ templates: [{ ...row, structure: [] }] }, 'Template repository structure returned an invalid record.'],
  [{ templates: [{ ...row, publication_id: '' }] }, 'Template publication ID is not a canonical UUID.'],
  [{ templates: [row, { ...row, template_id: accountId }] }, 'Template ID is not a canonical UUID.'],
  [{ templates: [{ ...row, template_version_id: null }] }, 'Template version ID is not a canonical UUID.'],
  [{ templates: [{ ...row, created_at: 'yesterday' }] }, 'must be an ISO date/time.'],
])('a list that can’t be trusted: %#', async (reply, message) => {
  await expect(browseCommunityWorkflowTemplates(service(reply).api)).rejects.toThrow(message);
});

test('a draft goes to the moderators, each time as an action of its own', async () => {
  const { api, body } = service({ id: id('publication'), moderation_state: 'pending' });
  // At 130 characters the name is over the limit of the public alias: the alias is cut to 120,
  // while the template keeps its full name.
  const template = { ...draft, name: 'n'.repeat(130) };
  const published = await publishPersonalWorkflowTemplate({ api, template });
  await publishPersonalWorkflowTemplate({ api, template });
  expect(body()).toMatchObject({ publicAlias: 'n'.repeat(120), attestedRecipeFree: true });
  expect(published).toMatchObject({
    name: template.name,
    publicationStatus: 'pending_moderation',
    publicationId: id('publication'),
    serverTemplateVersionId: id(`workflow-template-version|${draft.id}|1`),
  });
  // Both calls send the same template, so only a fresh key for each call keeps the second from
  // looking like a repeat of the first.
  const [first, second] = api.mock.calls.map(([, options]) => options?.headers?.['Idempotency-Key']);
  expect(first).not.toBe(second);
});

// The first case fails because of the template's own status. In the second the status is right,
// but the reply says 'published' where a pending state is required.
test.each([
  ['not_requested', {}, 'Create and review a recipe-free publication draft'],
  ['draft_pending_moderation', { id: id('p'), moderation_state: 'published' }, 'not accepted into pending'],
] as const)('a template that is %s isn’t published by %j', async (publicationStatus, reply, message) => {
  const template = { ...draft, publicationStatus };
  const { api } = service(reply);
  await expect(publishPersonalWorkflowTemplate({ api, template })).rejects.toThrow(message);
});

test('a publication is withdrawn with a reason, and a report says no more than was written', async () => {
  const template = { ...draft, publicationId: id('publication') };
  const { api } = service({ moderation_state: 'withdrawn' });
  // `members` is spread last so that a case can override the publication id.
  const withdraw = (reason: string, members = {}) =>
    withdrawCommunityWorkflowTemplate({ api, template: { ...template, ...members }, reason });
  await expect(withdraw(' ')).rejects.toThrow('A withdrawal reason is required.');
  await expect(withdraw('Mistake', { publicationId: null })).rejects.toThrow('no connected publication');
  expect(await withdraw(' Mistake ')).toMatchObject({
    ...template,
    publicationStatus: 'withdrawn',
    updatedAt: expect.any(String),
  });
  await reportCommunityWorkflowTemplate({
    api,
    publicationId: id('publication'),
    reasonCode: 'spam',
    detail: ' ',
  });
  // Two calls are recorded although four were tried: the withdrawals without a reason or a
  // publication never reached the service. The reason is sent trimmed, and a blank detail is sent
  // as null.
  expect(api.mock.calls.map(([, options]) => options?.body)).toEqual([
    { reason: 'Mistake' },
    { reasonCode: 'spam', detail: null },
  ]);
});

/**
 * A partial record, hence the cast. It has no objective, so the installed template falls back to
 * 'custom', and its empty alias must not show up in the request.
 */
const offered = {
  name: 'Ladder',
  publicAlias: '',
  publicationId: id('publication'),
  structure: { steps },
} as unknown as CommunityWorkflowTemplateRecord;

test('a template of others becomes one’s own', async () => {
  const { api, body } = service({ templateId: id('copy'), templateVersionId: id('its version') });
  const installed = await installCommunityWorkflowTemplate({ api, accountId, record: offered });
  expect(body()).toEqual({ name: 'Ladder' });
  expect(installed).toMatchObject({
    id: id('copy'),
    serverTemplateVersionId: id('its version'),
    accountId,
    objective: 'custom',
    serverManaged: true,
    publicationId: null,
    publicationStatus: 'not_requested',
  });
  // Steps get new ids, so the copy doesn't share them with the template it came from.
  expect(installed.steps[0]!.id).not.toBe(steps[0]!.id);
});

// 'constructor' is a name that plain objects inherit, so a careless lookup of known strategies
// would find it. In the last case each step has 151 points, which is under 300, but together they
// make 302: the limit is for the whole template.
test.each([
  [{}, 'has no reusable workflow steps'],
  [{ steps: [] }, 'has no reusable workflow steps'],
  [{ steps: [{ ...steps[0], kind: 'telepathy' }] }, 'this version of the app doesn’t know'],
  [{ steps: [{ ...steps[0], testPoints: [null] }] }, 'this version of the app doesn’t know'],
  [
    { steps: [{ ...steps[0], analysisRule: { strategy: 'constructor' } }] },
    'this version of the app doesn’t know',
  ],
  [
    { steps: Array(2).fill({ ...steps[0], testPoints: Array(151).fill(steps[0]!.testPoints[0]) }) },
    'more than 300 test points',
  ],
])('what the phone can’t use isn’t installed: %#', async (structure, message) => {
  const { api } = service();
  const record = { ...offered, structure };
  await expect(installCommunityWorkflowTemplate({ api, accountId, record })).rejects.toThrow(message);
  // The structure has to be checked before the request, so that a refused template leaves no copy
  // on the service.
  expect(api).not.toHaveBeenCalled();
});
