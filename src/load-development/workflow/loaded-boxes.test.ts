/*
 * Checks what loaded rounds, their boxes and the words of a plan are told with once the published
 * maximum, the powder or the charge is another than when they were planned. Some tests drive a
 * simulated workbench through its actions: they make boxes, confirm them, and read the state anew
 * after a change, since the warnings depend on what is stored by then. Others build a plan, a
 * revision and a snapshot by hand and call the functions directly. There a changed maximum goes
 * into the snapshot's revisions, because that is where limits are looked up.
 */
import { expect, test } from 'vitest';
import { answerTo } from '../../records/called-right';
import { atOnce } from '../../shared/in-turns';
import { createDevelopmentPlanHtml } from '../documents/reports/plan-document';
import { createDevelopmentReportModel } from '../documents/reports/report-model';
import { withRecipeCharge } from '../model/plans/recipe-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import { withHeld } from '../model/runs/held-charge';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { updateDevelopmentRun } from '../model/runs/runs';
import { charge, createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { shootVelocityLadder } from '../model/testing/shot-step';
import { printedWordsDoubt } from '../plan-editor/written-doubts';
import { pointNames } from '../run-editor/points';
import { requirePlace } from '../workbench/place';
import { planRoute, runRoute } from '../workbench/route/route';
import { hearOfPowder } from '../workbench/testing/hear-of-powder';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { boxesQuestion } from './box-questions';
import {
  mistakableFor,
  namesOfRun,
  notedOfRun,
  notedOfRuns,
  noticeOfWords,
  notToFire,
  roundsByNow,
  saidOfCharges,
  textsOnBoxes,
} from './loaded-boxes';
import { askedOfNote } from './run-words';
import { boxesAbove } from './shelf';
import { assertPlanStillPublished, limitsNotice, noticeOfRun } from './still-published';

test('boxes above a maximum that was lowered are told on their plan until they are empty or shot', async () => {
  const phone = await phoneWithRun();
  // The action object is renamed because "do" is a reserved word and can't be a variable of its
  // own.
  const { do: does, goTo, place, getState } = await phone.start();
  const { safetyEnvelope } = place().revision!;
  await does.createBatches();
  const boxes = getState().snapshot.developmentBatches;
  await does.confirmBatches(boxes.map(({ id }) => ({ batchId: id, rounds: 5, notes: '' })));
  // A function rather than a value: it asks for the place and the snapshot at each call, so the
  // same expression shows the lines before and after an action. A snapshot that was taken earlier
  // would go on telling the old maximum.
  const told = () => boxesAbove(place().plan!, getState().snapshot).flatMap(({ lines }) => lines);
  expect(told()).toEqual([]);

  goTo(planRoute(place().revision!));
  // 41.2 gr lies between the first two charges of the ladder: the box with 41 gr stays below it,
  // while those with 41.5 and 42 gr are now above, though nothing was changed at the boxes
  // themselves.
  await does.commitRevision(
    { safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge: charge('41.2') } },
    'Lower',
  );
  const lines = [/-P2: 5 rounds with 41\.5 gr, and 41\.2 gr is the most by now$/, /-P3: 5 rounds with 42 gr/];
  expect(told()).toEqual(lines.map((line) => expect.stringMatching(line)));
  // The limits were lowered on the route of the plan. The question and the notice below need a
  // place with a run, so the test has to go back there first.
  goTo(runRoute(phone.run));
  const at = requirePlace('run', place());
  const hot = boxes.find(({ plannedQuantity }) => plannedQuantity?.enteredText === '42')!;
  const questionFor = (rounds: number) => boxesQuestion(at, [{ box: hot, rounds }])?.question.title;
  expect(questionFor(5)).toMatch(/^Were these rounds loaded with 42 gr \p{Lu}.*\?$/u);
  // A box that is reported with no rounds holds nothing that could be too much, so nothing is
  // asked about it, even though its planned 42 gr is above the maximum.
  expect(questionFor(0)).toBeUndefined();
  const ofRun = () => noticeOfRun(requirePlace('run', place()));
  // With no rounds in the hottest box, its line goes away, and the notice of the run moves on to
  // the next charge above 41.2 gr, which is 41.5 gr.
  await does.confirmBatch(hot.id, 0, 'Never loaded');
  expect(told()).toHaveLength(1);
  expect(ofRun()).toMatch(/^41\.5 gr exceeds/);
  const warm = boxes.find(({ plannedQuantity }) => plannedQuantity?.enteredText === '41.5')!;
  const inWarm = () => getState().snapshot.developmentBatches.find(({ id }) => id === warm.id);
  // Five rounds were really loaded, so the count has to stay at 5. Only the last argument says
  // that none is left, and that alone ends the warnings. The box keeps its status as loaded, as is
  // checked below.
  await does.confirmBatch(warm.id, 5, 'Taken apart', '', 'none left');
  expect([told(), ofRun()]).toEqual([[], '']);
  expect(inWarm()).toMatchObject({ actualRoundsLoaded: 5, status: 'loaded' });
  // The same count with "some left" brings the line back: the warning follows what is left, and an
  // earlier answer doesn't silence it for good.
  await does.confirmBatch(warm.id, 5, 'One was found', '', 'some left');
  expect(told()).toHaveLength(1);
});

test('rounds that held another charge than planned are told with that, and held to the maximum with it', async () => {
  const phone = await phoneWithRun();
  const { do: does, place, getState } = await phone.start();
  await does.createBatches();
  const boxes = getState().snapshot.developmentBatches;
  await does.confirmBatches(boxes.map(({ id }) => ({ batchId: id, rounds: 5, notes: '' })));
  // Held beside planned 41, 41.5 and 42 gr, with 42.5 gr published. The first is as planned and
  // gets no addition. The second is 0.7 gr more than planned but still below 42.5, so it is told
  // without a warning. The third, 42.9 gr, is above.
  const held = [41, 42.2, 42.9];
  await does.saveRun((run) => {
    const results = run.results.map((result, i) => ({ ...result, heldGrains: held[i]! }));
    return updateDevelopmentRun(run, { results });
  });
  const { snapshot } = getState();
  const names = [...namesOfRun(place().run!, snapshot)!.values()];
  expect(names).toEqual([
    '41 gr',
    '41.5 gr · LOADED WITH 42.2 gr',
    '42 gr · LOADED WITH 42.9 gr, ABOVE THE PUBLISHED 42.5 gr',
  ]);
  // Only the third box is listed, and with the 42.9 gr that it holds. By its planned 42 gr it
  // would have passed.
  expect(boxesAbove(place().plan!, snapshot).flatMap(({ lines }) => lines)).toEqual([
    expect.stringMatching(/-P3: 5 rounds with 42\.9 gr, and 42\.5 gr is the most by now$/),
  ]);
});

// Each row gives a note, a powder, its later maximum and the reading of the note. The planned
// charge is 41 gr: "0.8 more" is read as 41 + 0.8 = 41.8, above 41.6. In the last row the charge
// stays at 41 gr, but N 140 may go no higher than 40.5.
test.each([
  ['these got 41.8', 'N 150', 41.6, '41.8 gr'],
  ['two got 0.8 more', 'N 150', 41.6, '41.8 gr'],
  ['used N 140 for two', 'N 140', 40.5, 'N 140'],
])(
  'a note at a box is read again once a maximum is known, until its owner has answered: %s',
  async (note, powder, most, held) => {
    const phone = await phoneWithRun();
    const workbench = await phone.start();
    const first = requirePlace('run', workbench.place());
    const { point } = roundsByNow(first, first.step!)[0]!;
    // 46 gr is above every reading of these notes, so the note is at first told without a warning.
    // The lower maximum has to come after the box is confirmed, or the test would not show that a
    // stored note is read again.
    hearOfPowder(workbench, powder, 46);
    workbench.standBy(note);
    await workbench.do.createBatches();
    const box = workbench
      .getState()
      .snapshot.developmentBatches.find((each) => each.testPointId === point.id)!;
    await workbench.do.confirmBatch(box.id, 5, note);
    const told = () => {
      const { snapshot } = workbench.getState();
      const { plan, run } = requirePlace('run', workbench.place());
      return [
        namesOfRun(run, snapshot)!.get(point.id),
        ...boxesAbove(plan, snapshot).flatMap(({ lines }) => lines),
      ];
    };
    const noted = `41 gr · NOTED: “${note}”`;
    expect(told()).toEqual([noted]);
    hearOfPowder(workbench, powder, most);
    expect(told()).toEqual([
      `${noted} · PERHAPS ${held}, AND TOO MUCH`,
      expect.stringContaining(`5 rounds with 41 gr, and “${note}” is written there, which may mean ${held}`),
    ]);
    const loaded = requirePlace('run', workbench.place());
    expect(notToFire(loaded, loaded.step!, loaded.run)).toMatchObject({
      [point.id]: `PERHAPS ${held}, AND TOO MUCH`,
    });
    // The answer is stored under the message of the doubt, so that message is taken from the same
    // question that the note raises by now. Once it is answered, the note itself still stands
    // beside the charge, but "PERHAPS" and the line on the shelf are gone.
    const { doubt } = askedOfNote(
      { ...requirePlace('run', workbench.place()), step: first.step! },
      note,
      point.id,
    )!;
    workbench.hear({ answers: [answerTo(doubt.message, note)] });
    expect(told()).toEqual([noted]);
  },
);

test('a box whose lot is another powder is warned of wherever its run is told, once that has a lower maximum', async () => {
  const phone = await phoneWithRun();
  // Whatever dialog comes up is answered at once with its last button, so the confirmation of the
  // box can go through without a hand on it.
  const workbench = await phone.start({ show: ({ buttons = [] }) => buttons.at(-1)!.onPress?.() });
  await workbench.do.createBatches();
  const boxes = workbench.getState().snapshot.developmentBatches;
  const box = boxes.find(({ plannedQuantity }) => plannedQuantity?.enteredText === '41');
  await workbench.do.confirmBatch(box!.id, 5, '', 'Brimley 7');
  const told = () => {
    const place = requirePlace('run', workbench.place());
    const { step, run, snapshot } = place;
    const id = box!.testPointId;
    return [
      notToFire(place, step!, run)[id],
      namesOfRun(run, snapshot)!.get(id),
      textsOnBoxes(place, step!, run).get(id),
    ];
  };
  // The box holds 41 gr, and a maximum of 41 gr is reached but not exceeded, so nothing may say
  // "TOO MUCH" yet. Only the 40 gr below makes it too much.
  hearOfPowder(workbench, 'Brimley 7', 41);
  expect(told().join()).not.toContain('TOO MUCH');
  hearOfPowder(workbench, 'Brimley 7', 40);
  for (const each of told()) expect(each).toMatch(/PERHAPS Brimley 7, AND TOO MUCH/);

  // Nobody has named another lot at the box beside it: it has what the plan calls one.
  const { plan, revision: planned, step, run, snapshot } = requirePlace('run', workbench.place());
  // The lot now stands in the recipe of the plan, and this revision is the only one in the
  // snapshot. A box without a lot of its own is thereby doubted in the same way as one that names
  // it.
  const revision = { ...planned!, fixedRecipe: { ...planned!.fixedRecipe, powderLot: 'Brimley 7' } };
  const place = { plan, revision, snapshot: { ...snapshot, revisions: [revision] } };
  const beside = boxes.find(({ id }) => id !== box!.id)!;
  expect(notToFire(place, step!, run)[beside.testPointId]).toContain('PERHAPS Brimley 7');
  expect(boxesQuestion({ ...place, step, run }, [{ box: beside, rounds: 5 }])?.question.message).toContain(
    'no more than 40 gr is published',
  );
});

test('a note at a box tells what its rounds hold, also where that may be loaded', async () => {
  const phone = await phoneWithRun();
  const { place } = await phone.start();
  const at = requirePlace('run', place());
  const { point } = roundsByNow(at, at.step!)[0]!;
  // 41.8 gr is above the planned 41 gr but below the maximum of 42.5 gr. The reading has to come
  // back all the same, since what the rounds hold matters even where it is no danger.
  const asked = askedOfNote({ ...at, step: at.step! }, 'these got 41.8', point.id);
  expect(asked?.held).toEqual({ heldGrains: 41.8 });
});

test('rounds that turned out to hold another powder are told with that, and held to its own maximum', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  // Only Harrier gets a maximum. At the planned charges, 41 gr stays below 41.2 and 41.5 gr is
  // above it. Osprey has none, and that is told as a warning of its own instead of falling back on
  // the limit of the planned powder.
  hearOfPowder(workbench, 'Harrier', 41.2);
  const held = ['Harrier', 'Harrier', 'Osprey'];
  await workbench.do.saveRun((run) => {
    const results = run.results.map((result, i) => ({ ...result, heldPowder: held[i] }));
    return updateDevelopmentRun(run, { results });
  });
  const { run } = workbench.place();
  expect([...namesOfRun(run!, workbench.getState().snapshot)!.values()]).toEqual([
    '41 gr · LOADED WITH 41 gr Harrier',
    '41.5 gr · LOADED WITH 41.5 gr Harrier, ABOVE THE PUBLISHED 41.2 gr',
    '42 gr · LOADED WITH 42 gr Osprey, WITHOUT A KNOWN MAXIMUM',
  ]);
});

test('a box is told from another one that had got the same code, and holds more powder at the same value', () => {
  // The ladder varies the jump, so its value is 20 in all three runs and can't tell the boxes
  // apart. Only the charge of the recipe differs: 41.5 gr in the first two and 42 gr in the later
  // revision.
  const jumps = ladder(['20'], { variable: 'jump_thousandths_in' });
  const { profile, plan, revision, acknowledgement } = createReadyPlan([jumps]);
  const { fixedRecipe } = revision;
  const later = { ...revision, id: 'later', fixedRecipe: withRecipeCharge(fixedRecipe, charge('42')) };
  const runs = [revision, revision, later].map((each) => createRun({ revision: each, acknowledgement }));
  const developmentBatches = runs.map((run, i) => {
    const [batch] = createDevelopmentReloadBatches({ run, revision: i === 2 ? later : revision });
    return { ...batch!, batchCode: 'RUN-P1' };
  });
  const snapshot = {
    ...{ profiles: [profile], plans: [plan], revisions: [revision, later] },
    ...{ runs, developmentBatches },
  };
  const told = developmentBatches.map((box) => mistakableFor(box, snapshot));
  // Seven characters are enough for the charge. The first two boxes hold the same and don't
  // mention each other, and the third names 41.5 gr once, although two boxes hold it.
  expect(told.map((each) => each.map((held) => held.slice(0, 7)))).toEqual([
    ['42 gr K'],
    ['42 gr K'],
    ['41.5 gr'],
  ]);
});

// Neither step varies the charge. "Tuner A" has no number, so the 41.5 gr of the recipe counts,
// above 41.2. "Load 43" might mean 43 gr, above 42.5, while the recipe alone would pass.
test.each<[string, string, DevelopmentStep['variable'], string, string]>([
  ['the charge of its recipe', '41.2', 'custom', 'Tuner A', 'perhaps 41.5 gr'],
  ['a number among its words', '42.5', 'custom', 'Load 43', 'perhaps 43'],
])(
  'rounds stay warned of where the plan’s words are asked about by now: by %s',
  (_, maximum, variable, value, held) => {
    const {
      profile,
      plan,
      revision: said,
      acknowledgement,
    } = createReadyPlan([ladder([value], { variable, customVariable: 'Tuner' })]);
    const run = createRun({ revision: said, acknowledgement });
    const [box] = createDevelopmentReloadBatches({ run, revision: said });
    const safetyEnvelope = { ...said.safetyEnvelope, publishedMaxCharge: charge(maximum) };
    // What was answered of other words, or never asked.
    const steps = said.steps.map((step) => ({ ...step, sameChargeBeside: undefined }));
    // The spread keeps the id of the revision, so the run and the box that were made from the
    // earlier object still belong to this one.
    const revision = { ...said, safetyEnvelope, steps };
    const snapshot = {
      ...{ profiles: [profile], plans: [plan], revisions: [revision], runs: [run] },
      developmentBatches: [{ ...box!, actualRoundsLoaded: 5 }],
    };
    const place = { plan, revision, snapshot, step: steps[0]! };
    expect(boxesAbove(plan, snapshot).flatMap(({ lines }) => lines)).toEqual([
      expect.stringContaining(`5 rounds with ${held}, and ${maximum} gr is the most by now`),
    ]);
    expect(Object.values(saidOfCharges(place))).toEqual([`MAY BE ABOVE THE PUBLISHED ${maximum} gr`]);
    expect(boxesQuestion(place, [{ box: box!, rounds: 5 }])?.question.title).toContain(held);
    expect(limitsNotice(() => assertPlanStillPublished(place))).toContain(`${maximum} gr`);
  },
);

test('a label that tells of more than is published by now is warned of beside the charge that is really there', () => {
  const step = ladder(['41', '41.2']);
  const [first, second] = step.testPoints;
  // The label is written with a decimal comma and disagrees with the 41.2 gr of its own point. At
  // 42.5 gr both pass. At 42 gr only the label is above, so the warning has to quote it and still
  // name the charge that is really there.
  const steps = [{ ...step, testPoints: [first!, { ...second!, label: '42,3 gr' }] }];
  const { profile, plan, revision: planned } = createReadyPlan(steps);
  const noticeAt = (maximum: string) => {
    const safetyEnvelope = { ...planned.safetyEnvelope, publishedMaxCharge: charge(maximum) };
    const revision = { ...planned, safetyEnvelope };
    const snapshot = { profiles: [profile], plans: [plan], revisions: [revision], developmentBatches: [] };
    const place = { plan, revision, snapshot };
    return [Object.values(saidOfCharges(place)), limitsNotice(() => assertPlanStillPublished(place))];
  };
  expect(noticeAt('42.5')).toEqual([[], '']);
  expect(noticeAt('42')).toEqual([
    ['“42,3 gr” IS ABOVE THE PUBLISHED 42 gr'],
    expect.stringMatching(/^“42,3 gr” is written at test point 2 with 41\.2 gr of “Charge ladder”/),
  ]);
});

test.each<[string, Partial<DevelopmentStep>, string?]>([
  ['step name', { name: 'Magazine 47 gr' }],
  ['instructions', { instructions: 'ldg 47 gr N140, dann 5 Schuss' }],
  ['title', {}, 'Winter, 47 gr'],
])(
  'a %s that gives more than is published is warned of at each charge that it is printed with',
  (_, words, title = 'Winter') => {
    const magazines = { ...ladder(['1', '2'], { variable: 'custom', customVariable: 'Magazine' }), ...words };
    // The words are tried on a step of magazines and on one of charges. Both have two test points,
    // hence two warnings: a step name, an instruction or a title is printed with both of them.
    for (const step of [magazines, { ...ladder(['41', '41.5']), ...words }]) {
      const { profile, plan, revision: planned } = createReadyPlan([step]);
      const revision = { ...planned, title };
      const snapshot = { profiles: [profile], plans: [plan], revisions: [revision], developmentBatches: [] };
      const warning = '“47 gr” IS ABOVE THE PUBLISHED 42.5 gr';
      expect(Object.values(saidOfCharges({ plan, revision, snapshot }))).toEqual([warning, warning]);
    }
  },
);

test.each([
  ['with test points', ['41', '41.5']],
  ['that waits for its test points', []],
])('an instruction is held to a maximum that was lowered later, in a step %s', (_, values) => {
  // With an empty list of values the step has no point that a warning could hang on, yet the
  // instruction has to be warned of in the notice and in the printed plan alike.
  const step = { ...ladder(values), instructions: 'Begin with 42.3 gr' };
  const { profile, plan, revision: planned } = createReadyPlan([step]);
  const toldWith = (maximum: string) => {
    const safetyEnvelope = { ...planned.safetyEnvelope, publishedMaxCharge: charge(maximum) };
    const revision = { ...planned, safetyEnvelope };
    const snapshot = { profiles: [profile], plans: [plan], revisions: [revision], developmentBatches: [] };
    const place = { plan, revision, snapshot };
    const report = createDevelopmentReportModel({
      ...{ profile, plan, revision, runs: [], dispositions: [], analyses: [], aiAudits: [] },
      ...{ reportKind: 'plan', warnings: saidOfCharges(place) },
    });
    return [noticeOfWords(place), createDevelopmentPlanHtml(atOnce(report))];
  };
  const warning = '“42.3 gr” IS ABOVE THE PUBLISHED 42 gr';
  for (const told of toldWith('42')) expect(told).toContain(warning);
  // Looks for the bare word, so a warning about anything else in the plan would fail here too, and
  // not just the one about 42.3 gr.
  for (const told of toldWith('42.5')) expect(told).not.toContain('ABOVE');
});

test('words that their owner has kept are still warned of, as such, until another maximum is known', () => {
  const step = { ...ladder(['41', '41.5']), instructions: 'Never 47 gr' };
  const { profile, plan, revision } = createReadyPlan([step]);
  // The answer belongs to the question as it was put at 42.5 gr. At 42 gr it no longer counts, and
  // the words have to be written anew.
  const answers = [answerTo(printedWordsDoubt('Never 47 gr', revision)!.message, 'Never 47 gr')];
  const told = (maximum: string) =>
    noticeOfWords({
      plan,
      revision,
      snapshot: {
        ...{ profiles: [profile], plans: [plan], developmentBatches: [], answers },
        revisions: [
          {
            ...revision,
            safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge(maximum) },
          },
        ],
      },
    });
  expect(told('42.5')).toMatch(/^You have kept words .*“47 gr” IS ABOVE/s);
  expect(told('42')).toMatch(/^Words of this plan give more .* Write them anew.*“47 gr” IS ABOVE/s);
});

test('what was noted of a box stands with its charge wherever that is told, and at no other box', async () => {
  const phone = await phoneWithRun();
  const { do: does, goTo, place, getState } = await phone.start();
  await does.createBatches();
  const box = getState().snapshot.developmentBatches.find(({ batchCode }) => /-P1$/.test(batchCode));
  await does.confirmBatch(box!.id, 5, 'Kestrel empty, took the other one');
  // Makes another run of the same plan and goes there, so its points are the same as those of the
  // first run, but the noted box isn't its own.
  await does.repeatRun();
  const at = requirePlace('run', place());
  const names = (run?: typeof phone.run) => [...pointNames(at.revision, saidOfCharges(at, run)).values()];
  const [of41, ...others] = names(phone.run);
  expect(of41).toBe('41 gr · NOTED: “Kestrel empty, took the other one”');
  expect(others.join()).not.toContain('NOTED');
  expect(names(at.run)[0]).toBe('41 gr');
  // Beside the results of all runs, any word would pass for a warning.
  expect(names()[0]).toBe('41 gr');

  goTo(runRoute(phone.run));
  // The note is 220 characters long. It has to be cut to an ellipsis within the closing quotation
  // mark, or it would crowd out the charge beside it.
  await does.confirmBatch(box!.id, 5, 'Long story '.repeat(20));
  const later = requirePlace('run', place());
  expect(Object.values(saidOfCharges(later, phone.run))).toEqual([expect.stringMatching(/^.{120,130}…”$/)]);
});

test('a charge that rounds turned out to hold is not named beside those of another run, which hold the planned one', () => {
  const { runs, ...plan } = shootVelocityLadder(2700, 2730);
  const [first, second] = runs;
  const swapped = withHeld(second!, [second!.results[0]!.testPointId], { heldGrains: 42 });
  const snapshot = {
    ...plan,
    runs: [first, swapped],
    profiles: [plan.profile],
    plans: [plan.plan],
    revisions: [plan.revision],
    developmentBatches: [],
    dispositions: [],
  };
  // Over both runs the point holds 41 gr in one and 42 gr in the other, so no single word would be
  // true of it. Asked for alone, the second run tells its own charge.
  expect(notedOfRuns(snapshot as never, [first!, swapped])).toEqual({});
  expect(Object.values(notedOfRun(snapshot as never, swapped))).toEqual(['LOADED WITH 42 gr']);
});

test.each([
  [{ heldGrains: 42.7 }, /^42\.7 gr N 150 · ABOVE THE PUBLISHED 42\.5 gr$/],
  [{ heldGrains: 'not known' as const }, /^an unknown charge of N 150 · NOT TO BE FIRED$/],
  [{ heldPowder: 'Harrier' }, /^41 gr Harrier · WITHOUT A KNOWN MAXIMUM$/],
  [{}, /^41 gr N 150$/],
])('on a box stands what is in it, and not what was planned: %j', async (held, text) => {
  const phone = await phoneWithRun();
  const at = requirePlace('run', (await phone.start()).place());
  const run = withHeld(at.run, [at.run.results[0]!.testPointId], held);
  expect([...textsOnBoxes(at, at.step!, run).values()][0]).toMatch(text);
});

test('another powder lot is named only beside results that count with it', () => {
  const { runs, revision } = shootVelocityLadder(2700, 2730);
  // Takes one list of lots for each run, in the order of its boxes. A list that is too short
  // leaves the remaining boxes without a lot.
  const notedWith = (...lotsOfRuns: string[][]) => {
    const developmentBatches = lotsOfRuns.flatMap((lots, i) =>
      createDevelopmentReloadBatches({ revision, run: runs[i]! }).map((batch, at) =>
        confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 2, powderLot: lots[at] }),
      ),
    );
    return notedOfRuns({ runs, revisions: [revision], developmentBatches, dispositions: [] } as never, runs);
  };
  // Just one box of the second run has lot B here, while the same point has none in the first run,
  // so nothing is named. Below, the boxes of both runs agree on B at all three points.
  expect(notedWith([], ['', '', 'B'])).toEqual({});
  expect(Object.values(notedWith(['B', 'B', 'B'], ['B', 'B', 'B']))).toEqual([
    'POWDER lot B',
    'POWDER lot B',
    'POWDER lot B',
  ]);
});
