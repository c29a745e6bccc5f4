/*
 * Reads one QR code of a printed target and passes its text on a single time. Where the platform
 * has a live view, the camera is used once it is permitted; elsewhere a photo is taken or picked
 * and read. Both ways end in readFirst, which a shared flag closes after the first code or when
 * the scanner is unmounted. The text isn't judged here, and closing is left to the caller.
 */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useCore } from '../../../core/core-context';
import { dropPickedCopy } from '../../../core/picked-file';
import { pickPhoto } from '../../../core/picked-photo';
import { useOutcome } from '../../../core/use-outcome';
import type { CameraPermission, CodeScanner } from '../../../platform/code-scanner';
import type { PhotoSource } from '../../../platform/photos';
import { FullPage } from '../../../ui/FullPage';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';

interface TargetQrScannerProps {
  /** Called once, with the text as it was read. Whoever shows the scanner closes it. */
  onScan: (text: string) => void;
  /**
   * Serves both the page's way back and the cancel button. A successful scan doesn't call it.
   */
  onClose: () => void;
  instruction?: string;
}

const INSTRUCTION = 'Scan the QR on the physical target. Its exact run and test point will be checked.';

/** Reads the code of one printed target: with the camera, or from a photo where there is no live one. */
export function TargetQrScanner({ onScan, onClose, instruction = INSTRUCTION }: TargetQrScannerProps) {
  const { Live } = useCore().platform.codeScanner;
  // A ref and not state, because it must hold at once: two codes may arrive before React renders
  // again, and the second would still see the old state.
  const isDone = useRef(false);
  // A photo may still be read after the owner has cancelled.
  useEffect(
    () => () => {
      isDone.current = true;
    },
    [],
  );

  /** The camera goes on seeing the code, and perhaps others beside it. */
  function readFirst(text: string) {
    // If A, A and B are seen one after another, only the first A gets past this line. The flag is
    // set before onScan is called, so a code that arrives during that call is stopped too.
    if (isDone.current) return;
    isDone.current = true;
    onScan(text);
  }

  return (
    <FullPage label="Scan a printed target" onBack={onClose}>
      <ScrollView contentContainerStyle={styles.page}>
        <Text style={common.text}>{instruction}</Text>
        {Live ? <CameraScan Live={Live} onCode={readFirst} /> : <PhotoScan onCode={readFirst} />}
        <View style={common.row}>
          <LdButton label="CANCEL SCAN" onPress={onClose} />
        </View>
      </ScrollView>
    </FullPage>
  );
}

interface CameraScanProps {
  Live: NonNullable<CodeScanner['Live']>;
  onCode: (text: string) => void;
}

function CameraScan({ Live, onCode }: CameraScanProps) {
  const { codeScanner, appState, links } = useCore().platform;
  // Null until the first check has answered. It isn't a grant, so the button that asks is shown in
  // the meantime.
  const [permission, setPermission] = useState<CameraPermission | null>(null);
  const [problem, setProblem] = useState('');

  useEffect(() => {
    // Only looks at the permission and never asks for it, so it can run on opening and on every
    // return to the app without a prompt.
    const check = () =>
      codeScanner
        .permission()
        .then(setPermission)
        .catch(() => setProblem('Camera permission could not be checked. Close the scanner and try again.'));
    void check();
    // The owner may come back from the phone's settings.
    return appState.add((state) => {
      if (state === 'active') void check();
    });
  }, [codeScanner, appState]);

  // Compared with false on purpose: while the permission is unknown the value is undefined, which
  // must not count as refused.
  const isRefused = permission?.canAskAgain === false;
  async function allow() {
    setProblem('');
    try {
      // The settings tell nothing back; a change made there is noticed by the check that runs when
      // the app becomes active again. Only the request answers directly.
      if (isRefused) await links.openAppSettings();
      else setPermission(await codeScanner.requestPermission());
    } catch {
      setProblem('Camera access could not be opened. You can cancel and paste the QR text instead.');
    }
  }

  // A failure of the camera is told beneath the view without unmounting it, so a code that still
  // arrives is accepted.
  return (
    <>
      {permission?.granted ? (
        <View style={styles.camera}>
          <Live
            onCode={onCode}
            onFailed={() =>
              setProblem('The camera could not start. Cancel and retry, or paste the QR text instead.')
            }
          />
        </View>
      ) : (
        <View style={common.row}>
          <LdButton
            label={isRefused ? 'OPEN CAMERA PERMISSION SETTINGS' : 'ALLOW CAMERA FOR QR SCAN'}
            onPress={() => void allow()}
            primary
          />
        </View>
      )}
      {problem !== '' && (
        <View accessibilityRole="alert" aria-live="assertive">
          <LdNotice warning>{problem}</LdNotice>
        </View>
      )}
    </>
  );
}

function PhotoScan({ onCode }: Pick<CameraScanProps, 'onCode'>) {
  const { platform } = useCore();
  const { codeScanner } = platform;
  const outcome = useOutcome('This photo could not be read. Take another one.');

  async function readFrom(source: PhotoSource): Promise<string> {
    const photo = await pickPhoto(platform, source);
    // No photo was chosen, which is not an error: the scan ends quietly and the buttons come back.
    if (!photo) return '';
    // The picked copy is dropped whether the reading succeeds or fails. This happens before the
    // codes are judged, so a photo with no code or with too many leaves no copy behind either.
    const codes = await codeScanner.readCodes(photo.uri).finally(() => dropPickedCopy(platform, photo.uri));
    const [text] = codes;
    // The first of several codes isn't simply taken, since it may belong to a neighbouring target.
    // An empty list passes this test and is caught by the next one, where text is undefined.
    if (codes.length > 1) {
      throw new Error(
        'This photo shows the codes of several targets. Photograph only the code of the one that you mean.',
      );
    }
    if (text === undefined) {
      throw new Error(
        'No QR code was found on this photo. Take it from closer, with the whole code in view.',
      );
    }
    // May come after the scanner was cancelled; readFirst then ignores it.
    onCode(text);
    return '';
  }

  const scan = (source: PhotoSource) => void outcome.run('Reading the photo', () => readFrom(source));
  // Keeps a second photo from being started while the first is still being read.
  const isBusy = outcome.doing !== null;
  return (
    <View style={styles.photo}>
      <LdOutcome doing={outcome.doing} hasFailed={outcome.hasFailed} text={outcome.text} />
      <View style={common.row}>
        <LdButton disabled={isBusy} label="PHOTOGRAPH THE QR" onPress={() => scan('camera')} primary />
        <LdButton disabled={isBusy} label="CHOOSE A PHOTO" onPress={() => scan('library')} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: 12, padding: 16 },
  /** Within reach of the thumb. */
  photo: { flexGrow: 1, gap: 12, justifyContent: 'flex-end' },
  camera: { borderRadius: 12, flexGrow: 1, minHeight: 220, overflow: 'hidden' },
});
