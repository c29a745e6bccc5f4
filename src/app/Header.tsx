import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { createAccount } from '../account/account';
import { createDevelopmentSession } from '../account/development-session/development-session';
import { createDevelopmentSyncState } from '../account/development-session/sync-state';
import { OTHERS_WAIT } from '../account/leave-account';
import { keptBeside } from '../account/record-sync/kept-apart';
import { ask } from '../core/asking';
import { useCore, useDocument, useSubject } from '../core/core-context';
import { localTimeText } from '../shared/times';
import { AppLogo } from '../ui/AppLogo';
import { Pressable } from '../ui/Pressable';
import { StatusDot } from '../ui/StatusDot';
import { outdoorColors as colors } from '../ui/theme';
import { ShortcutButton } from './ShortcutButton';

/** The product's mark with the state of the connection, and the two ways that are always open. */
export function Header({ children }: { children?: ReactNode }) {
  const { navigation, platform, alert } = useCore();
  const tab = useStore(navigation, (state) => state.tab);
  const menuOpen = useStore(navigation, (state) => state.menuOpen);
  const connection = useConnection();
  const { syncNow } = useSubject(createAccount);

  function tellConnection() {
    const told = { title: 'Connection and synchronization', message: connection.details().join('\n') };
    if (connection.inStep) alert(told.title, told.message);
    else ask(platform.dialogs, { ...told, confirm: 'SYNC NOW', cancel: 'OK' }, syncNow);
  }

  return (
    <View style={styles.header}>
      <Pressable
        accessibilityLabel={connection.label}
        accessibilityRole="button"
        aria-live="polite"
        onPress={tellConnection}
        style={styles.syncHeader}
      >
        <AppLogo size="header" />
        {connection.online && <StatusDot status={connection.inStep ? 'online' : 'queued'} />}
      </Pressable>
      {children && <View style={styles.between}>{children}</View>}
      <View style={styles.headerActions}>
        <ShortcutButton
          accessibilityLabel="Go to Solution"
          aria-selected={tab === 'solution'}
          onPress={() => navigation.navigateToTab('solution')}
          text="SOLVE"
        />
        <ShortcutButton
          accessibilityLabel="Open app menu"
          aria-expanded={menuOpen}
          onPress={() => navigation.setMenuOpen(!menuOpen)}
          text="MENU"
        />
      </View>
    </View>
  );
}

/** What is known of the server and of the document's synchronization, in words. */
function useConnection() {
  const { documents, session } = useCore();
  const { restoreStatus, lastHeard, formerAccounts } = useSubject(createAccount);
  const online = useStore(session, (state) => state.transportOnline);
  const hasEnded = useStore(session, ({ signInEnded }) => signInEnded);
  const pending = useDocument(({ pendingSync }) => pendingSync);
  const restore = useStore(restoreStatus);
  const isRecent = useStore(lastHeard, (heard) => heard.isRecent);
  const isLeft = useStore(formerAccounts, (left) => left.isLeft || left.isDevelopmentLeft);
  const development = useStore(useSubject(createDevelopmentSyncState));
  const service = useStore(
    useSubject(createDevelopmentSession),
    ({ connectedDevelopmentReason, developmentServiceStatus }) =>
      connectedDevelopmentReason || `Load Development service: ${developmentServiceStatus.api}`,
  );
  const heardAt = () => {
    const { at } = lastHeard.getState();
    return at ? localTimeText(at) : 'not yet';
  };
  const queue = pending ? 'changes queued locally' : 'no local edits queued';
  const server = online ? 'Server reachable' : 'Offline; local data remains available';
  return {
    online,
    inStep:
      restore.phase === 'ready' &&
      isRecent &&
      !pending &&
      !isLeft &&
      !hasEnded &&
      development.state === 'synchronized',
    label: `TallowVane. ${server}. Cabinet ${queue}. Latest restore check ${isRecent ? restore.phase : 'some time ago'}. Load Development ${development.state}. Tap for sync details.`,
    /** Asked for when somebody wants to read them: they look through the whole record. */
    details: () => [
      `Server: ${online ? 'reachable' : 'offline'}`,
      `Current cabinet edits on this device: ${queue}`,
      ...(formerAccounts.doOthersWait() ? [OTHERS_WAIT] : []),
      `Other phones' changes last asked for: ${heardAt()}`,
      `Latest restore check (${restore.phase}; not a current record count): ${restore.detail}`,
      ...keptBeside(documents.latest()),
      ...(isLeft
        ? [
            'This phone holds entries of your earlier account that this one lacks. Sign out and in again to bring them here.',
          ]
        : []),
      `Load Development status is separate from cabinet sync: ${development.state}`,
      ...(development.detail ? [development.detail] : []),
      service,
    ],
  };
}

const styles = StyleSheet.create({
  header: {
    alignItems: 'center',
    backgroundColor: colors.surfaceStrong,
    borderBottomColor: colors.border,
    borderBottomWidth: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    justifyContent: 'space-between',
    minHeight: 56,
    paddingHorizontal: 12,
    paddingVertical: 4,
  },
  syncHeader: { alignItems: 'center', flexDirection: 'row', gap: 8, minHeight: 48, minWidth: 136 },
  /** A bar's own rule lies on the header's. */
  between: { alignSelf: 'stretch', flex: 1, justifyContent: 'flex-end', marginBottom: -5, marginTop: -4 },
  headerActions: { flexDirection: 'row', gap: 8 },
});
