/** One palette for bright sun: a dark shell with light text around a light content area with dark text. */
export const outdoorColors = {
  canvas: '#F5F3EF',
  surface: '#FFFFFF',
  surfaceRaised: '#ECEFF1',
  surfaceStrong: '#101214',
  surfaceStrongRaised: '#23272B',
  surfaceStrongPressed: '#08090A',
  nav: '#191C1F',
  text: '#111827',
  textMuted: '#374151',
  textOnStrong: '#FFFFFF',
  textOnStrongMuted: '#D1D5DB',
  placeholderText: '#475569',
  primary: '#8F3500',
  primaryPressed: '#742B00',
  primaryText: '#FFFFFF',
  action: '#004C9E',
  actionPressed: '#003F84',
  criticalAction: '#8F3500',
  criticalActionPressed: '#742B00',
  dangerAction: '#8B1E32',
  dangerActionPressed: '#731526',
  successAction: '#075B35',
  successActionPressed: '#06492C',
  neutralActionSurface: '#D4E3EF',
  warningActionSurface: '#FFD3A7',
  readySignal: '#FFAD66',
  accent: '#8F3500',
  accentOnStrong: '#FFAD66',
  statusOnline: '#22C55E',
  focus: '#004C9E',
  border: '#64748B',
  borderSubtle: '#76889A',
  borderOnStrong: '#8C98A4',
  selectionSurface: '#FFF0E5',
  disabledSurface: '#E2E8F0',
  disabledText: '#334155',
  disabledSurfaceOnStrong: '#191C1F',
  disabledTextOnStrong: '#A9B2BC',
  errorSurface: '#FEF2F2',
  errorText: '#991B1B',
  warningSurface: '#FFF4E8',
  warningText: '#852900',
  successSurface: '#ECFDF5',
  successText: '#065F46',
  warningOnStrong: '#FFD29A',
  errorOnStrong: '#FFB4BC',
  successOnStrong: '#86EAB8',
  imageFrame: '#08090A',
  overlayScrim: 'rgba(8, 9, 10, 0.88)',
} as const;

/** Sizes in density-independent units; a gloved finger needs the 48. */
export const outdoorLayout = { minimumTouchTarget: 48, activeProfileBarHeight: 50, cardRadius: 16 } as const;

/** The contrast ratios that every change of the palette must keep. */
export const outdoorTypography = {
  normalTextMinimumContrast: 4.5,
  largeTextAndControlMinimumContrast: 3,
  rangeCriticalTargetContrast: 7,
} as const;

export const outdoorDisclosure = { environmentSuggestionDetailsDefaultExpanded: false } as const;

/** The WCAG 2 contrast ratio of two colours, 1 to 21, whichever comes first. */
export function contrastRatio(first: string, second: string): number {
  // An unreadable colour throws here, before anything is divided.
  const luminances = [colorLuminance(first), colorLuminance(second)];
  // The lighter colour goes on top whichever argument it was, so the result is never below 1. The
  // 0.05 also keeps the divisor above zero when the darker one is black.
  return (Math.max(...luminances) + 0.05) / (Math.min(...luminances) + 0.05);
}

/**
 * Gives the relative luminance, from 0 for black to 1 for white.
 */
function colorLuminance(color: string): number {
  const digits = color.replace('#', '');
  // Without this check, '#FFF' would leave nothing to parse for blue and give NaN. NaN is not less
  // than any minimum, so a contrast test would pass unnoticed.
  if (!/^[0-9a-f]{6}$/i.test(digits)) {
    throw new Error(`Expected a six-digit hex colour, received ${color}`);
  }
  // `start` is the index of a channel's first digit: 0 for red, 2 for green, 4 for blue.
  const linear = (start: number) => {
    const channel = Number.parseInt(digits.slice(start, start + 2), 16) / 255;
    // Undoes the sRGB curve, as luminances add up only in linear light. Hex 64 is 100 / 255 =
    // 0.392 and becomes about 0.127; hex 08 is 0.031, below the threshold, and is simply divided
    // to about 0.0024.
    return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  };
  // The weights add up to 1, which keeps white at 1; green counts most and blue least.
  return 0.2126 * linear(0) + 0.7152 * linear(2) + 0.0722 * linear(4);
}
