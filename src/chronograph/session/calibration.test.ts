/*
 * Drives apply and revert through an import tab, from choosing a sample file to pressing the
 * button of the question, and then checks the load, the session's log and the last message shown.
 * Each test builds a tab of its own with savedSession. The load starts at 2700 fps and the
 * LabRadar sample measures about 2711.778, so the two can be told apart after each step. The tests
 * of merging and of status texts also call mergeChronographSessionEvents and sessionCard directly,
 * on states taken from the tab.
 */
import { expect, test } from 'vitest';
import { loads } from '../../records/document-parts';
import { openVelocity } from '../../records/velocity/open-velocity';
import { importTab } from '../testing/import-tab';
import { activeChronographCalibrationEvents } from './calibration-events';
import type { EvidenceSession } from './evidence-session';
import { sessionCard } from './session-card';
import { mergeChronographSessionEvents } from './session-merge';

/** A tab with one saved session, of which nothing was applied yet. */
async function savedSession(name = 'labradar-report.csv') {
  const tab = importTab();
  await tab.choose(name);
  // The start of the file name picks the importer, so a name that doesn't begin with "labradar" is
  // imported as Garmin.
  await tab.importChronograph(name.startsWith('labradar') ? 'labradar' : 'garmin');
  tab.saveChronographImport();
  const { id } = tab.sessions()[0]!;
  // A function rather than a value, because each step puts a new session into the document and one
  // held from before would be out of date.
  const session = () => tab.sessions()[0]!;
  const active = () => activeChronographCalibrationEvents(session());
  return {
    ...tab,
    session,
    active,
    // Asks and confirms in one go. Where the apply is locked, no question comes up and the refusal
    // is still the last thing shown after the press.
    apply(metric: 'mean_v0' | 'apparent_g7' = 'mean_v0') {
      tab.confirmApplySavedChronographCalibration(id, metric);
      tab.press('APPLY');
    },
    // The default is worked out at each call, so it is the first apply active at that moment.
    revert(event = active()[0]!) {
      tab.confirmRevert(id, event);
      tab.press('REVERT');
    },
    // Replaces the whole list, which is enough because the tab has just this one session.
    edit(change: Partial<EvidenceSession>) {
      tab.documents.update((document) => ({
        ...document,
        chronographSessions: [{ ...session(), ...change }],
      }));
    },
  };
}

test('a value is applied once, reverted, and applied again; every step stays in the log', async () => {
  const tab = await savedSession();
  tab.apply();
  expect(tab.lastTitle()).toBe('Calibration applied');
  expect(tab.load().muzzleVelocityFps).toBeCloseTo(2711.778, 3);
  // The measured value is unchanged, so the question still comes up. The refusal comes from
  // applyChronographCalibration when it finds the first apply active and its value in the load,
  // hence "blocked" and not "locked".
  tab.apply();
  expect(tab.shown.at(-1)).toEqual({
    title: 'Apply blocked',
    message: 'This metric already has an active chronograph Apply event.',
  });
  tab.revert();
  expect(tab.lastTitle()).toBe('Calibration reverted');
  expect(tab.load().muzzleVelocityFps).toBe(2700);
  expect(tab.active()).toEqual([]);
  // The first apply was properly reverted, so no end event is added and this one gets number 3.
  tab.apply();
  expect(tab.session().calibrationEvents.map(({ type, sequence }) => [type, sequence])).toEqual([
    ['applied', 1],
    ['reverted', 2],
    ['applied', 3],
  ]);
  expect(tab.active()).toHaveLength(1);
});

test('a velocity that comes back is as old as it was, and still that of a former barrel', async () => {
  const tab = await savedSession();
  // The load's 2700 must be older than this for the last caution to appear, as it then belongs to
  // the former barrel.
  const until = '2026-01-03T12:00:00.000Z';
  tab.documents.update((document) => ({
    ...document,
    rifles: document.rifles.map((rifle) => ({
      ...rifle,
      formerBarrels: [
        { part: '', published: '', barrelLengthMm: rifle.barrelLengthMm + 100, until, isSaid: true },
      ],
    })),
  }));
  const caution = () => openVelocity(tab.load(), tab.documents.latest())?.text;
  expect(caution()).toMatch(/^Your session .* measured 2711\.8/);
  tab.apply();
  expect(caution()).toBeUndefined();
  // The revert is made now, but the velocity gets its former age back. With the time of the revert
  // it would seem to come from the present barrel, and the caution would be missing.
  tab.revert();
  expect(caution()).toMatch(/^The barrel was changed since this load got its/);
});

test('a load that was edited after an apply keeps its value', async () => {
  const tab = await savedSession();
  tab.apply();
  // Changes the load without logging an event, as an edit by hand does. The revert then compares
  // 2720 with the applied 2711.778 and leaves the load alone.
  tab.documents.update((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, muzzleVelocityFps: 2720 })),
  }));
  tab.revert();
  expect(tab.shown.at(-1)).toEqual({
    title: 'Revert blocked',
    message: expect.stringContaining('mean V0 of Match load has changed'),
  });
  expect(tab.load().muzzleVelocityFps).toBe(2720);
});

// Both are refused by applyEligibility, but on different paths: the LabRadar sample has no fit,
// while a Garmin session never offers a G7.
test.each([
  ['labradar-report.csv', 'apparent_g7', /the apparent-G7 fit is absent, blocked/],
  ['shotview-session.csv', 'apparent_g7', /this file has muzzle velocities only/],
] as const)('%s offers no %s', async (name, metric, message) => {
  const tab = await savedSession(name);
  tab.apply(metric);
  expect(tab.shown.at(-1)).toEqual({ title: 'Apply locked', message: expect.stringMatching(message) });
});

test('what changed behind the question is not applied', async () => {
  const tab = await savedSession();
  tab.confirmApplySavedChronographCalibration(tab.session().id, 'mean_v0');
  // The edit falls between question and press, so the attempt finds a session whose value isn't
  // the one that was shown.
  tab.edit({ meanFps: 2600 });
  tab.press('APPLY');
  expect(tab.shown.at(-1)?.message).toBe('The session or load changed before Apply.');
  expect(tab.load().muzzleVelocityFps).toBe(2700);
});

test('two phones’ logs become one, unless both can’t hold', async () => {
  const tab = await savedSession();
  // Three states of one log are kept: without events, with the apply, and with apply and revert.
  const saved = tab.session();
  tab.apply();
  const applied = tab.session();
  tab.revert();
  const reverted = tab.session();
  expect(mergeChronographSessionEvents(reverted, saved).calibrationEvents).toHaveLength(2);
  // The shorter log is the beginning of the longer one, so merging adds nothing and gives exactly
  // the longer session.
  expect(mergeChronographSessionEvents(applied, reverted)).toEqual(reverted);

  // The fingerprint covers the ID too, so it is cleared along with the change. Otherwise the merge
  // would stop at the mismatch and never reach the check for two active applies.
  const otherEvent = { ...applied.calibrationEvents[0]!, id: 'other', recordFingerprint: undefined };
  expect(() => mergeChronographSessionEvents(applied, { ...saved, calibrationEvents: [otherEvent] })).toThrow(
    /applied on two devices\. Revert it on one of them/,
  );
  // Here the ID stays and the content differs, which is a conflict within one event rather than
  // two applies of one metric.
  const changed = { ...applied.calibrationEvents[0]!, reason: 'Other', recordFingerprint: undefined };
  expect(() => mergeChronographSessionEvents(applied, { ...saved, calibrationEvents: [changed] })).toThrow(
    /conflicting immutable content on two devices/,
  );
});

test('rounds whose load got another powder since say so, before their velocity goes into it', async () => {
  const tab = await savedSession();
  const change = { powder: 'Kestrel', powderChargeGrains: 39 };
  const told = 'These rounds had 41 gr. Match load has 39 gr Kestrel now.';
  const ask = () => tab.confirmApplySavedChronographCalibration(tab.session().id, 'mean_v0');
  const status = () => sessionCard(tab.session(), tab.documents.latest()).status.map(({ text }) => text);
  expect(status()).not.toContain(told);
  // One second ahead, so that the edit is later than the saved session even if both happen within
  // the same millisecond.
  const updatedAt = new Date(Date.now() + 1000).toISOString();
  tab.documents.update((document) => ({
    ...document,
    loads: loads.edited!(document.loads, [{ ...tab.load(), ...change, updatedAt }]),
  }));
  expect(status()).toContain(told);
  // Only asks and doesn't press, since the refusal is shown in place of the question.
  ask();
  expect(tab.lastTitle()).toBe('This load was changed since');
  expect(tab.shown.at(-1)?.message).toContain(told);

  // From before recipes were kept.
  const old = { ...tab.session(), loadSaid: undefined, createdAt: '2001-01-01T12:00:00.000Z' };
  tab.documents.update((document) => ({ ...document, chronographSessions: [old] }));
  // Without the recipe kept with the session there is nothing to compare the load with, so the
  // status claims no difference and the apply is refused with a question instead.
  expect(status()).not.toContain(told);
  ask();
  expect(tab.lastTitle()).toBe('Was this load changed since?');
  expect(tab.shown.at(-1)?.message).toContain('what it had then is not known');
});
