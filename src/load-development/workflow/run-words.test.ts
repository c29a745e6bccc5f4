/*
 * Checks what is asked about a note or a held charge while it is typed, and against which rounds
 * the words are held. Each test starts a phone with one run, takes the place from the workbench
 * and passes it on with a text and often the key of a field. Where an answer is followed up, its
 * text is entered into the field it names, withEntries makes a run of that, and the same words are
 * asked about again. What the workbench is to hear comes before the place that the questions use
 * is taken.
 */
import { expect, test } from 'vitest';
import { NOT_KNOWN } from '../../records/charges/held-rounds';
import { roundCharges } from '../model/plans/round-charge';
import { bulletOf } from '../model/plans/workspace';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import { openedContent, withEntries } from '../run-editor/draft';
import { batchField, batchKey, type EditorField, fieldDoubt, ofRun } from '../run-editor/fields';
import { pointFields, RUN_DETAILS, type RunField } from '../run-editor/run-fields';
import { requirePlace } from '../workbench/place';
import { hearOfPowder } from '../workbench/testing/hear-of-powder';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { askedOfNote, countedBesideWords, runWordsDoubt } from './run-words';

// A weight in the note that differs from the plan brings up a doubt whose first answer fills in
// what the rounds hold. Once that is in the run, the same words agree with it and the question is
// gone.
test('whoever writes what the scale has shown can say that these rounds held it, and isn’t asked once more', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  const at = requirePlace('run', workbench.place());
  const { notes } = pointFields(phone.run.results[1]!.id, 2);
  // The run is a parameter so that one text can be asked about twice: beside the run as planned,
  // and beside the one with the answer entered.
  const asked = (text: string, run: DevelopmentRun = at.run) =>
    runWordsDoubt({ ...at, step: at.step!, run }, text, notes.key);
  // 41.5 gr are planned, and 42.5 gr are published.
  for (const [text, label] of [
    ['was 42.2 gr on the scale', 'THEY HOLD 42.2 GR'],
    ['was 42.9 on the scale', 'THEY HOLD 42.9 GR'],
    // Until they are weighed, any of them may have the most.
    ['41,9 bis 42,9 gestreut', 'THEY HOLD 42.9 GR'],
  ] as const) {
    const doubt = asked(text)!;
    expect([doubt.kept, doubt.answers?.[0]?.label]).toEqual(['THE CHARGE IS 41.5 GR', label]);
    const { field, text: entered } = doubt.answers![0]!.into![0]!;
    // Opened afresh from the untouched run for every text, so that the weight entered for one note
    // doesn't quieten the next.
    const opened = openedContent(at.run, [], null);
    const weighed = withEntries((field as EditorField).enter(entered!)(opened));
    expect(asked(text, weighed)).toBeUndefined();
    // The entry settles only what it covers: 43.8 gr is more than the 42.2 or 42.9 gr just
    // entered, so it is asked about again.
    expect(asked('some had 43.8 gr', weighed)).toBeDefined();
  }
});

test('what came on top of several charges is another one in each box, and no answer names one for all', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  const at = requirePlace('run', workbench.place());
  const heldBy = (note: string, pointId?: string) =>
    askedOfNote({ ...at, step: at.step! }, note, pointId)?.held;
  const words = 'scale read 2.5 gr low for all of these';
  // An empty object isn't the same as undefined here: the words do tell of another charge, but 2.5
  // gr on top gives a different sum at each point. With a point named there is one sum, 43.5 gr,
  // which is 2.5 more than 41.
  expect(heldBy(words)).toEqual({});
  expect(heldBy(words, at.run.results[0]!.testPointId)).toEqual({ heldGrains: 43.5 });
  expect(heldBy('really 43.8 gr')).toEqual({ heldGrains: 43.8 });
});

test('rounds out of another box of the cabinet may hold what that does', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  const { projectile } = requirePlace('run', workbench.place()).profile;
  // It has the bullet of this very profile, and the answer expected for it names a charge alone.
  const hot = { name: 'T442', powder: 'N 150', held: 44.2, ...bulletOf(projectile) };
  // Stands in for the cabinet: a text with T442 in it finds this box, and one that names D1 finds
  // none, so nothing is held there.
  workbench.hear({ roundsNamed: () => (words) => (words.includes(hot.name) ? [hot] : []) });
  const at = requirePlace('run', workbench.place());
  const pointId = at.run.results[0]!.testPointId;
  const heldBy = (note: string) => askedOfNote({ ...at, step: at.step! }, note, pointId)?.held;
  expect(heldBy('5 rounds out of box T442')).toEqual({ heldGrains: 44.2 });
  expect(heldBy('5 rounds out of box D1')).toBeUndefined();
});

test('notes on all boxes stand beside what these count as, for as long as that is known of one of them', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  const { revision, step, run } = requirePlace('run', workbench.place());
  // Takes the indexes of the points whose charge is not known. The others get null, which leaves
  // them at their planned charge.
  const counted = (...unknown: number[]) => {
    // A note on the whole run tells only of points that have rounds. No boxes are opened here, so
    // each point is given one fired shot.
    const results = run.results.map(
      (result, i): DevelopmentPointResult => ({
        ...result,
        actualShotsFired: 1,
        heldGrains: unknown.includes(i) ? NOT_KNOWN : null,
      }),
    );
    const opened = openedContent({ ...run, results }, [], null);
    return countedBesideWords(roundCharges(revision, step!), opened, RUN_DETAILS.notes.key);
  };
  // The range starts at 41.5 gr, the charge of the second point, since the first is unknown. Its
  // id is listed all the same, because the note stands beside its rounds too.
  expect(counted(0)).toMatchObject({
    message: expect.stringMatching(/^These boxes count as 41\.5 gr to .* 42\.5 gr is the most/),
    pointIds: run.results.map(({ testPointId }) => testPointId),
  });
  // With all three unknown there is no charge left to state, so nothing stands beside the note.
  expect(counted(0, 1, 2)).toBeUndefined();
});

test('whoever writes that another powder was in the bottle can say so of the rounds there', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  hearOfPowder(workbench, 'Harrier', 40.5);
  const at = requirePlace('run', workbench.place());
  const opened = openedContent(at.run, [], null);
  const text = 'the bottle had been refilled with Harrier';
  const { notes } = pointFields(at.run.results[1]!.id, 2);
  const asked = (run = at.run) => runWordsDoubt({ ...at, step: at.step!, run }, text, notes.key);
  const [answer] = asked()!.answers!;
  expect(answer).toMatchObject({ label: 'THEY HOLD HARRIER' });
  const [{ field, text: name }] = answer!.into as [{ field: EditorField; text: string }];
  const run = withEntries(field.enter(name)(opened));
  // The answer goes to the point whose note was typed, and leaves its neighbours without a powder
  // of their own.
  expect(run.results.map(({ heldPowder }) => heldPowder)).toEqual([undefined, 'Harrier', undefined]);
  expect(asked(run)).toBeUndefined();
});

test('what is written at a point is held to its rounds while it is typed', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  hearOfPowder(workbench, 'Harrier', 41.2);
  // Takes the place anew for each question and gives the message alone, which is undefined where
  // nothing is asked.
  const askedOf = (text: string, { key }: RunField) => {
    const at = requirePlace('run', workbench.place());
    return runWordsDoubt({ ...at, step: at.step! }, text, key)?.message;
  };
  const noteAt = (at: number) => pointFields(phone.run.results[at]!.id, at + 1).notes;
  expect(askedOf('loaded 44 gr', noteAt(0))).toContain('“44 gr” is written here');
  expect(askedOf('Wind from the left, 600 m, a bit low', noteAt(0))).toBeUndefined();
  // The same words are judged by the charge at their point: 42 gr at the third is above the 41.2
  // gr heard for Harrier, while the first stays below it and isn't asked about.
  expect(askedOf('took Harrier', noteAt(2))).toMatch(/41\.2 gr is published: do not load or fire 42 gr/);
  expect(askedOf('took Harrier', noteAt(0))).toBeUndefined();
});

test('what is noted at a box is asked about before anybody confirms it', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  await workbench.do.createBatches();
  const at = requirePlace('run', workbench.place());
  const batches = at.snapshot.developmentBatches.filter(({ runId }) => runId === at.run.id);
  const box = batches.find(({ testPointId }) => testPointId === at.run.results[1]!.testPointId)!;
  const field = batchField(box.id, 'notes', { label: 'Notes' });
  // Goes through fieldDoubt as the form does, with the text already entered in the box. The key of
  // the box's notes then leads runWordsDoubt to the test point the box belongs to.
  const askedOf = (text: string) => {
    const content = field.enter(text)(openedContent(at.run, batches, null));
    return fieldDoubt(field, content, (words, { key }) =>
      runWordsDoubt({ ...at, step: at.step! }, words, key),
    );
  };
  // Three answers have to be there, in this order; the empty object lets the last one be whatever
  // it is.
  expect(askedOf('weighs 42.9 gr')).toMatchObject({
    message: expect.stringContaining('“42.9 gr” is written here, and 42.5 gr is the most'),
    answers: [{ label: 'THEY HOLD 42.9 GR' }, { label: 'SOME HOLD 42.9 GR' }, {}],
  });
  expect(askedOf('weighs 41.5 gr')).toBeUndefined();
  // Whoever opens another jar writes its name, perhaps in short, where the lot is asked for.
  const opened = openedContent(at.run, batches, null);
  const counted = (['notes', 'powderLot', 'actualRoundsLoaded'] as const).map(
    (each) =>
      countedBesideWords(roundCharges(at.revision, at.step!), opened, batchKey(box.id, each))?.pointIds,
  );
  // Notes and powder lot may tell what is in the box, so both give its point. A number of rounds
  // tells nothing of that.
  expect(counted).toEqual([[box.testPointId], [box.testPointId], undefined]);
});

// 41.5 gr are planned: that they hold another charge is what the field is for.
test.each([
  ['2.75', /Grams\?$/],
  ['14.2', /far less than the published maximum/],
  ['42.2', null],
  ['43', null],
  ['40.9', null],
])(
  'a charge that rounds turned out to hold is asked about only where it looks like a slip: %s',
  async (typed, asked) => {
    const phone = await phoneWithRun();
    const workbench = await phone.start();
    const at = requirePlace('run', workbench.place());
    const field = ofRun(pointFields(phone.run.results[1]!.id, 2).charge);
    const content = field.enter(typed)(openedContent(at.run, [], null));
    // The typed charge is already in this run. heldDoubt therefore takes it out of the point again
    // before it compares, or the entry would be measured against itself.
    const besidePlan = (text: string, { key }: EditorField) =>
      runWordsDoubt({ ...at, step: at.step!, run: withEntries(content) }, text, key);
    // 2.75 g would be about 42.4 gr, hence the question about grams. 43 gr passes although it is
    // above both the plan and the published 42.5 gr: here only a likely slip counts.
    const message = fieldDoubt(field, content, besidePlan)?.message;
    if (asked) expect(message).toMatch(asked);
    else expect(message).toBeUndefined();
  },
);
