import { Text, View } from 'react-native';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { isDevelopmentPlanHidden } from '../model/plans/visibility';
import { usePlace, useWorkbench, useWorkbenchState } from './bench-context';
import { SyncNotices } from './sync/SyncNotices';

const HIDDEN_PLAN =
  'THIS PLAN IS HIDDEN FROM THE NORMAL WORKSPACE LIST. You are viewing its original retained record; its status, revisions, runs, results, photos, linked targets and QR routes are unchanged.';

/** What the owner must know wherever they are, and how the last save ended. */
export function Notices() {
  const { retryRoute } = useWorkbench();
  const { plan } = usePlace();
  const problem = useWorkbenchState((state) => state.problem);
  const readback = useWorkbenchState((state) => state.readback);
  const routeProblem = useWorkbenchState((state) => state.routeProblem);
  return (
    <>
      {plan && isDevelopmentPlanHidden(plan) && <LdNotice>{HIDDEN_PLAN}</LdNotice>}
      {readback && <ReadbackNeeded {...readback} />}
      <SyncNotices />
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
