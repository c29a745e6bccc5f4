import { Text, View } from 'react-native';
import { errorText } from '../../../shared/error-text';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { assertRevisionExecutable } from '../../model/plans/executable';
import { spaced } from '../../model/values/words';
import { runRoute } from '../../workbench/route';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import type { PlanPlace } from './PlanForm';
import { usePlanEditor } from './plan-context';

/** Why no run can begin from what is saved; empty when one can. */
function runBlocker({ profile, plan, revision, acknowledgement }: PlanPlace, isPending: boolean): string {
  if (isPending) {
    return 'Commit the saved local draft as a new immutable revision before creating targets; the current targets remain pinned to the older revision.';
  }
  if (plan.status === 'abandoned') return 'This plan is abandoned and cannot create new ammunition work.';
  if (plan.activeRevisionId !== revision.id) {
    return "Open the plan's CURRENT revision before creating ammunition work; historical revisions remain immutable.";
  }
  try {
    assertRevisionExecutable(revision, acknowledgement);
  } catch (error) {
    return errorText(error, 'This revision can’t be loaded yet.');
  }
  return profile?.canonicalScope
    ? ''
    : 'Connected Workspace reconciliation for this verified account is required before creating ammunition work.';
}

/** What is loaded and shot of the saved revision, and the way to the next run. */
export function RunsByStep({ place }: { place: PlanPlace }) {
  const { do: bench } = useWorkbench();
  const { planEditors } = useBench();
  const editor = usePlanEditor();
  const isLocked = useIsLocked();
  const { revision, snapshot } = place;
  const blocker = runBlocker(place, editor.isPending());
  return (
    <LdSection eyebrow="RUN, REPEAT, OR ANALYSE" title="Executions by step">
      {blocker !== '' && <LdNotice warning>{blocker}</LdNotice>}
      {revision.steps.map(({ id, order, name, testPoints, firingOrder }) => (
        <LdCard key={id}>
          <Text style={common.subheading}>{`${order + 1}. ${name}`}</Text>
          <Text style={common.muted}>
            {`${testPoints.length} points · ${testPoints.reduce((sum, { shotsPlanned }) => sum + shotsPlanned, 0)} planned rounds · ${spaced(firingOrder)}`}
          </Text>
          <LdButton
            disabled={isLocked || blocker !== ''}
            label="NEW LINKED RUN"
            onPress={() => void bench.createRun(id)}
          />
          {snapshot.runs
            .filter((run) => run.revisionId === revision.id && run.stepId === id)
            .map((run) => (
              <View key={run.id} style={{ gap: 6 }}>
                <Text style={common.text}>{run.label}</Text>
                <Text style={common.muted}>
                  {`${run.status.toUpperCase()} · ${spaced(run.executionKind).toUpperCase()} · execution ${run.repeatNumber}`}
                </Text>
                <LdButton compact label="OPEN" onPress={() => planEditors.leaveFor(runRoute(run))} />
              </View>
            ))}
        </LdCard>
      ))}
    </LdSection>
  );
}
