/*
 * Checks from end to end how queued changes become commands, are cut into commits and are held
 * back one by one. Each test saves records in a phone's repository and syncs them with a local
 * server, then looks at what the phone reports as waiting and at what another phone of the same
 * owner gets. That other phone has to sync as well before it can show anything.
 */
import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../../local-server/testing';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRifleProjectileProfile } from '../../model/plans/workspace';
import { updateDevelopmentRun } from '../../model/runs/runs';
import { createRun, ladder, projectile, rifle } from '../../model/testing/plan-fixture';
import { developedPhone } from '../../restore/testing/developed-phone';
import { PULLED } from '../../store/tables/handle';
import { createReadyBundle } from '../../store/testing/ready-plan';
import { createPersonalWorkflowTemplate } from '../../templates/personal';
import { syncedPhone } from '../testing/synced-phone';
import { MOST_COMMIT_BYTES } from './protocol';

/**
 * One more than the 500 commands that a commit takes and the 500 changes that a sending round
 * looks at, so neither one commit nor one round can be enough.
 */
const SAVES = 501;

test('a long day goes in as many commits as it takes, and only what is too large stays here', async () => {
  const server = await startServerWithOwner();
  const phone = await developedPhone(server);
  const { repository } = phone;
  const [run] = (await repository.loadSnapshot()).runs;
  // The text alone has as many bytes as a whole commit may have, while a command gets 10,000
  // fewer, so no way of cutting the queue makes room for it.
  const tooLarge = createDevelopmentEvidenceEnvelope({
    run: run!,
    kind: 'chronograph_import',
    payload: { sourceFileName: 'year.csv', text: 'x'.repeat(MOST_COMMIT_BYTES) },
  });
  await repository.saveEvidence(tooLarge);
  for (let save = 1; save <= SAVES; save += 1) {
    await repository.saveRun(updateDevelopmentRun(run!, { notes: `${save} ${'x'.repeat(1000)}` }));
  }
  // Delivered counts settled changes, not commands, so commands that only tell what a save means
  // don't raise it above 501. The waiting list must hold exactly this one entry.
  expect(await phone.sync()).toMatchObject({
    delivered: SAVES,
    waiting: [expect.stringMatching(/^Development evidence “year.csv”: This metadata change exceeds/)],
  });
  const second = await syncedPhone(server);
  await second.sync();
  const { runs, evidence } = await second.repository.loadSnapshot();
  expect(runs).toEqual((await repository.loadSnapshot()).runs);
  expect(evidence.map(({ id }) => id)).not.toContain(tooLarge.id);
});

test('a plan from the browser that contradicts itself keeps its runs here, and nothing else', async () => {
  const server = await startServerWithOwner();
  const [phone, second] = [await syncedPhone(server), await syncedPhone(server)];
  const { repository, ownerUserId: accountId } = phone;
  const profile = createRifleProjectileProfile({ accountId, rifle, projectile });
  await repository.saveProfile(profile);
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  await repository.saveSafetyAcknowledgement(acknowledgement);
  const { plan, branch, revision } = createReadyBundle(profile, acknowledgement);
  const { factorDefinitionId } = revision.steps[0]!;
  // The second step takes over the factor id of the first, which is the contradiction: one
  // revision names the same factor twice.
  const steps = [revision.steps[0]!, { ...ladder(['41']), factorDefinitionId, order: 1 }];
  await repository.savePlan(plan, PULLED);
  await repository.saveBranch(branch, PULLED);
  await repository.saveRevision({ ...revision, steps }, PULLED);
  const run = createRun({ revision: { ...revision, steps }, acknowledgement });
  await repository.saveRun(run);
  // A second plan in the same workspace, saved behind the faulty run, shows whether the queue goes
  // on after a failure.
  const sound = createReadyBundle(profile, acknowledgement);
  await repository.savePlanBundle(sound);

  const reason = `Canonical revision ${revision.id} repeats factor identity ${factorDefinitionId}.`;
  expect((await phone.sync()).waiting).toEqual([`Development run “${run.label}”: ${reason}`]);
  expect(await repository.listOutstandingOutbox()).toMatchObject([{ entityId: run.id }]);
  await second.sync();
  expect((await second.repository.loadSnapshot()).revisions).toEqual([sound.revision]);
});

/** Two phones with the same new template, and two workspaces: the one with the smaller id first. */
async function templateOnTwoPhones() {
  const server = await startServerWithOwner();
  const phones = [await syncedPhone(server), await syncedPhone(server)] as const;
  const { ownerUserId: accountId } = phones[0];
  // The sort makes the order certain whatever ids the profiles get, since the tests rely on
  // knowing which one is smaller.
  const [smaller, larger] = ['rifle-1', 'rifle-2']
    .map((rifleId) =>
      createRifleProjectileProfile({
        accountId,
        rifle: { ...rifle, id: rifleId },
        projectile: { ...projectile, rifleId },
      }),
    )
    .sort((a, b) => (a.id < b.id ? -1 : 1));
  const template = createPersonalWorkflowTemplate({
    accountId,
    name: 'Mine',
    description: '',
    objective: 'hunting',
    steps: [ladder(['41'])],
  });
  for (const { repository } of phones) await repository.saveTemplate(template);
  return { phones, smaller: smaller!, larger: larger! };
}

test('a template goes with any workspace that the server knows, and is named while there is none', async () => {
  const { phones, smaller, larger } = await templateOnTwoPhones();
  const [first, second] = phones;
  const { repository } = first;
  // The workspace with the smaller id is the one that can't go, so a choice that simply took the
  // first id would keep the template waiting even after the other is saved.
  await repository.saveProfile({ ...smaller, rifle: { ...smaller.rifle, calibre: null } });
  expect((await first.sync()).waiting).toEqual([
    'Workflow template “Mine”: Personal workflow templates need one reconciled owner scope before normalized sync.',
  ]);
  await repository.saveProfile(larger);
  expect((await first.sync()).waiting).toEqual([]);
  await second.sync();
  expect((await second.repository.loadSnapshot()).templates).toHaveLength(1);
});

test('a template that two phones tell of with different workspaces is one', async () => {
  const { phones, smaller, larger } = await templateOnTwoPhones();
  const [first, second] = phones;
  await first.repository.saveProfile(larger);
  await second.repository.saveProfile(smaller);
  // The first phone goes again at the end because only then can it read what the second one sent.
  for (const phone of [first, second, first]) expect((await phone.sync()).waiting).toEqual([]);
  for (const { repository } of phones) {
    expect(await repository.listOutstandingOutbox()).toEqual([]);
    expect((await repository.loadSnapshot()).templates).toHaveLength(1);
  }
  // Each phone queued its own save, yet the server's history may hold the creating command just
  // once.
  const history = JSON.stringify(await first.api('/v1/load-development/sync/pull?cursor=0&limit=200'));
  expect(history.match(/"create_workflow_template_version"/g)).toHaveLength(1);
});
