/*
 * Builds the style sheet for light pages and the dark panels on them. Three plain objects carry
 * what several styles share; a style either is such an object or spreads it first and then
 * overrides single values. Small entries such as `eyebrowOnLight`, `stripeBlue` and
 * `recordCardActive` set only what differs, so they must come after their base style in a style
 * array. The root sheet spreads this one after the shell's and before those of controls and
 * solution, so a name used twice takes its style from the later sheet.
 */
import { Platform, StyleSheet } from 'react-native';
import { fonts } from '../fonts';
import { outdoorColors as colors } from '../theme';
import { body, code, strong, title } from './type';

/**
 * The dark panel at the head of a page. `heroPanel` and `pageIntro` are this same object, so a
 * change here reaches both. The texts inside take the colours meant for a strong ground, which
 * would be hard to read without this fill.
 */
const introPanel = { backgroundColor: colors.nav, borderRadius: 17, gap: 8, padding: 18 } as const;

/**
 * The base of every card below except the disclosure, which clears the padding of a section
 * instead. An override has to stand after the spread, as the border colour in `workbenchCard`
 * does, or the base wins. `importCard` adds a basis of 47% to set two side by side: in a row 320
 * wide each starts at 150.4, and two with the gap of 12 take 312.8. In a row of 260 the minimum of
 * 130 holds, two would need 272, and they wrap to one a line.
 */
const card = {
  backgroundColor: colors.surface,
  borderColor: colors.borderSubtle,
  borderRadius: 14,
  borderWidth: 1,
  gap: 8,
  padding: 14,
} as const;

/**
 * Text style and box in one, as `accepted` and `rejected` add both a fill and a text colour to it.
 * The card sheet has its own copy of this object, so a change here doesn't reach the styles of the
 * same names there.
 */
const notice = { ...body(14, 20), borderRadius: 10, padding: 12 } as const;

/** The light area that holds the user's own record: pages, sections and cards. */
export const contentStyles = StyleSheet.create({
  content: { backgroundColor: colors.canvas, flex: 1 },
  /** The 70 keeps the last control clear of the floating working indicator. */
  contentInner: { gap: 14, padding: 14, paddingBottom: 70 },
  heroPanel: introPanel,
  heroTitle: { ...title(27, 32), color: colors.textOnStrong },
  heroSub: { ...body(15, 21), color: colors.textOnStrongMuted },
  pageIntro: introPanel,
  pageTitle: { ...title(29, 34), color: colors.textOnStrong },
  pageBody: { ...body(15, 21), color: colors.textOnStrongMuted },
  eyebrow: { ...strong(11, 1.5), color: colors.accentOnStrong },
  eyebrowOnLight: { color: colors.accent },
  smallMuted: { ...body(13, 18), color: colors.textMuted },
  smallMutedOnDark: { ...body(13, 18), color: colors.textOnStrongMuted },
  disclaimer: { ...body(12, 17), color: colors.textMuted, textAlign: 'center' },
  empty: {
    color: colors.textMuted,
    fontFamily: fonts.serif,
    fontSize: 17,
    lineHeight: 24,
    paddingVertical: 18,
    textAlign: 'center',
  },

  section: {
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 17,
    borderWidth: 1,
    gap: 12,
    overflow: 'hidden',
    padding: 16,
    paddingLeft: 19,
  },
  sectionStripe: {
    backgroundColor: colors.primary,
    bottom: 0,
    left: 0,
    position: 'absolute',
    top: 0,
    width: 4,
  },
  stripeBlue: { backgroundColor: colors.action },
  stripeOrange: { backgroundColor: colors.primaryPressed },
  sectionHeading: { gap: 3 },
  sectionTitle: { ...title(25, 29), color: colors.surfaceStrong },
  sectionDivider: { backgroundColor: colors.surfaceRaised, height: 1 },
  /** The header takes the card's padding over, so that its pressed fill reaches the edges. */
  disclosureCard: { gap: 0, padding: 0, paddingLeft: 0 },
  disclosureHeader: {
    alignItems: 'center',
    flexDirection: 'row',
    gap: 12,
    minHeight: 64,
    paddingLeft: 19,
    paddingRight: 16,
    paddingVertical: 12,
  },
  disclosureHeaderPressed: { backgroundColor: colors.surfaceRaised },
  disclosureCopy: { flex: 1, gap: 3 },
  disclosureTitle: { ...title(21, 25), color: colors.surfaceStrong },
  disclosureSummary: { ...body(14, 19), color: colors.textMuted },
  disclosureAction: { ...strong(12, 0.6), color: colors.primary },
  disclosureBody: {
    borderTopColor: colors.borderSubtle,
    borderTopWidth: 1,
    gap: 12,
    padding: 16,
    paddingLeft: 19,
  },

  toggleLine: {
    alignItems: 'center',
    borderTopColor: colors.surfaceRaised,
    borderTopWidth: 1,
    flexDirection: 'row',
    gap: 14,
    minHeight: 56,
    paddingTop: 12,
  },
  toggleCopy: { flex: 1, gap: 2 },
  /** The phone's switch has its own size; the browser's is too small for a finger. */
  toggleSwitch: Platform.select({ web: { height: 28, width: 56 }, default: {} }),
  toggleSwitchDisabled: { opacity: 0.45 },
  cabinetShell: { backgroundColor: colors.nav, flex: 1 },
  workbenchCard: { ...card, borderColor: colors.primary },
  recordCard: card,
  recordCardActive: { borderColor: colors.action, borderWidth: 2 },
  cardTitle: { ...title(19, 23), color: colors.text },
  cardMeta: { ...strong(12, 0.45, '700'), color: colors.textMuted },
  cardBody: { ...body(15, 21), color: colors.text },

  invitationCard: card,
  invitationStatus: { ...strong(12, 0.8), color: colors.textMuted },
  invitationCode: {
    ...code(13),
    backgroundColor: colors.successSurface,
    borderRadius: 8,
    color: colors.successText,
    padding: 10,
  },
  voiceInlineStatus: { backgroundColor: colors.selectionSurface, borderRadius: 10, gap: 4, padding: 12 },
  voiceStage: { ...strong(12, 1), color: colors.accent },
  voiceDiagnostic: { ...code(12), color: colors.textMuted },
  proposalCard: { ...card, backgroundColor: colors.warningSurface },
  importCards: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  importCard: { ...card, flexBasis: '47%', flexGrow: 1, minWidth: 130 },
  summaryCard: card,
  importBrand: { ...strong(16, 0.45), color: colors.text },
  accepted: { ...notice, backgroundColor: colors.successSurface, color: colors.successText },
  rejected: { ...notice, backgroundColor: colors.errorSurface, color: colors.errorText },
  deviceStatus: { ...strong(14, 0, '700'), color: colors.text },
  deviceCard: card,
  deviceHeading: { alignItems: 'center', flexDirection: 'row', gap: 10, justifyContent: 'space-between' },
  deviceVendor: { ...strong(11, 1), color: colors.accent },
  sampleRow: {
    borderTopColor: colors.surfaceRaised,
    borderTopWidth: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    justifyContent: 'space-between',
    paddingTop: 6,
  },
  sampleName: { ...strong(12, 0, '700'), color: colors.textMuted },
  sampleValue: { ...code(10), color: colors.text, flexShrink: 1 },
  rangeDiagnosticBox: { backgroundColor: colors.surfaceRaised, borderRadius: 10, gap: 6, padding: 12 },
});
