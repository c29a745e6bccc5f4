import { StyleSheet } from 'react-native';
import { body, strong } from '../styles/type';
import { outdoorColors as colors, outdoorLayout } from '../theme';

const panel = {
  backgroundColor: colors.surfaceStrongRaised,
  borderColor: colors.borderOnStrong,
  borderWidth: 1,
} as const;

/** The texts and rows of screens that are dark all over. */
export const loadDevelopmentCommonStyles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  text: { ...body(14, 20), color: colors.textOnStrong },
  muted: { ...body(12, 17), color: colors.accentOnStrong },
  subheading: { ...strong(15), color: colors.textOnStrong },
  accent: { ...strong(12, 0.8), color: colors.accentOnStrong },
  warning: { ...strong(12, 0, '700'), color: colors.warningOnStrong, lineHeight: 17 },
});

export const widgetStyles = StyleSheet.create({
  button: {
    ...panel,
    alignItems: 'center',
    borderRadius: 10,
    flexGrow: 1,
    justifyContent: 'center',
    maxWidth: '100%',
    minHeight: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 14,
    paddingVertical: 8,
  },
  buttonPrimary: { backgroundColor: colors.primary, borderColor: colors.primary },
  buttonDanger: { backgroundColor: colors.dangerAction, borderColor: colors.dangerAction },
  /** With the room around it, a gloved finger finds it. */
  buttonCompact: { alignSelf: 'flex-start', flexGrow: 0, minHeight: 38, minWidth: 38 },
  /** At the far end of its row: a finger that misses the button beside it does no harm. */
  buttonApart: { marginLeft: 'auto' },
  buttonPressed: { backgroundColor: colors.surfaceStrongPressed, borderColor: colors.border },
  buttonText: { ...strong(12, 0.3), color: colors.textOnStrong, textAlign: 'center' },

  chip: {
    ...panel,
    borderRadius: 24,
    justifyContent: 'center',
    maxWidth: '100%',
    minHeight: outdoorLayout.minimumTouchTarget,
    minWidth: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  chipSelected: { backgroundColor: colors.primary, borderColor: colors.readySignal },
  chipPressed: { backgroundColor: colors.neutralActionSurface, borderColor: colors.border },
  chipSelectedPressed: { backgroundColor: colors.primaryPressed },
  /** What was chosen stays in sight while it can't be changed. */
  chipSelectedDisabled: { borderColor: colors.readySignal },
  chipText: { ...strong(11, 0, '800'), color: colors.textOnStrongMuted },
  chipTextSelected: { color: colors.textOnStrong },
  /** The pressed fill is a light one. */
  chipTextPressed: { color: colors.text },

  disabled: { backgroundColor: colors.disabledSurfaceOnStrong, borderColor: colors.border },
  disabledText: { color: colors.disabledTextOnStrong },

  section: {
    backgroundColor: colors.nav,
    borderColor: colors.borderOnStrong,
    borderRadius: 14,
    borderWidth: 1,
    gap: 11,
    padding: 14,
  },
  sectionEyebrow: { ...strong(11, 1), color: colors.accentOnStrong },
  sectionTitle: { ...strong(21), color: colors.textOnStrong },

  notice: { ...panel, borderLeftWidth: 4, borderRadius: 8, paddingHorizontal: 12, paddingVertical: 10 },
  noticeWarning: { backgroundColor: colors.primary, borderColor: colors.accent },
  noticeText: { ...strong(12, 0, '700'), color: colors.accentOnStrong, lineHeight: 17 },
  noticeTextWarning: { color: colors.warningOnStrong },

  empty: {
    alignItems: 'center',
    // It also stands between the panels, where the page is light.
    backgroundColor: colors.nav,
    borderColor: colors.focus,
    borderRadius: 12,
    borderStyle: 'dashed',
    borderWidth: 1,
    justifyContent: 'center',
    minHeight: 92,
    padding: 14,
  },
  emptyText: { ...body(13, 18), color: colors.accentOnStrong, textAlign: 'center' },

  card: { ...panel, borderRadius: 12, gap: 9, padding: 12 },
  /** One less inside for the border's one more: choosing a card moves nothing. */
  cardSelected: { borderColor: colors.focus, borderWidth: 2, padding: 11 },
});
