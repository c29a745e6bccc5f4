/*
 * Draws a centred, scrollable page with the logo, a title, a text and, if given, a status line;
 * the caller's children, such as buttons, come last. It holds no state: a new `status` from the
 * caller changes the line in place, and the polite live region has screen readers announce it
 * without cutting off what they are saying.
 */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, Text } from 'react-native';
import { AppLogo } from './AppLogo';
import { pageStyles } from './styles/page';
import { body, title as titleType } from './styles/type';
import { Title } from './Title';
import { outdoorColors as colors } from './theme';

interface MessagePageProps {
  title: string;
  text: string;
  /** How far the app is with settling it. */
  status?: string;
  children: ReactNode;
}

/** In place of the app: what has to be settled first, and the way on. */
export function MessagePage({ title, text, status, children }: MessagePageProps) {
  return (
    <ScrollView contentContainerStyle={styles.errorPage} style={pageStyles.app}>
      <AppLogo size="compact" />
      <Title accessibilityRole="header" style={styles.errorTitle}>
        {title}
      </Title>
      <Text style={styles.errorText}>{text}</Text>
      {status !== undefined && (
        <Text aria-live="polite" style={styles.errorText}>
          {status}
        </Text>
      )}
      {children}
    </ScrollView>
  );
}

/**
 * `flexGrow` lets the content fill the screen, so a short message is centred, while a longer one
 * grows past it and scrolls.
 */
const styles = StyleSheet.create({
  errorPage: {
    alignItems: 'center',
    backgroundColor: colors.surfaceStrong,
    flexGrow: 1,
    gap: 16,
    justifyContent: 'center',
    padding: 24,
  },
  errorTitle: { ...titleType(32), color: colors.textOnStrong, textAlign: 'center' },
  errorText: { ...body(17, 24), color: colors.textOnStrongMuted, textAlign: 'center' },
});
