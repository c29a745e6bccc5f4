import { ActivityIndicator, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { createDevelopmentSession } from '../../account/development-session/development-session';
import { useSubject } from '../../core/core-context';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { outdoorColors as colors } from '../../ui/theme';
import { useWorkbench, useWorkbenchState } from './bench-context';

const LOCAL_ONLY = 'CONNECTED SYNC UNAVAILABLE — LOCAL WORKBENCH ACTIVE';

/** What the owner must know wherever they are: how the last save ended, and what is still under way. */
export function Notices() {
  const { retryRoute } = useWorkbench();
  const { busy, problem, readback, routeProblem } = useWorkbenchState((state) => state);
  const isConnected = useStore(
    useSubject(createDevelopmentSession),
    (state) => state.loadDevelopmentRequest !== null,
  );
  return (
    <>
      {readback && <ReadbackNeeded {...readback} />}
      {!isConnected && <LdNotice>{LOCAL_ONLY}</LdNotice>}
      {routeProblem && (
        <View style={{ gap: 8 }}>
          <LdNotice warning>{routeProblem.message}</LdNotice>
          <LdButton
            compact
            label={routeProblem.isUnsaved ? 'RETRY SAVING THIS SCREEN' : 'RETRY SCREEN RESTORE'}
            onPress={retryRoute}
          />
        </View>
      )}
      {problem !== '' && (
        <View aria-live="polite">
          <LdNotice warning>{problem}</LdNotice>
        </View>
      )}
      {busy !== '' && (
        <View aria-live="polite" style={[common.row, { alignItems: 'center' }]}>
          <ActivityIndicator color={colors.accentOnStrong} />
          <Text style={common.accent}>{busy.toUpperCase()}…</Text>
        </View>
      )}
    </>
  );
}

function ReadbackNeeded({ message, isOutcomeUnknown }: { message: string; isOutcomeUnknown: boolean }) {
  const { reloadSavedRecords } = useWorkbench();
  const isBusy = useWorkbenchState(({ busy }) => busy !== '');
  const title = isOutcomeUnknown
    ? 'SAVE OUTCOME UNKNOWN — READBACK NEEDED'
    : 'SAVED LOCALLY — SCREEN REFRESH NEEDED';
  return (
    <LdSection title={title}>
      <LdNotice warning>{message}</LdNotice>
      <Text style={common.text}>
        This action only reads the saved records. It will not create another record or repeat the previous
        save. Server sync is a separate status.
      </Text>
      <LdButton disabled={isBusy} label="RELOAD SAVED RECORDS" onPress={reloadSavedRecords} primary />
    </LdSection>
  );
}
