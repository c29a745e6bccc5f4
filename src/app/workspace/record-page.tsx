import { type ComponentType, memo, useMemo } from 'react';
import { useStore } from 'zustand';
import { calibratedBcG7 } from '../../calibration/profiles/calibrated-values';
import { MountedSince } from '../../calibration/screens/MountedSince';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import type { LocalData } from '../../document/local-data';
import { createWarnedRounds } from '../../records/charges/warned-rounds';
import { createFormRequests } from '../../records/form-requests';
import type { AskedInForm } from '../../records/forms/save-answers';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { RetoldGroup } from '../../records/screens/RetoldGroup';
import type { RecordScreenProps } from '../../records/screens/record-screen';
import { VelocityCheck } from '../../records/screens/VelocityCheck';
import { createDevelopedVelocities } from '../../records/velocity/retold-velocities';
import { notedBefore } from '../../reloading/batch/noted-before';
import { settleRounds } from '../../reloading/book/settle-rounds';
import { calibrationDoubt } from '../../solution/calibration-cautions';
import { CalibrationOfLoad } from '../../solution/screens/CalibrationOfLoad';
import { NextToClicks } from '../../solution/screens/NextToClicks';
import { createWorkspace } from './workspace';

const noticeOfLoad = (load: LoadProfile) => <CalibrationOfLoad load={load} />;
const sinceMounted = ({ id }: RifleProfile, asked: AskedInForm) => <MountedSince {...asked} rifleId={id} />;
const nextToClicks = (savedId: string) => <NextToClicks savedId={savedId} />;
const checkOfVelocity = (load: LoadProfile, document: LocalData) => (
  <>
    <VelocityCheck document={document} load={load} />
    <RetoldGroup load={load} />
  </>
);

/** A page of the workspace made of one of the record screens. */
export function recordPage(RecordScreen: ComponentType<RecordScreenProps>) {
  // A page that was only hidden needn't be drawn again.
  const Screen = memo(RecordScreen);
  return function RecordPage() {
    const { documents, session, platform, navigation } = useCore();
    const requests = useSubject(createFormRequests);
    const document = useDocument((latest) => latest);
    const { catalogClient, restore, editPersonalItem } = useSubject(createWorkspace);
    const { rifles, calibration } = document;
    const calibrated = useMemo(
      () => (load: LoadProfile) => calibratedBcG7({ rifles, calibration }, load),
      [rifles, calibration],
    );
    return (
      <Screen
        calibratedBcG7={calibrated}
        catalogClient={catalogClient}
        checkOfVelocity={checkOfVelocity}
        developed={useStore(useSubject(createDevelopedVelocities), ({ byLoad }) => byLoad)}
        dialogs={platform.dialogs}
        document={document}
        documents={documents}
        editInCabinet={editPersonalItem}
        isCalibrationInDoubt={(load) => calibrationDoubt(documents.latest(), load) !== ''}
        navigation={navigation}
        nextToClicks={nextToClicks}
        notedElsewhere={notedBefore}
        noticeOfLoad={noticeOfLoad}
        onRequestAnswered={requests.answered}
        openForm={requests.open}
        restore={restore}
        settleRounds={(...settled) => settleRounds(platform.dialogs, ...settled)}
        request={useStore(requests, ({ request }) => request)}
        showStatus={session.report}
        sinceMounted={sinceMounted}
        unsavedForms={useSubject(createUnsavedForms)}
        warned={useSubject(createWarnedRounds).getState}
      />
    );
  };
}
