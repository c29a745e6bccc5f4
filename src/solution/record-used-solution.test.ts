/*
 * Checks what becomes of a shot once its solution is marked as used: which question comes first,
 * what the ledger stores, and what the later texts, learned misses and the state of the zero make
 * of it. The tests share atTheRange, whose closure holds one document that each step replaces. A
 * shot runs from calculateBallistics into recordUsedSolution, which asks through captured dialogs
 * and commits to that document; results go through the shooter's ledger and are copied back. Order
 * matters: set up air, sheet or zero, then fire, answer, and only then enter a result, because a
 * result belongs to the shot recorded last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultEnvironment, type Environment } from '../ballistics/environment/environment';
import {
  applyEnvironmentSuggestionPreservingManual,
  applyManualEnvironmentEdit,
  unmeasuredAir,
} from '../ballistics/environment/provenance';
import type { EnvironmentSuggestion } from '../ballistics/environment/suggestion';
import { calculateBallistics } from '../ballistics/firing-solution';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { UsedSolutionSnapshot } from '../calibration/ledger/ledger-types';
import { zeroQuestion } from '../calibration/proposals/zero-before-fit';
import { recordFacts } from '../calibration/shots/dope-record-texts';
import { asFiredWithNamed } from '../calibration/shots/entry/fired-with';
import { noteWithResult } from '../calibration/shots/entry/noted-anew';
import { OF_ITS_LOAD } from '../calibration/shots/entry/other-rounds';
import { dopeRecordId } from '../calibration/shots/entry/save-result';
import { flightLedger } from '../calibration/shots/flight-ledger';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { velocityDoubt } from '../calibration/shots/learned/velocity-doubt';
import { dopeHistory, resultCard } from '../calibration/shots/result-cards';
import { formerZeroText, zeroOfShot } from '../calibration/shots/scope/former-setup';
import { shotCard } from '../calibration/shots/shot-texts';
import { zeroedAt } from '../calibration/shots/zero/last-zeroed';
import { withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { zeroOfLoad } from '../calibration/shots/zero/zero-of-load';
import { zeroHitText, zeroToSend } from '../calibration/shots/zero/zero-texts';
import { joinZeroings } from '../calibration/shots/zero/zeroing';
import { createShooter, taken } from '../calibration/testing/outing';
import type { StepPorts } from '../core/steps';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { normalizeData } from '../document/normalize';
import type { DialogRequest } from '../platform/dialogs';
import type { FormerMounted, LoadProfile, RifleProfile } from '../records/record-types';
import { firedAtText, UNKNOWN_DAY } from '../records/shot-time';
import { storedBatchFromRecord } from '../reloading/batch/batch-row';
import { POWDER_CHARGE_KEY } from '../reloading/batch/flat-values';
import { setManualReloadRoundValue } from '../reloading/batch/manual-entry';
import { newBatch } from '../reloading/testing/batches';
import { createReloadWorksheetTemplate } from '../reloading/worksheet/template';
import { localDateOnly, nowIso } from '../shared/times';
import { inChosenUnits } from '../shared/units-in-text';
import { withPrintedTargets } from '../targets/photos/printed-targets';
import { shotLine } from '../targets/photos/review-texts';
import { createTargetPhotoTargetLink } from '../targets/photos/target-link';
import { newSheet } from '../targets/targets';
import { sidedTextOf } from '../ui/form/sides';
import { conditionNotices } from './condition-notices';
import { untypedDial } from './dial-choices';
import { factsOfDay, roundsFact, type SaidOfDay } from './earlier-day';
import { firingContext } from './firing-context';
import { recordUsedSolution } from './record-used-solution';
import { sealedRowText } from './sheet-being-shot';

const DAY_MS = 24 * 3_600_000;
/**
 * The dialogs below call these same two figures the example values of a new phone. Entering them
 * therefore changes only whether somebody vouches for the air, while the calculated clicks stay as
 * they were.
 */
const AIR = { temperatureC: 24, pressureHpa: 900 };

// Only Date is faked, so promises and real timers go on working. The clock stands still at this
// moment until a test moves it, which makes a day such as 28 April 2026 an earlier one in every
// run.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-02T10:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** A shooter on the firing line, with a Range Day that began some days ago. */
function atTheRange({
  daysAgo = 0,
  isAirMeasured = true,
  shotAngleDeg = 0,
  remountedAt = '',
  zeroedWith = 0,
  rifleHad = {},
  loadHad = {},
  reloadBatches = [],
}: {
  daysAgo?: number;
  isAirMeasured?: boolean;
  shotAngleDeg?: number;
  remountedAt?: string;
  /**
   * Size in MOA of the clicks at a zeroing on 20 April 2026. With 0, or when a table passes
   * undefined and the default steps in, the spread below adds nothing and the document keeps the
   * zeroings of a blank one.
   */
  zeroedWith?: number;
  rifleHad?: Partial<RifleProfile>;
  loadHad?: Partial<LoadProfile>;
  reloadBatches?: LocalData['reloadBatches'];
} = {}) {
  const shooter = createShooter({ now: nowIso });
  // The clock goes back only for the start of the day and then returns by the same amount. With
  // daysAgo 1 the Range Day begins on 1 May, while the shots that follow are fired on 2 May.
  vi.setSystemTime(Date.now() - daysAgo * DAY_MS);
  shooter.startDay();
  vi.setSystemTime(Date.now() + daysAgo * DAY_MS);
  const { rifle, load } = shooter;
  const blank = createDefaultData();
  // Later spreads win: remountedAt is set before rifleHad, so a test that gives both gets the one
  // from rifleHad. These extras change only the records in the document; fire still calculates
  // with the shooter's own rifle and load.
  let document: LocalData = {
    ...blank,
    ...{
      rifles: [{ ...rifle, ...(remountedAt && { remountedAt }), ...rifleHad }],
      loads: [{ ...load, ...loadHad }],
      activeRifleId: rifle.id,
      activeLoadId: load.id,
      reloadBatches,
    },
    calibration: shooter.ledger,
    ...(zeroedWith && {
      zeroings: [
        {
          ...{ rifleId: rifle.id, loadId: load.id, zeroDistanceM: 100, isNew: true },
          ...{ at: '2026-04-20T10:00:00.000Z', clickUnit: 'moa', clickValue: zeroedWith },
        },
      ],
    }),
  };
  // The angle is entered with the time of yesterday, before the air is entered without a time of
  // its own. That makes the angle the oldest of the entered conditions. Only the provenance is
  // kept here, as fire builds the environment itself.
  if (shotAngleDeg) {
    const { environment, environmentProvenance } = document;
    const yesterday = new Date(Date.now() - DAY_MS).toISOString();
    const angle = { shotAngleDeg };
    const { provenance } = applyManualEnvironmentEdit(environment, environmentProvenance, angle, yesterday);
    document = { ...document, environmentProvenance: provenance };
  }
  if (isAirMeasured) {
    const { environment, environmentProvenance } = document;
    const { provenance } = applyManualEnvironmentEdit(environment, environmentProvenance, AIR);
    document = { ...document, environmentProvenance: provenance };
  }
  const shown: DialogRequest[] = [];
  // An in-memory store. A change is applied to the newest document at once and true is returned,
  // so the tests take the path on which saving succeeded.
  const documents: StepPorts['documents'] = {
    latest: () => document,
    commit(change) {
      document = change(document);
      return true;
    },
  };
  let sheet = newSheet();
  const enterCondition = vi.fn();
  const openRangeDay = vi.fn();
  // Stands in for the confirmation that ends a Range Day: it calls the continuation straight away,
  // so whatever recordUsedSolution wanted to do afterwards happens within the same answer.
  const endRangeDay = vi.fn((_: string, then: () => void) => then());
  return {
    enterCondition,
    openRangeDay,
    latest: documents.latest,
    // Needs a shot first, since the word on the zero is tied to lastSolution and that is asserted
    // to exist.
    sayZeroed: () => documents.commit((now) => withWordOnZero(now, now.lastSolution!, true)),
    /** A group beside the Range Day, at the zero unless said otherwise. */
    shootZero(impactVertical: string, impactHorizontal = '0', distanceM = 100) {
      // The shooter keeps a ledger of its own, so the document's is handed over first and the
      // changed one taken back afterwards. Leaving out either copy would lose shots. This way
      // bypasses recordUsedSolution: no dialog is shown and lastSolution stays as it was.
      shooter.ledger = document.calibration;
      shooter.enterResult(shooter.fire(distanceM), { impactVertical, impactHorizontal });
      document = { ...document, calibration: shooter.ledger };
    },
    /** What the last recorded shot did; gives what is said of it. */
    enterResult(impactVertical: string) {
      // The shot is the last one in the list, which is the one recorded last and not the one with
      // the latest day. A shot of 2011 that was typed in just now is therefore the one that gets
      // this result.
      shooter.ledger = document.calibration;
      const entries = { impactVertical: sidedTextOf(impactVertical), impactHorizontal: '0' };
      const { notice } = shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, entries);
      document = { ...document, calibration: shooter.ledger };
      return notice!.message;
    },
    /** How far the scope was turned until the last recorded group was centred; gives what is said of it. */
    turnToCentre(elevationChange: string) {
      shooter.ledger = document.calibration;
      const entries = { method: 'dialled', elevationChange: sidedTextOf(elevationChange) } as const;
      const { notice } = shooter.enterResult(shooter.ledger.shotEvents.at(-1)!, entries);
      document = { ...document, calibration: shooter.ledger };
      return notice!.message;
    },
    enter(air: Partial<Environment>) {
      // Only the provenance is taken over. What the test enters decides which values count as
      // measured and when, but the environment of the next shot still comes from the defaults in
      // fire.
      const { environment, environmentProvenance } = document;
      const entered = applyManualEnvironmentEdit(environment, environmentProvenance, air);
      document = { ...document, environmentProvenance: entered.provenance };
    },
    fetchWeather() {
      const { environment, environmentProvenance } = document;
      // The suggestion covers temperature, pressure and both wind values, so after it none of
      // these four is left as an example. It goes through the function that keeps manual entries.
      const suggestion = {
        observation: { observedAt: nowIso(), source: { provider: 'Veld model' } },
        editableFields: { ...AIR, windSpeedKmh: 20, windFromClock: 3 },
      } as EnvironmentSuggestion;
      const found = applyEnvironmentSuggestionPreservingManual(
        environment,
        environmentProvenance,
        suggestion,
      );
      document = { ...document, environmentProvenance: found.provenance };
    },
    print(printedForM: number, printedForLoadId?: string) {
      // A fresh sheet is linked as printed, and fire reads the variable only when it is asked for
      // the target in use. Until a test prints, the sheet is one that no printed target knows, so
      // there is no printed distance to compare with.
      sheet = newSheet();
      document = withPrintedTargets(document, [
        { ...createTargetPhotoTargetLink(sheet), printedForM, ...(printedForLoadId && { printedForLoadId }) },
      ]);
    },
    titles: () => shown.map(({ title }) => title),
    fire(
      distanceM: number,
      dialOf = (solution: BallisticSolution) => untypedDial(solution, []),
      shotOn?: string,
      saidOfDay?: SaidOfDay,
    ) {
      // Each shot comes a minute after the one before, so two shots never share a time and can be
      // put in order. Tests that count hours must add this minute.
      vi.setSystemTime(Date.now() + 60_000);
      const environment = { ...createDefaultEnvironment(), shotAngleDeg, targetDistanceM: distanceM };
      const { baselineProfileVersionId: profileVersionId } = firingContext(document);
      const solution = calculateBallistics(rifle, load, environment, { profileVersionId });
      // The environment and the solution have to stand in the document before recordUsedSolution
      // runs, because it gets no solution handed over and reads the document through its ports.
      document = { ...document, environment, lastSolution: solution };
      // The list is emptied for each shot. Titles and message therefore speak of this shot alone,
      // while dialogs that follow an answer are added behind the first one.
      shown.length = 0;
      const ports = { documents, dialogs: { show: (request: DialogRequest) => shown.push(request) } };
      recordUsedSolution(
        {
          ...ports,
          enterCondition,
          openRangeDay,
          endRangeDay,
          enterShotOn: () => {},
          enterResult: () => {},
          noteBesidePlan: () => {},
          targetInUse: () => sheet,
        },
        dialOf(solution),
        { shotOn, saidOfDay },
      );
    },
    // Presses a button of the newest dialog. A label that is not there does nothing and raises no
    // error, so a table can answer a question that only some of its rows are asked; the
    // expectations that follow have to prove that the answer had its effect.
    answer: (label: string) =>
      shown
        .at(-1)
        ?.buttons?.find((button) => button.label === label)
        ?.onPress?.(),
    message: () => shown.at(-1)?.message,
    days: () => document.calibration.shotEvents.map(({ usedAt }) => localDateOnly(new Date(usedAt))),
    roles: () => document.calibration.shotEvents.map(({ evidenceRole }) => evidenceRole),
    // Looks for a digit, a colon and a digit, the form of a clock time, in the line of each shot.
    areTimesTold: () =>
      document.calibration.shotEvents.map((shot) => /\d:\d/.test(shotLine(shot, document.settings))),
  };
}

const SAVED = 'Solution used — pending result saved';

test('nobody is asked who has measured the air of today’s Range Day', () => {
  const range = atTheRange();
  range.fire(300);
  expect(range.titles()).toEqual([SAVED]);
  expect(range.message()).toContain('It is the CALIBRATION FIT shot of the Range Day 300 m / 400 m / 500 m');
});

// The load has 41 gr and the box 39 gr. Two shots from the box are stored as record_only with 39
// gr and teach nothing, although 300 m is a planned distance. Only the shot with the load's own
// rounds takes the planned row and yields one learned miss.
test('what rounds from an old box hit moves no clicks of the load, and fills no row that was planned for it', () => {
  const box = { id: 'old', loadId: 'load-1', loadedAt: '2026-02-14', lot: 'Old', powderChargeGrains: 39 };
  const range = atTheRange({ reloadBatches: [box as never] });
  const rounds = () =>
    range.latest().calibration.shotEvents.map(({ snapshot }) => snapshot.load.powderChargeGrains);
  const learned = () => learnedMisses(range.latest(), range.latest().lastSolution!).length;
  range.fire(300, undefined, undefined, { recipe: 'old' });
  expect(range.message()).toMatch(/Its rounds are from “Old”, with 39 gr\. .* changes no clicks\.$/);
  range.enterResult('-10');
  // The next one comes from the same box, until its shooter says otherwise.
  range.fire(300);
  expect([range.titles(), rounds(), range.roles()]).toEqual([
    [SAVED],
    [39, 39],
    ['record_only', 'record_only'],
  ]);
  range.enterResult('-10');
  expect(learned()).toBe(0);

  // The choice is an index into the former recipes, and the number just past them means the
  // present one. This load has no former recipes, so '0' already stands for what it has now, and
  // it also ends the carrying over of the box.
  range.fire(300, undefined, undefined, { recipe: '0' });
  expect([rounds().at(-1), range.roles().at(-1)]).toEqual([41, 'calibration_fit']);
  range.enterResult('-10');
  expect(learned()).toBe(1);

  // So may one of yesterday, though the load had what it has now.
  range.fire(300, undefined, '2026-05-01', { recipe: 'old' });
  expect(rounds().at(-1)).toBe(39);
});

test('a charge that was mistyped at a box is put right of all that was shot from it', () => {
  const slip = { id: 'old', loadId: 'load-1', loadedAt: '2026-02-14', lot: 'Old', powderChargeGrains: 45.3 };
  const range = atTheRange({ reloadBatches: [slip as never] });
  range.fire(300, undefined, undefined, { recipe: 'old' });
  range.enterResult('-10');
  // Sends the document through normalizeData with another list of boxes. That is the step in which
  // recorded shots take over a corrected box, so the tests compare documents only after it.
  const once = (document: LocalData, ...reloadBatches: object[]) =>
    normalizeData({ ...document, reloadBatches });
  // Gives two things at once: how many misses are learned for the latest solution, and the line of
  // the result card that names the rounds. Both must change together, as a corrected charge that
  // was told but not counted would contradict itself.
  const told = (document: LocalData) => {
    const [result] = dopeHistory(flightLedger(document), 'rifle-1', 'load-1');
    const [load] = document.loads;
    const card = resultCard(result!, document.settings, document.rifles[0]!, { load });
    return [learnedMisses(document, document.lastSolution!).length, card.lines.find(isFired)];
  };
  const isFired = (line: string) => line.startsWith('Fired');
  const recorded = once(range.latest(), slip);
  expect(told(recorded)).toEqual([0, expect.stringMatching(/ from “Old” with 45\.3 gr$/)]);
  // With 45.3 gr the rounds differ from the load's 41 gr and teach nothing. Put right to 41 gr
  // they equal the load, so one miss is learned and the card no longer needs to name the charge.
  const corrected = once(recorded, { ...slip, powderChargeGrains: 41 });
  const asLoad = [1, expect.stringMatching(/ from “Old”$/)];
  expect(told(corrected)).toEqual(asLoad);
  // Another box may bear the former name by now.
  const renamed = once(corrected, { ...slip, lot: 'Spring', powderChargeGrains: 41 });
  expect(told(renamed)).toEqual([1, expect.stringMatching(/ from “Spring”$/)]);
  // Its record may go, once it is empty.
  expect(told(once(corrected))).toEqual(asLoad);
  // Rounds that were loaded into it later are others.
  const refilled = { ...slip, loadedAt: '2026-05-09', powderChargeGrains: 41 };
  // The box keeps its id, but it was loaded on 9 May, after the shot of 2 May. The shot must
  // therefore keep the 45.3 gr that it was recorded with instead of taking 41 gr from the new
  // filling.
  expect(told(once(recorded, refilled))).toEqual(told(recorded));
});

// The box and its shot are moved to the other load in both orders, and both have to end alike. A
// shooter tidying up records can't be expected to know which must come first.
test.each([
  ['before the shot', true],
  ['after the shot', false],
])('a box that goes to another load %s keeps what was shot from it', (_, isBefore) => {
  const box = { id: 'old', loadId: 'load-1', loadedAt: '2026-02-14', lot: 'Old', powderChargeGrains: 39 };
  const range = atTheRange({ reloadBatches: [box as never] });
  range.fire(300, undefined, undefined, { recipe: 'old' });
  range.enterResult('-20');
  const { loads, calibration } = range.latest();
  const fired = { ...loads[0]!, id: 'load-2', name: 'The same' };
  const [shot] = calibration.shotEvents;
  // Most people put their records in order at home.
  vi.setSystemTime(Date.now() + 3 * DAY_MS);
  const moveBox = (document: LocalData) =>
    normalizeData({ ...document, reloadBatches: [{ ...box, loadId: fired.id }] });
  // Names the other load by what would be typed into the form, and writes the changed shot into
  // the ledger with the present time. Throwing on a refusal keeps the test from passing with a
  // shot that never moved.
  const moveShot = (document: LocalData) => {
    const typed = { ...OF_ITS_LOAD, areOthers: 'yes', otherRounds: fired.name } as const;
    const anew = asFiredWithNamed(document, shot!.id, typed);
    if (!anew || anew.refusal) throw new Error('It stayed with its load.');
    const { ledger } = taken(noteWithResult(document.calibration, shot!.id, anew.shot, nowIso()));
    return normalizeData({ ...document, calibration: ledger });
  };
  const before = normalizeData({ ...range.latest(), loads: [...loads, fired] });
  const after = isBefore ? moveShot(moveBox(before)) : moveBox(moveShot(before));
  // Read through flightLedger, and with the time of firing included: the records are changed three
  // days later, and that must not become the time of the shot.
  const from = (document: LocalData) => {
    const [known] = flightLedger(document).shotEvents;
    const { load, fromBox } = known!.snapshot;
    return [load.id, load.powderChargeGrains, fromBox?.name, firedAtText(known!)];
  };
  expect(from(after)).toEqual(['load-2', 39, 'Old', firedAtText(shot!)]);
  // As long as that is a box of the other load, the rounds were none of its.
  expect(from(moveShot(before))).toEqual(['load-2', 41, undefined, firedAtText(shot!)]);
});

// Both boxes hold 39 gr, so the charge can't tell them apart and the box itself must be
// remembered. The second shot says nothing of its rounds and still has to come from “Older”, not
// from the one loaded a day later.
test('a shot keeps the box that it came from, also where another one has the same rounds', () => {
  const boxes = ['Newer', 'Older'].map((lot, i) => {
    const loadedAt = `2026-02-1${4 - i}`;
    return { id: lot, loadId: 'load-1', loadedAt, lot, powderChargeGrains: 39 };
  });
  const range = atTheRange({ reloadBatches: boxes as never });
  range.fire(300, undefined, undefined, { recipe: 'Older' });
  range.fire(300);
  range.fire(300, undefined, '2026-05-01', { recipe: 'Older' });
  const { calibration, settings, loads } = range.latest();
  const told = calibration.shotEvents.map((shot) => shotCard(shot, settings, { load: loads[0]! }).lines[1]);
  expect(told).toEqual(Array(3).fill('Shot from “Older” with 39 gr'));
  range.enterResult('-20');
  const id = dopeRecordId(range.latest().calibration.dopeObservations[0]!.id);
  expect(recordFacts({ id }, range.latest())).toContain('from “Older”');
});

// The box of 41 gr equals the load, so its shot fills the planned row as calibration_fit like any
// other. The name is still kept, which lets the next shot at 400 m carry it on.
test('a box that has what its load has now is named, too, and its shots count', () => {
  const boxes = [39, 41].map((powderChargeGrains) => {
    const id = `${powderChargeGrains} gr box`;
    return { id, loadId: 'load-1', loadedAt: '2026-02-14', lot: id, powderChargeGrains };
  });
  const range = atTheRange({ reloadBatches: boxes as never });
  range.fire(300, undefined, undefined, { recipe: '41 gr box' });
  expect(range.latest().calibration.shotEvents[0]?.snapshot.fromBox?.name).toBe('41 gr box');
  expect(range.message()).not.toContain('The load has others');
  expect(range.roles()).toEqual(['calibration_fit']);
  // The next one comes from there, too.
  range.fire(400);
  expect(range.latest().calibration.shotEvents[1]?.snapshot.fromBox?.name).toBe('41 gr box');
});

test('a shot of an earlier day comes from any box that there was then, and from none that there wasn’t', () => {
  // The lot doubles as the id, so the tests can choose a box by the name that the texts show.
  const boxOf = (lot: string, loadedAt: string, powderChargeGrains: number) => ({
    ...{ id: lot, loadId: 'load-1', lot, loadedAt, powder: 'Harrier', powderChargeGrains },
  });
  const range = atTheRange({
    // The first has nearly what the load had by then.
    reloadBatches: [boxOf('Autumn', '2025-09-01', 41.2), boxOf('Spring', '2026-04-01', 41.5)] as never,
    loadHad: {
      ...{ powder: 'Harrier', powderChargeGrains: 42 },
      formerRecipes: [{ ...FORMER_RECIPE, powderChargeGrains: 41.5 }],
    },
  });
  const fired = (recipe: string) => {
    range.fire(300, undefined, '2025-10-05', { recipe });
    const { load, fromBox } = range.latest().calibration.shotEvents.at(-1)!.snapshot;
    return [load.powderChargeGrains, fromBox?.name];
  };
  // On 5 October 2025 the Spring box, loaded in April 2026, didn't exist yet. The choice is passed
  // over and the shot gets the recipe that the load had until 1 May 2026, 41.5 gr, with no box
  // named.
  expect(fired('Spring')).toEqual([41.5, undefined]);
  expect(range.message()).toContain('Its rounds had 41.5 gr Harrier.');
  // Autumn was loaded in September 2025, so it can be chosen. Its 41.2 gr lie only 0.3 gr beside
  // the 41.5 gr of that time, and the message says that such a shot counts less instead of not at
  // all.
  expect(fired('Autumn')).toEqual([41.2, 'Autumn']);
  expect(range.message()).toMatch(/from “Autumn”, with 41\.2 gr .* counts less for its clicks\.$/);
  const document = range.latest();
  const rounds = factsOfDay(document, document.lastSolution!, '2025-10-05', {}).find(
    ({ key }) => key === 'recipe',
  );
  expect(rounds?.choices.map(({ label }) => label)).toEqual([
    'Former: 41.5 gr Harrier',
    'As now: 42 gr Harrier',
    'Autumn: 41.2 gr Harrier',
  ]);
});

test('what weighed rounds hit teaches nothing of the charge that their batch was begun with', () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: [POWDER_CHARGE_KEY],
  });
  const begun = newBatch({ id: 'weighed', template, powderChargeGrains: 41, intendedRoundCount: 2 });
  // The two charges go into rows 0 and 1 of the first page, with the index of the reduce serving
  // as the row. Each call returns a new batch, so it has to be passed on to the next.
  const batch = ['41', '42'].reduce(
    (filled, charge, rowIndex) =>
      setManualReloadRoundValue(filled, { pageIndex: 1, rowIndex, fieldKey: POWDER_CHARGE_KEY }, charge),
    begun,
  );
  const range = atTheRange({
    reloadBatches: [storedBatchFromRecord(batch)],
    loadHad: { powderChargeGrains: 41 },
  });
  const { loads, rifles } = range.latest();
  const [rifle, load] = [rifles[0]!, loads[0]!];
  const [rounds] = roundsFact(range.latest(), { rifle, load }, nowIso(), {});
  expect(rounds?.choices.map(({ label }) => label)).toEqual(['As now: 41 gr', 'Lot 1: 41 to 42 gr']);
  range.fire(300, undefined, undefined, { recipe: 'weighed' });
  expect(range.message()).toContain('Its rounds are from “Lot 1”, with 41 to 42 gr.');
  range.enterResult('-20');
  // The batch was begun with 41 gr, just what the load has, and one of its rounds does weigh 41
  // gr. Still the shot stands for 41 to 42 gr, so nothing may be learned from it for the load.
  expect(learnedMisses(range.latest(), range.latest().lastSolution!)).toEqual([]);
  const { calibration, settings } = range.latest();
  const [result] = dopeHistory(calibration, rifle.id, load.id);
  expect(resultCard(result!, settings, rifle, { load }).lines.join('\n')).toMatch(
    /^Fired .* with 41 to 42 gr/m,
  );
});

test('a shot of an earlier day is none of today’s Range Day, and needs that day', () => {
  const range = atTheRange();
  // An empty, an ambiguous and a vague day each lead to the question alone. None of them is
  // recorded, which the list of three days further down proves.
  for (const unclear of ['', '5/8-06', 'long ago']) {
    range.fire(300, undefined, unclear);
    expect(range.titles()).toEqual(['When was it shot?']);
  }
  range.fire(300, undefined, '12 October 2011');
  range.fire(300, undefined, '12 October 2011');
  expect(range.titles()).toEqual([SAVED]);
  range.fire(300);
  // The two shots of 2011 were also at 300 m, but they stay record_only and leave the planned row
  // free. Today's shot at 300 m still becomes the calibration_fit one, and it alone is told with a
  // clock time.
  expect(range.days()).toEqual(['2011-10-12', '2011-10-12', localDateOnly()]);
  expect(range.roles()).toEqual(['record_only', 'record_only', 'calibration_fit']);
  expect(range.areTimesTold()).toEqual([false, false, true]);
});

// One click of ¼ MOA moves the hit about 0.73 cm at 100 m. So 0.5 cm is less than a click and
// counts as a hit, while 5 cm are nearly seven clicks. If the scope was changed in 2019, neither
// says anything of the scope of now.
test.each([
  ['', '0.5', 'hits'],
  ['', '-5', 'misses'],
  ['2019-03-01T10:00:00.000Z', '0.5', 'unknown'],
  ['2019-03-01T10:00:00.000Z', '-5', 'unknown'],
])(
  'where the scope was changed %s, a shot of 2011 that went %s cm high tells: %s',
  (remountedAt, high, state) => {
    const range = atTheRange({ remountedAt });
    range.fire(100, undefined, '12 October 2011');
    range.answer('¼ MOA');
    const said = range.enterResult(high);
    const document = range.latest();
    expect(zeroOfLoad(document, document.lastSolution!)?.state).toBe(state);
    // Whoever turned the scope in 2011 must not turn it again.
    expect(said.includes('turn it to')).toBe(high === '-5');
    expect(said.includes('If the scope was zeroed or changed since that day, leave it as it is.')).toBe(
      high === '-5',
    );
  },
);

// The shots are of 28 April. A change on 1 May lies after them, so the click size of that day is
// in question; one on 1 April lies before them, so the present ¼ MOA applies, whatever the zeroing
// says. An empty answer marks the rows in which nothing is asked, such as the zeroing with the
// same ¼ MOA clicks as now.
test.each([
  ['on a scope that nobody knows of', '2026-05-01', undefined, '0.1 MRAD', 'mil', 0.1],
  ['on one with the clicks of now', '2026-05-01', undefined, '¼ MOA', 'moa', 0.25],
  ['on the one that it was zeroed with', '2026-05-01', 0.125, '⅛ MOA', 'moa', 0.125],
  ['on the one that its record had', '2026-05-01', undefined, '½ MOA', 'moa', 0.5],
  ['before only the barrel was changed', '2026-05-01', 0.25, '', 'moa', 0.25],
  ['on the scope of now', '2026-04-01', 0.125, '', 'moa', 0.25],
] as const)(
  '18 clicks that were dialled on an earlier day %s, and 2 more with its result',
  (...dialledOn) => {
    const [, remountedOn, zeroedWith, answer, clickUnit, clickValue] = dialledOn;
    const remountedAt = `${remountedOn}T10:00:00.000Z`;
    const recorded = { clickUnit, clickValue, sightHeightMm: 50, scope: '', componentAttachments: [] };
    const formerMounted = answer === '½ MOA' ? [{ ...recorded, until: remountedAt }] : [];
    const range = atTheRange({ remountedAt, zeroedWith, rifleHad: { formerMounted } });
    const dialled = (isFirst: boolean) => {
      range.fire(300, () => ({ elevation: '18', wind: '0' }), '28 April 2026');
      const isAsked = range.titles().includes('How large was one click that day?');
      // A notebook has many pages.
      expect(isAsked).toBe(isFirst && answer !== '');
      if (isAsked) range.answer(answer);
      // 18 clicks are not what the solution asks for, so the dial itself may be questioned after
      // the size of a click. This answer keeps the number as typed.
      range.answer('KEEP AS ENTERED');
      return range.latest().calibration.shotEvents.at(-1)?.actualInitialDial;
    };
    // The same day is entered twice. The second time the size must come from the first answer
    // without another question, and the stored dial has to be the same.
    for (const isFirst of [true, false]) {
      expect(dialled(isFirst)).toMatchObject({ clickUnit, clickValue, elevationClicks: 18 });
      const { calibration, rifles, settings } = range.latest();
      const [line] = shotCard(calibration.shotEvents.at(-1)!, settings, { rifle: rifles[0]! }).lines;
      // The size of a click is written out only where it differs from the rifle's present ¼ MOA,
      // since a bare number would then be read in the wrong clicks.
      expect(line).toContain(
        clickValue === 0.25 ? 'with 18 UP / 0 clicks ·' : `with 18 UP / 0 clicks of ${answer} ·`,
      );
      // The result gives the turn from the dialled setting, not a new setting: 18 and 2 more make
      // 20.
      expect(range.turnToCentre('2')).toMatch(/^Fired with 18 UP \/ 0: 20 UP \/ 0 would have centred it/);
    }
  },
);

/**
 * Must stand before the table below, which calls it while the module is loading. isSaid marks that
 * the shooter named the day of the change; without it, until is only the day on which the record
 * was altered.
 */
const mountedUntil = (until: string, clickValue: number, isSaid?: boolean): FormerMounted => ({
  ...{ clickUnit: 'moa', clickValue, sightHeightMm: 50, scope: '', componentAttachments: [] },
  ...{ until, isSaid },
});

// The two values offered are for June 2018 and June 2021. With a known change in April 2019, the
// first gets ½ MOA from the record and the second no click at all, as the present scope was on.
// With only the day of writing down, both get an empty value, so the shooter has to choose.
test.each<[record: string, formerMounted: FormerMounted[], said: string, offered: (string | undefined)[]]>([
  ['knows since when it is on', [mountedUntil('2019-04-20', 0.5, true)], '½ MOA', ['½ MOA', undefined]],
  ['knows only when it was written down', [mountedUntil('2025-05-01', 0.5)], '½ MOA', ['', '']],
  [
    'knows of a barrel since',
    [
      mountedUntil('2019-04-20', 0.5, true),
      { ...mountedUntil('2025-05-01', 0.25), remountedAt: '2019-04-20' },
    ],
    '½ MOA',
    ['½ MOA', undefined],
  ],
  ['was made later, and knows of no other one', [], '0.1 MRAD', ['¼ MOA', '¼ MOA']],
])('what one click was on an earlier day is asked anew, unless the record of the scope %s', (...known) => {
  const [, formerMounted, click, expected] = known;
  // The present scope went on when the last former one came off. With no former one this is
  // undefined, and the record then has only its creation in 2026 to go by.
  const remountedAt = formerMounted.at(-1)?.until;
  const range = atTheRange({ rifleHad: { formerMounted, remountedAt, createdAt: '2026-01-01' } });
  const offered = (day: string) => {
    const document = range.latest();
    return factsOfDay(document, document.lastSolution!, day, {}).find(({ key }) => key === 'click')?.value;
  };
  range.fire(300, () => ({ elevation: '9', wind: '0' }), '2018-03-01', { click });
  range.answer('KEEP AS ENTERED');
  expect([offered('2018-06-01'), offered('2021-06-01')]).toEqual(expected);
  // Another page of that day.
  expect(offered('2018-03-01')).toBe(click);
});

// Only the size of a click links the shot to the former scope, which had ½ MOA. With ¼ MOA said,
// that scope can't have been the one, so no name is told.
test.each([
  ['½ MOA', ['Shot with scope old 6-24x50']],
  ['¼ MOA', []],
])('clicks of %s tell with which scope a shot was fired before that was changed', (click, told) => {
  const remountedAt = '2025-05-01T10:00:00.000Z';
  const formerMounted = [{ ...mountedUntil(remountedAt, 0.5), scope: 'old 6-24x50' }];
  const range = atTheRange({ rifleHad: { scope: 'Longview', formerMounted, remountedAt } });
  range.fire(300, () => ({ elevation: '9', wind: '0' }), '2018-03-01', { click });
  range.answer('KEEP AS ENTERED');
  const { calibration, settings, rifles } = range.latest();
  const { lines } = shotCard(calibration.shotEvents.at(-1)!, settings, { rifle: rifles[0]! });
  expect(lines.filter((line) => line.startsWith('Shot'))).toEqual(told);
});

test('an old dial that fits clicks of another size is asked about, and kept in those', () => {
  const range = atTheRange({ rifleHad: { createdAt: '2026-01-01' } });
  // One click of 0.1 MRAD is 0.0001 rad, so multiplying the angle by 10,000 gives the clicks. An
  // angle of 0.004 rad makes 40 of them, where ¼ MOA clicks would need about 55.
  const inMil = ({ elevationRadSigned }: BallisticSolution) => ({
    elevation: `${Math.round(elevationRadSigned * 10_000)}`,
    wind: '0',
  });
  range.fire(500, inMil, '2018-03-01');
  expect(range.message()).toContain('In clicks of 0.1 MRAD, that is what the solution asks for.');
  range.answer('CLICKS OF 0.1 MRAD');
  expect(range.titles().at(-1)).toBe(SAVED);
  expect(range.latest().calibration.shotEvents.at(-1)?.actualInitialDial.clickUnit).toBe('mil');
  // Today's scope is in no doubt.
  range.fire(500, inMil);
  expect(range.message()).not.toContain('0.1 MRAD');
});

test('an old dial that fits clicks of another size hardly better is not taken for those', () => {
  const range = atTheRange({ rifleHad: { createdAt: '2026-01-01' } });
  // One click of 0.1 MRAD equals about 1.375 clicks of ¼ MOA. A number ten per cent above the MRAD
  // one is thus still some 20 per cent below what ¼ MOA asks for. MRAD fits better, but not well
  // enough to suggest it.
  const between = ({ elevationRadSigned }: BallisticSolution) => ({
    elevation: `${Math.round(1.1 * elevationRadSigned * 10_000)}`,
    wind: '0',
  });
  range.fire(500, between, '2018-03-01');
  expect(range.message()).toContain('The solution says');
  expect(range.message()).not.toContain('In clicks of');
});

test('clicks of a scope that the record never knew are told in those of now', () => {
  const range = atTheRange({ rifleHad: { createdAt: '2026-01-01' } });
  range.shootZero('0');
  const dialled = ({ elevationRadSigned }: BallisticSolution) => ({
    elevation: `${Math.round(elevationRadSigned * 10_000)}`,
    wind: '0',
  });
  range.fire(500, dialled, '2018-03-01', { click: '0.1 MRAD' });
  range.enterResult('0');
  const { calibration, lastSolution } = range.latest();
  expect(calibration.shotEvents.at(-1)?.actualInitialDial).toMatchObject({ clickUnit: 'mil' });
  // The dial is just what the solution asks for in 0.1 MRAD, and the shot hit, so there is nothing
  // to learn. Read as ¼ MOA clicks, the same number would be about 27 per cent short and the hit
  // would look like a large error.
  expect(learnedMisses(range.latest(), lastSolution!)).toEqual([]);
});

// Both shots are dated 28 April, before the recorded change of 1 May. Clicks of ¼ MOA are those of
// the present scope, so the shots count for it: a hit at 100 m and one miss learned from 600 m.
// Clicks of ⅛ MOA are those of the zeroing on 20 April, hence of the former scope.
test.each([
  ['¼ MOA', 'hits', 1],
  ['⅛ MOA', 'unknown', 0],
])(
  'after a scope that its owner entered days later, shots of the day that it was put on, in clicks of %s, tell: %s',
  (click, state, misses) => {
    const remountedAt = '2026-05-01T10:00:00.000Z';
    const range = atTheRange({ remountedAt, zeroedWith: 0.125, rifleHad: { updatedAt: remountedAt } });
    for (const [distanceM, high] of [
      [100, '0.5'],
      [600, '-60'],
    ] as const) {
      range.fire(distanceM, undefined, '28 April 2026');
      // Two questions can follow each other here, first the size of a click and then the dial.
      // Where one of them isn't asked, its answer has no effect.
      range.answer(click);
      range.answer('KEEP AS ENTERED');
      range.enterResult(high);
    }
    const document = range.latest();
    const solution = document.lastSolution!;
    expect(zeroOfLoad(document, solution)?.state).toBe(state);
    expect(learnedMisses(document, solution)).toHaveLength(misses);
    const [shot] = document.calibration.shotEvents;
    expect(formerZeroText(zeroOfShot(shot!), document.rifles[0]!, []) === '').toBe(state === 'hits');
  },
);

// The former barrel of 610 mm was on until 1 June 2024. Spring 2022 lies wholly before that and
// April 2025 wholly after it, so neither needs a question. The year 2024 holds the change, and an
// unknown day may lie on either side, so both wait for an answer and record nothing until then.
test.each([
  ["spring '22", undefined, "SPRING '22", [610]],
  ['April 2025', undefined, 'APRIL 2025', [660]],
  ['2024', undefined, '', []],
  ['2024', '0', '2024', [610]],
  ['2024', '1', '2024', [660]],
  [UNKNOWN_DAY, undefined, '', []],
  [UNKNOWN_DAY, '1', 'UNKNOWN DAY', [660]],
])('a hit of %j needs no invented day, and is asked only for what changed in that time', (...hit) => {
  // The barrel is chosen by its index: '0' is the one former barrel, and '1', just past the end of
  // that list, is the present one.
  const [shotOn, barrel, told, lengthsMm] = hit;
  const former = { ...FORMER_BARREL, barrelLengthMm: 610, until: '2024-06-01T10:00:00.000Z' };
  const range = atTheRange({ rifleHad: { barrelLengthMm: 660, formerBarrels: [former] } });
  range.fire(300, undefined, shotOn, { barrel });
  expect(range.titles()).toEqual([told ? SAVED : 'What was it then?']);
  if (!told) expect(range.message()).toContain('Choose what is right for this shot: “Barrel that day”.');
  const { shotEvents } = range.latest().calibration;
  expect(shotEvents.map(({ snapshot }) => snapshot.rifle.barrelLengthMm)).toEqual(lengthsMm);
  expect(shotEvents.map(firedAtText).join()).toBe(told);
});

test('a hit at the zero of which only the year is known is told with no day', () => {
  const range = atTheRange();
  range.fire(100, () => ({ elevation: '0', wind: '0' }), '2025');
  range.enterResult('0');
  const document = range.latest();
  const solution = document.lastSolution!;
  expect(zeroHitText(document, solution)).toBe('hit in 2025');
  expect(zeroToSend(document, document.rifles[0]!, document.loads[0]!)?.text).toContain(
    ' hit in 2025, at 100 m.',
  );
});

test('what was another one only for a while is asked of a half-known day, too', () => {
  const remountedAt = '2022-10-01T10:00:00.000Z';
  // The scope had ¼ MOA until March 2022, ½ MOA until October and ¼ MOA again since. At both ends
  // of 2022 a click was the same, so comparing only those would miss the months between; the
  // question has to look at all changes within the year.
  const formerMounted = [mountedUntil('2022-03-20', 0.25, true), mountedUntil(remountedAt, 0.5, true)];
  const range = atTheRange({ rifleHad: { formerMounted, remountedAt } });
  const inHalves = () => ({ elevation: '9', wind: '0' });
  range.fire(300, inHalves, '2022');
  expect(range.message()).toContain('Choose what is right for this shot: “One click that day”.');
  range.fire(300, inHalves, '2022', { click: '½ MOA' });
  expect(range.latest().calibration.shotEvents.at(-1)?.actualInitialDial.clickValue).toBe(0.5);
});

test('the weather that stands there is of an earlier day only where its shooter says so of that day', () => {
  const range = atTheRange();
  range.fetchWeather();
  range.fire(450);
  // After the fetched weather, a shot of 2011 without a word on it has all four values marked as
  // unmeasured. Saying “calculated” vouches for them on 13 October only: the shot of the 14th is
  // unmeasured again, and so is the 15th after a new entry of today's temperature.
  range.fire(450, undefined, '12 October 2011');
  range.fire(450, undefined, '13 October 2011', { weather: 'calculated' });
  range.fire(450, undefined, '14 October 2011');
  range.enter({ temperatureC: 8 });
  range.fire(450, undefined, '15 October 2011');
  const unknown = range.latest().calibration.shotEvents.map(({ snapshot }) => snapshot.unmeasured?.examples);
  const all = ['temperatureC', 'pressureHpa', 'windSpeedKmh', 'windFromClock'];
  expect(unknown).toEqual([[], all, [], all, all]);
  range.fire(450, undefined, '16 October 2011', { weather: 'calculated' });
  // The next entry has to be later than the word on 16 October. The second shot of that day must
  // still keep the word, while the 17th gets none of it.
  vi.setSystemTime(Date.now() + 60_000);
  range.enter({ temperatureC: 9 });
  range.fire(500, undefined, '16 October 2011');
  range.fire(450, undefined, '17 October 2011');
  const last = range.latest().calibration.shotEvents.slice(-2);
  expect(last.map(({ snapshot }) => snapshot.unmeasured?.examples)).toEqual([[], all]);
  const [first] = range.latest().calibration.shotEvents.slice(1);
  expect(shotCard(first!, range.latest().settings).lines).toContain('The weather of that day is not known.');
});

// A bare shot of 2011 leaves today's weather in force, so no notice appears. Once the weather is
// said to be of then, it is stale for today and stays marked until it is entered anew, even with
// the same figures. A time known only as a season has no day to name, so the notice changes to
// “Not measured yet”.
test('the weather of an earlier day is told as that of then, until that of now is entered', () => {
  const range = atTheRange();
  const notices = () => conditionNotices(range.latest()).map(({ text }) => text);
  const weather = { ...AIR, windSpeedKmh: 10, windFromClock: 3 };
  range.enter(weather);
  range.fire(450, undefined, '12 October 2011');
  expect(notices()).toEqual([]);
  range.fire(450, undefined, '12 October 2011', { weather: 'calculated' });
  expect(notices()).toEqual([expect.stringMatching(/^Still the weather of 12 October 2011: /)]);
  range.enter(weather);
  expect(notices()).toEqual([]);
  range.fire(450, undefined, "spring '22", { weather: 'calculated' });
  expect(notices()).toEqual([expect.stringMatching(/^Not measured yet: /)]);
});

/**
 * The former barrel and the former recipe end at the same moment, so one shot day lies before or
 * after both. Earlier tests use them inside their callbacks, which run only after the module has
 * loaded.
 */
const CHANGED_AT = '2026-05-01T10:00:00.000Z';
const FORMER_BARREL = { part: '', published: '', barrelLengthMm: 700, until: CHANGED_AT };
const FORMER_RECIPE = {
  ...{ bullet: '', bulletWeightGrains: 0, primer: '' },
  ...{ powder: 'Harrier', powderChargeGrains: 35, until: CHANGED_AT },
};

test.each<['barrel' | 'recipe', (snapshot: UsedSolutionSnapshot) => boolean]>([
  ['barrel', ({ rifle }) => rifle.barrelLengthMm === 700],
  ['recipe', ({ load }) => load.powderChargeGrains === 35],
])('a shot from a notebook has the %s of its day, and one word tells of all later ones', (key, isFormer) => {
  // Records one miss at 600 m for a day in 2019, with or without a word on what was used. Each
  // call builds a range of its own, so the two cases can't influence each other.
  const typing = (said?: SaidOfDay) => {
    const range = atTheRange({
      rifleHad: { formerBarrels: [FORMER_BARREL], updatedAt: CHANGED_AT },
      loadHad: { formerRecipes: [FORMER_RECIPE], powder: 'Harrier', powderChargeGrains: 41 },
    });
    range.fire(600, undefined, '12 June 2019', said);
    range.enterResult('-90');
    return range;
  };
  const hasNews = ({ latest }: ReturnType<typeof typing>) => {
    const { lastSolution, calibration } = latest();
    return [
      learnedMisses(latest(), lastSolution!).length > 0,
      velocityDoubt(latest(), calibration.shotEvents[0]!.id) !== null,
    ];
  };
  // With '1' for both, the shot was fired with the present barrel and recipe, so its miss teaches
  // the load and raises a doubt about the velocity. With no word, the records of 2019 apply, 700
  // mm and 35 gr, and the same miss does neither.
  expect(hasNews(typing({ barrel: '1', recipe: '1' }))).toEqual([true, true]);
  const range = typing();
  expect(hasNews(range)).toEqual([false, false]);
  const { calibration, settings, rifles, loads } = range.latest();
  const { rifle, load } = { rifle: rifles[0]!, load: loads[0]! };
  const [result] = dopeHistory(calibration, rifle.id, load.id);
  // Whoever looks there later reads what was chosen.
  const then = / with a former 700\u00a0mm barrel and 35 gr Harrier$/m;
  expect(resultCard(result!, settings, rifle, { load }).lines.join('\n')).toMatch(then);
  expect(shotCard(result!.shot, settings, { rifle, load }).lines.join('\n')).toMatch(then);
  const offered = (day: string) => {
    const document = range.latest();
    return factsOfDay(document, document.lastSolution!, day, {}).find((fact) => fact.key === key)?.value;
  };
  // The record puts the change in May 2026, but the shooter now says that the present one was
  // already in use in June 2023. A day in 2022 is still offered the former one, 2024 the present
  // one, and 2 May 2026 needs no choice.
  range.fire(600, undefined, '12 June 2023', { [key]: '1' });
  expect([offered('2022-06-12'), offered('2024-06-12'), offered('2026-05-02')]).toEqual([
    '0',
    '1',
    undefined,
  ]);
  range.fire(600, undefined, '12 June 2024');
  range.fire(600, undefined, '12 June 2020');
  const { shotEvents } = range.latest().calibration;
  // In the order of entry the shots are of 2019, 2023, 2024 and 2020. The last two got no word of
  // their own, so they show that the word on 2023 reaches forward but not back.
  expect(shotEvents.map(({ snapshot }) => isFormer(snapshot))).toEqual([true, false, false, true]);
});

test('that a scope is zeroed, said today, tells nothing of when it was turned', () => {
  const range = atTheRange();
  range.fire(300);
  range.enterResult('-6');
  range.sayZeroed();
  range.fire(450, undefined, '12 October 2011');
  range.enterResult('0');
  const { calibration, rifles, loads, settings, zeroings } = range.latest();
  const told = dopeHistory(calibration, rifles[0]!.id, loads[0]!.id).map((result) =>
    resultCard(result, settings, rifles[0]!, { zeroings }).lines.find((line) => line.startsWith('Observed')),
  );
  // The history puts today's shot first. It was fired before the word of today, so it is known to
  // precede the zeroing. The shot of 2011 is told with less certainty, because the word doesn't
  // say when the scope was turned.
  expect(told).toEqual([
    expect.stringMatching(/, before the scope was zeroed on /),
    expect.stringMatching(/, and the scope may have been turned since$/),
  ]);
});

test('an old shot that is entered last stands behind those fired since', () => {
  const range = atTheRange();
  range.shootZero('0');
  range.fire(450, undefined, '12 October 2011');
  range.enterResult('0');
  const { calibration, activeRifleId, activeLoadId } = range.latest();
  const history = dopeHistory(calibration, activeRifleId!, activeLoadId!);
  // The shot of 2011 was recorded last and still comes second, so the history goes by the time of
  // firing, newest first, and not by the order of entry.
  expect(history.map(({ shot }) => shot.target.distanceM)).toEqual([100, 450]);
});

test('a miss at the zero that a later shot has disproved stays so, whatever is recorded of the time between', () => {
  const range = atTheRange();
  const zero = () => {
    const document = range.latest();
    return zeroOfLoad(document, document.lastSolution!)?.state;
  };
  range.fire(100, undefined, '12 October 2011');
  range.enterResult('-5');
  expect(zero()).toBe('misses');
  range.fire(400, undefined, '12 October 2015');
  range.enterResult('0');
  expect(zero()).toBeUndefined();
  range.fire(400, undefined, '12 October 2013');
  // 20 cm low at 400 m is the same angle as 5 cm at 100 m, so this shot of 2013 agrees with the
  // old miss. The hit of 2015 is later than both and must keep its say, though it was entered
  // before this one.
  range.enterResult('-20');
  expect(zero()).toBeUndefined();
});

// The Range Day began the day before, so it may or may not be the one being shot. Both refusals
// store the shot as record_only and leave the question open for the next one. Only the yes joins
// the shot to the day, after which 400 m is taken without asking.
test('a Range Day that was left open gets a shot only when the shooter says so, and asks once', () => {
  const range = atTheRange({ daysAgo: 1 });
  range.fire(300);
  expect(range.titles()).toEqual(['Is this a shot of that Range Day?']);
  expect(range.roles()).toEqual([]);
  range.answer('NO, RECORD ONLY');
  expect(range.message()).not.toContain('Range Day');
  // Also at the distance of its sealed blind row.
  range.fire(500);
  range.answer('THAT DAY IS OVER');
  range.fire(300);
  range.answer('YES, IT COUNTS');
  range.fire(400);
  expect(range.titles()).toEqual([SAVED]);
  expect(range.roles()).toEqual(['record_only', 'record_only', 'calibration_fit', 'calibration_fit']);
});

// Leaving to change the air records nothing. At 600 m, which isn't in the plan, the shot is stored
// without a question but lists all four unmeasured values. Saying “IT WAS” vouches for temperature
// and pressure alone: the wind stays listed, and the next planned shot is not asked about.
test('a shot is fitted only in air that was measured, or that the shooter knows to be right', () => {
  const range = atTheRange({ isAirMeasured: false });
  range.fire(300);
  expect(range.message()).toMatch(/^24 °C · 900 hPa\. These are the example values of a new phone/);
  range.answer('CHANGE IT');
  expect(range.enterCondition).toHaveBeenLastCalledWith('temperatureC');
  expect(range.roles()).toEqual([]);
  // Beside the plan, nobody asks: the shot itself says what wasn't measured.
  range.fire(600);
  range.fire(300);
  range.answer('IT WAS');
  const wind = ['windSpeedKmh', 'windFromClock'];
  expect(range.latest().calibration.shotEvents.map(({ snapshot }) => snapshot.unmeasured?.examples)).toEqual([
    ['temperatureC', 'pressureHpa', ...wind],
    wind,
  ]);
  expect(unmeasuredAir(range.latest().environmentProvenance)).toEqual({ examples: [], outdated: [] });
  range.fire(400);
  expect(range.titles()).toEqual([SAVED]);
  expect(range.roles()).toEqual(['record_only', 'calibration_fit', 'calibration_fit']);
});

test('only what nobody has entered is called an example, and whoever wants to change it is led there', () => {
  const range = atTheRange({ isAirMeasured: false });
  range.enter({ temperatureC: 27 });
  range.fire(300);
  expect(range.message()).toMatch(
    / · 900 hPa\. The pressure is the example value of a new phone, and the shot/,
  );
  // The button leads to the first value that still is an example. The temperature has been
  // entered, so that is now the pressure and no longer the temperature.
  range.answer('CHANGE IT');
  expect(range.enterCondition).toHaveBeenLastCalledWith('pressureHpa');
});

test('the air of the morning is asked about again hours later', () => {
  const range = atTheRange();
  range.fire(300);
  // The air was entered at 10:00 and the first shot fired at 10:01. With these three hours and the
  // minute that fire adds, the second comes at 13:02, which the message tells as 3 h.
  vi.setSystemTime(Date.now() + 3 * 3_600_000);
  range.fire(400);
  expect(range.message()).toMatch(
    /^24 °C · 900 hPa\. That is of 3 h ago, and the shot counts as CALIBRATION FIT/,
  );
  range.answer('IT WAS');
  expect(range.titles()).toContain(SAVED);
});

// The shot at 500 m is the blind one and has to wait for the results at 300 m and 400 m. Opening
// the Range Day records nothing and leaves the same dialog as the newest, so its other button can
// still be pressed; ending the day lets the shot through as record_only.
test('a blind shot before its candidate leads to the Range Day, or is freed by its end', () => {
  const range = atTheRange();
  range.fire(500);
  expect(range.titles()).toEqual(['Blind result still sealed']);
  expect(sealedRowText(range.latest())).toMatch(/First enter the results at 300 m and 400 m, and freeze/);
  range.answer('OPEN RANGE DAY');
  expect(range.openRangeDay).toHaveBeenCalled();
  expect(range.roles()).toEqual([]);
  range.answer('END DAY EARLY');
  expect(range.roles()).toEqual(['record_only']);
});

// The air is fresh and only the angle is a day old, yet the question must come. One answer covers
// the angle, too, so the shot at 400 m goes through.
test('a forgotten angle of yesterday is asked about, too', () => {
  const range = atTheRange({ shotAngleDeg: 25 });
  range.fire(300);
  expect(range.message()).toMatch(/^24 °C · 900 hPa · 25° up\. That is of \d+ \w+, and/);
  range.answer('IT WAS');
  range.fire(400);
  expect(range.titles()).toEqual([SAVED]);
});

test('no shot is fitted that misses by what its load is known to miss at the zero', () => {
  const range = atTheRange();
  // 4 cm low at 100 m would turn up again at every distance and be fitted as if the flight were at
  // fault. So the first planned shot is held back until its shooter says how the scope stood.
  range.shootZero('-4');
  range.fire(300);
  expect(range.titles()).toEqual(['Match load misses at the zero']);
  range.answer('NOT ZEROED: RECORD ONLY');
  range.fire(300);
  range.answer('TURNED SINCE, SCALES SET TO 0');
  expect(range.message()).toMatch(/ · 300 m · .*\n\nIf the scales read 0 at 100 m before you fired them/);
  range.answer('ZEROED LATER');
  range.fire(400);
  expect(range.titles()).toEqual([SAVED]);
  // The first entry is the group at the zero, the second the refused shot. The answer to the
  // second question settles the matter for the day: the shots at 300 m and 400 m are both fitted,
  // and no question on the zero is left.
  expect(range.roles()).toEqual(['record_only', 'record_only', 'calibration_fit', 'calibration_fit']);
  expect(zeroQuestion(range.latest(), range.latest().calibration.rangeDays[0]!)).toBeNull();
});

test('what is shot after a word on the zero follows it, though the clock of that word ran ahead', () => {
  const range = atTheRange();
  range.fire(100);
  // The word is given with a clock one day ahead, which is then put back. By the clock alone, the
  // next shot would be older than the word and would seem to have been fired before the zeroing.
  vi.setSystemTime(Date.now() + DAY_MS);
  range.sayZeroed();
  vi.setSystemTime(Date.now() - DAY_MS);
  const said = range.latest().zeroings.at(-1)!.at;
  range.fire(100);
  expect(range.latest().calibration.shotEvents).toHaveLength(2);
  // The times are ISO texts in UTC, so comparing them as strings puts them in the order of time.
  // The shot and the second word must both come out later than the first word.
  expect(range.latest().calibration.shotEvents.at(-1)!.usedAt > said).toBe(true);
  range.sayZeroed();
  expect(zeroedAt(range.latest(), range.latest().lastSolution!) > said).toBe(true);
});

test('nobody is asked about a dial that the card itself has told of', () => {
  const range = atTheRange();
  range.shootZero('-90', '0', 600);
  const dialled = (more: number) =>
    range.fire(600, (solution) => {
      // Takes the upper end of the clicks that the learned miss calls for. Nine more than that is
      // questioned; that very number is not, though it differs from what the plain solution says.
      const [miss] = learnedMisses(range.latest(), solution);
      return { elevation: `${miss!.neededClicks![1] + more}`, wind: '0' };
    });
  dialled(9);
  expect(range.titles()).toEqual(['Was this dialled?']);
  dialled(0);
  expect(range.titles()).toEqual([SAVED]);
});

// 10 cm to the side at 100 m is more than the 4 cm low that stopped a shot above. The height is
// right, however, and this sideways miss raises no question.
test('what the load misses sideways at the zero keeps no shot from being fitted', () => {
  const range = atTheRange();
  range.shootZero('0', '+10');
  range.fire(300);
  expect(range.titles()).toEqual([SAVED]);
});

// A sheet for 100 m used at 98 m passes as the same distance, while 200 m is questioned. Going
// back to change the distance records nothing, so one shot is counted; after a yes, the same sheet
// is taken at 200 m without a further question.
test('clicks for another distance than the sheet names are asked about once', () => {
  const range = atTheRange();
  range.print(100);
  // Somebody's laser says so.
  range.fire(98);
  expect(range.titles()).toEqual([SAVED]);
  range.print(100);
  range.fire(200);
  expect(range.message()).toMatch(/^These clicks are for 200 m, but the sheet QNT-\w+ says 100 m\./);
  range.answer('CHANGE THE DISTANCE');
  expect(range.enterCondition).toHaveBeenLastCalledWith('targetDistanceM');
  expect(range.roles()).toHaveLength(1);
  range.fire(200);
  range.answer('YES, AS CALCULATED');
  range.fire(200);
  expect(range.titles()).toEqual([SAVED]);
  // Set in whole yards, both are told so.
  range.print(91.44);
  range.fire(274.32);
  // 91.44 m and 274.32 m are exactly 100 yd and 300 yd. The message is written in metres and
  // converted afterwards, so both distances in it must come out as whole yards.
  const inYards = { ...range.latest().settings, distanceUnit: 'yd' } as const;
  expect(inChosenUnits(range.message()!, inYards)).toMatch(/^These clicks are for 300\syd.* says 100\syd/);
  range.answer('CHANGE THE DISTANCE');
  // A planned row has a sheet of its own.
  range.print(100);
  range.fire(300);
  expect(range.titles()).toEqual([SAVED]);
});

// The distance agrees here, so the load is the only reason for the question. Nothing is stored
// before the answer, and once the sheet holds a shot of this load, it isn't asked about again.
test('a sheet that was printed for another load is asked about before its shot is recorded', () => {
  const range = atTheRange();
  range.print(100, 'another');
  range.fire(100);
  expect(range.message()).toMatch(
    /^These clicks are for .+ · .+, but the sheet QNT-\w+ was printed for another load\./,
  );
  expect(range.roles()).toHaveLength(0);
  range.answer('YES, THIS SHEET');
  expect(range.roles()).toHaveLength(1);
  // It holds a shot of this one by now.
  range.fire(100);
  expect(range.titles()).toEqual([SAVED]);
});

test('what is entered later of the days since a zeroing counts from it, once its shooter has said so', () => {
  const range = atTheRange();
  /** Gives the questions of which the answer depends on the day. */
  const shoot = (day: string, distanceM: number, impactVertical: string) => {
    range.fire(distanceM, undefined, day);
    const asked = range.titles().filter((title) => title !== SAVED);
    // The days are compared as text: '2026-02-02' sorts before '2026-03', and '2026-03-01' after
    // it, being longer with the same beginning. February is thus answered as before the zeroing
    // and March as after it.
    if (asked.length > 0) range.answer(day < '2026-03' ? 'ZEROED LATER' : 'ZEROED BEFORE');
    range.enterResult(impactVertical);
    return asked;
  };
  const ASKED = ['Was the scope zeroed before this shot?'];
  shoot('2026-02-01', 100, '-9');
  // The word is given twice, and the list of zeroings is kept as it was after each. Both states
  // serve at the end as what another device may still hold.
  const words = [1, 2].map(() => {
    range.sayZeroed();
    return range.latest().zeroings;
  });
  // 9 cm at 100 m, 27 cm at 300 m and 45 cm at 500 m are one and the same angle, the error of a
  // scope not yet zeroed. The answer for 300 m holds for the whole day, so 500 m isn't asked.
  expect(shoot('2026-02-02', 300, '-27')).toEqual(ASKED);
  expect(shoot('2026-02-02', 500, '-45')).toEqual([]);
  expect(shoot('2026-03-01', 100, '0')).toEqual(ASKED);
  expect(shoot('2026-03-01', 600, '-40')).toEqual([]);
  expect(shoot('2026-04-01', 600, '-40')).toEqual([]);
  // This day is earlier than one already known to lie before the zeroing, so its place follows
  // without a question. In the same way 1 April followed from 1 March.
  expect(shoot('2026-01-15', 600, '-90')).toEqual([]);

  range.fire(600);
  const document = range.latest();
  const solution = document.lastSolution!;
  // The state rests on the hit of 1 March and not on the bare word, hence isSaid is false. The
  // miss of 1 February is known to be from before the zeroing and no longer counts.
  expect(zeroOfLoad(document, solution)).toMatchObject({ state: 'hits', isSaid: false });
  // 40 cm at 600 m are 9 clicks.
  const [learned] = learnedMisses(document, solution);
  expect(learned?.neededClicks).toEqual([69, 69]);
  // The solution asks for 60 clicks, and the nine learned ones make the 69 above. Both ends of
  // that range are equal, so the larger misses of January and February had no part in it.
  expect(solution.elevationClicks).toBe(60);
  // Another phone knows the word as it was said first.
  for (const known of words) expect(joinZeroings(known, document.zeroings)).toEqual(document.zeroings);
});
