import { StyleSheet } from 'react-native';
import { code, strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';

/** What the voice and its earbud tell. */
export const voiceStyles = StyleSheet.create({
  voiceInlineStatus: { backgroundColor: colors.selectionSurface, borderRadius: 10, gap: 4, padding: 12 },
  voiceStage: { ...strong(12, 1), color: colors.accent },
  voiceDiagnostic: { ...code(12), color: colors.textMuted },
  deviceStatus: { ...strong(14, 0, '700'), color: colors.text },
  rangeDiagnosticBox: { backgroundColor: colors.surfaceRaised, borderRadius: 10, gap: 6, padding: 12 },
});
