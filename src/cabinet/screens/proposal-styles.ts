import { StyleSheet } from 'react-native';
import { body, code, strong, title } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';

/** The proposals that wait beside the records they concern. */
export const proposalStyles = StyleSheet.create({
  queue: {
    backgroundColor: colors.warningSurface,
    borderColor: colors.accent,
    borderRadius: 17,
    borderWidth: 1,
    gap: 12,
    padding: 14,
  },
  eyebrow: { ...strong(11, 1.5), color: colors.accent },
  title: { ...title(21, 26), color: colors.surfaceStrong },
  text: { ...body(15, 21), color: colors.text },
  card: {
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 14,
    borderWidth: 1,
    gap: 8,
    padding: 12,
  },
  image: { backgroundColor: colors.imageFrame, borderRadius: 10, height: 180, width: '100%' },
  source: { ...strong(12, 0.4, '700'), color: colors.textMuted },
  summary: { ...strong(17, 0, '700'), color: colors.text, lineHeight: 23 },
  cardTitle: { ...title(18, 22), color: colors.text },
  payload: {
    ...code(12),
    backgroundColor: colors.surfaceRaised,
    borderRadius: 10,
    color: colors.text,
    padding: 10,
  },
  payloadUnreadable: { backgroundColor: colors.errorSurface, color: colors.errorText },
  actions: { flexDirection: 'row', gap: 10 },
  approve: { flex: 1.6, minHeight: 52 },
  reject: { flex: 1, minHeight: 52 },
});
