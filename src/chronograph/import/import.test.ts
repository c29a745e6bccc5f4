/*
 * Drives the chronograph import from a chosen file, or velocities typed in by hand, to a saved
 * session and, where the user agrees, a changed load. A fresh `importTab()` stands for the app in
 * each case: `choose` sets what the file picker returns, `importChronograph` reads it into the
 * pending draft, and saving or applying turns that draft into a session. Questions and notices
 * collect in `tab.shown`, and `tab.press` answers the one on display, so an import, a question and
 * its press have to come in that order. A load must stay as it was until a press agrees to the
 * change, which is why many cases read it both before and after.
 */
import { strToU8, zipSync } from 'fflate';
import { expect, test, vi } from 'vitest';
import { applyManualEnvironmentEdit } from '../../ballistics/environment/provenance';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import { untimedRounds } from '../same-rounds';
import type { EvidenceSession } from '../session/evidence-session';
import { importTab } from '../testing/import-tab';
import { reportFile } from '../testing/labradar-exports';
import { importReview } from './import-review';

/**
 * Three rounds in one series, under the helper's default series id. The refusal table pairs it
 * with a report whose id is 0002 to get an archive of two series.
 */
const report = reportFile([[2712], [2715], [2709]]);
/**
 * Builds the zip in memory: each key becomes an entry name and each text its UTF-8 bytes, so a
 * case can state an archive's whole content in its own row.
 */
const archive = (files: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])));
/**
 * The header names FPS, so importing this never stops at the question about the unit. Its mean is
 * (2700 + 2710) / 2 = 2705 fps, close enough to the example load's 2700 that applying it raises no
 * doubt about the velocity.
 */
const shotView = '#,Speed (FPS)\n1,2700\n2,2710';

test('a LabRadar archive becomes a pending import with a drag fit of its own', async () => {
  const tab = importTab();
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  expect(tab.shown).toEqual([]);
  expect(tab.draft()).toMatchObject({
    source: 'labradar',
    fileName: 'labradar-series.zip',
    targetLoadId: 'load-1',
    labradarImport: { reportShotCount: 10, joinedTrackCount: 10, warnings: [] },
    apparentG7Fit: { status: 'qualified', acceptedShotCount: 10 },
    apparentG7Atmosphere: { windSpeedKmh: 2 },
  });
  // Two digits of closeness allow a difference below 0.005, so a fit between 0.250 and 0.260
  // passes. The fit is a numerical result and is not pinned to its last digits.
  expect(tab.draft()!.apparentG7Fit!.fittedBcG7).toBeCloseTo(0.255, 2);
  expect(tab.import.getState().reading).toBeNull();
});

test.each([
  ['labradar', 'labradar-report.csv', 10],
  ['garmin', 'shotview-session.csv', 8],
] as const)(
  'a single %s file is read as such, whichever button it is given to',
  async (source, name, rounds) => {
    const tab = importTab();
    // Both buttons are tried in one tab, so the second pass also replaces a draft that is already
    // pending. The source has to follow the content of the file: a Garmin file given to the
    // LabRadar button still becomes a Garmin draft.
    for (const button of ['labradar', 'garmin'] as const) {
      await tab.choose(name);
      await tab.importChronograph(button);
      expect(tab.draft()).toMatchObject({ source });
      expect(tab.draft()?.analysis.rawVelocitiesFps).toHaveLength(rounds);
    }
  },
);

test.each([
  ['labradar', 'A.ZIP', archive({ 'photo.jpg': '' }), null, /does not contain a CSV shot record/],
  ['labradar', 'lx.csv', 'Shot;Speed\n1;2700', null, /LABRADAR LX IS NOT YET SUPPORTED/],
  [
    'labradar',
    'season.zip',
    archive({ 'a.csv': report.text, 'b.csv': reportFile([[2500]], { seriesId: '0002' }).text }),
    null,
    /of several series/,
  ],
  [
    'garmin',
    'a.csv',
    archive({ 'a.csv': shotView, 'b.txt': shotView }),
    'application/zip',
    /multiple sessions/,
  ],
  ['labradar', 'rounds.csv', reportFile(Array(2001).fill([2700])).text, null, /measures in a day/],
  ['csv', 'film.mp4', 'o'.repeat(1_000_001), null, /too long for one session/],
  ['garmin', 'long.zip', archive({ 'a.csv': 'o'.repeat(1_000_001) }), null, /too long for one session/],
  [
    'labradar',
    'many.zip',
    archive(Object.fromEntries(Array.from({ length: 6 }, (_, i) => [`${i}.csv`, 'o'.repeat(950_000)]))),
    null,
    /too long for one session/,
  ],
  ['csv', 'a.zip', archive({ 'a.csv': shotView }), null, /only for verified LabRadar or Garmin files/],
] as const)('refuses %s %s', async (source, name, content, mediaType, message) => {
  const tab = importTab();
  await tab.choose(name, content, mediaType);
  await tab.importChronograph(source);
  expect(tab.draft()).toBeNull();
  // Comparing the whole list proves that a refusal tells the user exactly once, and that no
  // question came before it.
  expect(tab.shown).toEqual([{ title: 'Import failed', message: expect.stringMatching(message) }]);
});

// The same 783.0 is read both ways: as metres per second it is 783 / 0.3048, about 2568.9 fps, and
// as feet per second it stays 783.
test.each([
  ['M/S', 'mps', 783 / 0.3048],
  ['FPS', 'fps', 783],
] as const)(
  'a file that names no unit is read in the one that its owner says: %s',
  async (said, unit, fps) => {
    const tab = importTab();
    await tab.choose('plain.csv', 'Shot Number,Speed,Average\n1,783.0,784.2\n2,785.4,784.2');
    const importSaying = async (answer: string) => {
      // The import is not awaited here, because it cannot finish before the question is answered;
      // awaiting it first would hang the test. The press comes once the question is up, and only
      // then is the promise awaited.
      const imported = tab.importChronograph('garmin');
      await vi.waitFor(() => expect(tab.lastTitle()).toBe('Which unit do these speeds have?'));
      tab.press(answer);
      // Taking the question off the list matters for the second call: left there, its title could
      // satisfy the wait before the new question has appeared.
      expect(tab.shown.pop()!.buttons!.map(({ label }) => label)).toEqual(['CANCEL', 'M/S', 'FPS']);
      await imported;
    };
    // Cancelling leaves neither a draft nor a reading in progress, and the same chosen file can be
    // imported again without another trip to the picker.
    await importSaying('CANCEL');
    expect(tab.import.getState()).toMatchObject({ draft: null, reading: null });
    await importSaying(said);
    expect(tab.draft()!.analysis.rawVelocitiesFps[0]).toBeCloseTo(fps, 9);
    tab.saveChronographImport();
    // The session keeps the unit together with the fact that the owner said it, so it stays
    // distinguishable from a unit read out of the file.
    expect(tab.sessions()[0]!.garminShotViewImport).toMatchObject({ velocityUnit: unit, isUnitSaid: true });
  },
);

test('a pending import outlasts a closed picker, a failure and a cancelled import, but not its account', async () => {
  const tab = importTab();
  await tab.choose('report.csv', report.text);
  await tab.importChronograph('labradar');
  const first = tab.draft();
  expect(first).not.toBeNull();

  // Three imports that come to nothing follow: a picker closed without a file, a text that is no
  // shot record, and a valid archive cancelled halfway.
  await tab.choose(null);
  await tab.importChronograph('garmin');
  await tab.choose('notes.csv', 'Windy');
  await tab.importChronograph('garmin');
  await tab.choose('labradar-series.zip');
  // The subscription has to exist before the import starts, since it cancels at the moment a
  // reading shows up in the state. It is removed afterwards so that it cannot cancel anything
  // else.
  const stopWatching = tab.import.subscribe(({ reading }) => reading && tab.cancelImport());
  await tab.importChronograph('labradar');
  stopWatching();
  // `toBe` compares identity: the draft must be the very same object, not an equal one read or
  // built anew.
  expect(tab.draft()).toBe(first);

  tab.accountSession.happened({ type: 'identified', accountId: 'someone-else' });
  expect(tab.draft()).toBeNull();
});

// With two possible loads, saving only tells the user to choose and stores nothing. Once load-2 is
// chosen, the same draft saves without a new import.
test('with several loads the user chooses', async () => {
  const tab = importTab({ loads: [exampleLoad, { ...exampleLoad, id: 'load-2', name: 'Hunting load' }] });
  await tab.choose('report.csv', report.text);
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  expect(tab.shown.at(-1)).toEqual({
    title: 'Choose import destination',
    message: 'Choose the exact destination rifle and load before saving or applying this chronograph import.',
  });
  tab.chooseLoad('load-2');
  tab.saveChronographImport();
  expect(tab.sessions().map(({ loadId }) => loadId)).toEqual(['load-2']);
});

test('a saved session is evidence of its load as it is today, and changes nothing', async () => {
  const tab = importTab();
  for (const name of ['labradar-series.zip', 'shotview-session.csv']) {
    await tab.choose(name);
    await tab.importChronograph(name.startsWith('lab') ? 'labradar' : 'garmin');
    tab.saveChronographImport();
    expect(tab.lastTitle()).toBe('Session saved');
    expect(tab.draft()).toBeNull();
  }
  // Sessions come newest first, so the Garmin one leads although it was saved second.
  const [garmin, labradar] = tab.sessions();
  expect(garmin).toMatchObject({ source: 'garmin', apparentG7FitEvidence: null, estimatedBcG7: null });
  const { result } = labradar!.apparentG7FitEvidence!;
  // The difference is a percentage rounded to two decimals. A fit of 0.255 would give 0.255 / 0.29
  // - 1 = -0.12069, which becomes -1207 after scaling and rounding, and -12.07 after the division
  // by 100.
  expect(labradar).toMatchObject({
    source: 'labradar',
    meanFps: 2711.8,
    rejectedVelocitiesFps: [2805],
    estimatedBcG7: result.fittedBcG7,
    bcDifferencePct: Math.round((result.fittedBcG7! / 0.29 - 1) * 10_000) / 100,
    calibrationEvents: [],
  });
  const { profileVersions } = tab.documents.latest().calibration;
  // Two sessions saved against an unchanged load share one profile version; a second version would
  // mean that saving had altered or duplicated the profile.
  expect(profileVersions).toHaveLength(1);
  expect(labradar!.evidenceScope).toMatchObject({
    rifleId: 'rifle-1',
    loadId: 'load-1',
    profileVersionId: profileVersions[0]!.id,
  });
  expect(tab.load()).toEqual(exampleLoad);
});

test('the mean of velocities from a notebook is one press away from its load', () => {
  const tab = importTab();
  tab.enterWritten({ velocities: '2650 2652 2654', firedOn: '2026-05-01' });
  tab.reviewWritten();
  tab.saveChronographImport();
  expect(tab.lastTitle()).toBe('Session saved');
  // The mean of 2650, 2652 and 2654 is 2652. The press does not write it into the load but
  // requests the load's form with the value filled in, along with the id of the session it came
  // from.
  tab.press('ENTER 2652 fps');
  const [{ id: sessionId }] = tab.sessions() as [EvidenceSession];
  const entries = { velocity: '2652', velocityOfShots: { fps: 2652, sessionId } };
  expect(tab.formRequests.getState().request).toMatchObject({ kind: 'load', id: 'load-1', entries });
});

test('velocities of a former barrel are not offered to their load, and say why', () => {
  // The rounds are dated 1 May and the 600 mm barrel served until 1 June, so they belong to it and
  // not to the present 700 mm one. The session is still saved, but the notice has no button to
  // carry the mean over.
  const formerBarrels = [{ part: '', published: '', barrelLengthMm: 600, until: '2026-06-01T12:00:00.000Z' }];
  const tab = importTab({ rifles: [{ ...exampleRifle, barrelLengthMm: 700, formerBarrels }] });
  tab.enterWritten({ velocities: '2650 2652 2654', firedOn: '2026-05-01' });
  tab.reviewWritten();
  tab.saveChronographImport();
  expect(tab.shown.at(-1)).toMatchObject({
    title: 'Session saved',
    message: expect.stringContaining('The barrel was changed since these rounds were fired.'),
  });
  expect(tab.shown.at(-1)?.buttons).toBeUndefined();
});

test('an apply asks first, changes one value and leaves its trace', async () => {
  const tab = importTab();
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  tab.confirmApply('apply_apparent_g7');
  // Asking must not have touched the load yet. After the press only `bcG7` moves, while the muzzle
  // velocity remains 2700.
  expect(tab.load().bcG7).toBe(0.3);
  tab.press('APPLY');
  expect(tab.lastTitle()).toBe('Apparent G7 applied');
  const [session] = tab.sessions();
  const { fittedBcG7 } = session!.apparentG7FitEvidence!.result;
  expect(tab.load()).toMatchObject({ bcG7: fittedBcG7, muzzleVelocityFps: 2700 });
  // The trace ties the change to its origin: the old value with the profile version it was read
  // from, the new value, and the id of the fit that justifies it.
  expect(session!.calibrationEvents).toMatchObject([
    {
      type: 'applied',
      sequence: 1,
      from: { metric: 'apparent_g7', value: 0.3, versionId: session!.evidenceScope!.profileVersionId },
      to: { value: fittedBcG7 },
      sourceEvidence: { fitEvidenceId: session!.apparentG7FitEvidence!.id },
    },
  ]);
});

test('a misread round is asked about, and can be left out before its mean is applied', async () => {
  // The fifth round is the misreading. All ten average 25413.3 / 10 = 2541.3 fps; without 1372.4
  // the other nine average 24040.9 / 9 = 2671.2, with a spread of 2675.5 - 2666.1 = 9.4.
  const speeds = [2671.2, 2668, 2675.5, 2669.9, 1372.4, 2672.8, 2666.1, 2674, 2670.3, 2673.1];
  const tab = importTab();
  await tab.choose('may.csv', ['#,Speed (FPS)', ...speeds.map((fps, i) => `${i + 1},${fps}`)].join('\n'));
  await tab.importChronograph('garmin');
  tab.confirmApply('apply_mean_velocity');
  expect(tab.shown.at(-1)).toMatchObject({
    title: 'Is 1372.4 fps a misreading?',
    message: expect.stringMatching(/WITHOUT IT: mean 2671\.2 fps, SD 3 fps, ES 9\.4 fps.*to 2541\.3 fps\?/s),
  });
  // Leaving the round out applies nothing yet. It leads to the ordinary question, which still
  // shows the figures of all ten rounds next to the mean about to be applied.
  tab.press('LEAVE IT OUT');
  expect(tab.shown.at(-1)).toMatchObject({
    title: 'Apply reviewed mean V0?',
    message: expect.stringMatching(
      /^ALL 10 ROUNDS: mean 2541\.3 fps.* leave out 1372\.4 fps.*to 2671\.2 fps\?/s,
    ),
  });
  tab.press('APPLY');
  expect(tab.load().muzzleVelocityFps).toBe(2671.2);
  expect(tab.sessions()[0]).toMatchObject({ rejectedVelocitiesFps: [1372.4], extremeSpreadFps: 9.4 });
});

/**
 * LADDER climbs 47 fps from first to last round but falls back three times on the way, so the rise
 * has to be found in spite of scatter. ALIKE spreads over 24.8 fps without a trend. Their means,
 * 2589.9 and 2608.0, both lie near the 2600 fps given to the load below, so the velocity itself
 * prompts no question.
 */
const LADDER = [2571.2, 2566.4, 2575.1, 2584.3, 2590.8, 2581, 2602.7, 2597.3, 2611.9, 2618.2];
const ALIKE = [2611.4, 2598.7, 2605.2, 2620.9, 2602.3, 2609.8, 2615.5, 2596.1, 2607.7, 2612.6];

test.each<[string, number[], (number | null)[], string, string?]>([
  [
    'steady rise',
    LADDER,
    [],
    'Did all rounds have the same charge?',
    'rise from 2571.2 fps (first round) to 2618.2 fps',
  ],
  ['several charges', ALIKE, [41, 41, 41.3], 'Is this the mean of several charges?', '41 gr and 41.3 gr'],
  ['another charge', ALIKE, [40, 40, 40], 'Is this the charge of this load?', '40 gr, and Match load has 41'],
  ['the load’s own charge', ALIKE, [41, 41, null], 'Apply reviewed mean V0?'],
  ['nothing but scatter', ALIKE, [], 'Apply reviewed mean V0?'],
])('before a mean is applied, its rounds tell of %s', async (_, speeds, grains, title, told = '') => {
  const tab = importTab({ loads: [{ ...exampleLoad, powderChargeGrains: 41, muzzleVelocityFps: 2600 }] });
  // Charges are told for only as many rounds as `grains` has entries, so three known charges must
  // be enough to speak for ten rounds. A null is a round of unknown charge and does not count as a
  // different one.
  tab.firedCharges.tellBy(() => [{ rounds: untimedRounds(speeds.slice(0, grains.length)), grains }]);
  await tab.choose('may.csv', ['#,Speed (FPS)', ...speeds.map((fps, i) => `${i + 1},${fps}`)].join('\n'));
  await tab.importChronograph('garmin');
  tab.confirmApply('apply_mean_velocity');
  const asked = { title, message: expect.stringContaining(told) };
  expect(tab.shown.at(-1)).toMatchObject(asked);
  // Cancelling keeps the draft, which is then saved so that the same doubt can be checked on the
  // way from a saved session. Only the ordinary title differs there; the replacement leaves the
  // other titles as they are.
  tab.press('CANCEL');
  tab.saveChronographImport();
  tab.confirmApplySavedChronographCalibration(tab.sessions()[0]!.id, 'mean_v0');
  expect(tab.shown.at(-1)).toMatchObject({ ...asked, title: title.replace('reviewed', 'saved reviewed') });
});

test('before the mean of rounds is applied that a ladder may wait for, the way leads to sharing them out', async () => {
  const tab = importTab();
  const open = vi.fn();
  const ladder = { id: 'run', name: 'Ladder', hasSeveralCharges: true, open };
  const oneCharge = { ...ladder, name: 'Confirmation', hasSeveralCharges: false };
  const waitFor = (...runs: (typeof ladder)[]) => tab.waitingRuns.setState({ runsFor: () => runs });
  // A waiting run with a single charge is no reason to doubt the mean, so the ordinary question
  // comes. Only when a run with several charges joins it does the question change.
  waitFor(oneCharge);
  await tab.choose('may.csv', shotView);
  await tab.importChronograph('garmin');
  tab.confirmApply('apply_mean_velocity');
  expect(tab.lastTitle()).toBe('Apply reviewed mean V0?');
  waitFor(oneCharge, ladder);
  const asked = {
    title: 'Did all rounds have the same charge?',
    message: expect.stringMatching(/“Ladder” in load development waits/),
  };
  tab.confirmApply('apply_mean_velocity');
  expect(tab.shown.at(-1)).toMatchObject(asked);
  const { muzzleVelocityFps } = tab.load();
  // Sharing out saves the pending rounds first, because the run is opened with the id of a
  // session. The load keeps its velocity on this way, both from the draft and from the saved
  // session.
  tab.press('SHARE THEM OUT');
  const [session] = tab.sessions();
  expect(open).toHaveBeenLastCalledWith(session!.id);
  tab.confirmApplySavedChronographCalibration(session!.id, 'mean_v0');
  expect(tab.shown.at(-1)).toMatchObject(asked);
  tab.press('SHARE THEM OUT');
  expect(open).toHaveBeenCalledTimes(2);
  expect(tab.load()).toMatchObject({ muzzleVelocityFps });
  // Whoever has said from which box they came has answered.
  tab.correctBox(session!.id, 'load');
  tab.confirmApplySavedChronographCalibration(session!.id, 'mean_v0');
  expect(tab.shown.at(-1)?.title).toBe('Apply saved reviewed mean V0?');
  expect(tab.shown.at(-1)?.buttons?.map(({ label }) => label)).not.toContain('SHARE THEM OUT');
});

test('one press saves the rounds of a ladder, and leads to where they are shared out', async () => {
  const tab = importTab();
  const open = vi.fn();
  const ladder = { id: 'run', name: 'Ladder', hasSeveralCharges: true, open };
  // The second pass imports the same two rounds under another name. Until SAVE AGAIN is pressed,
  // `open` has still been called only once, so a repeated session does not reach the ladder
  // unasked.
  for (const sessions of [1, 2]) {
    await tab.choose(`ladder ${sessions}.csv`, shotView);
    await tab.importChronograph('garmin');
    tab.shareImportOut(ladder);
    if (sessions === 2) {
      expect(open).toHaveBeenCalledTimes(1);
      expect(tab.lastTitle()).toBe('Save these rounds again?');
      tab.press('SAVE AGAIN');
    }
    expect(tab.sessions()).toHaveLength(sessions);
    expect(open).toHaveBeenLastCalledWith(tab.sessions()[0]!.id);
  }
});

test('the same rounds are saved a second time only when the user says so', async () => {
  const tab = importTab();
  // The file names differ and the rounds do not, so the repetition has to be recognised by the
  // velocities. The second save stores nothing and leaves the draft pending, which is why applying
  // it can raise the same question afterwards.
  for (const name of ['may.csv', 'may (1).csv']) {
    await tab.choose(name, shotView);
    await tab.importChronograph('garmin');
    tab.saveChronographImport();
  }
  expect(tab.sessions()).toHaveLength(1);
  const told = expect.stringMatching(/^These rounds are saved already: Range rifle \/ Match load · saved /);
  expect(tab.shown.at(-1)).toMatchObject({ title: 'Save these rounds again?', message: told });
  tab.confirmApply('apply_mean_velocity');
  expect(tab.shown.at(-1)).toMatchObject({ title: 'Save these rounds again?', message: told });
  tab.press('APPLY ANYWAY');
  expect(tab.sessions()).toHaveLength(2);
});

test('of one round alone, only the load can tell that it was misread', async () => {
  const tab = importTab();
  await tab.choose('one.csv', '#,Speed (FPS)\n1,1372.4');
  await tab.importChronograph('garmin');
  // Index 0 is the only round, and trying to leave it out does not get round the question. With no
  // other rounds to compare, the doubt is about 1372.4 fps against the load's 2700, not about a
  // misreading within the series.
  tab.countRound(0, false);
  tab.confirmApply('apply_mean_velocity');
  expect(tab.lastTitle()).toBe('Is this the velocity of this load?');
});

test('rounds of last May are fitted in their own air, not in that of today', async () => {
  const { environment, environmentProvenance } = createDefaultData();
  // The edit is given no time of its own, and its cold, dense air is not that of the rounds, which
  // the archive dates 1 May 2026 at 09:40.
  const winter = { temperatureC: -5, pressureHpa: 1030, windSpeedKmh: 0 };
  const today = applyManualEnvironmentEdit(environment, environmentProvenance, winter);
  const tab = importTab({ environment: today.environment, environmentProvenance: today.provenance });
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  const inWinter = tab.draft()!.apparentG7Fit!.fittedBcG7!;
  tab.confirmApply('apply_apparent_g7');
  expect(tab.shown.at(-1)).toMatchObject({
    title: 'Was this the air of the rounds?',
    message: expect.stringContaining(
      'fired on 01-05-2026 at 09:40; the fit took -5 °C and 1030 hPa, the air of',
    ),
  });
  tab.press('CANCEL');
  tab.saveChronographImport();
  tab.confirmApplySavedChronographCalibration(tab.sessions()[0]!.id, 'apparent_g7');
  expect(tab.lastTitle()).toBe('Was this the air of the rounds?');

  // The file chosen earlier is read again, giving a new draft, since the save used up the first
  // one. Entering the air of the day repeats the fit and brings it back to about 0.255, while the
  // winter air had moved it by more than 0.02.
  await tab.importChronograph('labradar');
  await tab.fitInAir({ ...tab.draft()!.apparentG7Atmosphere!, temperatureC: 24, pressureHpa: 900 });
  expect(tab.draft()!.apparentG7Fit!.fittedBcG7).toBeCloseTo(0.255, 2);
  expect(Math.abs(inWinter - 0.255)).toBeGreaterThan(0.02);
  tab.confirmApply('apply_apparent_g7');
  // These rounds were already saved above, so this apply is confirmed with APPLY ANYWAY, as for
  // any rounds saved before.
  tab.press('APPLY ANYWAY');
  expect(tab.lastTitle()).toBe('Apparent G7 applied');
  // Air entered for the fit belongs to the import alone; the environment of the document remains
  // the winter one.
  expect(tab.documents.latest().environment).toEqual(today.environment);
});

test('rounds of the morning are not fitted in the afternoon’s air unless their owner enters it', async () => {
  const { environment, environmentProvenance } = createDefaultData();
  const air = { temperatureC: 21, pressureHpa: 985, windSpeedKmh: 0 };
  // Months count from zero, so 4 is May. The time is built in local time, five and a half hours
  // after the rounds of 09:40: the same date is not enough for the air to count as theirs.
  const at = new Date(2026, 4, 1, 15, 10).toISOString();
  const afternoon = applyManualEnvironmentEdit(environment, environmentProvenance, air, at);
  const tab = importTab({
    environment: afternoon.environment,
    environmentProvenance: afternoon.provenance,
  });
  // A function and not a value, because each check needs the review of the document and draft as
  // they are at that moment.
  const review = () => importReview(tab.documents.latest(), tab.draft()!);
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  // Temperature and pressure are left empty for the owner to enter, and no G7 is offered until
  // then. Entering them through `fitInAir` lifts both conditions.
  expect(review()).toMatchObject({
    offersG7: false,
    airToEnter: { temperatureC: null, pressureHpa: null, windSpeedKmh: 0 },
  });
  expect(review().apparentG7.map(({ text }) => text)).toContainEqual(
    expect.stringMatching(/fired on 01-05-2026 at 09:40; .+, the air of 1 May.* at 15:10\.$/),
  );
  await tab.fitInAir({ ...tab.draft()!.apparentG7Atmosphere!, temperatureC: 12, pressureHpa: 990 });
  expect(review()).toMatchObject({ offersG7: true, airToEnter: null });
});

test('a cold day that was only tried out on the SOLUTION tab is not that of rounds of the same morning', async () => {
  const { environment, environmentProvenance } = createDefaultData();
  // Nine o'clock is only 40 minutes before the rounds, so closeness in time alone must not make
  // the tried temperature count as measured. Both file kinds are checked: the Garmin review shows
  // no temperature, and the LabRadar one asks for it.
  for (const hour of [9, 15]) {
    const at = new Date(2026, 4, 1, hour).toISOString();
    const tried = applyManualEnvironmentEdit(environment, environmentProvenance, { temperatureC: -12 }, at);
    const tab = importTab({ environment: tried.environment, environmentProvenance: tried.provenance });
    await tab.choose('shotview-session.csv');
    await tab.importChronograph('garmin');
    expect(importReview(tab.documents.latest(), tab.draft()!).temperatureC).toBeNull();
    await tab.choose('labradar-series.zip');
    await tab.importChronograph('labradar');
    expect(importReview(tab.documents.latest(), tab.draft()!).airToEnter).toMatchObject({
      temperatureC: null,
    });
  }
});

test('the velocity of other bullets than the load’s goes into it only when the owner says so', async () => {
  // The load gets 155 gr bullets while the file states 140 gr, so the weights disagree. The
  // velocity stays 2700 until the press, and then becomes the file's mean, within half a foot per
  // second of 2721.
  const tab = importTab({ loads: [{ ...exampleLoad, bulletWeightGrains: 155 }] });
  await tab.choose('shotview-session.csv');
  await tab.importChronograph('garmin');
  tab.confirmApply('apply_mean_velocity');
  expect(tab.shown.at(-1)).toMatchObject({
    title: 'Are these the bullets of this load?',
    message: expect.stringMatching(/^The file is of 140 gr bullets, and Match load has 155 gr\./),
  });
  expect(tab.load().muzzleVelocityFps).toBe(2700);
  tab.press('APPLY ANYWAY');
  expect(tab.load().muzzleVelocityFps).toBeCloseTo(2721, 0);
});

test('a session that the phone could not store stays pending', async () => {
  const tab = importTab();
  await tab.choose('shotview-session.csv');
  await tab.importChronograph('garmin');
  // Saves are refused only after the import, so the draft exists when storing fails. It must
  // survive for another attempt, and no notice may claim that the session was saved.
  tab.documents.refuseSaves(true);
  tab.saveChronographImport();
  expect(tab.draft()).not.toBeNull();
  expect(tab.shown).toEqual([]);
});

test('what was shot before its load went into the archive finds that, and no later load by itself', () => {
  // The cast lets a partial lifecycle pass the type check; the state and the time of archiving are
  // all that this case sets.
  const lifecycle = { state: 'archived', archivedAt: '2026-06-01T08:00:00.000Z' } as never;
  const old = { ...exampleLoad, id: 'old', name: 'Old load', lifecycle };
  const written = (firedOn: string) => {
    const tab = importTab({ loads: [exampleLoad, old] });
    tab.enterWritten({ velocities: '2600 2590 2610', firedOn });
    tab.reviewWritten();
    return tab;
  };
  // Rounds of 2 June were fired after the old load was archived on 1 June, so the current load is
  // the sole candidate and is taken without asking. Rounds of 1 May could belong to either, so no
  // target is set, and the archived load is listed last.
  expect(written('2026-06-02').draft()!.targetLoadId).toBe(exampleLoad.id);
  const tab = written('2026-05-01');
  expect(tab.draft()!.targetLoadId).toBeNull();
  const { destinations } = importReview(tab.documents.latest(), tab.draft()!);
  expect(destinations.at(-1)).toEqual({
    value: 'old',
    label: expect.stringMatching(/Old load .* in the archive$/),
  });
  // Choosing an archived load only asks at first, and the target stays empty. TAKE IT OUT makes it
  // the destination, so the session is then saved under it.
  tab.chooseLoad('old');
  expect(tab.draft()!.targetLoadId).toBeNull();
  tab.press('TAKE IT OUT');
  tab.saveChronographImport();
  expect(tab.sessions()).toMatchObject([{ loadId: 'old' }]);
});
