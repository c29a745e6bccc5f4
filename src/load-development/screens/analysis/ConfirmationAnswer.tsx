/*
 * Answers in a few lines whether the chosen load held, for steps whose kind confirms an earlier
 * choice. It collects the analysed runs, the rule, the measured points and the earlier choice,
 * leaves the judgment to confirmationAnswer, and prints each line in the user's units.
 */
import { Text } from 'react-native';
import { useDocument } from '../../../core/core-context';
import { inScopeUnit } from '../../../shared/units';
import { onTargetInChosenUnits } from '../../../shared/units-in-text';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { countedTogether } from '../../model/analysis/counted-together';
import { toldPoints } from '../../model/analysis/told-velocities';
import { CONFIRMING_KINDS } from '../../model/records/plan-types';
import type { Places } from '../../workbench/place';
import { chosenBefore } from '../../workflow/chosen-rounds';
import { confirmationAnswer } from '../../workflow/confirmation-answer';
import { ruleByNow } from '../../workflow/counting-runs';
import { useChosenUnits } from '../chosen-units';

/** Whether what was chosen has held, in a few words before all figures. */
export function ConfirmationAnswer({ place }: { place: Places['step'] }) {
  const { revision, step, analysis, snapshot } = place;
  const { id: rifleId } = place.profile.rifle;
  // The rifle is looked up in the document by its id, so the units follow the record as it is
  // there. It may be undefined if no rifle has that id.
  const rifle = useDocument(({ rifles }) => rifles.find(({ id }) => id === rifleId));
  const units = inScopeUnit(useChosenUnits(), rifle);
  // This return has to stay below the hooks, which must run in the same order on each render.
  if (!analysis || !CONFIRMING_KINDS.includes(step.kind)) return null;
  // The rule found for the step by now comes first, and the one stored in the step fills in when
  // there is none. The runs are narrowed to those of the analysis before countedTogether sees
  // them, so a run shot later doesn't alter the answer.
  const answer = confirmationAnswer({
    revision,
    step,
    rule: ruleByNow(revision, step.id, snapshot) ?? step.analysisRule,
    runs: countedTogether(
      snapshot.runs.filter(({ id }) => analysis.selectedRunIds.includes(id)),
      snapshot,
    ).runs,
    points: toldPoints(analysis, snapshot.runs, snapshot.dispositions),
    chosenAt: (testPointId) => chosenBefore(snapshot, place, testPointId),
  });
  return (
    <LdCard>
      {answer.map((line) => (
        <Text key={line} style={common.text}>
          {onTargetInChosenUnits(line, units)}
        </Text>
      ))}
    </LdCard>
  );
}
