/*
 * Lets the owner attach a photo to one test point of a run by hand, and shows the photos attached
 * so far. Both the run and the point must be chosen explicitly, although only one run is on offer.
 * The buttons stay disabled until that pair leads to a result; attaching then goes to the bench's
 * resultPhotos, and the saved photos are read from the snapshot.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { QuietLine } from '../../../ui/QuietLine';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import {
  findManualTargetPhotoResult,
  HOW_GROUPS_GET_IN,
  savedTargetPhotos,
} from '../../capture/manual-photo';
import type { Places } from '../../workbench/place';
import { useBench, useIsLocked } from '../bench-context';
import { Fold } from '../Fold';
import { usePointName } from '../point-name';
import { PhotoButtons } from './PhotoButtons';
import { SavedPhotos } from './SavedPhotos';

const EXPLANATION = [
  'UNLINKED / RECORD-ONLY',
  'For an offline or unlinked target, explicitly choose the exact run and test point. This attachment carries no assignment, print-instance, or QR identity and never enters analysis automatically.',
];
const CHOOSE_BOTH =
  'Choose both an exact run and exact test point before attaching a photo. This remains optional.';

/** Photos of the run's targets, to look at and never measured by themselves. */
export function TargetPhotos({ place: { run, snapshot } }: { place: Places['run'] }) {
  // The naming function goes in as well, because the labels of the photos are made there and not
  // while they are rendered.
  const photos = savedTargetPhotos(snapshot.evidence, run, usePointName());
  return (
    <Fold
      summary={photos.length > 0 ? `${photos.length} kept with this run` : 'Of any other target'}
      title="OPTIONAL MANUAL PHOTO"
    >
      <NewPhoto run={run} />
      <SavedPhotos photos={photos} run={run} />
    </Fold>
  );
}

function NewPhoto({ run }: Pick<Places['run'], 'run'>) {
  const nameOf = usePointName();
  const { resultPhotos } = useBench();
  const isLocked = useIsLocked();
  // Starts empty instead of with the run at hand, so that choosing it remains a deliberate step.
  // The points are offered only after that.
  const [runId, setRunId] = useState('');
  const [testPointId, setPointId] = useState('');
  // Worked out on each render from the two ids, so it can't lag behind them. As long as it is
  // missing, the reminder shows and the buttons are off.
  const chosen = findManualTargetPhotoResult([{ run }], runId, testPointId);

  // Clears the point as well, even when the same run is tapped again: a point counts only together
  // with the run it was chosen after.
  function chooseRun(id: string) {
    setRunId(id);
    setPointId('');
  }

  // The name of a point can be looked up without a fallback, since the options and the lookup both
  // come from this run's results.
  return (
    <>
      <Text style={common.text}>{HOW_GROUPS_GET_IN}</Text>
      <QuietLine onStrong texts={EXPLANATION} />
      <LdChoices
        caption="SELECT EXACT RUN"
        disabled={isLocked}
        labelOf={() => run.label}
        onChoose={chooseRun}
        options={[run.id]}
        value={runId}
      />
      {runId !== '' && (
        <LdChoices
          caption="SELECT EXACT TEST POINT"
          disabled={isLocked}
          labelOf={(id) => nameOf(run.results.find((result) => result.testPointId === id)!)}
          onChoose={setPointId}
          options={run.results.map((result) => result.testPointId)}
          value={testPointId}
        />
      )}
      {!chosen && <Text style={common.muted}>{CHOOSE_BOTH}</Text>}
      <PhotoButtons
        attach={async (source) => (chosen ? resultPhotos.attach(source, chosen.run, chosen.result) : '')}
        disabled={isLocked || !chosen}
        failure="The manual photo could not be retained."
        name="manual target photo"
      />
    </>
  );
}
