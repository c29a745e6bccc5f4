import { useMemo, useRef } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { type ShownOutcome, useOutcome } from '../../../core/use-outcome';
import { useFormPage } from '../../../ui/form/FormPage';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { runWithout, takenBackShots } from '../../model/evidence/taken-back';
import { isOpen, type Places } from '../../workbench/place';
import { useBench, useIsLocked } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { IntakeReview } from './IntakeReview';
import { SavedIntakes } from './SavedIntakes';

const NO_RUN =
  'Open this centre from a specific run before choosing a completed range record. Nothing will be attached to a guessed run.';
const NONE_OPEN = 'No controlled intake draft open.';
const CHOOSE =
  'Choose the completed PDF, scan, photo, CSV or JSON. An optional provider may propose values, but nothing enters the run until every accepted row is reviewed here.';

/** What was written down on the range, by a chronograph or by hand, on its way into the run. */
export const IntakeSection = ({ place }: PlaceProps<'plan'>) => (
  <LdSection eyebrow="CONTROLLED INTAKE · USER REVIEW" title="Bring range results back in">
    {isOpen('run', place) ? <RunIntake place={place} /> : <LdNotice>{NO_RUN}</LdNotice>}
  </LdSection>
);

function RunIntake({ place }: { place: Places['run'] }) {
  const { intakeDesk } = useBench();
  const isLocked = useIsLocked();
  const state = useStore(intakeDesk);
  const outcome = useOutcome('The range record could not be read.');
  const isBusy = isLocked || outcome.doing !== null;
  const intake = state.runId === place.run.id ? state.intake : null;
  const { run, snapshot } = place;
  const standing = useMemo(() => runWithout(run, takenBackShots(snapshot.dispositions)), [run, snapshot]);
  return (
    <>
      <Text style={common.text}>{CHOOSE}</Text>
      <LdButton
        disabled={isBusy}
        label="CHOOSE COMPLETED RANGE RECORD"
        onPress={() => void outcome.run('Open controlled intake', intakeDesk.choose)}
        primary={intake === null}
      />
      <Answer outcome={outcome} />
      <SavedIntakes isOff={isBusy} openId={intake?.id} run={standing} snapshot={snapshot} />
      {intake ? (
        <IntakeReview intake={intake} isBusy={isBusy} key={intake.id} outcome={outcome} run={standing} />
      ) : (
        <LdEmpty>{NONE_OPEN}</LdEmpty>
      )}
    </>
  );
}

function Answer({ outcome: { run, ...outcome } }: { outcome: ShownOutcome }) {
  const page = useFormPage();
  const view = useRef<View>(null);
  return (
    <View ref={view}>
      <LdOutcome {...outcome} onShown={() => view.current && page?.reveal(view.current)} />
    </View>
  );
}
