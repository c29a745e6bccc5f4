import { Text, View } from 'react-native';
import { useDocument } from '../../core/core-context';
import { knownCaliber } from '../../records/repair/rifle';
import { isSameCartridge } from '../../records/same-cartridge';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { isDevelopmentPlanHidden } from '../model/plans/visibility';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { usePlace, useWorkbench, useWorkbenchState } from './bench-context';
import { SyncNotices } from './sync/SyncNotices';

const HIDDEN_PLAN =
  'THIS PLAN IS HIDDEN FROM THE NORMAL WORKSPACE LIST. You are viewing its original retained record; its status, revisions, runs, results, photos, linked targets and QR routes are unchanged.';

/** A plan is for the cartridge that its rifle had, and so is what is published there. Only the owner knows another name from another one. */
function OtherBarrel({ rifle }: Pick<RifleProjectileProfile, 'rifle'>) {
  const now = useDocument(({ rifles }) => rifles.find(({ id }) => id === rifle.id));
  const caliber = now && knownCaliber(now);
  if (!caliber || !rifle.calibre || isSameCartridge(rifle.calibre, caliber)) return null;
  const text = `These plans were made for ${rifle.calibre}, and ${now.name} has ${caliber} by now. If that is another cartridge, load and fire nothing by them: neither the charges nor the published limits are for it.`;
  return <LdNotice warning>{text}</LdNotice>;
}

/** What the owner must know wherever they are, and how the last save ended. */
export function Notices() {
  const { retryRoute } = useWorkbench();
  const { plan, profile } = usePlace();
  const problem = useWorkbenchState((state) => state.problem);
  const readback = useWorkbenchState((state) => state.readback);
  const routeProblem = useWorkbenchState((state) => state.routeProblem);
  return (
    <>
      {plan && isDevelopmentPlanHidden(plan) && <LdNotice>{HIDDEN_PLAN}</LdNotice>}
      {profile && <OtherBarrel rifle={profile.rifle} />}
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
