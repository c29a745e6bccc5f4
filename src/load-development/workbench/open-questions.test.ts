/*
 * Follows questions about charges and powders from the moment they are shown to what is stored
 * after the answer. Each test starts a workbench on a phone with a run and plays its owner in two
 * ways: the dialogs' show presses a button, and saysOfRounds answers the inquiry into what rounds
 * hold, which appears in the workbench's state. Some tests change the published maximum while a
 * question stands open. What counts in the end is the saved run, the questions that were
 * collected, and whether the save succeeded.
 */
import { expect, test } from 'vitest';
import { SOMETHING_ELSE } from '../../records/charges/counted-as';
import { heldAnswers } from '../../records/charges/held-rounds';
import { resolveAcceptedLoad } from '../model/accepted-load/accepted-load';
import { standingSelection } from '../model/analysis/decisions';
import { withHeld } from '../model/runs/held-charge';
import { updateDevelopmentPointResult } from '../model/runs/runs';
import { importedShot } from '../model/runs/shot-with-velocity';
import { notToFire } from '../workflow/loaded-boxes';
import { requirePlace } from './place';
import { SCOPE_ROUTE } from './route/route';
import { hearOfPowder } from './testing/hear-of-powder';
import { phoneWithRun } from './testing/phone-with-run';
import { saysYes } from './testing/says-yes';
import type { Workbench } from './workbench';
import { requireDone, SaidNo } from './writes/require-done';

/** Answers what rounds hold with this button, for some of the test points that are asked about. */
const saysOfRounds = (
  workbench: Workbench,
  label: string,
  chosen = (among: readonly string[]): readonly string[] => among,
) =>
  workbench.subscribe(({ asksHeld }) => {
    // The listener hears of other changes to the state, too, and most tests press a dialog's
    // button before this question appears.
    if (!asksHeld) return;
    // The answers on offer depend on what was written, so the label must be among them. If it
    // isn't, this throws instead of quietly choosing another one.
    const { member, value } = heldAnswers(asksHeld.perhaps).find((answer) => answer.label === label)!;
    // The member is the field of the result that gets the value, such as heldGrains with 43.8. By
    // default the answer goes for all the points that were asked about.
    asksHeld.answer({ held: { [member]: value }, pointIds: chosen(asksHeld.among) });
  });

/** A phone whose owner says yes to each question; `meanwhile` happens while the first one stands open. */
async function askedPhone(meanwhile: (workbench: Workbench) => void) {
  const asked: string[] = [];
  const phone = await phoneWithRun();
  const workbench: Workbench = await phone.start({
    show(question) {
      asked.push(`${question.title} ${question.message}`);
      // Runs after the first question was noted and before it is answered, so the yes is given to
      // a text that is already out of date. Later questions don't set it off again.
      if (asked.length === 1) meanwhile(workbench);
      saysYes.show(question);
    },
  });
  return { workbench, asked };
}

test('a box is judged by what is published when its owner answers, whatever the question says that stood open', async () => {
  // The box has 42 gr, which is fine while 42.5 is published and too much once 41.2 is heard. The
  // first yes therefore can't settle the matter, and further questions give the new figure.
  const { workbench, asked } = await askedPhone((bench) => hearOfPowder(bench, 'N 150', 41.2));
  await workbench.do.createBatches();
  const { snapshot, step } = requirePlace('run', workbench.place());
  const [, , hottest] = step!.testPoints;
  const box = snapshot.developmentBatches.find(({ testPointId }) => testPointId === hottest!.id)!;
  // The 42.6 gr in the notes is above 42.5, which is what raises a question before the lower
  // maximum is known.
  expect(await workbench.do.confirmBatch(box.id, 5, 'dropped 42.6 gr once, trickled back', '')).toBe(true);
  expect(asked).toEqual([
    expect.stringContaining('42.5 gr is the most that is published'),
    expect.stringContaining('By now 41.2 gr is the most that is published'),
    expect.stringContaining('41.2 gr is the most that is published'),
  ]);
});

test('whoever says no is told that nothing was saved, and that is no failure', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start({ show: ({ buttons = [] }) => buttons[0]!.onPress?.() });
  await workbench.do.createBatches();
  // 40 gr is below even the lightest point with 41 gr, so it doesn't matter which box comes first.
  // The boxes are made before that, while nothing stands in their way.
  hearOfPowder(workbench, 'N 150', 40);
  const [box] = workbench.getState().snapshot.developmentBatches;
  const confirmed = workbench.do.confirmBatch(box!.id, 5, '', '');
  // A no ends in SaidNo, an error of its own kind, while the state shows neither a problem nor a
  // readback. A caller can thus tell it from a save that failed.
  await expect(requireDone(workbench, confirmed)).rejects.toThrow(SaidNo);
  expect(workbench.getState()).toMatchObject({ problem: '', readback: null });
});

test('limits are said to hold for what they are when their owner answers', async () => {
  const { workbench, asked } = await askedPhone((bench) => hearOfPowder(bench, 'Harrier 4', 41.2));
  // Says that the two names mean one powder. Only through this does the 41.2 gr that is heard for
  // “Harrier 4” lower the limit of a plan with N 150 from 42.5 while the first question is open.
  workbench.hear({ powders: [['Harrier 4', 'N 150']] });
  expect(await workbench.do.keepLimits()).toBe(true);
  expect(asked).toEqual([expect.stringContaining('up to 42.5 gr'), expect.stringContaining('up to 41.2 gr')]);
});

test('a lot that is called like another powder is asked about once, and a charge behind its name all the same', async () => {
  const { workbench, asked } = await askedPhone(() => {});
  hearOfPowder(workbench, 'Harrier', 41.2);
  await workbench.do.createBatches();
  const { snapshot, step } = requirePlace('run', workbench.place());
  // Leaves out the point with 41 gr, which is below Harrier's 41.2 gr. The other two, with 41.5
  // and 42 gr, are above it, so the name of the lot matters for them.
  const hot = step!.testPoints.slice(1);
  const boxes = snapshot.developmentBatches.filter((box) => hot.some(({ id }) => id === box.testPointId));
  expect(await workbench.do.confirmBatch(boxes[0]!.id, 5, '', 'Harrier')).toBe(true);
  expect(asked).toEqual([expect.stringMatching(/^Is “Harrier” a lot of .* no more than 41.2 gr/)]);
  // The name alone was answered at the first box, but this lot also holds a charge. 44 gr has to
  // be asked about however familiar the name in front of it is.
  expect(await workbench.do.confirmBatch(boxes[1]!.id, 5, '', 'Harrier 44 gr')).toBe(true);
  expect(asked.slice(1).join()).toContain('“44 gr” is written here');
});

test('rounds of another powder than planned are recorded as that, and then held to its maximum', async () => {
  const asked: string[] = [];
  const phone = await phoneWithRun();
  const workbench: Workbench = await phone.start({
    show({ title, buttons = [] }) {
      asked.push(title);
      // Chooses “something else” where it is offered and the last button otherwise. The first
      // leads on to what the rounds hold, the second agrees to the question that follows.
      (buttons.find(({ label }) => label === SOMETHING_ELSE) ?? buttons.at(-1))!.onPress?.();
    },
  });
  // Has to listen before the box is confirmed, as that save waits for the answer about the rounds.
  saysOfRounds(workbench, 'THEY HOLD HARRIER');
  hearOfPowder(workbench, 'Harrier', 40.5);
  await workbench.do.createBatches();
  const { snapshot, step } = requirePlace('run', workbench.place());
  const box = snapshot.developmentBatches.find(({ testPointId }) => testPointId === step!.testPoints[0]!.id);
  expect(await workbench.do.confirmBatch(box!.id, 5, '', 'Harrier')).toBe(true);
  // Once the rounds are recorded as Harrier, their 41 gr is held against 40.5 instead of the
  // planned powder's maximum, which brings the second question.
  expect(asked).toEqual(['Is “Harrier” a lot of N 150?', 'Were these rounds loaded with 41 gr Harrier?']);
  const { run } = requirePlace('run', workbench.place());
  expect(run.results.map(({ heldPowder }) => heldPowder)).toEqual(['Harrier', undefined, undefined]);
});

// Each row gives the notes, the answer and what is to be stored. If some rounds hold another
// powder, the point as a whole isn't recorded as that powder: grainsOfSome becomes “not known”
// instead.
test.each([
  ['2 and 3 really had 43.8 gr', 'THEY HOLD 43.8 GR', { heldGrains: 43.8 }],
  ['2 and 3 really had 43.8 gr', 'SOME HOLD 43.8 GR', { grainsOfSome: 43.8 }],
  ['double charge in 2 and 3', 'NOBODY KNOWS WHAT THEY HOLD', { heldGrains: 'not known' }],
  ['2 and 3 were filled with Harrier', 'THEY HOLD HARRIER', { heldPowder: 'Harrier' }],
  ['two each were filled with Harrier', 'SOME HOLD HARRIER', { grainsOfSome: 'not known' }],
])(
  'what is written of a whole run is said of the rounds that hold it: “%s”, %s',
  async (notes, label, held) => {
    const asked: string[] = [];
    const phone = await phoneWithRun();
    const workbench: Workbench = await phone.start({
      show({ title, buttons = [] }) {
        asked.push(title);
        buttons.find((button) => button.label === SOMETHING_ELSE)!.onPress!();
      },
    });
    hearOfPowder(workbench, 'Harrier', 40.5);
    // The notes are about the whole run, so all its points are asked about. The first is left out
    // of the answer and must stay as it was.
    saysOfRounds(workbench, label, (among) => among.slice(1));
    expect(await workbench.do.saveRun((run) => ({ ...run, notes }))).toBe(true);
    expect(asked).toEqual(['Keep these words?']);
    const place = requirePlace('run', workbench.place());
    expect(place.run).toMatchObject({ notes, results: [{}, held, held] });
    // The empty object above matches any result, so it takes this line to show that the first
    // point didn't get the answer as well.
    expect(place.run.results[0]).not.toMatchObject(held);
    // Nobody may fire them, and each box says so.
    expect(Object.keys(notToFire(place, place.step!, place.run))).toEqual(
      place.step!.testPoints.slice(1).map(({ id }) => id),
    );
  },
);

// The point starts out with some rounds of 43.8 gr. To call all of them 43.2 would lower that, so
// it takes a yes; with a no the save fails and 43.8 stays. Saying that some hold 43.2 keeps the
// higher 43.8 without asking, and “not known” takes nothing back either.
test.each([
  ['THEY HOLD 43.2 GR', 'THEY HOLD UP TO 43.8 GR', false, { grainsOfSome: 43.8 }],
  ['THEY HOLD 43.2 GR', 'YES, 43.2 GR N 150', true, { heldGrains: 43.2, grainsOfSome: null }],
  ['SOME HOLD 43.2 GR', undefined, true, { grainsOfSome: 43.8 }],
  ['NOBODY KNOWS WHAT THEY HOLD', undefined, true, { heldGrains: 'not known' }],
])(
  'an answer takes back what was found in rounds only once its owner has said so: %s, %s',
  async (label, answer, isSaved, held) => {
    const asked: string[] = [];
    const phone = await phoneWithRun();
    const workbench: Workbench = await phone.start({
      show({ message = '', buttons = [] }) {
        asked.push(message);
        // Where a row has no answer, just the “something else” button fits. A second question
        // would then find no button and throw, so it couldn't go unnoticed.
        const pressed = buttons.find((button) => [SOMETHING_ELSE, answer].includes(button.label));
        pressed!.onPress!();
      },
    });
    const hottest = phone.run.results[2]!.testPointId;
    // Records the earlier finding by a save of its own, before the listener is there, so that the
    // next answer meets something that is already stored.
    await workbench.do.saveRun((run) => withHeld(run, [hottest], { grainsOfSome: 43.8 }));
    saysOfRounds(workbench, label, () => [hottest]);
    expect(await workbench.do.saveRun((run) => ({ ...run, notes: 'one had 43.2 gr' }))).toBe(isSaved);
    expect(asked.slice(1)).toEqual(
      answer
        ? [expect.stringMatching(/recorded with up to 43\.8 gr\. By now 42\.5 gr is .* loaded with 43\.2 gr/)]
        : [],
    );
    expect(requirePlace('run', workbench.place()).run.results[2]).toMatchObject(held);
  },
);

test('another powder that is found in the rounds of a load is found in all runs behind it, and that makes no load of the planned one', async () => {
  const phone = await phoneWithRun();
  const workbench: Workbench = await phone.start({
    show: ({ buttons = [] }) =>
      (buttons.find(({ label }) => label === SOMETHING_ELSE) ?? buttons.at(-1)!).onPress!(),
  });
  hearOfPowder(workbench, 'Harrier', 40.5);
  saysOfRounds(workbench, 'THEY HOLD HARRIER');
  const { do: does, place } = workbench;
  // Gives every point of the open run a group size, so there is something to analyse. It is called
  // before and after repeatRun, which leaves two runs with results behind the load.
  const shoot = () =>
    does.saveRun((run) => ({
      ...run,
      results: run.results.map((result) => ({ ...result, groupSizeMm: 8 })),
    }));
  await shoot();
  await does.repeatRun();
  await shoot();
  const { runs } = place().snapshot;
  await does.generateAnalysis(runs.map(({ id }) => id));
  const { testPointId } = phone.run.results[2]!;
  await does.choosePoint(testPointId);
  const { analysis, profile, revision, snapshot } = requirePlace('analysis', place());
  const decision = standingSelection(analysis, snapshot.decisions)!;
  const entry = { profile, revision, analysis, decision, name: 'Winter', comments: 'These got Harrier' };
  // The comment is written at the load and not at a run, yet the answer is stored in both runs
  // that the analysis rests on. The load itself isn't saved, as its rounds turned out to hold
  // another powder than the one it names.
  expect(await does.saveAcceptedLoad(resolveAcceptedLoad(entry))).toBe(false);
  expect(workbench.getState().problem).toContain('these rounds held 42 gr Harrier.');
  expect(place().snapshot.runs.map(({ results }) => results[2]!.heldPowder)).toEqual(['Harrier', 'Harrier']);
});

test('what is written of one round, in the app or in a file, is said of those at its test point', async () => {
  const phone = await phoneWithRun();
  const workbench: Workbench = await phone.start({
    show: ({ buttons = [] }) => buttons.find(({ label }) => label === SOMETHING_ELSE)!.onPress!(),
  });
  saysOfRounds(workbench, 'THEY HOLD 43.8 GR');
  const read = { shotNumber: 1, velocityFps: 2800, source: 'controlled_form' } as const;
  // The words come in with a single shot, as from a file, and not through a field of the run or
  // its result.
  const shot = importedShot(
    { ...read, sourceReference: 'file', sourceObservationId: '1' },
    { notes: 'really 43.8 gr' },
  );
  const testPointId = phone.run.results[1]!.testPointId;
  expect(
    await workbench.do.saveRun((stored) =>
      updateDevelopmentPointResult(stored, testPointId, { shots: [shot] }),
    ),
  ).toBe(true);
  const { run } = requirePlace('run', workbench.place());
  // The listener answers for all the points it is asked about, and yet the first and third stay
  // undefined: the question was limited to the point where the shot lies.
  expect(run.results.map(({ heldGrains }) => heldGrains)).toEqual([undefined, 43.8, undefined]);
});

test('words that stand at one plan are asked about at the next one', async () => {
  const { workbench } = await askedPhone(() => {});
  // Kept from before the move, so that the last step returns to exactly the same page. The words
  // count there again without being stood by a second time.
  const { route } = workbench.getState();
  workbench.standBy('came out at 44.4');
  expect(workbench.isStoodBy('came out at 44.4')).toBe(true);
  workbench.goTo(SCOPE_ROUTE);
  expect(workbench.isStoodBy('came out at 44.4')).toBe(false);
  workbench.goTo(route);
  expect(workbench.isStoodBy('came out at 44.4')).toBe(true);
});
