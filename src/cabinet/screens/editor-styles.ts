/*
 * Styles the record editor from its head down to the lifecycle buttons. Text styles spread a type
 * helper first and add their colour after it. The head takes the colours meant for a strong
 * background, while the form below uses the ordinary text and surface colours, so a style moved
 * from one to the other needs its colours changed too.
 */
import { StyleSheet } from 'react-native';
import { body, strong, title } from '../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';

/**
 * Shared by notice, context and lifecycle. It is spread first so that later keys win: lifecycle
 * sets a gap of 8 over the 4 given here.
 */
const box = { borderRadius: 10, gap: 4, padding: 12 } as const;

/** The full-screen editor of one record. */
export const editorStyles = StyleSheet.create({
  head: {
    alignItems: 'center',
    flexDirection: 'row',
    gap: 10,
    justifyContent: 'space-between',
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  headCopy: { flex: 1, gap: 2 },
  eyebrow: { ...strong(11, 1.5), color: colors.accentOnStrong },
  title: { ...title(23, 28), color: colors.textOnStrong },
  close: {
    alignItems: 'center',
    borderColor: colors.borderOnStrong,
    borderRadius: 10,
    borderWidth: 1,
    justifyContent: 'center',
    minHeight: outdoorLayout.minimumTouchTarget,
    minWidth: 72,
    paddingHorizontal: 10,
  },
  closePressed: { backgroundColor: colors.surfaceStrongRaised },
  closeText: { ...strong(13, 0.6), color: colors.textOnStrong },

  form: { gap: 14 },
  notice: { ...box, ...body(15, 21), backgroundColor: colors.warningSurface, color: colors.warningText },
  section: { ...strong(14, 0.4, '800'), color: colors.warningText, marginTop: 6 },
  label: { ...strong(13, 0.2, '800'), color: colors.text },
  hint: { ...body(13, 18), color: colors.textMuted },
  context: { ...box, backgroundColor: colors.surfaceRaised },
  contextValue: { ...strong(16, 0, '700'), color: colors.text },

  lifecycle: {
    ...box,
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderWidth: 1,
    gap: 8,
    marginTop: 8,
  },
  lifecycleActions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  lifecycleAction: { flexGrow: 1, minHeight: 52, minWidth: 132 },
});
