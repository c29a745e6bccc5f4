/*
 * Puts a failure's title in a marked box and hands its detail to `LdDisclosure`, which holds the
 * open state and mounts the detail only while open. The detail is selectable, so that it can be
 * copied from the screen.
 */
import { StyleSheet, Text, View } from 'react-native';
import { code, strong } from '../styles/type';
import { outdoorColors as colors } from '../theme';
import { LdDisclosure } from './LdDisclosure';

/** A failure in plain words, with what only a technician reads behind a press. */
export const LdErrorDisclosure = ({ title, detail }: { title: string; detail: string }) => (
  <View style={styles.box}>
    <Text style={styles.title}>{title}</Text>
    <LdDisclosure
      spoken={(expanded) => `${expanded ? 'Hide' : 'Show'} technical details`}
      text={(expanded) => `${expanded ? 'HIDE' : 'SHOW'} TECHNICAL DETAILS`}
    >
      <Text selectable style={styles.detail}>
        {detail}
      </Text>
    </LdDisclosure>
  </View>
);

/**
 * Only the left border has a width, so the warning colour shows as a stripe of 4 there.
 */
const styles = StyleSheet.create({
  box: {
    backgroundColor: colors.surfaceStrongRaised,
    borderLeftColor: colors.warningOnStrong,
    borderLeftWidth: 4,
    borderRadius: 8,
    gap: 6,
    padding: 12,
  },
  title: { ...strong(15), color: colors.warningOnStrong },
  detail: { ...code(11), color: colors.textOnStrongMuted },
});
