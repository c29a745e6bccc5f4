import { StyleSheet } from 'react-native';
import { body, code, strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';

/** The import screen and the Bluetooth devices. */
export const importStyles = StyleSheet.create({
  page: { gap: 14 },
  brand: { ...strong(16, 0.45), color: colors.text },
  eyebrow: { ...strong(11, 1.5), color: colors.accent },
  progress: { backgroundColor: colors.surfaceRaised, borderRadius: 6, height: 12, overflow: 'hidden' },
  progressDone: { backgroundColor: colors.action, height: 12 },

  /** Takes the whole width of the list: a report needs it. */
  session: { borderTopColor: colors.borderSubtle, borderTopWidth: 1, gap: 8, paddingTop: 14 },
  /** A card within a card has no frame of its own. */
  card: { backgroundColor: colors.canvas, borderRadius: 10, gap: 8, padding: 12 },
  round: { borderTopColor: colors.borderSubtle, borderTopWidth: 1, gap: 6, paddingTop: 10 },
  rounds: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  roundTitle: { ...strong(16, 0, '700'), color: colors.text },
  decision: { gap: 10 },

  deviceStatus: { ...strong(14, 0, '700'), color: colors.text, lineHeight: 20 },
  deviceId: { ...code(12), color: colors.textMuted },
  sample: { borderTopColor: colors.surfaceRaised, borderTopWidth: 1, gap: 2, paddingTop: 8 },
  sampleName: { ...body(14), color: colors.text },
});
