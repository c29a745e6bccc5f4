import { Image, Pressable, Text, View } from 'react-native';
import { useStore } from 'zustand';
import logo from '../../assets/tallowvane-logo.png';
import { createAccount } from '../account/account';
import { useCore, useDocument, useSubject } from '../core/core-context';
import { styles } from '../ui/styles';

/** The product's mark with the state of the connection, and the two ways that are always open. */
export function Header() {
  const { navigation, alert } = useCore();
  const tab = useStore(navigation, (state) => state.tab);
  const menuOpen = useStore(navigation, (state) => state.menuOpen);
  const connection = useConnection();
  return (
    <View style={styles.header}>
      <Pressable
        accessibilityLabel={connection.label}
        accessibilityRole="button"
        aria-live="polite"
        onPress={() => alert('Connection and synchronization', connection.details.join('\n'))}
        style={styles.syncHeader}
      >
        <View style={styles.headerLogoPlate}>
          <Image resizeMode="contain" source={logo} style={styles.headerLogo} />
        </View>
        {connection.online && (
          <View style={[styles.statusDot, connection.inStep ? styles.statusOnline : styles.statusQueued]} />
        )}
      </Pressable>
      <View style={styles.headerActions}>
        <Pressable
          accessibilityLabel="Go to Solution"
          accessibilityRole="button"
          aria-selected={tab === 'solution'}
          onPress={() => navigation.navigateToTab('solution')}
          style={styles.solveShortcut}
        >
          <Text style={styles.navigationGarageToggleText}>SOLVE</Text>
        </Pressable>
        <Pressable
          accessibilityLabel="Open app menu"
          accessibilityRole="button"
          aria-expanded={menuOpen}
          onPress={() => navigation.setMenuOpen(!menuOpen)}
          style={styles.navigationGarageToggle}
        >
          <Text style={styles.navigationGarageToggleText}>MENU</Text>
        </Pressable>
      </View>
    </View>
  );
}

/** What is known of the server and of the record's synchronization, in words. */
function useConnection() {
  const { session } = useCore();
  const { restoreStatus } = useSubject(createAccount);
  const online = useStore(session, (state) => state.transportOnline);
  const pending = useDocument(({ pendingSync }) => pendingSync);
  const restore = useStore(restoreStatus);
  const queue = pending ? 'changes queued locally' : 'no local edits queued';
  const server = online ? 'Server reachable' : 'Offline; local data remains available';
  return {
    online,
    inStep: restore.phase === 'ready' && !pending,
    label: `TallowVane. ${server}. Cabinet ${queue}. Latest restore check ${restore.phase}. Tap for sync details.`,
    details: [
      `Server: ${online ? 'reachable' : 'offline'}`,
      `Current cabinet edits on this device: ${queue}`,
      `Latest restore check (${restore.phase}; not a current record count): ${restore.detail}`,
    ],
  };
}
