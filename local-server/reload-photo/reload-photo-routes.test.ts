/*
 * Sends the sample photo and an unknown one to the reading route. It also checks that the prepared
 * values agree with each other, since they are written by hand.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { startServerWithOwner } from '../testing';

test('reads the sample photo, and says that it can read no other', async () => {
  const { ask, owner } = await startServerWithOwner();
  const read = async (photo: Buffer) => {
    const image = { base64: photo.toString('base64') };
    return (await ask('POST /beta/reload-photo/extract', { image }, owner)).body;
  };
  const sample = readFileSync(new URL('../../samples/reloading-form.jpg', import.meta.url));
  // The keys are indexes: row 3 is round 4, and its cell 2 is the case weight that couldn't be
  // read.
  expect(await read(sample)).toMatchObject({
    observedTemplateHash: 'QNR1|0TJKS4J|1',
    rows: { length: 5, 3: { roundNumber: '4', cells: { 2: { columnId: 'case_weight', rawText: null } } } },
  });
  // Whoever tries the app with it must not learn that its warnings mean nothing.
  const { rows } = (await read(sample)) as { rows: { cells: { columnId: string; rawText: string }[] }[] };
  for (const { cells } of rows) {
    const { case_weight, finished_round_weight, powder_charge } = Object.fromEntries(
      cells.map(({ columnId, rawText }) => [columnId, Number(rawText)]),
    );
    // The parts must add up to the finished round. In round 1, 351.4 - 165.2 - 140 - 5 - 41.5
    // leaves -0.3, which is within 1.
    const [bullet, primer] = [140, 5];
    // The unread weight is null, which `Number` turns into 0, so round 4 is left out.
    if (case_weight)
      expect(Math.abs(finished_round_weight! - case_weight - bullet - primer - powder_charge!)).toBeLessThan(
        1,
      );
  }
  expect(await read(Buffer.from('another'))).toMatchObject({
    detail: expect.stringContaining('no image recognition'),
  });
});
