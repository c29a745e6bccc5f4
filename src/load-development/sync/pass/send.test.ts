/*
 * Checks what sending does when a commit can't be taken: the change to blame is searched out by
 * halving, named and set aside, and the rest still goes. A wrapped server refuses commits that
 * contain a chosen word and counts its refusals, so the tests can also limit how often it is
 * asked. The size limits are tried against the plain local server.
 */
import { expect, test } from 'vitest';
import { rolledBack } from '../../../../local-server/load-development/commits';
import { startServerWithOwner } from '../../../../local-server/testing';
import { createDevelopmentPlan } from '../../model/plans/plans';
import { updateDevelopmentRun } from '../../model/runs/runs';
import { developedPhone } from '../../restore/testing/developed-phone';
import { syncedPhone } from '../testing/synced-phone';
import { MOST_COMMIT_BYTES } from './protocol';

/** A server that takes no commit in which this word stands, and the phone of its owner. */
async function refusingServer(word: string) {
  const given = await startServerWithOwner();
  const { request } = given.server;
  let refusals = 0;
  const server = {
    ...given,
    server: {
      ...given.server,
      // Reads, and commits without the word, pass through to the wrapped server, so a smaller
      // commit that leaves out the faulty change does get in.
      async request(address: string, init?: RequestInit): Promise<Response> {
        if (!address.endsWith('/sync/commit') || !String(init?.body).includes(word)) {
          return request(address, init);
        }
        refusals += 1;
        const key = new Headers(init?.headers).get('Idempotency-Key') ?? '';
        return Response.json({ detail: 'This text is not allowed.', ...rolledBack(key) }, { status: 400 });
      },
    },
  };
  const phone = await developedPhone(server);
  const [run] = (await phone.repository.loadSnapshot()).runs;
  return { server, phone, run: run!, refusals: () => refusals };
}

const titlesOn = async ({ repository }: Awaited<ReturnType<typeof syncedPhone>>) =>
  (await repository.loadSnapshot()).plans.map(({ title }) => title).sort();

test('a record that the server refuses is named, and keeps no other from it', async () => {
  const { server, phone, run, refusals } = await refusingServer('Verboten');
  const { repository } = phone;
  const [profile] = (await repository.loadSnapshot()).profiles;
  const plan = (title: string) =>
    repository.savePlanBundle(createDevelopmentPlan({ profile: profile!, title }));
  await plan('Before');
  // All thirty saves are versions of one run, so a single waiting entry has to stand for them, at
  // fewer refusals than there are saves.
  for (let save = 1; save <= 30; save += 1) {
    await repository.saveRun(updateDevelopmentRun(run, { notes: `Verboten ${save}` }));
  }
  await plan('After');
  const waiting = [`Development run “${run.label}”: This text is not allowed.`];
  expect(await phone.sync()).toMatchObject({ waiting });
  expect(refusals()).toBeLessThan(15);
  const second = await syncedPhone(server);
  await second.sync();
  expect(await titlesOn(second)).toEqual(await titlesOn(phone));

  // The refused change still has its hour to wait, but this later save of the same run has none,
  // and the older one is withdrawn as overtaken.
  await repository.saveRun(updateDevelopmentRun(run, { notes: 'Gusts' }));
  expect(await phone.sync()).toMatchObject({ waiting: [] });
  expect(await repository.listOutstandingOutbox()).toEqual([]);
  await second.sync();
  expect((await second.repository.loadSnapshot()).runs).toMatchObject([{ notes: 'Gusts' }]);
});

test('many refused records are found pass by pass, and what stands behind them goes', async () => {
  const { server, phone, refusals } = await refusingServer('Verboten');
  const { profiles, plans } = await phone.repository.loadSnapshot();
  const save = async (title: string) => {
    const { plan } = createDevelopmentPlan({ profile: profiles[0]!, title });
    await phone.repository.savePlan({ ...plans[0]!, ...plan });
  };
  // Five more than the ten refusals after which a pass stops sending, so the plan behind them has
  // to wait for the second pass.
  for (let i = 0; i < 15; i += 1) await save(`Verboten ${i}`);
  await save('Behind them');
  await phone.sync();
  // Halving sixteen changes goes through 16, 8, 4, 2 and 1, which is five refusals for one find;
  // ten finds make about fifty.
  expect(refusals()).toBeLessThan(100);
  // The app has ended in between.
  const again = await syncedPhone(server, phone.database, phone.secureStore);
  // Ten of these come from the reasons kept with the queued changes, and five are found in this
  // pass.
  expect((await again.sync()).waiting).toHaveLength(15);
  const asked = refusals();
  await again.sync();
  expect(refusals()).toBe(asked);
  const second = await syncedPhone(server);
  await second.sync();
  expect(await titlesOn(second)).toContain('Behind them');
});

test('a run that was too large once is in step again after it was shortened', async () => {
  const phone = await developedPhone(await startServerWithOwner());
  const { repository } = phone;
  const [run] = (await repository.loadSnapshot()).runs;
  // This version never reaches the server: building the queue fails on its size, and the shorter
  // save below lets its entry be withdrawn.
  await repository.saveRun(updateDevelopmentRun(run!, { notes: 'x'.repeat(MOST_COMMIT_BYTES) }));
  expect((await phone.sync()).waiting).toEqual([expect.stringMatching(/“.+”: This metadata .* Shorten its/)]);
  await repository.saveRun(updateDevelopmentRun(run!, { notes: 'Short' }));
  expect((await phone.sync()).waiting).toEqual([]);
  expect(await repository.listOutstandingOutbox()).toEqual([]);
});

test('changes of many plans go, though a commit also names the version of each', async () => {
  const phone = await developedPhone(await startServerWithOwner());
  const { repository } = phone;
  const { profiles, plans } = await repository.loadSnapshot();
  const customObjective = 'x'.repeat(700);
  // Cutting counts only the bytes of the commands and leaves 10,000 for the rest; shared by 250
  // plans, that is 40 bytes each for naming a version. A body that turns out too large is halved
  // like a refused commit.
  for (let i = 0; i < 250; i += 1) {
    const { plan } = createDevelopmentPlan({ profile: profiles[0]!, title: `Plan ${i}` });
    await repository.savePlan({ ...plans[0]!, ...plan, customObjective });
  }
  await phone.sync();
  expect(await repository.listOutstandingOutbox()).toEqual([]);
});
