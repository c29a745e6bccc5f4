/*
 * Lets an owner attach a photo to a test point once the code on the printed target has been
 * checked. The code, typed, pasted or scanned, is matched against the targets printed for the run;
 * the match picks the binding, and the photo buttons stay off until that binding and the code pass
 * validation. The binding then goes along with the photo to the bench's photo store. Photos
 * already kept for the point are listed below the form.
 */
import { useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useFormPage } from '../../../ui/form/FormPage';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdInput } from '../../../ui/strong/LdInput';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import {
  resultsTargetPhotoBindingsForRun,
  validateResultsTargetPhotoBinding,
  validateResultsTargetPhotoQr,
} from '../../capture/linked-targets';
import { HOW_GROUPS_GET_IN, savedTargetPhotos } from '../../capture/manual-photo';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { useBench, useIsLocked, usePlace } from '../bench-context';
import { Fold } from '../Fold';
import { usePointName } from '../point-name';
import { PhotoButtons } from './PhotoButtons';
import { SavedPhotos } from './SavedPhotos';
import { TargetQrScanner } from './TargetQrScanner';

const EXPLANATION = [
  'Choose or photograph the completed printed target. The photo is retained as record-only evidence until its orientation, scale, aim point and impacts are reviewed.',
  'LINKED TARGET · Earlier prints and reprints remain valid for this exact point.',
];

/** The photo of a target that was printed for this test point: its code proves that it is the one. */
export function LinkedTargetPhoto({ result }: { result: DevelopmentPointResult }) {
  const { run, snapshot } = usePlace();
  const nameOf = usePointName();
  if (!run) return null;
  // The saved photos are gathered for the whole run, so those of other points have to be dropped
  // here. The count in the summary goes by what is left.
  const photos = savedTargetPhotos(snapshot.evidence, run, nameOf).filter(
    ({ evidence: { payload } }) => payload.testPointId === result.testPointId,
  );
  return (
    <Fold
      summary={photos.length > 0 ? `${photos.length} kept with this point` : 'Of a printed target with a QR'}
      title="OPTIONAL TARGET PHOTO"
    >
      <LinkedPhotoForm result={result} run={run} />
      <SavedPhotos photos={photos} run={run} />
    </Fold>
  );
}

/**
 * Works out anew on each render which print the code belongs to; only the code and the open
 * scanner are state. The checks of target and code therefore follow the text as it is typed.
 */
function LinkedPhotoForm({ result, run }: { result: DevelopmentPointResult; run: DevelopmentRun }) {
  const { resultPhotos } = useBench();
  const { artifacts } = usePlace().snapshot;
  const isLocked = useIsLocked();
  const nameOf = usePointName();
  const [code, setCode] = useState('');
  const [isScanning, setScanning] = useState(false);
  const page = useFormPage();
  const form = useRef<View>(null);
  // Covers the whole run, not just this point, because a code that belongs to another point is
  // looked up in the same list.
  const bindings = useMemo(() => resultsTargetPhotoBindingsForRun(artifacts, run), [artifacts, run]);
  const ofPoint = bindings.filter(({ assignment }) => assignment.testPointId === result.testPointId);
  // Trimmed, as a pasted code may bring spaces or a line break with it.
  const isScanned = ({ printInstance }: (typeof bindings)[number]) => printInstance.qrPayload === code.trim();
  // A point can have several prints. If it has A and B and the code is B's, B is taken; with an
  // empty or unknown code A stands in, so that the checks below have a print to judge by. With no
  // print at all it is undefined.
  const binding = ofPoint.find(isScanned) ?? ofPoint[0];
  // Searched among all points, unlike `binding`. If the code of point 3 is entered at point 1, the
  // check fails here, but the form can name point 3 as the place for the photo.
  const itsPoint = bindings.find(isScanned)?.assignment.testPointId;
  const itsResult = run.results.find(({ testPointId }) => testPointId === itsPoint);
  const target = validateResultsTargetPhotoBinding(run, result, binding);
  const qr = validateResultsTargetPhotoQr(binding, code);
  // Has to stay below the hooks, which must run in the same order on each render. After it
  // `binding` is known to exist, which the photo buttons rely on.
  if (!binding || !target.ready) return <Text style={common.warning}>{target.message}</Text>;

  // A scanned code takes the same way as a typed one. The scanner is closed and the form brought
  // back into view, so that the verdict on the code can be seen. Outside a form page there is
  // nothing to reveal, and that step is skipped.
  function read(text: string) {
    setCode(text);
    setScanning(false);
    if (form.current) page?.reveal(form.current);
  }

  return (
    <>
      <Text style={common.text}>{HOW_GROUPS_GET_IN}</Text>
      <QuietLine onStrong texts={EXPLANATION} />
      <View ref={form} style={{ gap: 12 }}>
        <LdButton disabled={isLocked} label="SCAN TARGET QR" onPress={() => setScanning(true)} />
        <LdInput
          disabled={isLocked}
          label="Scan or paste printed target QR"
          onChangeText={setCode}
          value={code}
        />
        {qr.ready ? (
          <Text style={common.accent}>QR VERIFIED BY USER INPUT</Text>
        ) : (
          <Text style={code.trim() ? common.warning : common.muted}>{qr.message}</Text>
        )}
        {!qr.ready && itsResult && (
          <Text style={common.text}>{`It is the target of ${nameOf(itsResult)}. Add its photo there.`}</Text>
        )}
        <PhotoButtons
          attach={(source) => resultPhotos.attach(source, run, result, binding)}
          disabled={isLocked || !qr.ready}
          failure="The target photo could not be retained."
          name="target photo"
        />
      </View>
      {isScanning && <TargetQrScanner onClose={() => setScanning(false)} onScan={read} />}
    </>
  );
}
