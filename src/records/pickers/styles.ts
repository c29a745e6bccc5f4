/*
 * Gathers the styles of the catalogue pickers in one sheet, with colours, type and touch sizes
 * taken from the shared theme. Names that end in a state, such as pressed or disabled, hold only
 * what differs, so they have to come after their base style in a style array. Several sizes are
 * there to keep the layout still: the clear button's negative margins take 20 off the height it
 * claims in its row, and the search label has a fixed height.
 */
import { StyleSheet } from 'react-native';
import { body, strong, title } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

/**
 * The touch target is used as a minimum height, never a fixed one, so larger text can still
 * stretch an input or the foot. The radius serves the cards alone; inputs and filters set their
 * own 10.
 */
const { minimumTouchTarget, cardRadius } = outdoorLayout;

/**
 * The pressed style replaces just the background and border colours. The border width therefore
 * has to stay here, in the resting state: if it came only with the press, the card's content would
 * shift by 1 on every side. The padding of 14 equals that of the page head and the list, so change
 * them together if their edges are to stay in step.
 */
const card = {
  backgroundColor: colors.surface,
  borderColor: colors.borderSubtle,
  borderRadius: cardRadius,
  borderWidth: 1,
  gap: 4,
  padding: 14,
} as const;

/**
 * The colour stands after the spread so that it wins over one that the type style might bring
 * along.
 */
const optionMark = { ...strong(20), color: colors.action } as const;

/** The full-screen pages that pick from the catalogue. */
export const pickerStyles = StyleSheet.create({
  page: { backgroundColor: colors.canvas, flex: 1 },
  head: { gap: 10, padding: 14, paddingBottom: 10 },
  titleRow: { alignItems: 'center', flexDirection: 'row', gap: 10, justifyContent: 'space-between' },
  title: { ...title(25, 29), color: colors.surfaceStrong, flexShrink: 1 },
  connection: { alignItems: 'center', flexDirection: 'row', gap: 8 },
  connectionText: { ...body(13, 18), color: colors.textMuted, flexShrink: 1 },
  /** It comes and goes, and must not move what is below. */
  clear: {
    justifyContent: 'center',
    marginVertical: -10,
    minHeight: minimumTouchTarget,
    paddingHorizontal: 10,
  },
  clearText: { ...strong(13, 0.6), color: colors.primary },
  /** Has room for the indicator, so that nothing below moves when it comes and goes. */
  searchLabel: { alignItems: 'center', flexDirection: 'row', gap: 8, height: 20 },
  input: {
    ...body(17),
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 10,
    borderWidth: 1,
    color: colors.text,
    minHeight: minimumTouchTarget,
    outlineColor: colors.focus,
    paddingHorizontal: 12,
  },
  filters: { flexDirection: 'row', gap: 10 },
  filter: {
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 10,
    borderWidth: 1,
    flex: 1,
    gap: 2,
    justifyContent: 'center',
    minHeight: 56,
    paddingHorizontal: 12,
    paddingVertical: 6,
  },
  filterPressed: { backgroundColor: colors.selectionSurface, borderColor: colors.primary },
  filterDisabled: { backgroundColor: colors.disabledSurface, borderColor: colors.border },
  filterValueRow: { alignItems: 'center', flexDirection: 'row', justifyContent: 'space-between' },
  filterValue: { ...strong(16, 0, '700'), color: colors.text, flexShrink: 1 },
  filterPlaceholder: { color: colors.placeholderText },
  chevron: { ...strong(18), color: colors.textMuted, marginTop: -9 },

  list: { flex: 1 },
  listContent: { gap: 10, padding: 14, paddingTop: 0 },
  listHead: { gap: 10 },
  resultLine: { alignItems: 'center', flexDirection: 'row', gap: 10, minHeight: 24 },
  resultCount: { ...strong(14, 0, '700'), color: colors.text },
  card,
  cardPressed: { backgroundColor: colors.selectionSurface, borderColor: colors.primary },
  cardDisabled: { opacity: 0.6 },
  cardName: { ...strong(17, 0, '700'), color: colors.text },
  cardLine: { ...body(14, 19), color: colors.textMuted },
  foot: { alignItems: 'center', justifyContent: 'center', minHeight: minimumTouchTarget },
  footText: { ...body(14, 19), color: colors.textMuted, textAlign: 'center' },
  retryText: { ...strong(14, 0, '700'), color: colors.primary, textAlign: 'center' },

  bar: {
    backgroundColor: colors.surface,
    borderTopColor: colors.borderSubtle,
    borderTopWidth: 1,
    gap: 10,
    padding: 14,
  },

  /** Between the list and the bar. */
  news: { borderRadius: 0, paddingHorizontal: 14 },

  options: { flexShrink: 1 },
  option: {
    alignItems: 'center',
    borderTopColor: colors.surfaceRaised,
    borderTopWidth: 1,
    flexDirection: 'row',
    gap: 12,
    minHeight: 56,
    paddingVertical: 6,
  },
  optionCopy: { flex: 1 },
  optionMark,

  fact: { borderTopColor: colors.borderSubtle, borderTopWidth: 1, gap: 2, paddingVertical: 8 },
  factName: { ...strong(12, 0.45, '800'), color: colors.textMuted },
  factNameCapitals: { textTransform: 'uppercase' },
  factValue: { ...strong(17, 0, '700'), color: colors.text },
});
