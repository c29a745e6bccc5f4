/*
 * Draws the fold with a run's label, status, measured conditions, bore state and notes, and sums
 * the run up in one line on its head. The inputs work on the run editor's fields, whereas the
 * summary is built from the saved run in the place, less its taken-back shots, so typed text
 * reaches it after a save.
 */
import { useMemo } from 'react';
import { withChosenUnits } from '../../../shared/units-in-text';
import { inWords } from '../../../shared/words';
import { FormInput } from '../../../ui/form/FormInput';
import { QuietLine } from '../../../ui/QuietLine';
import { holdsResults, stateOf } from '../../model/analysis/run-evidence';
import { runWithout, takenBackShots } from '../../model/evidence/taken-back';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { type EditorField, ofRun } from '../../run-editor/fields';
import { RUN_DETAILS } from '../../run-editor/run-fields';
import { shownShotTime } from '../../run-editor/run-times';
import type { Places } from '../../workbench/place';
import { useChosenUnits } from '../chosen-units';
import { FieldPairs } from '../FieldPairs';
import { FormFold } from '../FormFold';
import { useRunName } from './run-context';

const INDEPENDENT =
  'This execution is independent. Repeat it as many times as needed, leave it partial, stop it, or record no results. Imported and manual evidence can be added later.';

/**
 * Made once for the module, so each input gets the same field object at every drawing.
 */
const LABEL = ofRun(RUN_DETAILS.label);
const STATUS = ofRun(RUN_DETAILS.status);
const MEASURED = RUN_DETAILS.measured.map(ofRun);
const BORE_STATE = ofRun(RUN_DETAILS.boreState);
const NOTES = ofRun(RUN_DETAILS.notes);

/** Results say more than what was chosen before them. */
const statusOf = (step: DevelopmentStep, known: Parameters<typeof stateOf>[2]): EditorField => ({
  ...STATUS,
  // Whether the draft has an entry decides, not what the entry says, so a status that somebody
  // typed or emptied stands. Without an entry the state is derived from the run, and 'shot' is
  // turned into 'partial': a run in that state therefore reads 'partial' until somebody chooses
  // otherwise.
  load(content) {
    const state = stateOf(content.run, step, known);
    return STATUS.key in content.draft.entries ? STATUS.load(content) : state === 'shot' ? 'partial' : state;
  },
});

/** When, where and by whom: asked once, and out of the way while somebody shoots. */
export function RunDetails({ place, step }: { place: Places['run']; step: DevelopmentStep }) {
  // Taken out one by one so that the status field below is rebuilt for these two lists and not for
  // every new snapshot.
  const { dispositions, developmentBatches } = place.snapshot;
  // Taken-back shots go first, or a run whose sole shot was withdrawn would still be summed up as
  // one that has results.
  const run = runWithout(place.run, takenBackShots(dispositions));
  const units = useChosenUnits();
  const status = useMemo(
    () => statusOf(step, { dispositions, developmentBatches }),
    [step, dispositions, developmentBatches],
  );
  const { distanceM, repeatNumber } = run;
  // Reports tell both, and nobody looks for their fields in here.
  const isShot = holdsResults(run, dispositions);
  // A missing date or distance is mentioned once the run holds results. Before that the entry is
  // falsy and drops out of the joined line: run 2 without results, date or distance shows just its
  // number, step name and state. A distance of 0 is treated like none.
  const conditions = [
    `RUN ${repeatNumber} · ${step.name.toUpperCase()}`,
    inWords(stateOf(run, step, place.snapshot)),
    shownShotTime(run) || (isShot && 'date not entered'),
    distanceM ? withChosenUnits(`${distanceM} m`, units) : isShot && 'distance not entered',
  ];
  return (
    <FormFold
      holds={(key) => key in run}
      summary={conditions.filter(Boolean).join(' · ')}
      title={useRunName(step)}
    >
      <QuietLine onStrong texts={[INDEPENDENT]} />
      <FormInput field={LABEL} />
      <FormInput field={status} />
      <FieldPairs fields={MEASURED} />
      <FormInput field={BORE_STATE} />
      <FormInput field={NOTES} />
    </FormFold>
  );
}
