/*
 * Exercises the run editor through a real workbench on a database opened for the test, so most
 * checks cover the whole way from a typed text to the stored run. `openRun` plans and stores a
 * run, and its `start` builds a workbench with an editor over the same stores. A test then types
 * through fields, saves, and compares what the editor shows (`content`) with what the workbench
 * holds (`saved`). Several tests depend on their order of steps: a box keeps its text until a
 * save, and a doubt is judged against the values entered before it.
 */
import { expect, test, vi } from 'vitest';
import { inOtherUnit } from '../../chronograph/velocity-doubts';
import { memoryForms } from '../../testing/memory-forms';
import { memorySecureStore } from '../../testing/test-platform';
import type { DispositionReason } from '../model/records/evidence-types';
import type { DevelopmentPointResult } from '../model/records/run-types';
import { createRun, ladder } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import { ACCOUNT } from '../store/testing/account';
import { openPlannedStore, queuedCommands } from '../store/testing/open-store';
import { createRunEditors } from '../workbench/desks/run-editors';
import { runRoute } from '../workbench/route/route';
import { createWorkbench } from '../workbench/workbench';
import {
  appendCycle,
  appendPassedCycle,
  overtakenFields,
  overtakenText,
  type RunContent,
  toSettle,
} from './draft';
import { batchField, cycleFields, type EditorField, fieldDoubt, ofRun, velocitiesField } from './fields';
import { pointFields, RUN_DETAILS } from './run-fields';
import { velocityQuestion } from './velocity-doubts';

/** A run that lies open; each `start` is the app's next life on that phone. */
async function openRun({ shots = 0, step = ladder(['41', '42']) } = {}) {
  const { database, repository, ...plan } = await openPlannedStore({ step });
  const planned = createRun(plan);
  // Only the first point gets shots, each at 2700 fps and numbered from 1. The other points stay
  // empty, so a test can compare a point that has velocities with one that has none.
  const run = {
    ...planned,
    results: planned.results.map((result, i) => ({
      ...result,
      shots: i > 0 ? [] : Array.from({ length: shots }, (_, place) => typedShot(place + 1, 2700)),
    })),
  };
  await repository.saveRun(run);
  // These two stand outside `start`, as the database does: a second `start` finds what the first
  // one kept. Created inside it, they would be empty in each new life, and the tests of kept
  // drafts could not pass.
  const forms = memoryForms();
  const secureStore = memorySecureStore();
  async function start() {
    const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore });
    const editors = createRunEditors(workbench, forms);
    // Subscribed before the workbench opens, so that the editors hear of its changes from the
    // beginning. The editor read below exists only once `goTo` has led to the run.
    workbench.subscribe(editors.follow);
    await workbench.open();
    workbench.goTo(runRoute(run));
    const editor = editors.getState().editor!;
    // Typing takes the way of the screen: the field turns the text into an edit, and the editor
    // applies it to its newest content and hands the draft to `keep`.
    const type = (field: EditorField, text: string) => editor.edit(field.enter(text));
    // Asks the workbench and not the editor, so a typed value shows up here only after it was
    // saved. It is a function because the run is replaced, not changed in place.
    const saved = () => workbench.place().run!;
    const content = () => editor.getState().content;
    return { workbench, editors, editor, type, saved, content };
  }
  // Places count from 1 while the index counts from 0. `velocities` can be typed as it is; the
  // fields of `pointFields` work on a run and have to go through `ofRun` first.
  const [first, second] = run.results.map(({ id }, i) => ({
    velocities: velocitiesField(id, i + 1),
    ...pointFields(id, i + 1),
  }));
  // The `!` only satisfies the type check: for a run with a single point `second` is undefined,
  // and a test with such a run must not use it.
  return { ...(await start()), start, database, repository, run, first: first!, second: second! };
}

const shownIn = (content: RunContent, field: EditorField) => [field.load(content), field.problemIn(content)];

test('a change that was taken back leaves nothing to save', async () => {
  const { editor, type, second } = await openRun();
  const groupSize = ofRun(second.groupSize);
  type(groupSize, '14');
  expect(editor.isPending()).toBe(true);
  // An empty box reads as null, which the run holds already. Pending therefore depends on the
  // difference from the saved run, not on whether somebody has typed.
  type(groupSize, '');
  expect(editor.isPending()).toBe(false);
});

test('velocities become the next shots, and a changed measurement one capture', async () => {
  const { editor, type, saved, first, second, content } = await openRun({ shots: 5 });
  // The list mixes a space and a semicolon as separators, and the point in 2712.5 has to remain a
  // decimal point.
  type(first.velocities, '2712.5 2709;2715');
  type(ofRun(second.shots), '10');
  // The last entry has a letter l in place of a 1. The two readable velocities must become shots
  // without it.
  type(second.velocities, '2801\n2802\n8l2');
  type(ofRun(second.groupSize), '14,2');
  type(ofRun(second.notes), 'Wind from the left');
  expect(editor.isPending()).toBe(true);
  await editor.save();
  const [one, two] = saved().results;
  // The first five shots were there before; the new ones go on from number 6 in the order in which
  // they were typed.
  expect(one?.shots.slice(5)).toMatchObject([
    { shotNumber: 6, velocityFps: 2712.5, source: 'manual' },
    { shotNumber: 7, velocityFps: 2709 },
    { shotNumber: 8, velocityFps: 2715 },
  ]);
  // Five shots and three new ones make 8. Velocities alone are no changed measurement, so this
  // point gets no capture.
  expect(one).toMatchObject({ actualShotsFired: 8, captures: [] });
  // The typed count of 10 stands although only two velocities are noted: rounds may be fired
  // without being measured.
  expect(two).toMatchObject({ actualShotsFired: 10, groupSizeMm: 14.2, shots: [{ shotNumber: 1 }, {}] });
  expect(two?.captures).toMatchObject([
    { groupSizeMm: 14.2, meanRadiusMm: null, notes: 'Wind from the left' },
  ]);
  // The save takes what it can read out of the box and leaves the rest there, with the reason
  // beside it.
  expect(shownIn(content(), second.velocities)).toEqual(['8l2', 'Not a velocity in fps, and not saved: 8l2']);
  type(second.velocities, '');
  await editor.save();
  expect(editor.isPending()).toBe(false);
  // Group size and notes went into one capture together. Clearing the unreadable rest changes no
  // measurement, so there must be no second one.
  expect(saved().results[1]?.captures).toHaveLength(1);
});

test('a correction follows what a phone with a fast clock measured', async () => {
  const { editor, type, saved, first } = await openRun();
  const groupSize = ofRun(first.groupSize);
  const ahead = Date.now() + 3 * 3_600_000;
  // Only `Date` is replaced, and it stands still at three hours ahead. Timers stay real, so that
  // the awaited save can still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: ahead });
  type(groupSize, '30');
  await editor.save();
  vi.useRealTimers();
  // The clock is now three hours behind the first capture. Stamped with the plain current time,
  // the correction would sort before the value it corrects.
  type(groupSize, '8');
  await editor.save();
  const captures = saved().results[0]!.captures.map((capture) => [capture.groupSizeMm, capture.capturedAt]);
  // The correction is dated one millisecond after the capture before it: 30 mm at `ahead`, 8 mm at
  // `ahead + 1`.
  expect(captures).toEqual([30, 8].map((sizeMm, i) => [sizeMm, new Date(ahead + i).toISOString()]));
});

test('a velocity far from those of its own point is asked about before it becomes a shot', async () => {
  const { editor, type, content, first, second } = await openRun({ shots: 2 });
  type(first.velocities, '2712');
  type(second.velocities, '1270 1275 1268');
  // 2712 lies near the 2700 of its point. The second point has no saved shots, and its three
  // values agree with each other, so being far from the first point raises no question.
  expect(velocityQuestion(content())).toBeNull();
  type(first.velocities, '1270');
  expect(velocityQuestion(content())).toMatchObject({
    key: first.velocities.key,
    message: 'Point 1: 1270 fps: far from the others, which are near 2700 fps. Is it right?',
  });
  // 387 m/s is about 1270 fps, the same slip in another unit. The question then speaks that unit
  // too: 2700 fps is 823 m/s.
  type(first.velocities, '387 m/s');
  // The message holds no-break spaces, which are replaced so that the expected text can be written
  // with plain ones.
  expect(velocityQuestion(content())?.message.replaceAll('\u00a0', ' ')).toBe(
    'Point 1: 387 m/s: far from the others, which are near 823 m/s. Is it right?',
  );
  type(first.velocities, '1270');
  // `save` doesn't look at doubts, so an unanswered question doesn't stop it. Once the velocity is
  // a shot, nothing is left in the box to ask about.
  await editor.save();
  expect(velocityQuestion(content())).toBeNull();
});

// The suggestion is the typed size without its decimal point. 1.8 mm at 100 m is about 0.06 MOA
// and is doubted; 0.9 mm at 25 m is about 0.12 MOA and stands. Without a distance, 0.9 mm is
// judged by its size alone.
test.each([
  ['0.9', '', '9'],
  ['1.8', '100', '18'],
  ['0.9', '25', null],
  ['3.4', '100', null],
  ['', '100', null],
])('a group of %j mm at %j m, where %j may be meant', async (size, distance, meant) => {
  const { editor, type, content, first } = await openRun();
  const groupSize = ofRun(first.groupSize);
  type(ofRun(RUN_DETAILS.measured[2]), distance);
  type(groupSize, size);
  expect(fieldDoubt(groupSize, content())?.instead ?? null).toBe(meant);
  await editor.save();
  // A value that was saved in spite of its doubt counts as answered and isn't asked about again.
  expect(fieldDoubt(groupSize, content())).toBeUndefined();
});

test('a typed number of shots gives way to more that are noted only after a question', async () => {
  const { type, content, first } = await openRun();
  type(first.velocities, '2701 2703 2706 2709');
  // The four velocities are still unsaved and count as noted all the same. Three is fewer than
  // four and asks, five leaves room for unmeasured shots, and an empty box claims no number.
  for (const [text, asked] of [
    [
      '3',
      expect.objectContaining({ message: expect.stringContaining('3 shots fired, and 4 are noted here') }),
    ],
    ['5', null],
    ['', null],
  ] as const) {
    type(ofRun(first.shots), text);
    expect(velocityQuestion(content())).toEqual(asked);
  }
});

test('results that can’t be true together are asked about', async () => {
  const { editor, type, content, first } = await openRun();
  // Taken by position: whoever reorders `measured`, `group` or `device` has to adapt the tests
  // that pick from them.
  const [loadedAt, shotAt, distance] = RUN_DETAILS.measured.map(ofRun) as [
    EditorField,
    EditorField,
    EditorField,
  ];
  const [moa, radius] = first.group.map(ofRun) as [EditorField, EditorField];
  const [, spread, deviation] = first.device.map(ofRun) as [EditorField, EditorField, EditorField];
  // Joins question and suggestion into one text. An empty text means that there is no doubt.
  const judged = (field: EditorField) => {
    const { message, instead } = fieldDoubt(field, content()) ?? {};
    return [message, instead].filter(Boolean).join(' -> ');
  };
  const results = [shotAt, moa, radius, deviation];
  type(distance, '100');
  type(ofRun(first.groupSize), '14');
  // Each row holds a field, a sound value, a slip and the question that the slip must raise.
  // 4.6.87 also lies before the loading date, but the doubt about the day is asked first. 14 mm at
  // 100 m is 0.48 MOA, so 4.8 looks like a shifted decimal point.
  for (const [field, sound, slip, asked] of [
    [shotAt, '2026-06-10', '2026-06-08', 'These rounds were loaded later: 2026-06-10 14:30. Is it right?'],
    [shotAt, '2026-06-10', '4.6.87', '1987-06-04 is long past. Is the year right?'],
    [moa, '0.5', '4.8', '14 mm at 100 m is 0.48 MOA. Is it 4.8 MOA? -> 0.48'],
    [radius, '6', '16', 'A mean radius is always smaller than its group, which is 14 mm. Is it 16 mm?'],
    [deviation, '3', '6', 'An SD is never larger than the ES: 6 fps beside 3 fps. Did they change places?'],
  ] as const) {
    type(loadedAt, '2026-06-10 14:30');
    type(spread, '3');
    // The slip comes before the sound value, so each row leaves its field in order and the save
    // below stores four results without a doubt.
    type(field, slip);
    expect(judged(field)).toBe(asked);
    type(field, sound);
    expect(judged(field)).toBe('');
  }
  await editor.save();
  // What was saved is doubtful again once a value beside it has changed.
  expect(results.map(judged)).toEqual(['', '', '', '']);
  type(ofRun(first.groupSize), '5');
  // Only the angle and the radius are judged beside the group size: 0.5 MOA no longer fits 5 mm,
  // and a mean radius of 6 mm exceeds it. The date and the SD don't depend on it.
  expect(results.map(judged)).toEqual(['', expect.any(String), expect.any(String), '']);
  expect(judged(moa)).toMatch(/^5 mm at 100 m is 0\.17 MOA/);
});

test('what reads as no value is marked, stays as it was typed, and is never stored', async () => {
  const { editor, type, saved, content, first } = await openRun();
  const shotAt = ofRun(RUN_DETAILS.measured[1]);
  const distance = ofRun(RUN_DETAILS.measured[2]);
  // Three kinds of text: one that is no date, a number whose decimals are still to come, and a
  // size below the least allowed, 0. Only the second has a value.
  type(shotAt, 'last outing');
  type(distance, '12.');
  type(ofRun(first.groupSize), '-3');
  expect(shownIn(content(), distance)).toEqual(['12.', undefined]);
  await editor.save();
  // A text with a problem is stored as if the box were empty, hence null; "12." is stored as 12.
  expect(saved()).toMatchObject({ shotAt: null, distanceM: 12, results: [{ groupSizeMm: null }, {}] });
  expect(shownIn(content(), shotAt)).toEqual(['last outing', expect.stringContaining('2026-08-21')]);
  expect(shownIn(content(), distance)).toEqual(['12', undefined]);
  const left = () => editor.getState().left.map(({ name }) => name);
  expect(left()).toEqual(['Date shot', 'Point 1, Group size (mm)']);
  // An edit that changes the content empties the list of what the save had to leave, even though
  // the group size still reads -3. The next save would fill it again.
  type(shotAt, '2026-08-21');
  expect(left()).toEqual([]);
  type(ofRun(first.groupSize), '');
  await editor.save();
  // A day without a time is stored as midnight in UTC.
  expect(saved().shotAt).toBe('2026-08-21T00:00:00.000Z');
  expect(editor.isPending()).toBe(false);
});

test('what is typed while a save runs waits for the next one', async () => {
  const { editor, type, saved, content, first, workbench } = await openRun();
  const notes = ofRun(RUN_DETAILS.notes);
  type(first.velocities, '2712');
  type(notes, 'Cold');
  const repository = workbench.repository();
  // Taken before the spy replaces it, so that the mock below can still do the real write.
  const { write } = repository;
  vi.spyOn(repository, 'write').mockImplementationOnce((work) => {
    // Typed after the run to send was prepared and before it is written. The store must therefore
    // receive 2712 and "Cold" only.
    type(first.velocities, '2712 2715');
    type(notes, 'Cold and windy');
    return write.call(repository, work) as never;
  });
  await editor.save();
  expect(saved()).toMatchObject({ notes: 'Cold', results: [{ shots: [{ velocityFps: 2712 }] }, {}] });
  // What was sent is taken out of the draft: of "2712 2715" only 2715 remains. With the whole text
  // left there, the next save would add 2712 a second time.
  expect(shownIn(content(), first.velocities)).toEqual(['2715', undefined]);
  await editor.save();
  expect(saved().results[0]?.shots.map(({ velocityFps }) => velocityFps)).toEqual([2712, 2715]);
  expect(saved().notes).toBe('Cold and windy');
  expect(shownIn(content(), first.velocities)).toEqual(['', undefined]);
});

test('a refused save goes out again unchanged, and one that was stored after all is not repeated', async () => {
  const { editor, type, saved, first, workbench, repository, start, run } = await openRun();
  type(first.velocities, '2712 2715');
  const { write } = workbench.repository();
  const sent: unknown[] = [];
  const writes = vi.spyOn(workbench.repository(), 'write').mockImplementationOnce(async () => {
    throw new Error('database is locked');
  });
  await editor.save();
  // `save` doesn't reject; the reason goes into `problem`, and `isSaving` ends so that another try
  // is possible.
  expect(editor.getState()).toMatchObject({ problem: 'database is locked', isSaving: false });

  // Stored, and the phone never heard of it.
  writes.mockImplementationOnce(async (work) => {
    // The write succeeds and the error follows, so the editor keeps its draft together with the
    // press that it can't yet tell was stored.
    await write.call(workbench.repository(), work);
    throw new Error('disk I/O error');
  });
  await editor.save();
  // Read from the store itself, because the workbench was told that the save failed.
  sent.push(...((await repository.loadSnapshot()).runs[0]?.results[0]?.shots ?? []));
  expect(sent).toHaveLength(2);

  const next = await start();
  // On opening, the editor finds the kept press in the stored run and drops what it held from the
  // draft. Nothing is pending, so the `save` below returns at once.
  expect(next.editor.isPending()).toBe(false);
  await editor.save();
  expect(saved().results[0]?.shots).toEqual(sent);
  expect(editor.isPending()).toBe(false);
  expect(saved().id).toBe(run.id);
});

test('another phone’s shots stay beside what was typed here, and where both changed a field it is told', async () => {
  const { editor, type, saved, content, first, workbench, repository } = await openRun();
  const size = ofRun(first.groupSize);
  const notes = ofRun(first.notes);
  type(size, '14');
  type(notes, 'Gusts ');
  type(first.velocities, '2712');
  const run = saved();
  const others = run.results.map((result, i) =>
    i ? result : { ...result, groupSizeMm: 19, notes: 'Gusts', shots: [typedShot(1, 2699)] },
  );
  // Goes straight to the store as another phone's save would. The editor learns of it through
  // `refresh`, which lays its draft over the newer run.
  await repository.saveRun({ ...run, results: others, updatedAt: '2030-01-01T00:00:00.000Z' });
  await workbench.refresh();
  expect(shownIn(content(), size)).toEqual(['14', 'Another phone saved “19” here meanwhile.']);
  expect(overtakenFields(content()).map((field) => overtakenText(field, content()))).toEqual([
    'Point 1, Group size (mm): 19 mm there, 14 mm here',
  ]);
  // The space at the end is trimmed on reading, so both phones mean the same note and there is
  // nothing to tell.
  expect(shownIn(content(), notes)).toEqual(['Gusts ', undefined]);
  await editor.save();
  // Where both changed a field, the text typed here wins. Shots are added instead: the other
  // phone's keeps number 1, and the one typed here becomes number 2.
  expect(saved().results[0]).toMatchObject({
    groupSizeMm: 14,
    shots: [
      { shotNumber: 1, velocityFps: 2699 },
      { shotNumber: 2, velocityFps: 2712 },
    ],
  });
  expect(editor.isPending()).toBe(false);
});

test('the app’s end loses nothing that was typed', async () => {
  const { type, first, start } = await openRun({ step: ladder(['41'], { kind: 'magazine_function' }) });
  type(first.velocities, '2712 27');
  type(ofRun(first.groupSize), '14.');
  // No save came before this. The texts return as they were typed, "14." with its point, because
  // the draft keeps the text and not the number read from it.
  const next = await start();
  expect(first.velocities.load(next.content())).toBe('2712 27');
  expect(ofRun(first.groupSize).load(next.content())).toBe('14.');
  // Discarding leaves nothing typed, so `keep` is given null, and the next life starts without a
  // draft.
  next.editor.discard();
  expect((await start()).editor.isPending()).toBe(false);
});

test('a cycle passed when nothing failed and something worked', async () => {
  const { editor, type, saved, run } = await openRun();
  const { id } = run.results[0]!;
  const enter = (member: string, text: string) =>
    type(cycleFields(id).find(({ key }) => key.endsWith(member))!, text);
  // Nothing has been entered yet, so this must not add a cycle.
  editor.edit(appendCycle(id));
  expect(editor.isPending()).toBe(false);
  enter('magazineId', ' A3 ');
  enter('feed', 'pass');
  // Closes the cycle begun above and empties its boxes: the next one has no magazine unless it is
  // typed again.
  editor.edit(appendCycle(id));
  enter('feed', 'pass');
  enter('ejection', 'fail');
  editor.edit(appendCycle(id));
  await editor.save();
  // One "pass" is enough where nothing failed, and the rest stays "not_observed". A single "fail"
  // outweighs the pass beside it.
  expect(saved().results[0]?.functionObservations).toMatchObject([
    { magazineId: 'A3', passed: true, extraction: 'not_observed' },
    { magazineId: null, passed: false },
  ]);
  expect(editor.isPending()).toBe(false);
});

test('rounds that all went well with need one press each, and their magazine is named once', async () => {
  const { editor, type, saved, run } = await openRun();
  const [first] = run.results;
  const { id } = first!;
  type(cycleFields(id).find(({ key }) => key.endsWith('magazineId'))!, 'A3');
  // The magazine was typed once, before the loop. It has to outlast each press to stand in all
  // three cycles.
  for (let round = 0; round < 3; round += 1) editor.edit(appendPassedCycle(first!));
  await editor.save();
  const passed = { magazineId: 'A3', passed: true, feed: 'pass', ejection: 'pass' };
  expect(saved().results[0]?.functionObservations).toMatchObject([passed, passed, passed]);
  expect(editor.isPending()).toBe(false);
});

test('batches are made whole or not at all, and confirmed one by one', async () => {
  const { editor, type, workbench, database, content } = await openRun();
  // The trigger lets the batches in and refuses their allocation, which comes later. The empty
  // list below shows that the batches were undone with it.
  database.exec(`CREATE TRIGGER full BEFORE INSERT ON ld_batch_allocations
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  expect(await workbench.do.createBatches()).toBe(false);
  expect(workbench.getState().snapshot.developmentBatches).toEqual([]);
  database.exec('DROP TRIGGER full');
  expect(await workbench.do.createBatches()).toBe(true);
  // Both points have their batch by now, so a second call makes none and says so.
  expect(await workbench.do.createBatches()).toBe(false);
  expect(queuedCommands(database).slice(-4)).toEqual([
    'create_development_batch',
    'create_development_batch',
    'allocate_batch_to_run',
    'allocate_batch_to_run',
  ]);

  const [batch] = content().batches;
  const count = batchField(batch!.id, 'actualRoundsLoaded', { label: '' });
  type(count, '10001');
  // 10001 is a readable count, so it reaches the port, which refuses it. The reason is filed under
  // the batch and not thrown.
  await editor.confirmBatch(batch!.id);
  expect(editor.getState().batchProblems[batch!.id]).toContain('from 0 to 10000');
  type(count, '12,0');
  type(batchField(batch!.id, 'notes', { label: '' }), ' One spare ');
  await editor.confirmBatch(batch!.id);
  expect(content().batches[0]).toMatchObject({
    actualRoundsLoaded: 12,
    status: 'loaded',
    notes: 'One spare',
  });
  // The box shows the stored count instead of the typed "12,0", because nobody typed on while the
  // confirmation ran.
  expect(count.load(content())).toBe('12');
  expect(editor.isPending()).toBe(false);
});

test('what keeps somebody in a run is named with its place, because its box may be closed', async () => {
  const { editor, type, workbench, content } = await openRun();
  await workbench.do.createBatches();
  const [, second] = content().batches;
  type(batchField(second!.id, 'notes', { label: '' }), 'two more');
  expect(toSettle(content())).toMatch(/^Confirm or reset what you typed at the box of point 2:/);
  // Puts the saved values back into the boxes of this batch, which settles it without a
  // confirmation.
  editor.resetBatch(second!.id);
  expect(editor.isPending()).toBe(false);
});

test('a repeat is the same test again; another sample has another size', async () => {
  const { workbench, run } = await openRun();
  expect(await workbench.do.repeatRun()).toBe(true);
  expect(workbench.place().run).toMatchObject({
    repeatOfRunId: run.id,
    label: `${run.label} - exact repeat`,
  });
  await workbench.do.repeatRun();
  // Repeating the repeat counts on from the first label; the suffix isn't added twice.
  expect(workbench.place().run?.label).toBe(`${run.label} - exact repeat 2`);
  expect(await workbench.do.addSample(5)).toBe(false);
  expect(await workbench.do.addSample(12)).toBe(true);
  // Twelve shots at each of the two points make 24.
  expect(workbench.place().run).toMatchObject({ intendedTotalShots: 24, executionKind: 'additional_sample' });
});

test('whoever reads metres per second types them, too', async () => {
  const { editor, type, saved, first, content } = await openRun();
  // The same box as `first.velocities`, read in metres per second. Run and draft hold fps either
  // way.
  const list = velocitiesField(saved().results[0]!.id, 1, { velocityUnit: 'mps' });
  // The field counts in fps, but a unit in the text goes before it: 832.5 / 0.3048 = 2731.299.
  type(ofRun(first.device[0]!), '832.5 m/s');
  type(list, '831.2 833');
  expect(shownIn(content(), list)).toEqual(['831.2 833', undefined]);
  await editor.save();
  const [{ shots, summaryAverageVelocityFps }] = saved().results as [DevelopmentPointResult];
  expect(shots.map(({ velocityFps }) => velocityFps)).toEqual([2727.034, 2732.94]);
  expect(summaryAverageVelocityFps).toBe(2731.299);
});

test('whoever says that one value of a summary was in metres has said it of all', async () => {
  const { editor, type, content, first, saved } = await openRun();
  const [average, es, sd] = first.device.map(ofRun) as [EditorField, EditorField, EditorField];
  type(average, '825,1');
  type(es, '4.3');
  // Accepting the suggestion for the average converts the ES as well, since both list each other
  // in `display`: 825.1 m/s becomes 2707 fps and 4.3 m/s becomes 14.1 fps.
  type(average, fieldDoubt(average, content())!.instead!);
  expect([average, es].map((field) => field.load(content()))).toEqual(['2707', '14.1']);
  expect(fieldDoubt(es, content())).toBeUndefined();
  // What is typed now is read from the same display.
  type(sd, '1.6');
  const doubt = fieldDoubt(sd, content())!;
  expect(doubt.message).toBe('The values beside it were in metres per second. Is this one, too?');
  // 1.6 m/s becomes 5.2 fps, the value that the save stores.
  type(sd, doubt.instead!);
  expect(fieldDoubt(sd, content())).toBeUndefined();
  await editor.save();
  expect(saved().results[0]).toMatchObject({
    summaryAverageVelocityFps: 2707,
    summaryEsFps: 14.1,
    summarySdFps: 5.2,
  });
});

// The unit in the second column is the one the box is read in. 2668 makes no sense as m/s, nor 813
// as fps, so the other unit is offered. The third list fits its own unit, and the last fits
// neither as a whole.
test.each([
  ['feet', 'mps', '2668 2672', '2668 2672 fps'],
  ['metres', 'fps', '813 814.5', '813 814.5 m/s'],
  ['neither', 'mps', '813 814.5', undefined],
  ['nor both', 'fps', '813 2668', undefined],
] as const)('a list that only makes sense in %s per second is offered so', async (_, unit, typed, meant) => {
  const { type, saved, content } = await openRun();
  const { id } = saved().results[0]!;
  type(velocitiesField(id, 1, { velocityUnit: unit }), typed);
  // The offered text carries its unit, so once entered it is read in that one whatever the box is
  // set to.
  expect(inOtherUnit(content().draft.velocities[id]!)?.enters).toBe(meant);
});

test('a mistyped velocity that was replaced is no shot more', async () => {
  const { workbench, editor, type, saved, first } = await openRun();
  type(first.velocities, '2712 2817 2715');
  await editor.save();
  const fired = () => saved().results[0]!.actualShotsFired;
  // Points at the second shot, 2817. It has to be built after the save, because only then do the
  // typed velocities have ids.
  const choice = {
    targetType: 'shot_velocity',
    targetId: saved().results[0]!.shots[1]!.id,
    note: '',
  } as const;
  const say = (decision: 'exclude' | 'include', reason: DispositionReason) =>
    workbench.do.recordDisposition({ ...choice, decision, reason });
  await say('exclude', 'called_shooter_error');
  // A shooter's error was still a round fired, so the count stays at 3. An entry error was no
  // round: the count falls to 2, and the typed replacement brings it back to 3.
  expect(fired()).toBe(3);
  await say('exclude', 'data_entry_error');
  expect(fired()).toBe(2);
  type(first.velocities, '2718');
  await editor.save();
  expect(fired()).toBe(3);
  await say('include', 'other');
  // Taking the exclusion back makes the old velocity a shot of its own again, beside its
  // replacement: 3 + 1 = 4.
  expect(fired()).toBe(4);
});
