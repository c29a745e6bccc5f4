/*
 * Holds the palette to its contrast minimums, and checks the formula that measures them. The table
 * of pairs feeds one test per row, which runs `contrastRatio` on the real palette; the second
 * group tests that function with known ratios and with colours it must refuse. A new text or frame
 * colour is covered once it stands in the table.
 */
import { describe, expect, test } from 'vitest';
import { contrastRatio, outdoorColors, outdoorTypography } from './theme';

type Color = keyof typeof outdoorColors;

const {
  rangeCriticalTargetContrast: critical,
  normalTextMinimumContrast: normal,
  largeTextAndControlMinimumContrast: frame,
} = outdoorTypography;

/**
 * A background may stand in several rows with different minimums: `surfaceRaised` needs 7 under
 * `text`, but 4.5 under `primary`.
 */
const pairs: [minimum: number, background: Color, foregrounds: Color[]][] = [
  [
    critical,
    'surface',
    ['text', 'textMuted', 'placeholderText', 'primary', 'accent', 'surfaceStrong', 'nav'],
  ],
  [critical, 'canvas', ['text', 'textMuted']],
  [critical, 'surfaceRaised', ['text', 'textMuted', 'action']],
  [critical, 'selectionSurface', ['text', 'nav']],
  [critical, 'surfaceStrong', ['textOnStrong', 'textOnStrongMuted', 'accentOnStrong']],
  [critical, 'surfaceStrongRaised', ['textOnStrongMuted', 'warningOnStrong']],
  [critical, 'nav', ['textOnStrong', 'textOnStrongMuted', 'errorOnStrong']],
  [critical, 'action', ['textOnStrong']],
  [critical, 'primary', ['textOnStrong']],
  [critical, 'dangerAction', ['textOnStrong']],
  [critical, 'successAction', ['textOnStrong']],
  [critical, 'disabledSurface', ['disabledText']],
  [critical, 'disabledSurfaceOnStrong', ['disabledTextOnStrong']],
  [critical, 'errorSurface', ['errorText']],
  [critical, 'warningSurface', ['warningText']],
  [critical, 'successSurface', ['successText']],
  [critical, 'statusOnline', ['surfaceStrong']],
  [critical, 'accentOnStrong', ['surfaceStrong']],
  [normal, 'surfaceRaised', ['primary']],
  [frame, 'surface', ['border', 'borderSubtle', 'focus']],
  [frame, 'canvas', ['borderSubtle']],
  [frame, 'surfaceStrongRaised', ['borderOnStrong']],
  [frame, 'actionPressed', ['readySignal']],
];

test.each(pairs)('keeps a contrast of %d on %s', (minimum, background, foregrounds) => {
  // Gathering the names first lets one failure list each weak colour of the row, not just the
  // first.
  const tooWeak = foregrounds.filter(
    (color) => contrastRatio(outdoorColors[color], outdoorColors[background]) < minimum,
  );
  expect(tooWeak).toEqual([]);
});

describe('the contrast ratio', () => {
  // White on black is (1 + 0.05) / (0 + 0.05) = 21, and a colour on itself is 1. The rows also
  // leave out the '#' and mix upper and lower case, neither of which may matter.
  test.each([
    ['#FFFFFF', '#000000', 21],
    ['000000', '#ffffff', 21],
    ['#8F3500', '8f3500', 1],
    ['#64748B', '#FFFFFF', 4.76],
  ])('of %s and %s is %d', (first, second, ratio) => {
    expect(contrastRatio(first, second)).toBeCloseTo(ratio, 2);
  });

  // The scrim is the palette's one colour with transparency, so it has no ratio of its own and
  // can't join the pairs above.
  test.each(['#FFF', 'white', outdoorColors.overlayScrim])('refuses %s', (color) => {
    const refusal = `Expected a six-digit hex colour, received ${color}`;
    expect(() => contrastRatio('#000000', color)).toThrow(refusal);
  });
});
