/*
 * Drives the plan page through its visible labels and buttons, then checks what the workbench, the
 * stored document or the page itself says. Tests begin with `openedPlan`, which renders a plan and
 * hands back the core, the workbench, the dialogs shown so far and a way to answer them. Some
 * questions appear on the page and are pressed like other buttons; others are dialogs, collected
 * in `shown` and settled with `answer`. Saves and writes to the document are asynchronous, so
 * steps are wrapped in `act` and results are waited for before the next one relies on them.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { LocalData } from '../../../document/local-data';
import { knownCharge } from '../../../records/charges/known-charge';
import { withMaximumOfBook } from '../../../records/charges/published/entered-maximum';
import { normalizeLoads } from '../../../records/repair/load';
import { createReloadRecordBatch } from '../../../reloading/batch/create-batch';
import { withRecordBatch } from '../../../reloading/batch/stored-batches';
import { obstaclesOf } from '../../model/plans/executable';
import { reviseDevelopmentPlan } from '../../model/plans/plans';
import { recipeCharge } from '../../model/plans/recipe-charge';
import { LOAD_DEVELOPMENT_SAFETY_NOTICE } from '../../model/plans/safety-notice';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { charge, ladder, projectile, quantity, rifle } from '../../model/testing/plan-fixture';
import { createCanonicalDevelopmentQuantity as quantityOf } from '../../model/values/quantity';
import { requirePlace } from '../../workbench/place';
import { planRoute } from '../../workbench/route/route';
import { assertPlanStillPublished, limitsNotice } from '../../workflow/still-published';
import { openedPlan } from '../testing/opened-plan';

test('a new plan asks about a slip, names all that it lacks, and shows what is to be accepted', async () => {
  const { workbench } = await openedPlan();
  // The async `act` lets state updates and resolved promises that follow from the press settle
  // before the test goes on. `void` drops the boolean that `fireEvent` returns.
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));

  await press('Show FIXED RECIPE FOR THIS REVISION');
  fireEvent.change(screen.getByLabelText('COAL (mm)'), { target: { value: '7.1' } });
  await press('SAVE PLAN & CONTINUE');
  // The first save stops at a question: 7.1 mm is taken for a slipped decimal point and 71 is
  // offered. This press answers it, and the receipt below comes without a second press on save.
  await press('Change COAL (mm) to 71');
  await screen.findByText('PLAN SAVED · IMMUTABLE RECEIPT');
  // The plan was opened at revision 1, so the corrected length belongs to a new revision and not
  // to a changed old one.
  expect(workbench.place().revision).toMatchObject({ revisionNumber: 2, fixedRecipe: { coalMm: 71 } });

  for (const lacking of [
    /^Add the current published/,
    /^Accept responsibility notice/,
    /^Every executable/,
  ]) {
    // `getAllByText` is used because a lack may be named in more than one place; it throws by
    // itself if there is none.
    expect(screen.getAllByText(lacking)).not.toEqual([]);
  }
  // `getBy` queries throw unless exactly one element matches, so these two lines are checks
  // although nothing is expected of their result.
  screen.getByText(LOAD_DEVELOPMENT_SAFETY_NOTICE);
  screen.getByRole('button', { name: 'ACCEPT CURRENT USER RESPONSIBILITY NOTICE' });
});

test('what its load is made of is one press away from a new plan, but for the charge', async () => {
  const { core, workbench } = await openedPlan();
  // The load shares its id with the projectile's key and its rifle with the plan, while cartridge
  // and bullet are left out.
  const member = {
    id: projectile.key,
    rifleId: rifle.id,
    name: 'Match load',
    powder: 'N 150',
    primer: 'LR 2',
  };
  const loads = normalizeLoads([{ ...member, brass: 'Once fired', powderChargeGrains: 41 }], []);
  await act(async () => void core.documents.update((document) => ({ ...document, loads })));
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  // The name of the button is part of the check: the load has a charge of 41 gr, yet powder,
  // primer and brass are all that is offered.
  await press('AS IN Match load: N 150 · LR 2 · Once fired');
  // Once the recipe says the same as the load, the offer has to go.
  expect(screen.queryByRole('button', { name: /^AS IN/ })).toBeNull();
  await press('SAVE PLAN & CONTINUE');
  await screen.findByText('PLAN SAVED · IMMUTABLE RECEIPT');
  const { fixedRecipe } = workbench.place().revision!;
  expect(fixedRecipe).toMatchObject({ powderName: 'N 150', primer: 'LR 2', brass: 'Once fired' });
  // The charge must not slip into the fixed recipe along with the rest, as it would then stand
  // beside the charges that the ladder tries.
  expect(recipeCharge(fixedRecipe)).toBeFalsy();
});

test('a plan that goes as high as an earlier box tells what was written of that', async () => {
  const { core } = await openedPlan({ step: ladder(['41', '42']) });
  const rounds = { cartridge: rifle.calibre, bullet: projectile.model, bulletWeightGrains: 140 };
  const load = { ...rounds, id: 'load-1', rifleId: rifle.id, name: 'Match load', powder: 'N 150' };
  const loads = normalizeLoads([{ ...load, powderChargeGrains: 40 }], []);
  const box = { loadId: 'load-1', loadedAt: '2026-01-10', intendedRoundCount: 50 };
  // Gives back an updater for the document, so that the two boxes below differ in id, charge and
  // notes alone.
  const withBox = (id: string, powderChargeGrains: number, notes: string) => (document: LocalData) =>
    withRecordBatch(document, createReloadRecordBatch({ ...box, id, lot: id, powderChargeGrains, notes }));
  // The load is stored before the boxes that refer to it by `load-1`. The first box was loaded
  // with 42 gr, just the top of this ladder; the second with 42.5 gr lies above it.
  await act(async () => {
    core.documents.update((document) => ({ ...document, loads }));
    core.documents.update(withBox('bx 7', 42, 'bolt sticky'));
    core.documents.update(withBox('bx 8', 42.5, 'pierced primers'));
  });
  fireEvent.click(screen.getByRole('button', { name: 'Show FIXED RECIPE FOR THIS REVISION' }));
  // The powder is entered last because the plan names none before, and the note belongs to a load
  // with N 150. What is awaited is the note of the 42 gr box, at the very edge of the ladder.
  fireEvent.change(screen.getByLabelText('Powder'), { target: { value: 'N 150' } });
  await screen.findByText('At 42 gr you noted: “bolt sticky” (bx 7)');
});

test('a plan that tests no powder takes all that is said of its load with one press, and asks nothing more', async () => {
  const clicks = ladder(['0', '20', '40'], { variable: 'custom', customVariable: 'Tuner', name: 'Tuner' });
  // The fixture's ladder is made into one of plain counts: the points get 0, 20 and 40 as custom
  // quantities and neutral labels, so that nothing in the step reads as a charge.
  const testPoints = clicks.testPoints.map((point, i) => ({
    ...point,
    label: `Point ${i + 1}`,
    quantity: quantity(`${i * 20}`, 'count', 'custom'),
  }));
  const { core, workbench, shown } = await openedPlan({ step: { ...clicks, testPoints } });
  const rounds = { cartridge: rifle.calibre, bullet: projectile.model, bulletWeightGrains: 140 };
  const member = { ...rounds, id: projectile.key, rifleId: rifle.id, name: 'Match load', powder: 'N 150' };
  const loads = normalizeLoads([{ ...member, powderChargeGrains: 41 }], []);
  // Load and published maximum are written in one update: `withMaximumOfBook` gets a document that
  // already contains the load it is about.
  await act(async () =>
    core.documents.update((document) => withMaximumOfBook(loads[0]!, 42)({ ...document, loads })),
  );
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  // Accepted up front, since the check at the end passes the first acknowledgement to
  // `obstaclesOf` and expects no obstacle to be left.
  await press('ACCEPT CURRENT USER RESPONSIBILITY NOTICE');
  // Unlike with a charge ladder, the offer includes the 41 gr and the published 42 gr, because
  // this step leaves the charge to the recipe.
  const asInLoad = 'AS IN Match load: N 150 · 41 gr · published up to 42 gr';
  await screen.findByRole('button', { name: asInLoad });
  await press(asInLoad);
  await press('SAVE PLAN & CONTINUE');
  await screen.findByText('PLAN SAVED · IMMUTABLE RECEIPT');
  // No dialog may have opened on the way: one press has to be enough for a plan that can be
  // executed.
  expect(shown).toEqual([]);
  const { revision, snapshot } = workbench.place();
  expect(obstaclesOf(revision!, snapshot.safetyAcknowledgements[0])).toEqual([]);
});

test('words that stand in an open plan are asked about once a maximum is lowered elsewhere', async () => {
  const { core } = await openedPlan({ step: ladder(['40', '40.5']) });
  const rounds = { cartridge: rifle.calibre, bullet: projectile.model, bulletWeightGrains: 140 };
  const member = { ...rounds, id: projectile.key, rifleId: rifle.id, name: 'Match load', powder: 'N 150' };
  const loads = normalizeLoads([{ ...member, powderChargeGrains: 40 }], []);
  // Enters the maximum for the same load anew, as if it were changed elsewhere in the app while
  // this plan stays open.
  const enter = (most: number) =>
    act(async () =>
      core.documents.update((document) => withMaximumOfBook(loads[0]!, most)({ ...document, loads })),
    );
  await enter(42);
  await act(async () => void fireEvent.click(await screen.findByRole('button', { name: /^AS IN/ })));
  // A function and not a stored element, because it is looked up afresh before and after the
  // maximum changes.
  const asked = () => screen.queryByText(/^“41.5 gr” is written here, and 41 gr is the most/);
  const title = screen.getByLabelText('Plan title');
  fireEvent.change(title, { target: { value: 'Up to 41.5 gr' } });
  fireEvent.blur(title);
  // 41.5 gr in the title is below the 42 gr in force, so there is nothing to ask yet.
  expect(asked()).toBeNull();
  // The ladder's own 40 and 40.5 gr remain below the new maximum. Only the words in the title
  // exceed it, so the question can come from nowhere else, and nobody has touched the title since.
  await enter(41);
  await vi.waitFor(() => expect(asked()).not.toBeNull());
});

// The charge may stand in three places: in the points of a charge ladder, once for a whole step,
// or beside the value of each point. The third column is the button that opens the place; the
// ladder needs none.
test.each([
  ['a ladder', 'powder_charge_grains', undefined, 'Point 2, value'],
  ['all rounds of a step', 'jump_thousandths_in', 'THE SAME IN ALL', 'Powder in each round (gr)'],
  ['one of its points', 'jump_thousandths_in', 'ANOTHER AT EACH POINT', 'Point 2, Powder charge (gr)'],
] as const)(
  'a charge above the maximum is told in a draft, without a save: of %s',
  async (_, variable, place, field) => {
    const step = ladder(['', ''], { variable });
    await openedPlan({ step });
    const press = (name: string) =>
      act(async () => void fireEvent.click(screen.getByRole('button', { name })));
    const type = (label: string, value: string) =>
      fireEvent.change(screen.getByLabelText(label), { target: { value } });
    await press('Show FIXED RECIPE FOR THIS REVISION');
    await press('Show USER-ENTERED PUBLISHED DATA BOUNDARY');
    type('Powder', 'N 150');
    type('Published maximum (gr)', '41.5');
    if (place) await press(place);
    type(field, '41.5');
    // The limit itself is allowed: 41.5 gr against 41.5 gr stays silent, and 42 gr below is the
    // first value to be told. Without this line, a warning that is shown for any charge would
    // pass.
    expect(screen.queryByText(/the most that is published/)).toBeNull();
    type(field, '42');
    screen.getByText('42 gr is above 41.5 gr, the most that is published.');
  },
);

test('a ladder’s charges are read in grams, too, as its limits are', async () => {
  await openedPlan({ step: ladder(['', '']) });
  // Both fields take a decimal comma and a unit. A gram is about 15.4324 gr, so 2.93 g makes
  // 45.217 gr, shown as 45.22; two matches prove that point and start are read alike.
  for (const label of ['Point 1, value', 'Start']) {
    fireEvent.change(screen.getByLabelText(label), { target: { value: '2,93 g' } });
  }
  expect(screen.getAllByText('Counts as 45.22 gr.')).toHaveLength(2);
  expect(screen.queryByText(/^Enter a plain number/)).toBeNull();
});

test('a ladder in grams is asked about before its plan is saved, though nothing is published there yet', async () => {
  const { workbench } = await openedPlan({ step: ladder(['', '']) });
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  // Here no unit is typed. As grains these would be 2.6 and 2.65, far too little for a ladder that
  // is meant in grams.
  for (const [label, value] of [
    ['Point 1, value', '2.6'],
    ['Point 2, value', '2.65'],
  ] as const) {
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  }
  const before = workbench.place().revision;
  await press('SAVE PLAN & CONTINUE');
  // Compared by identity: while the question is open, the very same revision must still be in
  // place, not an equal one saved meanwhile.
  expect(workbench.place().revision).toBe(before);
  // One answer converts the whole ladder: 2.6 g gives 40.124 gr and 2.65 g gives 40.896 gr,
  // rounded to 40.12 and 40.9.
  await press('ALL IN GRAMS');
  const charges = screen.getAllByLabelText<HTMLInputElement>(/^Point \d, value$/).map(({ value }) => value);
  expect(charges).toEqual(['40.12', '40.9']);
});

test('whoever says that the start of a ladder was in grams is asked about its step before the points are filled', async () => {
  const { shown } = await openedPlan({ step: ladder(['']) });
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  // Start and increment are both in grams, but they are asked about separately, since correcting
  // one doesn't say what was meant by the other.
  const typed = { Start: '2,66', 'Number of points': '4', Increment: '0,05' };
  for (const [label, value] of Object.entries(typed)) {
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  }
  const charges = () =>
    screen.queryAllByLabelText<HTMLInputElement>(/^Point \d, value$/).map(({ value }) => value);
  await press('APPLY PROGRESSION TO THIS STEP');
  // Applying is held back: the single blank point is unchanged while the questions are open.
  // Filling it now would mix grams into a ladder of grains.
  expect(charges()).toEqual(['']);
  await press('Change Start to 41.05');
  // The second answer completes the press on apply from before, without another one. 2.66 g is
  // 41.05 gr and 0.05 g is 0.77 gr; the points add the rounded step: 41.05, 41.82, 42.59, 43.36.
  await press('Change Increment to 0.77');
  await vi.waitFor(() => expect(charges()).toEqual(['41.05', '41.82', '42.59', '43.36']));
  // These questions stand on the page and not in a dialog, so nothing was collected.
  expect(shown).toEqual([]);
});

test('whoever wants to change the limits that a plan was asked about is led to them, wherever they are folded away', async () => {
  const { answer, shown, workbench } = await openedPlan();
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  const type = (label: string, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  // Names the focused field by its `aria-label`, since the test has to know where the user was led
  // and not just that the field exists.
  const focused = () => document.activeElement?.getAttribute('aria-label');
  await press('Show FIXED RECIPE FOR THIS REVISION');
  await press('Show USER-ENTERED PUBLISHED DATA BOUNDARY');
  type('Powder', 'Harrier');
  type('Published start (gr)', '38');
  type('Published maximum (gr)', '42');
  // A first save settles these limits for one powder. The question comes only when the powder is
  // changed beneath them.
  await press('SAVE PLAN & CONTINUE');
  await vi.waitFor(() => expect(workbench.place().revision?.revisionNumber).toBe(2));
  await screen.findByText('PLAN SAVED · IMMUTABLE RECEIPT');
  // After a save the workbench rests for a moment, and presses are not taken until that is over.
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  // Folded away on purpose: the answer below has to open this section again before a field in it
  // can get the focus.
  await press('Hide USER-ENTERED PUBLISHED DATA BOUNDARY');
  // The limits of 38 and 42 gr stay as they were entered for the first powder, which is what the
  // next save asks about.
  type('Powder', 'Kestrel');
  await press('SAVE PLAN & CONTINUE');
  await act(() => vi.waitUntil(() => shown.length > 0));
  // Refusing the limits leads to their source, the field from which start and maximum are to be
  // entered anew.
  await act(async () => answer('CHANGE THEM'));
  await vi.waitFor(() => expect(focused()).toBe('Published source / edition / page'));
});

/** Somebody saves a plan with 42 gr as the most, beside another one's 39 gr. */
async function savedBeside(otherPowder: string, powder: string) {
  const page = await openedPlan();
  const { workbench } = page;
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  const type = (label: string, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  // Remembered before the other plan is created, because creating one moves the workbench there;
  // `first` is the way back.
  const first = workbench.place().revision!;
  const fixedRecipe = { ...first.fixedRecipe, powderName: otherPowder };
  const publishedMaxCharge = charge('39');
  await act(async () => {
    await workbench.do.createPlan('My brother’s', { steps: first.steps });
    const { safetyEnvelope } = workbench.place().revision!;
    // Everything but the maximum is taken over from the new plan's own envelope, so the 39 gr is
    // the only limit that was changed.
    const limits = { ...safetyEnvelope, publishedMaxCharge };
    await workbench.do.commitRevision({ fixedRecipe, safetyEnvelope: limits }, 'By his book');
    // Back on the first plan, which must be open before its sections are unfolded and its fields
    // filled.
    workbench.goTo(planRoute(first));
    await vi.waitUntil(() => !workbench.getState().isResting);
  });
  await press('Show FIXED RECIPE FOR THIS REVISION');
  await press('Show USER-ENTERED PUBLISHED DATA BOUNDARY');
  type('Powder', powder);
  type('Published start (gr)', '38');
  type('Published maximum (gr)', '42');
  await press('SAVE PLAN & CONTINUE');
  // Returns with the save still pending at its first dialog. The callers choose the answer, and no
  // new revision exists until they do.
  await act(() => vi.waitUntil(() => page.shown.length > 0));
  return page;
}

/**
 * The check is run as it is when a plan is used: `limitsNotice` gets it as a callback and gives an
 * empty string if nothing stands against the plan. Its points above 39 gr are what a lower maximum
 * would catch.
 */
const isHeldToLess = (workbench: Awaited<ReturnType<typeof openedPlan>>['workbench']) => {
  const place = requirePlace('plan', workbench.place());
  return limitsNotice(() => assertPlanStillPublished(place)) !== '';
};

test.each([
  ['42 GR IS PUBLISHED, TOO', 39],
  ['42 GR COUNTS, NOT 39 GR', 42],
])('beside somebody else’s 39 gr for the same, “%s” leaves %d gr as the most', async (said, most) => {
  // The same powder name on both sides, so the question is about the two maxima and not about
  // whether the powders are the same.
  const { core, answer, shown, workbench } = await savedBeside('Harrier', 'Harrier');
  expect(shown.at(-1)?.message).toMatch(/“My brother’s” gives 39 gr .* the lower maximum holds\.$/);
  await act(async () => answer(said));
  await vi.waitFor(() => expect(workbench.place().revision?.revisionNumber).toBe(2));
  const load = { rifleId: rifle.id, cartridge: rifle.calibre, powder: 'Harrier', powderChargeGrains: 41 };
  const bullet = { bullet: projectile.model, bulletWeightGrains: projectile.weightGrains };
  // Looks the maximum up in the stored document, for a load of the same rifle, cartridge, bullet
  // and powder. Its 41 gr lies between both maxima, and it is waited for since it may be written
  // after the revision.
  await vi.waitFor(() =>
    expect(
      knownCharge({ ...load, ...bullet }, core.documents.latest().publishedCharges).published?.mostGrains,
    ).toBe(most),
  );
  // The plan and the document have to agree: with 39 gr in force the plan is held to less than it
  // tests, with 42 gr it isn't.
  expect(isHeldToLess(workbench)).toBe(most === 39);
});

// Similar or unknown names are asked about first. “Another powder” ends it there, and the 39 gr
// doesn't bind. “No” leads to a second question, where publishing 42 gr, too, keeps the lower
// limit and letting 42 gr count lifts it. One name has a letter O for its last zero, another has
// two digits swapped.
test.each([
  ['zelena kanta', 'Varget', ['YES, ANOTHER POWDER'], false],
  ['zelena kanta', 'Varget', ['NO, IT IS VARGET', '42 GR IS PUBLISHED, TOO'], true],
  ['Varget 395', 'Varget', ['YES, ANOTHER POWDER'], false],
  ['Varget 395', 'Varget', ['NO, IT IS VARGET', '42 GR IS PUBLISHED, TOO'], true],
  ['Varget 395', 'Varget', ['NO, IT IS VARGET', '42 GR COUNTS, NOT 39 GR'], false],
  ['H435O', 'H4350', ['NO, IT IS H4350', '42 GR IS PUBLISHED, TOO'], true],
  ['H4530', 'H4350', ['YES, ANOTHER POWDER'], false],
])(
  'for “%s” beside 39 gr for %s: after %j, the plan is held to that: %s',
  async (name, other, said, isHeld) => {
    const { answer, shown, workbench } = await savedBeside(other, name);
    expect(shown.at(-1)?.message).toMatch(
      new RegExp(`gives 39 gr as the most for ${other} .* Is “${name}” another powder than “${other}”\\?$`),
    );
    for (const [at, label] of said.entries()) {
      // Each answer waits for its own dialog: at index 0 one must have been shown, at index 1 two.
      // Otherwise the second answer could come before its question.
      await act(() => vi.waitUntil(() => shown.length > at));
      await act(async () => answer(label));
    }
    await vi.waitFor(() => expect(workbench.place().revision?.revisionNumber).toBe(2));
    // As many dialogs as answers: nobody who says that it is another powder is asked about the
    // maximum as well.
    expect(shown).toHaveLength(said.length);
    expect(isHeldToLess(workbench)).toBe(isHeld);
  },
);

test('a chosen unit is that of the numbers which stand there, once their owner says so', async () => {
  const variable = 'temperature_c';
  // Built as a charge ladder and then turned into temperatures. The quantities must be made anew
  // from the text, as the fixture's own are for another variable and unit.
  const step = ladder(['20', '59', '95']);
  const inCelsius = step.testPoints.map((point) => {
    const enteredText = String(point.value);
    return { ...point, unit: '°C', quantity: quantityOf({ enteredText, unit: '°C', variable }) };
  });
  const { answer, shown } = await openedPlan({ step: { ...step, variable, testPoints: inCelsius } });
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  const isChosen = (unit: string) => screen.getByRole('button', { name: unit }).ariaSelected;
  await press('Show 1. Charge ladder');
  await press('°F');
  // Changing the unit doesn't convert: 20 °C would become “20 °F”. Since the numbers keep their
  // digits but change their meaning, the dialog spells out what they will say.
  expect(shown.at(-1)?.message).toContain('they will say 20, 59, 95 °F');
  await act(async () => answer('NO, IN °C'));
  // Declining leaves the old unit chosen, so a slip of the thumb changes nothing.
  expect([isChosen('°C'), isChosen('°F')]).toEqual(['true', 'false']);
  await press('°F');
  await act(async () => answer('YES, IN °F'));
  expect([isChosen('°C'), isChosen('°F')]).toEqual(['false', 'true']);
  // With the dialog answered, the page must not ask the same thing again about the points.
  expect(screen.queryByRole('button', { name: 'LEAVE THE POINTS AS THEY ARE' })).toBeNull();
});

test('whoever has a plan open that another phone saves sees which charges count now, and keeps what they typed', async () => {
  const { answer, workbench } = await openedPlan();
  const rest = () => act(() => vi.waitUntil(() => !workbench.getState().isResting));
  // Waits out the rest after a save or a move first, because a press during it wouldn't be taken
  // and the test would go on as if it had been.
  async function press(name: string) {
    await rest();
    await act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  }
  const point = (place: number) => screen.getByLabelText(`Point ${place}, value`) as HTMLInputElement;
  const type = (place: number, value: string) => fireEvent.change(point(place), { target: { value } });
  /** Another phone makes this ladder the plan's current one. */
  async function saveElsewhere(...values: string[]) {
    // Builds on the plan's active revision even if an older one is open, as another phone would.
    // That is how the numbers run on from 3 to 4 to 5 below.
    const { plan, branch, revision, snapshot } = requirePlace('plan', workbench.place());
    const current = snapshot.revisions.find(({ id }) => id === plan.activeRevisionId) ?? revision;
    const [step] = current.steps as [DevelopmentStep];
    // Values and quantities are replaced and the rest of each point is kept, so the comparison
    // finds the same points with other charges.
    const testPoints = step.testPoints.map((point, i) => {
      const { value, quantity } = ladder(values).testPoints[i]!;
      return { ...point, value, quantity };
    });
    const patch = { steps: [{ ...step, testPoints }] };
    const theirs = reviseDevelopmentPlan({ plan, current, patch, changeReason: 'Elsewhere' });
    await act(async () => {
      // Written straight to the repository, past the workbench's own actions. The page learns of
      // it through the refresh, as with a change from outside.
      await workbench.repository().savePlanBundle({ branch, ...theirs });
      await workbench.refresh();
    });
  }
  await press('Show 1. Charge ladder');
  // Saved here as revision 2, so that the next save elsewhere has something of this phone's own to
  // replace.
  type(2, '42.4');
  await press('SAVE PLAN & CONTINUE');
  await screen.findByText('PLAN SAVED · IMMUTABLE RECEIPT');

  await saveElsewhere('41', '42.9');
  screen.getByText(/^By now revision 3 counts\..*point 2: 42\.9 gr in place of 42\.4 gr$/s);
  expect(screen.queryByText('PLAN SAVED · IMMUTABLE RECEIPT')).toBeNull();
  // Revision 2 is no longer the current one, so its fields may be read but not changed until the
  // user moves on.
  expect(point(2).readOnly).toBe(true);
  await press('RETURN TO CURRENT REVISION');
  await vi.waitFor(() => expect(point(2).value).toBe('42.9'));

  // Typed over revision 3 and not saved: this is the draft that has to survive all that follows.
  type(2, '42.6');
  await saveElsewhere('40.8', '42.9');
  screen.getByText(/^By now revision 4 counts\..*point 1: 40\.8 gr in place of 41 gr$/s);
  // The draft is told against what it was typed over, 42.9 gr of revision 3, and not against the
  // newer revision 4.
  const kept = /^NOT SAVED: .*point 2: 42\.6 gr in place of 42\.9 gr$/s;
  screen.getByText(kept);
  // The field goes back to the saved value. What was typed lives on in the notice, so nobody takes
  // it for part of the revision.
  expect(point(2).value).toBe('42.9');
  await press('RETURN TO CURRENT REVISION');
  await vi.waitFor(() => expect([point(1).value, point(2).value]).toEqual(['40.8', '42.9']));
  await press('SHOW THAT DRAFT');
  await screen.findByText(kept);
  // The draft is shown at the revision it was made in: 41 gr at point 1 is that of revision 3, not
  // the 40.8 gr of revision 4.
  expect([point(1).value, point(2).value]).toEqual(['41', '42.9']);

  // SAVE comes to stand where the thumb has just been.
  await rest();
  // Listens instead of looking afterwards: the rest may have begun and ended by the time the page
  // is checked. `||=` keeps the flag once it has been set.
  let hasRested = false;
  workbench.subscribe(({ isResting }) => {
    hasRested ||= isResting;
  });
  await press('RETURN TO CURRENT REVISION');
  await vi.waitFor(() => expect(point(2).value).toBe('42.9'));
  expect(hasRested).toBe(true);

  await press('SHOW THAT DRAFT');
  await screen.findByText(kept);
  // Only what the draft changed is carried over. Point 1 keeps the 40.8 gr of revision 4 and point
  // 2 takes the typed 42.6 gr, so the other phone's change isn't undone.
  await press('ENTER IT IN REVISION 4');
  await vi.waitFor(() => expect([point(1).value, point(2).value]).toEqual(['40.8', '42.6']));
  screen.getByText(/^DRAFT ON THIS PHONE/);
  expect(screen.queryByRole('button', { name: 'SHOW THAT DRAFT' })).toBeNull();
  await press('DISCARD CHANGES');
  // Discarding is confirmed in a dialog whose answer has the same words as the button.
  await act(async () => answer('DISCARD CHANGES'));

  // The same charges as in revision 4: the number rises, but there is no difference to name.
  await saveElsewhere('40.8', '42.9');
  screen.getByText('By now revision 5 counts. It says the same.');
});

test('the page moves on to another phone’s revision that plans the same, unless something is typed there', async () => {
  const { workbench } = await openedPlan();
  const title = () => screen.getByLabelText('Plan title') as HTMLInputElement;
  /** The first of this name, once the workbench takes it. */
  async function press(name: string) {
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    await act(async () => void fireEvent.click(screen.getAllByRole('button', { name })[0]!));
  }
  const { plan, branch, revision } = requirePlace('plan', workbench.place());
  // Fixed to revision 1 and used for both saves elsewhere. Each of them therefore becomes another
  // revision 2 beside the one saved here, as if the phones hadn't known of each other.
  const change = { plan, current: revision, patch: { title: 'Finer ladder' }, changeReason: 'Finer' };
  fireEvent.change(title(), { target: { value: 'Finer ladder' } });
  await press('SAVE PLAN & CONTINUE');
  await screen.findByText('PLAN SAVED · IMMUTABLE RECEIPT');
  async function saveElsewhere() {
    const theirs = reviseDevelopmentPlan(change);
    await act(async () => {
      await workbench.repository().savePlanBundle({ branch, ...theirs });
      await workbench.refresh();
    });
    return theirs.revision.id;
  }

  const openId = () => workbench.place().revision?.id;
  const own = workbench.place().revision!;
  const theirs = await saveElsewhere();
  // Both revisions say the same and nothing is typed, so the page moves to the one that counts and
  // stays editable.
  await vi.waitFor(() => expect([openId(), title().readOnly]).toEqual([theirs, false]));
  await press('Show REVISION HISTORY · 3');
  const heads = screen.getAllByText(/^REVISION \d.* · (CURRENT|HISTORICAL)/).map((head) => head.textContent);
  // Two revisions share the number 2, so their headings add when they were saved; revision 1 is
  // unique and goes without.
  expect(heads).toEqual([
    expect.stringMatching(/^REVISION 2 \(SAVED .*\) · /),
    expect.stringMatching(/^REVISION 2 \(SAVED .*\) · /),
    'REVISION 1 · HISTORICAL',
  ]);
  // Several revisions offer this button and `press` takes the first, which opens this phone's own
  // revision 2. Asked for like this, the older one stays open, read only.
  await press('VIEW READ ONLY');
  await vi.waitFor(() => expect([openId(), title().readOnly]).toEqual([own.id, true]));
  await press('RETURN TO CURRENT REVISION');
  await vi.waitFor(() => expect([openId(), title().readOnly]).toEqual([theirs, false]));
  // As from a run that was planned in it.
  await act(async () => workbench.goTo(planRoute(own)));
  await vi.waitFor(() => expect([openId(), title().readOnly]).toEqual([theirs, false]));

  const branchName = () => screen.getByLabelText('New branch name') as HTMLInputElement;
  // An unsaved branch name is enough to hold the page where it is. Moving on would lose it, so the
  // newer revision is only announced.
  fireEvent.change(branchName(), { target: { value: 'Other powder' } });
  await saveElsewhere();
  screen.getByText(/^By now revision 2 \(saved .*\) counts\. It says the same\.$/);
  expect([openId(), branchName().value]).toEqual([theirs, 'Other powder']);
});

test('nobody is asked about the powder of a step before all of its points say something', async () => {
  const step = ladder(['', ''], { variable: 'custom', customVariable: 'Lube' });
  // Blank points are made explicit with null for value and quantity, so neither counts as an
  // answer yet.
  const testPoints = step.testPoints.map((point) => ({ ...point, value: null, quantity: null }));
  await openedPlan({ step: { ...step, testPoints } });
  fireEvent.click(screen.getByRole('button', { name: 'Show FIXED RECIPE FOR THIS REVISION' }));
  const typed = { Powder: 'N 150', 'Powder charge (gr)': '41', 'Point 1, value': 'Old tin' };
  const type = (label: string, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  for (const [label, value] of Object.entries(typed)) type(label, value);
  // Powder, charge and the first point are filled by now, but the second still says nothing, and
  // what the step compares can't be judged from half of it.
  expect(screen.queryByText(/in each of these rounds\?/)).toBeNull();
  type('Point 2, value', 'New tin');
  screen.getByText(/in each of these rounds\?/);
});

test('whoever says that values are the charges finds the other answers still there', async () => {
  // Each value holds two numbers, such as 42 and 71, so it can't be read as a charge alone and the
  // first answer may well be wrong.
  const step = ladder(['42 / 71', '43 / 72'], { variable: 'custom', customVariable: 'Both' });
  await openedPlan({ step });
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByText(name)));
  fireEvent.click(screen.getByRole('button', { name: 'Show 1. Charge ladder' }));
  await press('THE VALUES ARE THE CHARGES');
  // Pressing this after the first answer is the real check: had the choices vanished with it,
  // `getByText` would throw here.
  await press('ANOTHER AT EACH POINT');
  screen.getByLabelText(/^Point 1, powder charge/i);
});

// The keys of the book are a bullet, or a bullet “with” a powder, and the numbers are its maxima
// for the same rifle and cartridge. Then come the titles of the dialogs expected in order, and the
// words of a refusal, empty where the plan is saved. The recipe's 41 gr is covered by 41.5 gr but
// not by 39 gr.
test.each<[string, Record<string, number>, string[], string]>([
  [
    'nothing is known of the other, it is looked up once',
    { 'Fielding Match 140': 42 },
    ['Is 41 gr published for “Lathebrook Monolith 140”, too?'],
    '',
  ],
  [
    'the book gives as much for both, only the charge is asked about',
    { 'Fielding Match 140': 42, 'Lathebrook Monolith 140': 41.5 },
    [expect.stringMatching(/^41 gr Varget in each/)],
    '',
  ],
  [
    'the book gives as much only with another powder or bullet of a similar name, it is looked up once',
    {
      'Fielding Match 140': 42,
      'Lathebrook Monolith 140 with Varget Magnum': 45,
      'Lathebrook 140': 45,
    },
    ['Is 41 gr published for “Lathebrook Monolith 140”, too?'],
    '',
  ],
  [
    'the book gives less for the other, no answer is asked for that wouldn’t count',
    { 'Fielding Match 140': 42, 'Lathebrook Monolith 140': 39 },
    [],
    'Not saved. “Lathebrook Monolith 140” in “Bullets” may be',
  ],
])('where two bullets are compared and %s', async (_, book, asked, refused) => {
  const bullets = ladder(['Match 140', 'Lathebrook Monolith 140'], {
    ...{ variable: 'custom', customVariable: 'Bullet', name: 'Bullets', kind: 'component_comparison' },
  });
  // Names of bullets are no amounts, so the points keep their text and lose the quantity.
  const testPoints = bullets.testPoints.map((point) => ({ ...point, quantity: null }));
  const { core, workbench, shown, answer } = await openedPlan({ step: { ...bullets, testPoints } });
  // Another powder with less in the same book is none that anybody mixes up with this one.
  const loadOf = (bullet: string, powder: string) => ({
    ...{
      id: `${bullet} ${powder}`,
      rifleId: rifle.id,
      cartridge: rifle.calibre!,
      name: `${bullet} ${powder}`,
    },
    ...{ bullet, bulletWeightGrains: 140, powder, powderChargeGrains: 36 },
  });
  const entries = [
    ...Object.entries(book).map(([rounds, most]) => {
      // A key without “ with ” splits into one part, and the powder falls back to the one that the
      // plan uses.
      const [bullet = '', powder = 'Varget'] = rounds.split(' with ');
      return [loadOf(bullet, powder), most] as const;
    }),
    [loadOf('Fielding Match 140', 'N133'), 37] as const,
  ];
  const loads = normalizeLoads(
    entries.map(([load]) => load),
    [],
  );
  await act(async () => core.documents.update((document) => ({ ...document, loads })));
  for (const [load, most] of entries) {
    // The maximum is attached to the load as it was normalized and stored, found again by id, and
    // not to the raw entry.
    const stored = loads.find(({ id }) => id === load.id)!;
    await act(async () => core.documents.update(withMaximumOfBook(stored, most)));
  }
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  const type = (label: string, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  await press('Show FIXED RECIPE FOR THIS REVISION');
  await press('Show USER-ENTERED PUBLISHED DATA BOUNDARY');
  type('Powder', 'Varget');
  type('Published start (gr)', '38');
  type('Published maximum (gr)', '42');
  // Within the entered 38 to 42 gr, so whatever is asked or refused comes from the second bullet
  // and not from the plan's own limits.
  type('Powder charge (gr)', '41');
  await press('SAVE PLAN & CONTINUE');
  // Answers the latest dialog with its last button, as often as dialogs are expected. With an
  // empty list nothing is answered, and the check below proves that none was shown.
  for (const _ of asked) await act(async () => answer(shown.at(-1)!.buttons!.at(-1)!.label));
  expect(shown.map(({ title }) => title)).toEqual(asked);
  // A refused plan has to say why on the page; in the other cases the answers must have led to a
  // saved second revision.
  if (refused) screen.getByText(new RegExp(refused));
  else await vi.waitFor(() => expect(workbench.place().revision?.revisionNumber).toBe(2));
});
