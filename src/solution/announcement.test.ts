import { expect, test } from 'vitest';
import { buildSolutionAnnouncement } from './announcement';

test.each([
  [
    12,
    'UP',
    3,
    'LEFT',
    'Elevation adjustment: 12 clicks up. Wind adjustment: 3 clicks left.',
    'Hoogteverstelling: 12 klikke op. Windverstelling: 3 klikke links.',
  ],
  [
    1,
    'DOWN',
    1,
    'RIGHT',
    'Elevation adjustment: 1 click down. Wind adjustment: 1 click right.',
    'Hoogteverstelling: 1 klik af. Windverstelling: 1 klik regs.',
  ],
  [
    0,
    'UP',
    0,
    'CENTER',
    'Elevation adjustment: 0 clicks up. Wind adjustment: zero clicks. Hold centre.',
    'Hoogteverstelling: 0 klikke op. Windverstelling: nul klikke. Hou middel.',
  ],
] as const)('%i %s and %i %s', (elevationClicks, elevationDirection, windClicks, windDirection, en, af) => {
  const solution = { elevationClicks, elevationDirection, windClicks, windDirection };
  expect(buildSolutionAnnouncement(solution, 'en')).toBe(en);
  expect(buildSolutionAnnouncement(solution, 'af')).toBe(af);
});
