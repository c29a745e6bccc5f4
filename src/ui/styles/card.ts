import { StyleSheet } from 'react-native';
import { outdoorColors as colors } from '../theme';
import { body, strong } from './type';

const notice = { ...body(14, 20), borderRadius: 10, padding: 12 } as const;

/** One record in a list, and what is said of an action that ended. */
export const cardStyles = StyleSheet.create({
  recordCard: {
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 14,
    borderWidth: 1,
    gap: 8,
    padding: 14,
  },
  recordCardActive: { borderColor: colors.action, borderWidth: 2 },
  accepted: { ...notice, backgroundColor: colors.successSurface, color: colors.successText },
  rejected: { ...notice, backgroundColor: colors.errorSurface, color: colors.errorText },
  /** For a dark card. */
  warning: {
    ...strong(14, 0, '700'),
    backgroundColor: colors.surfaceStrongRaised,
    borderRadius: 10,
    color: colors.warningOnStrong,
    lineHeight: 20,
    padding: 12,
  },
});
