/*
 * Uses the DOPE page as a shooter does, and checks what it says, asks and stores. `openPage` joins
 * a simulated shooter to a signed-in app: `elsewhere` lets that shooter fire or enter results
 * behind the page and puts the ledger back into the document, while `press`, `type` and `choose`
 * act on the page itself. `time.pass(1000)` stands between presses of which the second would be
 * ignored as a double tap. `openMeasured` builds on this with a photographed sheet whose marks are
 * known, so that its millimetres can be compared with what was typed.
 */
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { keptApart } from '../../account/record-sync/kept-apart';
import type { Environment } from '../../ballistics/environment/environment';
import {
  applyManualEnvironmentEdit,
  type Unmeasured,
  unmeasuredAir,
} from '../../ballistics/environment/provenance';
import type { StoredRecord } from '../../document/local-data';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { createDopeParts, type DopePart } from '../../records/dope-parts';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { sightOf } from '../../records/rifle/sight';
import { createRunBoxes } from '../../reloading/book/rounds-at-hand';
import { withPrintedTargets } from '../../targets/photos/printed-targets';
import { createTargetPhotoTargetLink } from '../../targets/photos/target-link';
import { createTargetPhotos } from '../../targets/photos/target-photos';
import {
  CODE,
  mm,
  photoOf,
  REVIEW_STEPS,
  review,
  workspaceWith,
} from '../../targets/photos/testing/photographed-sheet';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { FormPage } from '../../ui/form/FormPage';
import { joinCalibrationLedgers } from '../ledger/ledger-merge';
import { timeOfNextStep } from '../ledger/ledger-time';
import { isMistake } from '../ledger/standing-shots';
import { rangeDayView } from '../range-day/controls';
import { withResultAfterAll } from '../shots/entry/after-all';
import { createResultRequests } from '../shots/entry/result-requests';
import { saveShotResult } from '../shots/entry/save-result';
import { learnedMisses } from '../shots/learned/learned-miss';
import { zeroOfLoad } from '../shots/zero/zero-of-load';
import { MEASURED } from '../testing/measured-entries';
import { createShooter, taken } from '../testing/outing';
import { DopeRecords } from './DopeRecords';
import { ProposalReview } from './ProposalReview';

// Some tests fake the Date. Without this, their clock would go on into the tests that follow; for
// the others it changes nothing.
afterEach(() => vi.useRealTimers());

/** The page of a shooter whose bullets fly as G7 0.26 does, while the load says 0.3. */
function openPage(unmeasured?: Unmeasured, conditions?: Partial<Environment>) {
  // The type is written out because the initializer refers to `shooter` itself, from which
  // TypeScript can’t infer one. At run time that is no matter: `now` is called after the constant
  // is set.
  const shooter: ReturnType<typeof createShooter> = createShooter({
    trueBcG7: 0.26,
    ...{ unmeasured, conditions },
    // Read from the ledger at each call, so that the time of a step follows those that the page
    // has added meanwhile, however fast the test runs.
    now: () => timeOfNextStep(shooter.ledger),
  });
  const { rifle, load } = shooter;
  // The document gets the shooter’s own rifle and load, IDs included. So each shot that is fired
  // outside belongs to the pair in use, until a test changes one of them.
  const pair = { rifles: [rifle], loads: [load], activeRifleId: rifle.id, activeLoadId: load.id };
  const device = signedInApp(pair);
  const { core } = device;
  let page = renderIn(core, <DopeRecords shown />);
  const { documents } = core;
  return {
    core,
    /** The app has ended, and runs again. */
    reopen() {
      // The old page goes first, since two at once would show each label twice, and `getBy…` fails
      // on two. `core` stays, so whatever is there again afterwards was kept outside the
      // component.
      page.unmount();
      page = renderIn(core, <DopeRecords shown />);
    },
    time: device.time,
    comeToFront: () => act(() => device.setAppState('active')),
    // The latest dialog that was shown, answered or not; undefined while there was none, which
    // some tests check for.
    lastDialog: () => device.shown.at(-1),
    answer: (label: string) => act(() => device.answer(label)),
    /** What happens outside this page: the newest ledger goes to the shooter and comes back. */
    elsewhere<Result>(happens: (outside: typeof shooter) => Result): Result {
      // The newest ledger has to be fetched first: otherwise the shooter would go on from an older
      // one, and putting it back would wipe out what the page has saved. Just the ledger comes
      // back, so a result that is entered outside gets no DOPE record in the document.
      shooter.ledger = documents.latest().calibration;
      const result = happens(shooter);
      act(() => documents.update((document) => ({ ...document, calibration: shooter.ledger })));
      return result;
    },
  };
}

/**
 * Fails when there is no such button, or more than one. So a plain `button(…)` or `press(…)` in a
 * test also checks that it is there once.
 */
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const press = (name: string | RegExp) => fireEvent.click(button(name));
const isDisabled = (name: string) => button(name).getAttribute('aria-disabled') === 'true';
/**
 * Replaces the whole text of the field in one change; nothing is added to what stood there.
 */
const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
/** Saves the result, of three shots unless another number was typed. */
const save = () => {
  // Fills in a count just where the field is shown and empty. A missing field gives undefined,
  // which isn’t '', and a typed 5 stays 5.
  if (screen.queryByLabelText<HTMLInputElement>('Shot count')?.value === '') type('Shot count', '3');
  press('SAVE AGAINST THIS HISTORICAL SOLUTION');
};
/**
 * The name of a choice begins with that of its field, as in “Confidence: HIGH”, so that equal
 * words in two fields don’t get mixed up.
 */
const choose = (name: string) => fireEvent.click(screen.getByRole('radio', { name }));

test('a record that doesn’t count says why, and leads to the result that does', () => {
  const { core, elsewhere } = openPage();
  const dopeRecords = elsewhere((outside) => {
    const { id } = outside.fire(300);
    // Both calls start from the same ledger, which isn’t moved on in between. So each result is
    // the first one of the shot, as if on a phone of its own, and joining the two ledgers leaves
    // them in dispute.
    const finish = (impactVertical: string) =>
      taken(saveShotResult(outside.ledger, id, { ...MEASURED, impactVertical }, outside.now()));
    const [first, second] = [finish('-2'), finish('-3')];
    outside.ledger = joinCalibrationLedgers(second.ledger, first.ledger);
    return [first, second].map(({ dopeRecord }) => dopeRecord!);
  });
  // The records have to be put in by hand, since `elsewhere` brings back nothing but the ledger.
  act(() => core.documents.update((document) => ({ ...document, dopeRecords })));
  press('Show Confirmed measured-impact DOPE. What your results say of the clicks · 2');
  screen.getByText(/^Two phones entered different results of this shot\. The other one counts/);
  press('CORRECT RESULT');
  // The field reads 2, not -2: the side is kept apart, as a choice of HIGH or LOW. That it isn’t 3
  // shows that the form was opened with the result that counts.
  expect(screen.getByLabelText('Impact vertical')).toHaveProperty('value', '2');
});

test.each([
  ['m', 'IT IS 0.5 CM'],
  ['yd', 'IT IS 0.5 IN'],
] as const)(
  'a miss that nobody sees from so far may be read in the reticle; both readings are answers: %s',
  async (distanceUnit, asMeasured) => {
    // One MOA at 850 m is 850 × 0.2909 = 247.3 mm, so half of it is the 123.6 mm that is expected
    // below, negative because low. The reading as a length, in cm or in, is offered beside it, and
    // nothing is saved before one of them is pressed.
    const { core, elsewhere } = openPage();
    act(() => core.documents.update((now) => ({ ...now, settings: { ...now.settings, distanceUnit } })));
    elsewhere((outside) => outside.fire(850));
    type('Impact vertical', '-0.5');
    type('Impact horizontal', '0');
    save();
    screen.getByRole('button', { name: asMeasured });
    expect(core.documents.latest().calibration.dopeObservations).toEqual([]);
    press('IT IS 0.5 MOA');
    const [saved] = core.documents.latest().calibration.dopeObservations;
    expect(saved?.group.centre?.verticalMm).toBeCloseTo(-123.6, 0);
  },
);

test('whoever enters what stands there already is asked once whether these are the same shots', () => {
  const { core, elsewhere, lastDialog, answer } = openPage();
  // The first shot gets its result outside, the second one waits on the page. Distance, impact and
  // count are then typed exactly as they stand with the first, and that is what raises the
  // question.
  elsewhere((outside) => outside.enterResult(outside.fire(300), { impactVertical: '-20', shotCount: '5' }));
  elsewhere((outside) => outside.fire(300));
  type('Impact vertical', '-20');
  type('Impact horizontal', '0');
  type('Shot count', '5');
  save();
  expect(lastDialog()?.title).toBe('Are these the same shots?');
  // The result is saved all the same, and the question stays on the page as a notice.
  answer('SAY LATER');
  screen.getByText(/^Two results at 300 m .* may be of the same shots/);
  press('SAY IF THEY ARE');
  answer('THE SAME SHOTS');
  expect(screen.queryByText(/may be of the same shots/)).toBeNull();
  const { calibration } = core.documents.latest();
  // Both shots are still in the ledger. The later one is marked as a mistake, so that one group
  // isn’t counted twice.
  expect(calibration.shotEvents.map(({ id }) => isMistake(calibration, id))).toEqual([false, true]);
});

test.each([
  ['another load is in use', { activeLoadId: 'other' }],
  ['none is', { activeRifleId: '', activeLoadId: '' }],
])('what two phones say differently of a shot is found and settled while %s', (_, inUse) => {
  // The disputed shot belongs to the load of the outing, while another load, or none at all, is in
  // use. The history of the load in use can’t show the dispute then, so it has to be found by its
  // own card.
  const { core, elsewhere, time } = openPage();
  elsewhere((outside) => {
    const { id } = outside.fire(300);
    const finish = (impactVertical: string) =>
      taken(saveShotResult(outside.ledger, id, { ...MEASURED, impactVertical }, outside.now())).ledger;
    outside.ledger = joinCalibrationLedgers(finish('-3'), finish('-2'));
  });
  const [load] = core.documents.latest().loads;
  const loads = [load!, { ...load!, id: 'other', name: 'Other load' }];
  act(() => core.documents.update((document) => ({ ...document, loads, ...inUse })));
  // The words are looked for in all that is kept apart, joined to one text. It is asked before and
  // after the result is saved, to show that the dispute ends by it.
  const isTold = () => keptApart(core.documents.latest()).join().includes('the shot at 300 m (Range rifle');
  expect(isTold()).toBe(true);
  press('SAY WHICH IS TRUE');
  // Either of the two results may be the one in the form, so the other one is let pass with 2 or
  // with 3 cm.
  screen.getByText(/The other one says: 3 shots, [23] cm LOW\. .* save it as it stands/);
  time.pass(1000);
  save();
  expect(core.documents.latest().calibration.dopeObservations).toHaveLength(2);
  expect(isTold()).toBe(false);
  expect(screen.queryByRole('button', { name: 'SAY WHICH IS TRUE' })).toBeNull();
});

test('a shot waits for its result whichever rifle is in use, and a Range Day is one press away', () => {
  const { core, elsewhere, time } = openPage();
  elsewhere(({ startDay, fire }) => {
    startDay({ 300: 'record_only' });
    fire(300);
  });
  // Kept before the selection is emptied, to compare with what the press on the card puts back.
  const { activeLoadId } = core.documents.latest();
  act(() => core.documents.update((document) => ({ ...document, activeRifleId: '', activeLoadId: '' })));
  type('Impact vertical', '+4');
  type('Impact horizontal', '0');
  time.pass(1000);
  save();
  // The result went to its shot without a rifle or load in use: a shot carries its own.
  expect(core.documents.latest().dopeRecords).toMatchObject([{ impactVerticalCm: 4 }]);
  screen.getByText('The Range Day of Range rifle / Match load goes on.');
  press('USE Match load');
  expect(core.documents.latest().activeLoadId).toBe(activeLoadId);
  button('COMPLETE RANGE DAY');
});

test('a result that waits stands above the Range Day of a load that isn’t in use', () => {
  const { core, elsewhere } = openPage();
  elsewhere(({ startDay, fire }) => {
    startDay({ 300: 'record_only' });
    fire(300);
  });
  // The bit is set when the argument comes later in the page than the node that is asked. So a
  // value other than 0 means that the result stands above the day.
  const isResultFirst = () => {
    const day = screen.getByText('Lock roles before firing');
    const result = screen.getByLabelText('Impact vertical');
    return (result.compareDocumentPosition(day) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  };
  // First checked with the right load in use, where the day stands on top. Without this, the check
  // below would also pass if the result stood above it regardless.
  expect(isResultFirst()).toBe(false);
  const [load] = core.documents.latest().loads;
  const loads = [load!, { ...load!, id: 'other', name: 'Other load' }];
  act(() => core.documents.update((document) => ({ ...document, loads, activeLoadId: 'other' })));
  expect(isResultFirst()).toBe(true);
  expect(screen.queryByText(/^This Range Day was planned for/)).toBeNull();
});

test('what belongs to another load says so before anything of it can be corrected', () => {
  const { core, elsewhere } = openPage();
  elsewhere(({ startDay, fire, enterResult }) => {
    startDay({ 300: 'record_only' });
    enterResult(fire(300));
  });
  // Anchored at both ends, so the sentence has to name both pairs and nothing else. It is looked
  // for before the load is changed, too, when it must not be there.
  const day = /^This Range Day is of Range rifle \/ Match load\. In use now is Range rifle \/ Other load\.$/;
  expect(screen.queryByText(day)).toBeNull();
  const [load] = core.documents.latest().loads;
  const loads = [load!, { ...load!, id: 'other', name: 'Other load' }];
  act(() => core.documents.update((document) => ({ ...document, loads, activeLoadId: 'other' })));
  screen.getByText(day);
  press('CORRECT RESULT, 300 m');
  screen.getByText(/^This shot is of Range rifle \/ Match load\./);
});

test('a hit is saved by presses alone, with the count that its owner says', () => {
  const { core, elsewhere, time } = openPage();
  elsewhere(({ fire, enterResult }) => {
    enterResult(fire(300));
    fire(400);
  });
  // No count was typed, so the first save is refused with a sentence and offers counts as buttons.
  choose('Inspection state: DEAD CENTRE');
  time.pass(1000);
  press('SAVE AGAINST THIS HISTORICAL SOLUTION');
  screen.getByText('Enter how many shots were fired.');
  button('3 SHOTS');
  // This press gives the count and saves at once; no second press on the save button follows. The
  // 3 in the list below is the count of the earlier group at 300 m.
  press('1 SHOT');
  const { dopeObservations } = core.documents.latest().calibration;
  expect(dopeObservations.map(({ group }) => group.shotCount)).toEqual([3, 1]);
});

test('no plan is ready for a load above its published maximum', () => {
  const { core } = openPage();
  const { loads } = core.documents.latest();
  const { rifleId, cartridge, bullet, bulletWeightGrains } = loads[0]!;
  // These fields are copied from the load, so that the published charge is of the same rifle,
  // cartridge and bullet. The powder is set on both sides below, which leaves the charge as the
  // only difference: 43 gr against 42.
  const said = { planId: 'p', plan: 'Ladder', rifleId, cartridge, bullet, bulletWeightGrains };
  act(() =>
    core.documents.update((document) => ({
      ...document,
      loads: [{ ...loads[0]!, powder: 'N 150', powderChargeGrains: 43 }],
      publishedCharges: [{ ...said, powder: 'N 150', mostGrains: 42 }],
    })),
  );
  press('LOAD OPTIONAL 300 / 400 / 500 PRESET');
  screen.getByText(/^43 gr exceeds the published maximum of 42 gr/);
  expect(screen.queryByText(/^READY/)).toBeNull();
});

test('no plan is ready beside boxes of load development that hold too much', () => {
  const { core } = openPage();
  press('LOAD OPTIONAL 300 / 400 / 500 PRESET');
  // Seen ready first, so that it is the caution from the boxes, and nothing else in the plan, that
  // takes the word away below.
  screen.getByText(/^READY/);
  const caution = {
    line: '',
    onPaper: '',
    message: 'K-01: 44 gr',
    aloud: { doubt: 'box above maximum' },
  } as const;
  // The boxes are replaced by a function that reports one caution for whatever it is asked. So the
  // test needs no batches in the document.
  act(() => core.subject(createRunBoxes).setState({ cautionsFor: () => [caution] }));
  screen.getByText('K-01: 44 gr');
  expect(screen.queryByText(/^READY/)).toBeNull();
});

test('a plan is mended until it can start, and leads to its first distance', () => {
  const { core, lastDialog, answer } = openPage();
  press('LOAD OPTIONAL 300 / 400 / 500 PRESET');
  screen.getByText('READY: FIT rows and a separate blind holdout will be frozen.');
  screen.getByText(
    /^With ordinary groups, this day finds a better G7 only if yours is at least 15 % too high/,
  );
  // The blind distance is the third row of the preset. Without it, two fit rows are left, and the
  // plan can’t start.
  press('Remove row 3');
  screen.getByText('• Calculator calibration needs a separate BLIND HOLDOUT row.');
  expect(isDisabled('START + FREEZE RANGE DAY')).toBe(true);
  press('+ ADD DISTANCE');
  // The comma is read as a decimal one. The row is then moved up, and made the blind one as row 2,
  // which is the number in the test ID, counted from 1. The order is 300, 350.5 and 400 m now,
  // with the blind distance before the last fit row, and that is why the start asks and “KEEP
  // MINE” has to be answered.
  type('Row 3 distance in metres', '350,5');
  press('Move row 3 up');
  fireEvent.click(within(screen.getByTestId('range-day-draft-2')).getByRole('radio', { name: /BLIND/ }));
  press('START + FREEZE RANGE DAY');
  answer('KEEP MINE');
  expect(lastDialog()).toMatchObject({ title: 'Range Day started' });
  expect(
    screen.getAllByText(/ m · (CALIBRATION FIT|BLIND HOLDOUT)$/).map(({ textContent }) => textContent),
  ).toEqual(['300 m · CALIBRATION FIT', '350.5 m · BLIND HOLDOUT', '400 m · CALIBRATION FIT']);
  // Leaves the page’s tab set before the press, so that the change to “solution” below is surely
  // due to it.
  core.navigation.goTo({ tab: 'records' });
  press('SET NEXT PLANNED DISTANCE');
  expect(core.navigation.getState().tab).toBe('solution');
  expect(core.documents.latest().environment.targetDistanceM).toBe(300);
});

test.each([
  ['TAKE THIS ORDER', [300, 400, 500]],
  ['KEEP MINE', [300, 500, 400]],
])('a day whose blind distance comes too early is asked about, and “%s” leads on', (label, distancesM) => {
  const { core, answer, lastDialog, elsewhere, time } = openPage();
  press('LOAD OPTIONAL 300 / 400 / 500 PRESET');
  // The blind 500 m comes before the 400 m now. The question proposes 300, 400, 500; the two
  // answers differ in what the started day holds.
  press('Move row 3 up');
  press('START + FREEZE RANGE DAY');
  expect(lastDialog()?.message).toMatch(/^Take this order: 300 m, 400 m and 500 m\./);
  answer(label);
  const [day] = core.documents.latest().calibration.rangeDays;
  expect(day?.rows.map(({ distanceM }) => distanceM)).toEqual(distancesM);
  elsewhere(({ fire }) => fire(300));
  time.pass(1000);
  press('SET NEXT PLANNED DISTANCE');
  // With the order that was kept, the blind row follows 300 m, and it is locked, so the page
  // offers 400 m instead. With the proposed order 400 m is next anyway. Both ways end at the same
  // distance.
  if (lastDialog()?.title === 'Blind row locked') answer('SET 400\u00a0m');
  expect(core.documents.latest().environment.targetDistanceM).toBe(400);
  expect(core.navigation.getState().tab).toBe('solution');
});

test('a load that misses at the zero is zeroed before a day that learns from it starts, and other days just start', () => {
  const { core, elsewhere, lastDialog, answer, time } = openPage();
  // The start is pressed again and again here, so a second passes before each press, lest it be
  // taken for a double tap.
  const start = () => {
    time.pass(1000);
    press('START + FREEZE RANGE DAY');
  };
  // A click is about 0.73 cm at 100 m, so 4 cm are 5.5 clicks. The text below may name 5 or 6 for
  // that reason.
  elsewhere(({ fire, enterResult }) => enterResult(fire(100), { impactVertical: '-4' }));
  press('LOAD OPTIONAL 300 / 400 / 500 PRESET');
  start();
  expect(lastDialog()).toMatchObject({
    title: 'Match load misses at the zero',
    message: expect.stringMatching(
      /^To zero the scope .* turn it to [56] UP .*\n\n.*0 clicks hit 4 cm low at 100 m\./,
    ),
  });
  answer('NOT YET');
  // Putting it off must leave no day behind. The same start then asks again, and goes on once the
  // shooter says that the scope was turned.
  expect(core.documents.latest().calibration.rangeDays).toEqual([]);
  start();
  answer('TURNED SINCE, SCALES SET TO 0');
  expect(lastDialog()?.title).toBe('Range Day started');
  elsewhere(({ completeDay, fire, enterResult }) => {
    completeDay();
    enterResult(fire(100), { impactVertical: '-4' });
  });
  start();
  expect(lastDialog()?.title).toBe('Range Day started');
});

test.each([
  ['YES, OR NOT SURE', /the wind may have done it, which wasn’t measured/, 'unknown'],
  ['NO, IT WAS CALM', /turn it to 0 \/ [45] RIGHT/, 'misses'],
])(
  'a group beside the aim in a wind that nobody entered is the scope’s only if the shooter says so: %s',
  (said, told, state) => {
    // The wind speed counts as an example that nobody has entered. So a group 3 cm to the left has
    // two possible causes, and the question decides which: “unknown” leaves the zero open,
    // “misses” blames the scope. For that, 3 cm at 100 m are 4.1 clicks, told as 4 or 5 RIGHT.
    const { core, elsewhere, lastDialog, answer } = openPage({ examples: ['windSpeedKmh'], outdated: [] });
    const { snapshot } = elsewhere(({ fire }) => fire(100));
    type('Impact horizontal', '3');
    choose('Impact horizontal direction: LEFT');
    save();
    expect(core.documents.latest().calibration.dopeObservations).toEqual([]);
    answer(said);
    expect(lastDialog()?.message).toMatch(told);
    expect(zeroOfLoad(core.documents.latest(), snapshot.calculation)?.state).toBe(state);
  },
);

test('a result is entered only as numbers, and makes room for the next shot', async () => {
  const { core, lastDialog, elsewhere } = openPage();
  // 400 m is fired first and 300 m last, and the page offers the last one. The result goes to 300
  // m, and after it the form turns to 400 m.
  elsewhere(({ startDay, fire }) => {
    startDay();
    fire(400);
    fire(300);
  });
  type('Impact vertical', 'two');
  save();
  screen.getByText('Impact vertical must be a valid number.');
  // Nobody's group is saved on the wrong side for want of a sign.
  type('Impact vertical', '2,5');
  // A number without a side is refused: 2.5 alone could be either.
  save();
  screen.getByText('Choose HIGH or LOW.');
  choose('Impact vertical direction: LOW');
  choose('Confidence: HIGH');
  save();
  expect(lastDialog()?.message).toMatch(
    /^That asks for no other clicks: so little may be chance\.\n\nFired with 19 UP \/ 0: hit 2\.5 cm LOW\.\n\nRange rifle \/ Match load, .* 300 m was linked to its exact used solution\./,
  );
  expect(core.documents.latest().dopeRecords).toMatchObject([{ distanceM: 300, impactVerticalCm: -2.5 }]);
  // The form starts afresh for the next shot: neither the impact nor the confidence that was
  // chosen for this one is carried over.
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('0');
  expect(screen.getByRole('radio', { name: 'Confidence: MEDIUM' }).getAttribute('aria-checked')).toBe('true');
  screen.getByText('400 m · Range rifle / Match load');
});

test('the sheet of a distance can be printed until it was shot', () => {
  const { elsewhere } = openPage();
  // Reads the distance off the end of each print button’s label, so the sheets can be compared as
  // a list like “300 m”, “400 m”.
  const sheets = () =>
    screen
      .getAllByRole('button', { name: /^MAKE CURRENT \+ PRINT EXACT TARGET/ })
      .map((sheet) => /\d+ m$/.exec(sheet.getAttribute('aria-label') ?? '')?.[0]);
  elsewhere(({ startDay }) => startDay());
  // Has to be taken before the shot, as `sheets()` reads the page of the moment. Afterwards
  // exactly 400 m may be missing, and the order of the rest must stay.
  const planned = sheets();
  elsewhere(({ fire }) => fire(400));
  expect(planned).toContain('400 m');
  expect(sheets()).toEqual(planned.filter((distance) => distance !== '400 m'));
});

test('a slip in a result is corrected, while what was begun for another shot waits', () => {
  const { core, elsewhere, time } = openPage();
  elsewhere(({ startDay, fire }) => {
    startDay();
    fire(400);
    fire(300);
  });
  type('Impact vertical', '+15');
  save();
  time.pass(1000);
  // By now the 300 m shot has its result, and this +7 is begun for the 400 m shot. Correcting 300
  // m puts another result in the form, and the 7 has to be back once that is saved.
  type('Impact vertical', '+7');
  press('CORRECT RESULT, 300 m');
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('15');
  type('Impact vertical', '1.5');
  screen.getByText(/^UNSAVED CORRECTION/);
  save();
  expect(core.documents.latest().dopeRecords).toMatchObject([{ impactVerticalCm: 1.5 }]);
  // The heading counts 2 though one shot was scored: a correction is added to the history, and the
  // corrected result stays in it. The DOPE record above is still a single one, with the new value.
  press(
    'Show Observed evidence and exact used solution. Where your shots hit · 2 · latest 300 m · MEASURED IMPACT',
  );
  screen.getByText('Corrected: the later result of this shot counts.');
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('7');
});

test('once a click is corrected, a result is told in it, also of a shot from before', () => {
  const { core, elsewhere, lastDialog } = openPage();
  const shot = elsewhere(({ fire, enterResult }) => {
    const fired = fire(100);
    enterResult(fired, { impactVertical: '0' });
    return fired;
  });
  // The turret is mended here, not exchanged: `correctedSight` names the sight that is right and
  // the one that was wrongly typed. That is what lets an old shot be told in the new click.
  act(() =>
    core.documents.update((now) => {
      const [typed] = now.rifles as [RifleProfile];
      const manual = { manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
      const right = { ...typed, ...manual, clickUnit: 'mil', clickValue: 0.1 } as const;
      const correctedSight = { right: sightOf(right), wrong: [sightOf(typed)] };
      return { ...now, rifles: [{ ...right, correctedSight }] };
    }),
  );
  // The shot has a result already, so it doesn’t come up by itself, and its form is opened by its
  // ID. A click of 0.1 mil is 1 cm at 100 m, so 6 cm low ask for 6 UP; in the clicks from before
  // it would have been 8.
  act(() => core.subject(createResultRequests).enterResult(shot.id));
  type('Impact vertical', '-6');
  save();
  expect(lastDialog()?.message).toMatch(/^To zero the scope with this load, turn it to 6 UP \/ 0 /);
});

// 300 m asks for 19 UP, which are 13.8 cm at 100 m.
test.each([
  ['at 0', [], 300, '-41', 'IT STOOD AT 0', /^So the calculated clicks were those to dial: 19\sUP\./],
  [
    'at the dial before',
    [300],
    100,
    '+13.8',
    'IT STOOD AT 19 UP',
    /^So the calculated clicks were those to dial: 0\./,
  ],
])(
  'a turret that was forgotten %s moves no clicks: the shot is kept with the dial that was set, and its result with it',
  (_, before, distanceM, impactVertical, set, told) => {
    const { core, elsewhere, lastDialog, answer } = openPage();
    const { snapshot } = elsewhere(({ fire, enterResult }) => {
      // A centred result at the distance before, if there is one, shows that the turret did stand
      // at those clicks. In the first case nothing was fired before. There, 19 clicks of 2.18 cm
      // at 300 m make the 41 cm by which a turret at 0 hits low.
      for (const atM of before) enterResult(fire(atM), { impactVertical: '0' });
      return fire(distanceM);
    });
    type('Impact vertical', impactVertical);
    save();
    // The typed result isn’t among them yet: it waits for the answer on where the turret stood.
    expect(core.documents.latest().calibration.dopeObservations).toHaveLength(before.length);
    answer(set);
    expect(lastDialog()?.message).toMatch(told);
    expect(lastDialog()?.message).not.toContain('no longer for');
    const document = core.documents.latest();
    // With the dial corrected, the impact agrees with the calculation, so there is no miss to
    // learn from. A shot at the zero distance now even confirms the zero, while one at 300 m says
    // nothing of it.
    expect(learnedMisses(document, snapshot.calculation)).toEqual([]);
    expect(zeroOfLoad(document, snapshot.calculation)?.state).toBe(distanceM === 100 ? 'hits' : undefined);
    fireEvent.click(screen.getByRole('button', { name: /^Show Observed evidence/ }));
    screen.getByText(/^The turrets stood at .*: this shot stands here once more/);
  },
);

test.each([
  ['IT WAS ABOUT 820\u00a0hPa', 820, /^(That agrees with|So) the calculated clicks.* 9\d\sUP/],
  ['IT WAS 1016\u00a0hPa', 1016, /^The scope may have been knocked/],
])(
  'a group that only the air of a mountain sends so high is asked about: %s',
  (answered, pressureHpa, told) => {
    // The first three shots are fired in this air. The object is changed before the fourth, which
    // is why it has a name of its own.
    const conditions = { pressureHpa: 1010 };
    const { core, elsewhere, answer, lastDialog } = openPage({ examples: [], outdated: [] }, conditions);
    act(() =>
      core.documents.update(({ environment, environmentProvenance, ...now }) => {
        // Edited by the function for entries by hand, so that the provenance goes along with the
        // value. Writing the number alone would leave its source as it was.
        const entered = applyManualEnvironmentEdit(environment, environmentProvenance, { pressureHpa: 1016 });
        return { ...now, environment: entered.environment, environmentProvenance: entered.provenance };
      }),
    );
    elsewhere(({ fire, enterResult }) => {
      // Fifteen shots on the aim at 600 and 800 m show that the load flies as calculated. Against
      // these, 60 cm high at 800 m, some 10 clicks, needs another cause, and thinner air is one.
      for (const atM of [600, 800, 800]) enterResult(fire(atM), { impactVertical: '0', shotCount: '5' });
      conditions.pressureHpa = 1016;
      return fire(800);
    });
    type('Impact vertical', '+60');
    type('Shot count', '5');
    save();
    // First the number itself is confirmed; the question about the air comes after that.
    press('Keep 60 HIGH as Impact vertical');
    expect(lastDialog()?.title).toMatch(/^Was it 1016\shPa there\?$/);
    answer(answered);
    const document = core.documents.latest();
    expect(document.calibration.shotEvents.at(-1)!.snapshot.environment.pressureHpa).toBe(pressureHpa);
    expect(document.environment.pressureHpa).toBe(pressureHpa);
    // What only the hit tells of it, its shooter still has to enter.
    const { examples } = unmeasuredAir(document.environmentProvenance);
    // Just the pressure that was worked out from the hit is marked as an example. The other answer
    // confirms what had been entered, and leaves nothing to do.
    expect(examples.includes('pressureHpa')).toBe(answered.includes('ABOUT'));
    expect(lastDialog()?.message).toMatch(told);
    expect(lastDialog()?.message).not.toContain('no longer for');

    // Whoever adds a note has answered that already.
    answer('CORRECT RESULT');
    // The correction changes the notes alone, so it has to be saved without the questions about
    // air or scope being asked again.
    type('Observation notes', 'Dust in the valley');
    save();
    expect(lastDialog()?.title).toBe('Historical result saved');
  },
);

test.each<[answered: string, windFromClock: number, told: RegExp]>([
  ['IT CAME FROM THE LEFT', 9, /^(That agrees with|So) the calculated clicks/],
  ['IT CAME FROM THE RIGHT', 3, /^5 shots ask for \d+\sLEFT/],
])(
  'a group that the wind sends aside which was entered from where it goes to is asked about: %s',
  (answered, windFromClock, told) => {
    // The wind is entered as from 3 o’clock, the right, and the shooter dials for that. If it came
    // from the left, wind and dial both send the group to the right, each by the same amount, so
    // the miss is twice the wind clicks.
    const wind = { windSpeedKmh: 20, windFromClock: 3 };
    const { core, elsewhere, answer, lastDialog } = openPage({ examples: [], outdated: [] }, wind);
    act(() => core.documents.update((now) => ({ ...now, environment: { ...now.environment, ...wind } })));
    const { windClicks } = elsewhere(({ fire, calculate }) => {
      // The wind clicks are calculated first and then dialled in full as the third argument.
      const { solution } = calculate(500);
      return fire(500, undefined, `${solution.windClicks}`).snapshot.calculation;
    });
    // Makes sure that the wind matters enough at this distance; with a click or two the miss would
    // be too small for the question.
    expect(windClicks).toBeGreaterThan(5);
    type('Impact vertical', '0');
    // A quarter of a minute at 500 m, twice.
    type('Impact horizontal', `+${(2 * windClicks * 3.64).toFixed(0)}`);
    type('Shot count', '5');
    save();
    press(/^Keep .* as Impact horizontal/);
    expect(lastDialog()?.title).toBe('Did the wind come from the left?');
    answer(answered);
    const document = core.documents.latest();
    // The answer is written to the shot and to the document, so that the next solution has the
    // wind from that side, too.
    expect(document.calibration.shotEvents.at(-1)!.snapshot.environment).toMatchObject({ windFromClock });
    expect(document.environment).toMatchObject({ windFromClock });
    expect(lastDialog()?.message).toMatch(told);
  },
);

test('whoever corrects a result that was corrected elsewhere meanwhile reads that one, and may save theirs over it', () => {
  const { core, elsewhere, time, answer, lastDialog, reopen } = openPage();
  const shot = elsewhere(({ fire }) => fire(300));
  // Enters a result behind the page and returns its ID. With `formerId` it is a correction of that
  // result; without one it is the first.
  const enterElsewhere = (impactVertical: string, formerId?: string) =>
    elsewhere((outside) => {
      const entries = { ...MEASURED, impactVertical };
      const saved = saveShotResult(outside.ledger, shot.id, entries, outside.now(), formerId);
      outside.ledger = taken(saved).ledger;
      return outside.ledger.dopeObservations.at(-1)!.id;
    });
  const results = () =>
    core.documents.latest().calibration.dopeObservations.map(({ group }) => group.centre?.verticalMm);
  const openResult = () => fireEvent.click(screen.getByRole('button', { name: /^CORRECT RESULT, 300 m/ }));
  const firstId = enterElsewhere('+10');
  press(
    'Show Observed evidence and exact used solution. Where your shots hit · 1 · latest 300 m · MEASURED IMPACT',
  );
  openResult();
  // Begun as a correction of the first result, and left unsaved while the second one comes in from
  // elsewhere. So what the form corrects is no longer the latest.
  type('Impact vertical', '12');
  enterElsewhere('+11', firstId);
  screen.getByText(/^This result was corrected meanwhile\. It now says: 3 shots, 11 cm HIGH\./);
  save();
  expect(lastDialog()?.title).toBe('This result was corrected meanwhile');
  answer('KEEP EDITING');
  // “KEEP EDITING” saves nothing: in millimetres, these are the two results from outside. After
  // “SAVE MINE” a third one follows them, and none is overwritten.
  expect(results()).toEqual([100, 110]);

  reopen();
  fireEvent.click(screen.getByRole('button', { name: /^Show Observed evidence/ }));
  openResult();
  // The text was kept outside the page, which is a new one now. It still has the 12, not the 11
  // from elsewhere.
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('12');
  time.pass(1000);
  save();
  answer('SAVE MINE');
  expect(results()).toEqual([100, 110, 120]);
});

test('whoever says that a shot had other rounds has said it by that press, and can take it back', () => {
  const { core, elsewhere, time, reopen } = openPage();
  elsewhere(({ fire, enterResult }) => {
    // Two centred groups of five are what the load is known for at 300 m. The third shot is the
    // one that waits on the page.
    for (const distanceM of [300, 300]) enterResult(fire(distanceM), { impactVertical: '0', shotCount: '5' });
    fire(300);
  });
  const last = () => core.documents.latest().calibration.dopeObservations.at(-1)!;
  press('OTHER ROUNDS OR ANOTHER RIFLE');
  // Nothing was saved or typed after the press, so if the answer is still there on a new page, the
  // press alone has kept it.
  reopen();
  press('THEY WERE OF THIS LOAD');
  expect(screen.queryByLabelText('What they are called')).toBeNull();
  press('OTHER ROUNDS OR ANOTHER RIFLE');
  type('What they are called', 'Red box 55');
  type('Impact vertical', '-12');
  time.pass(1000);
  // That they hit elsewhere than the load’s is no slip.
  save();
  // The result is stored with the name of the rounds and with its 12 cm, as -120 mm.
  expect(last()).toMatchObject({ otherRounds: 'Red box 55', group: { centre: { verticalMm: -120 } } });
});

test('a press that settles what a save has asked saves nothing before more is said of it', () => {
  const { elsewhere, time } = openPage();
  elsewhere(({ fire, enterResult }) => {
    for (const distanceM of [300, 300]) enterResult(fire(distanceM), { impactVertical: '0', shotCount: '5' });
    fire(300);
  });
  type('Impact vertical', '-12');
  time.pass(1000);
  // Without a word on the rounds, 12 cm low is doubted against the two centred groups, and the
  // save waits.
  save();
  screen.getByText(/the load’s other results for .* Is it correct\?/);
  press('OTHER ROUNDS OR ANOTHER RIFLE');
  // This line is the check: the field must still be there to be typed in. Had the press before it
  // finished the save, the form would have gone, and this would fail.
  type('What they are called', 'Red box 55');
});

test('a group that is measured beside the centre was not dead centre', () => {
  const { core, elsewhere, time } = openPage();
  elsewhere(({ fire }) => fire(200));
  choose('Inspection state: DEAD CENTRE');
  press('ADD GROUP SIZE + CENTRE');
  // The fields of the group take millimetres, but a unit that is typed goes before that: 5 cm are
  // stored as -50 mm. As this contradicts DEAD CENTRE, the question follows, and the answer makes
  // the state “observed”.
  type('Group centre vertical', '5 cm low');
  type('Group centre horizontal', '0');
  time.pass(1000);
  save();
  press('IT HIT HERE');
  expect(core.documents.latest().calibration.dopeObservations).toMatchObject([
    { rawEvidence: { inspectionState: 'observed', canonicalImpact: { verticalMm: -50, horizontalMm: 0 } } },
  ]);
});

test('a slip is corrected in the history, too, where a single shot stands', () => {
  const { core, elsewhere } = openPage();
  // Ten times too much, as by a lost decimal point. No Range Day is running here, so the history
  // is the one place from which the result can be opened.
  elsewhere(({ fire, enterResult }) => enterResult(fire(400), { impactVertical: '+250' }));
  press(
    'Show Observed evidence and exact used solution. Where your shots hit · 1 · latest 400 m · MEASURED IMPACT',
  );
  fireEvent.click(screen.getByRole('button', { name: /^CORRECT RESULT, 400 m, / }));
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('250');
  type('Impact vertical', '+25');
  save();
  expect(core.documents.latest().dopeRecords).toMatchObject([{ impactVerticalCm: 25 }]);
  // There are two results in the ledger by now, but one shot, and so one button to correct it.
  expect(screen.getAllByRole('button', { name: /^CORRECT RESULT, / })).toHaveLength(1);
});

test('a shot that was fired with another load is recorded again, and its result goes along', () => {
  const { core, elsewhere, answer, time } = openPage();
  elsewhere(({ fire, enterResult }) => enterResult(fire(400), { impactVertical: '+25' }));
  press(
    'Show Observed evidence and exact used solution. Where your shots hit · 1 · latest 400 m · MEASURED IMPACT',
  );
  fireEvent.click(screen.getByRole('button', { name: /^CORRECT RESULT, 400 m, / }));
  press('RECORDED BY MISTAKE');
  answer('RECORD IT AGAIN');
  screen.getByText(/^The shot at 400 m no longer waits .*: record the shot again on the Solution tab/);
  time.pass(1000);
  // The shot that is recorded anew has an ID of its own. Its form begins at 0, and the kept result
  // goes in when the shooter agrees, not by itself.
  const again = elsewhere(({ fire }) => fire(400));
  act(() => core.subject(createResultRequests).enterResult(again.id));
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('0');
  press('YES, ENTER IT HERE');
  save();
  const { dopeObservations } = core.documents.latest().calibration;
  // The 25 cm that were typed for the first shot now stand, as 250 mm, with the ID of the second.
  // Nothing is left to carry over, so the notice ends.
  expect(dopeObservations.at(-1)).toMatchObject({
    shotEventId: again.id,
    rawEvidence: { canonicalImpact: { verticalMm: 250 } },
  });
  expect(screen.queryByText(/is still here/)).toBeNull();
});

test('a shot that was recorded without its box, or with another one, is given to that later', () => {
  const { core, elsewhere, lastDialog, time } = openPage();
  const [load] = core.documents.latest().loads;
  // The batches have just the fields that this test needs; the cast lets them pass as whole ones.
  // Both are of the same load, so the box changes and the load doesn’t.
  const boxes = ['June', 'July'].map((lot) => ({ id: lot, lot, loadId: load!.id, loadedAt: '2020-06-01' }));
  act(() => core.documents.update((now) => ({ ...now, reloadBatches: boxes as never })));
  elsewhere(({ fire }) => fire(400));
  const shots = () => core.documents.latest().calibration.shotEvents;
  for (const { lot } of boxes) {
    // In the first round the shot waits for its result and is on the page by itself. In the second
    // it has one, so the latest copy of the shot has to be opened by its ID.
    if (lot === 'July') act(() => core.subject(createResultRequests).enterResult(shots().at(-1)!.id));
    time.pass(1000);
    type('Impact vertical', '+25');
    press('OTHER ROUNDS OR ANOTHER RIFLE');
    press(new RegExp(`^What they are called: .*${lot}.*, of this load$`));
    screen.getByText(/^The shot and its result stay with this load/);
    save();
    expect(lastDialog()?.message).toMatch(new RegExp(`This shot is kept as one from “.*${lot}.*” now\\.`));
    // Giving a shot to a box adds a copy to the ledger, so the last event is the one to look at.
    // Load and dial have to be those of the first.
    const { snapshot, actualInitialDial } = shots().at(-1)!;
    expect([snapshot.fromBox?.id, snapshot.load.id]).toEqual([lot, load!.id]);
    expect(actualInitialDial).toEqual(shots()[0]!.actualInitialDial);
  }
  // Each copy has a record of its own, and those of the shots before it are in Trash. So one group
  // gives one record, after two moves.
  const standing = core.documents.latest().dopeRecords.filter(({ trashedAt }) => !trashedAt);
  expect(standing).toMatchObject([{ impactVerticalCm: 25 }]);
});

test.each([
  ['saved', 'chosen', true],
  ['typed', 'typed', false],
])(
  'a result that was %s under the wrong load goes to the one that was fired, whose name is %s',
  (_, named, isSaved) => {
    const { core, elsewhere, lastDialog, time } = openPage();
    const { loads } = core.documents.latest();
    // Another load of the same rifle. Its G7 differs, so that a shot that is moved to it is
    // calculated anew and not merely renamed.
    const fired = { ...loads[0]!, id: 'fired', name: 'Saturday 168', bcG7: 0.28 };
    act(() => core.documents.update((now) => ({ ...now, loads: [...loads, fired] })));
    elsewhere(({ fire }) => fire(400));
    type('Impact vertical', '+25');
    if (isSaved) {
      save();
      act(() =>
        core.subject(createResultRequests).enterResult(core.documents.latest().calibration.shotEvents[0]!.id),
      );
      time.pass(1000);
    }
    press('OTHER ROUNDS OR ANOTHER RIFLE');
    // The name is typed in lower case on purpose: it has to find the load “Saturday 168” all the
    // same.
    if (named === 'chosen') press('What they are called: Saturday 168');
    else type('What they are called', 'saturday 168');
    screen.getByText(/^That is a load of this rifle: the result goes there/);
    save();
    expect(lastDialog()?.message).toContain('counts for “Saturday 168” now');
    const document = core.documents.latest();
    // The shot for the right load is added after the wrong one. It takes over time, dial, sheet
    // and air, for these were true whichever load was fired.
    const [wrong, right] = document.calibration.shotEvents;
    expect(right).toMatchObject({
      ...{ usedAt: wrong!.usedAt, actualInitialDial: wrong!.actualInitialDial, targetId: wrong!.targetId },
      snapshot: { environment: wrong!.snapshot.environment, load: { id: 'fired' } },
    });
    const standing = document.dopeRecords.filter(({ trashedAt }) => !trashedAt);
    // `toBe` asks for the very same document, so nothing at all was changed by trying to bring the
    // result back for either record.
    expect(standing).toMatchObject([{ loadId: 'fired', impactVerticalCm: 25 }]);
    // Out of Trash, the wrong record doesn’t make two groups of one.
    for (const { id } of document.dopeRecords) expect(withResultAfterAll(document, id)).toBe(document);
    // Asks what was learned for a load under otherwise equal conditions. The wrong load must have
    // learned nothing, and the right one exactly the moved shot.
    const told = (load: LoadProfile) =>
      learnedMisses(document, { ...wrong!.snapshot.calculation, loadId: load.id });
    expect([told(loads[0]!), told(fired)]).toMatchObject([[], [{ shot: { id: right!.id } }]]);
    press(/^Show Observed evidence/);
    screen.getByText('It was shot with “Saturday 168”, and stands in the history of that load.');
    press(/^CORRECT RESULT, 400 m/);
    screen.getByText('400 m · Range rifle / Saturday 168');
  },
);

test('a group under the wrong rifle goes to the one that was fired, with its scope and zero of that time', () => {
  const { core, elsewhere, lastDialog, time } = openPage();
  const { rifles, loads } = core.documents.latest();
  // Three things differ from the rifle in use: the unit of a click, its size and the zero. So it
  // shows at once which rifle a moved shot is calculated for.
  const turret = { clickUnit: 'mil', clickValue: 0.1, zeroDistanceM: 200 } as const;
  const other = { ...rifles[0]!, ...turret, id: 'blue', name: 'Blue', scope: 'Old scope' };
  const fired = { ...loads[0]!, id: 'fired', rifleId: 'blue' };
  act(() =>
    core.documents.update((now) => ({
      ...now,
      rifles: [...now.rifles, other],
      loads: [...now.loads, fired],
    })),
  );
  const shot = elsewhere((outside) => {
    // The shooter has one rifle and load at a time. They are exchanged for a single shot at 200 m
    // and put back before the one at 400 m, which is thus recorded with the wrong rifle.
    const own = { rifle: outside.rifle, load: outside.load };
    Object.assign(outside, { rifle: other, load: fired }).fire(200);
    return Object.assign(outside, own).fire(400);
  });
  type('Impact vertical', '+25');
  save();
  time.pass(1000);
  // What is on the rifle by now has nothing to do with that shot.
  const now = new Date(Date.parse(shot.usedAt) + 1000).toISOString();
  const remounted = {
    ...{
      ...other,
      scope: 'New scope',
      clickValue: 0.05,
      zeroDistanceM: 100,
      updatedAt: now,
      remountedAt: now,
    },
    formerMounted: [{ ...other, until: now }],
  };
  act(() => core.documents.update((document) => ({ ...document, rifles: [rifles[0]!, remounted] })));
  act(() => core.subject(createResultRequests).enterResult(shot.id));
  press('OTHER ROUNDS OR ANOTHER RIFLE');
  press(/^What they are called: .*, shot with Blue$/);
  screen.getByText(/^The shot and its result go to “Blue”/);
  save();
  expect(lastDialog()?.message).toMatch(
    / of the rifle “Blue” now, and no longer .* in the clicks of that scope/,
  );
  // The number of clicks stays, as that is what was turned; what a click is worth comes from the
  // other rifle. With the scope of today it would be 0.05 mil and a zero at 100 m, instead of the
  // 0.1 and 200 m below.
  const { elevationClicks } = shot.actualInitialDial;
  expect(core.documents.latest().calibration.shotEvents.at(-1)).toMatchObject({
    ...{ usedAt: shot.usedAt, actualInitialDial: { elevationClicks, clickUnit: 'mil', clickValue: 0.1 } },
    snapshot: {
      rifle: { id: 'blue', scope: 'Old scope' },
      calculation: { rifleId: 'blue', loadId: 'fired', inputs: { zeroDistanceM: 200 } },
    },
  });
  const standing = core.documents.latest().dopeRecords.filter(({ trashedAt }) => !trashedAt);
  expect(standing).toMatchObject([{ rifleId: 'blue', impactVerticalCm: 25 }]);
});

test('whose rounds they were is not said of the load with which a shot is recorded again', () => {
  const { core, elsewhere, answer, time } = openPage();
  const { loads } = core.documents.latest();
  const fired = { ...loads[0]!, id: 'fired', name: 'Saturday 168' };
  act(() => core.documents.update((now) => ({ ...now, loads: [...loads, fired] })));
  elsewhere(({ fire }) => fire(400));
  type('Impact vertical', '+25');
  press('OTHER ROUNDS OR ANOTHER RIFLE');
  type('What they are called', 'Those of Saturday');
  press('RECORDED BY MISTAKE');
  answer('RECORD IT AGAIN');
  time.pass(1000);
  // The shot is recorded again with the load that was really fired, so the words about foreign
  // rounds no longer hold. The impact does, and so the 25 goes along while the name must not.
  const again = elsewhere((outside) => {
    outside.load = fired;
    return outside.fire(400);
  });
  act(() => core.subject(createResultRequests).enterResult(again.id));
  press('YES, ENTER IT HERE');
  expect(screen.queryByLabelText('What they are called')).toBeNull();
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('25');
});

test('what was kept to be recorded again ends with the next shot that gets another result', () => {
  const { core, elsewhere, answer, time } = openPage();
  // Opens the form of a certain shot. `fire` below uses it for each new shot, after a second has
  // passed.
  const enterFor = (shotId: string) => act(() => core.subject(createResultRequests).enterResult(shotId));
  const fire = (distanceM: number) => {
    time.pass(1000);
    enterFor(elsewhere((outside) => outside.fire(distanceM)).id);
  };
  // Three results are kept in a row, each for a shot that is to be recorded again.
  for (const distanceM of [300, 305, 310]) {
    fire(distanceM);
    type('Impact vertical', '+6.1');
    press('RECORDED BY MISTAKE');
    answer('RECORD IT AGAIN');
  }
  // The nearest of the three is 300 m, 5 m away, and its result is the one that is taken over.
  // That the notice below still names 305 m shows that the others weren’t dropped with it.
  fire(295);
  press('YES, ENTER IT HERE');
  save();
  // The others still wait for theirs.
  screen.getByText(/^The shot at 305 m no longer waits .* is still here/);
  fire(400);
  // A result of its own is typed for this shot, none of the kept ones is taken. With that, the
  // kept ones are given up.
  type('Impact vertical', '+2');
  save();
  expect(screen.queryByText(/is still here/)).toBeNull();
});

test('a shot that nothing was entered for leaves nothing behind when it was recorded by mistake', () => {
  const { elsewhere, lastDialog, answer } = openPage();
  elsewhere(({ fire }) => fire(400));
  press('RECORDED BY MISTAKE');
  // The answer “RECORD IT AGAIN” is missing here: with nothing entered, there is nothing to keep
  // for another shot.
  expect(lastDialog()?.buttons?.map(({ label }) => label)).toEqual(['CANCEL', 'RECORDED BY MISTAKE']);
  answer('RECORDED BY MISTAKE');
  expect(screen.queryByText(/is still here/)).toBeNull();
});

test('a result on the wrong side is corrected where it is read back, and a shot of another distance gives its row back', () => {
  const { core, elsewhere, answer, time } = openPage();
  // Read anew at each call, so it tells the state of the first row at that moment.
  const row = () => rangeDayView(core.documents.latest().calibration)?.rows[0];
  elsewhere(({ startDay, fire }) => {
    startDay();
    fire(300);
  });
  type('Impact vertical', '+6');
  save();
  answer('CORRECT RESULT');
  time.pass(1000);
  type('Impact vertical', '-6');
  save();
  screen.getByText('19 UP hit 6 cm low');
  expect(core.documents.latest().dopeRecords).toMatchObject([{ impactVerticalCm: -6 }]);

  // The same shot is now taken back altogether. Its row waits for a solution again, and its record
  // goes to Trash instead of being deleted.
  answer('CORRECT RESULT');
  press('RECORDED BY MISTAKE');
  answer('RECORDED BY MISTAKE');
  expect(row()).toMatchObject({ state: 'awaiting_solution', entry: null });
  expect(core.documents.latest().dopeRecords).toMatchObject([{ trashedAt: expect.any(String) }]);
  // The free row takes the new shot, as it took the first one: `shotEventId` has to be that of the
  // new shot.
  const again = elsewhere(({ fire }) => fire(300));
  expect(row()).toMatchObject({ state: 'pending_observation', shotEventId: again.id });
});

test.each([
  ['typed', false],
  ['saved', true],
])(
  'a shot that was none of the Range Day leaves its row open, and keeps the result that was %s',
  (_, isSaved) => {
    const { core, elsewhere, time } = openPage();
    elsewhere(({ startDay, fire }) => {
      startDay();
      fire(300);
    });
    type('Impact vertical', '+6');
    if (isSaved) {
      save();
      press('CORRECT RESULT, 300 m');
    }
    time.pass(1000);
    // Adds a copy of the shot that belongs to no row and counts for the record only. A saved
    // result goes to it with this press; a typed one stays in the form, and is saved next.
    press('NOT OF THE RANGE DAY');
    if (!isSaved) save();
    const { calibration, dopeRecords } = core.documents.latest();
    const standing = dopeRecords.filter(({ trashedAt }) => !trashedAt);
    expect(standing).toMatchObject([{ distanceM: 300, impactVerticalCm: 6 }]);
    expect(calibration.shotEvents.at(-1)).toMatchObject({ evidenceRole: 'record_only', rangeDayRowId: null });
    expect(rangeDayView(calibration)?.rows[0]).toMatchObject({ state: 'awaiting_solution' });
    expect(screen.queryByText(/is still here/)).toBeNull();
  },
);

test('clicks to the centre are saved only with their direction', () => {
  const { core, elsewhere, lastDialog } = openPage();
  elsewhere(({ fire }) => fire(300));
  // Here the result is told in clicks to the centre, not as a length. 19 UP and 3 more UP give the
  // 22 UP of the message, so the side has to be known: 3 DOWN would have made it 16.
  choose('DOPE method: DIALLED TO CENTRE');
  type('Elevation change', '3');
  save();
  screen.getByText('Choose UP or DOWN.');
  expect(core.documents.latest().calibration.dopeObservations).toEqual([]);
  choose('Elevation change direction: UP');
  save();
  expect(lastDialog()?.message).toContain('Fired with 19 UP / 0: 22 UP / 0 would have centred it.');
  // The next shot may have left a hole to measure.
  elsewhere(({ fire }) => fire(300));
  screen.getByLabelText('Impact vertical');
});

test('what the turrets read is on the side that was fired, unless another one is chosen or typed', () => {
  const { core, elsewhere, answer, time, lastDialog } = openPage();
  // The third argument is the wind dial, and -4 stands for 4 LEFT.
  elsewhere(({ fire }) => fire(300, undefined, '-4'));
  choose('DOPE method: DIALLED TO CENTRE');
  // 5 MOA are 20 clicks of a quarter minute. The 4 for the wind has neither unit nor side: it is
  // read in clicks, and on the LEFT where the turret stood when the shot was fired.
  type('Final elevation dial', '5 MOA');
  type('Final wind dial', '4');
  save();
  expect(lastDialog()?.message).toContain('Fired with 19 UP / 4 LEFT: 20 UP / 4 LEFT would have');

  time.pass(1000);
  answer('CORRECT RESULT');
  // A side that is typed goes before that of the shot: the second result has +2, the first keeps
  // its -4.
  type('Final wind dial', '2 right');
  save();
  expect(core.documents.latest().calibration.dopeObservations).toMatchObject([
    { rawEvidence: { wind: { finalClicks: -4 } } },
    { rawEvidence: { wind: { finalClicks: 2 } } },
  ]);
});

test('a result that nobody entered is no hit, and a shot recorded by mistake waits for none', () => {
  const { core, elsewhere, lastDialog, answer, time } = openPage();
  const results = () => core.documents.latest().calibration.dopeObservations;
  // The form takes the latest first: 500 m, then 400 m, then 300 m.
  elsewhere(({ fire }) => {
    for (const distanceM of [300, 400, 500]) fire(distanceM);
  });
  // Nothing was entered, and an untouched 0 could be taken for a hit. The save asks, and stores a
  // dead centre just when the shooter says so.
  save();
  expect(lastDialog()?.title).toBe('Was the group dead centre?');
  answer('ENTER THE IMPACT');
  expect(results()).toEqual([]);
  save();
  answer('DEAD CENTRE');
  expect(results()).toMatchObject([{ rawEvidence: { inspectionState: 'dead_centre' } }]);

  // What was true of one group is asked again for the next.
  time.pass(1000);
  save();
  expect(lastDialog()?.title).toBe('Was the group dead centre?');
  press('RECORDED BY MISTAKE');
  answer('RECORDED BY MISTAKE');
  // Taking a shot back is itself a result in the ledger, one that was not inspected and has a
  // note. That is why the heading below counts 2, and why it can be corrected like any other.
  expect(results().at(-1)).toMatchObject({
    rawEvidence: { method: 'not_inspected' },
    notes: 'recorded by mistake',
  });
  screen.getByText('300 m · Range rifle / Match load');

  // It was fired after all.
  press(
    'Show Observed evidence and exact used solution. Where your shots hit · 2 · latest 400 m · NOT INSPECTED',
  );
  fireEvent.click(screen.getByRole('button', { name: /^CORRECT RESULT, 400 m/ }));
  choose('Inspection state: OBSERVED');
  type('Impact vertical', '+3');
  type('Shot count', '3');
  time.pass(1000);
  save();
  // The note about the mistake has to go when a real result takes its place.
  expect(results().at(-1)).toMatchObject({ rawEvidence: { inspectionState: 'observed' }, notes: '' });
});

test.each([
  ['one that was printed', 1100, 0],
  ['one that was only planned', undefined, 1],
])('an impact beside the planned sheet is doubted at %s', (_, printedForM, saved) => {
  const { core, elsewhere } = openPage();
  // The day is needed again for its sheet, so it is returned from the outing, past the shot.
  const day = elsewhere(({ startDay, fire }) => {
    const started = startDay({ 1100: 'record_only' });
    fire(1100);
    return started;
  });
  // The link of the planned sheet, with or without the distance it was printed for. If it was
  // printed, 36 cm low is off that paper, and the save waits; if it was just planned, nobody need
  // have shot at it, and the result is saved.
  const link = { ...createTargetPhotoTargetLink(day.rows[0]!.printableTarget!), printedForM };
  act(() => core.documents.update((document) => withPrintedTargets(document, [link])));
  type('Impact vertical', '-36');
  save();
  expect(core.documents.latest().calibration.dopeObservations).toHaveLength(saved);
});

test('a calibration that made up for a scope that was off ends where the miss at the zero is entered', () => {
  const { core, elsewhere, lastDialog, answer } = openPage();
  // The calibration is made first, then a shot at the zero hits 4 cm high. If the scope was off by
  // that much on the whole day, what was learned on it is wrong as well.
  elsewhere(({ calibrate, fire }) => {
    calibrate();
    fire(100);
  });
  type('Impact vertical', '+4');
  save();
  expect(lastDialog()?.title).toBe('Was the scope off all day?');
  answer('OFF ALL DAY, END IT');
  // Ending it is added as an event with its reason; the calibration itself stays in the ledger.
  expect(core.documents.latest().calibration.calibrationWorkflowEvents.at(-1)).toMatchObject({
    type: 'reverted',
    reason: 'The scope was off when it was shot.',
  });
});

test('a completed Range Day says where its shots are, as an empty plan takes its place', () => {
  const { elsewhere, lastDialog } = openPage();
  elsewhere(({ startDay, fire, enterResult }) => {
    startDay({ 300: 'record_only' });
    enterResult(fire(300));
  });
  press('COMPLETE RANGE DAY');
  expect(lastDialog()?.message).toMatch(
    /: 1 shot with what you entered is kept .* IMMUTABLE DOPE HISTORY\.$/,
  );
});

test('a Range Day that ends while another load is in use says where it is, with the way there', () => {
  const { core, elsewhere, lastDialog, answer } = openPage();
  elsewhere(({ startDay, fire, enterResult, propose }) => {
    startDay();
    // The two fit distances come first, then the candidate is frozen, and the blind distance is
    // shot after that.
    for (const distanceM of [300, 400]) enterResult(fire(distanceM));
    propose();
    enterResult(fire(500));
  });
  const { activeLoadId, loads } = core.documents.latest();
  const other = { ...loads[0]!, id: 'other', name: 'Hunting load' };
  // Sets the list from the loads of before, so that a second call doesn’t add the other load
  // twice.
  const takeOther = () =>
    act(() => core.documents.update((now) => ({ ...now, loads: [...loads, other], activeLoadId: other.id })));
  takeOther();
  press('COMPLETE RANGE DAY');
  expect(lastDialog()?.message).toMatch(
    /: 3 shots .* are kept with Range rifle \/ Match load, under .* Its calibration proposal is there, too\.$/,
  );
  answer('USE THAT LOAD');
  expect(core.documents.latest().activeLoadId).toBe(activeLoadId);
  // The proposal’s load is in use again, where the proposal is shown in full, so the card about it
  // must be gone. It is back as soon as the other load is taken once more.
  expect(screen.queryByText(/waits for your decision/)).toBeNull();

  takeOther();
  screen.getByText('A calibration proposal for Range rifle / Match load waits for your decision.');
  press('USE Match load');
  expect(core.documents.latest().activeLoadId).toBe(activeLoadId);
});

test('only the latest shot of today is taken for the one that was measured', () => {
  const { core, elsewhere, comeToFront, time } = openPage();
  const fire = (distanceM: number) => elsewhere((shooter) => shooter.fire(distanceM));
  const enter = (impactCm: string) => {
    time.pass(1000);
    type('Impact vertical', impactCm);
    save();
  };
  // Fakes the Date alone, a day back, so that the shot at 400 m is of yesterday while timers run
  // on as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 24 * 3_600_000 });
  fire(400);
  vi.useRealTimers();
  // The page has to notice that the day has changed, and it does so when the app comes to the
  // front.
  comeToFront();
  screen.getByText(/^No shot of today waits/);
  expect(screen.queryByLabelText('Impact vertical')).toBeNull();

  fire(300);
  screen.getByText('300 m · Range rifle / Match load');
  // Whoever looks at one shot must not enter its result for another one.
  fire(500);
  screen.getByText('300 m · Range rifle / Match load');
  enter('+3');
  screen.getByText('500 m · Range rifle / Match load');
  enter('+5');
  press('Used solution: Select');
  fireEvent.click(screen.getByText(/^400 m · Range rifle \/ Match load · /));
  // What is known of today's groups says nothing of that one.
  expect(screen.getByLabelText('Shot count')).toHaveProperty('value', '');
  type('Shot count', '5');
  enter('+4');
  // The newest record comes first, so this is the order of entry, backwards: 300, 500, 400.
  expect(core.documents.latest().dopeRecords.map((record) => record.distanceM)).toEqual([400, 500, 300]);
});

test('whoever measures distances in yards enters what a target showed in inches', () => {
  const { core, elsewhere, time } = openPage();
  act(() => core.documents.changeSettings({ distanceUnit: 'yd' }));
  elsewhere(({ fire }) => [300, 400, 500].forEach((distance) => void fire(distance)));
  type('Impact vertical', '-3.25');
  press('ADD GROUP SIZE + CENTRE');
  type('Extreme spread', '2');
  save();
  // The unit that is typed counts for “4 cm low”, and the inch of the settings for “+2”. So the
  // records hold -4 and 5.08 cm, and the first one -3.25 in, which are -8.255 cm.
  for (const impact of ['4 cm low', '+2']) {
    time.pass(1000);
    type('Impact vertical', impact);
    save();
  }
  const { dopeRecords, calibration } = core.documents.latest();
  expect(dopeRecords.map((record) => record.impactVerticalCm)).toEqual([5.08, -4, -8.255]);
  expect(calibration.dopeObservations[0]).toMatchObject({ group: { size: { extremeSpreadMm: 50.8 } } });

  // What is corrected later shows what was typed.
  fireEvent.click(screen.getByRole('button', { name: /^Show Observed evidence/ }));
  fireEvent.click(screen.getAllByRole('button', { name: /^CORRECT RESULT, / }).at(-1)!);
  // The field shows the 3.25 in that were typed, not the 8.255 cm that were stored.
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('3.25');
});

test.each([
  ['m', 'Counts as 10 cm.'],
  ['yd', 'Counts as 3.937 in.'],
] as const)(
  'a miss is entered as the reticle showed it, also by who measures in %s',
  (distanceUnit, note) => {
    const { core, elsewhere } = openPage();
    act(() => core.documents.changeSettings({ distanceUnit }));
    // At 500 m, 0.2 mil are 10 cm, or 3.937 in. Four clicks make one MOA, which is 14.5 cm there,
    // and 0.5 MOA is 72.7 mm. The results are the same for both settings, as each entry names its
    // own unit.
    elsewhere(({ fire }) => fire(500));
    type('Impact vertical', '0,2 mil low');
    screen.getByText(note);
    type('Impact horizontal', '4 clicks left');
    press('ADD GROUP SIZE + CENTRE');
    type('Extreme spread', '0.5 moa');
    save();
    const { dopeRecords, calibration } = core.documents.latest();
    expect(dopeRecords[0]!.impactVerticalCm).toBeCloseTo(-10, 1);
    expect(dopeRecords[0]!.impactHorizontalCm).toBeCloseTo(-14.5, 1);
    expect(calibration.dopeObservations[0]!.group.size!.extremeSpreadMm).toBeCloseTo(72.7, 0);
  },
);

test('so far off as a scope is before it is zeroed, a first group may stay as it was typed', () => {
  const { elsewhere, lastDialog } = openPage();
  elsewhere(({ fire }) => fire(100));
  type('Impact vertical', '+25');
  save();
  // Both readings are offered: 25 cm, as a scope may well be off before it is zeroed, and a tenth
  // of it for a lost decimal point. 12 cm, below, raise no question.
  const answers = screen.getAllByRole('button', { name: / Impact vertical/ });
  expect(answers.map(({ textContent }) => textContent)).toEqual(['KEEP 25 HIGH', 'CHANGE TO 2.5 HIGH']);
  // What is ordinary then isn’t asked about.
  type('Impact vertical', '+12');
  save();
  expect(lastDialog()?.title).toBe('Historical result saved');
});

test.each(['+5.4', '5.4 high', 'H5.4'])(
  '“%s” that is too far off in inches may be in centimetres, and in no other unit',
  (high) => {
    const { core, elsewhere } = openPage();
    act(() => core.documents.changeSettings({ distanceUnit: 'yd' }));
    elsewhere(({ fire, enterResult }) => {
      // A first group at 100 m is entered before, so that the next one is measured against a zero
      // that is known.
      enterResult(fire(100));
      fire(100);
    });
    // With its unit typed, the number is merely asked about; no other unit is proposed.
    type('Impact vertical', '5.4 in high');
    save();
    screen.getByText(/^5\.4\sin is \d+ clicks off at this distance\. Is it correct\?$/);
    type('Impact vertical', high);
    save();
    screen.getByText(/^5\.4\sin is \d+ clicks off at this distance\. Is it in cm\?$/);
    // 5.4 cm are 2.13 in, rounded. Stored again in centimetres, that gives the 5.41 below.
    press('Change Impact vertical to 2.13 HIGH');
    expect(core.documents.latest().dopeRecords.map((record) => record.impactVerticalCm)).toEqual([5.41]);
  },
);

test('centimetres in the millimetre fields of the group are asked about', () => {
  const { core, elsewhere } = openPage();
  elsewhere(({ fire }) => fire(300));
  // The impact is in centimetres and the centre of the group in millimetres, so the same -2.5
  // means two places. That, and a spread of 2.4 mm at 300 m, shows that centimetres were typed in
  // both fields.
  type('Impact vertical', '-2,5');
  press('ADD GROUP SIZE + CENTRE');
  type('Group centre vertical', '-2,5');
  type('Group centre horizontal', '0');
  type('Extreme spread', '2,4');
  save();
  screen.getByText(/^2.4 mm is smaller than any group at this distance. Centimetres?/);
  press('Change Group centre vertical to 25 LOW');
  // The result is saved by this last change, without another press on the save button.
  press('Change Extreme spread to 24');
  expect(core.documents.latest().calibration.dopeObservations).toMatchObject([
    { group: { centre: { verticalMm: -25 }, size: { extremeSpreadMm: 24 } } },
  ]);
});

test('notes on a result that tell of more powder than is published are asked about', () => {
  const { core, elsewhere } = openPage();
  const { load } = elsewhere(({ fire }) => fire(300).snapshot);
  // The maximum is one grain above the load, so the load itself is within it. The note below names
  // two grains more, and is one above the maximum.
  act(() => core.documents.update(withMaximumOfBook(load, load.powderChargeGrains + 1)));
  type('Impact vertical', '-2,5');
  const counted = () => screen.queryByText(/^These rounds count as/);
  // Plain remarks about a shot must not make its rounds count as others; words on the charge, as
  // in “full scoop”, do.
  for (const aside of ['windy', 'one flyer', 'hot barrel']) {
    type('Observation notes', aside);
    expect(counted()).toBeNull();
  }
  type('Observation notes', 'full scoop');
  expect(counted()).not.toBeNull();
  type('Observation notes', `Better with ${load.powderChargeGrains + 2} gr`);
  save();
  screen.getByText(/ gr” is written here\. Your book gives .* as the most/);
  expect(core.documents.latest().calibration.dopeObservations).toEqual([]);
});

test('a dial as the turret reads it is asked about before it stays in the history', () => {
  const { core, elsewhere } = openPage();
  elsewhere(({ fire }) => fire(300));
  choose('DOPE method: DIALLED TO CENTRE');
  type('Final elevation dial', '2.2');
  save();
  // 2.2 looks like a number read off the scale in another unit than clicks. It is kept when the
  // shooter insists, and that press saves it.
  screen.getByText('2.2 is no whole number of clicks. Is it what the turret reads?');
  expect(core.documents.latest().calibration.dopeObservations).toEqual([]);
  press('Keep 2.2 UP as Final elevation dial');
  expect(core.documents.latest().calibration.dopeObservations).toHaveLength(1);
});

test('what was begun for one shot waits while another one gets its result', () => {
  const { core, elsewhere } = openPage();
  elsewhere(({ startDay, fire }) => {
    startDay();
    fire(400);
    fire(300);
  });
  // Puts the side and the number together again, so that 4 with LOW reads as -4.
  const impact = () => {
    const isLow =
      screen.getByRole('radio', { name: 'Impact vertical direction: LOW' }).ariaChecked === 'true';
    return (isLow ? '-' : '') + screen.getByLabelText<HTMLInputElement>('Impact vertical').value;
  };
  // Typed for 300 m, the latest shot. The form then goes to 400 m by a press, starts there at 0,
  // and comes back to 300 m with the -4 as soon as 400 m has its result.
  type('Impact vertical', '-4');
  press('ENTER RESULT, 400 m');
  expect(impact()).toBe('0');
  type('Impact vertical', '-9');
  save();
  expect(core.documents.latest().dopeRecords).toMatchObject([{ distanceM: 400, impactVerticalCm: -9 }]);
  screen.getByText('300 m · Range rifle / Match load');
  expect(impact()).toBe('-4');
});

test('each shot keeps what was typed for it, whichever one is chosen, and over the app’s end', () => {
  const { core, elsewhere, reopen, time } = openPage();
  elsewhere(({ fire, enterResult }) => {
    enterResult(fire(500), { impactVertical: '+250', shotCount: '1' });
    fire(400);
    fire(300);
  });
  const impact = () => {
    const isLow =
      screen.getByRole('radio', { name: 'Impact vertical direction: LOW' }).ariaChecked === 'true';
    return (isLow ? '-' : '') + screen.getByLabelText<HTMLInputElement>('Impact vertical').value;
  };
  // Hides the `choose` of the whole file within this test: this one picks a shot by its distance.
  // The text may stand on the page twice, and the last one is taken.
  function choose(distanceM: number) {
    press(screen.getByRole('button', { name: /^Used solution: / }).getAttribute('aria-label') ?? '');
    fireEvent.click(screen.getAllByText(new RegExp(`^${distanceM} m · Range rifle / Match load · `)).at(-1)!);
  }
  // 300 m gets +5 and a note, 400 m gets -7. Going to and fro, and a new page, must leave each
  // with its own.
  type('Impact vertical', '+5');
  type('Observation notes', 'Wind turned');
  choose(400);
  expect(impact()).toBe('0');
  type('Impact vertical', '-7');
  choose(300);
  expect(impact()).toBe('5');
  choose(400);
  reopen();
  expect(impact()).toBe('-7');
  choose(300);
  screen.getByDisplayValue('Wind turned');

  // So does a correction.
  press(
    'Show Observed evidence and exact used solution. Where your shots hit · 1 · latest 500 m · MEASURED IMPACT',
  );
  fireEvent.click(screen.getByRole('button', { name: /^CORRECT RESULT, 500 m/ }));
  type('Impact vertical', '+25');
  reopen();
  expect(impact()).toBe('5');
  press(
    'Show Observed evidence and exact used solution. Where your shots hit · 1 · unsaved correction · latest 500 m · MEASURED IMPACT',
  );
  screen.getByText(/^UNSAVED CORRECTION/);
  fireEvent.click(screen.getByRole('button', { name: /^CORRECT RESULT, 500 m/ }));
  expect(impact()).toBe('25');
  // Gives up the correction of 500 m alone. The form returns to the 300 m shot with its 5, which
  // the save below stores before the -7 of 400 m comes up.
  press('CANCEL');
  expect(screen.queryByText(/^UNSAVED CORRECTION/)).toBeNull();

  save();
  time.pass(1000);
  expect(impact()).toBe('-7');
  save();
  // Two records: the result at 500 m was entered outside the page, which brings back the ledger
  // but no record.
  expect(core.documents.latest().dopeRecords).toMatchObject([
    { distanceM: 400, impactVerticalCm: -7 },
    { distanceM: 300, impactVerticalCm: 5 },
  ]);
});

test('no day is frozen at a yard or two for whoever typed a comma between thousands', () => {
  const { core } = openPage();
  act(() =>
    core.documents.update((document) => ({
      ...document,
      settings: { ...document.settings, distanceUnit: 'yd' },
    })),
  );
  // Could be 1200 or 1.2 yards, so it is neither guessed nor changed. The text stays as it was
  // typed, and the day can’t start until it is clear.
  type('Row 1 distance in yards', '1,200');
  expect(screen.getByLabelText<HTMLInputElement>('Row 1 distance in yards').value).toBe('1,200');
  screen.getByText(/Row 1 distance can’t be read/);
  expect(isDisabled('START + FREEZE RANGE DAY')).toBe(true);
  type('Row 1 distance in yards', '1200');
  expect(isDisabled('START + FREEZE RANGE DAY')).toBe(false);
});

test('a drafted plan is there again when another phone’s day has ended', () => {
  const { elsewhere } = openPage();
  // The planner is away while a day is active, and the draft has to outlast that: the 275 is
  // looked for again when the other day is over.
  type('Row 1 distance in metres', '275');
  elsewhere(({ startDay }) => startDay());
  expect(screen.queryByTestId('range-day-planner')).toBeNull();
  elsewhere(({ completeDay }) => completeDay());
  expect(screen.getByLabelText<HTMLInputElement>('Row 1 distance in metres').value).toBe('275');
});

test('what was typed for one shot never ends at another, which a sync has put in its place', () => {
  const { core, elsewhere } = openPage();
  // The result for 300 m is entered elsewhere while +7 is typed for it. The save is then shut,
  // instead of passing on to 400 m, which still waits. Once the shooter chooses 400 m, the 7 goes
  // there by that choice.
  const near = elsewhere(({ startDay, fire }) => {
    startDay();
    fire(400);
    return fire(300);
  });
  type('Impact vertical', '+7');
  elsewhere(({ enterResult }) => enterResult(near));
  screen.getByText(/^The shot at 300 m no longer waits for a result/);
  expect(isDisabled('SAVE AGAINST THIS HISTORICAL SOLUTION')).toBe(true);
  press('Used solution: Select');
  fireEvent.click(screen.getByText(/^400 m · Range rifle \/ Match load · /));
  save();
  expect(core.documents.latest().dopeRecords).toMatchObject([{ distanceM: 400, impactVerticalCm: 7 }]);
});

test('a note for the only shot goes to the result that another phone has entered meanwhile', () => {
  const { core, elsewhere, answer } = openPage();
  const shot = elsewhere(({ fire }) => fire(300));
  type('Observation notes', 'Cold barrel');
  elsewhere(({ enterResult }) => enterResult(shot, { impactVertical: '-7', notes: 'Calm' }));
  press('Used solution: Select');
  fireEvent.click(screen.getByText(/^300 m · Range rifle \/ Match load · /));
  // Just a note was typed, so it is added to the result from the other phone, on a line of its own
  // after “Calm”. The impact of -7 cm stays.
  save();
  expect(core.documents.latest().calibration.dopeObservations.at(-1)).toMatchObject({
    notes: 'Calm\nCold barrel',
    rawEvidence: { canonicalImpact: { verticalMm: -70 } },
  });
  answer('OK');
  expect(screen.queryByText(/no longer waits for a result/)).toBeNull();
});

/** The page of a shot at 300 m whose photo shows it 5 mm high and right, once this was typed for it. */
async function openMeasured(
  typed: Readonly<Record<string, string>>,
  {
    barMm = 100,
    shoot = ({ fire }: ReturnType<typeof createShooter>) => fire(300),
    steps: marked = REVIEW_STEPS,
    unmeasured = undefined as Unmeasured | undefined,
  } = {},
) {
  const page = openPage(unmeasured);
  const { core, elsewhere } = page;
  // The photo is made from this shot, so a test’s `shoot` has to return the shot that the photo is
  // of, even if it fires others.
  const shot = elsewhere(shoot);
  const photo = photoOf(shot);
  // The scanner is replaced: it finds the code of this very sheet, and by that the photo is
  // matched to its shot.
  core.platform.codeScanner.findCodes = async () => [{ text: photo.target.qrPayload, middle: CODE }];
  // The scale is confirmed after all marks. A bar of 100 mm both ways is a sheet in true size, one
  // of 97 mm a sheet at 97 %.
  const steps: typeof REVIEW_STEPS = [
    ...marked,
    { type: 'confirm_print_scale', measuredHorizontalMm: barMm, measuredVerticalMm: barMm },
  ];
  await act(async () =>
    core.documents.update((document) => ({
      ...document,
      targetPhotoWorkspace: workspaceWith({ originals: [photo], drafts: [review(steps)] }),
    })),
  );
  for (const [label, text] of Object.entries(typed)) type(label, text);
  // The page measures in the background; it is ready when it has either passed the sheet or found
  // its scale out of tolerance.
  await screen.findByText(/^CALIBRATION-CANDIDATE GEOMETRY PASSED$|PRINT SCALE OUT OF TOLERANCE$/);
  const finalize = () => act(async () => press('FINALIZE CALIBRATION CANDIDATE'));
  return { ...page, finalize, results: () => core.documents.latest().calibration.dopeObservations };
}

test('a note that was typed for a shot stands with the result that its photo gives', async () => {
  const { finalize, results, lastDialog } = await openMeasured({ 'Observation notes': 'Cold barrel, calm' });
  await finalize();
  expect(lastDialog()).toBeUndefined();
  // The text comes from the form and the centre from the photo, and one result holds both. No
  // question is asked, since they don’t contradict each other.
  expect(results()).toMatchObject([{ notes: 'Cold barrel, calm', group: { centre: { verticalMm: 5 } } }]);
  expect(screen.queryByText(/no longer waits for a result/)).toBeNull();
  screen.getByText(/^No used solutions are waiting/);
});

test.each([
  ['before', true],
  ['after', false],
])(
  'a photo goes with its shot to the load that was fired, which is named %s it is measured',
  async (_, isFirst) => {
    const { core, finalize, time, results } = await openMeasured({});
    const { loads, calibration } = core.documents.latest();
    const fired = { ...loads[0]!, id: 'fired', name: 'Saturday 168' };
    act(() => core.documents.update((now) => ({ ...now, loads: [...loads, fired] })));
    // Says by presses that the shot was of the other load. It is done before the photo is
    // finalized, or on the saved result afterwards; both have to end alike.
    const name = () => {
      press('OTHER ROUNDS OR ANOTHER RIFLE');
      press('What they are called: Saturday 168');
    };
    if (isFirst) name();
    await finalize();
    time.pass(1000);
    if (!isFirst) {
      // The shot has its result by now, so its form must be opened by the ID, and then saved. The
      // part with the photo is opened again to look at its card.
      act(() => core.subject(createResultRequests).enterResult(calibration.shotEvents[0]!.id));
      name();
      save();
      press(/^Show Photograph, measure/);
    }
    const { shotEvents } = core.documents.latest().calibration;
    expect(shotEvents.map(({ snapshot }) => snapshot.load.name)).toEqual([loads[0]!.name, 'Saturday 168']);
    // The measured centre went along to the copy of the shot, which is the second event.
    expect(results().at(-1)).toMatchObject({
      shotEventId: shotEvents[1]!.id,
      group: { centre: { verticalMm: 5 } },
    });
    const card = screen.getByText(/ · CALIBRATION CANDIDATE$/).parentElement!;
    expect(card.textContent).toContain('Saturday 168');
    expect(card.textContent).not.toMatch(/doesn’t count/);
  },
);

test('a photo asks for no other clicks than SOLUTION does', async () => {
  // The aim is at (100, 155) on the sheet, so this hole is 22 mm low. A click is 21.8 mm at 300 m:
  // hence 1 click UP. It takes the place of the last of the usual marks, which is cut off.
  const low = { type: 'add_shot_marker', id: 'hole-1', pixel: mm(100, 177) } as const;
  const { finalize } = await openMeasured({}, { steps: [...REVIEW_STEPS.slice(0, -1), low] });
  // Reads the advice that stands right after the correction, which changes once the photo is
  // saved.
  const beside = () => screen.getByText(/^Correction: 1 click UP /).nextSibling?.textContent;
  expect(beside()).toMatch(/^Dial nothing by it yet: save the result/);
  await finalize();
  expect(beside()).toBe('That asks for no other clicks: so little may be chance.');
});

test('a photo of less than others there have shown says where its next clicks stand', async () => {
  const low = { type: 'add_shot_marker', id: 'hole-1', pixel: mm(100, 177) } as const;
  const shoot = (shooter: ReturnType<typeof createShooter>) => {
    // The photo is of this shot. The other one at 300 m gets ten shots, 6 cm low, so that the
    // single hole of the photo is the lesser evidence, and its own correction isn’t what should be
    // dialled.
    const shot = shooter.fire(300);
    shooter.enterResult(shooter.fire(300), { shotCount: '10', impactVertical: '-6' });
    return shot;
  };
  const { finalize } = await openMeasured({}, { shoot, steps: [...REVIEW_STEPS.slice(0, -1), low] });
  const beside = () => screen.getByText(/^Correction: 1 click UP /).nextSibling?.textContent;
  expect(beside()).toMatch(/read here what to dial next\.$/);
  await finalize();
  expect(beside()).toBe('Your next clicks stand on the SOLUTION tab.');
});

test('a photo at the zero says how to zero the scope by all groups there', async () => {
  const { finalize } = await openMeasured(
    {},
    {
      shoot(shooter) {
        // Five shots are known from here, 2 cm high. The photo adds one, 20 mm high, which makes
        // the “last 6 shots” of the advice.
        shooter.enterResult(shooter.fire(100), { shotCount: '5', impactVertical: '+2' });
        return shooter.fire(100);
      },
      steps: [...REVIEW_STEPS.slice(0, -1), { type: 'add_shot_marker', id: 'hole-1', pixel: mm(100, 135) }],
    },
  );
  const beside = () => screen.getByText(/^Correction: /).nextSibling?.textContent;
  expect(beside()).toMatch(/^Dial nothing by it yet: save the result/);
  await finalize();
  expect(beside()).toMatch(/^To zero the scope with this load, by your last 6 shots there, turn it to /);
});

test('a photo of other rounds asks for no turn of the scope for their load, before it is saved or later', async () => {
  // 40 mm above the aim, at 100 m: some 5 or 6 clicks DOWN, as long as it counts for the load.
  const high = { type: 'add_shot_marker', id: 'hole-1', pixel: mm(100, 115) } as const;
  const { finalize } = await openMeasured(
    {},
    { shoot: ({ fire }) => fire(100), steps: [...REVIEW_STEPS.slice(0, -1), high] },
  );
  const beside = () => screen.getByText(/^Correction: /).nextSibling?.textContent;
  const counts = () => screen.queryByText(/^This group counts for your clicks/) !== null;
  expect(beside()).toMatch(/^To zero the scope with this load, turn it to \d+ DOWN/);
  expect(counts()).toBe(true);
  // Said before the photo is saved, and the advice has to change at once. After the save it must
  // still hold, now with the name of the rounds.
  press('OTHER ROUNDS OR ANOTHER RIFLE');
  expect(beside()).toMatch(/^It was shot with other rounds, and not with the rounds of its load/);
  expect(counts()).toBe(false);
  type('What they are called', 'Red box');
  await finalize();
  expect(counts()).toBe(false);
  expect(beside()).toMatch(/^It was shot with “Red box”, and not with the rounds of its load/);
});

test('what former rounds hit asks for no turn of the scope for the load of now', () => {
  const { core, elsewhere, lastDialog } = openPage();
  elsewhere(({ fire }) => fire(100));
  // The load gets a tenth more powder after the shot was fired. The shot keeps the load as it was
  // then, so its 8 cm high say nothing of the rounds of now.
  const remade = (load: LoadProfile) => ({ ...load, powderChargeGrains: 1.1 * load.powderChargeGrains });
  act(() => core.documents.update((document) => ({ ...document, loads: document.loads.map(remade) })));
  type('Impact vertical', '+8');
  type('Impact horizontal', '0');
  save();
  expect(lastDialog()?.message).toMatch(/Its rounds had .* is kept, and changes no clicks/);
  expect(lastDialog()?.message).not.toContain('To zero the scope with this load');
});

test('a photo of a group beside the aim says of the scope what its shooter has said of the wind', async () => {
  const { finalize, answer } = await openMeasured(
    {},
    {
      // This hole is 30 mm to the left and level with the aim, about 4 clicks at 100 m. As the
      // wind was never entered, nothing is said of the scope until the shooter has answered.
      shoot: ({ fire }) => fire(100),
      steps: [...REVIEW_STEPS.slice(0, -1), { type: 'add_shot_marker', id: 'hole-1', pixel: mm(70, 155) }],
      unmeasured: { examples: ['windSpeedKmh'], outdated: [] },
    },
  );
  const beside = () => screen.getByText(/^Correction: /).nextSibling?.textContent;
  expect(beside()).toMatch(/^Sideways, the wind may have done it/);
  await finalize();
  await act(async () => answer('NO, IT WAS CALM'));
  expect(beside()).toMatch(/^To zero the scope with this load, turn it to 0 \/ \d+ RIGHT/);
});

test('a photo of a group that a forgotten turret sent high asks about that, and the shot keeps its result', async () => {
  const { core, finalize, answer } = await openMeasured(
    {},
    {
      // The centred result at 200 m shows that the turret stood at 8 UP. The hole at 100 m is 64.5
      // mm high, within a click of the 58 mm that a turret left there would give.
      shoot({ enterResult, fire }) {
        // With 8 UP, which are 5.8 cm at 100 m.
        enterResult(fire(200), { impactVertical: '0' });
        return fire(100);
      },
      steps: [...REVIEW_STEPS.slice(0, -1), { type: 'add_shot_marker', id: 'hole-1', pixel: mm(105, 90.5) }],
    },
  );
  await finalize();
  // Two answers are needed: first that the aim was the usual one, then where the turret stood. The
  // shot then holds 8 clicks, and the zero counts as hit.
  await act(async () => answer('YES, AT MY AIM ONLY'));
  await act(async () => answer('IT STOOD AT 8 UP'));
  const document = core.documents.latest();
  const { actualInitialDial, snapshot } = document.calibration.shotEvents.at(-1)!;
  expect(actualInitialDial.elevationClicks).toBe(8);
  expect(zeroOfLoad(document, snapshot.calculation)?.state).toBe('hits');
});

test('a photo of a miss at a zero that was confirmed on an earlier day tells what to do there, and asks nothing', async () => {
  const today = Date.now();
  // The zero is confirmed two days back, and the clock is set to today before the second shot. So
  // the miss and the earlier hits are of different days.
  vi.useFakeTimers({ toFake: ['Date'], now: today - 2 * 86_400_000 });
  const { finalize, lastDialog } = await openMeasured(
    {},
    {
      shoot({ enterResult, fire }) {
        enterResult(fire(100), { shotCount: '5', impactVertical: '0' });
        vi.setSystemTime(today);
        return fire(100);
      },
      steps: [...REVIEW_STEPS.slice(0, -1), { type: 'add_shot_marker', id: 'hole-1', pixel: mm(100, 115) }],
    },
  );
  await finalize();
  // No question at all was shown: the advice beside the photo is enough.
  expect(lastDialog()).toBeUndefined();
  const beside = screen.getByText(/^Correction: /).nextSibling?.textContent;
  expect(beside).toMatch(/^To zero the scope with this load, turn it to /);
});

test('a photo of a miss at the zero asks of that day’s calibration, too', async () => {
  const { finalize, lastDialog } = await openMeasured(
    {},
    {
      shoot({ calibrate, fire }) {
        // The calibration is of the same day as the photo, which shows a miss of 40 mm at the
        // zero. So the photo has to raise the same question as a typed result.
        calibrate();
        return fire(100);
      },
      steps: [...REVIEW_STEPS.slice(0, -1), { type: 'add_shot_marker', id: 'hole-1', pixel: mm(100, 115) }],
    },
  );
  await finalize();
  expect(lastDialog()?.title).toBe('Was the scope off all day?');
});

test('a photo whose DOPE record was put away asks for no clicks until that is restored', async () => {
  const { core, finalize } = await openMeasured({}, { shoot: ({ fire }) => fire(100) });
  await finalize();
  const correction = () => screen.queryByText(/^Correction: /);
  expect(correction()).not.toBeNull();
  const records = core.documents.latest().dopeRecords;
  const keep = (dopeRecords: StoredRecord[]) =>
    act(() => core.documents.update((now) => ({ ...now, dopeRecords })));
  // The record is marked as trashed and later put back as it was. The result in the ledger is the
  // same throughout; whether the record stands decides if the photo asks for clicks.
  keep(records.map((record) => ({ ...record, trashedAt: new Date().toISOString() })));
  expect(correction()).toBeNull();
  screen.getByText(/^The DOPE record of this shot is in Trash/);
  keep(records);
  expect(correction()).not.toBeNull();
});

test('a second look at a photo corrects the result of its shot without typing it again', async () => {
  const { core, finalize, results } = await openMeasured({ 'Observation notes': 'Cold barrel' });
  await finalize();
  await act(async () => press('REVIEW ORIGINAL AGAIN'));
  await act(async () => press('TAKE OVER THE EARLIER MARKS'));
  const photos = core.subject(createTargetPhotos);
  // The hole is moved to 8.456 mm below the aim. The form gets it as 8.46, and the result is
  // stored as -8.46 mm.
  act(() => photos.review({ type: 'move_shot_marker', id: 'hole-1', pixel: mm(100, 163.456) }));
  await act(async () => press('FINALIZE RECORD ONLY'));
  await act(async () => press('CORRECT THE RESULT BY THIS'));
  expect(screen.getByLabelText('Impact vertical')).toHaveProperty('value', '8.46');
  save();
  // The second result names the first as the one it replaces, and takes its note along, though
  // nothing was typed again.
  expect(results().at(-1)).toMatchObject({
    supersedesObservationId: results()[0]!.id,
    notes: 'Cold barrel',
    rawEvidence: { canonicalImpact: { verticalMm: -8.46, horizontalMm: 0 } },
  });
  expect(screen.queryByRole('button', { name: 'CORRECT THE RESULT BY THIS' })).toBeNull();
});

test('what was measured on a sheet of another size isn’t typed again', async () => {
  const { results, answer } = await openMeasured({ 'Observation notes': 'Calm' }, { barMm: 97 });
  screen.getByText(/^This sheet was printed at 97 %/);
  await act(async () => press('FINALIZE RECORD ONLY'));
  await act(async () => press('ENTER RESULT'));
  const fieldOf = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
  // Marks at 5 mm on a sheet of 97 % were 4.85 mm on the paper.
  expect(fieldOf('Impact vertical').value).toBe('4.85');
  expect(fieldOf('Shot count').value).toBe('1');

  // What was typed meanwhile isn't lost without a word.
  type('Impact vertical', '48.5');
  // The form holds 48.5 by now, which differs from the photo. “LOOK AGAIN” leaves it there, and
  // “YES, THE PHOTO” puts the 4.85 back.
  await act(async () => press('ENTER RESULT'));
  await act(async () => answer('LOOK AGAIN'));
  expect(fieldOf('Impact vertical').value).toBe('48.5');
  await act(async () => press('ENTER RESULT'));
  await act(async () => answer('YES, THE PHOTO'));
  await act(async () => save());
  expect(results()).toMatchObject([
    { notes: 'Calm', group: { shotCount: 1, centre: { verticalMm: 4.85, horizontalMm: 4.85 } } },
  ]);
});

test('whoever typed another impact than the photo shows says which is right', async () => {
  const { finalize, results, lastDialog, answer } = await openMeasured({ 'Impact vertical': '-7' });
  await finalize();
  // Typed were 7 cm low, while the photo has 5 mm high. Neither wins by itself, and nothing is
  // stored until one is chosen.
  expect(lastDialog()?.message).toContain('Impact vertical: 7 cm LOW, on the photo 5 mm HIGH');
  await act(async () => answer('LOOK AGAIN'));
  expect(results()).toEqual([]);
  expect(screen.getByLabelText<HTMLInputElement>('Impact vertical').value).toBe('-7');
  await finalize();
  await act(async () => answer('YES, THE PHOTO'));
  expect(results()).toMatchObject([{ group: { centre: { verticalMm: 5 } } }]);
  expect(screen.queryByText(/no longer waits for a result/)).toBeNull();
});

test.each([
  ['as late as this one', 0],
  ['two minutes ahead', 120_000],
  ['a year ahead', 365 * 86_400_000],
])(
  'a day that began on a phone whose clock is %s ends with a profile that can be taken back',
  async (_, aheadMs) => {
    // Only the Date stands still. `vi.waitFor` needs the real timers, and those aren’t faked.
    vi.useFakeTimers({ toFake: ['Date'] });
    const { lastDialog, answer, elsewhere, time } = openPage();
    const startedMs = Date.now();
    // The day and its two fit shots are dated ahead, then the clock goes back. All steps from
    // there on are taken at an earlier time than those that they build on, and must still come
    // after them.
    vi.setSystemTime(startedMs + aheadMs);
    elsewhere(({ startDay, fire, enterResult }) => {
      startDay();
      for (const distanceM of [300, 400]) enterResult(fire(distanceM));
    });
    vi.setSystemTime(startedMs);
    press('PROPOSE + FREEZE CANDIDATE');
    answer('IT HIT THERE');
    await vi.waitFor(() => expect(lastDialog()?.title).toBe('Is 2700 fps right?'));
    answer('IT IS RIGHT, GO ON');
    await vi.waitFor(() => expect(lastDialog()?.title).toBe('Freeze this candidate?'));
    answer('FREEZE IT');
    await vi.waitFor(() => expect(lastDialog()?.title).toBe('Candidate frozen before blind validation'));
    elsewhere(({ fire, enterResult }) => enterResult(fire(500)));
    press('COMPLETE RANGE DAY');
    // The second tap of a double tap, as below.
    press('EVALUATE RECORDED BLIND RESULT');
    // The evaluation was pressed right after the day was completed, and counts as the second tap.
    // It works when a second has passed.
    expect(lastDialog()?.title).not.toMatch(/^Blind/);
    time.pass(1000);
    press('EVALUATE RECORDED BLIND RESULT');
    // One slip there costs the whole day.
    expect(lastDialog()?.message).toMatch(/^500 m: \d+ UP hit \S+ cm (high|low)\n/);
    answer('EVALUATE IT');
    expect(lastDialog()?.title).toBe('Blind validation passed');
    time.pass(1000);
    type('Decision / audit note', 'Calm day');
    press('REVIEW EVIDENCE + CHANGES');
    screen.getByText(/^REVIEW STARTED on .*: “Calm day”$/);
    expect(screen.getByLabelText<HTMLInputElement>('Decision / audit note').value).toBe('');
    // Pressed at once after the review began, so it is ignored as well, and the proposal is still
    // under review.
    press('REJECT');
    screen.getByText('UNDER REVIEW');
    time.pass(1000);
    press('APPLY');
    screen.getByText('APPLIED');
    time.pass(1000);
    press('REVERT TO PREVIOUS PROFILE');
    expect(lastDialog()?.message).toMatch(
      /^Range rifle \/ Match load: G7 BC 0\.26\d* goes, 0\.3 comes back\./,
    );
    // Still applied while the question is open: the profile goes back with the answer, not with
    // the press.
    screen.getByText('APPLIED');
    answer('REVERT');
    screen.getByText('REVERTED');
  },
);

test('what was written of one load’s calibration never ends in the decision about another’s', () => {
  const shooter = createShooter();
  shooter.calibrate();
  const card = shooter.card();
  const { core } = signedInApp();
  // Both cards have the same proposal but for the load. So the two notes can be told apart by
  // nothing but the load they belong to.
  const baseProfile = { ...card.proposal.baseProfile, loadId: 'other' };
  const ofOther = { ...card, proposal: { ...card.proposal, baseProfile } };
  const note = () => screen.getByLabelText<HTMLInputElement>('Decision / audit note').value;
  const page = renderIn(core, <ProposalReview cards={[card]} />);
  press(screen.getByRole('button', { name: /^Show Propose/ }).getAttribute('aria-label') ?? '');
  type('Decision / audit note', 'Wrong scope level');
  // The same component gets another card. Its note has to be empty then, and the first one has to
  // be back with the first card.
  const show = (shown: typeof card) => page.rerender(<ProposalReview cards={[shown]} />);
  show(ofOther);
  expect(note()).toBe('');
  show(card);
  expect(note()).toBe('Wrong scope level');
});

test('a day whose shots would no longer count says why, and can be ended', () => {
  const { core, lastDialog, elsewhere } = openPage();
  elsewhere(({ startDay }) => startDay());
  const { documents } = core;
  const changeLoad = (change: Partial<LoadProfile>) =>
    act(() =>
      documents.update((document) => ({
        ...document,
        loads: document.loads.map((load) => ({ ...load, ...change })),
      })),
    );
  // A change of the notes has no bearing on the calculation, so it isn’t reported. The velocity
  // below has.
  changeLoad({ notes: 'New tin' });
  expect(screen.queryByText(/^Changed since this plan was frozen/)).toBeNull();
  changeLoad({ muzzleVelocityFps: 2750 });
  screen.getByText(/^Changed since this plan was frozen: muzzle velocity\./);
  expect(isDisabled('COMPLETE RANGE DAY')).toBe(true);
  press('END EARLY');
  // The second button is the one that confirms; it is called directly, whatever it is labelled.
  act(() => lastDialog()?.buttons?.[1]?.onPress?.());
  screen.getByText('Plan your own distances');
});

test('a day whose candidate was frozen beneath the question is ended only with its loss in sight', () => {
  const { lastDialog, elsewhere } = openPage();
  elsewhere(({ startDay, fire, enterResult }) => {
    startDay();
    for (const distanceM of [300, 400]) enterResult(fire(distanceM));
  });
  // Looks for the latest dialog at each call. So the second `confirm` answers the second question,
  // not the first one again.
  const confirm = () => act(() => lastDialog()?.buttons?.[1]?.onPress?.());
  press('END EARLY');
  // The candidate is frozen while the first question is still open. Its answer must not end the
  // day then, as it was given without knowing what would be lost.
  elsewhere(({ propose }) => propose());
  confirm();
  expect(lastDialog()?.message).toContain('the frozen candidate can never be applied');
  screen.getByText(/· CANDIDATE FROZEN$/);
  confirm();
  screen.getByText('Plan your own distances');
});

test('a day is told in the chosen units, too, from its plan to the verdict', () => {
  const { core, lastDialog, elsewhere, answer } = openPage();
  const settings = { ...core.documents.latest().settings, distanceUnit: 'yd', angularUnit: 'mil' } as const;
  act(() => core.documents.update((document) => ({ ...document, settings })));
  press('LOAD OPTIONAL 300 / 400 / 500 PRESET');
  press('START + FREEZE RANGE DAY');
  // 300 yards are 274.32 m, told as 274.3 m. The preset is in yards here, and the sheet has to say
  // both.
  expect(lastDialog()?.message).toContain('Calculate 300\u00a0yd (274.3 m),');
  expect(core.documents.latest().calibration.rangeDays[0]?.rows[0]?.printableTarget?.context).toMatchObject({
    distanceLabel: '300 yd (274.3 m)',
  });
  screen.getByText(/^300 yd \/ 400 yd \/ 500 yd · [\d-]+ · ACTIVE$/);
  elsewhere(({ fire, enterResult, propose }) => {
    // 274.3, 365.8 and 457.2 m are 300, 400 and 500 yards. The outside shooter fires by metres,
    // and the shots have to find their rows.
    for (const distanceM of [274.3, 365.8]) enterResult(fire(distanceM));
    propose();
    enterResult(fire(457.2));
  });
  press('EVALUATE RECORDED BLIND RESULT');
  answer('EVALUATE IT');
  screen.getByText(/^BLIND PASSED: RMS .* MIL \(.* MOA\)$/);
});

test('whoever has a scope in MIL reads the angles of results in it', () => {
  const { core, elsewhere } = openPage();
  const { id } = elsewhere(({ fire, enterResult }) => {
    const shot = fire(400);
    enterResult(shot);
    return shot;
  });
  act(() => core.subject(createResultRequests).showResult(id));
  // Told in MOA alone first. The same result is then read again with a turret in MIL, where MIL
  // comes first and MOA stands in brackets.
  screen.getByText(/^Observed correction: .* clicks · [\d.-]+ MOA elevation/);
  act(() =>
    core.documents.update((document) => ({
      ...document,
      rifles: document.rifles.map((rifle) => ({ ...rifle, manualClickUnit: 'mil', manualClickValue: 0.1 })),
    })),
  );
  screen.getByText(/^Observed correction: .* clicks · [\d.-]+.MIL \([\d.-]+ MOA\) elevation/);
});

test('whoever comes from a solution finds the very result that it speaks of', () => {
  const { core, elsewhere } = openPage();
  const [first] = elsewhere(({ fire, enterResult }) =>
    [300, 400].map((distanceM) => {
      const shot = fire(distanceM);
      enterResult(shot);
      return shot;
    }),
  );
  const card = () => screen.queryByRole('button', { name: /^CORRECT RESULT, 300 m, / });
  // Not on the page at first, so it is `showResult` that brings it into view.
  expect(card()).toBeNull();
  act(() => core.subject(createResultRequests).showResult(first!.id));
  expect(card()).toBeTruthy();
});

test('a result that its owner has put away is fitted only once that is settled', async () => {
  const { core, elsewhere, lastDialog, answer } = openPage();
  const records = elsewhere(({ startDay, fire, enterResult }) => {
    startDay();
    return [300, 400].map((distanceM) => enterResult(fire(distanceM)).dopeRecord!);
  });
  const keep = (dopeRecords: StoredRecord[]) =>
    act(() => core.documents.update((now) => ({ ...now, dopeRecords })));
  const trashedAt = new Date().toISOString();
  // One of the two records is put in Trash, and the proposal is refused by naming it. With both
  // back, the same press goes on to its questions.
  keep([{ ...records[0]!, trashedAt }, records[1]!]);
  press('PROPOSE + FREEZE CANDIDATE');
  expect(lastDialog()?.message).toMatch(/^The DOPE record of 300 m is in Trash/);
  keep(records);
  press('PROPOSE + FREEZE CANDIDATE');
  answer('IT HIT THERE');
  await vi.waitFor(() => expect(lastDialog()?.title).toBe('Is 2700 fps right?'));
  answer('IT IS RIGHT, GO ON');
  await vi.waitFor(() => expect(lastDialog()?.message).toMatch(/300 m: 19 UP hit .*\n400 m: .* hit /));
  answer('FREEZE IT');
  await vi.waitFor(() => expect(lastDialog()?.title).toBe('Candidate frozen before blind validation'));
});

test.each<[part: DopePart, button: string]>([
  ['sheet', 'PRINT NOW'],
  ['range day', 'START + FREEZE RANGE DAY'],
])('who is led to the %s from elsewhere finds it open, and in view', async (part, name) => {
  const { core, elsewhere } = openPage();
  // What is due stands above it.
  elsewhere(({ fire }) => fire(300));
  // The page from `openPage` has to go, since this test needs it inside a `FormPage`, which does
  // the scrolling.
  cleanup();
  renderIn(
    core,
    <FormPage>
      <DopeRecords shown />
    </FormPage>,
  );
  expect(screen.queryByRole('button', { name })).toBeNull();
  // The original is kept and put back at the end, as the replaced method belongs to all elements
  // and would stay for other tests.
  const { scroll } = HTMLElement.prototype;
  const scrolled = vi.fn();
  HTMLElement.prototype.scroll = scrolled;
  act(() => core.subject(createDopeParts).leadTo(part));
  expect(core.navigation.getState()).toMatchObject({ tab: 'records', recordTab: 'dope' });
  button(name);
  // The scrolling may come after the part has opened, so it is waited for.
  await vi.waitFor(() => expect(scrolled).toHaveBeenCalled());
  HTMLElement.prototype.scroll = scroll;
});
