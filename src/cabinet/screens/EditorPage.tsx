import type { ReactNode } from 'react';
import { Modal } from 'react-native';
import { SafeAreaProvider, SafeAreaView } from 'react-native-safe-area-context';
import { editorStyles } from './editor-styles';

export interface EditorPageProps {
  /** Its name for screen readers. */
  label: string;
  /** The back button and Escape. */
  onBack: () => void;
  children: ReactNode;
}

/** A page over everything else, clear of the phone's own bars. */
export function EditorPage({ label, onBack, children }: EditorPageProps) {
  return (
    <Modal accessibilityLabel={label} animationType="slide" onRequestClose={onBack} visible>
      <SafeAreaProvider>
        <SafeAreaView style={editorStyles.page}>{children}</SafeAreaView>
      </SafeAreaProvider>
    </Modal>
  );
}
