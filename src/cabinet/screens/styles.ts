/*
 * Holds the look of the record list screen: the page, its filters, the sections, the cards and the
 * bar of the selection. Modifier entries such as chipSelected or cardTrashed carry only what
 * differs from their base, so they have to follow it in a style array to win. Some numbers depend
 * on one another. The margin of -14 on kindStrip undoes the padding of 14 on listContent, and
 * kindChips pads by 14 again, which puts the first chip back in line. A card's left border of 1
 * and padding of 16 make 17, as do the 5 and 12 of edge.
 */
import { StyleSheet } from 'react-native';
import { body, strong, title } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

/**
 * Taken as a minimum and not as a fixed height, so that a control can grow with larger text
 * instead of cutting it off. Chips take it for their width as well, because a very short label
 * with 16 of padding on either side could otherwise be narrower than it is high. The entries
 * stateChip and cardAction don't set it, as they say only how the width of a row is shared out.
 */
const { minimumTouchTarget } = outdoorLayout;

/**
 * Centres the children of a control on both axes. It does nothing for the lines within a text that
 * wraps, which is why actionText and toolText set textAlign as well. The const assertion keeps
 * 'center' a literal type: widened to a string, it would be refused where the object is spread
 * into StyleSheet.create. It is spread first, so a key written after it wins.
 */
const center = { alignItems: 'center', justifyContent: 'center' } as const;

/**
 * The common look of help and tool, which add their own minHeight and their own rule for the
 * width: help is at least 86 wide, while tools share their row equally through flex: 1. The border
 * is there before anything is selected, so toolSelected has to change only two colours and the
 * button keeps its size. Both colours have to change together, or the subtle line would stay
 * around the filled button.
 */
const quietButton = {
  ...center,
  backgroundColor: colors.surface,
  borderColor: colors.borderSubtle,
  borderRadius: 10,
  borderWidth: 1,
  paddingHorizontal: 14,
} as const;

/** Takes its width from the card's own padding, so that the texts stay in line. */
const edge = { borderLeftWidth: 5, paddingLeft: 12 } as const;

/** The cabinet: a page of records with its filters above and the selection below. */
export const cabinetStyles = StyleSheet.create({
  cabinet: { flex: 1 },
  grow: { flexGrow: 1, flexShrink: 1 },
  pressed: { transform: [{ scale: 0.985 }] },
  list: { backgroundColor: colors.canvas, flex: 1 },
  /** The 70 keeps the last control clear of the floating working indicator. */
  listContent: { padding: 14, paddingBottom: 70 },

  listHead: { gap: 18 },
  head: { gap: 12 },
  eyebrow: { ...strong(11, 1.5), color: colors.accent },
  heading: { ...title(25, 30), color: colors.surfaceStrong },
  firstSteps: { flexDirection: 'row', gap: 10 },
  help: { ...quietButton, minHeight: minimumTouchTarget, minWidth: 86 },
  helpText: { ...body(15, 21), color: colors.text },
  elsewhere: { ...strong(15, 0, '800'), color: colors.warningText },
  searchClear: { ...center, minHeight: minimumTouchTarget, paddingHorizontal: 14 },
  filter: { gap: 6 },
  filterLabel: { ...strong(11, 1, '800'), color: colors.textMuted },
  stateChips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  stateChip: { flexGrow: 1 },
  /** The strip runs to the edges of the screen, which shows that it goes on. */
  kindStrip: { flexGrow: 0, marginHorizontal: -14 },
  kindChips: { gap: 8, paddingHorizontal: 14 },
  chip: {
    ...center,
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 24,
    borderWidth: 1,
    minHeight: minimumTouchTarget,
    minWidth: minimumTouchTarget,
    paddingHorizontal: 16,
  },
  chipSelected: { backgroundColor: colors.nav, borderColor: colors.nav },
  chipText: { ...strong(14, 0, '700'), color: colors.text },
  chipTextSelected: { color: colors.textOnStrong },

  trashNotice: {
    backgroundColor: colors.errorSurface,
    borderColor: colors.dangerAction,
    borderRadius: 14,
    borderWidth: 1,
    gap: 8,
    padding: 14,
  },
  trashTitle: { ...strong(16, 0, '800'), color: colors.errorText },
  trashText: { ...body(14, 20), color: colors.text },

  action: {
    ...center,
    borderRadius: 10,
    minHeight: minimumTouchTarget,
    minWidth: 86,
    paddingHorizontal: 14,
    paddingVertical: 8,
  },
  actionPrimary: { backgroundColor: colors.action },
  actionNeutral: { backgroundColor: colors.neutralActionSurface },
  actionWarning: { backgroundColor: colors.warningActionSurface },
  actionDanger: { backgroundColor: colors.dangerAction },
  actionSuccess: { backgroundColor: colors.successAction },
  actionDisabled: { backgroundColor: colors.disabledSurface },
  actionText: { ...strong(13, 0.6), color: colors.textOnStrong, textAlign: 'center' },
  actionTextDark: { color: colors.text },
  actionTextDisabled: { color: colors.disabledText },

  sectionHeading: {
    alignItems: 'center',
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 10,
    marginBottom: 10,
    marginTop: 22,
  },
  sectionCopy: { flexBasis: 170, flexGrow: 1, flexShrink: 1 },
  sectionTitle: { ...title(21, 25), color: colors.surfaceStrong },
  sectionCount: { ...body(13, 18), color: colors.textMuted },
  /** Nothing to show takes no more than a row. */
  sectionEmpty: {
    borderTopColor: colors.borderSubtle,
    borderTopWidth: StyleSheet.hairlineWidth,
    marginBottom: 0,
    marginTop: 10,
    paddingTop: 10,
  },
  sectionTitleEmpty: { fontSize: 17, lineHeight: 21 },

  card: {
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 14,
    borderWidth: 1,
    gap: 10,
    marginBottom: 10,
    padding: 12,
    paddingLeft: 16,
  },
  cardInUse: { ...edge, borderColor: colors.successAction },
  cardArchived: { ...edge, borderLeftColor: colors.accentOnStrong },
  cardTrashed: { ...edge, backgroundColor: colors.errorSurface, borderLeftColor: colors.dangerAction },
  cardSelected: { outlineColor: colors.readySignal, outlineStyle: 'solid', outlineWidth: 2 },
  /** A badge goes beneath the name where larger text leaves it no room beside. */
  cardTop: {
    columnGap: 10,
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    rowGap: 4,
  },
  cardHeading: { gap: 2 },
  cardLabel: { ...title(18, 22), color: colors.text, flexBasis: 150, flexGrow: 1, flexShrink: 1 },
  cardDetail: { ...body(14, 19), color: colors.textMuted },
  cardWarning: { ...strong(14, 0, '700'), color: colors.warningText },
  badges: { alignItems: 'flex-end', gap: 4 },
  badge: {
    ...strong(11, 0.6),
    borderRadius: 6,
    color: colors.textOnStrong,
    overflow: 'hidden',
    paddingHorizontal: 7,
    paddingVertical: 3,
  },
  badgeInUse: { backgroundColor: colors.successAction },
  badgeArchived: { backgroundColor: colors.warningText },
  badgeTrashed: { backgroundColor: colors.dangerAction },
  cardTools: { flexDirection: 'row', gap: 8 },
  tool: { ...quietButton, flex: 1, minHeight: minimumTouchTarget },
  toolSelected: { backgroundColor: colors.nav, borderColor: colors.nav },
  toolText: { ...strong(12, 0.6), color: colors.text, textAlign: 'center' },
  toolTextSelected: { color: colors.textOnStrong },
  cardFacts: { ...body(15, 21), color: colors.text },
  links: { backgroundColor: colors.surfaceRaised, borderRadius: 10, gap: 2, padding: 10 },
  linksSome: { backgroundColor: colors.warningSurface },
  linksText: { ...strong(14, 0, '700'), color: colors.text },
  linksTextSome: { color: colors.warningText },
  updated: { ...body(13, 18), color: colors.textMuted },
  cardActions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  cardAction: { flexGrow: 1, maxWidth: '100%' },

  dock: {
    backgroundColor: colors.surface,
    borderTopColor: colors.border,
    borderTopWidth: 1,
    gap: 8,
    padding: 12,
  },
  selectionHead: { alignItems: 'center', flexDirection: 'row', gap: 10, justifyContent: 'space-between' },
  selectionCount: { ...strong(16, 0, '800'), color: colors.text },
  /** Two hundred names scroll here and leave the buttons in reach. */
  selectionNames: { flexGrow: 0, maxHeight: 120 },
  selectionText: { ...body(14, 20), color: colors.text },
  selectionActions: { flexDirection: 'row', gap: 10 },
  error: {
    ...body(14, 20),
    backgroundColor: colors.errorSurface,
    borderRadius: 10,
    color: colors.errorText,
    padding: 10,
  },
});
