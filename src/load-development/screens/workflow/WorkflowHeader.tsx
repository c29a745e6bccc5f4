/*
 * Joins a plan's page to the workflow around it. The route's view and the open section of a run
 * give the stage, which goes to the strip and to the help. A press on the strip calls
 * `stages.open`, and the picker mounted below watches the same store for a question to ask. The
 * header also hides the plan or shows it again, after a check for unsaved input and a question to
 * the owner.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isDevelopmentPlanHidden } from '../../model/plans/visibility';
import type { RunSection } from '../../workbench/desks/stages';
import type { Places } from '../../workbench/place';
import { type LoadDevelopmentView, workspaceRoute } from '../../workbench/route/route';
import type { WorkflowStageId } from '../../workflow/stages';
import { useBench, useIsLocked } from '../bench-context';
import { HIDE, SHOW } from '../workspaces/plan-questions';
import { LdWorkflowStepHelp } from './LdWorkflowStepHelp';
import { MobileWorkflowProgress } from './MobileWorkflowProgress';
import { StagePicker } from './StagePicker';

/**
 * Views whose stage is fixed. `run` isn't among them because its stage depends on the section that
 * is open.
 */
const STAGE_OF_VIEW: Partial<Record<LoadDevelopmentView, WorkflowStageId>> = {
  plan: 'PLAN',
  analysis: 'ANALYSIS',
  audit: 'ANALYSIS',
  next_decision: 'NEXT_DECISION',
};

const stageShown = (view: LoadDevelopmentView, section: RunSection): WorkflowStageId => {
  if (view === 'run') return section === 'results' ? 'RESULTS' : 'AMMUNITION';
  // The table is partial, so a view added without an entry compiles and lands on TARGETS.
  return STAGE_OF_VIEW[view] ?? 'TARGETS';
};

/** Above every page of a plan: where the work stands, and the way to its other stages. */
export function WorkflowHeader({ place }: { place: Places['plan'] }) {
  const { workbench, stages, isPending } = useBench();
  const { platform, alert } = useCore();
  const isLocked = useIsLocked();
  const section = useStore(stages, (state) => state.section);
  const { plan, route } = place;
  const stage = stageShown(route.view, section);
  const isHidden = isDevelopmentPlanHidden(plan);

  /** What is put away leaves the table, too. */
  async function hide() {
    // The page is left only when hiding has succeeded; after a failure the owner stays where they
    // were. The workspace is found by the plan's profile. Showing a plan needs no such move.
    if (await workbench.do.hidePlan(plan)) workbench.goTo(workspaceRoute(plan.rifleProjectileProfileId));
  }

  function changeVisibility() {
    // Asked at the press and not while rendering: the button stays open to a press, and the owner
    // is told why nothing happened. It comes before the question, so nobody confirms a change that
    // would then be refused.
    if (isPending()) {
      alert(
        'Keep your changes',
        'Save or confirm the current editor inputs before changing plan visibility. Nothing was changed.',
      );
      return;
    }
    // The change is handed over as a callback, so it doesn't start with the press itself.
    // `isHidden` picks question and action together, in step with the button's label.
    if (isHidden) ask(platform.dialogs, SHOW, () => void workbench.do.showPlan(plan));
    else ask(platform.dialogs, HIDE, () => void hide());
  }

  return (
    <View style={{ gap: 10 }}>
      <MobileWorkflowProgress
        currentStage={stage}
        disabled={isLocked}
        onStagePress={stages.open}
        state={stages.stateAt(place)}
      />
      <View style={common.row}>
        <View style={styles.help}>
          <LdWorkflowStepHelp stage={stage} />
        </View>
        <LdButton
          compact
          danger={!isHidden}
          disabled={isLocked}
          label={isHidden ? 'SHOW PLAN IN WORKSPACE' : 'HIDE PLAN'}
          onPress={changeVisibility}
        />
      </View>
      <StagePicker place={place} />
    </View>
  );
}

/** Beside the button while it is one line; what it opens takes the whole width. */
const styles = StyleSheet.create({ help: { flexGrow: 1, flexShrink: 1 } });
