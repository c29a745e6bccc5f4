import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore } from '../core/core-context';
import { createLoadDevelopment } from '../load-development/load-development';
import { Overlay } from '../ui/Overlay';
import { Pressable } from '../ui/Pressable';
import { strong, title } from '../ui/styles/type';
import { Title } from '../ui/Title';
import { outdoorColors as colors, outdoorLayout } from '../ui/theme';
import { ShortcutButton } from './ShortcutButton';
import { TAB_NAMES, TABS } from './tabs';

export function AppMenu() {
  const { navigation, subject, alert } = useCore();
  const open = useStore(navigation, (state) => state.menuOpen);
  const current = useStore(navigation, (state) => state.tab);
  const close = () => navigation.setMenuOpen(false);
  /** A menu that is just going away is no longer what the back button is about. */
  const back = () => (navigation.getState().menuOpen ? close() : navigation.handleHardwareBack());

  function scanLinkedTarget() {
    const bench = subject(createLoadDevelopment).getState();
    if (!bench) {
      close();
      alert(
        'Linked target scan unavailable',
        'Load Development must finish opening the signed-in account workspace before a retained target can be resolved.',
      );
      return;
    }
    navigation.navigateToTab('development');
    // Who has something to settle first stays where they are.
    if (navigation.getState().tab === 'development') bench.targetScans.ask();
  }

  return (
    <Overlay animationType="fade" onRequestClose={back} transparent visible={open}>
      <View style={styles.navigationBackdrop}>
        {/* A press beside the menu closes it; for screen readers there is the button. */}
        <Pressable aria-hidden onPress={close} style={StyleSheet.absoluteFill} tabIndex={-1} />
        <View style={styles.navigationSheet}>
          <View style={styles.navigationHeading}>
            <Title accessibilityRole="header" style={styles.navigationTitle}>
              Go to
            </Title>
            <ShortcutButton accessibilityLabel="Close app menu" onPress={close} text="CLOSE" />
          </View>
          <Pressable
            accessibilityLabel="Scan a retained Load Development target QR"
            accessibilityRole="button"
            onPress={scanLinkedTarget}
            style={styles.navItem}
          >
            <Text style={[styles.navText, styles.navTextActive]}>SCAN LINKED TARGET QR</Text>
          </Pressable>
          <ScrollView contentContainerStyle={styles.navContent}>
            {TAB_NAMES.map((tab) => (
              <Pressable
                accessibilityRole="tab"
                aria-selected={tab === current}
                key={tab}
                onPress={() => navigation.navigateToTab(tab)}
                style={[styles.navItem, tab === current && styles.navItemActive]}
              >
                <Text style={[styles.navText, tab === current && styles.navTextActive]}>
                  {TABS[tab].label}
                </Text>
              </Pressable>
            ))}
          </ScrollView>
        </View>
      </View>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  navigationBackdrop: {
    alignItems: 'center',
    backgroundColor: colors.overlayScrim,
    flex: 1,
    justifyContent: 'center',
    padding: 16,
  },
  navigationSheet: {
    backgroundColor: colors.surfaceStrong,
    borderColor: colors.border,
    borderRadius: 16,
    borderWidth: 1,
    gap: 12,
    maxHeight: '85%',
    maxWidth: 560,
    padding: 16,
    width: '100%',
  },
  navigationHeading: { alignItems: 'center', flexDirection: 'row', justifyContent: 'space-between' },
  navigationTitle: { ...title(21, 26), color: colors.textOnStrong },
  navContent: { gap: 8 },
  navItem: {
    borderBottomColor: colors.nav,
    borderBottomWidth: 3,
    justifyContent: 'center',
    minHeight: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 12,
  },
  navItemActive: { borderBottomColor: colors.accentOnStrong },
  navText: { ...strong(12, 0.8), color: colors.textOnStrongMuted },
  navTextActive: { color: colors.textOnStrong },
});
