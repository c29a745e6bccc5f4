/*
 * Drives the whole solution tab as a shooter would, by labels, buttons and typed text, on an app
 * whose network, speech and position are stand-alone fakes. `openTab` builds that app. What it
 * tells is then read in four places: the screen, `said` for speech, `shown` for dialogs, and
 * `core.documents` for what is stored. Tests about earlier results first let `createShooter` fire
 * and enter them, and hand its ledger to the tab. Clicks are mostly compared with the solution or
 * the speech instead of fixed numbers. Where a test moves the system clock, it puts it back at its
 * end.
 */
import { act, fireEvent, screen, within } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { applyManualEnvironmentEdit } from '../../ballistics/environment/provenance';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createCalibration } from '../../calibration/calibration';
import { joinCalibrationLedgers } from '../../calibration/ledger/ledger-merge';
import { listPendingObservationShots } from '../../calibration/ledger/shot-results';
import { rangeDayView } from '../../calibration/range-day/controls';
import { entriesOf } from '../../calibration/shots/entry/correction';
import { otherLoads } from '../../calibration/shots/entry/named-load';
import { createResultRequests } from '../../calibration/shots/entry/result-requests';
import { saveShotResult } from '../../calibration/shots/entry/save-result';
import { flightLedger } from '../../calibration/shots/flight-ledger';
import { withMissStanding } from '../../calibration/shots/zero/word-on-zero';
import { MEASURED } from '../../calibration/testing/measured-entries';
import { createShooter, taken } from '../../calibration/testing/outing';
import { createDefaultData } from '../../document/defaults';
import type { DocumentSettings, LocalData } from '../../document/local-data';
import type { Platform } from '../../platform/platform';
import type { Position } from '../../platform/position';
import type { Speech } from '../../platform/speech';
import { withCompared } from '../../records/charges/load-notices';
import { createFormRequests } from '../../records/form-requests';
import type { LoadProfile } from '../../records/record-types';
import { sightOf } from '../../records/rifle/sight';
import { createRunBoxes } from '../../reloading/book/rounds-at-hand';
import { listReadLater } from '../../shared/read-later';
import { localDateOnly, nowIso } from '../../shared/times';
import { withPrintedTargets } from '../../targets/photos/printed-targets';
import { createTargetPhotoTargetLink } from '../../targets/photos/target-link';
import { createTargetPhotos } from '../../targets/photos/target-photos';
import { createTargets, newSheet } from '../../targets/targets';
import { renderIn } from '../../testing/render-in';
import { scratchDatabases } from '../../testing/scratch-databases';
import { signedInApp } from '../../testing/signed-in-app';
import { inLevelWind, spinDrift } from '../beside-clicks';
import { createSolution } from '../solution';
import { SolutionTab } from './SolutionTab';

/**
 * Each rifle has one load, so choosing the second rifle leaves no choice of load. Several tests
 * rely on that, and add a third load where they need a choice.
 */
const PAIR = {
  rifles: [exampleRifle, { ...exampleRifle, id: 'rifle-2', name: 'Old rifle' }],
  loads: [exampleLoad, { ...exampleLoad, id: 'load-2', rifleId: 'rifle-2', name: 'Old load' }],
  activeRifleId: 'rifle-1',
  activeLoadId: 'load-1',
};

/**
 * Differs from the conditions that a new document starts with, so a test can tell what was filled
 * in. Wind from 90 degrees becomes 3 o'clock while the azimuth is 0.
 */
const weather = {
  temperatureC: 17,
  humidityPct: 41,
  pressureHpa: 861,
  windSpeedKmh: 20,
  windDirectionDegreesFrom: 90,
};

/** The tab on a phone that finds its position and speaks; `said` is what the shooter hears. */
function openTab(record: Partial<LocalData> = PAIR, phone: Partial<Platform> = {}) {
  // Filled in the order of speaking, so `said[0]` is the first announcement and `said.at(-1)` the
  // latest.
  const said: string[] = [];
  const speech: Speech = {
    voices: async () => [],
    // Reports its end at once. The app then has no speech to wait for, and a press is over as soon
    // as its promises are.
    speak(text, { onDone }) {
      said.push(text);
      onDone?.();
    },
    stop: async () => {},
  };
  // Serves both for looking up the permission and for asking, so no test of this file is stopped
  // by a refusal unless it brings its own position.
  const granted = async () => ({ granted: true, canAskAgain: true });
  const position: Position = {
    servicesEnabled: async () => true,
    permission: granted,
    requestPermission: granted,
    // `app` is declared further down. That works because this runs only when a position is asked
    // for, and by then the app exists. The time is that of the app's own clock, which `time.pass`
    // moves.
    fix: async () => ({
      latitude: -29.7,
      longitude: 21,
      altitude: null,
      accuracy: 8,
      altitudeAccuracy: null,
      timestampMs: app.time.nowMs(),
      mocked: false,
    }),
  };
  // The same weather answers whatever address is asked. A new Response is made for each request,
  // as a body can be read only once.
  const http = async () => new Response(JSON.stringify(weather));
  // `phone` comes last, so what a test passes replaces the fakes above. Passing the same databases
  // twice is how a restart is played.
  const app = signedInApp(record, { http, speech, position, ...phone });
  return { ...app, said, tab: renderIn(app.core, <SolutionTab />) };
}

/**
 * Throws if no button or more than one has that name, so finding it is already a check.
 */
const button = (name: string | RegExp) => screen.getByRole('button', { name });
/** Presses it and lets what that starts come to its end. */
const press = (name: string | RegExp) =>
  act(async () => {
    // A real timeout of zero lets pending promises settle, inside `act`, so that React has drawn
    // the outcome before the test goes on. Tests that fake the clock fake Date alone, because a
    // faked setTimeout would leave this waiting.
    fireEvent.click(button(name));
    await new Promise((resolve) => setTimeout(resolve));
  });
/** With the clicks of the solution, unless others were typed. */
const shoot = async () => press(screen.getAllByRole('button', { name: /^I USED/ })[0]!.textContent!);

/**
 * Puts the whole text in at once and leaves the field. Where keys matter one by one, a test calls
 * this with a growing text or fires the changes itself.
 */
function type(label: string, text: string) {
  const field = screen.getByLabelText(label);
  fireEvent.focus(field);
  fireEvent.change(field, { target: { value: text } });
  fireEvent.blur(field);
}

/**
 * Texts of neighbouring elements are joined without a space, so it reads like "ELEVATION
 * CLICKS52UP", with further numbers following directly.
 */
const clicks = () => screen.getByText('ELEVATION CLICKS').parentElement?.textContent;

// Follows one solution from entry to speech and on to its ageing. A comma is typed as the decimal
// sign of the wind speed and comes back as 12.5 in the summary.
test('conditions in, clicks out, read aloud; other conditions make the clicks previous ones', async () => {
  const { said, time } = openTab();
  await press(/Range conditions/);
  type('Target distance', '450');
  type('Wind speed', '12,5');
  type('Wind from clock', '3');
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('450 M FIRING SOLUTION');
  // The expected clicks are taken from the spoken sentence and then looked for on screen, which
  // ties the two together without fixing a number. If nothing was said, both stay undefined and
  // the next line fails.
  const [, elevation, wind] = /(\d+) clicks up\. .*: (\d+) clicks right/.exec(said[0] ?? '') ?? [];
  expect(clicks()).toBe(`ELEVATION CLICKS${elevation}UP`);
  screen.getByText(wind ?? '');
  screen.getByText('CURRENT');
  // Less than a minute still reads as "just now". The later steps pass in separate calls, so that
  // the view is drawn in between and sets its next timer.
  act(() => time.pass(50_000));
  screen.getByText(/ · just now$/);
  for (const passedMs of [3 * 60_000, 60_000]) act(() => time.pass(passedMs));
  screen.getByText(/ min ago$/);

  // It stays as the shooter left it.
  button(/^Hide Range conditions. 450 m · 24 °C · 12.5 km\/h from 3 o'clock/);
  // One changed condition makes the clicks previous ones: the announcing button is disabled, while
  // the dial keeps its value.
  type('Temperature', '-4');
  screen.getByText(/environment inputs changed\. Recalculate before using these clicks/);
  expect(button('RECALCULATE TO ANNOUNCE')).toHaveProperty('ariaDisabled', 'true');
  expect(screen.getByLabelText('Actual wind dial')).toHaveProperty('value', wind);
  // Typing the former value again makes the same solution valid once more. No new calculation is
  // needed, and the same words are said again.
  type('Temperature', '24');
  await press('ANNOUNCE CLICKS AGAIN');
  expect(said[1]).toBe(said[0]);
});

// 700 yards are 640.08 m, hence the 640 m in brackets. The hold has MOA first, as the example
// scope clicks in MOA, and the chosen mil follows in brackets.
test('whoever chose yards reads them first, and the hold without opening anything', async () => {
  const settings = { ...createDefaultData().settings, distanceUnit: 'yd', angularUnit: 'mil' } as const;
  openTab({ ...PAIR, settings });
  await press(/Range conditions/);
  type('Target distance', '700');
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('700 YD FIRING SOLUTION (640 m)');
  screen.getByText(/^Or leave both turrets at zero, and hold [\d.]+.MOA \([\d.]+.MIL\).up/);
});

// With a zero at 200 m, the bullet is above the line of sight at 100 m and below it at 300 m. The
// first has to say "down" at the elevation, the second must not.
test('the details say which way, also where the bullet is still above the line of sight', async () => {
  openTab({ ...PAIR, rifles: [{ ...exampleRifle, zeroDistanceM: 200 }] });
  await press(/Range conditions/);
  // Opens the details after both calculations. The button is called "Show" each time, so a new
  // calculation has closed them again.
  const detailsAt = async (distance: string) => {
    type('Target distance', distance);
    await press('CALCULATE + ANNOUNCE');
    await press('Show saved solution inputs, solver and provenance');
    return ['ELEVATION', 'FLIGHT TIME'].map((label) => screen.getByText(label).parentElement?.textContent);
  };
  expect(await detailsAt('100')).toEqual([
    expect.stringMatching(/down · /),
    expect.stringMatching(/\d cm above the line of sight$/),
  ]);
  expect(await detailsAt('300')).toEqual([
    expect.not.stringMatching(/down/),
    expect.stringMatching(/\d cm path drop$/),
  ]);
});

// The scope clicks in mil while the settings stay with MOA, which makes the details tell both, the
// scope's first.
test("the details tell an angle in the scope's own unit and in the chosen one", async () => {
  openTab({ ...PAIR, rifles: [{ ...exampleRifle, clickUnit: 'mil', clickValue: 0.1 }] });
  await press('CALCULATE + ANNOUNCE');
  await press('Show saved solution inputs, solver and provenance');
  const told = screen.getByText('ELEVATION').parentElement?.textContent ?? '';
  const [, mil, moa] = /([\d.]+).MIL\s([\d.]+).MOA/.exec(told) ?? [];
  // One mil is about 3.438 MOA. Comparing the ratio proves that both figures are the same angle,
  // whatever the clicks are.
  expect(Number(moa) / Number(mil)).toBeCloseTo(3.438, 2);
});

// Wind from 6 o'clock comes from straight behind and pushes to neither side, so whatever stands at
// the wind clicks is spin drift. The steep angle makes the clicks for level wind differ from those
// for the slope.
test('what moves these clicks unseen stands beside them, and is said with them', async () => {
  const { core, said } = openTab();
  await press(/Range conditions/);
  for (const [label, value] of [
    ['Target distance', '780'],
    ['Wind speed', '18'],
    ['Wind from clock', '6'],
    ['Shot angle', '-35'],
  ] as const) {
    type(label, value);
  }
  // Coriolis is switched on without entering an azimuth or latitude, so the calculation has to say
  // that it counts with example values.
  fireEvent.click(screen.getByRole('switch', { name: 'Coriolis' }));
  await press('CALCULATE + ANNOUNCE');
  screen.getByText(/^\d+.UP in level wind, as across a valley$/);
  // Both numbers stand in one joined text, the one for the slope first. That is the stored one,
  // and the larger of the two here.
  const { level, onSlope } = /CLICKS(?<onSlope>\d+)UP(?<level>\d+)/.exec(clicks() ?? '')?.groups ?? {};
  expect(Number(onSlope)).toBe(core.documents.latest().lastSolution?.elevationClicks);
  expect(Number(onSlope)).toBeGreaterThan(Number(level));
  screen.getByText(/^\d.LEFT for spin drift included$/);
  await press('Show saved solution inputs, solver and provenance');
  const told = (label: string) => screen.getByText(label).parentElement?.textContent ?? '';
  // The angle is printed in hundredths and the turret moves in whole clicks. Divided by the click
  // value and rounded, the hold has to give the same number of clicks to the left.
  const [, clicksLeft] = /(\d+)LEFT/.exec(told('WIND CLICKS')) ?? [];
  const [, holdMoa] = /([\d.]+)\sMOA.*left/.exec(told('WIND HOLD')) ?? [];
  expect(Math.round(Number(holdMoa) / exampleRifle.clickValue)).toBe(Number(clicksLeft));
  // Whoever only listens must hear the slope, the second elevation and the drift as well, in that
  // order.
  expect(said[0]).toMatch(
    /^780 metres, 35 degrees down\. .* clicks up\. In level wind, as across a valley, \d+ clicks up\. .*: \d clicks left, spin drift included\.$/,
  );
  screen.getByText(/ · Coriolis at azimuth 0°, latitude -29\.5°$/);
  const examples = /Coriolis counts with latitude -29\.5° and azimuth 0°, which nobody has entered\./;
  // More than one match is wanted: the examples are named in more than one place.
  expect(screen.getAllByText(examples).length).toBeGreaterThan(1);
  // Entering both values silences the remark at once, before anything is calculated again, though
  // the clicks become previous ones by it.
  type('Azimuth', '90');
  type('Latitude', '46.5');
  expect(screen.queryByText(/which nobody has entered/)).toBeNull();
  // They belong to these clicks, old or not.
  screen.getByText('PREVIOUS — RECALCULATE');
  screen.getByText(/^\d+.UP in level wind, as across a valley$/);
});

// Pins down what counts as having taken in a set of clicks: leaving them on screen for a while,
// recording a shot with them, or hearing them. Until one of these happens, changes are told
// against the older clicks.
test('clicks name what has changed beneath them until others were looked at or heard', async () => {
  // Without sound at calculating, speech comes only from the announcing button. So `said[0]` near
  // the end is the first thing heard, despite the many calculations before it.
  const settings = { ...createDefaultData().settings, audibleFeedback: false };
  const { core, said, time, tab } = openTab({ ...PAIR, settings });
  // Three seconds of the app's time are enough for clicks to count as looked at.
  const look = () => act(() => time.pass(3000));
  // Changes the zero of both rifles, so that a later change of rifle brings no second difference
  // in zero with it.
  const zeroAt = (zeroDistanceM: number) =>
    act(() =>
      core.documents.update((now) => ({
        ...now,
        rifles: now.rifles.map((rifle) => ({ ...rifle, zeroDistanceM })),
      })),
    );
  // The app puts non-breaking spaces between numbers and units. They are replaced here, so that
  // the expected texts can be written with plain ones.
  const notice = () => screen.queryByText(/^Since your last clicks/)?.textContent?.replaceAll('\u00a0', ' ');
  await press('CALCULATE + ANNOUNCE');
  look();
  expect(notice()).toBeUndefined();

  zeroAt(200);
  // The second tap of a double one hides nothing.
  for (const _ of [1, 2]) await press('CALCULATE + ANNOUNCE');
  expect(notice()).toBe('Since your last clicks: zero distance 100 m → 200 m.');
  // Looking doesn't take the notice away from the clicks that stand there. It makes them the ones
  // to compare with, and the next calculation is free of it.
  look();
  expect(notice()).toContain('zero distance 100 m → 200 m');
  await press('CALCULATE + ANNOUNCE');
  expect(notice()).toBeUndefined();

  // The clicks for 200 m were looked at, so going back to 100 m is a change again, told the other
  // way round.
  zeroAt(100);
  await press('CALCULATE + ANNOUNCE');
  expect(notice()).toContain('zero distance 200 m → 100 m');
  // No time passes here. Recording the shot is enough to show that the clicks were used.
  await shoot();
  await press('CALCULATE + ANNOUNCE');
  expect(notice()).toBeUndefined();

  const change = (activeRifleId: string, activeLoadId: string) =>
    act(() => core.documents.update((now) => ({ ...now, activeRifleId, activeLoadId })));
  change('rifle-2', 'load-2');
  await press('CALCULATE + ANNOUNCE');
  await shoot();
  await press('CALCULATE + ANNOUNCE');
  expect(notice()).toBeUndefined();
  // Returning to the first rifle is told by the name of the one used in between, for the clicks
  // last used were that rifle's.
  change('rifle-1', 'load-1');
  await press('CALCULATE + ANNOUNCE');
  expect(notice()).toContain('rifle Old rifle → ');
  await shoot();

  // Here the clicks are heard instead of looked at. The speech says what has changed before the
  // clicks themselves, and afterwards the notice is gone.
  zeroAt(300);
  await press('CALCULATE + ANNOUNCE');
  await press('ANNOUNCE CLICKS AGAIN');
  expect(said[0]).toMatch(/^600 metres\. Changed since your last clicks: zero distance is now 300.m\. /);
  await press('CALCULATE + ANNOUNCE');
  expect(notice()).toBeUndefined();
  tab.unmount();
});

// The document is changed directly, as a sync from another phone would do it, while the same
// clicks stay on screen.
test('clicks that another phone changes while they stand there say so, seen and heard, until others are calculated', async () => {
  const { core, said, time } = openTab();
  const look = () => act(() => time.pass(3000));
  const notice = () => screen.queryByText(/^Since your last clicks/)?.textContent?.replaceAll('\u00a0', ' ');
  await press('CALCULATE + ANNOUNCE');
  look();
  const [, solved] = /CLICKS(\d+)UP/.exec(clicks() ?? '')!;
  // 8 cm at 100 m are 2.75 MOA, as one MOA is 2.91 cm there, and that makes 11 clicks of a quarter
  // MOA. The hit was low, so they are added.
  const withMiss = Number(solved) + 11;

  const shooter = createShooter();
  shooter.enterResult(shooter.fire(100), { impactVertical: '-8' });
  // The miss arrives as a mere result: it may have been zeroed away since, so both numbers are
  // told, joined by "or".
  act(() => core.documents.update((now) => ({ ...now, calibration: shooter.ledger })));
  expect(notice()).toBe(`Since your last clicks: elevation ${solved} UP → ${solved} UP or ${withMiss} UP.`);
  look();
  // The turret still shows the old ones.
  expect(notice()).toContain(`${solved} UP → ${solved} UP or`);

  // This settles that the miss at the zero still stands. One number replaces the two, and the
  // notice is counted from what was last looked at.
  act(() => core.documents.update((now) => withMissStanding(now, now.lastSolution!)));
  expect(clicks()).toContain(`CLICKS${withMiss}UP`);
  expect(notice()).toContain(`or ${withMiss} UP → ${withMiss} UP.`);
  await press('ANNOUNCE CLICKS AGAIN');
  // Aloud, only the part that changed is named, as the new clicks follow in the same announcement.
  expect(said.at(-1)).toContain('Changed since your last clicks: Elevation adjustment. ');
  await press('CALCULATE + ANNOUNCE');
  expect(notice()).toBeUndefined();
});

// A rifle tapped in the chooser is only a choice until a load follows. Were it stored at once,
// closing the chooser would leave a rifle with another rifle's load.
test('a tapped rifle is not in use before its load is chosen, and the chooser says so', async () => {
  const { core } = openTab();
  await press(/profile details/);
  await press('CHANGE FIRING PROFILE');
  await press(/^Old rifle/);
  screen.getByText(`NOW CHOOSE ITS LOAD BELOW. CLOSE KEEPS ${exampleRifle.name.toUpperCase()}`);
  await press('CLOSE');
  expect(core.documents.latest()).toMatchObject({ activeRifleId: 'rifle-1', activeLoadId: 'load-1' });

  // Nor does a load that is only begun take the place of the one in use.
  await press('CHANGE FIRING PROFILE');
  // Starting to create a load leaves the chooser for a form that may be given up, so the pair in
  // use has to stay.
  await press('+ CREATE LOAD FOR THIS RIFLE');
  expect(core.documents.latest()).toMatchObject({ activeRifleId: 'rifle-1', activeLoadId: 'load-1' });
});

// Without a cartridge the load can't be matched to the rifle. It is named with its reason, instead
// of being missing from the choice.
test('a load that only lacks its cartridge isn’t passed over in silence', () => {
  openTab({ ...PAIR, loads: [{ ...exampleLoad, cartridge: '' }] });
  screen.getByText(/^Match load has no cartridge yet\. /);
});

// A comma may be a decimal sign, so "1,200" could be read as 1.2. The distance is therefore
// refused with a hint, and no solution is stored.
test('a distance with a comma between its thousands gives no clicks for a yard or two', async () => {
  const { core, shown } = openTab();
  await press(/Range conditions/);
  // Typed key by key, because the texts on the way, such as "1,2", can be read as numbers and
  // might have been kept.
  for (const text of ['1', '1,', '1,2', '1,20', '1,200']) type('Target distance', text);
  const fault = 'Target distance is not a number: "1,200". Leave the comma out of thousands.';
  screen.getByText(fault);
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([{ message: `${fault} Correct it, then calculate.` }]);
  expect(core.documents.latest().lastSolution).toBeNull();
});

// 75 °C can be calculated with but is unlikely, so it raises a question instead of a refusal.
// Nothing is stored until it is answered.
test('clicks for conditions that nobody shoots in are asked about, once', async () => {
  const { core, shown } = openTab();
  await press(/Range conditions/);
  type('Temperature', '75');
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([{ message: '75 °C is hotter than anybody shoots in. Fahrenheit?' }]);
  expect(core.documents.latest().lastSolution).toBeNull();
  // The last button is the one that confirms. After it, the same value is calculated with and no
  // second dialog comes.
  await act(async () => shown[0]?.buttons?.at(-1)?.onPress?.());
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toHaveLength(1);
  screen.getByText('CURRENT');

  // The same temperature in the other unit is 75 × 9 / 5 + 32 = 167 °F. The remark on screen goes
  // along with the unit and no longer suggests Fahrenheit, which is chosen already.
  act(() =>
    core.documents.update((now) => ({ ...now, settings: { ...now.settings, temperatureUnit: 'f' } })),
  );
  screen.getByText('167 °F is hotter than anybody shoots in. Is it right?');
});

// Each row has the field, the text typed, the units chosen, the text after the press and the value
// stored. 70 °F are 21.1 °C, 24.3 inHg are 822.9 hPa, and 1016 typed where inches are expected
// becomes 30 inHg, which is stored in hPa.
test.each([
  ['Temperature', '70', {}, '21.1', { temperatureC: 21.1 }],
  ['Pressure', '24.3', {}, '822.9', { pressureHpa: 822.9 }],
  ['Pressure', '1016', { pressureUnit: 'inhg' as const }, '30', { pressureHpa: 30 * 33.8639 }],
])(
  '%s %s in another unit than the field’s is put right by one press',
  async (label, typed, units, meant, stored) => {
    const { core } = openTab({ ...PAIR, settings: { ...createDefaultData().settings, ...units } });
    await press(/Range conditions/);
    type(label, typed);
    await press(`Change ${label} to ${meant}`);
    expect(screen.getByLabelText(label)).toHaveProperty('value', meant);
    // Each row stores one value. The default pair is there for the types.
    const [[name, value] = ['', 0]] = Object.entries(stored);
    // A precision of 0 allows a difference of less than a half, as what is typed and what is
    // stored are rounded differently.
    expect(core.documents.latest().environment).toHaveProperty(name, expect.closeTo(value, 0));
    expect(screen.queryByRole('button', { name: `Change ${label} to ${meant}` })).toBeNull();
  },
);

// Follows one phone through a series of pressures. Plausible ones pass in silence, and one that
// looks like a reading for sea level is asked about with the last clicks as evidence.
test('a pressure that no weather explains is asked about beside that of the last clicks, once', async () => {
  onTestFinished(() => void vi.useRealTimers());
  const { shown } = openTab();
  await press(/Range conditions/);
  const calculateAt = async (pressure: string) => {
    // Only Date is faked, and each call goes on from the time already faked, so the hours add up.
    // An hour between the values keeps them from looking like a slip of the moment, which is the
    // subject of a later test.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
    type('Pressure', pressure);
    await press('CALCULATE + ANNOUNCE');
    return shown.length;
  };
  // Nobody has measured the example that stood there.
  await press('CALCULATE + ANNOUNCE');
  // No weather report tells so little of any place: whoever comes down into a valley has that at 600 m.
  for (const pressure of ['1002', '790', '943', '829']) expect(await calculateAt(pressure)).toBe(0);
  // 829 hPa was the last pressure, and 1016 is far above it. The number returned counts the
  // dialogs so far, so it goes from 0 to 1 here and stays there once the answer was given.
  expect(await calculateAt('1016')).toBe(1);
  expect(shown[0]?.message).toMatch(
    /^1016.hPa may be the value for sea level: your last clicks were for 829.hPa, on /,
  );
  await act(async () => shown[0]?.buttons?.at(-1)?.onPress?.());
  expect(await calculateAt('1016')).toBe(1);
});

// The columns are the field, the first value, the second, the units, the question expected and the
// value offered. Null for the question means that none comes. Without an offered value, the
// question alone is checked. 760 mm of mercury are 1013.2 hPa, and 25 °C are 77 °F, so both slips
// have an exact counterpart to offer.
test.each<[string, string, string, Partial<DocumentSettings>, RegExp | null, string?]>([
  // Millimetres of mercury, as on old barometers.
  [
    'Pressure',
    '1010',
    '760',
    {},
    /^760.hPa is far from the 1010.hPa of your last clicks.*mercury\?$/,
    '1013.2',
  ],
  ['Pressure', '790', '590', {}, /digit wrong\?$/, '790'],
  ['Temperature', '5', '50', {}, /digit wrong\?$/, '5'],
  ['Temperature', '77', '25', { temperatureUnit: 'f' }, /^25.°F is far from the 77.°F .*Celsius\?$/, '77'],
  ['Pressure', '1013', '913', {}, /^913.hPa is far from .*Is it right\?$/],
  // Who plans for other days types such numbers.
  ['Temperature', '5', '25', {}, null],
])(
  '%s %s, and a moment later %s, is asked about where a slip explains it',
  async (label, first, then, units, told, meant) => {
    const { core, shown } = openTab({ ...PAIR, settings: { ...createDefaultData().settings, ...units } });
    await press(/Range conditions/);
    type(label, first);
    await press('CALCULATE + ANNOUNCE');
    // Kept to compare by identity. While the question is open, the very same object has to stand
    // there.
    const before = core.documents.latest().lastSolution;
    type(label, then);
    await press('CALCULATE + ANNOUNCE');
    if (!told) {
      expect(shown).toEqual([]);
      return;
    }
    expect(shown).toMatchObject([{ message: expect.stringMatching(told) }]);
    expect(core.documents.latest().lastSolution).toBe(before);
    if (!meant) return;
    await press(`Change ${label} to ${meant}`);
    expect(screen.getByLabelText(label)).toHaveProperty('value', meant);
  },
);

// The second text has two letters O in place of zeros. One value is a number out of range and the
// other no number at all, and both have to lead to their field.
test.each([
  ['1500', /^1500.hPa is more than .* Is 1500 your altitude in metres\?/],
  ['9OO', /^Pressure is not a number: "9OO"/],
])('whoever has closed the conditions over a pressure of %s is led to it', async (typed, told) => {
  const { shown } = openTab();
  await press(/Range conditions/);
  type('Pressure', typed);
  // Pressing the heading again closes the section, so the field is no longer drawn. A message
  // alone would leave the shooter searching.
  await press(/Range conditions/);
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([{ title: 'Cannot calculate safely', message: expect.stringMatching(told) }]);
  expect(screen.queryByLabelText('Pressure')).toBeNull();
  // The first button opens the section and puts the cursor into the field, which is checked by
  // what has the focus.
  await act(async () => shown[0]?.buttons?.[0]?.onPress?.());
  expect(document.activeElement).toBe(screen.getByLabelText('Pressure'));
});

// Plays a visit to a high range: a normal pressure first, then the altitude in the pressure field,
// then the way down. With or without the unit, the altitude has to be understood.
test.each(['2400', '2400 m'])(
  'whoever types the altitude %s for the pressure shoots with the air there by one press, and is asked nothing on the way back',
  async (typed) => {
    const { core, shown } = openTab();
    await press(/Range conditions/);
    const calculateAt = async (pressure: string) => {
      type('Pressure', pressure);
      await press('CALCULATE + ANNOUNCE');
      return core.documents.latest().lastSolution?.inputs.environment.pressureHpa;
    };
    await calculateAt('1018');
    await calculateAt(typed);
    expect(shown).toMatchObject([{ message: expect.stringMatching(/usually weighs about 756.hPa/) }]);
    // The button carries the corrected value, and pressing it calculates at once: the solution
    // already holds 756 hPa.
    await act(async () => shown[0]?.buttons?.find(({ label }) => label === 'CHANGE TO 756 hPa')?.onPress?.());
    expect(core.documents.latest().lastSolution?.inputs.environment.pressureHpa).toBe(756);
    // Somebody comes down, and has forgotten something.
    for (const pressure of ['900', '760']) {
      // 900 hPa after 756 is asked about, 760 isn't. The first dialog, about the altitude, is
      // skipped in the loop as it was answered above.
      await calculateAt(pressure);
      for (const { buttons } of shown.slice(1)) await act(async () => buttons?.at(-1)?.onPress?.());
    }
    expect(shown.slice(1)).toMatchObject([
      { message: expect.stringMatching(/^900.hPa .* lower\. Is it right\?$/) },
    ]);
    // After these answers, values near either place pass without a question, and the count of
    // dialogs stays at two.
    for (const pressure of ['905', '750', '890']) expect(await calculateAt(pressure)).toBe(Number(pressure));
    expect(shown).toHaveLength(2);
  },
);

// The coefficient is put into the document directly, as a form might not have let it through. It
// is therefore checked when calculating, too.
test('a G1 coefficient that came past the forms gives no clicks before the shooter has called it right', async () => {
  const loads = [{ ...exampleLoad, bcG7: 0.62, bulletWeightGrains: 140, bulletDiameterInches: undefined }];
  const { core, shown } = openTab({ ...PAIR, loads });
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([
    { message: expect.stringMatching(/^Match load: 0\.62 is more .* Is it a G1 value\?$/) },
  ]);
  // Choosing to change it stores no solution and asks for the load form with the coefficient
  // marked.
  await act(async () => shown[0]?.buttons?.find(({ label }) => label === 'CHANGE THEM')?.onPress?.());
  expect(core.documents.latest().lastSolution).toBeNull();
  expect(core.subject(createFormRequests).getState().request).toEqual({
    ...{ kind: 'load', id: exampleLoad.id },
    doubtful: 'bc',
  });
  await press('CALCULATE + ANNOUNCE');
  // Confirming calculates without a further press, and the answer is remembered for the next
  // calculation.
  await act(async () => shown[1]?.buttons?.at(-1)?.onPress?.());
  expect(core.documents.latest().lastSolution).not.toBeNull();
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toHaveLength(2);
});

// A click of 0.1 is usual in mil and odd in MOA. As the unit scales the clicks, the question has
// to come before a solution is stored.
test('a click that was saved in the wrong unit gives no clicks unasked either', async () => {
  const ownClick = { scopeAdjustmentSource: 'manual', clickUnit: 'moa', clickValue: 0.1 } as const;
  const { core, shown } = openTab({ ...PAIR, rifles: [{ ...exampleRifle, ...ownClick }] });
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([{ message: expect.stringMatching(/Did you mean 0\.1 MRAD\?$/) }]);
  expect(core.documents.latest().lastSolution).toBeNull();
});

// The weather fetched for the position gives 861 hPa for this range, and that becomes the measure
// for what is typed later.
test('the pressure of a weather report is asked about where the range is known to lie higher', async () => {
  const { shown } = openTab();
  await press('Request location and environment suggestion');
  await press(/Range conditions/);
  // The order matters, as dialogs add up: the value that raises none has to come first. 868 is
  // near the 861 of the weather, 1021 far above it.
  for (const [typed, isAsked] of [
    ['868', false],
    ['1021', true],
  ] as const) {
    type('Pressure', typed);
    await press('CALCULATE + ANNOUNCE');
    // Compared together with the text typed, so that a failure names the value it belongs to.
    expect([typed, shown.length > 0]).toEqual([typed, isAsked]);
  }
  expect(shown[0]?.message).toMatch(
    /^1021.hPa may be the value for sea level: the air at your range weighed 861.hPa on /,
  );
});

// The field expects inches of mercury, where 1013 is impossible. It is refused and not merely
// asked about, and the message names the unit that would fit.
test('a pressure that only another unit allows is refused with that unit', async () => {
  const { shown } = openTab({ ...PAIR, settings: { ...createDefaultData().settings, pressureUnit: 'inhg' } });
  await press(/Range conditions/);
  type('Pressure', '1013');
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([
    { message: expect.stringMatching(/Hectopascals\? Correct it, then calculate\.$/) },
  ]);
});

// Keeps the order of the checks: what can't be read or is out of range stops the calculation
// first, and doubts about readable values come later. The temperature of 75 stays in its field,
// yet no dialog here speaks of it.
test('what nothing can be calculated with is refused before anything is asked, and marked', async () => {
  const { core, shown } = openTab();
  const news = () => core.session.getState().statusLine;
  await press(/Range conditions/);
  type('Temperature', '75');
  type('Target distance', '3oo');
  await press('CALCULATE + ANNOUNCE');
  type('Target distance', '300');
  // A time of the clock is read as hours with a fraction, so 10:30 becomes 10.5. Half past twelve
  // keeps its 12.5 in the field but is stored as 0.5, as the clock starts anew at twelve.
  type('Wind from clock', '10:30');
  expect(screen.getByLabelText<HTMLInputElement>('Wind from clock').value).toBe('10.5');
  type('Wind from clock', '12:30');
  expect(screen.getByLabelText<HTMLInputElement>('Wind from clock').value).toBe('12.5');
  expect(core.documents.latest().environment.windFromClock).toBe(0.5);
  // For a pressure, both writings can only mean 1013, since about 1 hPa makes no sense. A distance
  // with such a comma is refused instead, as the test on thousands shows.
  for (const typed of ['1,013', '1.013']) {
    type('Pressure', typed);
    expect(core.documents.latest().environment.pressureHpa).toBe(1013);
  }
  // A compass point and degrees are not hours, and 15 is an hour beyond the dial. The explanation
  // of the clock is the same for the three.
  for (const [typed, fault] of [
    ['NW', '“NW” can’t be read as an hour.'],
    ['315°', '“315°” can’t be read as an hour.'],
    ['15', "Wind from clock must be from 0 to 12 o'clock."],
  ] as const) {
    type('Wind from clock', typed);
    screen.getAllByText(
      `${fault} As you face the target, 12 is ahead of you, 3 on your right, 6 behind you and 9 on your left.`,
    );
  }
  await press('CALCULATE + ANNOUNCE');
  expect(shown.map(({ message }) => message)).toEqual([
    expect.stringContaining('"3oo"'),
    'Wind direction (clock) must be between 0 and 12.',
  ]);
  // The refusal stays in the status line until the field is put right, and then clears by itself.
  expect(news()).toBe('Wind direction (clock) must be between 0 and 12.');
  type('Wind from clock', '3');
  expect(news()).toBe('');
});

// An answer is good for the value that was asked about. Here the temperature changes while the
// dialog is open, so confirming 75 must not let 70 through.
test('conditions that change beneath the question are asked about anew', async () => {
  const { core, shown } = openTab();
  // Edits the conditions without the fields, as something other than the open screen may do.
  const { editConditions } = core.subject(createSolution);
  const confirm = () =>
    act(async () => {
      shown.at(-1)?.buttons?.at(-1)?.onPress?.();
      await new Promise((resolve) => setTimeout(resolve));
    });
  act(() => editConditions({ temperatureC: 75 }));
  await press('CALCULATE + ANNOUNCE');
  act(() => editConditions({ temperatureC: 70 }));
  await confirm();
  expect(core.documents.latest().lastSolution).toBeNull();
  expect(shown.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^75 °C/),
    expect.stringMatching(/^70 °C/),
  ]);
  // This confirms the second question, whose value still stands, so now it calculates.
  await confirm();
  expect(core.documents.latest().lastSolution?.inputs.environment.temperatureC).toBe(70);
});

// An empty field is told as empty, and the old value isn't used in its place. Whether it stops the
// calculation depends on whether it has any effect.
test('an empty condition is unknown and half a number none: both give no clicks, and nothing is lost', async () => {
  const { core, shown } = openTab();
  await press(/Range conditions/);
  type('Wind from clock', '');
  expect(screen.getByLabelText<HTMLInputElement>('Wind from clock').value).toBe('');
  // At the field and in the section's summary.
  expect(screen.getAllByText('Wind from clock is empty.')).toHaveLength(2);
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([{ message: expect.stringContaining('Wind from clock is empty.') }]);
  expect(core.documents.latest().lastSolution).toBeNull();
  // Where none blows, it comes from nowhere, and without Coriolis the latitude is the same.
  type('Wind speed', '0');
  type('Latitude', '');
  // The keys of somebody replacing a value by a negative one. 2 was the last readable number and
  // stays stored, while the field keeps the lone minus and blocks the clicks.
  for (const key of ['2', '', '-']) type('Temperature', key);
  await press('CALCULATE + ANNOUNCE');
  expect(shown[1]?.message).toContain('Temperature is not a number');
  expect(screen.getByLabelText<HTMLInputElement>('Temperature').value).toBe('-');
  expect(core.documents.latest().environment).toMatchObject({ windSpeedKmh: 0, temperatureC: 2 });

  type('Temperature', '-4');
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('CURRENT');
  // Switching Coriolis on makes the empty latitude count, and it is named at once, at its field
  // and in the summary.
  act(() => core.subject(createSolution).editConditions({ coriolisEnabled: true }));
  expect(screen.getAllByText('Latitude is empty.')).toHaveLength(2);
});

// Every text on the way up to "70.0." may be taken for 70, which must not be what gets calculated
// when the finished text is no number.
test('the readable beginning of a distance gives no clicks, wherever its field has gone', async () => {
  const { core, shown } = openTab();
  await press(/Range conditions/);
  for (const text of ['70', '70.', '70.0', '70.0.', '70.0.0']) type('Target distance', text);
  // The section is closed over the faulty text. The fault is still told, and the text is still
  // there when the section opens again.
  await press(/Range conditions/);
  screen.getByText('Target distance is not a number: "70.0.0".');
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([{ message: expect.stringContaining('Target distance is not a number') }]);
  expect(core.documents.latest().lastSolution).toBeNull();

  await press(/Range conditions/);
  expect(screen.getByLabelText<HTMLInputElement>('Target distance').value).toBe('70.0.0');
  type('Target distance', '700');
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('700 M FIRING SOLUTION');
  screen.getByText('CURRENT');

  // Pasted whole, it changes no value before it is mended.
  type('Target distance', '1,200,');
  screen.getByText(/^Saved result only: a condition is empty or not a number\./);
  type('Target distance', '700');
  screen.getByText('CURRENT');
});

// Takes a dial through every kind of doubt before it is recorded: no side, half a click, an angle
// with its unit, a sign for the side, and an angle without a unit. Then it checks what the ledger
// holds.
test('a fired solution is kept once, with the dial that was really set, unless that was a mistake', async () => {
  const { core, shown } = openTab({
    ...PAIR,
    settings: { ...createDefaultData().settings, distanceUnit: 'yd' },
  });
  // Presses a button of the newest dialog. A label that isn't there presses nothing, and the
  // expectations that follow would fail.
  const answer = (label: string) =>
    act(() =>
      shown
        .at(-1)
        ?.buttons?.find((choice) => choice.label === label)
        ?.onPress?.(),
    );
  // A sheet has to be in use before the shot, so that both records can carry its id.
  core.subject(createTargets).inUse.setState(newSheet(), true);
  await press(/Range conditions/);
  type('Target distance', '300');
  type('Wind speed', '0');
  await press('CALCULATE + ANNOUNCE');
  const { elevationClicks } = core.documents.latest().lastSolution!;
  expect(screen.getByLabelText<HTMLInputElement>('Actual elevation dial').value).toBe(`${elevationClicks}`);

  // With no wind calculated there is no side to assume, so a bare 2 is ambiguous and the shot is
  // refused.
  type('Actual wind dial', '2');
  screen.getByText('Choose RIGHT or LEFT.');
  await shoot();
  expect(shown.at(-1)).toMatchObject({ title: 'Actual dial required' });
  // Comma and side are understood. Half a click is unusual enough to be asked about before it is
  // recorded.
  type('Actual wind dial', '1,5 left');
  await shoot();
  expect(shown.at(-1)?.message).toMatch(/^You entered 1.5 clicks LEFT /);
  answer('CHANGE THE DIAL');
  // The example scope clicks a quarter MOA, so a quarter of the clicks is their angle in MOA, and
  // it has to count as the full number again.
  type('Actual elevation dial', `${elevationClicks / 4} moa`);
  screen.getByText(`Counts as ${elevationClicks} clicks.`);
  // A minus stands for left on the wind dial, and -2 is what the ledger stores below.
  type('Actual wind dial', '-2');
  await shoot();
  expect(shown.at(-1)).toMatchObject({ title: 'Solution used — pending result saved' });
  expect(button(/^RECORDED .*\d:\d\d/)).toHaveProperty('ariaDisabled', 'true');

  // A solution is recorded once, and its button stays disabled. Calling the record a mistake frees
  // it for another try.
  await press('RECORDED BY MISTAKE');
  answer('RECORDED BY MISTAKE');
  // This is the angle without its unit, so it looks like far too few clicks. The dialog offers the
  // clicks that were probably meant, and choosing them records the shot.
  type('Actual elevation dial', `${elevationClicks * exampleRifle.clickValue}`);
  await shoot();
  expect(shown.at(-1)).toMatchObject({ title: 'Was this dialled?' });
  answer(`${elevationClicks} UP / 2 LEFT`);

  const { calibration, targetPhotoWorkspace, pendingSync } = core.documents.latest();
  const sheet = core.subject(createTargets).inUse.getState();
  const shot = { targetId: sheet.targetId, actualInitialDial: { elevationClicks, windClicks: -2 } };
  // The mistaken shot isn't deleted. It keeps number 1 and gets an observation that closes it
  // without a result, while the second one still waits for its own.
  expect(calibration.shotEvents).toMatchObject([
    { ...shot, sequence: 1 },
    { ...shot, sequence: 2 },
  ]);
  expect(calibration.dopeObservations).toMatchObject([
    {
      shotEventId: calibration.shotEvents[0]?.id,
      rawEvidence: { method: 'not_inspected' },
      notes: 'recorded by mistake',
    },
  ]);
  // Two shots at one sheet list it once.
  expect(targetPhotoWorkspace.printedTargets).toMatchObject([{ targetId: sheet.targetId }]);
  expect(pendingSync).toBe(true);

  answer('ENTER RESULT');
  expect(core.navigation.getState()).toMatchObject({ tab: 'records', recordTab: 'dope' });
  await press('CALCULATE + ANNOUNCE');
  // Any change of the conditions makes the clicks unfit to be recorded, which the disabled button
  // shows.
  type('Wind speed', '10');
  expect(button('I USED / SHOT THIS SOLUTION')).toHaveProperty('ariaDisabled', 'true');
});

// Somebody types the next distance before recording the last shot. The way back sets the old
// distance without calculating, so the solution keeps its time and its clicks.
test('the last shot is recorded also once the next distance is typed, with its clicks as they stood', async () => {
  const { core } = openTab(PAIR);
  await press(/Range conditions/);
  type('Target distance', '500');
  await press('CALCULATE + ANNOUNCE');
  const { lastSolution } = core.documents.latest();
  type('Target distance', '640');
  expect(button('I USED / SHOT THIS SOLUTION')).toHaveProperty('ariaDisabled', 'true');
  await press(/^These clicks are for 500.m\. .* SET 500.m/);
  screen.getByText('CURRENT');
  await press('I USED / SHOT THIS SOLUTION');
  const { calibration } = core.documents.latest();
  // The time of calculation is what identifies the solution here: the same one means that nothing
  // was calculated anew.
  expect(calibration.shotEvents[0]?.snapshot.calculation.calculatedAt).toBe(lastSolution!.calculatedAt);

  // When something other than the distance has changed, the reason is given instead of a way back.
  type('Temperature', '3');
  await press('CALCULATE + ANNOUNCE');
  type('Temperature', '4');
  screen.getByText('Only current clicks can be recorded as shot: environment inputs changed.');
});

// The age must come from the corrected clock and be drawn again when that is corrected, or "just
// now" would stay there.
test('once a server has put the clock right, no age stands there by the wrong one', async () => {
  const { core, time } = openTab();
  await press('CALCULATE + ANNOUNCE');
  screen.getByText(/ · just now$/);
  const hear = core.platform.clock.ask();
  // Hands the app the date of a server reply, 16.5 hours ahead. The age is cut to whole hours, so
  // 16 are shown.
  act(() => hear(new Date(time.nowMs() + 16.5 * 60 * 60_000).toUTCString()));
  screen.getByText(/ · 16 h ago$/);
});

// Two elevations are possible here, one on the slope and one for level wind, so the app can't know
// which was set. Each gets a button of its own, and the field stays empty.
test('where others may stand in the place of the clicks, the shooter says which were set, and none is made up', async () => {
  const { core, shown } = openTab(PAIR);
  await press(/Range conditions/);
  type('Target distance', '780');
  type('Shot angle', '-35');
  type('Wind speed', '18');
  type('Wind from clock', '5');
  await press('CALCULATE + ANNOUNCE');
  const solution = core.documents.latest().lastSolution!;
  const [up, inLevel] = [solution.elevationClicks, inLevelWind(solution)!.clicks];
  const drift = spinDrift(solution)!.clicks;
  // Clicks to the right count as positive. The drift is part of them, and the expected wind dial
  // is the solution's clicks less those for the drift.
  const right = solution.windClicks - drift;
  screen.getByText(new RegExp(`^${drift}.LEFT for spin drift included$`));
  expect(screen.getByLabelText<HTMLInputElement>('Actual elevation dial').value).toBe('');
  expect(screen.getByLabelText<HTMLInputElement>('Actual wind dial').value).toBe(`${right}`);
  button(`I USED ${up} UP / ${right} RIGHT`);
  await press(`I USED ${inLevel} UP / ${right} RIGHT`);

  await press('CALCULATE + ANNOUNCE');
  // An emptied wind dial is refused like an empty elevation. The calculated value isn't filled in
  // silently.
  type('Actual wind dial', '');
  await press('I USED / SHOT THIS SOLUTION');
  expect(shown.at(-1)).toMatchObject({ title: 'Actual dial required' });
  // Zero on the wind dial may mean that the wind was held with the reticle. The answers decide
  // whether zero or the calculated clicks are recorded.
  const shootWithoutWind = async (...answers: string[]) => {
    type('Actual elevation dial', `${up}`);
    type('Actual wind dial', '0');
    await press('I USED / SHOT THIS SOLUTION');
    for (const answer of answers) {
      const chosen = shown.at(-1)?.buttons?.find(({ label }) => label === answer);
      act(() => chosen!.onPress!());
    }
  };
  await shootWithoutWind('KEEP AS ENTERED');
  await press('CALCULATE + ANNOUNCE');
  await shootWithoutWind('I HELD THE REST');
  // Three shots, three ways: the button for level wind, a zero kept as entered, and a zero with
  // the rest held, which counts as the calculated wind.
  expect(core.documents.latest().calibration.shotEvents).toMatchObject([
    { actualInitialDial: { elevationClicks: inLevel, windClicks: right } },
    { actualInitialDial: { elevationClicks: up, windClicks: 0 } },
    { actualInitialDial: { elevationClicks: up, windClicks: right } },
  ]);
});

// The databases outlive the first app and stand for the phone's storage, from which the next one
// takes up the typed dial.
test('a typed dial comes back with its solution when the app has ended, and goes with it', async () => {
  const phone = { databases: scratchDatabases() };
  const { core, time, tab } = openTab(PAIR, phone);
  await press('CALCULATE + ANNOUNCE');
  const dial = () => screen.getByLabelText<HTMLInputElement>('Actual elevation dial').value;
  const solved = dial();
  type('Actual elevation dial', `${Number(solved) - 1}`);
  // Gives the app a moment to store what was typed. Unmounting after that stands for the app being
  // ended.
  act(() => time.pass(1000));
  tab.unmount();

  const again = openTab(core.documents.latest(), phone);
  expect(dial()).toBe(`${Number(solved) - 1}`);
  await shoot();
  expect(again.core.documents.latest().calibration.shotEvents).toMatchObject([
    { actualInitialDial: { elevationClicks: Number(solved) - 1 } },
  ]);
  again.tab.unmount();

  // Opened a third time from the same storage, after the shot was recorded. The typed dial is gone
  // with its solution, and the new one starts with the calculated clicks.
  openTab(core.documents.latest(), phone);
  await press('CALCULATE + ANNOUNCE');
  expect(dial()).toBe(solved);
});

// The same zero means different things: with the rest held, the full clicks are recorded,
// otherwise zero is taken literally.
test.each([
  ['I HELD THE REST', true],
  ['KEEP AS ENTERED', false],
])('turrets left at zero, then %s', async (label, isHeld) => {
  const { core, shown } = openTab();
  await press('CALCULATE + ANNOUNCE');
  const { elevationClicks } = core.documents.latest().lastSolution!;
  type('Actual elevation dial', '0');
  await shoot();
  act(() =>
    shown
      .at(-1)
      ?.buttons?.find((button) => button.label === label)
      ?.onPress?.(),
  );
  expect(core.documents.latest().calibration.shotEvents).toMatchObject([
    { actualInitialDial: { elevationClicks: isHeld ? elevationClicks : 0 } },
  ]);
});

// A dialog may stay open while the solution behind it is replaced. The answer then belongs to
// clicks that are no longer there, so it records nothing and says why.
test('a dial is never recorded for a solution that came after the question about it', async () => {
  const { core, shown } = openTab();
  await press('CALCULATE + ANNOUNCE');
  // Far from the calculated clicks, so that the question comes up at all.
  type('Actual elevation dial', '999');
  await shoot();
  // A spoken command calculates while the shooter reads.
  act(() =>
    core.documents.update((now) => ({
      ...now,
      lastSolution: { ...now.lastSolution!, calculatedAt: '2099-01-01T00:00:00.000Z' },
    })),
  );
  act(() =>
    shown
      .at(-1)
      ?.buttons?.find(({ label }) => label === 'KEEP AS ENTERED')
      ?.onPress?.(),
  );
  expect(core.documents.latest().calibration.shotEvents).toHaveLength(0);
  expect(shown.at(-1)).toMatchObject({ title: 'Another solution was calculated meanwhile' });
});

// The shot still gets a target id, but one that differs from the sheet in use. Otherwise a sheet
// printed later under that id would show holes it never had.
test('without a printed sheet, none is made up for a shot, nor taken for one that is printed later', async () => {
  const { core } = openTab();
  await press('CALCULATE + ANNOUNCE');
  await shoot();
  const { calibration, targetPhotoWorkspace } = core.documents.latest();
  expect(targetPhotoWorkspace.printedTargets).toEqual([]);
  expect(calibration.shotEvents).toHaveLength(1);
  expect(calibration.shotEvents[0]!.targetId).not.toBe(core.subject(createTargets).inUse.getState().targetId);
});

// Follows two printed sheets through the choice: the former one, none at all, and the former one
// again at another distance.
test('a shot goes at the sheet that hangs on the frame, not always at the one printed last', async () => {
  const { core } = openTab();
  const targets = core.subject(createTargets);
  const [first, last] = ['QNT-1AAAAAAAAAAA', 'QNT-2AAAAAAAAAAA'].map((targetId) =>
    createTargetPhotoTargetLink({ targetId, mode: 'zero-group', paperSize: 'a4' }),
  );
  core.documents.update((document) => withPrintedTargets(document, [first!, last!]));
  // Takes up the sheet printed last, which is what the button names before another one is chosen.
  targets.takeUpLastSheet();
  await press('CALCULATE + ANNOUNCE');
  await press(new RegExp(`^Sheet being shot: ${last!.targetId} · ZERO.GROUP.·.A4`));
  await press(new RegExp(`^${first!.targetId}`));
  await shoot();
  const { calibration } = core.documents.latest();
  expect(calibration.shotEvents).toMatchObject([{ targetId: first!.targetId }]);
  expect(core.subject(createTargetPhotos).targetOfShot(first!.targetId)).toEqual(first);

  await press('CALCULATE + ANNOUNCE');
  // Once it was shot at, the sheet is listed with its distance and its holes, so that a used one
  // can be told from a fresh one.
  await press(new RegExp(`^Sheet being shot: 600.m · ${first!.targetId} .* · has holes`));
  await press('No TallowVane sheet');
  await shoot();
  await press('CALCULATE + ANNOUNCE');
  await shoot();
  const printed = () => core.documents.latest().targetPhotoWorkspace.printedTargets;
  // The two shots without a sheet must carry neither id, and the list of printed sheets must not
  // grow by them.
  for (const { targetId } of core.documents.latest().calibration.shotEvents.slice(-2)) {
    expect([first!.targetId, last!.targetId]).not.toContain(targetId);
  }
  expect(printed()).toHaveLength(2);

  await press(/Range conditions/);
  type('Target distance', '300');
  await press('CALCULATE + ANNOUNCE');
  await press(/^Sheet being shot: No TallowVane sheet/);
  // The sheet is still listed with the 600 m of its first shot. The new shot keeps its own
  // distance of 300 m, and one sheet may serve both.
  await press(new RegExp(`^600.m · ${first!.targetId}`));
  await shoot();
  expect(core.documents.latest().calibration.shotEvents.at(-1)).toMatchObject({
    targetId: first!.targetId,
    target: { distanceM: 300 },
  });
  expect(printed()).toHaveLength(2);
});

// The Range Day was planned for the first rifle and its load. With the other pair active, the same
// distance no longer matches the plan, which has to be said while it can still be changed.
test('a shot that doesn’t count for the Range Day says so before it is fired', async () => {
  const shooter = createShooter();
  shooter.startDay({ 300: 'calibration_fit', 400: 'calibration_fit', 500: 'blind_holdout' });
  const { core } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press(/Range conditions/);
  type('Target distance', '300');
  await press('CALCULATE + ANNOUNCE');
  const warning = /^This shot doesn’t count for the Range Day .* planned for Range rifle \/ Match load\./;
  screen.getByText(/, as planned for this distance$/);
  expect(screen.queryByText(warning)).toBeNull();
  act(() => core.documents.update((now) => ({ ...now, activeRifleId: 'rifle-2', activeLoadId: 'load-2' })));
  await press('CALCULATE + ANNOUNCE');
  screen.getByText(warning);
});

// Goes through an open row and the sealed one at 500 m. Refusing both must use up neither, and the
// sealed one must not demand earlier results first.
test('a shot at something else than the planned sheet leaves that its row, also one that is sealed', async () => {
  const shooter = createShooter();
  shooter.startDay();
  const { core } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press(/Range conditions/);
  for (const distance of ['300', '500']) {
    type('Target distance', distance);
    await press('CALCULATE + ANNOUNCE');
    await press(/^Sheet being shot: .*, as planned for this distance/);
    await press('No shot of the Range Day');
    expect(screen.queryByText(/^First enter the result/)).toBeNull();
    await shoot();
  }
  const { shotEvents } = core.documents.latest().calibration;
  // Both shots are kept as records without a row, so they count for nothing in the plan.
  expect(shotEvents.map(({ evidenceRole, rangeDayRowId }) => [evidenceRole, rangeDayRowId])).toEqual([
    ['record_only', null],
    ['record_only', null],
  ]);
  // The last distance was 500 m. After another calculation its row is offered again, which shows
  // that it is still free.
  await press('CALCULATE + ANNOUNCE');
  screen.getByText(/, as planned for this distance$/);
});

// The shooter's ledger runs on the real time, so that its Range Day is one of today for the app.
test('whoever fired at a planned distance while hunting says so with one press, once the app calls that a shot of the Range Day', async () => {
  const shooter = createShooter({ now: nowIso });
  shooter.startDay({ 300: 'record_only' });
  const { core, shown } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press(/Range conditions/);
  type('Target distance', '300');
  await press('CALCULATE + ANNOUNCE');
  await shoot();
  const dialog = shown.at(-1)!;
  expect(dialog.message).toContain('It is the RECORD ONLY shot of the Range Day');
  // Corrects the record after the fact: the row waits for a solution again, while the shot stays
  // and still waits for its result, now without a row.
  act(() => dialog.buttons?.find(({ label }) => label === 'NOT OF THE RANGE DAY')?.onPress?.());
  const { calibration } = core.documents.latest();
  expect(rangeDayView(calibration)?.rows).toMatchObject([{ state: 'awaiting_solution' }]);
  expect(listPendingObservationShots(calibration)).toMatchObject([{ rangeDayRowId: null }]);
  await press('ENTER RESULT');
});

// The temperature is typed before the weather comes and counts as the shooter's own. The
// suggestion fills the other fields and leaves that one alone until it is expressly asked to
// replace it.
test('the weather fills in what the shooter did not type, and the rest only when asked', async () => {
  const { core } = openTab();
  await press(/Range conditions/);
  type('Temperature', '30');
  await press('Request location and environment suggestion');
  const conditions = () => core.documents.latest().environment;
  expect(conditions()).toMatchObject({ temperatureC: 30, pressureHpa: 861, windFromClock: 3 });
  // Conditions belong to this phone's moment: neither typing them nor fetching them marks the
  // document for syncing.
  expect(core.documents.latest().pendingSync).toBe(false);

  await press('Internet suggestion details');
  screen.getByText('Protected manual fields were not replaced: Temperature.');
  await press('Apply the latest suggestion to protected manual weather fields');
  expect(conditions().temperatureC).toBe(17);
});

// The pressure was typed on an earlier day, so the weather leaves it alone. The shooter reads both
// values and the day of the old one, and decides.
test('at another range the shooter is told which values are still those of the last one', async () => {
  const { environment, environmentProvenance } = createDefaultData();
  const typed = { pressureHpa: 1013, azimuthDeg: 180 };
  const atTheLast = applyManualEnvironmentEdit(
    environment,
    environmentProvenance,
    typed,
    '2026-01-10T12:00:00Z',
  );
  openTab({ ...PAIR, environment: atTheLast.environment, environmentProvenance: atTheLast.provenance });
  await press('Request location and environment suggestion');
  // Above the clicks, and where the weather was fetched.
  expect(
    screen.getAllByText(
      /^The suggested wind clock may not fit your line of fire\. .* Pressure is still your 1013.hPa of 10 January; the weather says 861.hPa\.$/,
    ),
  ).toHaveLength(2);
});

// Three states of the same pressure: an example that nobody measured, one fetched now, and one
// from an earlier day.
test('clicks for air that nobody has found here today say so', async () => {
  const { core } = openTab();
  screen.getByText(/^Not measured yet: 24.°C, 900.hPa and wind 14.km\/h from 12 o'clock\./);
  await press(/Range conditions/);
  type('Temperature', '21');
  // A value leaves the list as soon as it is typed. The fetched weather takes care of the others.
  screen.getByText(/^Not measured yet: 900.hPa and wind/);
  await press('Request location and environment suggestion');
  expect(screen.queryByText(/Not measured yet/)).toBeNull();

  const fetched = core.documents.latest().environmentProvenance;
  const updatedAt = '2026-01-10T12:00:00.000Z';
  // The old value may have been fetched or typed by hand. The remark has to be the same for both,
  // since its age is what matters.
  for (const earlier of [{ suggestionAt: updatedAt }, { source: 'manual' as const, suggestionAt: null }]) {
    const pressureHpa = { ...fetched.fields.pressureHpa, updatedAt, ...earlier };
    const environmentProvenance = { ...fetched, fields: { ...fetched.fields, pressureHpa } };
    act(() => core.documents.update((now) => ({ ...now, environmentProvenance })));
    expect(screen.getAllByText(/Still the weather of 10 January: 861.hPa\./)).toHaveLength(2);
  }
  await press('CALCULATE + ANNOUNCE');
  screen.getByText("21 °C · 861 hPa · Wind 20 km/h from 3 o'clock");
  // Old conditions don't stop the calculation, but the clicks aren't called current. Typing the
  // pressure anew, if only half a unit off, is enough to make them so.
  screen.getByText('OLD CONDITIONS — CHECK');
  type('Pressure', '861.5');
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('CURRENT');
});

// Each row has the hours that pass, the wind, the remarks on screen and the words said. With 0 the
// wind is told as "no wind", without a direction.
test.each([
  [
    9,
    10,
    [
      /^Still the weather of 9 h ago: 18.°C, 868.hPa and wind 10.km\/h from 3 o'clock\.$/,
      /^Still the shot angle of 9 h ago: 25°.down\.$/,
    ],
    /\. The weather is 9 hours old\. The shot angle is of an earlier shot\. Elev/,
  ],
  // A calm morning has a windy noon.
  [
    7,
    0,
    [
      /^Still the weather of 7 h ago: 18.°C, 868.hPa and no wind\.$/,
      /^Still the shot angle of 7 h ago: 25°.down\.$/,
    ],
    /\. The weather is 7 hours old\. The shot angle is of an earlier shot\. Elev/,
  ],
  [
    20,
    10,
    // At the turn of the year, the year stands beside the day.
    [
      /^Still the weather of \d+ \w+( \d+)?: 18.°C, [^.]*\.$/,
      /^Still the shot angle of \d+ \w+( \d+)?: 25°.down\.$/,
    ],
    /\. The weather is of another day\. The shot angle is of an earlier shot\. Elev/,
  ],
])(
  'weather that became %i hours old while the app lay open is told, and said with the clicks: wind %i',
  async (hours, windSpeedKmh, told, heard) => {
    const { environment, environmentProvenance } = createDefaultData();
    const wind = { windSpeedKmh, windFromClock: 3 };
    const measured = { temperatureC: 18, pressureHpa: 868, shotAngleDeg: -25, ...wind };
    // The provenance is taken out by its own name because the document calls that field
    // differently. What remains in `typed` is the environment.
    const { provenance, ...typed } = applyManualEnvironmentEdit(environment, environmentProvenance, measured);
    const { said, time, setAppState } = openTab({ ...PAIR, ...typed, environmentProvenance: provenance });
    await press('CALCULATE + ANNOUNCE');
    screen.getByText('CURRENT');
    expect(screen.queryByText(/Still the weather of/)).toBeNull();
    vi.setSystemTime(Date.now() + hours * 60 * 60_000);
    onTestFinished(() => void vi.useRealTimers());
    // There are two ways to notice that time has passed. Below twelve hours the app stays open and
    // its own timer has to do it, and at 20 hours the app comes back to the front.
    act(() => (hours < 12 ? time.pass(10 * 60_000) : setAppState('active')));
    screen.getByText('OLD CONDITIONS — CHECK');
    for (const text of told) expect(screen.getAllByText(text)).not.toHaveLength(0);
    await press('ANNOUNCE CLICKS AGAIN');
    expect(said[1]).toMatch(heard);
    // One age is enough to hear.
    await press(/Range conditions/);
    // Now the wind is fresh and the rest old, so the values have different ages. The speech still
    // mentions the age of the weather just once.
    type('Wind speed', '11');
    vi.setSystemTime(Date.now() + 3 * 60 * 60_000);
    await press('CALCULATE + ANNOUNCE');
    expect(said[2]?.match(/The weather is/g)).toHaveLength(1);
  },
);

// The angle was typed for 400 m. At 700 m it is still calculated with, but the clicks are marked,
// and the speech says where the angle comes from.
test('an angle that is left from another distance is told, and one that the distance makes impossible asked about', async () => {
  const { shown, said } = openTab();
  await press(/Range conditions/);
  type('Target distance', '400');
  type('Shot angle', '-35');
  await press('CALCULATE + ANNOUNCE');
  const leftOver = /Still the shot angle of another distance: 35°.down\./;
  expect(screen.queryByText(leftOver)).toBeNull();
  type('Target distance', '700');
  expect(screen.getAllByText(leftOver)).toHaveLength(1);
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('OLD CONDITIONS — CHECK');
  expect(said[1]).toMatch(/^700 metres, 35 degrees down\. .*The shot angle is of an earlier shot\./);
  // Typing the same angle once more settles it. The step over -3 makes it a real change of the
  // field, as somebody retyping it would cause.
  for (const text of ['-3', '-35']) type('Shot angle', text);
  expect(screen.queryByText(leftOver)).toBeNull();

  // The sine of 35 degrees is 0.574, so a target 1000 m away would lie 574 m below. That is why
  // this distance raises the question.
  type('Target distance', '1000');
  await press('CALCULATE + ANNOUNCE');
  expect(shown).toMatchObject([
    {
      message:
        'A shot angle of 35°\u00a0down puts a target at 1000\u00a0m 574\u00a0m below you. Is it right?',
    },
  ]);
});

// The angle of 20 degrees was typed for 550 m. Going elsewhere brings the remark, and returning to
// 550 m takes it away without anything being settled.
test('a slope is told as another distance’s until somebody settles it, a level angle never; the way leads to the field and back', async () => {
  const { time } = openTab();
  await press(/Range conditions/);
  const leftOver = /^Still the shot angle of another distance/;
  const shootAt = async (distance: string, angle?: string) => {
    type('Target distance', distance);
    if (angle !== undefined) type('Shot angle', angle);
    await press('CALCULATE + ANNOUNCE');
    act(() => time.pass(3000));
  };
  await shootAt('550', '20');
  // Calculating and looking at the clicks again and again must not count as agreement, so the
  // remark has to survive several rounds.
  for (const _ of [1, 2, 3, 4]) {
    await shootAt('850');
    expect(screen.getAllByText(leftOver)).not.toHaveLength(0);
    screen.getByText('OLD CONDITIONS — CHECK');
  }
  await shootAt('550');
  expect(screen.queryByText(leftOver)).toBeNull();
  await shootAt('850');
  expect(screen.getAllByText(leftOver)).not.toHaveLength(0);
  // The button leads to the field, and calculating from there confirms the unchanged angle for
  // this distance.
  await press(/^SHOT ANGLE: 20°\sUP/);
  await press('CALCULATE WITH THIS ANGLE');
  expect(screen.queryByText(leftOver)).toBeNull();
  act(() => time.pass(3000));

  // A level angle is the usual case and is told nowhere as left over.
  await shootAt('550', '0');
  for (const distance of ['450', '700']) {
    await shootAt(distance);
    expect(screen.queryByText(leftOver)).toBeNull();
  }

  await press(/^SHOT ANGLE: LEVEL/);
  // The way there puts the cursor into the field. The way back ends in a calculation, after which
  // its button is gone.
  expect(document.activeElement).toBe(screen.getByLabelText('Shot angle'));
  type('Shot angle', '-20°');
  await press('CALCULATE WITH THIS ANGLE');
  screen.getByText('700 M FIRING SOLUTION · 20° DOWN');
  expect(screen.queryByText('CALCULATE WITH THIS ANGLE')).toBeNull();
});

// Entries can't be ordered by their time alone: the first one was typed while the clock was nine
// hours ahead, so the later ones bear earlier times.
test('an angle belongs to the distance it was typed for, also after a clock that was ahead is set right', async () => {
  openTab();
  await press(/Range conditions/);
  const leftOver = /^Still the shot angle of another distance/;
  const shootAt = async (distance: string, angle: string) => {
    type('Target distance', distance);
    type('Shot angle', angle);
    // A second passes after typing, so that the entry and the calculation don't share the same
    // time.
    vi.setSystemTime(Date.now() + 1000);
    await press('CALCULATE + ANNOUNCE');
  };
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(Date.now() + 9 * 60 * 60_000);
  await shootAt('430', '35');
  vi.setSystemTime(Date.now() - 9 * 60 * 60_000);
  // The clock is right again and the distance differs from the 430 m of the first angle, so that
  // angle is told as left over.
  type('Target distance', '400');
  expect(screen.getAllByText(leftOver)).not.toHaveLength(0);
  for (const [distance, angle] of [
    ['400', '25'],
    ['285', '-12'],
  ] as const) {
    await shootAt(distance, angle);
    expect(screen.queryByText(leftOver)).toBeNull();
  }
  // 400 m had an angle of its own, but the last one was typed for 285 m, and this is what counts.
  type('Target distance', '400');
  expect(screen.getAllByText(leftOver)).not.toHaveLength(0);
});

// The side of an angle can come from a sign, from a word or from the two buttons. The steps go
// through how long each of them lasts for the numbers typed after it.
test('nobody has to know which way a shot angle has the minus', async () => {
  const { core } = openTab();
  await press(/Range conditions/);
  const angle = () => core.documents.latest().environment.shotAngleDeg;
  // Sends a change for each key and returns what is stored at the end, since a side or a unit
  // becomes readable only with the last letters.
  const typeByKeys = (text: string) => {
    const field = screen.getByLabelText('Shot angle');
    fireEvent.focus(field);
    for (let end = 1; end <= text.length; end += 1) {
      fireEvent.change(field, { target: { value: text.slice(0, end) } });
    }
    fireEvent.blur(field);
    return angle();
  };
  expect(typeByKeys('15')).toBe(15);
  fireEvent.click(screen.getByRole('radio', { name: 'Shot angle direction: DOWN' }));
  expect(angle()).toBe(-15);
  // The side stays until another one is named, and is asked about: the next target may lie above.
  expect(typeByKeys('16')).toBe(-16);
  // 16 after 15 passes in silence, while 25 is far enough from it to be asked about. In both cases
  // the button chosen before decides the side.
  expect(screen.queryByText(/^DOWN is still chosen/)).toBeNull();
  expect(typeByKeys('25')).toBe(-25);
  screen.getByText('DOWN is still chosen from before. If that is right, press DOWN.');
  fireEvent.click(screen.getByRole('button', { name: 'Change Shot angle to 25 UP' }));
  expect(angle()).toBe(25);
  expect(screen.queryByText(/^DOWN is still chosen/)).toBeNull();
  // A side typed as a word replaces the question. It holds for that number alone: the bare 30 that
  // follows is up again.
  expect(typeByKeys('20 down')).toBe(-20);
  expect(screen.queryByText(/^DOWN is still chosen/)).toBeNull();
  expect(typeByKeys('30')).toBe(30);
  fireEvent.click(screen.getByRole('radio', { name: 'Shot angle direction: DOWN' }));
  expect(angle()).toBe(-30);
  expect(screen.queryByText(/^DOWN is still chosen/)).toBeNull();
  expect(typeByKeys('12 up')).toBe(12);
  expect(typeByKeys('15 deg')).toBe(15);
  expect(typeByKeys('15° down')).toBe(-15);
  screen.getByRole('button', { name: /^SHOT ANGLE: 15°.DOWN/ });
  // Nothing lies below or above at 0, yet a side chosen there is remembered for the next number.
  expect(typeByKeys('0')).toBe(0);
  fireEvent.click(screen.getByRole('radio', { name: 'Shot angle direction: DOWN' }));
  expect(typeByKeys('8')).toBe(-8);

  // Whoever types signs, as a rangefinder shows them, goes on in signs.
  expect(typeByKeys('-40')).toBe(-40);
  expect(screen.getByLabelText<HTMLInputElement>('Shot angle').value).toBe('-40');
  await press('CALCULATE + ANNOUNCE');
  // After a number with a sign, one without is taken as positive, and no side is carried over,
  // even though a calculation lies between.
  expect(typeByKeys('25')).toBe(25);

  // An unknown word isn't guessed at. The button quotes the text as it was typed instead of
  // showing an angle.
  typeByKeys('15 below');
  screen.getByRole('button', { name: /^SHOT ANGLE: “15 below”/ });
});

// The button is clicked directly, without the waiting of `press`, so the tab is gone while the
// request is still under way. The pause afterwards gives the reply time to arrive.
test('a weather reply that comes after the tab was left changes nothing', async () => {
  const { core, tab } = openTab();
  fireEvent.click(button('Request location and environment suggestion'));
  tab.unmount();
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(core.documents.latest().environment).toEqual(createDefaultData().environment);
});

// Rifle and load change in one step. After the first tap the old rifle still has to be in use, and
// after the second both are new and the chooser has closed.
test('another rifle becomes active together with its load', async () => {
  const { core } = openTab();
  await press(/Show active firing profile details/);
  await press('CHANGE FIRING PROFILE');
  const chooser = within(screen.getByRole('dialog'));
  fireEvent.click(chooser.getByText('Old rifle'));
  expect(core.documents.latest().activeRifleId).toBe('rifle-1');
  fireEvent.click(chooser.getByText('Old load'));
  expect(core.documents.latest()).toMatchObject({ activeRifleId: 'rifle-2', activeLoadId: 'load-2' });
  expect(screen.queryByRole('dialog')).toBeNull();
});

// Changing the pair calculates by itself when that makes sense: not for the same load, not over a
// typed dial, and not with a load that lacks its velocity.
test('whoever takes another load to shoot with gets its clicks, once it can be calculated with', async () => {
  const untested = { ...exampleLoad, id: 'load-3', name: 'New load', muzzleVelocityFps: 0 };
  const { core, said, shown } = openTab({ ...PAIR, loads: [...PAIR.loads, untested] });
  const choose = async (...names: RegExp[]) => {
    for (const name of [/^Change rifle and load/, ...names]) await press(name);
  };
  const { lastSolution } = core.documents.latest();
  // Taking the load that is already in use changes nothing, not even the identity of the solution.
  await choose(/^Match load/);
  expect(core.documents.latest().lastSolution).toBe(lastSolution);

  await choose(/^Old rifle/, /^Old load/);
  expect(core.documents.latest().lastSolution).toMatchObject({ rifleId: 'rifle-2', loadId: 'load-2' });
  screen.getByText('CURRENT');
  expect(said).toHaveLength(1);

  // Also where the rifle was chosen elsewhere.
  act(() => void core.subject(createSolution).selectRifle('rifle-2'));
  await act(async () => fireEvent.click(screen.getByRole('radio', { name: 'Load: Old load' })));
  screen.getByText('CURRENT');
  expect(said).toHaveLength(2);

  // A dial was typed and not yet recorded. Changing the pair now says nothing new, and on
  // returning the typed value and its side are still there.
  type('Actual wind dial', '-2');
  await choose(/^Range rifle/, /^Match load/);
  expect(said).toHaveLength(2);
  await choose(/^Old rifle/, /^Old load/);
  expect(screen.getByLabelText<HTMLInputElement>('Actual wind dial').value).toBe('-2');
  expect(screen.getByRole('radio', { name: 'Wind dial direction: LEFT' }).ariaChecked).toBe('true');

  // The new load has a velocity of 0, which counts as missing. The old clicks stay as previous
  // ones, and no dialog interrupts the choice.
  await choose(/^Range rifle/, /^New load/);
  screen.getByText(/^COMPLETE PROFILE: /);
  screen.getByText('PREVIOUS — RECALCULATE');
  expect(shown).toEqual([]);
});

/** A calibration that was applied, and the way to change its load afterwards. */
function openCalibrated(alsoDo: (shooter: ReturnType<typeof createShooter>) => void = () => {}) {
  // The calibration brings the example load from a coefficient of 0.300 down to 0.260. `alsoDo`
  // runs after that and before the ledger is handed over, so a test can add to its history.
  const shooter = createShooter();
  shooter.calibrate();
  alsoDo(shooter);
  const { core, shown } = openTab({ ...PAIR, calibration: shooter.ledger });
  // Replaces the loads by the example with the given change. Changes don't add up: each call
  // starts from the untouched example again.
  const editLoad = (change: Partial<LoadProfile>) =>
    act(() => core.documents.update((now) => ({ ...now, loads: [{ ...exampleLoad, ...change }] })));
  // Presses a button of the newest dialog, found by the beginning of its label, as the rest of it
  // may hold values.
  const answer = (label: RegExp) =>
    act(() =>
      shown
        .at(-1)
        ?.buttons?.find((choice) => label.test(choice.label))
        ?.onPress?.(),
    );
  return { core, shown, editLoad, answer };
}

// A coefficient that was fitted with a wrong velocity made up for that error. So a corrected
// velocity raises the question whether it should go too.
test('a calibration that made up for a wrong velocity ends with it, and one that is kept is told among the details only', async () => {
  const { core, shown, editLoad, answer } = openCalibrated();
  await press(/Show active firing profile details/);
  screen.getByText('0.260');
  screen.getByText('APPLIED CALIBRATION · RECORD 0.300');
  editLoad({ muzzleVelocityFps: exampleLoad.muzzleVelocityFps - 80 });
  // One place shows the caution while there is no solution. After calculating, a second one stands
  // beside the clicks.
  expect(screen.getAllByText(/^The calibrated G7 BC 0.260 was found with/)).toHaveLength(1);
  editLoad({ muzzleVelocityFps: exampleLoad.muzzleVelocityFps - 100 });
  await press('CALCULATE + ANNOUNCE');
  const caution = /^The calibrated G7 BC 0.260 was found with muzzle velocity 2700.fps \(now 2600.fps\)\./;
  expect(screen.getAllByText(caution)).toHaveLength(2);
  fireEvent.click(screen.getAllByText(caution)[1]!);
  expect(shown.at(-1)).toMatchObject({ title: 'Was the muzzle velocity 2700\u00a0fps wrong?' });
  // Clears the mark for syncing, so that the next check shows that the answer itself has set it.
  act(() => core.documents.adopt({ ...core.documents.latest(), pendingSync: false }));
  answer(/^NO, KEEP 0.260/);
  // The other phones would ask the same.
  expect(core.documents.latest().pendingSync).toBe(true);
  expect(core.documents.latest().lastSolution?.inputs.bcG7).toBeCloseTo(0.26, 3);

  // The answer can be taken back there.
  expect(screen.queryByText(caution)).toBeNull();
  await press('Show saved solution inputs, solver and provenance');
  fireEvent.click(screen.getByText(caution));
  // The second answer overrules the first: the calibration ends and the coefficient of the record
  // counts again, with the new velocity.
  answer(/^YES, USE 0.300/);
  expect(screen.queryByText(caution)).toBeNull();
  await press('CALCULATE + ANNOUNCE');
  expect(core.documents.latest().lastSolution?.inputs).toMatchObject({ bcG7: 0.3, muzzleVelocityFps: 2600 });
});

// A calibration was judged by a result at 500 m that the shooter hadn't been told. Correcting that
// one takes away the ground it stands on, though the coefficient itself is unchanged.
test('a calibration whose blind result was corrected stands beside the clicks, which are green no more, until it is reverted', async () => {
  const { core, shown, answer } = openCalibrated();
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('CURRENT');
  const { calibration } = core.documents.latest();
  const blind = calibration.dopeObservations.at(-1)!;
  const corrected = { ...entriesOf(blind), impactVertical: '-14.5' };
  // The id of the old observation goes along, so this is saved as a correction of it and not as
  // another result.
  const { ledger } = taken(saveShotResult(calibration, blind.shotEventId, corrected, nowIso(), blind.id));
  act(() => core.documents.update((now) => ({ ...now, calibration: ledger })));
  screen.getByText('CHECK THE CALIBRATION');
  const caution = /^The calibrated G7 BC 0.260 rests on a result at 500.m that was corrected since\./;
  fireEvent.click(screen.getAllByText(caution).at(-1)!);
  expect(shown.at(-1)).toMatchObject({ title: 'Calibrate again?' });
  answer(/^USE 0.300/);
  await press('CALCULATE + ANNOUNCE');
  screen.getByText('CURRENT');
  expect(screen.queryByText(caution)).toBeNull();
});

// Charge and velocity change together here. That means other rounds and not a mistyped velocity,
// so the question differs from the one in the test above.
test('a calibration that was shot with other rounds is asked about once, and their velocity was no slip', async () => {
  const { shown, editLoad, answer } = openCalibrated();
  const rounds = { powder: 'Veld 5', powderChargeGrains: 39.6 };
  editLoad({ ...rounds, muzzleVelocityFps: exampleLoad.muzzleVelocityFps - 100 });
  const caution = /^The calibrated G7 BC 0.260 was found with 41.gr Veld 5 \(now 39.6.gr Veld 5\)\./;
  await press(caution);
  expect(shown.at(-1)).toMatchObject({ title: 'Does G7 BC 0.260 hold for these rounds?' });
  answer(/^YES, KEEP 0.260/);
  // Another charge after the answer raises no new question: keeping the coefficient was meant for
  // differing rounds as such.
  editLoad({ ...rounds, powderChargeGrains: 40.6 });
  expect(screen.queryByText(/^The calibrated G7/)).toBeNull();
});

// A second calibration was applied and taken back after the first one, so the first can no longer
// be reverted. The answer opens the load instead, where another value can be entered.
test('a calibration that can’t be reverted any more ends with another value in the load', async () => {
  const { core, editLoad, answer } = openCalibrated((shooter) => {
    shooter.trueBcG7 = 0.24;
    shooter.calibrate([500, 700, 800]);
    shooter.decide('revert');
  });
  editLoad({ muzzleVelocityFps: exampleLoad.muzzleVelocityFps - 100 });
  await press(/^The calibrated G7 BC 0.260 was found with/);
  answer(/^YES, OPEN THE LOAD/);
  expect(core.subject(createFormRequests).getState().request).toEqual({ kind: 'load', id: 'load-1' });
});

// The record itself was given another coefficient, which ended the calibrated one. The remark is
// there so that nobody goes on believing in 0.260.
test('a calibrated coefficient that is no longer used is told until the shooter calls it right', async () => {
  const { editLoad, answer } = openCalibrated();
  editLoad({ bcG7: 0.31 });
  await press('CALCULATE + ANNOUNCE');
  const sentence =
    /^The solution uses the record’s G7 BC 0.310: the calibrated 0.260 ended when the record was changed\./;
  // The sentence stands in more than one place. The first is skipped, so that the one beside the
  // clicks is pressed.
  const [besideClicks] = screen.getAllByText(sentence).slice(1);
  fireEvent.click(besideClicks!);
  answer(/^IT IS RIGHT/);
  expect(screen.queryByText(sentence)).toBeNull();
});

// Two results to fit, a proposal and a blind result at 500 m bring the calibration to the point
// where it awaits a decision. The miss at 600 m comes on top, so both remarks stand there at once.
test('a calibration that waits, and a miss with the same clicks, stand beside them and lead to the results', async () => {
  const shooter = createShooter();
  shooter.startDay();
  for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
  shooter.propose();
  shooter.enterResult(shooter.fire(500));
  shooter.decide('evaluate');
  const shot = shooter.fire(600);
  shooter.enterResult(shot, { impactVertical: '+30' });
  const { core } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press('CALCULATE + ANNOUNCE');
  await press(/waits for APPLY or REJECT\./);
  expect(core.navigation.getState()).toMatchObject({ tab: 'records', recordTab: 'dope' });
  // One group that the others speak against is no reason to forget them.
  await press(/^On 1 May, \d+ UP hit 30 cm high at 600 m\. Your other results speak against that: /);
  // The request asks for reading the result and not for entering one, as it is already complete.
  expect(core.subject(createResultRequests).getState().request).toEqual({
    shotEventId: shot.id,
    isToRead: true,
  });
});

// Both results are finished from the same ledger and joined afterwards, as when two phones sync.
// Neither may win in silence.
test('a result that two phones finished differently is told beside the clicks, and leads to where its shooter says which is right', async () => {
  const shooter = createShooter();
  const { id } = shooter.fire(300);
  const finish = (impactVertical: string) =>
    taken(saveShotResult(shooter.ledger, id, { ...MEASURED, impactVertical }, shooter.now())).ledger;
  const calibration = joinCalibrationLedgers(finish('-9'), finish('+9'));
  const { core } = openTab({ ...PAIR, calibration });
  await press('CALCULATE + ANNOUNCE');
  await press(/^Two phones entered different results of the shot at 300 m /);
  // Here the result is opened for entering, because its shooter has to say which one is true.
  expect(core.subject(createResultRequests).getState().request).toEqual({ shotEventId: id, isToRead: false });
});

// Here the misses ask for other clicks. The calculated number stays visible, but the one from the
// results is named as the one to dial.
test('where a group has shown other clicks, those are the ones to dial, seen and heard, and the shot is recorded by its number', async () => {
  const shooter = createShooter();
  shooter.enterResult(shooter.fire(100), { impactVertical: '-5' });
  const { elevationClicks: fired } = shooter.calculate(600).solution;
  shooter.enterResult(shooter.fire(600), { impactVertical: '-70' });
  const { said, core } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press(/Range conditions/);
  type('Target distance', '600');
  await press('CALCULATE + ANNOUNCE');
  // 70 cm are 16 clicks of ¼ MOA there, and what the load misses at the zero is in them.
  const needed = fired + 16;
  // The texts are joined, so the calculated number, the one to dial and the condition follow one
  // another. It holds only if the scope wasn't zeroed since.
  expect(clicks()?.replaceAll('\u00a0', ' ')).toBe(
    `ELEVATION CLICKS${fired}UPcalculatedBy your results, dial${needed} UPunless zeroed since`,
  );
  expect(said[0]).toContain(
    `Elevation adjustment: ${fired} clicks up. By your results, dial ${needed} clicks up, unless zeroed since.`,
  );
  screen.getByText(/^Or leave both turrets at zero and, by your results, hold \d+(\.\d+)?.MOA up/);
  // Both numbers can be recorded with one press, as the app can't know which one the shooter
  // trusted.
  button(new RegExp(`^I USED ${fired}.UP`));
  await press(new RegExp(`^I USED ${needed}.UP`));
  expect(core.documents.latest().calibration.shotEvents.at(-1)?.actualInitialDial.elevationClicks).toBe(
    needed,
  );
});

// A miss at 600 m may come from the zero or from the velocity. A shot at 100 m tells them apart,
// so it is asked for first, and pressing calculates for that distance.
test('after a miss, the way leads to a shot at the zero before it leads to the velocity', async () => {
  const shooter = createShooter();
  shooter.enterResult(shooter.fire(600), { impactVertical: '+30' });
  const { core } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press('CALCULATE + ANNOUNCE');
  await press(/^The zero or the velocity may be off: shoot at 100 m first\. SET 100.m/);
  expect(core.documents.latest().lastSolution?.distanceM).toBe(100);
  expect(core.navigation.getState().tab).toBe('solution');

  // The zero is now known to be right. Only this makes the velocity the next suspect, and the same
  // spot leads to the records instead.
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  act(() => core.documents.update((now) => ({ ...now, calibration: shooter.ledger })));
  await act(async () => core.subject(createSolution).shootAt(600));
  await press(/^Is 2700.fps right\?/);
  expect(core.navigation.getState().tab).toBe('records');
});

// The results are dated now, since the question is meant for somebody who has just shot. Without
// wind, the miss is one of the elevation alone.
test('whoever has just missed at the zero is asked once whether the scope was turned, before clicks for elsewhere go by that', async () => {
  const shooter = createShooter({ now: () => new Date().toISOString(), conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(100), { impactVertical: '4 high', shotCount: '3' });
  const { core, shown } = openTab({ ...PAIR, calibration: shooter.ledger });
  const { shootAt } = core.subject(createSolution);
  // At the zero distance itself there is no question, as clicks for there don't carry the error
  // elsewhere. The first other distance brings it.
  await act(async () => shootAt(100));
  expect(shown).toEqual([]);
  await act(async () => shootAt(300));
  expect(shown).toEqual([expect.objectContaining({ title: 'Does Match load hit at the 100\u00a0m zero?' })]);
  act(() => shown[0]!.buttons!.find(({ label }) => label === 'LATER')!.onPress?.());
  // Putting it off counts as an answer for the next distance, so there is still one dialog.
  await act(async () => shootAt(400));
  expect(shown).toHaveLength(1);
});

// Shots 4 cm high at 100 m ask for less elevation, so their part is negative. It has to be listed,
// or the sum would be off by more than an MOA.
test('the contributions in the details add up to the elevation, also with a miss at the zero in it', async () => {
  const shooter = createShooter({ now: () => new Date().toISOString(), conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(100), { impactVertical: '4 high', shotCount: '3' });
  const { core } = openTab({ ...PAIR, calibration: shooter.ledger });
  act(() => core.documents.update((now) => withMissStanding(now, shooter.calculate(600).solution)));
  await press('CALCULATE + ANNOUNCE');
  await press('Show saved solution inputs, solver and provenance');
  const [, elevation] = /([\d.]+)\sMOA/.exec(screen.getByText('ELEVATION').parentElement?.textContent ?? '')!;
  const parts = screen.getByText(/^Contributions .* miss at the zero -1\.\d+$/).textContent!;
  // Adds the numbers with a decimal point in that line. A part told as "n/a" is skipped, and the
  // result may differ by less than 0.05, as the parts are rounded.
  const sum = [...parts.matchAll(/ (-?\d+\.\d+)/g)].reduce((all, [, moa]) => all + Number(moa), 0);
  expect(sum).toBeCloseTo(Number(elevation), 1);
});

// The solution that is stored belongs to another load and would raise the question about the zero.
// As the active load has no velocity, that comes first and is the single dialog.
test('where nothing can be calculated, nobody is asked about the zero of the clicks before', async () => {
  const shooter = createShooter({ now: () => new Date().toISOString(), conditions: { windSpeedKmh: 0 } });
  shooter.enterResult(shooter.fire(100), { impactVertical: '4 high', shotCount: '3' });
  const { core, shown } = openTab({
    ...PAIR,
    loads: [exampleLoad, { ...exampleLoad, id: 'load-2', name: 'New load', muzzleVelocityFps: 0 }],
    activeLoadId: 'load-2',
    calibration: shooter.ledger,
    lastSolution: shooter.calculate(300).solution,
  });
  await act(async () => core.subject(createSolution).shootAt(400));
  expect(shown.map(({ title }) => title)).toEqual(['Complete this profile first']);
});

// The shooter's coefficient equals that of the load, so distance by itself causes no miss. A shift
// that is the same angle everywhere then points to the zero and not to the velocity.
test('the same miss at several distances is one thing to do, seen and heard: the zero comes next, and no velocity is asked about', async () => {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7, conditions: { windSpeedKmh: 0 } });
  // The first round hits as calculated, the second 2 MOA low, which is 8 clicks of a quarter MOA.
  // The later round is what counts at each distance, and the earlier must not be said to speak
  // against it.
  for (const lowMoa of [0, 2]) {
    for (const distanceM of [400, 600, 800]) shooter.enterResult(shooter.fire(distanceM), {}, lowMoa);
  }
  const { core, said } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press('CALCULATE + ANNOUNCE');
  expect(said[0]).toContain('The same miss at every distance. Check the zero.');
  expect(said[0]).not.toContain('speak against');
  expect(screen.queryByText(/^Is 2700.fps right/)).toBeNull();
  await press(/^The same miss at 3 distances, about 8 clicks low: check the zero at 100 m\. SET 100.m/);
  expect(core.documents.latest().lastSolution?.distanceM).toBe(100);
});

// The shots were fired with a scope of quarter MOA clicks. The record now says 0.1 mil and calls
// the old value an error, so the old shots count with clicks that they never had.
test('whoever called a new scope’s click a corrected record finds the way back where their results ask for other clicks', async () => {
  const shooter = createShooter({ trueBcG7: exampleLoad.bcG7 });
  for (const distanceM of [100, 600]) shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' });
  const [former] = PAIR.rifles;
  const sight = { sightHeightMm: former!.sightHeightMm, clickUnit: 'mil', clickValue: 0.1 } as const;
  const correctedSight = { right: sight, wrong: [sightOf(former!)] };
  // The click is stored twice at a rifle, in use and as entered by hand, and both have to agree
  // here.
  const manual = { manualClickUnit: sight.clickUnit, manualClickValue: sight.clickValue };
  const rifles = [{ ...former!, ...sight, ...manual, correctedSight }];
  const { core, shown } = openTab({ ...PAIR, rifles, calibration: shooter.ledger });
  await press('CALCULATE + ANNOUNCE');
  const asked = /^Is the scope another one by now\? With clicks of ¼.MOA/;
  await press(asked);
  // The last button confirms that it was another scope. The rifle keeps the new click, while the
  // old shots get theirs back.
  act(() => shown.at(-1)?.buttons?.at(-1)?.onPress?.());
  expect(screen.queryByText(asked)).toBeNull();
  const document = core.documents.latest();
  expect(document.rifles[0]).toMatchObject(sight);
  expect(flightLedger(document).shotEvents[1]!.actualInitialDial).toMatchObject({
    clickUnit: 'moa',
    clickValue: 0.25,
  });
});

// The record is a second copy of the result, kept beside the ledger. The ledger never changes
// here, yet its miss is told only while the record exists and isn't in the trash.
test('a result that its owner has put away tells nothing of the clicks', async () => {
  const shooter = createShooter();
  const { dopeRecord } = shooter.enterResult(shooter.fire(600), { impactVertical: '+30' });
  const { core } = openTab({ ...PAIR, calibration: shooter.ledger, dopeRecords: [dopeRecord!] });
  const miss = () => screen.queryByText(/hit 30 cm high at 600 m/);
  await press('CALCULATE + ANNOUNCE');
  expect(miss()).toBeTruthy();
  const keep = (dopeRecords: LocalData['dopeRecords']) =>
    act(() => core.documents.update((now) => ({ ...now, dopeRecords })));
  keep([{ ...dopeRecord!, trashedAt: '2026-05-02T08:00:00.000Z' }]);
  expect(miss()).toBeNull();
  keep([dopeRecord!]);
  expect(miss()).toBeTruthy();
  // Deleted for good.
  keep([]);
  expect(miss()).toBeNull();
});

// A charge can exceed the maximum in the load's own field or in its name. Each has a notice of its
// own, and the second can be put to rest by comparing.
test('a load above its published maximum is not named without that, and the way to it', async () => {
  const said = { planId: 'p1', plan: 'Ladder', rifleId: 'rifle-1', cartridge: '', powder: 'N 150' };
  const { bullet, bulletWeightGrains } = exampleLoad;
  const publishedCharges = [{ ...said, bullet, bulletWeightGrains, mostGrains: 42 }];
  const loads = [{ ...exampleLoad, powder: 'N 150', powderChargeGrains: 41.9 }];
  const { core, shown } = openTab({ ...PAIR, loads, publishedCharges });
  const notice = /^Charge above the published maximum/;
  expect(screen.queryByText(notice)).toBeNull();
  // 41.9 grains were below the published 42 and gave no notice. 43 are above it.
  act(() => core.documents.update((now) => ({ ...now, loads: [{ ...loads[0]!, powderChargeGrains: 43 }] })));
  await press(notice);
  expect(shown.at(-1)?.message).toContain('43 gr exceeds the published maximum of 42 gr');
  act(() => shown.at(-1)?.buttons?.at(-1)?.onPress?.());
  expect(core.subject(createFormRequests).getState().request).toEqual({ kind: 'load', id: 'load-1' });

  // Whoever takes a box by its name goes by that.
  act(() => core.documents.update((now) => ({ ...now, loads: [{ ...loads[0]!, name: 'Match 43.0 gr' }] })));
  expect(screen.queryByText(notice)).toBeNull();
  await press(/^Its name or notes tell of a charge above the published maximum/);
  expect(shown.at(-1)?.message).toContain('“43.0 gr” is written here');
  const ofWords = /^Its name or notes tell of a charge/;
  // Marks this load as compared. That holds for what was written then, so the changes below bring
  // the notice back.
  act(() => core.documents.update(withCompared('load-1')));
  expect(screen.queryByText(ofWords)).toBeNull();
  const rename = (name: string, powderChargeGrains: number) =>
    act(() =>
      core.documents.update((now) => ({
        ...now,
        loads: now.loads.map((load) => ({ ...load, name, powderChargeGrains })),
      })),
    );
  // The name now tells of another charge than the one that was compared, while the field stays
  // below the maximum.
  rename('Match 43.5 gr', 41.9);
  expect(screen.queryByText(ofWords)).toBeTruthy();
  // Nothing but its name says then what the rounds hold.
  rename('Match 43.0 gr', 0);
  expect(screen.queryByText(ofWords)).toBeTruthy();
});

// The warning has to reach the shooter on each way to the clicks: by ear, on screen before the
// number, and again when the shot is recorded.
test('nobody gets the clicks of a load above its published maximum without that', async () => {
  const { id: rifleId } = exampleRifle;
  const loads = [{ ...exampleLoad, powder: 'N 150', powderChargeGrains: 43 }];
  const { cartridge, bullet, bulletWeightGrains, powder } = loads[0]!;
  const said = { planId: 'p1', plan: 'Ladder', rifleId, cartridge, bullet, bulletWeightGrains, powder };
  const tab = openTab({ ...PAIR, loads, publishedCharges: [{ ...said, mostGrains: 42 }] });
  await press('CALCULATE + ANNOUNCE');
  // Said exactly once, though more than one part of the app knows of it.
  expect(tab.said.at(-1)?.match(/above the published maximum/g)).toHaveLength(1);
  expect(screen.queryByText('CURRENT')).toBeNull();
  const clicks = screen.getByText('ELEVATION CLICKS');
  const notices = screen.getAllByRole('button', { name: /^Charge above the published maximum/ });
  expect(notices).toHaveLength(2);
  // The position says that the clicks follow the notice in the document, so the warning is read
  // before the number.
  expect(notices[1]!.compareDocumentPosition(clicks)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
  await press('I USED / SHOT THIS SOLUTION');
  expect(tab.shown.at(-1)?.message).toMatch(/^43 gr exceeds the published maximum of 42 gr/);

  // Without the published maximum there is nothing to exceed, and the same clicks are current.
  act(() => tab.core.documents.update((now) => ({ ...now, publishedCharges: [] })));
  expect(screen.queryByText('CURRENT')).toBeTruthy();
});

// The load names one lot of powder and the box another, and a session measured the box with 2660
// fps. The clicks still count with the load's 2700.
test('who shoots from a box that was measured reads how fast it is, and goes on with it by one press', async () => {
  const lot = (name: string) => ({ powder: `Harrier lot ${name}`, powderChargeGrains: 41 });
  const load = { ...exampleLoad, ...lot('6') };
  const box = { id: 'box', loadId: load.id, loadedAt: '2024-02-14', lot: 'M-01', ...lot('7') };
  const { bullet, bulletWeightGrains } = load;
  const session = {
    ...{ id: 's1', loadId: load.id, source: 'garmin', meanFps: 2660, calibrationEvents: [] },
    ...{
      createdAt: '2026-03-01T10:00:00.000Z',
      fromBox: { ...box, name: 'M-01', bullet, bulletWeightGrains },
    },
  };
  const { core } = openTab({
    ...PAIR,
    loads: [load],
    reloadBatches: [box],
    chronographSessions: [session],
  } as unknown as LocalData);
  await press('CALCULATE + ANNOUNCE');
  await press(/^Rounds being shot/);
  await press(/M-01/);
  await press(/measured 2660\sfps with that, and these clicks count with 2700\sfps\. GO ON WITH THIS BOX/);
  // The form gets both, the powder of the box and its velocity. One without the other would
  // describe rounds that don't exist.
  const { request } = core.subject(createFormRequests).getState();
  expect(request).toMatchObject({ id: load.id, entries: { powder: 'Harrier lot 7', velocity: '2660' } });
});

// Both boxes have the same charge, so neither can be recognised by it. The shooter has to choose,
// and the choice has to stay with its load.
test('the box that rounds come from is named where its shot is recorded, for this load and day', async () => {
  const reloadBatches = [
    { id: 'box-1', loadId: 'load-1', loadedAt: '2024-02-14', lot: 'Own', powderChargeGrains: 39 },
    { id: 'box-2', loadId: 'load-1', loadedAt: '2024-02-13', lot: 'Uncle', powderChargeGrains: 39 },
  ] as unknown as LocalData['reloadBatches'];
  const load = { ...exampleLoad, powderChargeGrains: 41 };
  const { core } = openTab({
    ...PAIR,
    loads: [load, { ...load, id: 'load-2', name: 'Other' }],
    reloadBatches,
  });
  const used = () => screen.getAllByRole('button', { name: /^I USED/ })[0]!.textContent;
  const calculate = () => press('CALCULATE + ANNOUNCE');
  const take = async (loadId: string) => {
    act(() => core.documents.update((now) => ({ ...now, activeLoadId: loadId })));
    await calculate();
  };
  await calculate();
  // Nobody has said yet where the rounds come from, so nothing is named on the button.
  expect(used()).not.toContain('ROUNDS');
  expect(screen.getByText(/ with 41 gr · /)).toBeTruthy();
  await press(/^Rounds being shot/);
  await press(/Uncle.*39 gr/);
  expect(
    screen.getByText(/^These clicks are for 41 gr, and “.*Uncle.*” has 39 gr\. Nobody has measured/),
  ).toBeTruthy();
  expect(used()).toMatch(/WITH ROUNDS FROM “.*Uncle/);
  // The next distance needs no new word, and another box with as much powder isn't taken for it.
  await calculate();
  await shoot();
  await calculate();
  expect(used()).toMatch(/Uncle/);
  // The other load has no box. Back at the first one, the earlier choice still holds.
  await take('load-2');
  expect(used()).not.toContain('ROUNDS');
  await take('load-1');
  expect(used()).toMatch(/Uncle/);

  // Clicks stay those of the rounds that they were calculated for.
  const weaker = { powderChargeGrains: 38, updatedAt: new Date().toISOString() };
  // The load is changed after the calculation. The clicks still name the 41 grains that they were
  // made with.
  act(() =>
    core.documents.update((now) => ({ ...now, loads: now.loads.map((each) => ({ ...each, ...weaker })) })),
  );
  expect(screen.getByText(/ with 41 gr · /)).toBeTruthy();

  // A day later the choice is forgotten, since other rounds may be in the bag. The clock is put
  // back in `finally`, so that a failure doesn't leave later tests in another day.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
  try {
    await take('load-1');
    expect(used()).not.toContain('ROUNDS');
  } finally {
    vi.useRealTimers();
  }
});

// A box of two rounds is emptied by two recorded shots. From then on the app may not assume it any
// longer.
test('whoever has shot a box empty, or loaded another one since, says again which rounds they shoot', async () => {
  const box = (lot: string, createdAt: string) => ({
    ...{ id: lot, loadId: exampleLoad.id, lot, createdAt, loadedAt: '2024-02-14', rounds: 2 },
    powderChargeGrains: exampleLoad.powderChargeGrains,
  });
  const june = box('June', '2024-02-14T10:00:00.000Z');
  const { core } = openTab({ ...PAIR, reloadBatches: [june] } as unknown as LocalData);
  const used = () => screen.getAllByRole('button', { name: /^I USED/ })[0]!.textContent;
  const choose = async (lot: RegExp) => {
    await press(/^Rounds being shot/);
    await press(lot);
  };
  const shootAgain = async () => {
    await shoot();
    await press('CALCULATE + ANNOUNCE');
  };
  await press('CALCULATE + ANNOUNCE');
  await choose(/June/);
  await shootAgain();
  expect(used()).toContain('June');
  await shootAgain();
  expect(used()).not.toContain('ROUNDS');
  screen.getByText(/^By your records, no rounds are left from “.*June.*”\./);
  // There may be more in it than somebody wrote down.
  await choose(/June.* · none left/);
  expect(used()).toContain('June');
  expect(screen.queryByText(/^By your records/)).toBeNull();

  // Each entry is made a second after now, so it comes later than the choice. What decides is the
  // day of loading: a box of January was already there, one of today wasn't.
  const enter = (lot: string, loadedAt: string) => {
    const entered = { ...box(lot, new Date(Date.now() + 1000).toISOString()), loadedAt, rounds: 50 };
    act(() =>
      core.documents.update((now) => ({ ...now, reloadBatches: [entered, ...now.reloadBatches] as never })),
    );
  };
  // Out of a notebook, it was there when they chose.
  enter('January', '2024-01-14');
  expect(used()).toContain('June');
  enter('August', localDateOnly());
  expect(used()).not.toContain('ROUNDS');
  screen.getByText(/^“.*August.*” was loaded since you chose “.*June.*”\./);

  // Whoever puts the last shot right has said it, too.
  const document = core.documents.latest();
  const shot = document.calibration.shotEvents.at(-1)!;
  // Results name rounds by a text, so the text for the new box is looked up first.
  const { name } = otherLoads(document, shot).find(({ box }) => box?.id === 'August')!;
  const entries = { ...MEASURED, areOthers: 'yes', otherRounds: name } as const;
  // Entering that the last shot had other rounds answers the open question, too: the new box is
  // chosen without asking again.
  act(() => core.subject(createCalibration).savePendingObservation(shot.id, entries, null, () => {}));
  expect(used()).toContain('August');
  expect(screen.queryByText(/was loaded since/)).toBeNull();
});

// The load itself is below the maximum of 42 grains, but one of its boxes holds 43. The warning
// follows the box, not the load.
test('a box above the maximum is never fired unwarned, whatever its load has by now', async () => {
  const { id: rifleId } = exampleRifle;
  const load = { ...exampleLoad, powder: 'N 150', powderChargeGrains: 41 };
  const { cartridge, bullet, bulletWeightGrains, powder } = load;
  const said = { planId: 'p1', plan: 'Ladder', rifleId, cartridge, bullet, bulletWeightGrains, powder };
  const reloadBatches = [
    { id: 'box-1', loadId: load.id, loadedAt: '2024-02-14', lot: 'February', powderChargeGrains: 43 },
    { id: 'box-2', loadId: load.id, loadedAt: '2024-02-13', lot: 'January', powderChargeGrains: 40 },
  ] as unknown as LocalData['reloadBatches'];
  const tab = openTab({
    ...PAIR,
    loads: [load],
    reloadBatches,
    publishedCharges: [{ ...said, mostGrains: 42 }],
  });
  const line = /^More powder than the maximum is in “February”/;
  const used = () => screen.getAllByRole('button', { name: /^I USED/ })[0]!.textContent;
  // Nobody has said yet that the next rounds aren't from there.
  await press(line);
  expect(tab.shown.at(-1)?.message).toMatch(/gives 42 gr as the most.*“February”: 43 gr/s);
  await press('CALCULATE + ANNOUNCE');
  expect(tab.said.at(-1)).toContain('hold more powder than the maximum');
  expect(screen.queryByText('CURRENT')).toBeNull();

  await press(/^Rounds being shot/);
  await press(/February.*43 gr.*ABOVE THE MAXIMUM/);
  // Once the box is chosen, the line stands in two places, and the button to record the shot says
  // it too.
  expect(screen.getAllByRole('button', { name: line })).toHaveLength(2);
  expect(screen.getByText(/^43 gr exceeds the published maximum of 42 gr/)).toBeTruthy();
  expect(used()).toMatch(/“.*February.*”: ABOVE THE MAXIMUM/);
  await shoot();
  expect(tab.shown.at(-1)?.message).toMatch(/^43 gr exceeds the published maximum of 42 gr/);

  await press('CALCULATE + ANNOUNCE');
  await press(/^Rounds being shot/);
  // The other box is harmless by itself, so one warning about the first remains. Its 40 grains
  // differ from the 41 of the clicks, which is why those count as made for other rounds.
  await press(/January.*40 gr/);
  // The other box still lies in the same bag.
  expect(screen.getAllByRole('button', { name: line })).toHaveLength(1);
  expect(screen.queryByText('FOR OTHER ROUNDS')).toBeTruthy();
  await press('ANNOUNCE CLICKS AGAIN');
  expect(tab.said.at(-1)).toMatch(/^[^.]+\. These clicks are for other rounds than those in the box/);
});

// Nobody has chosen a load, so there are no clicks to attach a warning to. It has to appear all
// the same, also for boxes of a load that belongs to another rifle.
test('boxes that hold too much are named for a rifle without a load in use, wherever they were loaded', async () => {
  const load = { ...exampleLoad, rifleId: 'rifle-2', powder: 'N 150', powderChargeGrains: 41 };
  const { cartridge, bullet, bulletWeightGrains, powder } = load;
  const reloadBatches = [
    { id: 'box-1', loadId: load.id, loadedAt: '2024-02-14', lot: 'February', powderChargeGrains: 43 },
  ] as unknown as LocalData['reloadBatches'];
  const said = { planId: 'p1', plan: 'Ladder', rifleId: 'rifle-2', mostGrains: 42 };
  const tab = openTab({
    ...{ ...PAIR, activeLoadId: '', loads: [load], reloadBatches },
    publishedCharges: [{ ...said, cartridge, bullet, bulletWeightGrains, powder }],
  });
  const ofRun = {
    line: 'More powder than the maximum is in boxes of “Ladder”.',
    message: 'K-01',
    runIds: ['r'],
  };
  const caution = { ...ofRun, onPaper: '', aloud: { doubt: 'box above maximum' as const } };
  // A fake for the part that knows the boxes of loading runs. It gives one caution and lets the
  // test see what it was asked for: the active rifle and its cartridge.
  const cautionsFor = vi.fn(() => [caution]);
  act(() => tab.core.subject(createRunBoxes).setState({ cautionsFor }));
  expect(cautionsFor).toHaveBeenCalledWith({ rifleId: exampleRifle.id, cartridge: exampleRifle.caliber });
  await press(/boxes of “Ladder”/);
  expect(tab.shown.at(-1)?.message).toBe('K-01');
  await press(/^More powder than the maximum is in “February”/);
  expect(tab.shown.at(-1)).toMatchObject({
    title: expect.stringContaining('February'),
    message: expect.stringMatching(/gives 42 gr as the most.*“February” of “.*”: 43 gr/s),
  });

  // Nobody shoots without a rifle.
  act(() => tab.core.documents.update((now) => ({ ...now, activeRifleId: '' })));
  expect(screen.queryByRole('button', { name: /^More powder/ })).toBeNull();
});

// The shot was fired with 40 grains and the load has been changed to 41 since. The earlier recipe
// leads to the box with 40, which is taken for the one in use.
test('rounds that were shot earlier that day silence no warning of another box', async () => {
  const { id: rifleId } = exampleRifle;
  const load = { ...exampleLoad, powder: 'N 150', powderChargeGrains: 40 };
  const { cartridge, bullet, bulletWeightGrains, powder } = load;
  const said = { planId: 'p1', plan: 'Ladder', rifleId, cartridge, bullet, bulletWeightGrains, powder };
  const { core } = openTab({ ...PAIR, loads: [load], publishedCharges: [{ ...said, mostGrains: 42 }] });
  await press('CALCULATE + ANNOUNCE');
  await shoot();
  const formerRecipes = [{ ...said, powderChargeGrains: 40, until: new Date().toISOString() }];
  const reloadBatches = [
    { id: 'box-1', loadId: load.id, loadedAt: '2024-02-13', lot: 'January', powderChargeGrains: 40 },
    { id: 'box-2', loadId: load.id, loadedAt: '2024-02-14', lot: 'February', powderChargeGrains: 43 },
  ] as unknown as LocalData['reloadBatches'];
  const loads = [{ ...load, powderChargeGrains: 41, formerRecipes }];
  act(() => core.documents.update((now) => ({ ...now, loads, reloadBatches })));
  await press('CALCULATE + ANNOUNCE');
  expect(screen.getByRole('button', { name: /^Rounds being shot.*January/ })).toBeTruthy();
  // That guess must not quiet the warning about the other box with 43 grains, which still stands
  // in both places.
  expect(
    screen.getAllByRole('button', { name: /^More powder than the maximum is in “February”/ }),
  ).toHaveLength(2);
});

// The recall is written in the notes of a powder and not at the load. The two are connected
// through the powder's name in the load.
test('a recall that is noted at a part of the load is seen and heard where its owner shoots by it', async () => {
  const components = [
    {
      id: 'p',
      categoryCode: 'powder',
      name: 'Harrier',
      notes: 'Lot 12 RECALLED',
      values: [],
      archivedAt: null,
    },
  ] as unknown as LocalData['components'];
  const loads = [{ ...exampleLoad, powder: 'Harrier' }];
  const { shown, said } = openTab({ ...PAIR, loads, components });
  await press(/^A recall is noted/);
  expect(shown.at(-1)?.message).toMatch(/^“Lot 12 RECALLED” is noted at Harrier\./);
  await press('CALCULATE + ANNOUNCE');
  expect(said.at(-1)).toContain('A warning stands at this load');
});

// A velocity or a charge in order says nothing about the fit, so the bullet's diameter is compared
// with the barrel by itself.
test('a load whose bullet its barrel can’t take is not named without that', async () => {
  const { shown } = openTab({ ...PAIR, loads: [{ ...exampleLoad, bulletDiameterInches: 0.308 }] });
  await press(/^Its bullet does not fit this barrel/);
  expect(shown.at(-1)?.message).toMatch(/Do not load or fire it\.$/);
});

// 0 is how a velocity that nobody entered is stored. Shown as a number, it would look like an
// entry.
test('what a load doesn’t say is told as neither 0 nor entered', async () => {
  openTab({ ...PAIR, loads: [{ ...exampleLoad, muzzleVelocityFps: 0 }] });
  await press(/Show active firing profile details/);
  expect(screen.getByText('MUZZLE').parentElement?.textContent).toBe('MUZZLENot recorded');
});

// Three stages of missing records: no rifle at all, a rifle without a chosen load, and a rifle
// without its barrel length.
test('says what is missing, and leads there', async () => {
  const { core, tab } = openTab({});
  await press('CREATE RIFLE PROFILE');
  expect(core.navigation.getState()).toMatchObject({ tab: 'records', recordTab: 'rifles' });
  tab.unmount();

  // The third load gives the first rifle two of them, so its load has to be chosen. The second
  // rifle has one, and that is taken at once.
  const loads = [...PAIR.loads, { ...exampleLoad, id: 'load-3', name: 'Hunting' }];
  const unchosen = openTab({ ...PAIR, loads, activeRifleId: '' });
  fireEvent.click(screen.getByRole('radio', { name: 'Rifle: Range rifle' }));
  screen.getByText('Select a load profile');
  // There is nothing to choose where a rifle has only one.
  fireEvent.click(screen.getByRole('radio', { name: 'Rifle: Old rifle' }));
  expect(unchosen.core.documents.latest().activeLoadId).toBe('load-2');
  unchosen.tab.unmount();

  openTab({ ...PAIR, rifles: [{ ...exampleRifle, barrelLengthMm: 0 }] });
  screen.getByText('COMPLETE PROFILE: Barrel length');
  expect(button('CALCULATE + ANNOUNCE')).toHaveProperty('ariaDisabled', 'true');
});

// The second rifle now has another cartridge than its load, so there is nothing to choose. Both
// places have to name the load that doesn't fit and open it.
test('a rifle whose loads were all made for its former barrel leads to them, in the chooser as on the page', async () => {
  const [rifle, old] = PAIR.rifles;
  const rifles = [rifle!, { ...old!, caliber: '.223 Remington' }];
  const { core } = openTab({ ...PAIR, rifles });
  const { getState, answered } = core.subject(createFormRequests);
  // `answered` clears the request, so that the second round can't pass on what the first has left.
  const openLoad = async () => {
    screen.getByText(/^Old load does not fit Old rifle\./);
    await press('OPEN THE LOAD');
    expect(getState().request).toEqual({ kind: 'load', id: 'load-2' });
    act(answered);
  };
  await press(/^Change rifle and load/);
  fireEvent.click(within(screen.getByRole('dialog')).getByText('Old rifle'));
  await openLoad();
  expect(screen.queryByRole('dialog')).toBeNull();
  act(() => core.documents.update((document) => ({ ...document, activeRifleId: 'rifle-2' })));
  await openLoad();
});

// Goes through the whole entry of an old hit: dial, day, weather of that day, record, and back to
// today.
test('a hit from an old notebook counts from its own day', async () => {
  const { core, answer, time } = openTab();
  await press('CALCULATE + ANNOUNCE');
  await press('SHOT ON AN EARLIER DAY');
  const shots = () => core.documents.latest().calibration.shotEvents;
  const { elevationClicks, windClicks } = core.documents.latest().lastSolution!;
  type('Actual elevation dial', `${elevationClicks}`);
  type('Actual wind dial', `${windClicks}`);
  await shoot();
  // Dials are filled in but the day is not, so nothing may be recorded yet.
  expect(shots()).toEqual([]);
  await act(async () => answer('OK'));
  // Could be read in several orders of day, month and year. The app asks, and writes the chosen
  // day back in a form that can't be misread.
  type('Date shot', '11/12/10');
  await shoot();
  await act(async () => answer('12 November 2010'));
  expect(screen.getByLabelText<HTMLInputElement>('Date shot').value).toBe('2010-11-12');
  type('Date shot', '12 okt 2011');
  // With the weather of that day.
  act(() => time.pass(1000));
  await press(/Range conditions/);
  // A changed temperature reaches the shot only through a new calculation. Until then a remark
  // says that it isn't kept, and the chosen day survives the recalculation.
  type('Temperature', '8');
  screen.getByText(/^The weather that you entered is not kept with this shot\./);
  act(() => time.pass(1000));
  await press('RECALCULATE CURRENT SETUP');
  expect(screen.queryByText(/^The weather that you entered is not kept/)).toBeNull();
  await shoot();
  const [shot] = shots();
  // The list of example values in the snapshot is empty, though not every condition was typed: for
  // an old day they aren't held to be mistaken for measurements.
  expect(shot!.snapshot.unmeasured?.examples).toEqual([]);
  expect(new Date(shot!.usedAt).toDateString()).toBe('Wed Oct 12 2011');
  const entries = { ...MEASURED, impactVertical: '-3', impactHorizontal: '0' };
  const saved = saveShotResult(core.documents.latest().calibration, shot!.id, entries, nowIso());
  // The result takes over the day of the shot, not the day on which it is entered.
  expect(saved).toMatchObject({ dopeRecord: { observedAt: '2011-10-12' } });

  // The next one is of today again, also once its dial was typed.
  act(() => time.pass(1000));
  // The earlier day was meant for one shot. Typing a dial for the next solution must not bring it
  // back.
  await press('RECALCULATE CURRENT SETUP');
  type('Actual elevation dial', '7');
  expect(screen.queryByLabelText('Date shot')).toBeNull();
});

// 32 was typed in place of 23. The ledger keeps the first shot, so the mending is a second record
// that starts from what was entered the first time.
test('an old hit whose clicks were mistyped is recorded again with all else that was entered, once', async () => {
  const { core, answer, time, shown } = openTab();
  const value = (label: string) => screen.getByLabelText<HTMLInputElement>(label).value;
  // Time passes first, so that each solution has a time of its own.
  const begin = async (calculate = 'RECALCULATE CURRENT SETUP') => {
    act(() => time.pass(1000));
    await press(calculate);
    await press('SHOT ON AN EARLIER DAY');
  };
  await begin('CALCULATE + ANNOUNCE');
  // The text can't be read as a day, and the shooter can say that nobody knows it. What was
  // written is kept as it stands, as the snapshot shows at the end.
  type('Date shot', 'long ago');
  fireEvent.blur(screen.getByLabelText('Date shot'));
  await press('NOBODY KNOWS THE DAY');
  screen.getByText(/ON AN UNKNOWN DAY$/);
  type('Date shot', "spring '12");
  await press(/^Zero distance that day/);
  await press(/^200\sm$/);
  type('Actual elevation dial', '32');
  type('Actual wind dial', '0');
  await shoot();
  await act(async () => answer('KEEP AS ENTERED'));
  const [shot] = core.documents.latest().calibration.shotEvents;
  // Calls the first shot a mistake. The dialog then offers to record it again, and that answer is
  // what brings the entries back.
  act(() => core.subject(createCalibration).recordMistake(shot!, undefined, () => {}));
  expect(shown.at(-1)?.message).toMatch(
    /other clicks, on another day,.* keeps its result, its day and its clicks/s,
  );
  act(() => answer('RECORD IT AGAIN'));

  await begin();
  // Day, dial and the zero distance of that day are there again, so the wrong number is the one
  // thing to change.
  expect([value('Date shot'), value('Actual elevation dial')]).toEqual(["spring '12", '32']);
  button(/^Zero distance that day: 200\sm$/);
  type('Actual elevation dial', '23');
  await shoot();
  await act(async () => answer('KEEP AS ENTERED'));
  expect(core.documents.latest().calibration.shotEvents.at(-1)).toMatchObject({
    actualInitialDial: { elevationClicks: 23 },
    snapshot: { writtenDay: "spring '12", rifle: { zeroDistanceM: 200 } },
  });
  // The offer is used up by one record. The next old shot starts with an empty day.
  await begin();
  expect(value('Date shot')).toBe('');
});

// One box was loaded before the day in question and one after it, so the second can't have been
// used then.
test('an earlier day that was begun for one shot is no other’s, and the box that was chosen stays with it', async () => {
  const reloadBatches = [
    { id: 'box-1', loadId: 'load-1', loadedAt: '2011-02-14', lot: 'Old', powderChargeGrains: 39 },
    { id: 'box-2', loadId: 'load-1', loadedAt: '2012-02-14', lot: 'Later', powderChargeGrains: 38 },
  ] as unknown as LocalData['reloadBatches'];
  const loads = [{ ...exampleLoad, powderChargeGrains: 41 }, ...PAIR.loads.slice(1)];
  const { core, time } = openTab({ ...PAIR, loads, reloadBatches });
  const begin = async (box: RegExp) => {
    await press('CALCULATE + ANNOUNCE');
    await press(/^Rounds being shot/);
    await press(box);
    await press('SHOT ON AN EARLIER DAY');
    type('Date shot', '12 okt 2011');
  };
  await begin(/^Later.*38 gr/);
  // The later box is named as impossible for that day. Going back to today ends the entry without
  // a record.
  screen.getByText('“Later” was loaded later, on 14 February 2012: the rounds of that day were others.');
  await press('IT WAS TODAY');
  await begin(/^Old.*39 gr/);
  button(/^Rounds that day.*Old/);
  expect(screen.getAllByRole('button', { name: /^I USED/ })[0]!.textContent).toContain('ON 12 OCTOBER 2011');

  await press(/Range conditions/);
  // Another distance makes another solution, and the earlier day doesn't go along with it. The
  // shot that follows is one of today.
  type('Target distance', '370');
  await press('RECALCULATE CURRENT SETUP');
  expect(screen.queryByLabelText('Date shot')).toBeNull();
  await shoot();
  const [shot] = core.documents.latest().calibration.shotEvents;
  expect(new Date(shot!.usedAt).toDateString()).toBe(new Date(nowIso()).toDateString());

  // What was said of that shot tells nothing of another day.
  act(() => time.pass(1000));
  // The box chosen for the first old day isn't assumed for a different one, so the rounds are
  // again those of the load as it is now.
  await press('RECALCULATE CURRENT SETUP');
  await press('SHOT ON AN EARLIER DAY');
  type('Date shot', '13 okt 2011');
  button(/^Rounds that day.*As now/);
});

// The same rifle was imported three times. The copies are linked by where they came from, and the
// newest one that has this load as well is offered.
test('whoever shoots with an older copy of somebody’s rifle hears of the newer one, and takes it by one press', async () => {
  const [rifle, load] = [PAIR.rifles[0]!, PAIR.loads[0]!];
  const copyOf = (count: number) => {
    const cameIn = { createdAt: `2026-01-0${count}T10:00:00.000Z` };
    return {
      rifle: {
        ...rifle,
        ...cameIn,
        id: `r${count}`,
        name: `Rolf (imported ${count})`,
        cameFrom: 'his rifle',
      },
      load: { ...load, ...cameIn, id: `l${count}`, rifleId: `r${count}`, cameFrom: 'his load' },
    };
  };
  const copies = [1, 2, 3].map(copyOf);
  // Another load of that rifle is no newer copy of this one.
  copies[2]!.load.cameFrom = 'his other load';
  const { core, said, answer } = openTab({
    ...PAIR,
    rifles: copies.map((copy) => copy.rifle),
    loads: copies.map((copy) => copy.load),
    ...{ activeRifleId: 'r1', activeLoadId: 'l1' },
  });
  const newer = /^A newer copy of this rifle and load has come: “Rolf \(imported 2\)”/;
  await press('CALCULATE + ANNOUNCE');
  expect(said.at(-1)).toContain('A newer copy of this rifle has come');
  screen.getByText('A NEWER COPY IS HERE');
  await press(newer);
  // Taking it changes the pair and calculates at once, and the remark is gone as there is nothing
  // newer now.
  await act(async () => answer('USE THE NEWER COPY'));
  expect(core.documents.latest()).toMatchObject({
    ...{ activeRifleId: 'r2', activeLoadId: 'l2', lastSolution: { rifleId: 'r2' } },
  });
  expect(screen.queryByRole('button', { name: newer })).toBeNull();

  // Back on the old copy, the other answer is tried: keeping it ends the remark for good, without
  // changing the pair.
  act(() => core.documents.update((now) => ({ ...now, activeRifleId: 'r1', activeLoadId: 'l1' })));
  await press('CALCULATE + ANNOUNCE');
  await press(newer);
  act(() => answer('KEEP THIS ONE'));
  expect(screen.queryByText('A NEWER COPY IS HERE')).toBeNull();
});

// The turret's numbers of an earlier day can't be taken from today's solution, so both fields are
// emptied when that day is begun.
test('the dial of an earlier day is what its shooter types, in the clicks of that scope', async () => {
  const { core, time } = openTab({
    ...PAIR,
    rifles: [{ ...exampleRifle, remountedAt: '2026-01-01T12:00:00.000Z' }],
  });
  await press('CALCULATE + ANNOUNCE');
  const dial = () =>
    ['elevation', 'wind'].map(
      (turret) => (screen.getByLabelText(`Actual ${turret} dial`) as HTMLInputElement).value,
    );
  await press('SHOT ON AN EARLIER DAY');
  expect(dial()).toEqual(['', '']);
  type('Date shot', '12 okt 2011');
  screen.getByText(/^If the rifle had another barrel by then, enter that change at the rifle first/);
  // An angle with its unit, as read off the old scope. With clicks of 0.1 mil it becomes 48,
  // whatever the click of the present scope is.
  type('Actual elevation dial', '4.8 mil');
  await press(/^One click that day/);
  await press('0.1 MRAD');
  // The weather of that day changes nothing that was read off a turret.
  act(() => time.pass(1000));
  await press('RECALCULATE CURRENT SETUP');
  type('Actual wind dial', '0');
  expect(dial()).toEqual(['4.8 mil', '0']);
  await press(/^I USED 48 UP \/ 0\s*ON 12 OCTOBER 2011/);
  const [shot] = core.documents.latest().calibration.shotEvents;
  expect(shot?.actualInitialDial).toMatchObject({ elevationClicks: 48, windClicks: 0, clickUnit: 'mil' });
});

// The barrel's change is dated far ahead, so it is later than whatever the load's velocity was
// entered with. That velocity may belong to the former barrel.
test('that a velocity holds for the next barrel is said once, for every phone', async () => {
  const { barrelLengthMm } = exampleRifle;
  const former = { part: '', published: '', barrelLengthMm: barrelLengthMm + 90, until: '2099-01-01' };
  const { core, shown } = openTab({ ...PAIR, rifles: [{ ...exampleRifle, formerBarrels: [former] }] });
  await press(/Range conditions/);
  type('Target distance', '300');
  await press('CALCULATE + ANNOUNCE');
  // The mark for syncing is cleared, so that its return at the end comes from the answer.
  act(() => core.documents.adopt({ ...core.documents.latest(), pendingSync: false }));
  const caution = /^The barrel was changed since this load got its/;
  fireEvent.click(screen.getByText(caution));
  act(() =>
    shown
      .at(-1)
      ?.buttons?.find(({ label }) => label === 'IT HOLDS')
      ?.onPress?.(),
  );
  expect(screen.queryByText(caution)).toBeNull();
  expect(core.documents.latest().pendingSync).toBe(true);
});

// The load says 2700 fps and a session 2610. The remark stays while the form is merely opened, and
// goes once the shooter decides for the load.
test('a session that measured another velocity is told beside the clicks and aloud, until its owner keeps the load’s', async () => {
  const { core, said, answer } = openTab();
  await press('CALCULATE + ANNOUNCE');
  const measure = (id: string, meanFps: number) =>
    act(() =>
      core.documents.update((document) => {
        // Holds just the fields that this needs, hence the cast. The empty day of firing leaves
        // the time of entry.
        const session = { id, loadId: exampleLoad.id, meanFps, createdAt: nowIso(), facts: { firedOn: '' } };
        const chronographSessions = [...document.chronographSessions, session as never];
        return { ...document, chronographSessions };
      }),
    );
  measure('s1', 2610);
  const caution = /^Your session .* measured 2610 fps, and this load says 2700 fps\./;
  await press('ANNOUNCE CLICKS AGAIN');
  expect(said.at(-1)).toContain('last measured with another velocity');
  fireEvent.click(screen.getByText(caution));
  act(() => answer('ENTER 2610\u00a0fps'));
  expect(core.subject(createFormRequests).getState().request).toMatchObject({
    entries: { velocity: '2610' },
  });
  // Keeping the velocity answers this session. A later one with 2615 fps is new evidence and is
  // told again.
  fireEvent.click(screen.getByText(caution));
  act(() => answer('NO, KEEP 2700\u00a0fps'));
  expect(screen.queryByText(caution)).toBeNull();
  measure('s2', 2615);
  screen.getByText(/^Your session .* measured 2615 fps/);
});

// Sessions can be many, so reading them is put off. What depends on them has to stay silent until
// then, and must not cause the reading by itself.
test('the first screen waits for no session, and judges the velocity once they are read', async () => {
  const former = { part: '', published: '', barrelLengthMm: 900, until: '2099-01-01' };
  const { core } = openTab({ ...PAIR, rifles: [{ ...exampleRifle, formerBarrels: [former] }] });
  await press('CALCULATE + ANNOUNCE');
  // The spy shows when the sessions are really read. The list is given a length of one, so that
  // can be known without reading.
  const read = vi.fn(() => [{ id: 'of another load', loadId: 'other' }]);
  const chronographSessions = listReadLater([{ length: 1, read }]) as LocalData['chronographSessions'];
  act(() => core.documents.adopt({ ...core.documents.latest(), chronographSessions }));
  expect(screen.queryByText(/^The barrel was changed/)).toBeNull();
  expect(read).not.toHaveBeenCalled();
  // Reaching into the list is what reads it. The screen hears of it only through the call after
  // that.
  expect(chronographSessions[0]?.id).toBe('of another load');
  act(() => core.documents.setRead());
  screen.getByText(/^The barrel was changed/);
});

// The same delay for a doubt that comes from misses. The zero was confirmed at 100 m, so the
// velocity is what the remark will be about.
test('after a miss, the first screen asks about the velocity once the sessions are read', async () => {
  const shooter = createShooter();
  shooter.enterResult(shooter.fire(600), { impactVertical: '+30' });
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  const { core } = openTab({ ...PAIR, calibration: shooter.ledger });
  await press('CALCULATE + ANNOUNCE');
  const read = vi.fn(() => [{ id: 'of another load', loadId: 'other' }]);
  const chronographSessions = listReadLater([{ length: 1, read }]) as LocalData['chronographSessions'];
  act(() => core.documents.adopt({ ...core.documents.latest(), chronographSessions }));
  // Drawing the tab must not have touched the sessions, which is why the doubt is left open while
  // they are unread.
  expect(read).not.toHaveBeenCalled();
  expect(chronographSessions[0]?.id).toBe('of another load');
  act(() => core.documents.setRead());
  screen.getByText(/^Is 2700.fps right\?/);
});
