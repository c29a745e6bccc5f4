import type { ComponentType } from 'react';
import { useMemo } from 'react';
import { placeAt } from '../workbench/place';
import { useWorkbenchState } from './bench-context';
import { Notices } from './Notices';
import type { PlaceProps } from './place-props';
import { PlanOverview } from './plans/PlanOverview';
import { ScopeBar } from './ScopeBar';
import { ScopePicker } from './workspaces/ScopePicker';
import { TemplateLibrary } from './workspaces/TemplateLibrary';
import { WorkspaceHome } from './workspaces/WorkspaceHome';

/** What is shown where: the first line that fits. */
const SCREENS: readonly [fits: (place: PlaceProps['place']) => boolean, Screen: ComponentType<PlaceProps>][] =
  [
    [({ route, profile }) => route.view === 'scope' || !profile, ScopePicker],
    [({ route }) => route.view === 'templates', TemplateLibrary],
    [({ route, plan, revision }) => route.view === 'workspace' || !plan || !revision, WorkspaceHome],
    [() => true, PlanOverview],
  ];

/** The workbench once it is open: where the owner is, what there is to know, and what can be done there. */
export function WorkbenchPage() {
  const route = useWorkbenchState((state) => state.route);
  const snapshot = useWorkbenchState((state) => state.snapshot);
  const place = useMemo(() => placeAt(route, snapshot), [route, snapshot]);
  const [, Screen] = SCREENS.find(([fits]) => fits(place))!;
  return (
    <>
      {place.profile && route.view !== 'scope' && <ScopeBar profile={place.profile} />}
      <Notices />
      <Screen place={place} />
    </>
  );
}
