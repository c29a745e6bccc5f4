/*
 * Tries the batch editor the way its forms use it: a text is typed into an input, judged,
 * confirmed or answered, and saved. open() stores one batch, opens an editor on it and hands out
 * what a test needs around it, such as the stored version, another phone's version, refused writes
 * and a restart of the app. Two states have to be told apart throughout: the editor's batch, which
 * follows each typed text at once, and the stored one, which changes by a save or by a version
 * that comes in. The maxima and loads that doubts refer to are put into the document by the tests
 * themselves.
 */
import { expect, onTestFinished, test } from 'vitest';
import { lifecycleOf } from '../../document/items/lifecycle';
import { copyOf } from '../../document/join/keep-both';
import type { LocalData } from '../../document/local-data';
import { APP_NOTES } from '../../records/app-notes';
import { answerTo, withConfirmed } from '../../records/called-right';
import { comparedAtLoad, withCompared } from '../../records/charges/load-notices';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { withFormer } from '../../records/names/former-records';
import { nowAfter } from '../../shared/times';
import { memoryForms } from '../../testing/memory-forms';
import { createSeenTexts, seenAsStored } from '../../ui/form/chosen-units';
import type { KeptAnswer } from '../../ui/form/fields';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { loadedChargeText } from '../batch/charge';
import {
  appendManualReloadRoundsPage,
  setManualReloadBatchValue,
  setManualReloadRoundValue,
} from '../batch/manual-entry';
import { recordBatchArtifact } from '../batch/persist-batch';
import { recipeOf } from '../batch/seen-recipe';
import { batchRows, findRecordBatch, withRecordBatch } from '../batch/stored-batches';
import { cellOfRound, newBatch } from '../testing/batches';
import { reloadersDocuments } from '../testing/documents';
import { QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { type BatchProblems, createBatchEditor } from './batch-editor';
import { batchNotice, comparedAtBatch } from './batch-notices';
import { inputText } from './editor-state';
import { CHARGES, ENTRY_HEADER, ENTRY_REFERENCES, entryProblems, entryValueInput } from './entry-form';
import type { BatchInput } from './inputs';
import { REVIEW_HEADER, reviewProblems, reviewValueInputs } from './review-form';
import { besideUsualDoubt } from './value-doubts';

/**
 * Pages count from 1 and rows from 0, so this is round 1 on the first page.
 */
const FIRST = { pageIndex: 1, rowIndex: 0 };
/**
 * The first field of the default template, a length in millimetres; messages call it COAL (mm).
 */
const coalField = newBatch().template.fields[0]!;
const coal = entryValueInput(coalField, FIRST);
/**
 * The ! takes for granted that the key exists in that header. A renamed key shows up as a failure
 * of the tests that use the input.
 */
const headerInput = (header: readonly BatchInput[], key: string) =>
  header.find((input) => input.key === key)!;
const lot = headerInput(ENTRY_HEADER, 'lot');
const quantity = headerInput(ENTRY_HEADER, 'intendedRoundCount');
const chargeOfBatch = headerInput(ENTRY_HEADER, 'powderChargeGrains');

/** By the clock of another phone, which is fast. */
const aheadOf = ({ updatedAt }: ReloadRecordBatch) =>
  nowAfter(updatedAt, new Date(Date.now() + 60_000).toISOString());

/**
 * The defaults suit the entry form. The review is tried by passing its own check of problems,
 * since that decides what keeps a batch from being saved.
 */
function open(problems: BatchProblems = entryProblems, batch = newBatch()) {
  const { documents, refuseWrites } = reloadersDocuments([batch]);
  // Looked up anew at each call, so a test sees the latest stored version and can tell by toBe
  // whether it was replaced.
  const stored = () => findRecordBatch(documents.latest(), 'reload-1')!;
  // Shared with reopen(), since the unsaved edits have to outlive the editor that they were typed
  // in.
  const unsavedForms = memoryForms();
  const editor = createBatchEditor({ documents, unsavedForms }, stored(), problems);
  // open() returns what closes the editor again, and that runs when the test has ended, also after
  // a failure.
  onTestFinished(editor.open());
  return {
    editor,
    documents,
    stored,
    /** The app ends and is opened again. */
    reopen() {
      // The first editor isn't closed, as an app that ends suddenly closes nothing either. Both
      // then listen to the same documents.
      const reopened = createBatchEditor({ documents, unsavedForms }, stored(), problems);
      onTestFinished(reopened.open());
      return reopened;
    },
    refuseWrites,
    text: (input: BatchInput) => inputText(editor.getState(), input),
    /** Another phone's version comes in. */
    arrive: (changes: Partial<ReloadRecordBatch>) =>
      documents.update((current) =>
        withRecordBatch(current, { ...stored(), ...changes, updatedAt: aheadOf(stored()) }),
      ),
  };
}

// Unit signs are taken off, whether they follow directly or after a blank, and a mixed fraction is
// reckoned out: 42 1/2 becomes 42.5.
test.each([
  ['"', '2.005"', '2.005'],
  ['F', '70F', '70'],
  ['lbs', '30 lbs', '30'],
  ['gr', '42 1/2', '42.5'],
])('a measurement in %s takes %j for %s', (unit, typed, number) => {
  const field = { ...coalField, unit };
  // Entry and review have inputs of their own for the same cell, and both have to read a text
  // alike.
  for (const input of [entryValueInput(field, FIRST), reviewValueInputs(field, FIRST).value]) {
    expect(createSeenTexts().entered(seenAsStored(input), input.key, typed)).toBe(number);
  }
});

test('a day after rounds of the batch were shot is asked about, unless that shot was never fired', () => {
  const { editor, documents, stored } = open();
  const day = headerInput(ENTRY_HEADER, 'loadedAt');
  // The link from a shot to the batch is the ID in its snapshot; the name alone is what the box
  // was called.
  const snapshot = { fromBox: { id: stored().id, name: 'Lot 1' } };
  const shotEvents = [{ id: 'shot', usedAt: '2025-06-13T10:00:00.000Z', snapshot }];
  // Replaces the observations and leaves the rest of the calibration. The cast is needed because
  // these records hold just the properties that matter here.
  const record = (dopeObservations: object[]) => {
    const document = documents.latest();
    const calibration = { ...document.calibration, shotEvents, dopeObservations };
    documents.adopt({ ...document, calibration } as unknown as LocalData);
  };
  editor.type(day, '2025-06-20');
  // Nothing has been recorded yet, so 20 June stands without a question.
  expect(editor.judge(day)).toBeUndefined();
  // Now there is a shot of 13 June, a week before the day that was typed.
  record([]);
  expect(editor.judge(day)?.message).toMatch(/shot on 13 June 2025, before that day/);
  // The note of a mistake is tied to the shot by its ID, and a shot that never was can't
  // contradict the day.
  record([{ shotEventId: 'shot', notes: APP_NOTES.mistake }]);
  expect(editor.judge(day)).toBeUndefined();
});

test('what is typed stays as it is typed, counts at once and is stored when saved', async () => {
  const { editor, stored, text } = open();
  // Each of the three texts is unfinished in its own way: a trailing blank, a trailing comma, a
  // trailing point. Tidying them while somebody types would move the text under their fingers.
  editor.type(lot, 'Lot 1 ');
  editor.type(quantity, '50,');
  editor.type(coal, '71.');
  expect([lot, quantity, coal].map(text)).toEqual(['Lot 1 ', '50,', '71.']);
  // Statistics are reckoned from what can be read so far, and "71." already reads as 71.
  expect(editor.getState().batch.aggregate.statisticsByField.coal!.mean).toBe(71);
  // The stored batch knows nothing of this before the save.
  expect(stored().intendedRoundCount).toBeNull();

  expect(await editor.save()).toBe(true);
  expect(editor.getState().save).toMatchObject({ dirty: false, saving: false, conflict: false });
  // The very same object, and not just an equal one: after a save the editor goes on from the
  // stored version.
  expect(editor.getState().batch).toBe(stored());
  expect(stored()).toMatchObject({ lot: 'Lot 1', intendedRoundCount: 50 });
  expect(cellOfRound(stored(), 1)).toMatchObject({ proposed: 71, review: 'manual' });
  // Only now is the trailing blank gone from the text that is shown.
  expect(text(lot)).toBe('Lot 1');

  // In a count, a point before three digits parts the thousands, so this is a thousand rounds and
  // not one.
  editor.type(quantity, '1.000');
  expect(editor.getState().batch.intendedRoundCount).toBe(1000);
});

// Two cases are slips that look right at a glance, a letter O for a zero and a letter l for a one.
// The date may not be blank.
test.each([
  [quantity, '12.5', 'Quantity must be a whole number'],
  [quantity, '4O', 'Quantity must be a whole number'],
  [headerInput(ENTRY_HEADER, 'powderChargeGrains'), '-1', 'powder charge must be a valid'],
  [headerInput(ENTRY_HEADER, 'loadedAt'), ' ', 'Enter the date'],
  [coal, '7l', 'highlighted field before saving this batch.\nRound 1, COAL (mm): “7l”'],
])('%o with "%s" keeps the batch from being saved', async (input, typed, problem) => {
  const { editor, stored, text } = open();
  const before = stored();
  editor.type(input, typed);
  // Exactly one problem has to come out, so one bad field doesn't bring up messages about others.
  expect(entryProblems(editor.getState())).toEqual([expect.stringContaining(problem)]);
  expect(await editor.save()).toBe(false);
  // The text has to stay as typed, or its owner couldn't see what is wrong with it.
  expect(text(input)).toBe(typed);
  // The same object as before, so nothing was written at all.
  expect(stored()).toBe(before);
});

// The quick form writes the charge twice, as the batch's and as a measurement. While the two are
// equal, the second counts as a copy and follows the first; a measurement of its own must survive
// a change of the batch.
test.each([
  ['the copy that the quick form made follows', '43.5', '', '43.6'],
  ['what was measured stays', '43.4', '', 'measured 43.4, batch charge 43.6'],
  ['so does what differs from it already', '43.4', '43.3', 'measured 43.3, batch charge 43.6'],
  ['so does what is measured afterwards', '43.5', '43.3', 'measured 43.3, batch charge 43.6'],
  ['the same where nothing was measured until then', '', '43.3', 'measured 43.3, batch charge 43.6'],
])('a batch’s corrected charge: %s', async (_case, kept, typed, told) => {
  const quick = newBatch({ template: QUICK_BATCH_TEMPLATE, powderChargeGrains: 43.5 });
  const { editor, stored } = open(entryProblems, setManualReloadBatchValue(quick, 'powder_charge', kept));
  const field = QUICK_BATCH_TEMPLATE.fields.find(({ key }) => key === 'powder_charge')!;
  // Typed step by step on purpose. On the way to 43.6 the charge passes 43.4, which is the very
  // measurement of the second case, and that must not turn into a follower by meeting it.
  for (const text of ['43', '43.4', '43.6'])
    editor.type(headerInput(ENTRY_HEADER, 'powderChargeGrains'), text);
  // An empty text stands for a case in which nothing is measured after the correction.
  if (typed) {
    editor.type(entryValueInput(field, null), typed);
    const { message } = editor.judge(entryValueInput(field, null))!;
    const differs = `The batch’s powder charge above is 43.6 gr. Were some rounds weighed with ${typed} gr?`;
    // Both sides are booleans: the question about differing rounds has to come exactly where the
    // result names two charges.
    expect(message === differs).toBe(told.includes('batch'));
  }
  expect(await editor.save()).toBe(true);
  expect(loadedChargeText(stored())).toBe(told);
});

// The opposite direction: a measurement is typed, and the batch's charge follows or stays. It
// follows where the measurement was its copy, or where the batch has just been begun from a load;
// beside a saved batch without a measurement, the two stand next to each other.
test.each([
  ['corrected in the copy that the quick form made', '43.5', false, ['43.', '43', '43.3'], '43.3'],
  ['deleted there, digit by digit', '43.5', false, ['43.', '43', '4', ''], '43.5'],
  ['beside what the load has filled in', '', true, ['4', '43', '43.3'], '43.3'],
  ['beside what was saved', '', false, ['4', '43', '43.3'], 'measured 43.3, batch charge 43.5'],
])('a charge that is typed as a measurement: %s', (_case, kept, isBegun, texts, told) => {
  const quick = newBatch({ template: QUICK_BATCH_TEMPLATE, powderChargeGrains: 43.5 });
  const { editor } = open(entryProblems, setManualReloadBatchValue(quick, 'powder_charge', kept));
  // Set directly, which spares the test the way through a load that begins a batch.
  editor.setState({ isBegun });
  const field = QUICK_BATCH_TEMPLATE.fields.find(({ key }) => key === 'powder_charge')!;
  // Passing "43." and "43" must not count as separate charges, and an emptied field must not take
  // the batch's charge with it: the second case ends with 43.5.
  for (const text of texts) editor.type(entryValueInput(field, null), text);
  expect(loadedChargeText(editor.getState().batch)).toBe(told);
});

// Both fields tell of the same powder, so asking twice would only teach people to click questions
// away.
test('too much powder is asked about once, whichever of a batch’s two fields it was typed into', () => {
  const quick = newBatch({ template: QUICK_BATCH_TEMPLATE, powderChargeGrains: 41.5 });
  const { editor } = open(entryProblems, setManualReloadBatchValue(quick, 'powder_charge', '41.5'));
  const field = QUICK_BATCH_TEMPLATE.fields.find(({ key }) => key === 'powder_charge')!;
  const fields = [headerInput(ENTRY_HEADER, 'powderChargeGrains'), entryValueInput(field, null)];
  const doubts = () => fields.map((input) => editor.judge(input)?.message);
  // Typed into the measurement, with a comma. The batch's charge follows it from 41.5 to 47.1, so
  // both fields have something to ask about.
  editor.type(fields[1]!, '47,1');
  expect(doubts()).toEqual([expect.stringContaining('more powder'), expect.stringContaining('more powder')]);
  // Confirmed at one field by its key and its text, and the answer reaches the other as well.
  editor.confirm(fields[1]!.key, '47,1');
  expect(doubts()).toEqual([undefined, undefined]);
});

test('a charge is judged beside the batch’s load, and each round beside what the batch was said to hold', () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  const { editor } = open(entryProblems, newBatch({ template, powderChargeGrains: 41.5 }));
  const ofBatch = headerInput(ENTRY_HEADER, 'powderChargeGrains');
  const ofRound = entryValueInput(template.fields[0]!, FIRST);
  // Each call leaves its text behind, so the steps below build on one another and can't be put in
  // another order.
  const doubtAt = (input: BatchInput, typed: string) => {
    editor.type(input, typed);
    return editor.judge(input)?.message ?? null;
  };
  // 45.1 - 41.5 = 3.6 gr above what the load has.
  expect(doubtAt(ofRound, '45.1')).toContain('3.6 gr more powder than the 41.5 gr of this load');
  // Half a grain more than the load isn't asked about, and half a grain less, at 41, isn't either.
  // At 40.5, a whole grain below, the question comes.
  expect(doubtAt(ofBatch, '42')).toBeNull();
  expect(doubtAt(ofBatch, '45.1')).toContain('more powder than');
  expect(doubtAt(ofBatch, '41')).toBeNull();
  expect(doubtAt(ofBatch, '40.5')).toBe('This load has 41.5 gr. Do these rounds have 40.5 gr?');
  expect(doubtAt(ofBatch, '45.1')).toContain('more powder than');
  // The same round that was asked about at first is quiet now, since the batch itself is said to
  // hold 45.1 gr.
  expect(doubtAt(ofRound, '45.1')).toBeNull();
});

// A sheet can have many rounds, so an answer has to carry over to equal charges, but it must not
// cover a round that was saved with another value before.
test('one answer holds for each round of a sheet that gets the same charge, and for no round that was recorded with another', async () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  const { editor } = open(entryProblems, newBatch({ template, powderChargeGrains: 41.5 }));
  const rounds = [0, 1, 2].map((rowIndex) => entryValueInput(template.fields[0]!, { ...FIRST, rowIndex }));
  // Types the charges given, skips the empty ones, and tells of each of the three rounds whether
  // it is asked about. Called without charges, it just looks.
  const asked = (...charges: string[]) => {
    for (const [i, charge] of charges.entries()) if (charge) editor.type(rounds[i]!, charge);
    return rounds.map((round) => editor.judge(round) !== undefined);
  };
  expect(asked('43', '43.0', '43.2')).toEqual([true, true, true]);
  editor.confirm(rounds[0]!.key, '43');
  // 43 and 43.0 are the same amount, though the texts differ; 43.2 is more than what was confirmed
  // and is still asked about.
  expect(asked()).toEqual([false, false, true]);
  editor.confirm(rounds[2]!.key, '43.2');
  // What holds no more than that has its answer, too; far less has none.
  expect(asked('', '43.1')).toEqual([false, false, false]);
  // 14 is below the confirmed 43.2 as well, but so far below the load's 41.5 that it must be asked
  // about as a likely slip.
  expect(asked('', '14')).toEqual([false, true, false]);
  asked('', '43.0');
  expect(await editor.save()).toBe(true);
  // The first round was saved with 43. Changing it to 43.2 is asked about, though that amount was
  // confirmed for another round.
  expect(asked('43.2')).toEqual([true, false, false]);
});

// The second number of each case says which input is to ask: 0 is the header, 1 the first round.
test.each([
  ['of the whole batch', '40', 0],
  ['of one round, where nothing is said of the whole batch', '', 1],
])('that rounds have less than their load is answered once: %s', (_, ofAll, rowAsked) => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  const { editor } = open(entryProblems, newBatch({ template, powderChargeGrains: null }));
  const rows = [0, 1, 2, 3].map((rowIndex) => entryValueInput(template.fields[0]!, { ...FIRST, rowIndex }));
  // The header comes first, so the rows of the sheet have the indexes 1 to 4 here.
  const inputs = [headerInput(ENTRY_HEADER, 'powderChargeGrains'), ...rows];
  for (const [i, charge] of [ofAll, '40', '40.1', '39.9', '36'].entries()) editor.type(inputs[i]!, charge);
  const asked = () => inputs.map((input) => editor.judge(input)?.message ?? '');
  const question = 'This load has 41.5 gr. Do these rounds have 40 gr?';
  expect(asked()[rowAsked]).toBe(question);
  editor.confirm(inputs[rowAsked]!.key, '40');
  // One answer for 40 also covers 40.1 and 39.9, which are the same charge within what a scale
  // shows.
  expect(asked().slice(0, 4)).toEqual(['', '', '', '']);
  // 36 is well below both. It passes where the batch is said to hold 40, and is asked about where
  // nothing was said of the whole batch.
  expect(asked()[4]).toBe(ofAll ? '' : 'This load has 41.5 gr. Do these rounds have 36 gr?');
});

test('each round above a maximum that was lowered since is marked, also with no more than its batch says', async () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  const { editor, documents } = open(entryProblems, newBatch({ template, powderChargeGrains: 44 }));
  const parts = { bullet: 'Fielding', bulletWeightGrains: 168, powder: 'Varget', powderChargeGrains: 44 };
  // The load gets the parts that a published maximum is compared by, with the charge that the
  // batch has.
  documents.update((document) => ({ ...document, loads: [{ ...document.loads[0]!, ...parts }] }));
  const rounds = ['43', '44', '45'].map((charge, rowIndex) => {
    const round = entryValueInput(template.fields[0]!, { ...FIRST, rowIndex });
    editor.type(round, charge);
    return round;
  });
  expect(await editor.save()).toBe(true);
  // The maximum comes after the save, so there was nothing to ask about it while the rounds were
  // typed.
  documents.update((document) => withMaximumOfBook(document.loads[0]!, 43.5)(document));
  const above = 'Above the published maximum of 43.5 gr.';
  // 43 is below 43.5 and stays unmarked. 44 is marked although the batch itself says 44, since
  // agreeing with the batch doesn't make it less.
  expect(rounds.map(editor.notice)).toEqual([undefined, above, above]);
});

// Elsewhere a confirmed charge also covers smaller ones. Above a published maximum it must not:
// each such round has to be looked at by itself.
test('each round that surely holds too much is asked about, whatever was said of one that holds more', () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  const { editor, documents } = open(entryProblems, newBatch({ template, powderChargeGrains: null }));
  const parts = { bullet: 'Fielding', bulletWeightGrains: 168, powder: 'Varget', powderChargeGrains: 43 };
  documents.update((document) => ({ ...document, loads: [{ ...document.loads[0]!, ...parts }] }));
  // Put in before anything is typed, so here the question comes at entry and not as a later
  // notice.
  documents.update((document) => withMaximumOfBook(document.loads[0]!, 43.5)(document));
  const rounds = [0, 1, 2].map((rowIndex) => entryValueInput(template.fields[0]!, { ...FIRST, rowIndex }));
  for (const [i, charge] of ['45', '44', '43.4'].entries()) editor.type(rounds[i]!, charge);
  // 45 is confirmed. 44 is less, yet above 43.5, and keeps its question, while 43.4 has none to
  // begin with.
  editor.confirm(rounds[0]!.key, '45');
  expect(rounds.map((round) => editor.judge(round)?.message ?? '')).toEqual([
    '',
    expect.stringContaining('44 gr exceeds the published maximum of 43.5 gr'),
    '',
  ]);
});

test('what a batch is called is asked about once it tells another charge, though only that was changed', () => {
  // The lot's own name tells a charge, 41.5 gr, which agrees with the batch until one of them
  // changes.
  const { editor } = open(entryProblems, newBatch({ lot: 'N150 41.5 gr', powderChargeGrains: 41.5 }));
  const ofBatch = headerInput(ENTRY_HEADER, 'powderChargeGrains');
  // Just the header's unsaved inputs are judged, as before a save. The lot has to turn up among
  // them although nobody typed into it.
  const doubts = () => editor.unsaved(ENTRY_HEADER).flatMap((input) => editor.judge(input)?.message ?? []);
  expect(doubts()).toEqual([]);
  // The answer for 41 gr must not hold for 42: the question names another charge then, so it is
  // put again in each round of this loop.
  for (const [charge, told] of [
    ['41', '41 gr'],
    ['42', '42 gr'],
  ] as const) {
    editor.type(ofBatch, charge);
    expect(doubts()).toEqual([`“41.5 gr” is written here, and this load has ${told}. Is it right?`]);
    editor.confirm(lot.key, 'N150 41.5 gr');
    expect(doubts()).toEqual([]);
  }
  // Back at 41.5 name and charge agree again, and no answer is needed.
  editor.type(ofBatch, '41.5');
  expect(doubts()).toEqual([]);
});

test('a measurement of one’s own is asked about where it reads like another charge, and noticed above a later maximum', async () => {
  // Three columns of the owner's own: one in grains, one in millimetres and one without a unit. A
  // bare number can be a charge in the first alone.
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    customFields: [
      { label: 'Last ten', unit: 'gr', kind: 'number' },
      { label: 'Neck', unit: 'mm', kind: 'number' },
      { label: 'Seating force', unit: '', kind: 'number' },
    ],
  });
  const { editor, documents } = open(entryProblems, newBatch({ template }));
  const published = { planId: 'plan-1', plan: 'Winter', rifleId: 'rifle-1', cartridge: '', bullet: '' };
  // Called again below with a lower figure, as when a new edition of a table comes in. The powder
  // of the loads is set to the published one, or the two wouldn't be compared.
  const publish = (mostGrains: number) =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'N 150' })),
      publishedCharges: [{ ...published, bulletWeightGrains: 140, powder: 'N 150', mostGrains }],
    }));
  publish(42.5);
  const inputs = template.fields
    .filter(({ source }) => source === 'custom')
    .map((field) => entryValueInput(field, FIRST));
  const doubtOn = (input: BatchInput, typed: string) => {
    editor.type(input, typed);
    return editor.judge(input)?.message;
  };
  // Two texts for each of three columns give six results: 42 differs from the load, 44 is above
  // the most that is published, and the other two columns raise nothing.
  const doubts = inputs.flatMap((input) => ['42', '44'].map((typed) => doubtOn(input, typed)));
  const aboveMost = '“44 gr” is written here, and 42.5 gr is the most that is published. Is it right?';
  expect(doubts).toEqual([
    '“42 gr” is written here, and this load has 41.5 gr. Is it right?',
    aboveMost,
    ...[undefined, undefined, undefined, undefined],
  ]);
  const { raw } = reviewValueInputs(coalField, FIRST);
  // A raw reading is free text, so the unit has to be written out before it tells of a charge;
  // 71.2 is just the length.
  expect(['71.2', '44 gr'].map((typed) => doubtOn(raw, typed))).toEqual([undefined, aboveMost]);
  // In a reference a bare 44 may be any number, and only "44 gr" is asked about.
  expect(['44', '44 gr'].map((typed) => doubtOn(ENTRY_REFERENCES.ofRound(FIRST), typed))).toEqual([
    undefined,
    aboveMost,
  ]);
  // A round that was weighed has its own charge.
  const weighed = entryValueInput(template.fields.find(({ key }) => key === 'powder_charge')!, FIRST);
  // Once the round has a weighed charge, the question is which of the two is right. One answer
  // therefore writes 44 into the weighed field, and the other says that nobody knows.
  editor.type(weighed, '42.4');
  expect(editor.judge(ENTRY_REFERENCES.ofRound(FIRST))).toMatchObject({
    kept: 'THE CHARGE IS 42.4 GR',
    answers: [
      { label: 'IT HOLDS 44 GR', into: [{ field: { key: weighed.key }, text: '44' }] },
      { label: 'NOBODY KNOWS WHAT THEY HOLD' },
    ],
  });
  // Emptied again, so that the notice below comes from the owner's column and not from the weighed
  // charge.
  editor.type(weighed, '');

  editor.type(inputs[0]!, '42');
  await editor.save();
  // 42 was fine under 42.5 and is too much under 41.8, so a batch that was saved without complaint
  // has to speak up afterwards.
  publish(41.8);
  const row = batchRows(documents.latest())[0]!;
  expect(batchNotice(row, documents.latest())).toMatch(/^“42 gr” is written/);
  // Its rounds were fired or taken apart.
  expect(batchNotice({ ...row, trashedAt: row.updatedAt }, documents.latest())).toBe('');
});

// The same powder is named in the lot, in the notes and in the reference of a page, since a hint
// may stand in any of them. The load itself is said to have N160.
test.each<[words: string, input: BatchInput]>([
  ['Varget, tin 2', lot],
  ['N160 was out, used Varget', headerInput(ENTRY_HEADER, 'notes')],
  ['Varget page', ENTRY_REFERENCES.ofPage({ pageIndex: 1 })],
])(
  '“%s” at a batch is told once less of that powder is published, until its owner knows better',
  async (words, input) => {
    const { editor, documents } = open(entryProblems, newBatch({ powderChargeGrains: 41.5 }));
    editor.type(input, words);
    await editor.save();
    const rounds = { cartridge: '6.5 Creedmoor', bullet: 'Match', bulletWeightGrains: 140 };
    const said = { ...rounds, planId: 'p', plan: 'Winter', rifleId: 'rifle-1' };
    // N160 stays at 43, above the batch's 41.5, so whatever is told below comes from Varget, the
    // powder that the words name.
    const publish = (mostGrains: number) =>
      documents.update((document) => ({
        ...document,
        loads: document.loads.map((load) => ({ ...load, ...rounds, powder: 'N160' })),
        publishedCharges: [
          { ...said, powder: 'N160', mostGrains: 43 },
          { ...said, powder: 'Varget', mostGrains },
        ],
      }));
    const told = () => batchNotice(batchRows(documents.latest())[0]!, documents.latest());
    // 42 for the named powder still covers 41.5, and nothing is told.
    publish(42);
    expect(told()).toBe('');
    publish(41);
    expect(told()).toMatch(/^“Varget” is written here, .* 41 gr is published: do not load or fire 41\.5 gr/);
    // The owner's answer is kept for this notice and these words, and silences it.
    documents.update(withConfirmed([answerTo(told(), words)]));
    expect(told()).toBe('');
    // A lower maximum is news, and the earlier answer doesn't cover it.
    publish(40);
    expect(told()).toContain('40 gr is published');
  },
);

test('whoever keeps a measured charge that isn’t the batch’s is also told that it is too much', () => {
  const quick = newBatch({ template: QUICK_BATCH_TEMPLATE, powderChargeGrains: 41 });
  // The measured 40 differs from the batch's 41, so it isn't a copy, and typing into it leaves the
  // batch's charge alone.
  const { editor, documents } = open(entryProblems, setManualReloadBatchValue(quick, 'powder_charge', '40'));
  documents.update((document) => {
    const [load] = document.loads.map((each) => ({
      ...each,
      ...{ powder: 'Harrier', bullet: 'Fielding', bulletWeightGrains: 140 },
    }));
    const published = { ...load!, planId: 'plan-1', plan: 'Winter', mostGrains: 42.5 };
    return { ...document, loads: [load!], publishedCharges: [published] };
  });
  const field = QUICK_BATCH_TEMPLATE.fields.find(({ key }) => key === 'powder_charge')!;
  const measured = entryValueInput(field, null);
  editor.type(measured, '43.5');
  // One message for both matters: 43.5 is above the published 42.5, and it differs from the batch.
  // Showing just the question about differing rounds would hide the more serious one.
  expect(editor.judge(measured)?.message).toMatch(
    /^43\.5 gr exceeds the published maximum of 42\.5 gr .+ Were some rounds weighed with 43\.5 gr\?$/,
  );
});

// The cartridges are written as 6.5 RDG and 6.5 Ridge, which may or may not be the same. Such a
// maximum can't simply be applied, but it can't be passed over either.
test('rounds whose load is yet to be compared with a maximum that may be its own say so, until it is', () => {
  const { documents } = open(entryProblems, newBatch({ powderChargeGrains: 41.5 }));
  const published = { planId: 'plan-1', plan: 'Winter', rifleId: 'other', cartridge: '6.5 Ridge' };
  documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, cartridge: '6.5 RDG', powder: 'Kestrel N7' })),
    publishedCharges: document.loads.map(({ bullet, bulletWeightGrains }) => ({
      ...published,
      ...{ bullet, bulletWeightGrains, powder: 'Kestrel N7', mostGrains: 41 },
    })),
  }));
  // Reads row and document anew each time, since the updates replace both.
  const told = () => batchNotice(batchRows(documents.latest())[0]!, documents.latest());
  const compared = () => {
    const document = documents.latest();
    return [comparedAtLoad(document.loads[0]!, document), comparedAtBatch(batchRows(document)[0]!, document)];
  };
  expect(told()).toMatch(/gives 41 gr as the most for Kestrel N7 .+ in 6\.5 Ridge\. Compare 41\.5 gr/);
  // Nothing is said about a comparison before somebody has made one.
  expect(compared()).toEqual(['', '']);
  // Recorded at the load, yet it ends the notice of the batch too.
  documents.update(withCompared(documents.latest().loads[0]!.id));
  expect(told()).toBe('');
  const said = expect.stringMatching(
    /gives 41 gr .+ 41\.5 gr may be too much by that, and somebody has compared the two\.$/,
  );
  // Load and batch go on saying that the charge may be too much, now as something that has been
  // looked at.
  expect(compared()).toEqual([said, said]);
});

test('rounds are held to what is published also after their load was deleted for good', () => {
  const { documents } = open(entryProblems, newBatch({ powderChargeGrains: 45 }));
  const [load] = documents.latest().loads;
  const loaded = {
    cartridge: '.308 Winchester',
    powder: 'Harrier',
    bullet: 'Fielding',
    bulletWeightGrains: 155,
  };
  // Cartridge, powder and bullet are put on the batch's row as well as on the load, so the rounds
  // can still be compared when the load is gone.
  documents.update((document) => ({
    ...document,
    loads: [{ ...load!, ...loaded }],
    reloadBatches: document.reloadBatches.map((row) => ({ ...row, ...loaded })),
    publishedCharges: [{ ...loaded, planId: 'p', plan: 'Ladder', rifleId: 'r', mostGrains: 43 }],
  }));
  const told = () => batchNotice(batchRows(documents.latest())[0]!, documents.latest());
  expect(told()).toMatch(/^45 gr exceeds the published maximum of 43 gr/);
  // The load leaves the list and is noted as a former one, which is what deleting for good comes
  // to here.
  documents.update((document) => ({
    ...withFormer(document, { kind: 'load', id: load!.id }, '2026-12-26T00:00:00.000Z'),
    loads: [],
  }));
  // The same words as before the deletion: the rounds still exist, and what they hold hasn't
  // changed.
  expect(told()).toMatch(/^45 gr exceeds the published maximum of 43 gr/);
});

test('whoever corrects a charge that is too much says that the rounds never had it', () => {
  const { editor, documents } = open(entryProblems, newBatch({ powderChargeGrains: 45 }));
  const loaded = { cartridge: '7x57', powder: 'Harrier', bullet: 'Fielding', bulletWeightGrains: 155 };
  documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, ...loaded })),
    publishedCharges: [{ ...loaded, planId: 'p', plan: 'Ladder', rifleId: 'r', mostGrains: 43 }],
  }));
  // 42.5 is below the maximum of 43 and would raise no question by itself. Accepting it silently
  // would take away the warning from rounds that may well hold 45.
  editor.type(chargeOfBatch, '42.5');
  // The message names the recorded charge, why it is too much, and the new one; the answer offered
  // puts 45 back.
  expect(editor.judge(chargeOfBatch)).toMatchObject({
    message: expect.stringMatching(
      /recorded with 45 gr\. 45 gr exceeds .* of 43 gr .* Were they loaded with 42\.5 gr\?$/,
    ),
    answer: { enters: '45' },
  });
});

// 46 in the place of a single reference can be a number like any other. The same 46 at two rounds
// is no numbering, and then it may be a charge above 43.
test('a charge that was typed as the number of several rounds is asked about', () => {
  const { editor, documents } = open(entryProblems, newBatch({ powderChargeGrains: 41 }));
  const load = {
    ...documents.latest().loads[0]!,
    powder: 'Harrier',
    bullet: 'Match',
    bulletWeightGrains: 140,
  };
  documents.update((document) => withMaximumOfBook(load, 43)({ ...document, loads: [load] }));
  // The row indexes 1 and 2 are rounds 2 and 3 of the first page.
  const [first, second] = [1, 2].map((rowIndex) => ENTRY_REFERENCES.ofRound({ pageIndex: 1, rowIndex }));
  editor.type(first!, '46');
  expect(editor.judge(first!)).toBeUndefined();
  editor.type(second!, '46');
  // Asked once, at the first of the two, and not again at each round that has it.
  expect([first, second].map((input) => editor.judge(input!)?.message)).toEqual([
    expect.stringContaining('“46” is written here'),
    undefined,
  ]);
});

test('whoever takes some rounds apart, and loads them anew, is still warned of the others', async () => {
  const { editor, documents } = open(entryProblems, newBatch({ powderChargeGrains: 45 }));
  const loaded = { cartridge: '7x57', powder: 'Harrier', bullet: 'Fielding', bulletWeightGrains: 155 };
  documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, ...loaded })),
    publishedCharges: [{ ...loaded, planId: 'p', plan: 'Ladder', rifleId: 'r', mostGrains: 43 }],
  }));
  editor.type(chargeOfBatch, '42.5');
  // The new charge may be true for some of the rounds only, which is why this answer leads to a
  // second field instead of putting the old charge back.
  const { answers = [], kept } = editor.judge(chargeOfBatch)!;
  expect([answers.map(({ label }) => label), kept]).toEqual([['SOME STILL HOLD 45 GR'], 'ALL HOLD 42.5 GR']);
  // An answer says itself what it writes and where, so the test types it as the form would.
  const [{ field, text }] = answers[0]!.into as [{ field: BatchInput; text: string }];
  editor.type(field, text);
  // The order matters: what some still hold is entered first, and then the new charge is confirmed
  // for the others.
  editor.confirm(chargeOfBatch.key, '42.5');
  expect(editor.judge(field)).toBeUndefined();
  expect(await editor.save()).toBe(true);
  const [row] = batchRows(documents.latest());
  // The batch says 42.5 by now, and the warning comes from the 45 that some still hold.
  expect(batchNotice(row!, documents.latest())).toMatch(/^45 gr exceeds the published maximum of 43 gr/);
});

// 5 % more than 42 is 44.1. In the last case the batch's own 43.5 is above the maximum already,
// and the notes still have to be taken up.
test.each([
  [42, 'all of these really hold 44.5 gr', '44.5'],
  [42, 'all 5 % heavier', '44.1'],
  [43.5, 'all of these really hold 44.5 gr', '44.5'],
])(
  'what notes say that rounds of %d gr really hold can be said of their charge: “%s”',
  (powderChargeGrains, words, grains) => {
    const { editor, documents, text } = open(entryProblems, newBatch({ powderChargeGrains }));
    const parts = { powder: 'Harrier', bullet: 'Match', bulletWeightGrains: 140 };
    const load = { ...documents.latest().loads[0]!, ...parts };
    documents.update((document) => withMaximumOfBook(load, 43)({ ...document, loads: [load] }));
    const notes = headerInput(ENTRY_HEADER, 'notes');
    editor.type(notes, words);
    // The first answer is the one that takes the notes at their word.
    const [answer] = editor.judge(notes)!.answers!;
    expect(answer!.label).toBe(`THEY HOLD ${grains} GR`);
    // An answer may write into several fields, so all of them are typed.
    for (const { field, text: entered } of answer!.into!) editor.type(field as BatchInput, entered!);
    // Some answers settle the doubt by themselves, and then the notes count as confirmed too.
    if (answer!.endsDoubt) editor.confirm(notes.key, words);
    expect(text(chargeOfBatch)).toBe(grains);
    expect(editor.judge(notes)).toBeUndefined();
    // The doubt has moved from the notes to the charge: 44.5 or 44.1 stands there now, above 43,
    // and asks in its own right.
    expect(editor.judge(chargeOfBatch)?.message).toContain('exceeds');
  },
);

// After the words come the labels that are expected before the last one. "wrong jar" names neither
// a charge nor a powder, so nothing but the last answer can be offered.
test.each<[words: string, ...others: string[]]>([
  ['dobbel ladning i to av dem', 'THEY HOLD ANOTHER CHARGE', 'SOME HOLD ANOTHER CHARGE'],
  ['The scale was off', 'THEY HOLD ANOTHER CHARGE', 'SOME HOLD ANOTHER CHARGE'],
  ['last 20 with Corvane 147', 'IT IS CORVANE 147', 'SOME HAVE CORVANE 147'],
  ['wrong jar'],
  ['20 of them with Thistle 9, 43 gr', 'THEY HOLD THISTLE 9', 'SOME HOLD THISTLE 9'],
])(
  'words that don’t say what rounds hold can be true, and nobody is to fire these then: “%s”',
  async (words, ...others) => {
    const { editor, documents } = open(entryProblems, newBatch({ powderChargeGrains: 42 }));
    const parts = { powder: 'Harrier', bullet: 'Corvane', bulletWeightGrains: 140 };
    const load = { ...documents.latest().loads[0]!, ...parts };
    documents.update((document) => withMaximumOfBook(load, 43)({ ...document, loads: [load] }));
    const notes = headerInput(ENTRY_HEADER, 'notes');
    editor.type(notes, words);
    const { answers = [] } = editor.judge(notes)!;
    expect(answers.map(({ label }) => label)).toEqual([...others, 'NOBODY KNOWS WHAT THEY HOLD']);
    // The last answer says that nobody knows, and it is there whatever the words were.
    const answer = answers.at(-1);
    const [{ field, text }] = answer!.into as [{ field: BatchInput; text: string }];
    editor.type(field, text);
    expect(editor.judge(field)).toBeUndefined();
    await editor.save();
    const [row] = batchRows(documents.latest());
    // The batch keeps its 42 gr. That it is unknown what some hold is stored beside it, as words
    // in the place of a number.
    expect(row).toMatchObject({ powderChargeGrains: 42, grainsOfSome: text });
    expect(batchNotice(row!, documents.latest())).toMatch(
      /^Nobody knows .* in some of these rounds\. Do not/,
    );
    // Emptying the field would lift the warning, so it asks whether those rounds were taken apart.
    editor.type(field, '');
    expect(editor.judge(field)?.message).toMatch(/taken apart\?$/);
  },
);

test('a sheet for new rounds asks what is in a jar whose label stands on earlier ones', async () => {
  const { documents, stored } = open();
  const parts = { powder: 'Red jar', bullet: 'Match', bulletWeightGrains: 140, powderChargeGrains: 42.5 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  // Two real powders get maxima, 43.5 and 42, around the batch's 42.5. The load itself just says
  // "Red jar", and which of the two is in it decides whether the charge is too much.
  documents.update((document) =>
    [
      { powder: 'Norrsken 88', most: 43.5 },
      { powder: 'Norrkrut 204', most: 42 },
    ].reduce((before, { powder, most }) => withMaximumOfBook({ ...load, powder }, most)(before), {
      ...document,
      loads: [load],
    } as LocalData),
  );
  const recipe = recipeOf(load);
  // A sheet that was begun from the load but isn't stored yet. It gets its own unsaved forms, so
  // the two sheets share nothing but the document.
  const begun = (id: string) => {
    const batch = { ...stored(), id, powderChargeGrains: 42.5 };
    const ports = { documents, unsavedForms: memoryForms(), begunWith: { recipe, compared: recipe } };
    const editor = createBatchEditor(ports, batch, entryProblems);
    onTestFinished(editor.open());
    return editor;
  };
  const first = begun('first').judge(chargeOfBatch)!.answers!;
  // The answer is kept in the document, which is why a new editor for the same sheet doesn't ask
  // again.
  documents.update(withConfirmed(first.find(({ label }) => label === 'NO, IT IS NORRSKEN 88')!.keeps));
  expect(begun('first').judge(chargeOfBatch)).toBeUndefined();
  // From now on an earlier batch carries the label, too. A jar may have been refilled since, so
  // the old answer can't simply be taken over.
  documents.update((document) => ({
    ...document,
    reloadBatches: batchRows(document).map((row) => ({ ...row, powder: 'Red jar' })),
  }));
  const next = begun('next');
  const { message, answers = [] } = next.judge(chargeOfBatch)!;
  expect(message).toBe(
    '“Red jar” stands in earlier records, too. It was Norrsken 88 then. Which powder is in these?',
  );
  expect(answers.map(({ label }) => label)).toEqual(['NORRSKEN 88', 'NORRKRUT 204', 'ANOTHER ONE']);
  // Types whatever an answer writes, here and in the steps below.
  const say = ({ into = [] }: KeptAnswer) =>
    into.forEach(({ field, text }) => {
      next.type(field as BatchInput, text!);
    });
  say(answers.at(-1)!);
  expect(next.getState().held?.recipe.powder).toBe('another powder');
  const back = next.judge(chargeOfBatch)!;
  expect([back.kept, back.answers?.[0]?.label]).toEqual(['KEEP 42.5', 'IT IS RED JAR AFTER ALL']);
  // Going back has to bring up the first question again, and not count as an answer to it.
  say(back.answers![0]!);
  expect(next.judge(chargeOfBatch)?.message).toBe(message);
  const [{ field, text }] = answers[0]!.into as [{ field: BatchInput; text: string }];
  // Keeping the answer comes first, then its text is typed; after both the recipe names the powder
  // itself and not the label.
  documents.update(withConfirmed(answers[0]!.keeps));
  next.type(field, text);
  expect(next.judge(chargeOfBatch)).toBeUndefined();
  expect(next.getState().held?.recipe.powder).toBe('Norrsken 88');
});

// A sheet that was begun from a load holds its recipe in the editor, a stored one has it in its
// row. The answer has to reach either.
test.each([false, true])(
  'the other powder that words name can be what is in the rounds of a sheet: begun %s',
  async (isBegun) => {
    const { documents, stored } = open(entryProblems, newBatch({ powderChargeGrains: 42.5 }));
    const parts = { powder: 'Norrfors 203', bullet: 'Match', bulletWeightGrains: 140 };
    const load = { ...documents.latest().loads[0]!, ...parts, powderChargeGrains: 42.5 };
    const other = { ...load, powder: 'Norrfors 204' };
    // 42.5 gr is allowed for 203, with 43.5 as its maximum, and too much for 204, with 42.
    documents.update((document) =>
      withMaximumOfBook(other, 42)(withMaximumOfBook(load, 43.5)({ ...document, loads: [load] })),
    );
    const [recipe, unsavedForms] = [recipeOf(load), memoryForms()];
    const begunWith = isBegun ? { recipe, compared: recipe } : undefined;
    const editor = createBatchEditor({ documents, unsavedForms, begunWith }, stored(), entryProblems);
    onTestFinished(editor.open());
    const notes = headerInput(ENTRY_HEADER, 'notes');
    // The number alone is enough to point to the other powder, as the names differ in nothing
    // else.
    editor.type(notes, 'krutet var 204');
    const { kept, answers = [] } = editor.judge(notes)!;
    expect([kept, ...answers.map(({ label }) => label)]).toEqual([
      'YES, IT IS NORRFORS 203',
      'THEY HOLD NORRFORS 204',
      'SOME HOLD NORRFORS 204',
      'NOBODY KNOWS WHAT THEY HOLD',
    ]);
    for (const { field, text } of answers[0]!.into!) editor.type(field as BatchInput, text!);
    expect(editor.judge(notes)).toBeUndefined();
    // Before any save, the editor already compares with the maximum of the powder that was chosen.
    expect(editor.known().published?.mostGrains).toBe(42);
    await editor.save();
    const [row] = batchRows(documents.latest());
    // The powder is stored with the batch, while its charge stays as it was, and so the notice
    // below has to appear.
    expect(row).toMatchObject({ powder: 'Norrfors 204', powderChargeGrains: 42.5 });
    expect(batchNotice(row!, documents.latest())).toMatch(/^42\.5 gr exceeds .* of 42 gr/);
  },
);

// Zero counts as clearing the field, since no round holds 0 gr of powder on purpose.
test.each(['', '0'])('a charge that is too much isn’t cleared unasked: “%s”', (typed) => {
  const { editor, documents } = open(entryProblems, newBatch({ powderChargeGrains: 45 }));
  const load = {
    ...documents.latest().loads[0]!,
    powder: 'Harrier',
    bullet: 'Match',
    bulletWeightGrains: 140,
  };
  documents.update((document) => withMaximumOfBook(load, 43)({ ...document, loads: [load] }));
  editor.type(chargeOfBatch, typed);
  // The recorded 45 is above 43, and an empty field would end that warning. The answer offers to
  // put it back.
  expect(editor.judge(chargeOfBatch)).toMatchObject({
    message: expect.stringMatching(/^These rounds were recorded with 45 gr\. .* Is that wrong\?$/),
    answer: { label: 'THEY HOLD 45 GR', enters: '45' },
  });
});

test('of some rounds that were recorded with too much, nobody may know any more what they hold', () => {
  // The batch's 42 is within the maximum of 43, and the 44 of some rounds is above it.
  const { editor, documents } = open(entryProblems, {
    ...newBatch({ powderChargeGrains: 42 }),
    grainsOfSome: 44,
  });
  const parts = { powder: 'Harrier', bullet: 'Match', bulletWeightGrains: 140 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  documents.update((document) => withMaximumOfBook(load, 43)({ ...document, loads: [load] }));
  editor.type(CHARGES.ofSome, '');
  expect(editor.judge(CHARGES.ofSome)?.message).toContain('recorded with 44 gr');
  // Words that say it isn't known may replace the number without a question, because the rounds
  // stay marked that way.
  editor.type(CHARGES.ofSome, 'not known');
  expect(editor.judge(CHARGES.ofSome)).toBeUndefined();
});

// No maximum plays a part here. What is left, 41 gr for some, could be mistaken for the charge of
// the whole batch once the 42 is cleared.
test('what some rounds hold doesn’t tell of the others, whose charge is cleared', () => {
  const { editor } = open(entryProblems, { ...newBatch({ powderChargeGrains: 42 }), grainsOfSome: 41 });
  editor.type(chargeOfBatch, '');
  expect(editor.judge(chargeOfBatch)).toMatchObject({
    answer: { label: 'THEY HOLD 42 GR' },
    kept: 'NOBODY KNOWS WHAT THEY HOLD',
  });
});

test.each(['350', ''])(
  'a weight that told of too much powder isn’t replaced unasked: “%s”',
  async (typed) => {
    // Neither column is a charge. The powder has to be reckoned from the weight of the round and
    // of its empty case.
    const builtInFieldKeys = ['case_weight', 'finished_round_weight'];
    const template = createReloadWorksheetTemplate({ layout: 'individual_rounds', builtInFieldKeys });
    const { editor, documents } = open(entryProblems, newBatch({ template, powderChargeGrains: 40.5 }));
    const parts = { powder: 'Harrier', bullet: 'Match', bulletWeightGrains: 140 };
    const load = { ...documents.latest().loads[0]!, ...parts };
    documents.update((document) => withMaximumOfBook(load, 41)({ ...document, loads: [load] }));
    const [brass, round] = template.fields.map((field) => entryValueInput(field, FIRST));
    editor.type(brass!, '166');
    // 356.1 - 166 - 140 leaves 50.1 gr for whatever isn't case or bullet, and the message below
    // takes some 45 of them for powder. That is above 41.
    editor.type(round!, '356.1');
    // The weight may stay, since it is what the scale said, but it has to be meant.
    expect(editor.judge(round!)).toMatchObject({ kept: 'KEEP 356.1' });
    await editor.save();
    // Saved, and therefore not asked about any more.
    expect(editor.judge(round!)).toBeUndefined();
    // With 350 just 44 gr would be left, and an empty field would leave nothing to reckon with.
    // Either way the warning would be lost, so it is asked about.
    editor.type(round!, typed);
    expect(editor.judge(round!)).toMatchObject({
      message: expect.stringMatching(
        /round 1 holds some 45 gr of powder\. .* of 41 gr .* Is that no longer so\?$/,
      ),
      answer: { enters: '356.1' },
    });
  },
);

// 2.95 g are 45.53 gr and 4.53 with its point moved is 45.3, so both can be offered as readings.
// 2.7 g would be 41.67 gr, below the maximum of 43.2, and isn't offered.
test.each([
  ['grams', '2.95', ['THEY HOLD 45.5 GR', 'IT IS 45.53 GR']],
  ['grams below the maximum', '2.7', ['THEY HOLD 45.5 GR']],
  ['a slipped point', '4.53', ['THEY HOLD 45.5 GR', 'IT IS 45.3 GR']],
])('%s never take the warning from rounds that hold too much', (_, typed, ways) => {
  const { editor, documents } = open(entryProblems, newBatch({ powderChargeGrains: 45.5 }));
  const loaded = { cartridge: '7x57', powder: 'Harrier', bullet: 'Fielding', bulletWeightGrains: 155 };
  documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, ...loaded, muzzleVelocityFps: 2600 })),
    publishedCharges: [{ ...loaded, planId: 'p', plan: 'Ladder', rifleId: 'r', mostGrains: 43.2 }],
  }));
  editor.type(chargeOfBatch, typed);
  const { mayStand, readings = [], answer } = editor.judge(chargeOfBatch) ?? {};
  // The text can't simply be kept: one of the ways offered has to be taken, or another charge
  // typed.
  expect(mayStand).toBe(false);
  expect([...readings, ...(answer ? [answer] : [])].map(({ label }) => label)).toEqual(ways);
});

test('in a column in grams, a charge that is too much is put back in grams', async () => {
  // The owner's own column, in grams, and nothing besides. Its label says that it is a charge.
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: [],
    customFields: [{ label: 'Charge', unit: 'g', kind: 'number' }],
  });
  const { editor, documents } = open(entryProblems, newBatch({ template }));
  const input = entryValueInput(template.fields[0]!, FIRST);
  // 2.92 g are about 45.06 gr; the maximum comes in after the save, so it is stored without a
  // question.
  editor.type(input, '2.92');
  expect(await editor.save()).toBe(true);
  const loaded = { cartridge: '7x57', powder: 'Harrier', bullet: 'Fielding', bulletWeightGrains: 155 };
  documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, ...loaded })),
    publishedCharges: [{ ...loaded, planId: 'p', plan: 'Ladder', rifleId: 'r', mostGrains: 43 }],
  }));
  // 2.69 g are about 41.5 gr, below the 43 that is published, so the correction would end the
  // warning.
  editor.type(input, '2.69');
  // The message speaks in grains, as the maximum does, but the answer has to enter grams, or 45
  // would land in a column of grams.
  expect(editor.judge(input)).toMatchObject({
    message: expect.stringMatching(/^These rounds were recorded with 45\.\d+ gr\./),
    answer: { enters: '2.92' },
  });
});

test('rounds are held to what is published for the cartridge that they were loaded for, whatever their load is for by now', () => {
  const { documents } = open(entryProblems, newBatch({ powderChargeGrains: 45 }));
  const loaded = { cartridge: '7x57', powder: 'Harrier', bullet: 'Fielding', bulletWeightGrains: 155 };
  const published = { ...loaded, planId: 'p', plan: 'Ladder', rifleId: 'rifle-1', mostGrains: 43 };
  // The load has moved on to 7x64, while the row still says 7x57, the cartridge that the maximum
  // was published for. The 7x64 is listed with it as another cartridge, and that must not take the
  // maximum away from the rounds.
  documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, ...loaded, cartridge: '7x64' })),
    reloadBatches: document.reloadBatches.map((row) => ({ ...row, ...loaded })),
    publishedCharges: [{ ...published, otherCartridges: ['7x64'] }],
  }));
  const [row] = batchRows(documents.latest());
  expect(batchNotice(row!, documents.latest())).toMatch(/^45 gr exceeds the published maximum of 43 gr/);
});

test('a batch that two phones tell of differently says so beside either charge, or names what else differs', () => {
  const { documents } = open(entryProblems, newBatch({ powderChargeGrains: 41 }));
  const [row] = batchRows(documents.latest());
  const copy = copyOf(row!, 'm');
  // Puts the batch and its other version side by side into one document and reads the notice of
  // either.
  const kept = (other: typeof copy) => {
    const document = { ...documents.latest(), reloadBatches: [row!, other] as never };
    return [row!, other].map((each) => batchNotice(each, document));
  };
  // Just the record inside the copy changes, and its charge is 39.5 instead of 41.
  const other = { ...copy, recordV2: newBatch({ id: copy.id, powderChargeGrains: 39.5 }) };
  const told = (charge: string) => expect.stringContaining(`the other version says ${charge} gr.`);
  // Each side quotes the other one's charge, so whoever opens either sees the contradiction.
  expect(kept(other as typeof copy)).toEqual([told('39.5'), told('41')]);
  // A copy that says the same has nothing to tell.
  expect(kept(copy)).toEqual(['', '']);
  expect(kept({ ...copy, powder: 'Harrier 7' } as typeof copy)[0]).toContain('says 41 gr Harrier 7. Find');
  // Several differences at once: the charge, the brass and the number of rounds, which the notice
  // lists in one sentence.
  const fewer = newBatch({ id: copy.id, powderChargeGrains: 39.5, intendedRoundCount: 12 });
  expect(kept({ ...copy, brass: 'Oryx lot 4', recordV2: fewer } as typeof copy)[0]).toContain(
    'says 39.5 gr, “Oryx lot 4” for brass and “12” for Quantity. Find',
  );
  // Now the charges agree and a single length differs, which one of the two versions doesn't have
  // at all.
  const measured = setManualReloadRoundValue(
    newBatch({ id: copy.id, powderChargeGrains: 41 }),
    { ...FIRST, fieldKey: 'coal' },
    '78.3',
  );
  expect(kept({ ...copy, recordV2: measured } as typeof copy)).toEqual([
    expect.stringContaining('the other version says “78.3” for Round 1, COAL (mm). Find out'),
    expect.stringContaining('the other version says nothing for Round 1, COAL (mm). Find out'),
  ]);
});

// If a text that can't be read were taken as empty, a save would wipe the value that stood there.
// The review therefore holds on to the text and names the field.
test('the review names a number that it can’t read, instead of losing it', async () => {
  const { editor, text, stored } = open(reviewProblems);
  const { value } = reviewValueInputs(coalField, FIRST);
  const rounds = headerInput(REVIEW_HEADER, 'intendedRoundCount');
  editor.type(value, '7l');
  editor.type(rounds, 'ten');
  expect(reviewProblems(editor.getState())).toEqual([
    'Value to use for COAL, round 1 must be a valid number.',
    'Number of rounds must be a valid number.',
  ]);
  expect(text(value)).toBe('7l');
  // A comma does for a point. The number of rounds may be empty, so clearing it solves its
  // problem, too.
  editor.type(value, '71,5');
  editor.type(rounds, '');
  expect(await editor.save()).toBe(true);
  expect(cellOfRound(stored(), 1).proposed).toBe(71.5);
});

test('a value far from those of the other rounds is asked about, until it is confirmed or stored', async () => {
  const { editor } = open();
  // The third value has its point one place too far left; 7.13 should read like its neighbours.
  const rounds = ['71.2', '71.3', '7.13', '71.2'].map((typed, rowIndex) => {
    const input = entryValueInput(coalField, { pageIndex: 1, rowIndex });
    editor.type(input, typed);
    return input;
  });
  const slip = rounds[2]!;
  // Judging the unsaved inputs, as before a save, finds the slip and nothing else, and offers the
  // value with the point moved.
  expect(editor.unsaved(rounds).flatMap((input) => editor.judge(input) ?? [])).toEqual([
    {
      key: slip.key,
      mayStand: true,
      message: '7.13 mm is far from the usual 71.2 mm. Is the point in its place?',
      instead: '71.3',
    },
  ]);
  editor.confirm(slip.key, '7.13');
  expect(editor.judge(slip)).toBeUndefined();
  // The same number in another spelling is asked about again, since the answer was given to the
  // text.
  editor.type(slip, '7,13');
  expect(editor.judge(slip)).toBeDefined();
  await editor.save();
  // What is stored counts as accepted, also without an answer.
  expect(editor.judge(slip)).toBeUndefined();
});

test.each([
  ['case_weight', 92, true],
  ['finished_round_weight', 92.5, true],
  ['case_weight', 240, false],
  ['finished_round_weight', 540, false],
])('a charge of 92 gr that was typed as %s is asked about: %s gr', (key, grains, isAsked) => {
  // The load has 92 gr. A case or a whole round of about that weight is likely to be the charge in
  // the wrong field, while 240 and 540 gr are far from it.
  const doubt = besideUsualDoubt({ key, unit: 'gr' }, grains, { ofLoad: 92 });
  expect(doubt?.message.includes('Is it the powder charge?') ?? false).toBe(isAsked);
});

test('rounds that were all measured in inches are each offered in millimetres', () => {
  const { editor } = open();
  // Judged right after each entry, so even the first round has to be recognised with no others to
  // compare it with.
  const offered = [2.8, 2.81, 2.805, 2.8].map((inches, rowIndex) => {
    const input = entryValueInput(coalField, { pageIndex: 1, rowIndex });
    editor.type(input, String(inches));
    return editor.judge(input)?.instead;
  });
  // Inches times 25.4, to two decimals: 2.8 gives 71.12, 2.81 gives 71.37 and 2.805 gives 71.25.
  expect(offered).toEqual(['71.12', '71.37', '71.25', '71.12']);
  // Also beside those that were put right.
  const { editor: other } = open();
  const corrected = ['71.12', '71.37', '2.805'].map((typed, rowIndex) => {
    const input = entryValueInput(coalField, { pageIndex: 1, rowIndex });
    other.type(input, typed);
    return other.judge(input)?.instead;
  });
  expect(corrected).toEqual([undefined, undefined, '71.25']);
});

// The editor knows no usual size for such a column, so it can go by the other values alone. Three
// close ones around 8.57 show up the 85.6; values from 0.5 to 12 show up nothing.
test.each([
  [
    'a slipped point',
    ['8.55', '8.57', '85,6', '8.58'],
    ['85.6 mm is far from the usual 8.57 mm. Is the point in its place?'],
  ],
  ['what differs anyway', ['0.5', '3', '1', '12'], []],
])('a column of the owner’s own: %s', (_, typed, messages) => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: [],
    customFields: [{ label: 'Neck', unit: 'mm', kind: 'number' }],
  });
  const { editor } = open(entryProblems, newBatch({ template }));
  const inputs = typed.map((text, rowIndex) => {
    const input = entryValueInput(template.fields[0]!, { pageIndex: 1, rowIndex });
    editor.type(input, text);
    return input;
  });
  expect(inputs.flatMap((input) => editor.judge(input)?.message ?? [])).toEqual(messages);
});

// What is usual depends on the unit. 0.002 in is an ordinary bump and stands in a column of
// inches, but in one of millimetres it becomes 0.002 x 25.4 = 0.0508. The other way round, 0.05 mm
// in inches is 0.001969.
test.each([
  ['0.002', 'mm', '0.0508'],
  ['0.002', 'in', undefined],
  ['0.05', 'in', '0.001969'],
])('a shoulder bump of %s in a column of %s', (typed, unit, instead) => {
  const template = createReloadWorksheetTemplate({
    layout: 'basic_summary',
    builtInFieldKeys: [],
    customFields: [{ label: 'Shoulder bump', unit }],
  });
  const { editor } = open(entryProblems, newBatch({ template }));
  const input = entryValueInput(template.fields[0]!, null);
  editor.type(input, typed);
  expect(editor.judge(input)?.instead).toBe(instead);
});

test('on a page that was just added, a slip is asked about before the first save, as everywhere', async () => {
  const { editor } = open();
  const rounds = ['71.2', '71.3', '71.2'].map((typed, rowIndex) => {
    const input = entryValueInput(coalField, { pageIndex: 1, rowIndex });
    editor.type(input, typed);
    return input;
  });
  await editor.save();
  // The page is added by a change of the batch and not by typing, and it isn't stored yet, so
  // there is no saved version of it to compare with.
  editor.change((batch) => appendManualReloadRoundsPage(batch));
  const [added, empty] = [0, 1].map((rowIndex) => entryValueInput(coalField, { pageIndex: 2, rowIndex }));
  const reference = ENTRY_REFERENCES.ofPage({ pageIndex: 2 });
  // 712,5 has its point one place too far right, beside three saved rounds of about 71.
  editor.type(added!, '712,5');
  editor.type(reference, '47 gr');
  // The saved rounds and the empty one are passed in as well, and must not come out as unsaved.
  const unsaved = editor.unsaved([...rounds, added!, empty!, reference]);
  expect(unsaved.map((input) => [input.key, editor.judge(input)?.message])).toEqual([
    [added!.key, expect.stringContaining('712.5 mm is far from the usual')],
    [reference.key, expect.stringContaining('“47 gr” is written here')],
  ]);
});

test('rounds that are longer than the others, or than their load was tested with, are asked about', () => {
  const { editor, documents } = open();
  const inputs = [0, 1, 2, 3].map((rowIndex) => entryValueInput(coalField, { pageIndex: 1, rowIndex }));
  // Fills the four rounds and gathers the messages, so each call replaces the values of the one
  // before.
  const judged = (values: readonly string[]) => {
    inputs.forEach((input, i) => {
      editor.type(input, values[i]!);
    });
    return inputs.flatMap((input) => editor.judge(input)?.message ?? []);
  };
  // The middle of the four values is (71.3 + 71.9) / 2 = 71.6, and 74 is 2.4 above it. 71.9 is no
  // cause for a question.
  expect(judged(['71.2', '71.9', '71.3', '74'])).toEqual([
    expect.stringMatching(/^74 mm is 2\.4 mm longer than the others of its batch, 71\.6 mm\./),
  ]);
  // An earlier batch of the same load with 70 mm gives a second measure. 71.2 is 1.2 mm longer and
  // asked about; 71 and 70.9 are within a millimetre and pass.
  const before = setManualReloadBatchValue(newBatch({ id: 'reload-0' }), 'coal', '70');
  documents.update((current) => withRecordBatch(current, before));
  expect(judged(['71.2', '71', '70.9', '71'])).toEqual([
    expect.stringMatching(/^71\.2 mm is 1\.2 mm longer than in the other batch of its load, 70 mm\./),
  ]);
  // What the load was tested with, 71.2 mm, is now on record at the load and is what the rounds
  // are measured against: 73 - 71.2 = 1.8.
  const tested = { coal: { enteredText: '71.2', canonicalDecimal: '71.2', unit: 'mm' } };
  documents.update((current) => ({
    ...current,
    loads: current.loads.map((load) => ({ ...load, acceptedLoadProvenance: { recipe: tested } })),
  }));
  // Once for the batch, and not for every round of it.
  expect(judged(['73', '73.1', '73', '72'])).toEqual([
    expect.stringMatching(/^73 mm is 1\.8 mm longer than those that its load was tested with/),
  ]);
});

test('what two people enter in one batch meets, also where both write notes', async () => {
  const { editor, arrive, stored, text } = open();
  arrive({ notes: 'first' });
  // Nothing has been typed yet, so the other version is simply taken over.
  expect(editor.getState().batch.notes).toBe('first');

  editor.type(lot, 'Mine');
  editor.type(coal, '71.2');
  // Both add a line of their own below the same first one, which is what lets the two be joined.
  editor.type(headerInput(ENTRY_HEADER, 'notes'), 'first\nNew primers');
  const second = { pageIndex: 1, rowIndex: 1, fieldKey: 'coal' };
  arrive({ ...setManualReloadRoundValue(stored(), second, '71.4'), notes: 'first\nWindy' });
  // Different rounds and joined notes are no conflict, but the edits are still to be saved.
  expect(editor.getState().save).toMatchObject({ dirty: true, conflict: false });
  expect(text(coal)).toBe('71.2');
  expect(await editor.save()).toBe(true);
  // Their line comes first and one's own after it, with the shared line once.
  expect(stored()).toMatchObject({ lot: 'Mine', notes: 'first\nWindy\nNew primers' });
  expect([1, 2].map((round) => cellOfRound(stored(), round).proposed)).toEqual([71.2, 71.4]);
  // The statistics cover both rounds, the one that came in and the one that was typed.
  expect(stored().aggregate.measuredRoundCount).toBe(2);
});

test('what two phones saved at once meets in the worksheet that is still open', async () => {
  const { editor, documents, stored } = open();
  const before = stored();
  editor.type(coal, '71.2');
  expect(await editor.save()).toBe(true);
  const mine = documents.latest().reloadBatches[0]!;
  documents.update((current) => {
    // Built on the version from before the save, so it lacks the 71.2 and would replace it. What
    // was saved here survives as the copy beside it.
    const theirs = withRecordBatch(current, { ...before, notes: 'Windy', updatedAt: aheadOf(stored()) });
    const copy = copyOf(mine, 'mark');
    return { ...theirs, reloadBatches: [...theirs.reloadBatches, copy] };
  });
  // The editor takes their notes and keeps its own length as an unsaved edit, though it had been
  // saved before.
  expect(editor.getState()).toMatchObject({ batch: { notes: 'Windy' }, save: { dirty: true } });
  expect(await editor.save()).toBe(true);
  expect(stored().notes).toBe('Windy');
  expect(cellOfRound(stored(), 1).proposed).toBe(71.2);
});

// Unlike in the test before, both have changed the same value, so the owner has to decide.
test.each(['mine', 'theirs'] as const)(
  'once the owner has said that %s is right of what two phones saved at once, its copy lies in Trash',
  async (stands) => {
    const { editor, documents, stored } = open();
    const before = stored();
    editor.type(coal, '71.2');
    await editor.save();
    const mine = documents.latest().reloadBatches[0]!;
    const theirs = setManualReloadRoundValue(before, { ...FIRST, fieldKey: 'coal' }, '71.4');
    documents.update((current) => {
      const met = withRecordBatch(current, { ...theirs, updatedAt: aheadOf(stored()) });
      return { ...met, reloadBatches: [...met.reloadBatches, copyOf(mine, 'mark')] };
    });
    editor.settle(stands);
    // With "theirs" nothing differs from the stored batch any more, so there is nothing to save
    // and the result is false. The copy has to go to Trash all the same.
    expect(await editor.save()).toBe(stands === 'mine');
    const [batch, copy] = batchRows(documents.latest());
    expect([batch, copy].map((row) => lifecycleOf(row!).state)).toEqual(['active', 'trashed']);
    // The copy isn't altered on its way to Trash, so the 71.2 can still be looked up there,
    // whichever version won.
    expect(cellOfRound(copy!.recordV2!, 1).proposed).toBe(71.2);
  },
);

test.each([
  ['mine', '71.2'],
  ['theirs', '71.4'],
] as const)('of one value that both have changed, the user takes %s', async (stands, value) => {
  const { editor, arrive, stored, reopen } = open();
  editor.type(coal, '71.2');
  editor.type(lot, 'Mine');
  arrive(setManualReloadRoundValue(stored(), { ...FIRST, fieldKey: 'coal' }, '71.4'));
  // A save must not choose between 71.2 and 71.4 by itself.
  expect(await editor.save()).toBe(false);
  const clash = { label: 'Round 1, COAL (mm)', mine: '71.2', theirs: '71.4' };
  // The clash outlives the app's end: the reopened editor finds the same one from the unsaved form
  // and the stored batch.
  expect([editor, reopen()].map(({ clashes }) => clashes())).toEqual([[clash], [clash]]);
  editor.settle(stands);
  expect(await editor.save()).toBe(true);
  // The decision is about the one value. The lot, which only this side changed, is saved in both
  // cases.
  expect(stored().lot).toBe('Mine');
  expect(cellOfRound(stored(), 1).raw).toBe(value);
});

test('a version that arrives when a save has just begun is not written over', async () => {
  const { editor, arrive, stored } = open();
  editor.type(lot, 'Mine');
  // Not awaited here, so that the other version comes in between the beginning of the save and its
  // end.
  const save = editor.save();
  arrive({ notes: 'theirs' });
  expect(await save).toBe(false);
  // The save gave way: their notes are stored and nothing of one's own is.
  expect(stored()).toMatchObject({ lot: 'Lot 1', notes: 'theirs' });
  // The edit wasn't lost. A second try, now based on their version, stores both.
  expect(await editor.save()).toBe(true);
  expect(stored()).toMatchObject({ lot: 'Mine', notes: 'theirs' });
});

test('a refused save keeps the edits and says why', async () => {
  const { editor, refuseWrites } = open();
  editor.type(lot, 'Mine');
  // Refused after the typing, so the edit exists before the write fails.
  refuseWrites('Disk full');
  expect(await editor.save()).toBe(false);
  // Still dirty, so that another save can be tried, and the message says that nothing typed is
  // gone.
  expect(editor.getState()).toMatchObject({
    batch: { lot: 'Mine' },
    save: { dirty: true, error: expect.stringContaining('Your entered values are retained') },
  });
});

// A file is known by what it is and where it lies: the second report has another ID but the same
// kind and URI, and isn't added.
test('a file is added once, to the batch as it is stored by now', () => {
  const { documents, arrive, stored } = open();
  const report = { id: 'report', kind: 'pdf', uri: 'file:///r.pdf', createdAt: '', caption: null } as const;
  // The stored batch moves on first. Adding the file to an older version would undo these notes.
  arrive({ notes: 'newer' });
  recordBatchArtifact(documents, 'reload-1', report);
  recordBatchArtifact(documents, 'reload-1', { ...report, id: 'again' });
  expect(stored()).toMatchObject({ notes: 'newer', artifactRefs: [report] });
});

// A number with letters behind it has no place in the batch itself, so the text has to be kept
// with the unsaved form.
test.each([
  ['entry', entryProblems, headerInput(ENTRY_HEADER, 'powderChargeGrains')],
  ['review', reviewProblems, reviewValueInputs(coalField, FIRST).value],
])('a number that can’t be read outlives the app’s end at the %s', async (_, problems, input) => {
  const { editor, reopen } = open(problems);
  editor.type(input, '41.5g');
  const reopened = reopen();
  expect(inputText(reopened.getState(), input)).toBe('41.5g');
  // The problem comes back with the text, and still keeps the batch from being saved.
  expect(await reopened.save()).toBe(false);
});

test('edits that the app’s end cut off are back, and give way to nothing that came meanwhile', async () => {
  const { editor, arrive, reopen } = open();
  editor.type(coal, '71.2');
  // No save came before it, so the 71.2 can only come from the unsaved forms.
  const reopened = reopen();
  expect(cellOfRound(reopened.getState().batch, 1).proposed).toBe(71.2);
  expect(reopened.getState().save).toMatchObject({ dirty: true, conflict: false });
  arrive({ notes: 'theirs' });
  // A third editor starts from the newer stored version and lays the kept edits over it, still
  // unsaved.
  expect(reopen().getState()).toMatchObject({ batch: { notes: 'theirs' }, save: { dirty: true } });
  // Reloading drops the edits for good, also from the unsaved forms, or they would be back at the
  // next start.
  await reopened.reload();
  expect(reopen().getState().save.dirty).toBe(false);
});

test('a batch that was opened to be corrected stays so over the app’s end, and one whose versions were compared is meant', () => {
  const { editor, stored, arrive, reopen } = open();
  // Tells the editor that this batch was opened on purpose to be corrected; a restart must not
  // forget it together with the edits.
  editor.choose();
  editor.type(coal, '71.2');
  expect(reopen().getState()).toMatchObject({ hasStayed: false, isMeant: false });
  arrive(setManualReloadRoundValue(stored(), { ...FIRST, fieldKey: 'coal' }, '71.4'));
  // Comparing two versions and picking one shows that this very batch is meant, which nothing
  // before it did.
  editor.settle('mine');
  expect(editor.getState().isMeant).toBe(true);
});

// A text that isn't a number asks for one instead of being judged as a charge.
test('words in place of a charge are told as a slip, and can be left behind', async () => {
  const { editor } = open();
  editor.type(chargeOfBatch, 'Reloder 16');
  expect(editor.judge(chargeOfBatch)?.message).toMatch(/^Enter a number/);
  // Leaving has to be possible without a number: the reload drops the words, and nothing is left
  // to save.
  await editor.reload();
  expect(editor.getState().save.dirty).toBe(false);
});
