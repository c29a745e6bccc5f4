/*
 * Plays the sharing of templates through the API with two accounts of one server, an author and a
 * friend. Every test starts from published(), which commits a template, has it published and hands
 * back helpers bound to that publication. The first test follows it through listing, install and
 * withdrawal, the second through a report, and the third measures how much one author may share.
 */
import { expect, test } from 'vitest';
import { createDevelopmentId, isDevelopmentUuid } from '../../src/load-development/model/values/ids';
import { startServerWithOwner } from '../testing';
import { openBarePhone } from './testing';

const ROUTES = '/v1/load-development';

/** A template as a phone tells of it, with steps of so many characters. */
const templateOf = (characters: number) => ({
  id: createDevelopmentId('version'),
  templateId: createDevelopmentId('template'),
  version: 2,
  name: 'hunting workflow draft',
  structure: { objective: 'hunting', steps: characters > 0 ? ['o'.repeat(characters)] : [] },
  contentHash: 'a'.repeat(64),
  createdAt: '2026-05-01T06:00:00.000Z',
});

async function published() {
  const server = await startServerWithOwner();
  const author = await openBarePhone(server, server.owner);
  const friend = await openBarePhone(server, await server.addMember('friend@example.com'));
  const template = templateOf(0);
  // A fresh key goes out with every post, so when a second publish gives the same id, that comes
  // from the route's own derivation and not from a replayed request.
  const post = ({ api }: typeof author, path: string, body: object = {}) =>
    api(ROUTES + path, {
      method: 'POST',
      headers: { 'Idempotency-Key': createDevelopmentId('key') },
      body,
    }) as Promise<Record<string, string>>;
  const publishAs = ({ id }: typeof template, members: object = {}) =>
    post(author, `/templates/${id}/publications`, {
      publicAlias: 'For the hunt',
      description: 'Two groups',
      attestedRecipeFree: true,
      ...members,
    });
  const publish = (members?: object) => publishAs(template, members);
  // The order matters: before the commit the author's log holds no such version, so publishing
  // ends in 404. After it, the missing attestation is what gives 400.
  await expect(publish()).rejects.toMatchObject({ status: 404 });
  await author.commit(author.command('create_workflow_template_version', { id: template.id, template }));
  await expect(publish({ attestedRecipeFree: false })).rejects.toMatchObject({ status: 400 });
  const publication = await publish();
  expect(publication).toEqual({ id: expect.any(String), moderation_state: 'pending' });

  const listed = async () => {
    const reply = await friend.api(`${ROUTES}/templates?kind=all&limit=100&offset=0`);
    return (reply as { templates: object[] }).templates;
  };
  const act = (who: typeof author, action: string, body?: object) =>
    post(who, `/template-publications/${publication.id}/${action}`, body);
  return { author, friend, template, publication, publish, publishAs, listed, act };
}

test('a published template is installed by others, until its author withdraws it', async () => {
  const { author, friend, template, publication, publish, listed, act } = await published();
  expect(await publish()).toEqual(publication);
  expect(await listed()).toEqual([
    {
      template_id: template.templateId,
      template_version_id: template.id,
      template_kind: 'community',
      name: template.name,
      version_number: 2,
      structure: template.structure,
      checksum: template.contentHash,
      created_at: template.createdAt,
      publication_id: publication.id,
      public_alias: 'For the hunt',
      description: 'Two groups',
      published_at: expect.any(String),
    },
  ]);
  const { templateId, templateVersionId } = await act(friend, 'install', { name: 'For the hunt' });
  expect([templateId, templateVersionId].every(isDevelopmentUuid)).toBe(true);
  // Four different ids prove that the installed copy shares none with the original.
  expect(new Set([templateId, templateVersionId, template.id, template.templateId]).size).toBe(4);

  // The friend can see the publication, yet withdrawing looks for a row of the caller's own
  // account, hence 404.
  await expect(act(friend, 'withdraw')).rejects.toMatchObject({ status: 404 });
  expect(await act(author, 'withdraw', { reason: 'Better one' })).toMatchObject({
    moderation_state: 'withdrawn',
  });
  expect(await listed()).toEqual([]);
  await expect(act(friend, 'install')).rejects.toMatchObject({ status: 404 });
});

test('a reported template is shown to nobody, also when it is published again', async () => {
  const { friend, publish, listed, act } = await published();
  await act(friend, 'reports', { reasonCode: 'recipe_data', detail: null });
  // Publishing again clears a withdrawal but leaves the report in its row, so the list stays
  // empty.
  await publish();
  expect(await listed()).toEqual([]);
});

test('nobody makes the list of all long', async () => {
  const { author, publishAs } = await published();
  const long = templateOf(100_000);
  // Each listing takes a little over 90,000 characters. Beside the tiny one from published(),
  // three come to some 270,000 of the 300,000 allowed, and a fourth would make more than 360,000.
  const [last, ...short] = Array.from({ length: 4 }, () => templateOf(90_000));
  for (const template of [long, last!, ...short]) {
    await author.commit(author.command('create_workflow_template_version', { id: template.id, template }));
  }
  // The step alone has 100,000 characters, so the JSON around it pushes the structure past the
  // limit.
  await expect(publishAs(long)).rejects.toThrow('too long to be published');
  for (const template of short) await publishAs(template);
  // Publishing a shared one again must pass, because its old listing isn't counted beside the new
  // one.
  await publishAs(short[0]!);
  await expect(publishAs(last!)).rejects.toThrow('Withdraw one of them first');
});
