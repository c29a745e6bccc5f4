import { InvitationSettings } from '../../account/invitations/InvitationSettings';
import { AccountSettings } from '../../account/screens/AccountSettings';
import { ConnectionSettings } from '../../account/screens/ConnectionSettings';
import { ServerAiSettings } from '../../account/screens/ServerAiSettings';
import { UpdateSettings } from '../../account/updates/UpdateSettings';
import { calibratedBcG7 } from '../../calibration/profiles/calibrated-values';
import { countingDope } from '../../calibration/shots/dope-record-texts';
import { missAtZero } from '../../calibration/shots/zero-texts';
import { ProfileSettings } from '../../records/screens/ProfileSettings';
import { PageIntro } from '../../ui/PageIntro';
import { UnitSettings } from './UnitSettings';

export function SettingsTab() {
  return (
    <>
      <PageIntro
        body="Calculation data stays available offline. Contextual voice, reviewed workflow photo extraction, optional Load Development AI audit and synchronization resume when the private server is reachable. There is no general AI chat workspace."
        eyebrow="APP CONTROL"
        title="Settings and synchronization"
      />
      <UnitSettings />
      <ConnectionSettings />
      <UpdateSettings />
      <ServerAiSettings />
      <ProfileSettings calibratedBcG7={calibratedBcG7} countingDope={countingDope} missAtZero={missAtZero} />
      <InvitationSettings />
      <AccountSettings />
    </>
  );
}
