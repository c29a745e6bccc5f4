/*
 * Gathers the plans of one workspace from the snapshot and hands them to the lists, with ways to
 * the templates and to another scope. The form for a new plan is keyed by the workspace, so
 * nothing begun in it is carried over to another one.
 */
import { Text, View } from 'react-native';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { SCOPE_ROUTE } from '../../workbench/route/route';
import { useWorkbench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { NewPlan } from './NewPlan';
import { PlanLists } from './PlanLists';

/** All plans for one rifle and projectile, and the way to another. */
export function WorkspaceHome({ place: { profile, snapshot } }: PlaceProps<'workspace'>) {
  const { goTo } = useWorkbench();
  const { id, name, rifle } = profile;
  // Goes by the workspace alone, whatever a plan's status. The new plan counts as the first only
  // when this comes out empty.
  const plans = snapshot.plans.filter((plan) => plan.rifleProjectileProfileId === id);
  return (
    <>
      <LdSection eyebrow="WORKSPACE" title="Development plans">
        <Text style={common.muted}>{`${name} · ${rifle.name}`}</Text>
        <View style={common.row}>
          <LdButton
            label="TEMPLATE LIBRARY"
            onPress={() => goTo({ view: 'templates', rifleProjectileProfileId: id })}
          />
          <LdButton label="CHANGE SCOPE" onPress={() => goTo(SCOPE_ROUTE)} />
        </View>
      </LdSection>
      <PlanLists plans={plans} />
      <NewPlan isFirst={plans.length === 0} key={id} profileId={id} templates={snapshot.templates} />
    </>
  );
}
