import { expect, test } from 'vitest';
import { ofRun } from '../run-editor/fields';
import { pointFields, RUN_DETAILS } from '../run-editor/run-fields';
import { requirePlace } from '../workbench/place';
import { hearOfPowder } from '../workbench/testing/hear-of-powder';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { runWordsDoubt } from './run-words';

async function openedRun() {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  const { do: does, place, isStoodBy } = workbench;
  hearOfPowder(workbench, 'Harrier', 41.2);
  const askedOf = (text: string, field = RUN_DETAILS.notes) => {
    const at = requirePlace('run', place());
    return runWordsDoubt({ ...at, step: at.step! }, text, ofRun(field), isStoodBy)?.message;
  };
  const noteAt = (at: number) => pointFields(phone.run.results[at]!.id, at + 1).notes;
  return { workbench, does, askedOf, noteAt };
}

test.each([
  'scale read 0.5 light',
  'wrong powder, dads tin',
  'a bit more powder in these',
  'used Zephyr here, the other was empty',
])('“%s” is asked about among the results as on a box, beside the charge of its rounds', async (words) => {
  const { askedOf, noteAt } = await openedRun();
  expect(askedOf(words, noteAt(0))).toMatch(/^Whatever is noted here: is it 41 gr \S+.* in each round\?$/);
  expect(askedOf(words)).toMatch(/is it 41 gr to 42 gr \S+.* in each round\?$/);
});

test.each([
  'Wind from the left, 600 m',
  'flyer, pulled shot 3',
  'a bit more wind, 0.5 low',
  'Geladen am Sonntag',
])('“%s” tells nothing of powder', async (words) => {
  const { askedOf, noteAt } = await openedRun();
  expect([askedOf(words), askedOf(words, noteAt(1))]).toEqual([undefined, undefined]);
});

test('results are held to the powder that their notes name, and nobody answers twice for one text', async () => {
  const { workbench, does, askedOf, noteAt } = await openedRun();
  expect(askedOf('took Harrier', noteAt(2))).toMatch(/41\.2 gr is published: do not load or fire 42 gr/);
  expect(askedOf('took Harrier', noteAt(0))).toMatch(/is it 41 gr/);

  const words = 'wrong tin';
  expect(askedOf(words, noteAt(0))).toBeDefined();
  await does.createBatches();
  await does.confirmBatch(workbench.getState().snapshot.developmentBatches[0]!.id, 5, words);
  expect(askedOf(words, noteAt(0))).toBeUndefined();
  workbench.standBy('other tin');
  expect(askedOf('other tin')).toBeUndefined();
});
