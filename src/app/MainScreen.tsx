import { type ReactNode, useEffect, useRef } from 'react';
import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { styles } from '../ui/styles';
import { outdoorColors } from '../ui/theme';
import { ActiveSetupBar } from './ActiveSetupBar';
import { AppMenu } from './AppMenu';
import { Header } from './Header';
import type { Tab } from './navigation';
import { useRoot } from './root-context';
import { SafetyNote } from './SafetyNote';
import { SettingsTab } from './settings/SettingsTab';
import { LaterTab } from './tabs/LaterTab';
import { RecordsTab } from './tabs/RecordsTab';
import { SolutionTab } from './tabs/SolutionTab';

const TAB_BODIES: Record<Exclude<Tab, 'records'>, () => ReactNode> = {
  solution: () => <SolutionTab />,
  development: () => <LaterTab subject="development" />,
  targets: () => <LaterTab subject="targets" />,
  import: () => <LaterTab subject="import" />,
  devices: () => <LaterTab subject="devices" />,
  settings: () => <SettingsTab />,
};

/** The tabs that concern the active rifle and load without showing them. */
const WITH_ACTIVE_SETUP: readonly Tab[] = ['records', 'import', 'devices', 'settings'];

export function MainScreen() {
  const { navigation } = useRoot();
  const tab = useStore(navigation, (state) => state.tab);
  const scroll = useRef<ScrollView>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab starts at its top.
  useEffect(() => scroll.current?.scrollTo({ y: 0, animated: false }), [tab]);

  return (
    <View style={styles.flex}>
      <Header />
      <StatusLine />
      <AppMenu />
      {WITH_ACTIVE_SETUP.includes(tab) && <ActiveSetupBar />}
      {tab !== 'records' && (
        <ScrollView
          contentContainerStyle={styles.contentInner}
          keyboardShouldPersistTaps="handled"
          ref={scroll}
          style={styles.content}
        >
          {TAB_BODIES[tab]()}
          <SafetyNote />
        </ScrollView>
      )}
      <RecordsTab />
      <WorkingOverlay />
    </View>
  );
}

/** The app's latest news in one line, unless changes wait to be saved; a press shows all of it. */
function StatusLine() {
  const { session, documents, dialogs } = useRoot();
  const news = useStore(session, (state) => state.statusLine);
  const saveProblem = useStore(documents, (state) => state.saveProblem);
  const statusLine = saveProblem ?? news;
  if (!statusLine) return null;
  return (
    <Pressable
      accessibilityRole="button"
      aria-live="polite"
      onPress={() => dialogs.show({ title: 'Latest status', message: statusLine })}
      style={styles.statusLine}
    >
      <Text numberOfLines={1} style={styles.statusLineText}>
        {statusLine}
      </Text>
    </Pressable>
  );
}

function WorkingOverlay() {
  const { working } = useRoot();
  if (!useStore(working)) return null;
  return (
    <View aria-live="polite" style={styles.working}>
      <ActivityIndicator color={outdoorColors.textOnStrong} />
      <Text style={styles.workingText}>Working...</Text>
    </View>
  );
}
