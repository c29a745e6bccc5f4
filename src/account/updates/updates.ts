import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';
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
  release: AndroidReleaseManifest | null;
}

const BEFORE_THE_CHECK: UpdaterState = {
  status: 'idle',
  message: 'TallowVane checks for a newer authenticated beta after sign-in.',
  release: null,
};

const ALLOW_INSTALLATION =
  'Allow “Install unknown apps” for TallowVane, return here, then tap VERIFY + INSTALL.';
const INSTALLER_OPENED =
  'Android installer opened. Android still requires your final installation confirmation.';

/** A step runs: no other one may start. */
export const isUpdating = ({ status }: UpdaterState): boolean =>
  status === 'checking' || status === 'downloading' || status === 'verifying';

/** An installation ends the app, and with it what the shooter is saying. */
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

function checkResult({ status, release }: AndroidReleaseCheck): UpdaterState {
  if (!release)
    return { status: 'current', message: 'No newer TallowVane beta release is published.', release };
  const { versionName, versionCode } = release;
  return status === 'available'
    ? { status, message: `UPDATE AVAILABLE — ${versionName} (Build ${versionCode}).`, release }
    : { status: 'current', message: `Build ${CURRENT_ANDROID_VERSION_CODE} is up to date.`, release };
}

export function updateSizeLabel(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return 'unknown size';
  const megabytes = bytes / 2 ** 20;
  return megabytes < 1 ? `${Math.ceil(bytes / 1024)} KB` : `${megabytes.toFixed(1)} MB`;
}

type Show = (change: Partial<UpdaterState>) => void;

/** The way to a newer app: offered by the server, checked here, installed by Android when the user says so. */
export function createUpdates(core: Core) {
  const { session, platform } = core;
  const { updater, files, http } = platform;
  const { getState, getInitialState, subscribe, setState } = createStore<UpdaterState>(
    () => BEFORE_THE_CHECK,
  );
  const steps = latestRun();
  /** The offered release, once it was downloaded and found to be what it should. */
  let verifiedFile: string | null = null;
  let hasChecked = false;

  const isSignedIn = () => session.getState().authPhase === 'signedIn' && session.token() !== null;

  const updateRequest = () => ({
    configuredApiUrl: QUENLARK_ANDROID_UPDATE_API_URL,
    token: session.token(),
    sendsToken: session.signedInServer() === QUENLARK_ANDROID_UPDATE_API_URL,
  });

  /** A step that outlasts the account ends with the next thing that it would show. */
  async function run(step: (show: Show) => Promise<void>, otherwise: string): Promise<void> {
    const { isLatest } = steps.begin();
    try {
      await step((change) => {
        if (!isLatest()) throw new Error('The account was left.');
        setState(change);
      });
    } catch (error) {
      if (isLatest()) setState({ status: 'error', message: errorText(error, otherwise) });
    }
  }

  async function checkForUpdate(): Promise<void> {
    if (isUpdating(getState())) return;
    if (!isSignedIn()) {
      setState({ status: 'error', message: 'Sign in before checking for a TallowVane beta update.' });
      return;
    }
    if (!updater.isAvailable()) {
      const message = updater.loadError() ?? 'The Android update verifier is unavailable in this app.';
      setState({ status: 'error', message });
      return;
    }
    await run(async (show) => {
      show({ status: 'checking', message: 'Checking the authenticated TallowVane beta release…' });
      const { versionCode } = await updater.getInstalledAppInfo();
      if (versionCode !== CURRENT_ANDROID_VERSION_CODE) {
        throw new Error(
          `This updater policy expects Build ${CURRENT_ANDROID_VERSION_CODE}, but Android reports Build ${versionCode}.`,
        );
      }
      const check = await fetchLatestAndroidRelease({ ...updateRequest(), fetcher: http });
      show(checkResult(check));
      verifiedFile = null;
    }, 'The TallowVane update check failed.');
  }

  async function download(release: AndroidReleaseManifest, show: Show): Promise<string> {
    const { versionName, versionCode, sizeBytes, sha256 } = release;
    const message = `Downloading ${versionName} (${updateSizeLabel(sizeBytes)})…`;
    show({ status: 'downloading', message });
    const destinationUri = `${files.cache}quenlark-update-${versionCode}-${sha256.slice(0, 12)}.apk`;
    const file = await downloadAndroidRelease({
      ...updateRequest(),
      release,
      destinationUri,
      download: files.download,
    });
    show({ status: 'verifying', message: 'Verifying actual size, SHA-256, package, version and signer…' });
    return file;
  }

  async function installUpdate(): Promise<void> {
    const { release } = getState();
    if (isUpdating(getState())) return;
    if (!release || !isSignedIn()) {
      setState({ status: 'error', message: 'Check for an available update while signed in first.' });
      return;
    }
    const blocked = androidUpdateWorkflowBlockReason(core.subject(createAppVoice).state.getState());
    if (blocked) {
      setState({ status: 'available', message: blocked });
      return;
    }
    await run(async (show) => {
      // The system may have emptied the cache since.
      const isKept = verifiedFile !== null && (await files.info(verifiedFile)).exists;
      if (isKept) {
        show({ status: 'verifying', message: 'Re-verifying the downloaded APK before installation…' });
      }
      const file = isKept ? verifiedFile! : await download(release, show);
      verifiedFile = null;
      verifyDownloadedAndroidRelease(release, await updater.inspectApk(file));
      verifiedFile = file;
      const { status, message } = await updater.installVerifiedApk(file, release);
      if (status === 'permission_required') {
        show({ status, message: ALLOW_INSTALLATION });
        await updater.openUnknownAppSettings();
      } else {
        show({ status: 'installer_opened', message: message ?? INSTALLER_OPENED });
      }
    }, 'The TallowVane update was blocked.');
  }

  return {
    getState,
    getInitialState,
    subscribe,
    checkForUpdate,
    installUpdate,

    /** Checks once after each sign-in, as soon as the server can be reached; gives the function that stops it. */
    watch(): () => void {
      function follow(): void {
        const { authPhase, transportOnline } = session.getState();
        if (authPhase !== 'signedIn') {
          steps.cancel();
          verifiedFile = null;
          hasChecked = false;
          setState(BEFORE_THE_CHECK, true);
        } else if (!hasChecked && transportOnline && session.token()) {
          hasChecked = true;
          void checkForUpdate();
        }
      }
      follow();
      return session.subscribe(follow);
    },
  };
}
