import { expect, test } from 'vitest';
import { pointFields, RUN_DETAILS } from '../run-editor/run-fields';
import { requirePlace } from '../workbench/place';
import { hearOfPowder } from '../workbench/testing/hear-of-powder';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { runWordsDoubt } from './run-words';

test('what is written at a run is held to its rounds while it is typed, and a point’s notes to theirs', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  hearOfPowder(workbench, 'Harrier', 41.2);
  const askedOf = (text: string, { key } = RUN_DETAILS.notes) => {
    const at = requirePlace('run', workbench.place());
    return runWordsDoubt({ ...at, step: at.step! }, text, key)?.message;
  };
  const noteAt = (at: number) => pointFields(phone.run.results[at]!.id, at + 1).notes;
  expect(askedOf('loaded 44 gr')).toContain('“44 gr” is written here');
  expect(askedOf('Wind from the left, 600 m, a bit low')).toBeUndefined();
  expect(askedOf('took Harrier', noteAt(2))).toMatch(/41\.2 gr is published: do not load or fire 42 gr/);
  expect(askedOf('took Harrier', noteAt(0))).toBeUndefined();
});
