/*
 * Warns on the step's page when runs that went into the analysis have results in doubt, and names
 * them so the owner knows where to answer. The names are worked out again when the step, the
 * analysis or the snapshot changes.
 */
import { useMemo } from 'react';
import { listed } from '../../../shared/words';
import { LdNotice } from '../../../ui/strong/panels';
import { areResultsInDoubt } from '../../run-editor/results-in-doubt';
import type { Places } from '../../workbench/place';
import { runsByName } from '../../workflow/run-names';

const inDoubtText = (names: readonly string[]) =>
  `Some shots may count twice here, or at the wrong test point. Say what is right in the results of ${listed(names)}.`;

/** Says which of the analysed runs have results that its owner was asked about there. */
export function ResultsInDoubt({ place }: { place: Places['step'] }) {
  const { step, analysis, snapshot } = place;
  const names = useMemo(() => {
    // Without an analysis the test is undefined for each run, so none is kept and no notice
    // appears.
    const analysed = snapshot.runs.filter(({ id }) => analysis?.selectedRunIds.includes(id));
    const inDoubt = analysed.filter((run) => areResultsInDoubt({ run, step, snapshot }));
    return runsByName(inDoubt, snapshot).map(({ label }) => `“${label}”`);
  }, [step, analysis, snapshot]);
  return names.length > 0 ? <LdNotice warning>{inDoubtText(names)}</LdNotice> : null;
}
