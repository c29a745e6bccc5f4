import { Text, View } from 'react-native';
import { compareText } from '../../../shared/text-order';
import { counted } from '../../../shared/words';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { holdsResult, holdsResults } from '../../model/analysis/run-evidence';
import { runWithout, takenBackShots } from '../../model/evidence/taken-back';
import { powdersOfStep } from '../../model/plans/plan-powders';
import { powderText } from '../../model/plans/powder';
import { revisionName } from '../../model/plans/revision-words';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { Places } from '../../workbench/place';
import { runRoute } from '../../workbench/route/route';
import { useBench } from '../bench-context';
import { Fold } from '../Fold';

interface EarlierResultsProps {
  place: Places['plan'];
  onOpen?: () => void;
  startsOpen?: boolean;
  /** What somebody has to know who looked for them elsewhere. */
  note?: string;
}

/** What was shot before the plan was changed: it stays with the revision that planned it, and is looked for here. */
export function EarlierResults({ place, onOpen, startsOpen, note }: EarlierResultsProps) {
  const { plan, revision, snapshot } = place;
  const { planEditors } = useBench();
  const takenBack = takenBackShots(snapshot.dispositions);
  const runs = snapshot.runs
    .map((run) => runWithout(run, takenBack))
    .filter((run) => run.planId === plan.id && run.revisionId !== revision.id && holdsResults(run))
    .sort((a, b) => compareText(b.createdAt, a.createdAt));
  if (runs.length === 0) return null;
  const plannedFor = ({ revisionId }: DevelopmentRun) =>
    snapshot.revisions.find(({ id }) => id === revisionId);
  const powderOf = (run: DevelopmentRun) => {
    const planned = plannedFor(run);
    return planned ? powdersOfStep(planned, run.stepId) : '';
  };
  // Runs of a step share a name: where the plan has changed its powder, that tells them apart.
  const hasOtherPowder = new Set([powderText(revision.fixedRecipe), ...runs.map(powderOf)]).size > 1;
  const aboutRun = (run: DevelopmentRun) => {
    const planned = plannedFor(run);
    return [
      hasOtherPowder && powderOf(run),
      planned ? revisionName(planned, revision) : 'another revision',
      `${counted(run.results.filter(holdsResult).length, 'point')} shot`,
    ]
      .filter(Boolean)
      .join(' · ');
  };
  return (
    <Fold
      startsOpen={startsOpen}
      summary="Shot as the plan was then"
      title={`RESULTS OF OTHER REVISIONS · ${runs.length}`}
    >
      {note && <Text style={common.text}>{note}</Text>}
      <FewAtFirst few={4} items={runs}>
        {(run) => (
          <View key={run.id} style={[common.row, { alignItems: 'center' }]}>
            <View style={{ flex: 1 }}>
              <Text style={common.text}>{run.label}</Text>
              <Text style={common.muted}>{aboutRun(run)}</Text>
            </View>
            <LdButton
              compact
              label="OPEN"
              onPress={() => {
                onOpen?.();
                planEditors.leaveFor(runRoute(run));
              }}
            />
          </View>
        )}
      </FewAtFirst>
    </Fold>
  );
}
