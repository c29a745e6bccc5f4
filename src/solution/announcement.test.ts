import { expect, test } from 'vitest';
import { buildSolutionAnnouncement } from './announcement';

test.each([
  [
    { distanceM: 600, elevationClicks: 12, elevationDirection: 'UP', windClicks: 3, windDirection: 'LEFT' },
    '600 metres. Elevation adjustment: 12 clicks up. Wind adjustment: 3 clicks left.',
    '600 meter. Hoogteverstelling: 12 klikke op. Windverstelling: 3 klikke links.',
  ],
  [
    { distanceM: 80, elevationClicks: 1, elevationDirection: 'DOWN', windClicks: 1, windDirection: 'RIGHT' },
    '80 metres. Elevation adjustment: 1 click down. Wind adjustment: 1 click right.',
    '80 meter. Hoogteverstelling: 1 klik af. Windverstelling: 1 klik regs.',
  ],
  [
    { distanceM: 100, elevationClicks: 0, elevationDirection: 'UP', windClicks: 0, windDirection: 'CENTER' },
    '100 metres. Elevation adjustment: 0 clicks up. Wind adjustment: zero clicks. Hold centre.',
    '100 meter. Hoogteverstelling: 0 klikke op. Windverstelling: nul klikke. Hou middel.',
  ],
] as const)('%j', (solution, en, af) => {
  expect(buildSolutionAnnouncement(solution, { language: 'en', distanceUnit: 'm' })).toBe(en);
  expect(buildSolutionAnnouncement(solution, { language: 'af', distanceUnit: 'm' })).toBe(af);
});

test('the distance is said as it was set, and what has changed beneath the clicks before them', () => {
  // 700 yards, as solutions hold them.
  const solution = {
    distanceM: 640.1,
    elevationClicks: 74,
    elevationDirection: 'UP',
    windClicks: 0,
    windDirection: 'CENTER',
  } as const;
  const changes = [
    { input: 'load', was: '168 match', now: '175 match', isOfOther: false },
    { input: 'zero distance', was: '200 m', now: '100 m', isOfOther: false },
  ] as const;
  expect(buildSolutionAnnouncement(solution, { language: 'en', distanceUnit: 'yd' }, { changes })).toMatch(
    /^700 yards\. Changed since your last clicks: load is now 175 match; zero distance is now 100 m\. Elevation/,
  );
  expect(buildSolutionAnnouncement(solution, { language: 'af', distanceUnit: 'yd' }, { changes })).toMatch(
    /^700 jaart\. Verander sedert jou vorige klikke: lading is nou 175 match; nulafstand is nou 100 m\. Hoogte/,
  );
});

test('what the screen warns of is said before the clicks, and what they lack with them', () => {
  const solution = {
    distanceM: 900,
    elevationClicks: 55,
    elevationDirection: 'UP',
    windClicks: 0,
    windDirection: 'CENTER',
  } as const;
  const around = {
    shotAngleDeg: -30,
    doubts: [{ doubt: 'old weather', count: 9 }, { doubt: 'zero' }, { doubt: 'zero' }],
    corrections: [
      { turret: 'elevation', why: 'level wind', clicks: 41, direction: 'UP' },
      { turret: 'elevation', why: 'open miss at the zero', clicks: 1, direction: 'DOWN' },
      { turret: 'wind', why: 'spin drift', clicks: 3, direction: 'LEFT' },
    ],
  } as const;
  expect(buildSolutionAnnouncement(solution, { language: 'en', distanceUnit: 'm' }, around)).toBe(
    '900 metres, 30 degrees down. The weather is 9 hours old. The zero is in doubt with this load. ' +
      'Elevation adjustment: 55 clicks up. In level wind, as across a valley, 41 clicks up. ' +
      'If not zeroed since its miss at the zero, add 1 click down. ' +
      'Wind adjustment: 3 clicks left, spin drift included.',
  );
  expect(buildSolutionAnnouncement(solution, { language: 'af', distanceUnit: 'm' }, around)).toMatch(
    /^900 meter, 30 grade af\. Die weer is 9 uur oud\. .* 55 klikke op\. By gelyk wind, soos oor 'n vallei, 41 klikke op\. .* 3 klikke links, spindrif ingesluit\.$/,
  );
});

test.each([
  [[121, 123], false, ' By your results, dial 121 clicks up.'],
  [[121, 123], false, ' By its sender’s results, dial 121 clicks up.', 'sender'],
  [[0, 2], false, ' By your results, dial 0 clicks.'],
  [null, false, ' By your results, these hit low.'],
  [null, true, ''],
] as const)(
  'clicks that missed before are followed by what is known to hit: %j, from another zero: %s',
  (neededClicks, isOfOtherZero, said, resultsOf?: 'sender') => {
    const solution = {
      distanceM: 600,
      elevationClicks: 118,
      elevationDirection: 'UP',
      windClicks: 0,
      windDirection: 'CENTER',
    } as const;
    const misses = [{ turret: 'elevation', side: 'low', neededClicks, isOfOtherZero, resultsOf }] as const;
    expect(buildSolutionAnnouncement(solution, { language: 'en', distanceUnit: 'm' }, { misses })).toBe(
      `600 metres. Elevation adjustment: 118 clicks up.${said} Wind adjustment: zero clicks. Hold centre.`,
    );
  },
);

test('what only a shot or two ask for takes nothing from the calculated clicks', () => {
  const solution = {
    distanceM: 230,
    elevationClicks: 7,
    elevationDirection: 'UP',
    windClicks: 0,
    windDirection: 'CENTER',
  } as const;
  const around = {
    corrections: [{ turret: 'elevation', why: 'open miss at the zero', clicks: 6, direction: 'UP' }],
    misses: [{ turret: 'elevation', side: 'low', neededClicks: [18, 20], isUnconfirmed: true }],
  } as const;
  expect(buildSolutionAnnouncement(solution, { language: 'en', distanceUnit: 'm' }, around)).toContain(
    'Elevation adjustment: 7 clicks up. If not zeroed since its miss at the zero, add 6 clicks up. ' +
      'Too few shots to dial by ask for 18 clicks up. Wind',
  );
});

test('where results answer for a turret, its miss at the zero is no further sum, and what nobody knows of them is said', () => {
  const solution = {
    distanceM: 600,
    elevationClicks: 60,
    elevationDirection: 'UP',
    windClicks: 0,
    windDirection: 'CENTER',
  } as const;
  const around = {
    corrections: [
      { turret: 'elevation', why: 'open miss at the zero', clicks: 7, direction: 'UP' },
      { turret: 'wind', why: 'open miss at the zero', clicks: 4, direction: 'LEFT' },
    ],
    misses: [{ turret: 'elevation', side: 'low', neededClicks: [76, 76], isAirOpen: true }],
  } as const;
  expect(buildSolutionAnnouncement(solution, { language: 'en', distanceUnit: 'm' }, around)).toBe(
    '600 metres. Elevation adjustment: 60 clicks up. ' +
      'By your results, dial 76 clicks up, if the air was as usual then, unless zeroed since. ' +
      'Wind adjustment: zero clicks. Hold centre. If not zeroed since its miss at the zero, add 4 clicks left.',
  );
});
