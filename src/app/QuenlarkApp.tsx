import { StatusBar } from 'expo-status-bar';
import { useCallback, useEffect, useState } from 'react';
import { KeyboardAvoidingView } from 'react-native';
import { SafeAreaProvider, SafeAreaView } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { errorText } from '../shared/error-text';
import { DialogHost } from '../ui/DialogHost';
import { styles } from '../ui/styles';
import { ToastHost } from '../ui/ToastHost';
import { AppErrorBoundary } from './AppErrorBoundary';
import { BootScreen } from './BootScreen';
import { ErrorPage } from './ErrorPage';
import { MainScreen } from './MainScreen';
import type { Platform } from './platform';
import { RestoreRequired } from './RestoreRequired';
import { createRoot } from './root';
import { RootContext, useRoot } from './root-context';
import { SignIn } from './SignIn';

export function QuenlarkApp({ platform }: { platform: Platform }) {
  const [root] = useState(() => createRoot(platform));
  const [failure, setFailure] = useState<string | null>(null);

  const start = useCallback(() => {
    setFailure(null);
    root.start().catch((error) => setFailure(errorText(error, 'The record could not be opened.')));
  }, [root]);
  useEffect(start, [start]);
  useEffect(() => root.watch(), [root]);

  return (
    <RootContext value={root}>
      <SafeAreaProvider>
        <SafeAreaView style={styles.app}>
          <StatusBar style="light" />
          {/* The phone lays its keyboard over the app and leaves it to the app to make room. */}
          <KeyboardAvoidingView behavior="padding" style={styles.flex}>
            {failure === null ? (
              <AppErrorBoundary onFailure={root.screenFailed}>
                <CurrentScreen />
              </AppErrorBoundary>
            ) : (
              <ErrorPage
                action="TRY AGAIN"
                detail={failure}
                onAction={start}
                text="TallowVane could not open its storage on this device. Nothing was changed."
                title="Your record is safe"
              />
            )}
          </KeyboardAvoidingView>
          <ToastHost />
          <DialogHost />
        </SafeAreaView>
      </SafeAreaProvider>
    </RootContext>
  );
}

function CurrentScreen() {
  const { session, documents, restoreStatus, serverRevision, navigation, platform } = useRoot();
  const phase = useStore(session, (state) => state.authPhase);
  const accountId = useStore(session, (state) => state.verifiedAccountId);
  // A later check of the server's record takes no screen away, with what was typed there.
  const restored = useStore(restoreStatus, ({ phase }) => phase === 'ready' || serverRevision() > 0);
  const empty = useStore(
    documents,
    ({ document }) => !document.pendingSync && document.rifles.length === 0 && document.loads.length === 0,
  );
  useEffect(() => {
    if (phase !== 'signedIn') return;
    return platform.backButton.add(() => {
      navigation.handleHardwareBack();
      return true;
    });
  }, [phase, platform, navigation]);

  if (phase === 'loading') return <BootScreen />;
  if (phase === 'signedOut') return <SignIn />;
  if (!restored && empty) return <RestoreRequired />;
  // Another account gets fresh screens: nothing that was typed or chosen before stays.
  return <MainScreen key={accountId} />;
}
