/*
 * Draws the update section of the settings: a plain notice where the platform has no updater,
 * otherwise the state of the update store with a button for each of its two actions. The
 * components hold no state of their own. A press calls checkForUpdate or installUpdate, the store
 * changes, and useStore draws the section again with the new status, message, percentage and
 * release. Which buttons appear and what they say follows from status and from the version of the
 * offered release.
 */
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../core/core-context';
import { CURRENT_ANDROID_VERSION_CODE, QUENLARK_PRODUCTION_CERT_SHA256 } from '../../shared/build-settings';
import { localTimeText } from '../../shared/times';
import { Button } from '../../ui/Button';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { code, strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import { type AndroidReleaseManifest, QUENLARK_ANDROID_PACKAGE } from './release-policy';
import { createUpdates, isUpdating, type UpdaterState, updateSizeLabel } from './updates';

/**
 * Statuses without an entry get the general label at the button. That includes error: the release
 * stays in the store after a failed attempt, so the button remains and serves as the retry.
 */
const INSTALL_LABELS: Partial<Record<UpdaterState['status'], string>> = {
  downloading: 'DOWNLOADING…',
  verifying: 'VERIFYING…',
  permission_required: 'VERIFY + INSTALL',
};

/** A browser gets the app anew with the page, and so has nothing to install. */
export function UpdateSettings() {
  return useCore().platform.updater ? <AndroidUpdates /> : <NewestPage />;
}

function NewestPage() {
  return (
    <Section accent="blue" eyebrow="APP UPDATE" title="This page updates itself">
      <Text style={textStyles.smallMuted}>
        Each time you open or reload it, it is the newest TallowVane that your server has.
      </Text>
    </Section>
  );
}

/** The installed build, the one that the server offers, and the way from here to there. */
function AndroidUpdates() {
  const updates = useSubject(createUpdates);
  const state = useStore(updates);
  // percent is null outside long steps. The drawing code compares it with null, because a plain
  // truth test would treat a step at 0 % like one without progress.
  const { status, message, percent, release } = state;
  // A release is also kept when it is no newer than this build, so its presence alone doesn't
  // justify an install button. With Build 40 installed, a release 41 brings the button and a
  // release 40 doesn't.
  const isNewer = release !== null && release.versionCode > CURRENT_ANDROID_VERSION_CODE;
  // Both buttons are disabled while a step runs, since the store ignores a second start. The
  // install button goes away once Android's installer is open, and comes back if a later check
  // finds the release still newer.
  return (
    <Section accent="blue" eyebrow="BETA APP UPDATE" title="TallowVane Android updater">
      <Text style={textStyles.smallMuted}>
        TallowVane checks the authenticated API after sign-in. An available APK is downloaded directly from
        the same server origin, then its actual file size, SHA-256, package, higher version and production
        signer are verified before Android's installer can open.
      </Text>
      <Text style={textStyles.smallMuted}>
        Installed policy: Build {CURRENT_ANDROID_VERSION_CODE} · Package {QUENLARK_ANDROID_PACKAGE}
      </Text>
      <View style={styles.box}>
        <Text aria-live="polite" style={[styles.message, status === 'error' && styles.failure]}>
          {release?.required ? 'REQUIRED UPDATE · ' : ''}
          {message}
        </Text>
        {percent !== null && <Text style={styles.message}>{percent} %</Text>}
        {release && <OfferedRelease release={release} />}
      </View>
      <Button
        disabled={isUpdating(state)}
        label={status === 'checking' ? 'CHECKING…' : 'CHECK FOR UPDATE'}
        onPress={updates.checkForUpdate}
        variant="secondary"
      />
      {isNewer && status !== 'installer_opened' && (
        <Button
          disabled={isUpdating(state)}
          label={INSTALL_LABELS[status] ?? 'DOWNLOAD, VERIFY + INSTALL'}
          onPress={updates.installUpdate}
        />
      )}
      <Text style={textStyles.smallMuted}>
        Android always keeps the final install confirmation. The APK contains only the public production
        certificate fingerprint—never the signing key, service credentials or an update secret.
      </Text>
    </Section>
  );
}

/**
 * Both digests can be selected for copying. The certificate shown is the built-in one; it is also
 * the release's, because a manifest that names another is refused before it reaches the store.
 */
function OfferedRelease({ release }: { release: AndroidReleaseManifest }) {
  const { versionName, versionCode, sizeBytes, publishedAt, releaseNotes, sha256 } = release;
  return (
    <>
      <Text style={textStyles.smallMuted}>
        {versionName} · Build {versionCode} · {updateSizeLabel(sizeBytes)} · Published{' '}
        {localTimeText(publishedAt)}
      </Text>
      {releaseNotes.map((note) => (
        <Text key={note} style={textStyles.cardBody}>
          • {note}
        </Text>
      ))}
      <Text selectable style={styles.digest}>
        APK SHA-256: {sha256}
      </Text>
      <Text selectable style={styles.digest}>
        Production certificate SHA-256: {QUENLARK_PRODUCTION_CERT_SHA256}
      </Text>
    </>
  );
}

/**
 * failure stands after message in the style list of the status line, so its colour replaces the
 * normal text colour on an error.
 */
const styles = StyleSheet.create({
  box: { backgroundColor: colors.surfaceRaised, borderRadius: 10, gap: 8, padding: 12 },
  message: { ...strong(15, 0, '700'), color: colors.text, lineHeight: 21 },
  failure: { color: colors.errorText },
  digest: { ...code(12), color: colors.textMuted },
});
