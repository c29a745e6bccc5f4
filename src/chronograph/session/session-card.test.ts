/*
 * These tests draw the card of a saved chronograph session and check its wording, its buttons'
 * conditions and when it is drawn anew. Most of them run one path through the import tab: choose a
 * file, import it, save it, then pass the saved session and the latest document to sessionCard.
 * Changes are made either by updating the document or by spreading a session into an edited copy,
 * which sessionCard takes for another session. Applies and reverts go through the tab, so the
 * load, the session's log and the card are checked together.
 */
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { loadSaidThen } from '../../records/rounds/former-recipes';
import { importReview } from '../import/import-review';
import { importTab } from '../testing/import-tab';
import type { EvidenceSession } from './evidence-session';
import { sessionCard } from './session-card';

test('a card stays the same until something on it changes, and its report until that does', async () => {
  const tab = importTab();
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  // Session and document are read again at every call, so the identity checks below compare what
  // sessionCard returns for the state of that moment.
  const card = () => sessionCard(tab.sessions()[0]!, tab.documents.latest());
  const first = card();
  // The document becomes a new object here, but none of the parts that the card is drawn from is
  // replaced, so the kept card has to come back.
  tab.documents.update((document) => ({
    ...document,
    activeLoadId: 'load-1',
    deviceCaptures: [{ id: '1' }],
  }));
  expect(card()).toBe(first);

  // The loads array is a new one after this, which is enough for sessionCard to build the card
  // again, whatever field was changed.
  const changeLoad = (change: object) =>
    tab.documents.update((document) => ({ ...document, loads: [{ ...document.loads[0]!, ...change }] }));
  // The card is built anew for the notes, so the report can be the same object just because
  // labradarReportModelFromSession hands it out again.
  changeLoad({ notes: 'New lot' });
  expect(card().report).toBe(first.report);
  changeLoad({ name: 'New name' });
  expect(card().report?.loadName).toBe('New name');
});

test('a session tells its rifle, load and day, also when its load is put away', async () => {
  const tab = importTab();
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  const archived = { state: 'archived', archivedAt: '2026-06-01T08:00:00.000Z' };
  tab.documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, lifecycle: archived }) as unknown as typeof load),
  }));
  // The long fractions are what arithmetic on measured speeds leaves behind; the card has to tell
  // 2671.2 and 17.7.
  const edited = { ...tab.sessions()[0]!, meanFps: 2671.2111111111108, extremeSpreadFps: 17.699999999999818 };
  // Arrays must match in length here, so the empty object asks for a second line of figures
  // without saying what is in it.
  expect(sessionCard(edited, tab.documents.latest())).toMatchObject({
    title: 'LABRADAR | 2671.2 fps',
    setup: 'Range rifle / Match load · fired 2026-01-05 or 2026-05-01',
    figures: [{ text: expect.stringContaining('ES 17.7 fps') }, {}],
    linkCandidates: [],
    report: { rifleName: 'Range rifle', loadName: 'Match load' },
  });

  // The temperature has to end the setup text, behind the days. The pattern's \s also accepts a
  // no-break space before the unit.
  const onColdDay = { ...edited, facts: { ...edited.facts!, temperatureC: -5 } };
  expect(sessionCard(onColdDay, tab.documents.latest()).setup).toMatch(/ 2026-05-01, at -5\s°C$/);

  // The rifle leaves the list and stays as a former record under its kind and ID. The load still
  // holds the rifle's ID, and the name is found by it.
  const { rifleId } = tab.documents.latest().loads[0]!;
  const deleted = { id: `rifle:${rifleId}`, name: 'Range rifle', editedAt: '', updatedAt: '' };
  tab.documents.update((document) => ({ ...document, rifles: [], formerRecords: [deleted] }));
  expect(sessionCard(edited, tab.documents.latest())).toMatchObject({
    status: expect.arrayContaining([
      { tone: 'quiet', text: expect.stringContaining('rifle Range rifle (deleted) ·') },
    ]),
    report: { rifleName: 'Range rifle (deleted)' },
  });
});

test('the history tells sessions of namesakes apart', async () => {
  // Both rifles have the same name and all three loads do too. The second load differs from the
  // first by its charge, the third by its rifle, so each needs another word to be told apart.
  const twin = { ...exampleRifle, id: 'rifle-2', zeroDistanceM: 200 };
  const loads = [
    exampleLoad,
    { ...exampleLoad, id: 'load-2', powderChargeGrains: 42.3 },
    { ...exampleLoad, id: 'load-3', rifleId: 'rifle-2' },
  ];
  const tab = importTab({ rifles: [exampleRifle, twin], loads });
  await tab.choose('labradar-report.csv');
  await tab.importChronograph('labradar');
  tab.chooseLoad('load-1');
  tab.saveChronographImport();
  const [session] = tab.sessions();
  const cards = loads.map((load) => {
    const { id: loadId, rifleId } = load;
    // The rifle in the scope goes before the load's own in setupOf, so it has to change along with
    // the load ID.
    const evidenceScope = { ...session!.evidenceScope!, rifleId, loadId };
    const own = { ...session!, loadId, evidenceScope, loadSaid: loadSaidThen(load) };
    return sessionCard(own, tab.documents.latest());
  });
  // The part behind the first dot is the time of firing, which is alike for all three and left out
  // of the comparison.
  expect(cards.map(({ setup }) => setup.replaceAll('\u00a0', ' ').split(' · ')[0])).toEqual([
    'Range rifle (zero 100 m) / Match load (41 gr)',
    'Range rifle (zero 100 m) / Match load (42.3 gr)',
    'Range rifle (zero 200 m) / Match load',
  ]);
  // The report gets its load name by another way than the setup text, so that its names differ is
  // checked separately.
  expect(new Set(cards.map(({ report }) => report?.loadName)).size).toBe(3);
});

test('what a chronograph noted of a session stands beside its rounds, before and after it is saved', async () => {
  const tab = importTab();
  await tab.choose('shotview-session.csv');
  await tab.importChronograph('garmin');
  const note = expect.objectContaining({ text: 'SESSION NOTE: Sample session, 8 rounds' });
  expect(importReview(tab.documents.latest(), tab.draft()!).source).toContainEqual(note);
  tab.saveChronographImport();
  expect(sessionCard(tab.sessions()[0]!, tab.documents.latest()).garmin?.lines).toContainEqual(note);
});

test('says what of a session is in its load, by the applies in force', async () => {
  const tab = importTab();
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  // The spread makes a new session object at every call, so these cards are never taken from the
  // kept ones.
  const card = (change: Partial<EvidenceSession> = {}) =>
    sessionCard({ ...tab.sessions()[0]!, ...change }, tab.documents.latest());
  // The scope line always comes first in the status and is dropped, so index 0 is the first line
  // about the load.
  const status = (change?: Partial<EvidenceSession>) =>
    card(change)
      .status.slice(1)
      .map(({ text }) => text);
  const { id } = tab.sessions()[0]!;
  const fitted = tab.sessions()[0]!.estimatedBcG7!.toFixed(4);

  expect(card()).toMatchObject({
    title: 'LABRADAR | 2711.8 fps',
    meta: 'labradar-series.zip | 9 accepted | 1 ignored',
    report: { rifleName: 'Range rifle', evidenceScope: { loadId: 'load-1' } },
  });
  // Without its first velocity the session has 8 accepted instead of 9, and the missing one must
  // be counted as ignored: 2 instead of 1.
  const [, ...counting] = tab.sessions()[0]!.acceptedVelocitiesFps!;
  expect(card({ acceptedVelocitiesFps: counting }).meta).toMatch(/8 accepted \| 2 ignored$/);
  const retained = `Apparent G7 evidence retained · QUALIFIED · ${fitted}`;
  expect(status()).toEqual(['RECORD ONLY — calculator inputs unchanged', retained]);

  expect(card().isMeanV0Open).toBe(true);
  tab.confirmApplySavedChronographCalibration(id, 'mean_v0');
  tab.press('APPLY');
  expect(card().isMeanV0Open).toBe(false);
  expect(status()).toEqual(['V0 APPLIED: 2700 → 2711.8 fps', retained]);
  // The line of the applied G7 takes the place of the retained evidence, so it is found at index
  // 1.
  tab.confirmApplySavedChronographCalibration(id, 'apparent_g7');
  tab.press('APPLY');
  expect(status()[1]).toMatch(`G7 APPLIED: 0.3000 → ${fitted} · evidence g7-fit-`);
  // The list is read once before the loop, so reverting the first event doesn't shorten what is
  // still to be walked.
  for (const event of card().activeEvents) {
    tab.confirmRevert(id, event);
    tab.press('REVERT');
  }
  expect(status()).toEqual(['RECORD ONLY — calculator inputs unchanged', retained]);

  // Without events the older field speaks. Its 2700 is what the load has again after the reverts,
  // so it is told as applied.
  const older = { calibrationEvents: [], appliedVelocity: { previousFps: 2650, appliedFps: 2700 } };
  expect(status(older)[0]).toBe('V0 APPLIED: 2650 → 2700 fps');

  // The load now names the session as the source of its velocity although no apply is in force, as
  // when the mean is taken over in the load's form.
  tab.documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({
      ...{ ...load, muzzleVelocityFps: 2711.8 },
      velocityOfShots: { fps: 2711.8, sessionId: id },
    })),
  }));
  expect(status()[0]).toBe('Match load has its 2711.8 fps from these rounds.');
});

test('a copy that hasn’t heard of a revert calls nothing applied that solutions don’t use, and can be applied anew', async () => {
  const tab = importTab();
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  const [{ id }] = tab.sessions() as [EvidenceSession];
  const card = () => sessionCard(tab.sessions()[0]!, tab.documents.latest());
  const apply = () => {
    tab.confirmApplySavedChronographCalibration(id, 'mean_v0');
    tab.press('APPLY');
  };
  apply();
  // This copy knows of the apply but not of the revert that follows. Putting it back leaves the
  // load at 2700 while the session's log still says 2711.8.
  const [older] = tab.sessions();
  tab.confirmRevert(id, card().activeEvents[0]!);
  tab.press('REVERT');
  tab.documents.update((document) => ({ ...document, chronographSessions: [older!] }));
  expect(card().activeEvents).toEqual([]);
  expect(card().status[1]!.text).toBe('2711.8 fps was applied once. Match load has 2700 fps now.');

  apply();
  expect(card().status[1]!.text).toBe('V0 APPLIED: 2700 → 2711.8 fps');
  expect(card().activeEvents).toHaveLength(1);
  // The copy put back held one apply. The log must end with a revert between the two applies, so
  // that just the last is in force.
  expect(tab.sessions()[0]!.calibrationEvents.map(({ type }) => type)).toEqual([
    'applied',
    'reverted',
    'applied',
  ]);
});

test('a fit that gave no G7 was not fitted in other air either', async () => {
  const tab = importTab();
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  const session = tab.sessions()[0]!;
  // Both cases say that the air wasn't that of the rounds; they differ in whether a G7 came out,
  // which decides between BLOCKED and FITTED IN OTHER AIR.
  const told = (fittedBcG7: number | null) => {
    const fit = session.apparentG7FitEvidence!;
    const result = { ...fit.result, status: 'blocked' as const, fittedBcG7 };
    const airOrigin = { isOfRounds: false, foundAt: '' };
    const edited = {
      ...session,
      estimatedBcG7: fittedBcG7,
      apparentG7FitEvidence: { ...fit, airOrigin, result },
    };
    const { figures, status } = sessionCard(edited, tab.documents.latest());
    return [figures[0]!.text.split(' | ').at(-1), status.at(-1)!.text];
  };
  expect(told(null)).toEqual(['G7 not fitted', 'Apparent G7 evidence retained · BLOCKED']);
  expect(told(0.25)).toEqual(['G7 0.25', 'Apparent G7 evidence retained · FITTED IN OTHER AIR · 0.2500']);
});

test('says once which other charges the notes of its shots tell of, before and after it is saved', async () => {
  const load = { ...exampleLoad, powderChargeGrains: 42 };
  const tab = importTab({ loads: [load] });
  // The speeds run from 2700 to 2730. The charge of 46 stands at two shots, to show that it is
  // still told once.
  const shots = [41, 42, 46, 46].map((grains, i) => `${i + 1},27${i}0,${grains}.0 gr`);
  await tab.choose('shotview.csv', ['#,Speed (FPS),Shot Notes', ...shots].join('\n'));
  await tab.importChronograph('garmin');
  const told = `“46 gr” is written in the file, and ${load.name} has 42 gr.`;
  const review = importReview(tab.documents.latest(), tab.draft()!);
  expect(review.destination.at(-1)?.text).toBe(told);
  tab.saveChronographImport();
  const [session] = tab.sessions();
  // Here the charge stands in the file name as well and the facts are taken off, which must not
  // make a second line or lose the first.
  const renamed = { ...session!, facts: undefined, fileName: 'Ladder 46 gr' };
  for (const each of [session!, renamed]) {
    const { status } = sessionCard(each, tab.documents.latest());
    expect(status.filter(({ text }) => text === told)).toHaveLength(1);
  }
});
