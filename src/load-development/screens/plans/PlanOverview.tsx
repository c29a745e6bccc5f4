/*
 * Shows one plan as its open revision has it: status, title, number and reason of change, then a
 * card for each step with its points, shots and instructions. What is shown comes in through
 * `place`; what is done goes out through the workbench, and the questions before hiding or showing
 * go through the platform's dialogs. Hiding leads back to the workspace, while showing stays here.
 * A notice about the server stands between the steps and that button as long as the profile has no
 * canonical scope.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isDevelopmentPlanHidden } from '../../model/plans/visibility';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { developmentQuantityLabel } from '../../model/values/quantity';
import { spaced } from '../../model/values/words';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { HIDE, SHOW } from '../workspaces/plan-questions';

const HIDDEN =
  'THIS PLAN IS HIDDEN FROM THE NORMAL WORKSPACE LIST. You are viewing its original retained record; its status, revisions, runs, results, photos, linked targets and QR routes are unchanged.';

/** What a plan's open revision tests. */
export function PlanOverview({ place: { profile, plan, revision } }: PlaceProps) {
  const { do: bench, goTo } = useWorkbench();
  const { dialogs } = useCore().platform;
  const isLocked = useIsLocked();
  // The hooks stand above this return because React needs them called in the same order on each
  // render, also while the place is still incomplete.
  if (!profile || !plan || !revision) return null;
  const home = { view: 'workspace', rifleProjectileProfileId: profile.id } as const;
  const isHidden = isDevelopmentPlanHidden(plan);

  // Handed to `ask` as what follows the question. The page is left only if `hidePlan` resolves to
  // something truthy; otherwise the plan stays open. The `!` is needed since TypeScript doesn't
  // carry the check above into a hoisted function.
  async function hide() {
    if (await bench.hidePlan(plan!)) goTo(home);
  }

  // Shots are summed over a step's points: two points with 3 and 5 planned shots read “2 points ·
  // 8 shots”, and a step without points reads 0 of both.
  return (
    <>
      {isHidden && <LdNotice warning>{HIDDEN}</LdNotice>}
      <LdButton compact label="← WORKSPACE" onPress={() => goTo(home)} />
      <LdSection eyebrow={`PLAN · ${spaced(plan.status).toUpperCase()}`} title={revision.title}>
        <Text style={common.muted}>{`Revision ${revision.revisionNumber} · ${revision.changeReason}`}</Text>
        {revision.steps.map(({ id, name, testPoints, instructions }, i) => (
          <LdCard key={id}>
            <Text style={common.subheading}>{`${i + 1}. ${name}`}</Text>
            <Text style={common.muted}>
              {`${testPoints.length} points · ${testPoints.reduce((sum, { shotsPlanned }) => sum + shotsPlanned, 0)} shots`}
            </Text>
            <Text style={common.text}>
              {testPoints.map(({ label, quantity }) => developmentQuantityLabel(quantity, label)).join(' · ')}
            </Text>
            <Text style={common.muted}>{instructions}</Text>
          </LdCard>
        ))}
        <ServerConnection profile={profile} />
        {isHidden ? (
          <LdButton
            disabled={isLocked}
            label="SHOW PLAN IN WORKSPACE"
            onPress={() => ask(dialogs, SHOW, () => bench.showPlan(plan))}
          />
        ) : (
          <LdButton danger disabled={isLocked} label="HIDE PLAN" onPress={() => ask(dialogs, HIDE, hide)} />
        )}
      </LdSection>
    </>
  );
}

/** A run needs the server's ids: whoever plans at home should hear of that there, not on the range. */
function ServerConnection({ profile: { id, canonicalScope } }: { profile: RifleProjectileProfile }) {
  const { scopes } = useBench();
  // Problems are kept by profile id, so what went wrong for another profile isn't told here.
  const problem = useStore(scopes, (problems) => problems[id]);
  // `busy` isn't kept by profile: any value but null disables the button.
  const isBusy = useStore(scopes.busy) !== null;
  // A known scope outweighs a problem that may still be stored for this profile.
  if (canonicalScope) return null;
  return (
    <>
      <LdNotice warning>
        {problem ??
          'Runs can begin once this workspace has met the server. Connect this phone while you have reception; everything else works without.'}
      </LdNotice>
      <LdButton disabled={isBusy} label={isBusy ? 'CONNECTING…' : 'RETRY'} onPress={scopes.reconcile} />
    </>
  );
}
