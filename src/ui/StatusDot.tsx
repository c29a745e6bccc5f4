/*
 * Draws a round dot of 8 by 8 whose colour is looked up by the connection's status.
 */
import { StyleSheet, View } from 'react-native';
import { outdoorColors as colors } from './theme';

interface StatusDotProps {
  status: keyof typeof statuses;
}

/** How a connection is doing, beside the words that tell it. */
export const StatusDot = ({ status }: StatusDotProps) => (
  <View style={[styles.statusDot, statuses[status]]} />
);

/**
 * Queued and offline share one colour, so the dot alone can't tell them apart.
 */
const styles = StyleSheet.create({
  statusDot: { borderRadius: 4, height: 8, width: 8 },
  statusOnline: { backgroundColor: colors.statusOnline },
  statusQueued: { backgroundColor: colors.accentOnStrong },
  statusOffline: { backgroundColor: colors.accentOnStrong },
  statusConnecting: { backgroundColor: colors.surfaceStrongRaised },
  statusFailed: { backgroundColor: colors.dangerAction },
});

/**
 * Has to stand below `styles`, which it reads while the module loads; `StatusDot` may stand above
 * because it reads both only when drawn. The keys are also the type of `status`.
 */
const statuses = {
  online: styles.statusOnline,
  queued: styles.statusQueued,
  offline: styles.statusOffline,
  connecting: styles.statusConnecting,
  failed: styles.statusFailed,
};
