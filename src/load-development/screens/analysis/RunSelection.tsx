/*
 * Lets the owner choose which runs of a step are pooled and starts the analysis of them. The
 * choice lives in a hook that starts over whenever the step, the analysis or the list of runs
 * changes. From the chosen ids the component works out whether the runs may be pooled, which newer
 * runs the analysis has not counted, and whether all is settled. A settled page folds the choice
 * away; otherwise it stands open under the warnings.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { withChosenUnits } from '../../../shared/units-in-text';
import { spaced } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { runsCountedIn } from '../../model/analysis/counted-in';
import { uncountedRuns } from '../../model/analysis/currency';
import { areCompatible, differencesBetween } from '../../model/analysis/input';
import { isGivenUp, runsShot } from '../../model/analysis/run-evidence';
import type { DevelopmentDisposition } from '../../model/records/evidence-types';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { useChosenUnits } from '../chosen-units';
import { Fold } from '../Fold';

const LIMITS =
  'The deterministic engine identifies candidate patterns only. It cannot measure chamber pressure, certify a safe charge, or prove a node. Small samples are explicitly labelled exploratory.';

const STALE =
  'Results, dispositions, the plan’s rule, the barrel or a powder lot changed after this analysis. Regenerate it before exporting interpreted metrics or requesting an AI audit.';

const INCOMPATIBLE =
  'Selected runs are not compatible for automatic pooling. Choose a matching subset or compare their separate analyses.';

const CORRECT = 'Correct what is wrong or missing at the top of a run’s results.';

/**
 * Counts 1 as "1 newer run is" and 3 as "3 newer runs are". Where differences are known they are
 * given as the reason; an empty text leads to the plain request to select and recalculate.
 */
const uncountedNote = (count: number, differences: string) =>
  `${count} newer run${count === 1 ? ' is' : 's are'} not counted yet. ${
    differences
      ? `The runs were shot otherwise, as far as they say: ${differences} ${CORRECT}`
      : 'Select what belongs to this test, then recalculate.'
  }`;

/** A repeat is mostly called one already. */
const nameOf = (label: string, kind: string): string => (label.includes(kind) ? label : `${label} · ${kind}`);

interface RunSelectionProps {
  step: DevelopmentStep;
  /** Those of the step. */
  runs: readonly DevelopmentRun[];
  dispositions: readonly DevelopmentDisposition[];
  analysis: DevelopmentAnalysis | null;
  analysisStale: boolean;
  disabled: boolean;
  onGenerate: (runIds: readonly string[]) => void;
}

/** The runs to be counted together, and the button that does it. Once that is done, the page belongs to what they show. */
export function RunSelection({
  step,
  runs,
  analysis,
  analysisStale,
  disabled,
  dispositions,
  onGenerate,
}: RunSelectionProps) {
  const { selectedIds, toggle } = useSelectedRuns(step, runs, analysis, dispositions);
  // Ids are looked up among the runs at hand, so one that an analysis names but the list lacks
  // adds nothing to the count in the heading or to the check below.
  const selected = runs.filter(({ id }) => selectedIds.includes(id));
  // Whether the runs can be pooled is asked of what this keeps of the selection, not of the whole
  // selection.
  const shot = runsShot(selected, dispositions);
  const isCompatible = areCompatible(shot);
  const units = useChosenUnits();
  const refusal = `${INCOMPATIBLE} ${withChosenUnits(differencesBetween(shot), units)} ${CORRECT}`;
  // With no analysis there is nothing a run could be newer than, so the list is empty.
  const uncounted = analysis ? uncountedRuns(analysis, { runs, dispositions }) : [];
  // The uncounted runs are set beside the selected ones, so that the note can say how they differ
  // even while they are not selected.
  const differences = withChosenUnits(differencesBetween([...shot, ...uncounted]), units);
  // Three things have to hold: there is an analysis, it is not stale, and no run is waiting to be
  // counted. If one fails, the choice opens again, since the owner then has something to do there.
  const isSettled = analysis !== null && !analysisStale && uncounted.length === 0;
  const counted = isSettled ? runsCountedIn(analysis, runs, dispositions) : [];
  // Built once and placed either inside the fold or in the open, so both cases offer the same
  // chips and the same button. The button stays off with nothing selected or with runs that cannot
  // be pooled.
  const choice = (
    <>
      <Text style={common.text}>
        Select the executions to pool. The engine refuses mixed frozen configurations, distances, muzzle
        devices, or bore states instead of combining them silently.
      </Text>
      <View style={common.row}>
        {runs.map(({ id, label, executionKind }) => (
          <LdChip
            disabled={disabled}
            key={id}
            label={nameOf(label, spaced(executionKind))}
            onPress={() => toggle(id)}
            selected={selectedIds.includes(id)}
          />
        ))}
      </View>
      {!isCompatible && <LdNotice warning>{refusal}</LdNotice>}
      <LdButton
        disabled={disabled || selected.length === 0 || !isCompatible}
        label={analysis ? 'RECALCULATE FROM SELECTED EVIDENCE' : 'GENERATE DETERMINISTIC ANALYSIS'}
        onPress={() => onGenerate(selectedIds)}
        primary
      />
    </>
  );
  return (
    <LdSection
      eyebrow={`${selected.length} RUN${selected.length === 1 ? '' : 'S'} SELECTED`}
      title={`${step.name} analysis`}
    >
      {uncounted.length > 0 && <LdNotice warning>{uncountedNote(uncounted.length, differences)}</LdNotice>}
      <LdNotice warning>{LIMITS}</LdNotice>
      {analysisStale && <LdNotice warning>{STALE}</LdNotice>}
      {isSettled ? (
        <Fold summary={counted.map(({ label }) => label).join(' · ') || 'None'} title="RUNS COUNTED">
          {choice}
        </Fold>
      ) : (
        choice
      )}
    </LdSection>
  );
}

/** Begins with what was analysed, or with every run that nobody has given up, and again whenever that is another one. */
function useSelectedRuns(
  step: DevelopmentStep,
  runs: readonly DevelopmentRun[],
  analysis: DevelopmentAnalysis | null,
  dispositions: readonly DevelopmentDisposition[],
) {
  // Used as the starting choice while there is no analysis; after that, the runs it was made from
  // take precedence.
  const meant = runs.filter((run) => !isGivenUp(run, dispositions)).map(({ id }) => id);
  const runIds = runs.map(({ id }) => id);
  // Tells one situation from another. Step s1 with analysis a1 and runs r1 and r2 gives
  // "s1,a1,r1,r2"; a new run r3 makes it longer, and the choice made by hand is dropped for the
  // initial one.
  const subject = [step.id, analysis?.id, ...runIds].join();
  const initial = { subject, ids: analysis?.selectedRunIds ?? meant };
  const [selection, setSelection] = useState(initial);
  // A selection made for another subject is passed over in this very render, so outdated ids are
  // never shown.
  const current = selection.subject === subject ? selection : initial;
  // Setting state while rendering makes React render again at once. The condition ends it there,
  // because the stored subject then matches.
  if (current !== selection) setSelection(current);
  const { ids } = current;
  return {
    selectedIds: ids,
    toggle(runId: string) {
      // Taking the id out first shows whether it was in. From r1 and r2, toggling r2 leaves a
      // shorter list, which is kept; toggling r3 leaves the length at two, so r3 is added at the
      // end.
      const others = ids.filter((id) => id !== runId);
      setSelection({ subject, ids: others.length < ids.length ? others : [...ids, runId] });
    },
  };
}
