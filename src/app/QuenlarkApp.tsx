/*
 * Builds one core for the given platform, starts the account subject and shows either the current
 * screen or a page saying that the storage did not open. The core goes down through CoreContext,
 * so the screens below read the same session, navigation and documents. A failed start lands in
 * the failure state, and whether that is null decides between the two views. CurrentScreen then
 * picks a screen from the sign-in phase, the restore state and whether the record holds something.
 */
import { StatusBar } from 'expo-status-bar';
import { useCallback, useEffect, useState } from 'react';
import { SafeAreaProvider, SafeAreaView } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { createAccount } from '../account/account';
import { LegalAccessGate } from '../account/legal-access/LegalAccessGate';
import { RestoreRequired } from '../account/screens/RestoreRequired';
import { SignInScreen } from '../account/screens/SignInScreen';
import { createCore } from '../core/core';
import { CoreContext, useCore, useDocument, useSubject } from '../core/core-context';
import { holdsItems } from '../document/items/items';
import { DatabasesInUseError } from '../platform/database-connection';
import type { Platform } from '../platform/platform';
import { AnswersKept } from '../records/screens/AnswersKept';
import { errorText } from '../shared/error-text';
import { AboveKeyboard } from '../ui/AboveKeyboard';
import { DialogHost } from '../ui/DialogHost';
import { SecondTapGuard } from '../ui/SecondTapGuard';
import { pageStyles } from '../ui/styles/page';
import { ToastHost } from '../ui/ToastHost';
import { AppErrorBoundary } from './AppErrorBoundary';
import { BootScreen } from './BootScreen';
import { ErrorPage } from './ErrorPage';
import { MainScreen } from './MainScreen';
import { watchSubjects } from './subjects';

const UNOPENED = {
  title: 'Your record is safe',
  text: 'TallowVane could not open its storage on this device. Nothing was changed.',
};

/** No other try mends it, and only the phone's owner can throw it away. */
const DAMAGED = {
  title: 'This device’s copy is damaged',
  text: 'TallowVane can’t read its storage here any more. What was synchronized is safe on your server: clear the app’s storage in the phone’s settings, or this site’s data in the browser, then sign in again.',
};

/**
 * Goes by the error's text and minds upper and lower case: "database disk image is malformed"
 * counts as damage, while a text without one of these patterns gets the UNOPENED wording.
 */
const isDamage = (failure: string): boolean =>
  /malformed|not a database|SQLITE_(?:CORRUPT|NOTADB)/.test(failure);

export function QuenlarkApp({ platform }: { platform: Platform }) {
  // The initializer runs once per mount, so a later change of the platform prop does not build a
  // second core.
  const [core] = useState(() => createCore(platform));
  const [failure, setFailure] = useState<unknown>(null);

  // Clearing the failure first brings the screens back while the start runs again. Null means "no
  // failure" here, so a rejection without a value is replaced by an Error; otherwise it would pass
  // for success.
  const start = useCallback(() => {
    setFailure(null);
    core
      .subject(createAccount)
      .start()
      .catch((error) => setFailure(error ?? new Error()));
  }, [core]);
  useEffect(start, [start]);
  useEffect(() => {
    if (!(failure instanceof DatabasesInUseError)) return undefined;
    let isShown = true;
    // Once the databases are free the start repeats without a tap. If this wait itself fails, the
    // error page simply stays, with its button.
    failure.untilFree.then(
      () => isShown && start(),
      () => {},
    );
    // A newer failure or an unmount ends this wait's say, so an old promise can't start the core
    // again.
    return () => {
      isShown = false;
    };
  }, [failure, start]);
  const detail = errorText(failure, 'The record could not be opened.');
  useEffect(() => watchSubjects(core), [core]);

  /** A screen that failed is left: drawing it again would only fail again. */
  function leaveFailedScreen(error: unknown) {
    platform.log.warn('QUENLARK screen error', error);
    core.navigation.reset();
  }

  return (
    <CoreContext value={core}>
      <SafeAreaProvider>
        <SafeAreaView style={pageStyles.app}>
          <StatusBar style="light" />
          <AboveKeyboard>
            {failure === null ? (
              <AppErrorBoundary onFailure={leaveFailedScreen}>
                <AnswersKept>
                  <CurrentScreen />
                </AnswersKept>
              </AppErrorBoundary>
            ) : (
              <ErrorPage
                action="TRY AGAIN"
                detail={detail}
                onAction={start}
                {...(isDamage(detail) ? DAMAGED : UNOPENED)}
              />
            )}
          </AboveKeyboard>
          <ToastHost />
          <DialogHost />
          <SecondTapGuard />
        </SafeAreaView>
      </SafeAreaProvider>
    </CoreContext>
  );
}

/**
 * The order of the checks matters: the three phases before sign-in are settled first, and only
 * then does the restore state count. Not restored, empty and not ended gives RestoreRequired; not
 * restored but with a pending sync gives MainScreen, so unsent work stays within reach.
 */
function CurrentScreen() {
  const { session, navigation, platform } = useCore();
  const { restoreStatus, serverRevision } = useSubject(createAccount);
  const phase = useStore(session, (state) => state.authPhase);
  const accountId = useStore(session, (state) => state.verifiedAccountId);
  const hasEnded = useStore(session, (state) => state.signInEnded);
  // A later check of the server's record takes no screen away, with what was typed there.
  const restored = useStore(restoreStatus, ({ phase }) => phase === 'ready' || serverRevision() > 0);
  const empty = useDocument((document) => !document.pendingSync && !holdsItems(document));
  useEffect(() => {
    if (phase !== 'signedIn') return;
    // Registered only while signed in; what add returns serves as the effect's cleanup when the
    // phase changes.
    return platform.backButton.add(() => {
      navigation.handleHardwareBack();
      return true;
    });
  }, [phase, platform, navigation]);

  if (phase === 'loading') return <BootScreen />;
  if (phase === 'signedOut') return <SignInScreen />;
  if (phase === 'legalGate') return <LegalAccessGate />;
  // Nothing can be restored for whom the server no longer knows.
  if (!restored && empty) return hasEnded ? <SignInScreen /> : <RestoreRequired />;
  // Another account gets fresh screens: nothing that was typed or chosen before stays.
  return <MainScreen key={accountId} />;
}
