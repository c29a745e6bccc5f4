/*
 * Lays out the settings page as a column of independent sections. They take no props from here,
 * except the profile section: it receives its calibration and solution functions from this tab,
 * which joins those subjects so that the section need not import them.
 */
import { InvitationSettings } from '../../account/invitations/InvitationSettings';
import { AccountSettings } from '../../account/screens/AccountSettings';
import { ConnectionSettings } from '../../account/screens/ConnectionSettings';
import { ServerAiSettings } from '../../account/screens/ServerAiSettings';
import { UpdateSettings } from '../../account/updates/UpdateSettings';
import { calibratedBcG7 } from '../../calibration/profiles/calibrated-values';
import { countingDope, missingDope } from '../../calibration/shots/sent-dope';
import { zeroToSend } from '../../calibration/shots/zero/zero-texts';
import type { ToldOfProfile } from '../../records/profiles/told-of-profile';
import { ProfileSettings } from '../../records/screens/ProfileSettings';
import { calibrationDoubt } from '../../solution/calibration-cautions';
import { contextOfLoad } from '../../solution/firing-context';
import { PageIntro } from '../../ui/PageIntro';
import { UnitSettings } from './UnitSettings';

/**
 * Built once outside the component, so `ProfileSettings` gets the same object at every drawing and
 * does not see a changed prop.
 */
const TOLD_OF_PROFILE: ToldOfProfile = {
  calibratedBcG7,
  calibrationDoubt,
  countingDope,
  missingDope,
  zeroToSend,
  // Turns two steps into the one call the profile section expects. The firing context is built
  // anew from the document and load passed in, so nothing is remembered here from an earlier load.
  velocityAtC: (document, load) => contextOfLoad(document, load).velocityAtC(),
};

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
      <ProfileSettings told={TOLD_OF_PROFILE} />
      <InvitationSettings />
      <AccountSettings />
    </>
  );
}
