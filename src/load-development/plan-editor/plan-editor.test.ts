/*
 * Follows the plan editor from single edits up to whole lives of the app. The first tests fold
 * `Edit` functions over one opened state and look at the steps, the recipe and
 * `unappliedInputKeys`, the entries that hold up a commit. From `openPlan` on, a workbench opens
 * the editors, and drafts, saves and the questions asked on the way are followed from revision to
 * revision. The last tests call `createPlanEditor` with ports of their own, so that they decide
 * what is answered and see what is committed. Each save brings a new revision with its own editor,
 * which a test has to wait for before it types on.
 */
import { expect, test, vi } from 'vitest';
import type { DialogRequest } from '../../platform/dialogs';
import { createWarnedRounds } from '../../records/charges/warned-rounds';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { memorySecureStore } from '../../testing/test-platform';
import { createSeenTexts, seenAsStored } from '../../ui/form/chosen-units';
import { fieldProblem } from '../../ui/form/fields';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import type { DevelopmentStep, DevelopmentTestPoint } from '../model/records/plan-types';
import {
  charge,
  createReadyPlan,
  createWorkspace,
  ladder,
  projectile,
  rifle,
} from '../model/testing/plan-fixture';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { emptyDatabase } from '../store/testing/open-store';
import { createPlanEditors } from '../workbench/desks/plan-editors';
import { planRoute } from '../workbench/route/route';
import { hearOfPowder } from '../workbench/testing/hear-of-powder';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { createWorkbench } from '../workbench/workbench';
import { editingStateOf } from './editing-state';
import { CHARGE, chargeOfStep, LIMIT_FIELDS, REASON, SOURCE, TITLE } from './fields';
import {
  type Edit,
  enterAside,
  enterPublishedSource,
  enterQuantity,
  enterTitle,
  PUBLISHED_LIMITS,
  RECIPE_QUANTITIES,
} from './inputs';
import { enterRecipeText } from './lots';
import { createPlanEditor, type PlanEditor } from './plan-editor';
import type { PlanField } from './plan-field';
import { enterPoint } from './points';
import {
  applyProgression,
  enterProgression,
  enterUnit,
  progressionOf,
  progressionProblem,
  resetProgression,
} from './progression';
import { chooseStrategy, enterRuleNumber, ruleInputsOf } from './rule-inputs';
import { chooseRounds } from './same-charge-question';
import { pointFields, progressionFields, stepFields } from './step-fields';
import {
  addConfirmation,
  addPoint,
  addStep,
  changeStep,
  chooseVariable,
  confirmationOf,
  removePoint,
  removeStep,
} from './steps';
import { fieldToMend, openPowderKey } from './way-through-fields';

const { plan, revision } = createReadyPlan([ladder(['41', '41.5', '42'])]);
const opened = editingStateOf(plan, revision);
/**
 * Each call starts from `opened` again. That holds only as long as an edit returns a new state:
 * one that changed the state it was given would reach into the tests after it.
 */
const after = (...edits: Edit[]) => edits.reduce((state, edit) => edit(state), opened);
const firstStep = ({ steps }: PlanEditorState) => steps[0]!;

test('a measure is kept as it was typed, and holds up the commit until it is a number', () => {
  const [coal] = RECIPE_QUANTITIES;
  // “71.2.” is no number, so it is kept as raw text under its key, and both forms of the length
  // stay empty: nothing half typed gets into the recipe.
  const half = after(enterQuantity(coal!, '71.2.'));
  expect(half).toMatchObject({
    unappliedInputKeys: ['recipe.coal'],
    rawInputByKey: { 'recipe.coal': '71.2.' },
    fixedRecipe: { coal: null, coalMm: null },
  });
  // The comma is read as a decimal sign. `enteredText` keeps it as it was typed, while
  // `canonicalDecimal` and `coalMm` are what is reckoned with.
  expect(enterQuantity(coal!, '71,2')(half)).toMatchObject({
    unappliedInputKeys: [],
    fixedRecipe: { coal: { enteredText: '71,2', canonicalDecimal: '71.2' }, coalMm: 71.2 },
  });
});

const step = firstStep(opened);
const point = step.testPoints[0]!;

test.each([CHARGE, chargeOfStep(step.id)])(
  'a charge that is no number says so where it is typed: $label',
  (field) => {
    const state = after(field.enter('41.5.'));
    // The problem is found in what the field loads back from the state, so the wrong text has to
    // survive its own entry.
    expect(fieldProblem(field, field.load(state), state)).toMatch(/^Enter a plain number/);
  },
);

test('each charge that is confirmed gets one step, with a name of its own', () => {
  const confirm = (text: string) => addConfirmation(confirmationOf(charge(text)!));
  // 41 is confirmed twice but gets one step, so three edits add two steps. The second one is
  // numbered because “Confirmation” is taken by then.
  const { steps } = after(confirm('41'), confirm('41.5'), confirm('41'));
  expect(steps.map(({ name }) => name)).toEqual(['Charge ladder', 'Confirmation', 'Confirmation 2']);
});

test('a point’s value and shots reach the step only when they can be loaded', () => {
  // A name of blanks counts as none, and the key of its field is what the owner is led to.
  const nameless = after(changeStep(step.id, () => ({ name: ' ' })));
  expect(fieldToMend(nameless)).toBe(`step.${step.id}.name`);
  const wrong = after(
    enterPoint(step.id, point.id, 'value', '41.2gr'),
    enterPoint(step.id, point.id, 'shots', '0'),
  );
  expect(wrong.unappliedInputKeys).toEqual(['point.point-1.value', 'point.point-1.shots']);
  // The value that was refused leaves no quantity behind, not even the 41 gr from before, whereas
  // the refused shots leave the planned 5 as they were. The two unapplied keys are what tells that
  // neither text has arrived.
  expect(firstStep(wrong).testPoints[0]).toMatchObject({ quantity: null, shotsPlanned: 5 });
  const right = enterPoint(step.id, point.id, 'value', '41,2')(wrong);
  expect(firstStep(right).testPoints[0]?.quantity?.canonicalDecimal).toBe('41.2');
  // The shots still have their “0” here. Removing the point has to take its keys along, or an
  // entry that no field shows any more would hold up every commit.
  expect(removePoint(step.id, point.id)(right).unappliedInputKeys).toEqual([]);
});

test('another variable has its own unit, where nothing was entered in the old one', () => {
  const empty = { ...point, value: null, quantity: null };
  // As the points of a new step are.
  const unitless = { ...empty, unit: null };
  const state = after(
    changeStep(step.id, () => ({ testPoints: [empty, unitless, point] })),
    chooseVariable(step.id, 'cbto_mm'),
  );
  // The two points without a value take the unit of a length. The third has 41 entered in grains
  // and keeps them, since its number would mean something else in millimetres.
  expect(firstStep(state).testPoints.map(({ unit }) => unit)).toEqual(['mm', 'mm', 'gr']);
  const custom = (...testPoints: DevelopmentTestPoint[]) =>
    firstStep(
      after(
        changeStep(step.id, () => ({ testPoints })),
        chooseVariable(step.id, 'custom'),
      ),
    ).testPoints.map(({ unit }) => unit);
  // A custom variable brings no measure with it: while nothing is entered its points are counted,
  // even if they were in grains before. One point that has a value in grains is enough to give the
  // empty one beside it grains, too.
  expect(custom(empty, empty)).toEqual(['count', 'count']);
  expect(custom(empty, point)).toEqual(['gr', 'gr']);
  const [named] = firstStep(
    after(
      changeStep(step.id, () => ({ testPoints: [unitless] })),
      chooseVariable(step.id, 'primer'),
    ),
  ).testPoints;
  // A primer is a name and not a measure, so its point stays without a unit.
  expect(named!.unit).toBeNull();
});

test('a length is none in grains either where the shots or the ladder were entered before', () => {
  const empty = { ...point, value: null, quantity: null };
  // Shots and ladder are typed while the step is still in grains. Neither is a value of the point,
  // so the point still counts as empty when the variable changes, and takes millimetres.
  const state = after(
    changeStep(step.id, () => ({ testPoints: [empty] })),
    enterPoint(step.id, point.id, 'shots', '7'),
    enterProgression(step.id, 'start', '56'),
    enterProgression(step.id, 'increment', '0.2'),
    chooseVariable(step.id, 'cbto_mm'),
  );
  const typed = enterPoint(step.id, point.id, 'value', '56.5')(state);
  // Typed by hand or filled by the ladder, the point and its quantity must have the same unit. If
  // the ladder kept the grains in which it was begun, its 56 would go into the plan as a charge.
  for (const each of [typed, applyProgression(step.id)(state)]) {
    expect(firstStep(each).testPoints[0]).toMatchObject({ unit: 'mm', quantity: { unit: 'mm' } });
  }
});

test('another strategy asks for other numbers, and forgets what only the old one needed', () => {
  const velocities = ruleInputsOf('velocity_adjacent_window');
  // “5.” is no number, so each input of this strategy leaves one unapplied key, which makes them
  // easy to count.
  const state = after(
    chooseStrategy(step.id, 'velocity_adjacent_window'),
    ...velocities.map((input) => enterRuleNumber(step.id, input, '5.')),
  );
  expect(state.unappliedInputKeys).toHaveLength(velocities.length);
  const [spread] = velocities.filter(({ field }) => field === 'maximumVelocitySpreadFps');
  // -3 can be read as a number, but a spread can't be less than nothing: it is held back like a
  // text that is none, and the rule stays empty.
  const negative = enterRuleNumber(step.id, spread!, '-3')(after());
  expect(negative.unappliedInputKeys).toHaveLength(1);
  expect(firstStep(negative).analysisRule.maximumVelocitySpreadFps).toBeNull();
  const grouped = chooseStrategy(step.id, 'group_precision_threshold')(state);
  // The number of compatible runs is needed by the new strategy as well, so its unfinished text
  // still holds up the commit. The keys of the other velocity inputs go with their fields.
  expect(grouped.unappliedInputKeys).toEqual([`step.${step.id}.analysis.minimumCompatibleRuns`]);
});

test('a chosen unit is that of the points, also of those that form no even ladder', () => {
  const points = ['20', '59', '95', null].map((value, i) => ({ ...point, id: `t-${i}`, value, unit: '°C' }));
  // From 20 to 59 is 39 and from there to 95 is 36, so no start and increment describe these
  // points. The unit has to be set at each of them rather than by filling a ladder anew.
  const entered = after(
    changeStep(step.id, () => ({ variable: 'temperature_c', testPoints: points })),
    ...points.map(({ id, value }) => enterPoint(step.id, id, 'value', value ?? '')),
    enterUnit(step.id, '°F'),
  );
  expect(entered.unappliedInputKeys).toEqual([]);
  // A chosen unit says what the numbers were meant in and converts nothing: 20 stays 20 and is now
  // in °F. The empty point gets the unit too, for what will be typed there.
  expect(firstStep(entered).testPoints.map(({ quantity, unit }) => [quantity?.enteredText, unit])).toEqual([
    ['20', '°F'],
    ['59', '°F'],
    ['95', '°F'],
    [undefined, '°F'],
  ]);
  expect(firstStep(entered).testPoints[2]?.quantity?.unit).toBe('°F');
});

test('a ladder fills the points, or is let go', () => {
  const enter = (
    state: PlanEditorState,
    entries: Parameters<typeof enterProgression>[1][],
    texts: string[],
  ) =>
    entries.reduce((next, field, i) => enterProgression(firstStep(next).id, field, texts[i]!)(next), state);
  // The points are in grains, so “g” makes the ladder differ from them, under one key for the
  // whole step. Typing the old unit again leaves nothing to apply, just as letting the ladder go
  // does.
  const touched = enter(opened, ['unit'], ['g']);
  expect(touched.unappliedInputKeys).toEqual([`step.${step.id}.progression`]);
  expect(enter(touched, ['unit'], ['gr']).unappliedInputKeys).toEqual([]);
  expect(resetProgression(step.id)(touched).unappliedInputKeys).toEqual([]);
  // “42.” holds up the commit for a moment only: 42 is where the points end already, so the ladder
  // agrees with them again.
  expect(enter(opened, ['end', 'end'], ['42.', '42']).unappliedInputKeys).toEqual([]);

  const ladderOf = (state: PlanEditorState) => progressionOf(state, firstStep(state));
  // From 45 by 0.3, three increments lead to 45.9 and four to 46.2, so 46 is never met. Both
  // neighbours are offered, with 4 and 5 points.
  const missed = enter(opened, ['start', 'increment', 'end'], ['45.0', '0.3', '46']);
  expect(progressionProblem(ladderOf(missed))?.ends).toEqual([
    { end: '45.9', count: 4 },
    { end: '46.2', count: 5 },
  ]);
  // With 46 as the most that may be proposed, 46.2 drops out and the lower end remains.
  expect(progressionProblem(ladderOf(missed), 46)?.ends).toEqual([{ end: '45.9', count: 4 }]);
  expect(() => applyProgression(step.id)(missed)).toThrow('not exactly reachable');
  // A count that is entered after the end replaces it: 45 and four times 0.3 give 46.2, which the
  // ladder can reach.
  const counted = enter(missed, ['count'], ['5']);
  expect(ladderOf(counted).end).toBe('46.2');
  const filled = applyProgression(step.id)(counted);
  expect(filled.unappliedInputKeys).toEqual([]);
  expect(firstStep(filled).testPoints.map(({ quantity }) => quantity?.enteredText)).toEqual([
    '45',
    '45.3',
    '45.6',
    '45.9',
    '46.2',
  ]);
  // The first point is filled anew and not replaced: its id stays while its value goes from 41 to
  // 45.
  expect(firstStep(filled).testPoints[0]?.id).toBe(point.id);
  // After a correction by hand the ladder is read from the points again, so it ends at 46.5
  // although the last gap is now wider than the others.
  const moved = enterPoint(step.id, firstStep(filled).testPoints[4]!.id, 'value', '46.5')(filled);
  expect(ladderOf(moved).end).toBe('46.5');
  // 5 shots are what the points have already, so going to 3 and back leaves nothing to apply.
  expect(enter(moved, ['shots', 'shots'], ['3', '5']).unappliedInputKeys).toEqual([]);
});

test('a ladder that was begun keeps no plan from being saved whose points are powders by then', () => {
  // The step has three points, so a count of 2 is a change that still waits to be applied.
  const begun = after(enterProgression(step.id, 'count', '2'));
  expect(begun.unappliedInputKeys).toHaveLength(1);
  // Powders have no start and no increment. The key has to go with the old variable, as there
  // would be no ladder left in which to settle it; a length can be a ladder, and keeps it.
  expect(chooseVariable(step.id, 'powder')(begun).unappliedInputKeys).toEqual([]);
  expect(chooseVariable(step.id, 'coal_mm')(begun).unappliedInputKeys).toHaveLength(1);
});

test.each([
  ['2,55 g', '0,06 g', '2,79 g'],
  ['2.68 g', '0.04 g', '2.84 g'],
  ['2,79 g', '-0,06 g', '2,55 g'],
])('a ladder from %s by %s stays within the %s that it leads to', (start, increment, end) => {
  // What is typed in grams goes through `entered`, which gives the text in the unit that the plan
  // stores. The rounding that this test is about happens there, before any edit sees the number.
  const texts = createSeenTexts();
  const inGrains = (field: PlanField, typed: string) => texts.entered(seenAsStored(field), field.key, typed);
  // The end is skipped: here the ladder has to find it from start, increment and count.
  const [ofStart, , ofIncrement, ofCount] = progressionFields(step) as [PlanField, ...PlanField[]];
  const typed = [
    [ofStart, start],
    [ofIncrement!, increment],
    [ofCount!, '5'],
  ] as const;
  const edits = typed.map(([field, text]) => field.enter(inGrains(field, text)));
  // 2,55 g are 39.35 gr, and 0,06 g are 0.926 gr. Rounded up to 0.93, four increments would lead
  // to 43.07 gr, past the 43.06 gr of 2,79 g. Cut to 0.92, they end at 43.03 gr.
  const charges = firstStep(after(...edits, applyProgression(step.id))).testPoints.map(({ value }) =>
    Number(value),
  );
  const limits = [start, end].map((text) => Number(inGrains(LIMIT_FIELDS[1]!, text)));
  expect(charges).toHaveLength(5);
  // The last row runs downwards, so its start is the greater limit. Taking the greatest and least
  // of both ends covers either direction.
  expect(Math.max(...charges)).toBeLessThanOrEqual(Math.max(...limits));
  expect(Math.min(...charges)).toBeGreaterThanOrEqual(Math.min(...limits));
  // Adding increments must not leave the tail of a binary fraction in a charge: two decimals are
  // the most.
  for (const charge of charges) expect(String(charge)).toMatch(/^\d\d(\.\d\d?)?$/);
});

test.each([
  ['2,55 g', '0,06 g', '2,79 g', 5, '43.03'],
  ['2.79 g', '-0.06 g', '2.55 g', 5, '39.38'],
  ['2,10 g', '0,05 g', '2,80 g', 15, '43.19'],
  ['40', '0.5', '2.79 g', 7, '43'],
  // More than was typed, or either of two charges: only the owner knows.
  ['40', '0.5', '2.72 g', 'asked', '41.5 42'],
  ['41', '0.1', '2.79 g', 'asked', '43 43.1'],
  ['40', '0.5', '43.06', 'asked', '43 43.5'],
])('a ladder from %s by %s ends where only rounding lies between it and %s', (...row) => {
  // In the rows that are asked, `ends` has the ends to choose from, the lower one first. In the
  // others it is the value of the last point, and `points` is how many there are.
  const [start, increment, end, points, ends] = row;
  const texts = createSeenTexts();
  const [ofStart, ofEnd, ofIncrement] = progressionFields(step) as [PlanField, PlanField, PlanField];
  const typed = [
    [ofStart, start],
    [ofIncrement, increment],
    [ofEnd, end],
  ] as const;
  const entered = after(
    ...typed.map(([field, text]) => field.enter(texts.entered(seenAsStored(field), field.key, text))),
  );
  // 40 by 0.5 reaches 43 and then 43.5. An end of 2.79 g is about 43.06 gr, and since a hundredth
  // of a gram is some 0.15 gr, 43 is taken for it without a question. Typed as 43.06 in grains,
  // the same end was meant to the hundredth, and both neighbours are offered.
  const asked = progressionProblem(progressionOf(entered, firstStep(entered)));
  expect(asked?.ends.map((each) => each.end).join(' ') ?? '').toBe(points === 'asked' ? ends : '');
  if (points === 'asked') return;
  const charges = firstStep(applyProgression(step.id)(entered)).testPoints;
  // 2,10 g by 0,05 g shows how the rounding adds up: 32.41 gr and 14 times 0.77 gr make 43.19 gr,
  // a little below the 43.21 gr of 2,80 g, and still with all 15 points.
  expect([charges.length, charges.at(-1)?.value]).toEqual([points, ends]);
});

/** An owner with a plan on the workbench; each `start` is the app's next life on that phone. */
async function openPlan() {
  // Database and secure store are made once and shared by each `start`, while workbench and
  // editors are new every time. What a later life knows must therefore have been stored.
  const phone = { ownerUserId: 'account-1', database: emptyDatabase(), secureStore: memorySecureStore() };
  const asked: DialogRequest[] = [];
  async function start() {
    const workbench = createWorkbench(phone);
    const editors = createPlanEditors({
      workbench,
      dialogs: { show: (question) => asked.push(question) },
      documents: memoryDocuments(),
      warned: createWarnedRounds().getState,
    });
    // The editors have to follow before the workbench opens, so that no change made while opening
    // passes them by.
    workbench.subscribe(editors.follow);
    await workbench.open();
    // `waitFor` tries again after a rejection but would be content with undefined, so a missing
    // editor has to reject. It is looked up at each call because a save puts another editor in its
    // place.
    const editor = () => vi.waitFor(() => editors.getState().editor ?? Promise.reject(new Error('not open')));
    return { workbench, editors, editor };
  }
  const first = await start();
  await first.workbench.do.openWorkspace(rifle, projectile);
  const steps: DevelopmentStep[] = [ladder(['41', '41.5', '42'])];
  await first.workbench.do.createPlan('Find the charge', { steps });
  return { ...first, start, asked };
}

test('a save that is pressed while the notice is still being kept waits for that', async () => {
  const { workbench, editor } = await openPlan();
  const plan = await editor();
  plan.edit(enterTitle('Summer ladder'));
  // Not awaited, so the commit begins while the acknowledgement is still on its way. The one
  // revision that is saved has to contain both it and the title.
  void plan.acceptSafetyNotice();
  expect(await plan.commit()).toBe(true);
  const { title, safetyEnvelope } = workbench.place().revision!;
  expect([title, safetyEnvelope.safetyAcknowledgementId]).toEqual(['Summer ladder', expect.any(String)]);
});

test('what was typed outlives the app, and becomes a revision that can be loaded', async () => {
  const { editor, start } = await openPlan();
  const first = await editor();
  first.edit(enterTitle('Summer ladder'));
  first.edit(enterPublishedSource('Manual, 3rd edition'));
  // The next life reads from the database alone, so the draft must have got there before it
  // starts.
  await first.flush();

  const next = await start();
  const again = await next.editor();
  expect(again.getState().content.title).toBe('Summer ladder');
  await again.acceptSafetyNotice();
  const [lowest, maximum] = PUBLISHED_LIMITS;
  again.edit(enterQuantity(lowest!, '40'));
  again.edit(enterQuantity(maximum!, '43'));
  again.edit(addStep);
  // The new step goes as it came. Nothing of its empty fields may stay behind, or the commit below
  // would be held up by a step that is gone.
  again.edit((state) => removeStep(state.steps.at(-1)!.id)(state));
  again.edit(enterAside('branchLabel', 'Plan B'));
  const { workbench } = next;
  // A key at every moment of the save: also when the new revision is known, and its editor isn't open yet.
  let typed = 'Summer ladder, ';
  // Each change that the workbench tells of during the save adds another x to the title, for as
  // long as the old editor is the open one. No such edit may be refused.
  const stop = workbench.subscribe(() => {
    typed += 'x';
    if (next.editors.getState().editor === again) expect(again.edit(enterTitle(typed))).toBe(true);
  });
  expect(await again.commit()).toBe(true);
  stop();
  expect(next.editors.getState().receipt?.revisionId).toBe(workbench.place().revision?.id);

  // The revision has the title from the moment the commit was pressed. What was typed after that
  // isn't part of it.
  expect(workbench.place().revision).toMatchObject({ revisionNumber: 2, title: 'Summer ladder' });
  // Until the editor of revision 2 is open, the old one may still be returned, so its number is
  // checked within the wait.
  const typedOn = await vi.waitFor(async () => {
    const opened = await next.editor();
    expect(opened.revision.revisionNumber).toBe(2);
    return opened;
  });
  // The letters typed during the save are carried over as a draft on the new revision, which is
  // why its editor is pending at once.
  expect(typedOn.getState().content).toMatchObject({ title: typed, branchLabel: 'Plan B' });
  expect(typedOn.isPending()).toBe(true);
  typedOn.discard();
  // Giving up a draft has to be stored as well: otherwise the next life would bring the typed
  // title back.
  await typedOn.flush();
  const last = await (await start()).editor();
  expect(last.getState().content.title).toBe('Summer ladder');
  expect(last.isPending()).toBe(false);
});

test('another powder or a hotter primer takes over the limits of the one before it only when the owner says so', async () => {
  const { workbench, editor, asked } = await openPlan();
  const [lowest, maximum] = PUBLISHED_LIMITS;
  /** Saves what was entered; the answer is given when there is a question. */
  async function save(answer: string | null, ...edits: Edit[]) {
    // An edit that came too early would go to the editor of the revision before, so the wait is
    // for the one whose revision the workbench shows.
    const open = await vi.waitFor(async () => {
      const opened = await editor();
      expect(opened.revision.id).toBe(workbench.place().revision?.id);
      return opened;
    });
    for (const edit of edits) open.edit(edit);
    // The commit settles only after its question is answered, so where one is expected it can't be
    // awaited yet.
    const saved = open.commit();
    if (answer) {
      await vi.waitFor(() => expect(asked).toHaveLength(1));
      // Taking the question out leaves `asked` empty, so that the next save counts its own alone.
      const [question] = asked.splice(0);
      question!.buttons?.find(({ label }) => label === answer)?.onPress?.();
      expect(await saved).toBe(answer === 'THEY HOLD');
      return `${question!.message} ${open.getState().problem}`;
    }
    expect(await saved).toBe(true);
    return expect(asked).toEqual([]);
  }
  const named = (name: string) => enterRecipeText('powderName', name);
  // Name and limits come in the same save, so the limits are taken as entered for this powder and
  // nothing is asked.
  await save(null, named('N 150'), enterQuantity(lowest!, '38'), enterQuantity(maximum!, '42.5'));
  // “n150” is the same powder in another spelling, and the manufacturer only adds to its name.
  await save(null, named('n150'), enterRecipeText('powderManufacturer', 'Kestrel'));
  const refused = await save('CHANGE THEM', named('N 133'));
  expect(refused).toContain('The limits 38 gr to 42.5 gr were entered for Kestrel n150.');
  expect(refused).toContain('Not saved.');
  expect(workbench.place().revision?.fixedRecipe.powderName).toBe('n150');
  // The refused N 133 still stands in the editor. The same save is pressed again without an edit,
  // and this time the limits are said to hold.
  await save('THEY HOLD');
  // A maximum that is entered along with the new powder belongs to it, so there is no limit left
  // over to ask about.
  await save(null, named('N 140'), enterQuantity(maximum!, '40.1'));
  await save(null, named(''));
  // The revision in between has no powder name, yet the limits are still known as those of N 140:
  // emptying the field first is no way round the question.
  expect(await save('THEY HOLD', named('N 133'))).toContain('were entered for Kestrel N 140.');
  const primed = (name: string) => enterRecipeText('primer', name);
  await save(null, primed('Magpie LR'));
  expect(await save('CHANGE THEM', primed('Magpie LR Magnum'))).toContain('may be hotter than “Magpie LR”');
  // The Magnum primer from the refused save is still entered. A new maximum now comes with it, so
  // it is saved without a question.
  await save(null, enterQuantity(maximum!, '39.5'));
  // Back to the milder primer, limits that were entered for the hotter one go along unasked.
  await save(null, primed('Magpie LR'));
});

test('a point that comes to a ladder which was shot goes into another step, or waits', async () => {
  const workbench = await (await phoneWithRun()).start();
  // Shots that were fired tie the step to its points. Without them, the point that is added below
  // would simply join the ladder.
  await workbench.do.saveRun((run) => ({
    ...run,
    results: run.results.map((result) => ({ ...result, actualShotsFired: 5 })),
  }));
  const asked: DialogRequest[] = [];
  const editors = createPlanEditors({
    workbench,
    dialogs: { show: (question) => asked.push(question) },
    documents: memoryDocuments(),
    warned: createWarnedRounds().getState,
  });
  workbench.subscribe(editors.follow);
  const { revision } = workbench.place();
  workbench.goTo(planRoute(revision!));
  const editor = await vi.waitFor(() => editors.getState().editor ?? Promise.reject(new Error('not open')));
  const { id, testPoints } = firstStep(editor.getState().content);
  editor.edit(addPoint(id));
  const added = firstStep(editor.getState().content).testPoints.at(-1)!;
  editor.edit(enterPoint(id, added.id, 'value', '41.2'));
  // The first answer saves nothing but leaves the point where it is, so the second commit has the
  // same question to ask.
  for (const [answer, isSaved] of [
    ['CHANGE IT', false],
    ['IN ANOTHER STEP', true],
  ] as const) {
    const saved = editor.commit();
    await vi.waitFor(() => expect(asked).toHaveLength(1));
    const [question] = asked.splice(0);
    question!.buttons?.find(({ label }) => label === answer)?.onPress?.();
    expect(await saved).toBe(isSaved);
  }
  const idsOf = (step: DevelopmentStep) => step.testPoints.map((each) => each.id);
  // The ladder that was shot keeps exactly its points. The new one stands in a step right behind
  // it, under the id it was given when it was added.
  expect(workbench.place().revision!.steps.slice(0, 2).map(idsOf)).toEqual([
    testPoints.map((each) => each.id),
    [added.id],
  ]);
});

test('whoever wants to change words that a save has asked about is led to them', async () => {
  const { editor } = await openPlan();
  const open = await editor();
  const [lowest, maximum] = PUBLISHED_LIMITS;
  open.edit(enterRecipeText('powderName', 'N 150'));
  open.edit(enterQuantity(lowest!, '38'));
  open.edit(enterQuantity(maximum!, '42.5'));
  // 44 gr is more than the 42.5 gr entered just before, so the words of the title give the save
  // something to ask about.
  open.edit(enterTitle('Ladder to 44 gr'));
  // Nobody is there to say yes.
  expect(await open.commit()).toBe(false);
  // The limits are in order; it is the title that goes beyond them, so that is the field to be led
  // to.
  expect(open.getState()).toMatchObject({ mendAt: 'title', problem: expect.stringMatching(/^Not saved\./) });
});

test('a plan’s words and charges are held to a maximum that was lowered elsewhere since, unless its own was compared with that', async () => {
  const { workbench, editor, asked } = await openPlan();
  const [lowest, maximum] = PUBLISHED_LIMITS;
  const editorOf = (revisionNumber: number) =>
    vi.waitFor(async () => {
      const opened = await editor();
      expect(opened.revision.revisionNumber).toBe(revisionNumber);
      return opened;
    });
  const first = await editorOf(1);
  first.edit(enterRecipeText('powderName', 'N 150'));
  first.edit(enterQuantity(lowest!, '38'));
  first.edit(enterQuantity(maximum!, '42.5'));
  expect(await first.commit()).toBe(true);
  const second = await editorOf(2);
  // 41.6 gr arrives after the plan was saved with 42.5 gr, and nothing in the plan itself is
  // edited for it.
  hearOfPowder(workbench, 'N 150', 41.6);

  // What the field is compared with is made at each call, so it includes what the workbench has
  // heard in the meantime.
  const doubtOf = (field: PlanField, value: unknown) =>
    field.doubt?.(value, second.seen(second.getState().content));
  const [step] = second.revision.steps;
  const { name, instructions } = stepFields(step!.id);
  const { notes } = pointFields(step!, step!.testPoints[2]!.id, 3);
  // 41.8 gr is within the plan's own 42.5 gr and above the 41.6 gr heard since: a doubt at all of
  // these fields shows that the lower one counts.
  for (const field of [TITLE, REASON, name, instructions, notes]) {
    const doubt = doubtOf(field, 'Up to 41.8 gr');
    expect(doubt?.message).toContain('41.6 gr is the most that is published');
    // Its rounds have 42 gr, which no button calls right any more.
    expect(doubt?.kept).not.toBe('THE CHARGE IS 42 GR');
  }
  expect(doubtOf(CHARGE, 41.8)?.message).toContain('41.6 gr');
  second.edit(enterTitle('Up to 41.8 gr'));
  expect(await second.commit()).toBe(false);
  expect(second.getState().mendAt).toBe('title');

  async function saveWith(open: PlanEditor, title: string, most: string, answer: string) {
    // A source gives its own maximum, whichever counts.
    const source = `Manual 2024, ${most} gr`;
    for (const edit of [enterTitle(title), enterPublishedSource(source), enterQuantity(maximum!, most)])
      open.edit(edit);
    expect(SOURCE.doubt?.(source, open.seen(open.getState().content))).toBeUndefined();
    const saved = open.commit();
    // Exactly one question per save: the one about which maximum counts must not bring others
    // along for the title or the charges.
    await vi.waitFor(() => expect(asked).toHaveLength(1));
    const [question] = asked.splice(0);
    question!.buttons!.find(({ label }) => label === answer)!.onPress!();
    expect(await saved).toBe(true);
  }
  await saveWith(second, 'Ladder', '42.4', '42.4 GR IS PUBLISHED, TOO');
  // Once 42.3 gr counts, the 41.8 gr of the title and the 42 gr of the highest point are both
  // below it. The same title was refused before, while 41.6 gr counted.
  await saveWith(await editorOf(3), 'Up to 41.8 gr', '42.3', '42.3 GR COUNTS, NOT 41.6 GR');
});

test('words above rounds whose powder has no name yet are held to no other powder’s maximum', async () => {
  const { workbench, editor } = await openPlan();
  // The plan names no powder, so the 40 gr heard for N 140 must not be held against a title that
  // speaks of N 160, neither in the field nor when a plan is created.
  hearOfPowder(workbench, 'N 140', 40);
  const { seen, getState } = await editor();
  expect(TITLE.doubt?.('N 160 up to 43 gr', seen(getState().content))).toBeUndefined();
  expect(await workbench.do.createPlan('N 160 up to 43 gr')).toBe(true);
});

test('a bullet whose weight was corrected in the cabinet isn’t asked about as another one', async () => {
  const { workbench, editor } = await openPlan();
  const { edit, powderQuestion } = await editor();
  const { fixedRecipe, steps } = createReadyPlan([ladder(['Lot 147'], { variable: 'brass' })]).revision;
  edit((state) => ({ ...state, fixedRecipe, steps }));
  const asked = () => powderQuestion()?.question.title;
  // The 147 in the name of a brass lot is read as a bullet's weight, which isn't that of the
  // plan's own bullet so far.
  expect(asked()).toContain('a 147 gr bullet');
  // With 147 gr as the weight of this very bullet, the number no longer points to another one. The
  // question is made anew at each call and picks that up without an edit.
  workbench.hear({ bullets: [{ rifleId: rifle.id, keys: [projectile.key], weightGrains: 147 }] });
  expect(asked()).not.toContain('bullet');
});

test('a draft that can’t be stored says so, and is tried again; a branch’s name alone is none', async () => {
  const { workbench, editor, editors, asked } = await openPlan();
  const { edit, flush, getState, isPending } = await editor();
  edit(enterAside('branchLabel', 'Plan B'));
  // The label is set aside with the state but is no change of the plan, so by itself it leaves
  // nothing to store.
  expect(isPending()).toBe(false);
  const save = vi.spyOn(workbench.repository(), 'savePlanEditorDraft');
  save.mockRejectedValueOnce(new Error('database or disk is full'));
  edit(enterTitle('A'));
  edit(enterTitle('AB'));
  // The failure is both thrown to whoever called `flush` and kept in the state, where it can be
  // shown.
  await expect(flush()).rejects.toThrow('full');
  expect(getState()).toMatchObject({ draft: 'failed', draftProblem: 'database or disk is full' });
  const { route } = workbench.getState();
  // The mocked failure lasts for one call, so it has to be set again for the attempt that leaving
  // makes.
  save.mockRejectedValueOnce(new Error('database or disk is full'));
  // Leaving waits for the answer to its question, so it is awaited only after STAY was pressed.
  const leaving = editors.leaveFor({ view: 'scope' });
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  asked[0]!.buttons?.find(({ label }) => label === 'STAY')?.onPress?.();
  await leaving;
  expect(workbench.getState().route).toBe(route);
  // No failure is set any more: leaving tries the draft once again, stores it and goes.
  await editors.leaveFor({ view: 'scope' });
  expect(workbench.getState().route.view).toBe('scope');
  expect(getState()).toMatchObject({ draft: 'saved', draftProblem: '' });
});

test('a draft on a revision that another phone has replaced is read, holds up nothing, and can be given up', async () => {
  const { workbench, editor, editors } = await openPlan();
  const mine = await editor();
  mine.edit(enterTitle('Mine'));
  await mine.flush();
  const { plan, branch, revision } = workbench.place();
  const change = { plan: plan!, current: revision!, patch: { title: 'Theirs' }, changeReason: 'Elsewhere' };
  const theirs = { branch: branch!, ...reviseDevelopmentPlan(change) };
  // Stored past the workbench, as if it came from elsewhere: the open editor isn't told and learns
  // of it when it commits.
  await workbench.repository().savePlanBundle(theirs);
  expect(await mine.commit()).toBe(false);
  expect(mine.getState().problem).toContain('Only the current non-abandoned revision');
  // From here on the editor takes no more edits, but what was typed can still be read. It isn't
  // pending either, so it keeps nobody from leaving.
  expect(mine.edit(enterTitle('Mine, too'))).toBe(false);
  expect(mine.isPending()).toBe(false);
  expect(mine.getState().content.title).toBe('Mine');

  const opened = async (shown: typeof theirs.revision) => {
    workbench.goTo(planRoute(shown));
    await vi.waitFor(() => expect(editors.getState().editor?.revision.id).toBe(shown.id));
    return editors.getState();
  };
  // The draft stays with the revision it was typed on, and the editor of the newer revision lists
  // it by that id.
  expect(await opened(theirs.revision)).toMatchObject({ otherDrafts: [revision!.id] });
  const again = (await opened(revision!)).editor!;
  expect(again.getState().content.title).toBe('Mine');
  // Giving up works even where edits are refused. After the flush the newer revision has no other
  // draft to list.
  again.discard();
  await again.flush();
  expect(await opened(theirs.revision)).toMatchObject({ otherDrafts: [] });
});

test('points that were corrected are saved from the lowest charge up', async () => {
  const planned = createReadyPlan([ladder(['41', '41.5', '42'], { firingOrder: 'ascending' })]);
  const commit = vi.fn(async (_: Pick<PlanEditorState, 'steps'>) => {});
  const editor = createPlanEditor(
    { ...planned, restored: null },
    {
      isReadOnly: () => false,
      profile: createWorkspace,
      saveDraft: async () => {},
      ask: async () => true,
      commit,
      acknowledge: vi.fn(),
    },
  );
  // The lowest point goes from 41 to 42.3 and is now the highest, though it still stands first in
  // the step. Its ids are those of the ladder at the top, as the fixture gives them again.
  editor.edit(enterPoint(step.id, point.id, 'value', '42.3'));
  expect(await editor.commit()).toBe(true);
  const [saved] = commit.mock.calls[0]![0].steps;
  // The editor leaves the order alone while somebody types; what is handed to `commit` is sorted
  // by charge, to fit a step that is fired in ascending order.
  expect(saved!.testPoints.map(({ value }) => value)).toEqual(['41.5', '42', '42.3']);
});

test('nobody says yes to one charge for several powders: the recipe names its own first', async () => {
  const compared = createReadyPlan([ladder(['N 150', 'N 140'], { variable: 'primer', kind: 'custom' })]);
  const ask = vi.fn(async () => true);
  const commit = vi.fn(async () => {});
  const opened = { ...compared, restored: null };
  const saveDraft = async () => {};
  const ports = {
    isReadOnly: () => false,
    profile: createWorkspace,
    saveDraft,
    ask,
    commit,
    acknowledge: vi.fn(),
  };
  const editor = createPlanEditor(opened, ports);
  // Takes away what the fixture has settled about one charge beside the compared values, so that
  // there is something to ask.
  editor.edit(changeStep(compared.revision.steps[0]!.id, () => ({ sameChargeBeside: undefined })));
  for (const member of ['powderManufacturer', 'powderName'] as const) {
    editor.edit(enterRecipeText(member, ''));
  }
  expect(await editor.commit()).toBe(false);
  expect(editor.getState().problem).toMatch(/^Not saved. Name the powder/);
  expect(openPowderKey(editor.getState().content)).toBe('recipe.powderName');
  // A yes would have been given for a powder that nobody had named, so the missing name is refused
  // before any question comes up.
  expect(ask).not.toHaveBeenCalled();
  editor.edit(enterRecipeText('powderName', 'N 150'));
  expect(await editor.commit()).toBe(true);
  expect(ask).toHaveBeenCalledTimes(1);
});

test.each([
  ['one charge for all', {}, 'Not saved. Choose ANOTHER AT EACH POINT at that step'],
  ['a charge for each', { hasOwnCharges: true }, 'Not saved. Enter at each point the charge'],
])('whoever changes what other bullets get is told how, having %s', async (_, own, problem) => {
  const wait = async () => {};
  const editor = createPlanEditor(
    { ...createReadyPlan([ladder(['41'])]), restored: null },
    {
      isReadOnly: () => false,
      profile: createWorkspace,
      saveDraft: wait,
      // Every question is answered with no, so the refusal is what has to tell the way on.
      ask: async () => false,
      commit: wait,
      acknowledge: vi.fn(),
    },
  );
  const compared = ladder(['Hornady 147'], { variable: 'custom', customVariable: 'Bullet', ...own });
  const { fixedRecipe } = createReadyPlan([compared]).revision;
  const powder = { name: '', charge: charge('41.5'), publishedStartCharge: null, publishedMaxCharge: null };
  const testPoints = compared.testPoints.map((point) => ({ ...point, powder }));
  const steps = [{ ...compared, testPoints }];
  // The state is replaced as a whole, past the edit functions, so the mark that there is something
  // to save is set by hand.
  editor.edit((state) => ({ ...state, canonicalDirty: true, fixedRecipe, steps }));
  expect(await editor.commit()).toBe(false);
  // Where one charge serves all points, the way out is to choose another for each. Where each has
  // its own already, it is to enter them: the same no needs different advice.
  expect(editor.getState().problem).toContain(problem);
});

test.each(['bought', 'dummies'] as const)(
  '%s: no powder has to be named before values are asked about',
  async (rounds) => {
    const ready = createReadyPlan([ladder(['A', 'B'], { variable: 'custom', customVariable: 'Magazine' })]);
    const { revision } = ready;
    const ask = vi.fn(async () => true);
    const wait = async () => {};
    const ports = {
      isReadOnly: () => false,
      profile: createWorkspace,
      saveDraft: wait,
      ask,
      commit: wait,
      acknowledge: vi.fn(),
    };
    const editor = createPlanEditor({ ...ready, restored: null }, ports);
    for (const member of ['powderManufacturer', 'powderName', 'powderLot'] as const)
      editor.edit(enterRecipeText(member, ''));
    // With bought rounds or dummies nobody loads a powder, so the names emptied just before must
    // not stop the save.
    editor.edit(chooseRounds(rounds));
    const [step] = revision.steps;
    editor.edit(enterPoint(step!.id, step!.testPoints[0]!.id, 'value', '40.2'));
    expect(await editor.commit()).toBe(true);
    // The only question is about the 40.2 that stands at a point. The missing powder neither
    // refuses the save nor asks anything itself.
    expect(ask).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ title: expect.stringContaining('though 40.2 is written there') }),
    );
  },
);

test.each<[string, string[], string[], RegExp[]]>([
  [
    'compares bullets',
    ['Berger 140', 'Hornady 147'],
    ['Hornady 147'],
    [/^Is 41\.5 gr published for a 147 gr/],
  ],
  ['compares bullets and cases', ['Hornady 147'], ['Lapua'], [/^Is 41\.5 gr published for a 147 gr/]],
  ['compares cases', ['Lapua', 'Norma'], ['Norma'], [/^41\.5 gr .+ in each of these rounds\?$/]],
  [
    'writes a greater number beside a bullet',
    ['Hornady 147', 'Hornady 147 at 42'],
    ['Hornady 147'],
    [/though 42 is written there\?$/, /^Is 41\.5 gr published for a 147 gr/],
  ],
])('whoever %s is asked once for what can be said at once', async (_, values, confirmed, titles) => {
  const written = [values, confirmed].map((each, order) => {
    const { testPoints, ...members } = ladder(each, { id: `step-${order}`, order, variable: 'custom' });
    // Both steps come from the same fixture and would have points with the same ids, so the step's
    // order goes in front of each.
    const points = testPoints.map((testPoint) => ({ ...testPoint, id: `${order}-${testPoint.id}` }));
    return { ...members, customVariable: 'Configuration', testPoints: points };
  });
  const planned = createReadyPlan([ladder(['41'])]);
  const ready = createReadyPlan(written).revision;
  const asked: string[] = [];
  const editor = createPlanEditor(
    { ...planned, restored: null },
    {
      isReadOnly: () => false,
      profile: createWorkspace,
      saveDraft: async () => {},
      ask: async ({ title, message }) => {
        expect(message).toContain('41 gr is the most behind another bullet.');
        // `push` returns the new length, which is above 0: each title is noted and answered with
        // yes at once.
        return asked.push(title) > 0;
      },
      // The rounds have 41.5 gr, more than 41, so this sentence has to turn up in each of the
      // questions.
      lessForOthers: (_, grains) => (grains > 41 ? '41 gr is the most behind another bullet.' : ''),
      commit: async () => {},
      acknowledge: () => Promise.reject(new Error('Nothing is accepted here.')),
    },
  );
  const steps = ready.steps.map((each) => ({ ...each, sameChargeBeside: undefined }));
  editor.edit((state) => ({ ...state, canonicalDirty: true, fixedRecipe: ready.fixedRecipe, steps }));
  expect(await editor.commit()).toBe(true);
  // The lists must be equally long, so a question that is asked again fails the test. In the first
  // row Hornady 147 stands in both steps and is still asked about once.
  expect(asked).toEqual(titles.map((title) => expect.stringMatching(title)));
});
