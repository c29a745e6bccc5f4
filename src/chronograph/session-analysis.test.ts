/*
 * Checks how velocities become the figures and sentences of a session. Two helpers write a small
 * LabRadar report or Garmin table from plain numbers and send it through the real parser, so a
 * change in parsing can fail these tests too. The cases hold the difference between the two
 * devices: strays of a LabRadar are set aside, while a Garmin round is only flagged unless its
 * speed is impossible.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from './labradar/parse-labradar';
import { garminShotViewAnalysis, labradarAnalysis } from './session-analysis';
import { GARMIN_G7_AVAILABILITY, parseGarminShotViewCsv } from './shotview/parse-shotview';
import { reportFile } from './testing/labradar-exports';

/**
 * Each velocity becomes one round of a single report; null gives a round without a V0.
 */
const labradar = (...velocities: (number | null)[]) =>
  labradarAnalysis(parseLabradarEntries([reportFile(velocities.map((velocity) => [velocity]))]));

test('sets strays of a LabRadar session aside, and says so', () => {
  // The four that count add up to 10812.5, so their mean is 2703.125, told as 2703.1. The round
  // without a V0 is still among the 6 that were read.
  expect(labradar(2700, 2702.5, null, 2704, 2706, 2900)).toMatchObject({
    rawVelocitiesFps: [2700, 2702.5, 2704, 2706, 2900],
    acceptedVelocitiesFps: [2700, 2702.5, 2704, 2706],
    rejectedVelocitiesFps: [2900],
    meanFps: 2703.1,
    standardDeviationFps: 2.5,
    extremeSpreadFps: 6,
    report: [
      'Read 6 physical round(s) from 1 LabRadar Report file(s).',
      'Joined 0 of 0 downrange Track file(s).',
      'V0 mean 2703.1 fps, sample SD 2.5 fps, ES 6 fps.',
      'Round 0001:0003 has no muzzle velocity.',
    ],
  });
});

test('one round has no spread to report', () => {
  const one = labradar(2750);
  expect(one).toMatchObject({ meanFps: 2750, standardDeviationFps: 0, extremeSpreadFps: 0 });
  // The stored figures are 0, but the sentence shows a dash, so that nobody takes one round for a
  // perfect group.
  expect(one.report[2]).toBe('V0 mean 2750 fps, sample SD -, ES -.');
  expect(shotView(2750).report[1]).toBe('Mean 2750 fps · sample SD - · population SD - · ES -.');
});

test('rounds a mean of 2703.25 up', () => {
  // Above 2700 the eight speeds add up to 26, and 26 / 8 is 3.25: a tie between 2703.2 and 2703.3.
  expect(labradar(2706, 2702, 2701, 2702, 2707, 2701, 2705, 2702).meanFps).toBe(2703.3);
});

// The first has no reading at all; the second has two, but none is left after the filter.
test.each([
  [[null], 'The LabRadar Report files contain no usable V0 readings.'],
  [[250, 260], 'No plausible LabRadar V0 readings remained after review.'],
])('refuses a LabRadar session of %j', (velocities, message) => {
  expect(() => labradar(...velocities)).toThrow(message);
});

/**
 * The test of a single round further up may use this too, since Vitest runs the tests after the
 * whole file has loaded. An empty string leaves the speed of a numbered row blank.
 */
const shotView = (...speeds: (number | '')[]) => {
  const rows = speeds.map((speed, i) => `${i + 1},${speed}`);
  return garminShotViewAnalysis(
    parseGarminShotViewCsv({ fileName: '', text: ['#,Speed (FPS)', ...rows].join('\n') }),
  );
};

test('counts every Garmin round', () => {
  const { report, ...analysis } = shotView(2700, 2701, 2702, 2703, 2800);
  expect(analysis).toMatchObject({
    acceptedVelocitiesFps: [2700, 2701, 2702, 2703, 2800],
    rejectedVelocitiesFps: [],
    meanFps: 2721.2,
  });
  // 2800 is the one that is flagged, and it still counts: without it the mean would be 2701.5.
  expect(report.slice(0, 4)).toEqual([
    'Read 5 numbered physical round(s) from Garmin ShotView.',
    'Mean 2721.2 fps · sample SD 44.1 fps · population SD 39.4 fps · ES 100 fps.',
    '1 statistical review flag(s) retained; no round was automatically excluded.',
    GARMIN_G7_AVAILABILITY,
  ]);
});

test('leaves out what no bullet can have, says so, and keeps it', () => {
  const { report, ...analysis } = shotView(2700, 5218.7, 2704, 255);
  expect(analysis).toMatchObject({
    rawVelocitiesFps: [2700, 5218.7, 2704, 255],
    acceptedVelocitiesFps: [2700, 2704],
    rejectedVelocitiesFps: [5218.7, 255],
    meanFps: 2702,
    extremeSpreadFps: 4,
  });
  expect(report).toContain('#2 is left out: 5218.7 fps can’t be a muzzle velocity. It stays in the record.');
  // With its only round left out there is nothing to take a mean of, so the session is refused.
  expect(() => shotView(5218.7)).toThrow('none of its speeds can be a muzzle velocity');
});

test('refuses a Garmin session with the reason', () => {
  expect(() => shotView(2700, '')).toThrow(
    'SHOTVIEW IMPORT BLOCKED — the reviewed Garmin file failed integrity checks. No speed is recorded for #2.',
  );
});
