import { expect, test } from 'vitest';
import { startServerWithOwner } from '../../../../local-server/testing';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import { updateDevelopmentRun } from '../../model/runs/runs';
import { developedPhone } from '../../restore/testing/developed-phone';
import { syncedPhone } from '../testing/synced-phone';
import { MOST_COMMIT_BYTES } from './protocol';

const SAVES = 501;

test('a long day goes in as many commits as it takes, and only what is too large stays here', async () => {
  const server = await startServerWithOwner();
  const phone = await developedPhone(server);
  const { repository } = phone;
  const [run] = (await repository.loadSnapshot()).runs;
  const tooLarge = createDevelopmentEvidenceEnvelope({
    run: run!,
    kind: 'chronograph_import',
    payload: { sourceFileName: 'year.csv', text: 'x'.repeat(MOST_COMMIT_BYTES) },
  });
  await repository.saveEvidence(tooLarge);
  for (let save = 1; save <= SAVES; save += 1) {
    await repository.saveRun(updateDevelopmentRun(run!, { notes: `${save} ${'x'.repeat(1000)}` }));
  }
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
