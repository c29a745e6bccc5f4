import { createContext, type ReactNode, use } from 'react';
import { StyleSheet, View } from 'react-native';
import { pageStyles } from './styles/page';

interface PersistentRecordPaneProps {
  active: boolean;
  /** Takes all the space left to it while active. */
  fill?: boolean;
  renderContent: () => ReactNode;
}

const PaneShown = createContext(true);

/** Whether the user can see the pane that this stands in. */
export const usePaneShown = (): boolean => use(PaneShown);

/** Keeps a hidden screen alive, so that a half-filled form is as it was left when the user comes back. */
export function PersistentRecordPane({ active, fill = false, renderContent }: PersistentRecordPaneProps) {
  const shown = usePaneShown() && active;
  return (
    <View aria-hidden={!active} style={[fill && pageStyles.flex, !active && styles.hidden]}>
      <PaneShown value={shown}>{renderContent()}</PaneShown>
    </View>
  );
}

const styles = StyleSheet.create({
  hidden: { display: 'none' },
});
