/*
 * Shows two muted lines that screen readers announce when idle: how the sync of load development
 * stands, and beneath it the reason why the service can't be asked or, without one, its status.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { textStyles } from '../../ui/styles/text';
import { createDevelopmentSession } from './development-session';
import { createDevelopmentSyncState } from './sync-state';

/** How the load-development service answers, and why it doesn't. */
export function DevelopmentStatus() {
  // The reason is empty while connected, but also while nobody is signed in; the status then reads
  // as not checked.
  const { connectedDevelopmentReason, developmentServiceStatus } = useStore(
    useSubject(createDevelopmentSession),
  );
  const { state, detail } = useStore(useSubject(createDevelopmentSyncState));
  return (
    <>
      <Text aria-live="polite" style={textStyles.smallMuted}>
        {`Load Development status is separate from cabinet sync: ${state}. ${detail}`.trim()}
      </Text>
      <Text aria-live="polite" style={textStyles.smallMuted}>
        {connectedDevelopmentReason || `Load Development service: ${developmentServiceStatus.api}`}
      </Text>
    </>
  );
}
