/*
 * Holds the styles of the solution tab: its head, the profile, cautions, the chooser of rifle and
 * load, and the header of suggestions. Colours come from the outdoor theme and type from the
 * shared helpers, while two pieces defined first are spread into the styles that need them. The
 * chooser keeps its head clear of the status bar by that bar's height, or by 0 where the platform
 * tells none.
 */
import { Platform, StatusBar, StyleSheet, type ViewStyle } from 'react-native';
import { body, strong, title } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

/**
 * Undefined on a phone, where spreading it into the chooser adds nothing. In a browser the chooser
 * starts its own full height further down; with no last keyframe given, CSS ends the movement
 * where the element stands by its other styles.
 */
const browserSlideIn = Platform.select({
  web: {
    animationDuration: '200ms',
    animationKeyframes: { '0%': { transform: 'translateY(100%)' } },
  } as ViewStyle,
});

/**
 * Shared by the notice on a card and the caution, which add only their own padding and corners.
 * The font is spread first, so the line height and colour below it hold.
 */
const warningOnLight = {
  ...strong(14, 0, '700'),
  backgroundColor: colors.warningSurface,
  color: colors.warningText,
  lineHeight: 20,
};

/** What the solution tab draws beside the shared widgets. */
export const solutionTabStyles = StyleSheet.create({
  heroPanel: { backgroundColor: colors.nav, borderRadius: 17, gap: 8, padding: 18 },
  heroTitle: { ...title(27, 32), color: colors.textOnStrong },
  heroSub: { ...body(15, 21), color: colors.textOnStrongMuted },

  profileRifle: { ...title(18, 22), color: colors.surfaceStrong },
  profileLoad: { ...body(14, 18), color: colors.textMuted },

  cardNotice: { ...warningOnLight, paddingHorizontal: 19, paddingVertical: 10 },
  caution: { ...warningOnLight, borderRadius: 10, padding: 12 },
  /** High enough for a finger. */
  quietCaution: { ...body(13, 18), color: colors.textOnStrongMuted, paddingVertical: 13 },
  cautionAction: { textDecorationLine: 'underline' },

  chooser: {
    ...browserSlideIn,
    backgroundColor: colors.surfaceStrong,
    flex: 1,
    paddingTop: StatusBar.currentHeight ?? 0,
  },
  chooserHeader: { alignItems: 'center', flexDirection: 'row', gap: 12, padding: 14 },
  chooserTitle: { ...title(21, 25), color: colors.textOnStrong },
  chooserStep: { gap: 8 },
  chooserStepTitle: { ...strong(13, 1), color: colors.accent, marginTop: 6 },
  /** They belong to the rifle above. */
  chooserLoads: { borderColor: colors.action, borderLeftWidth: 4, marginBottom: 8, paddingLeft: 12 },
  chooserChoice: { gap: 2, minHeight: outdoorLayout.minimumTouchTarget, paddingVertical: 10 },
  chooserMark: { ...strong(12, 0.8), color: colors.action },

  suggestionHeader: {
    alignItems: 'center',
    backgroundColor: colors.surfaceRaised,
    borderColor: colors.borderSubtle,
    borderRadius: 10,
    borderWidth: 1,
    flexDirection: 'row',
    gap: 10,
    minHeight: 52,
    paddingHorizontal: 12,
    paddingVertical: 8,
  },

  busyButton: { flexDirection: 'row', gap: 10 },
});
