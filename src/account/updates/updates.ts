/*
 * Keeps the state of app updates in one store and moves it through checking, downloading,
 * verifying and the handover to Android's installer. watch follows the session and starts one
 * check per sign-in; checkForUpdate sets release, which installUpdate needs before it can bring
 * the file, have it verified and pass it on. Both run their work through run, which ties it to the
 * account: after a sign-out the old step can't write to the store any more. Downloads are found
 * again by their file name, so they survive the end of the app.
 */
import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';
import type { Updater } from '../../platform/updater';
import { CURRENT_ANDROID_VERSION_CODE, QUENLARK_ANDROID_UPDATE_API_URL } from '../../shared/build-settings';
import { errorText } from '../../shared/error-text';
import { latestRun } from '../../shared/latest-run';
import { createAppVoice } from '../../voice/voice';
import type { VoiceState } from '../../voice/voice-state';
import {
  type AndroidReleaseCheck,
  type AndroidReleaseManifest,
  verifyDownloadedAndroidRelease,
} from './release-policy';
import { downloadAndroidRelease, fetchLatestAndroidRelease } from './update-service';

export interface UpdaterState {
  status:
    | 'idle'
    | 'checking'
    | 'available'
    | 'current'
    | 'error'
    | 'downloading'
    | 'verifying'
    | 'permission_required'
    | 'installer_opened';
  /** What came of the last step. */
  message: string;
  /** How much of a long step is done. */
  percent: number | null;
  /**
   * Stays through errors and blocked attempts, so that the user can try again without a new check.
   */
  release: AndroidReleaseManifest | null;
}

const BEFORE_THE_CHECK: UpdaterState = {
  status: 'idle',
  message: 'TallowVane checks for a newer authenticated beta after sign-in.',
  percent: null,
  release: null,
};

const ALLOW_INSTALLATION =
  'Allow “Install unknown apps” for TallowVane, return here, then tap VERIFY + INSTALL.';
const INSTALLER_OPENED =
  'Android installer opened. Android still requires your final installation confirmation.';

/** A step runs: no other one may start. */
export const isUpdating = ({ status }: UpdaterState): boolean =>
  status === 'checking' || status === 'downloading' || status === 'verifying';

/**
 * Gives the sentence to show, or null when nothing stands in the way. Any one sign of activity is
 * enough, and any voicePhase other than 'disarmed' counts.
 */
export function androidUpdateWorkflowBlockReason(
  voice: Pick<
    VoiceState,
    'rangeModeArmed' | 'listening' | 'voiceProcessing' | 'earbudLearning' | 'voicePhase'
  >,
): string | null {
  const isBusy =
    voice.rangeModeArmed ||
    voice.listening ||
    voice.voiceProcessing ||
    voice.earbudLearning ||
    voice.voicePhase !== 'disarmed';
  return isBusy
    ? 'Finish and disarm the active Range Mode or voice session before updating TallowVane.'
    : null;
}

/**
 * The store has no status for "not published": it becomes current with a null release, which also
 * removes an offer from an earlier check.
 */
function checkResult({ status, release }: AndroidReleaseCheck): Partial<UpdaterState> {
  if (!release)
    return { status: 'current', message: 'No newer TallowVane beta release is published.', release };
  const { versionName, versionCode } = release;
  return status === 'available'
    ? { status, message: `UPDATE AVAILABLE — ${versionName} (Build ${versionCode}).`, release }
    : { status: 'current', message: `Build ${CURRENT_ANDROID_VERSION_CODE} is up to date.`, release };
}

/**
 * Below one megabyte the size is rounded up to whole KB, so a single byte gives 1 KB and 1536
 * bytes give 2 KB; 1572864 bytes give 1.5 MB. Zero, negative and non-finite sizes have no label of
 * their own.
 */
export function updateSizeLabel(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return 'unknown size';
  const megabytes = bytes / 2 ** 20;
  return megabytes < 1 ? `${Math.ceil(bytes / 1024)} KB` : `${megabytes.toFixed(1)} MB`;
}

/**
 * Marks the updater's own files. Creating and deleting must share this prefix, or old downloads
 * would stay.
 */
const DOWNLOADED = 'quenlark-update-';
/**
 * The digest is part of the name so that a release replaced under the same version gets another
 * file. Version 41 with a digest of repeated ab gives quenlark-update-41-abababababab.apk.
 */
const fileName = ({ versionCode, sha256 }: AndroidReleaseManifest): string =>
  `${DOWNLOADED}${versionCode}-${sha256.slice(0, 12)}.apk`;

type Show = (change: Partial<UpdaterState>) => void;

/** The way to a newer app: offered by the server, checked here, installed by Android when the user says so. */
export function createUpdates(core: Core) {
  const { session, platform } = core;
  const { updater, files, http, log } = platform;
  const { getState, getInitialState, subscribe, setState } = createStore<UpdaterState>(
    () => BEFORE_THE_CHECK,
  );
  const steps = latestRun();
  // Remembers the automatic check of this sign-in. It is set when the check starts, so a failed
  // one isn't repeated by itself.
  let hasChecked = false;

  const isSignedIn = () => session.getState().authPhase === 'signedIn' && session.token() !== null;

  // Built anew for each request, since token and server can change between the check and the
  // download. The token goes along only if it was issued by the update service's own address.
  const updateRequest = () => ({
    configuredApiUrl: QUENLARK_ANDROID_UPDATE_API_URL,
    token: session.token(),
    sendsToken: session.signedInServer() === QUENLARK_ANDROID_UPDATE_API_URL,
  });

  /** A step that outlasts the account ends with the next thing that it would show. */
  async function run(
    step: (show: Show, tellShare: (share: number) => void) => Promise<void>,
    otherwise: string,
  ): Promise<void> {
    const { isLatest } = steps.begin();
    // Clears percent unless the change sets it, so the figure of one phase doesn't linger in the
    // next. The throw is what stops an abandoned step.
    function show(change: Partial<UpdaterState>) {
      if (!isLatest()) throw new Error('The account was left.');
      setState({ percent: null, ...change });
    }
    // Called from within a transfer or inspection, so a late figure is dropped here without an
    // error. Rounding down keeps 0.999 at 99; 100 appears only at the end.
    function tellShare(share: number) {
      if (isLatest()) setState({ percent: Math.floor(100 * share) });
    }
    try {
      await step(show, tellShare);
    } catch (error) {
      // The error of an abandoned step ends here unseen; otherwise it would overwrite the idle
      // state after a sign-out.
      if (isLatest()) setState({ status: 'error', message: errorText(error, otherwise), percent: null });
    }
  }

  async function checkForUpdate(): Promise<void> {
    // A second press is caught because nothing is awaited between this line and the show that sets
    // 'checking'.
    if (isUpdating(getState())) return;
    if (!isSignedIn()) {
      setState({ status: 'error', message: 'Sign in before checking for a TallowVane beta update.' });
      return;
    }
    if (!updater?.isAvailable()) {
      // loadError gives the reason if there is one; the general sentence serves when it is null or
      // there is no updater at all.
      const message = updater?.loadError() ?? 'The Android update verifier is unavailable in this app.';
      setState({ status: 'error', message });
      return;
    }
    await run(async (show) => {
      show({ status: 'checking', message: 'Checking the authenticated TallowVane beta release…' });
      const { versionCode } = await updater.getInstalledAppInfo();
      // Versions are compared with the build number compiled into the app. If Android reports
      // another one, that comparison would be about the wrong build, so the check stops.
      if (versionCode !== CURRENT_ANDROID_VERSION_CODE) {
        throw new Error(
          `This updater policy expects Build ${CURRENT_ANDROID_VERSION_CODE}, but Android reports Build ${versionCode}.`,
        );
      }
      const check = await fetchLatestAndroidRelease({ ...updateRequest(), fetcher: http });
      show(checkResult(check));
      // Runs after the result is shown, and its failure is only logged: leftover files must not
      // turn a good offer into an error.
      await keepDownloadOf(check).catch((error) => log.warn('Old updates stay on the phone', error));
    }, 'The TallowVane update check failed.');
  }

  /** What is installed by now, or was replaced on the server, would only fill the phone. */
  async function keepDownloadOf({ status, release }: AndroidReleaseCheck): Promise<void> {
    // An available check has a release. With null no name matches, so all old downloads are
    // deleted.
    const kept = status === 'available' ? fileName(release!) : null;
    for (const name of await files.list(files.cache)) {
      // The cache holds other files too; only names with the updater's prefix are touched.
      if (name.startsWith(DOWNLOADED) && name !== kept) await files.delete(files.cache + name);
    }
  }

  /** An installation ends the app, and with it what the shooter is saying. */
  function isBlocked(show: Show): boolean {
    const message = androidUpdateWorkflowBlockReason(core.subject(createAppVoice).state.getState());
    // The empty change is not idle: show also throws here if the account was left, so nothing goes
    // on to the installer after a sign-out. When blocked, the status returns to available, which
    // enables the buttons again.
    show(message ? { status: 'available', message } : {});
    return message !== null;
  }

  /** Gives the file of the release, looked into; a wrong one doesn't stay. */
  async function bring(
    phone: Updater,
    release: AndroidReleaseManifest,
    show: Show,
    tellShare: (share: number) => void,
  ): Promise<string> {
    const { versionName, sizeBytes } = release;
    const destinationUri = files.cache + fileName(release);
    try {
      // Android ends the app when its user lets it install others: what was downloaded before is still good.
      if ((await files.info(destinationUri)).size === sizeBytes) {
        show({ status: 'verifying', message: 'Re-verifying the downloaded APK before installation…' });
      } else {
        const message = `Downloading ${versionName} (${updateSizeLabel(sizeBytes)})…`;
        show({ status: 'downloading', message });
        await downloadAndroidRelease({
          ...updateRequest(),
          release,
          destinationUri,
          download: phone.download,
          // Half of sizeBytes gives 0.5, shown as 50 %.
          tellBytes: (count) => tellShare(count / sizeBytes),
        });
        show({
          status: 'verifying',
          message: 'Verifying actual size, SHA-256, package, version and signer…',
        });
      }
      // Inspection reports its own progress, so percent starts again after the download. Both ways
      // lead through this line, and no file is returned without it.
      verifyDownloadedAndroidRelease(release, await phone.inspectApk(destinationUri, tellShare));
      return destinationUri;
    } catch (error) {
      // Without this, a wrong file of the right size would be taken for a finished download at
      // each later try. It also removes the file if the account was left meanwhile.
      await files.delete(destinationUri);
      throw error;
    }
  }

  // The release is the one that the last check put in the store; the server isn't asked again
  // whether it still stands.
  async function installUpdate(): Promise<void> {
    const { release } = getState();
    if (isUpdating(getState())) return;
    if (!updater || !release || !isSignedIn()) {
      setState({ status: 'error', message: 'Check for an available update while signed in first.' });
      return;
    }
    await run(async (show, tellShare) => {
      // Asked before the download to spare it, and again afterwards because a voice session can
      // have begun in the meantime.
      if (isBlocked(show)) return;
      const file = await bring(updater, release, show, tellShare);
      // Minutes may have passed.
      if (isBlocked(show)) return;
      const { status } = await updater.installVerifiedApk(file, release);
      // The verified file stays in the cache, so the next press finds it by its size and needs no
      // second download.
      if (status === 'permission_required') {
        show({ status, message: ALLOW_INSTALLATION });
        // Opened last, because Android may end the app while its user is in those settings; the
        // hint is on the screen by then.
        await updater.openUnknownAppSettings();
      } else {
        show({ status, message: INSTALLER_OPENED });
      }
    }, 'The TallowVane update was blocked.');
  }

  // getState, getInitialState and subscribe make this object a store that useStore can read;
  // setState stays inside.
  return {
    getState,
    getInitialState,
    subscribe,
    checkForUpdate,
    installUpdate,

    /** Checks once after each sign-in, as soon as the server can be reached; gives the function that stops it. */
    watch(): () => void {
      // Without an updater there is nothing to follow, but the caller still gets a function to
      // call.
      if (!updater) return () => {};
      function follow(): void {
        const { authPhase, transportOnline } = session.getState();
        if (authPhase !== 'signedIn') {
          // Cancelled before the reset, so that a running step can't write over the idle state.
          steps.cancel();
          hasChecked = false;
          // true replaces the state whole instead of merging, so nothing of the last account's
          // offer is left.
          setState(BEFORE_THE_CHECK, true);
        } else if (!hasChecked && transportOnline && session.token()) {
          // Set before the check starts: the session may change many times while it runs, and each
          // change calls follow again.
          hasChecked = true;
          void checkForUpdate();
        }
      }
      // subscribe reports later changes only, so a session that is already signed in needs this
      // first call.
      follow();
      return session.subscribe(follow);
    },
  };
}
