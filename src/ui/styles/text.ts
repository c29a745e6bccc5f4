import { StyleSheet } from 'react-native';
import { outdoorColors as colors } from '../theme';
import { body, strong, title } from './type';

/** The texts that every subject writes. */
export const textStyles = StyleSheet.create({
  eyebrow: { ...strong(11, 1.5), color: colors.accentOnStrong },
  eyebrowOnLight: { color: colors.accent },
  smallMuted: { ...body(13, 18), color: colors.textMuted },
  smallMutedOnDark: { ...body(13, 18), color: colors.textOnStrongMuted },
  cardTitle: { ...title(19, 23), color: colors.text },
  cardMeta: { ...strong(12, 0.45, '700'), color: colors.textMuted },
  cardBody: { ...body(15, 21), color: colors.text },
});
