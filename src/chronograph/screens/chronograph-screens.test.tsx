/*
 * Drives the whole IMPORT tab as a shooter would, from picking a sample file or typing velocities
 * to saving, applying and reverting. Every test opens its own app on scratch databases, presses
 * buttons by their labels, answers dialogs through the device and then looks at the screen, the
 * dialogs shown or the latest document. The labels are thus part of what is tested: rewording one
 * breaks the tests that press it.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import { velocityGap } from '../../records/velocity/measured-velocity';
import { measuredAtC } from '../../records/velocity/measured-warmth';
import { resolveLoadProfileProvenance } from '../../records/velocity/provenance';
import { renderIn } from '../../testing/render-in';
import { scratchDatabases } from '../../testing/scratch-databases';
import { signedInApp } from '../../testing/signed-in-app';
import { ChronographImport } from './ChronographImport';

const SAMPLES = join(__dirname, '../../../samples');

/** The IMPORT tab of a shooter with one load, on a still day; the picker gives the sample that is chosen. */
function openTab(databases = scratchDatabases()) {
  // The default environment is kept but for the wind, which is set to 2 km/h.
  const { environment } = createDefaultData();
  const device = signedInApp(
    {
      rifles: [exampleRifle],
      loads: [exampleLoad],
      environment: { ...environment, windSpeedKmh: 2 },
    },
    { databases },
  );
  const { files } = device.platform;
  // Shared by pick and the picker below: pick sets it before it presses the button, as the picker
  // reads it only when the app asks for a file.
  let chosen = '';
  device.platform.documentPicker = {
    async pick() {
      const uri = `file:///cache/${chosen}`;
      // The sample is copied into the test platform's own files, so the app reads it by its uri
      // like any picked document.
      await files.writeBytes(uri, readFileSync(join(SAMPLES, chosen)));
      return [{ uri, name: chosen, mediaType: null, size: null }];
    },
  };
  const { unmount } = renderIn(device.core, <ChronographImport />);
  return {
    ...device,
    /** The app ends and is opened again. */
    restart() {
      // The app goes to the background before it is unmounted, as on a real device. The next tab
      // gets the same databases, which is how earlier work can reach it.
      device.setAppState('background');
      unmount();
      return openTab(databases);
    },
    async pick(sample: string, source: string) {
      chosen = sample;
      press(source);
      // Reading a file is asynchronous, so pick ends only when the review is on screen. Without
      // this wait the next press could come too early.
      await screen.findByText('SOURCE + INTEGRITY REVIEW');
    },
    // An answer changes state outside of fireEvent, so it needs its own act for the screen to be
    // up to date afterwards.
    answer: (label: string) => act(() => device.answer(label)),
  };
}

/**
 * getByRole throws unless exactly one button matches, so a bare call to button or press is a check
 * in itself.
 */
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const press = (name: string | RegExp) => fireEvent.click(button(name));
/**
 * Reads aria-disabled. A missing button throws here and is not taken for an enabled one.
 */
const isDisabled = (name: string) => button(name).getAttribute('aria-disabled') === 'true';
const type = (label: RegExp, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
const LABRADAR = 'IMPORT LEGACY REPORT/TRACK ZIP / CSV';

test('a LabRadar file is reviewed, saved, applied and reverted', async () => {
  const { pick, answer, shown } = openTab();
  screen.getByText('No chronograph sessions have been accepted yet.');
  await pick('labradar-series.zip', LABRADAR);
  screen.getByText('10 PHYSICAL ROUNDS · 10/10 DOWNRANGE TRACKS JOINED');
  // The apply actions need a handler for them, and the review of an unsaved file shows none.
  expect(screen.queryByText('SEPARATE EXPLICIT APPLY ACTIONS')).toBeNull();

  press('SAVE SESSION — RECORD ONLY');
  expect(screen.queryByText('SOURCE + INTEGRITY REVIEW')).toBeNull();
  screen.getByText('RECORD ONLY — calculator inputs unchanged');

  press(/OPEN FULL REPORT/);
  press('APPLY REVIEWED MEAN V0');
  answer('APPLY');
  screen.getByText('V0 APPLIED: 2700 → 2711.8 fps');
  // The same button now has its active label and is disabled, while the G7 beside it can still be
  // applied: each metric is judged by itself.
  expect(isDisabled('MEAN V0 ACTIVE')).toBe(true);
  expect(isDisabled('APPLY QUALIFIED APPARENT G7')).toBe(false);
  press('REVERT THIS CALIBRATION');
  answer('REVERT');
  expect(shown.at(-1)?.title).toBe('Calibration reverted');
  // After the revert no event is in force for the metric, so the first label is back and can be
  // pressed again.
  expect(isDisabled('APPLY REVIEWED MEAN V0')).toBe(false);
});

test('the air of a fit can be corrected as often as it takes', async () => {
  const { pick } = openTab();
  await pick('labradar-series.zip', LABRADAR);
  const enter = (label: RegExp, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  enter(/temperature/i, '42');
  enter(/pressure/i, '900');
  press('FIT IN THIS AIR');
  await screen.findByText(/^Fit atmosphere: 42 °C/);
  // Once fitted, the fields fold away behind this button, so it has to be pressed before a
  // temperature can be entered again.
  press('CORRECT THIS AIR');
  enter(/temperature/i, '24');
  press('FIT IN THIS AIR');
  await screen.findByText(/^Fit atmosphere: 24 °C/);
});

test('how warm it was when rounds were fired is kept with them, also where nothing is fitted', async () => {
  const { core, pick } = openTab();
  await pick('labradar-series.zip', LABRADAR);
  type(/temperature/i, '12');
  // No fit is started here: the 12 °C gets from the field into the facts of the session by saving
  // alone.
  press('SAVE SESSION — RECORD ONLY');
  expect(core.documents.latest().chronographSessions[0]).toMatchObject({ facts: { temperatureC: 12 } });
});

test.each([
  ['labradar-series.zip', LABRADAR],
  ['shotview-session.csv', 'IMPORT GARMIN CSV'],
])(
  'no session of %s is saved or applied while what was typed of its air can’t be read',
  async (...picked) => {
    const { core, pick, shown } = openTab();
    await pick(...picked);
    type(/^Temperature/, 'ca 5 degrees');
    press('APPLY MEAN V0 TO THIS LOAD');
    press('SAVE SESSION — RECORD ONLY');
    // Both presses are stopped before any dialog opens; the reason stands at the field. As soon as
    // the text is a plain 5, the same save goes through.
    expect(shown).toEqual([]);
    expect(core.documents.latest().chronographSessions).toEqual([]);
    screen.getByText('Temperature must be a number in °C.');
    type(/^Temperature/, '5');
    press('SAVE SESSION — RECORD ONLY');
    expect(core.documents.latest().chronographSessions).toMatchObject([{ facts: { temperatureC: 5 } }]);
  },
);

test('air that was entered after the fit leaves with the import only when its owner says so', async () => {
  const { core, pick, answer, shown } = openTab();
  await pick('labradar-series.zip', LABRADAR);
  type(/^Pressure/, '950');
  press('SAVE SESSION — RECORD ONLY');
  // The 950 was typed but never fitted, so saving asks first. The session count stays at zero
  // until the answer and is one after it.
  expect(shown.at(-1)?.message).toMatch(/^The G7 isn’t fitted yet with the pressure that you entered/);
  expect(core.documents.latest().chronographSessions).toEqual([]);
  answer('LEAVE IT OUT');
  expect(core.documents.latest().chronographSessions).toHaveLength(1);
});

test('the report shows its tables and graphs, and long traces by the page', async () => {
  const { pick } = openTab();
  await pick('labradar-series.zip', LABRADAR);
  screen.getByText('VELOCITY VS DISTANCE · mean of available physical rounds · fps');
  press(/SHOW FIT/);
  screen.getByText(/^QUALIFIED · fitted G7 0\.25/);
  // With 210 rows in pages of 100, the pages are 1–100, 101–200 and 201–210. Two steps forward
  // reach the last, which holds ten rows.
  press(/SHOW RAW TRACK TRACE \(210\)/);
  expect(isDisabled('PREVIOUS 100')).toBe(true);
  press('NEXT 100');
  press('NEXT 100');
  screen.getByText('Rows 201–210 of 210. Nothing is truncated in PDF/XLSX.');
  expect(isDisabled('NEXT 100')).toBe(true);
});

test('one export at a time; a failed one says why and leaves the report open', async () => {
  const { pick, shown } = openTab();
  await pick('labradar-series.zip', LABRADAR);
  press('SHARE PDF');
  // The pressed button reads CREATING… while it works, and all three are locked meanwhile. Its old
  // label coming back is the sign that the export has ended.
  expect(['PRINT A4 PDF', 'CREATING…', 'SHARE REAL XLSX'].map(isDisabled)).toEqual([true, true, true]);
  await screen.findByRole('button', { name: 'SHARE PDF' });
  // The list has to match in length too, so exactly one dialog may have been shown.
  expect(shown).toMatchObject([{ title: 'Chronograph report failed' }]);
});

test('a Garmin session keeps its rounds, and its mean can be applied once', async () => {
  const { core, pick, answer } = openTab();
  await pick('shotview-session.csv', 'IMPORT GARMIN CSV');
  screen.getByText('COMPLETE GARMIN ROUND TABLE');
  screen.getByText(/^PHYSICAL ROUNDS INCLUDED: 2730\.6, 2728\.7,/);
  type(/^Temperature/, '7');
  press('SAVE SESSION — RECORD ONLY');
  screen.getByText('#5 · 2713.9 fps · Pulled low, left');
  press('APPLY REVIEWED GARMIN MEAN V0');
  answer('APPLY');
  const document = core.documents.latest();
  // The temperature typed before the save is found again through the load, once the mean of that
  // session is applied to it.
  expect(measuredAtC(document.loads[0]!, document)).toBe(7);
  press('REVERT APPLIED GARMIN V0');
  answer('REVERT');
  button('APPLY REVIEWED GARMIN MEAN V0');
});

test('velocities that were written down by hand make a load’s own a measured one, once their day is told', () => {
  const { core, shown } = openTab();
  // Reads the latest document at every call, as a document fetched once would not show the later
  // save.
  const gap = () => {
    const document = core.documents.latest();
    return velocityGap(document.loads[0]!, document, document.rifles[0]);
  };
  press('ENTER VELOCITIES');
  type(/^Velocities/, '2695 2705, 2400 2701');
  press('REVIEW VELOCITIES');
  // Without a day the review is refused and the form stays, so the velocities can be typed anew,
  // this time without the 2400.
  screen.getByText(/^Enter the day on which they were shot/);
  type(/^Date shot/, '12 June 2019');
  type(/^Velocities/, '2695 2705 2701');
  type(/^Temperature/, '18');
  // Whoever chooses another unit meanwhile has typed no other velocities.
  act(() => core.documents.changeSettings({ velocityUnit: 'mps' }));
  expect(screen.getByLabelText(/^Velocities/)).toHaveProperty('value', '2695 2705 2701 fps');
  press('REVIEW VELOCITIES');
  expect(screen.queryByText('APPLY MEAN V0 TO THIS LOAD')).toBeNull();
  // A review writes nothing into the document; only the save closes the gap. The mean of 2695,
  // 2705 and 2701 is about 2700.3, which agrees with the load's 2700, so nothing has to be
  // applied.
  expect(gap()).toBe('never measured');
  press('SAVE SESSION — RECORD ONLY');
  expect(shown.at(-1)?.title).toBe('Session saved');
  expect(gap()).toBeUndefined();
  const document = core.documents.latest();
  const { muzzleVelocity } = resolveLoadProfileProvenance(document.loads[0]!, document, document.rifles[0]);
  expect(muzzleVelocity.badge).toBe('MEASURED · MANUAL CHRONOGRAPH · Written by hand');
  screen.getByText(/fired 2019-06-12/);
  // Nobody is told to measure it again for want of that.
  expect(measuredAtC(document.loads[0]!, document)).toBe(18);
});

test('what was typed in place of a file is kept until its owner saves or discards it', async () => {
  const tab = openTab();
  press('ENTER VELOCITIES');
  type(/^Velocities/, '2695 2705 2400 2701');
  type(/^Date shot/, '12 June 2019');
  press('REVIEW VELOCITIES');
  press(/^Keep 2695/);
  // Round 3 is the 2400, which is left out of the set from here on.
  press(/^#3 /);
  screen.getByText('Fired 2019-06-12');
  // A second set can't take its place.
  expect(screen.queryByRole('button', { name: 'ENTER VELOCITIES' })).toBeNull();

  const { pick, answer, core } = tab.restart();
  // The review is there again after the restart, with its date, though nothing had been saved as a
  // session.
  screen.getByText('Fired 2019-06-12');
  press('CORRECT DATE OR VELOCITIES');
  type(/^Date shot/, '12 July 2019');
  // What was called right isn't asked about again.
  press('REVIEW VELOCITIES');
  screen.getByText('Fired 2019-07-12');
  press('CORRECT DATE OR VELOCITIES');
  // The new 2698 stands in front, so the 2400 moves from place 3 to place 4. That it was left out
  // has to move along with it.
  type(/^Velocities/, '2698 2695 2705 2400 2701');
  // A file takes its place in the review only.
  await pick('shotview-session.csv', 'IMPORT GARMIN CSV');
  // Changing a round of the Garmin file makes the next review ask before it replaces that file.
  // KEEP IT leaves the file in place, and the typed set goes on waiting.
  press(/^#2 /);
  press('REVIEW VELOCITIES');
  answer('KEEP IT');
  screen.getByText('COMPLETE GARMIN ROUND TABLE');
  press('SAVE SESSION — RECORD ONLY');
  press('REVIEW VELOCITIES');
  // The decision followed the velocity to its new place and also outlasted the file that was
  // reviewed in between.
  button(/^#4 .* LEFT OUT$/);
  press('DISCARD');
  answer('KEEP EDITING');
  press('SAVE SESSION — RECORD ONLY');
  // The Garmin session was saved before, so index 0 being this one shows that the newest comes
  // first. Four of the five velocities are accepted.
  expect(core.documents.latest().chronographSessions[0]).toMatchObject({
    capturedAt: '2019-07-12',
    acceptedVelocitiesFps: [2698, 2695, 2705, 2701],
  });
  button('ENTER VELOCITIES');
});

// A single velocity is its own mean. 2760 is about 2 % above 2700, and the dialog offers to enter
// it in the load. 2950 is 250 above, about 9 %, and there the message warns and no button label is
// expected at all.
test.each([
  ['2760', /enter that in the load\.$/, 'ENTER 2760 fps'],
  ['2950', /9 % faster.* may hold too much\. See what is in the rest of the box/, undefined],
])('a mean of %s fps for a load of 2700 fps', (fps, message, offered) => {
  const { shown } = openTab();
  press('ENTER VELOCITIES');
  type(/^Velocities/, fps);
  type(/^Date shot/, '12 June 2019');
  press('REVIEW VELOCITIES');
  press('SAVE SESSION — RECORD ONLY');
  expect(shown.at(-1)?.message).toMatch(message);
  expect(shown.at(-1)?.buttons?.at(-1)?.label).toBe(offered);
});
