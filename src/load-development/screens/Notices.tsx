/*
 * Stacks the warnings that belong above the load-development pages: doubts about the rifle, barrel
 * and limits behind the open plan, then the state of saving, syncing and restoring the screen.
 * Each small component works out its own condition and draws nothing when it doesn't apply, so
 * Notices only passes the place on and fixes the order. Answers about a cartridge go into the
 * document, while the other buttons call the workbench. StandingNotice is for other pages and
 * shares the workbench's problem text with Notices.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { ask } from '../../core/asking';
import { useCore, useDocument } from '../../core/core-context';
import { activeRifle } from '../../records/active-pair';
import { withCartridgeAnswer } from '../../records/cartridges/renamed-cartridge';
import { ChargeCaution } from '../../solution/screens/ChargeCaution';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { isDevelopmentPlanHidden } from '../model/plans/visibility';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { isOpen } from '../workbench/place';
import { otherBarrelOf } from '../workflow/barrels';
import { doubtOfLimits } from '../workflow/limits';
import { useIsLocked, usePlace, useWorkbench, useWorkbenchState } from './bench-context';
import type { PlaceProps } from './place-props';
import { SyncNotices } from './sync/SyncNotices';

const HIDDEN_PLAN =
  'THIS PLAN IS HIDDEN FROM THE NORMAL WORKSPACE LIST. You are viewing its original retained record; its status, revisions, runs, results, photos, linked targets and QR routes are unchanged.';

/** Only the owner knows whether another name is another cartridge: nothing is loaded by a plan until they have said so. */
function OtherBarrel({ profile }: { profile: RifleProjectileProfile }) {
  const { documents, platform } = useCore();
  const rifles = useDocument((document) => document.rifles);
  // The rifles are read from the document, so the notice follows a change made to them on another
  // page.
  const barrel = otherBarrelOf(profile, { rifles });
  if (!barrel) return null;
  const { rifle, names, isCertain } = barrel;
  // The order matters: first the cartridge the plans were made for, then the one the rifle has
  // now. Both texts and the dialog rely on it.
  const [planned, now] = names;
  // The answer is kept for this rifle together with this very pair of names, so it says nothing
  // about a later change to a third cartridge.
  const answer = (isSame: boolean) => documents.update(withCartridgeAnswer(rifle.id, { names, isSame }));
  // Once it is said, nothing asks again.
  const confirmSame = () =>
    ask(
      platform.dialogs,
      {
        title: `Is ${planned} the same as ${now}?`,
        message: `Charges and published limits of these plans then count for ${now}.`,
        confirm: 'SAME CARTRIDGE',
      },
      () => answer(true),
    );
  // When the barrel is certainly another, the only button is the one that contradicts this. When
  // it is in doubt, both answers are offered. "Same" goes through a dialog because old charges
  // then count for the new name, whereas "another barrel" is stored at once.
  return (
    <View style={{ gap: 8 }}>
      <LdNotice warning>
        {isCertain
          ? `These plans are for ${planned}, and ${rifle.name} has a barrel for ${now} by now. Load and fire nothing by them: neither the charges nor the published limits are for it. Begin a workspace for the new barrel with one of its own loads.`
          : `These plans were made for ${planned}, and ${rifle.name} has ${now} by now. Is that the same cartridge under another name, or has the rifle got another barrel?`}
      </LdNotice>
      <LdButton
        compact
        label={isCertain ? 'IT IS THE SAME CARTRIDGE' : 'SAME CARTRIDGE'}
        onPress={confirmSame}
      />
      {!isCertain && <LdButton compact label="ANOTHER BARREL" onPress={() => answer(false)} />}
    </View>
  );
}

/** What the limits of a plan were looked up for may have got its true name since. */
function LimitsInDoubt({ place }: PlaceProps<'plan'>) {
  // The doubt is worked out again only when the place changes. Its question is followed by the
  // advice to load nothing new, and the button hands the decision to the workbench's keepLimits,
  // which can't be pressed while the bench is locked.
  const workbench = useWorkbench();
  const isLocked = useIsLocked();
  const doubt = useMemo(() => doubtOfLimits(place), [place]);
  if (!doubt) return null;
  const { question, now } = doubt;
  const text = `${question.message} Until then, load nothing new by this plan, and compare what is loaded already before you fire it.`;
  return (
    <View style={{ gap: 8 }}>
      <LdNotice warning>{text}</LdNotice>
      <LdButton
        compact
        disabled={isLocked}
        label={`DO THEY HOLD FOR ${now.toUpperCase()}?`}
        onPress={() => void workbench.do.keepLimits()}
      />
    </View>
  );
}

/** The workbench goes on where it was left, and whoever has taken another rifle since would plan its charges for this one. */
function OtherRifleInUse({ rifle }: Pick<RifleProjectileProfile, 'rifle'>) {
  const inUse = useDocument(activeRifle);
  // With no rifle in use there is nothing to compare. The ids are compared, not the names, so two
  // rifles of one name are still told apart.
  if (!inUse || inUse.id === rifle.id) return null;
  const text = `All of this is for ${rifle.name}. The rifle in use is ${inUse.name}: its own plans are behind RIFLE / PROJECTILE above.`;
  return <LdNotice>{text}</LdNotice>;
}

/** What stands on a page anyway, unless the last thing that was tried has just ended with the same words. */
export function StandingNotice({ text }: { text: string }) {
  // Notices already shows the workbench's problem, so an equal text here would stand on the screen
  // twice. The selector yields a boolean, so the component redraws when that equality flips and
  // not with each new problem.
  const isTold = useWorkbenchState(({ problem }) => problem === text);
  return text === '' || isTold ? null : <LdNotice warning>{text}</LdNotice>;
}

/** What the owner must know wherever they are, and how the last save ended. */
export function Notices() {
  const { retryRoute } = useWorkbench();
  const place = usePlace();
  const { plan, profile } = place;
  const problem = useWorkbenchState((state) => state.problem);
  const readback = useWorkbenchState((state) => state.readback);
  const routeProblem = useWorkbenchState((state) => state.routeProblem);
  // LimitsInDoubt needs a place with a plan, which isOpen establishes, and a damaged one is left
  // out before its limits are looked into. The last problem comes at the end in a polite live
  // region, so a screen reader announces it without interrupting.
  return (
    <>
      <ChargeCaution only="boxes of runs" />
      {plan && isDevelopmentPlanHidden(plan) && <LdNotice>{HIDDEN_PLAN}</LdNotice>}
      {profile && <OtherRifleInUse rifle={profile.rifle} />}
      {profile && <OtherBarrel profile={profile} />}
      {isOpen('plan', place) && !place.isDamaged && <LimitsInDoubt place={place} />}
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

/**
 * Asks for the saved records to be read again after a save. The title tells two cases apart:
 * either it isn't known whether the save took place, or it did and only the screen is behind. In
 * both the remedy is to read, not to save again, which could record the same thing twice.
 */
function ReadbackNeeded({ message, isOutcomeUnknown }: { message: string; isOutcomeUnknown: boolean }) {
  const { reloadSavedRecords } = useWorkbench();
  // An empty busy text means that nothing is running, and the reload waits for that.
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
