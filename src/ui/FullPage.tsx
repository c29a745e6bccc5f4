import type { ReactNode } from 'react';
import { SafeAreaProvider, SafeAreaView } from 'react-native-safe-area-context';
import { AboveKeyboard } from './AboveKeyboard';
import { Overlay } from './Overlay';
import { pageStyles } from './styles/page';

export interface FullPageProps {
  /** Its name for screen readers. */
  label: string;
  /** The back button and Escape. */
  onBack: () => void;
  children: ReactNode;
}

/** A page over everything else, clear of the phone's own bars. */
export function FullPage({ label, onBack, children }: FullPageProps) {
  return (
    <Overlay accessibilityLabel={label} animationType="slide" onRequestClose={onBack}>
      <SafeAreaProvider>
        <SafeAreaView style={pageStyles.app}>
          <AboveKeyboard>{children}</AboveKeyboard>
        </SafeAreaView>
      </SafeAreaProvider>
    </Overlay>
  );
}
