import { Text, View } from 'react-native';
import { AccountSettings } from '../../account/screens/AccountSettings';
import { ConnectionSettings } from '../../account/screens/ConnectionSettings';
import { ServerAiSettings } from '../../account/screens/ServerAiSettings';
import { ProfileSettings } from '../../records/screens/ProfileSettings';
import { styles } from '../../ui/styles';
import { UnitSettings } from './UnitSettings';

export function SettingsTab() {
  return (
    <>
      <View style={styles.pageIntro}>
        <Text style={styles.eyebrow}>APP CONTROL</Text>
        <Text accessibilityRole="header" style={styles.pageTitle}>
          Settings and synchronization
        </Text>
        <Text style={styles.pageBody}>
          Calculation data stays available offline. Contextual voice, reviewed workflow photo extraction,
          optional Load Development AI audit and synchronization resume when the private server is reachable.
          There is no general AI chat workspace.
        </Text>
      </View>
      <UnitSettings />
      <ConnectionSettings />
      <ServerAiSettings />
      <ProfileSettings />
      <AccountSettings />
    </>
  );
}
