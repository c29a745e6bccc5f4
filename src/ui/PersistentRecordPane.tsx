import type { ReactNode } from 'react';
import { View } from 'react-native';
import { styles } from './styles';

interface PersistentRecordPaneProps {
  active: boolean;
  /** Takes all the space left to it while active. */
  fill?: boolean;
  renderContent: () => ReactNode;
}

/** Keeps a hidden screen alive, so that a half-filled form is as it was left when the user comes back. */
export function PersistentRecordPane({ active, fill = false, renderContent }: PersistentRecordPaneProps) {
  return (
    <View aria-hidden={!active} style={[fill && styles.flex, !active && styles.hidden]}>
      {renderContent()}
    </View>
  );
}
