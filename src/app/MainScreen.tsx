import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { createAccount } from '../account/account';
import { useCore, useSubject } from '../core/core-context';
import type { Tab } from '../core/navigation';
import { ActiveSetupBar } from '../solution/screens/ActiveSetupBar';
import { PersistentRecordPane } from '../ui/PersistentRecordPane';
import { styles } from '../ui/styles';
import { outdoorColors } from '../ui/theme';
import { AppMenu } from './AppMenu';
import { Header } from './Header';
import { SafetyNote } from './SafetyNote';
import { TAB_NAMES, TABS } from './tabs';

export function MainScreen() {
  const { navigation } = useCore();
  const current = useStore(navigation, (state) => state.tab);
  return (
    <View style={styles.flex}>
      <Header />
      <StatusLine />
      <AppMenu />
      {TABS[current].showsActiveSetup && <ActiveSetupBar />}
      {TAB_NAMES.map((tab) => (
        <TabBody key={tab} shown={tab === current} tab={tab} />
      ))}
      <WorkingOverlay />
    </View>
  );
}

function TabBody({ tab, shown }: { tab: Tab; shown: boolean }) {
  const { Body, staysAlive, scrollsItself } = TABS[tab];
  const [opened, setOpened] = useState(shown);
  if (shown && !opened) setOpened(true);
  if (!(shown || (opened && staysAlive))) return null;
  return (
    <PersistentRecordPane
      active={shown}
      fill
      renderContent={() =>
        scrollsItself ? <Body shown={shown} /> : <ScrolledBody shown={shown} tab={tab} />
      }
    />
  );
}

function ScrolledBody({ tab, shown }: { tab: Tab; shown: boolean }) {
  const { Body } = TABS[tab];
  const scroll = useRef<ScrollView>(null);
  useEffect(() => {
    if (shown) scroll.current?.scrollTo({ y: 0, animated: false });
  }, [shown]);
  return (
    <ScrollView
      contentContainerStyle={styles.contentInner}
      keyboardShouldPersistTaps="handled"
      ref={scroll}
      style={styles.content}
    >
      <Body shown={shown} />
      <SafetyNote />
    </ScrollView>
  );
}

/** The app's latest news in one line, unless changes wait to be saved; a press shows all of it. */
function StatusLine() {
  const { session, documents, alert } = useCore();
  const news = useStore(session, (state) => state.statusLine);
  const saveProblem = useStore(documents, (state) => state.saveProblem);
  const statusLine = saveProblem ?? news;
  if (!statusLine) return null;
  return (
    <Pressable
      accessibilityRole="button"
      aria-live="polite"
      onPress={() => alert('Latest status', statusLine)}
      style={styles.statusLine}
    >
      <Text numberOfLines={1} style={styles.statusLineText}>
        {statusLine}
      </Text>
    </Pressable>
  );
}

function WorkingOverlay() {
  const { working } = useSubject(createAccount);
  if (!useStore(working)) return null;
  return (
    <View aria-live="polite" style={styles.working}>
      <ActivityIndicator color={outdoorColors.textOnStrong} />
      <Text style={styles.workingText}>Working...</Text>
    </View>
  );
}
