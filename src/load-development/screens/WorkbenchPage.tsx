/*
 * Shows the one screen that fits the current route, inside a frame shared by all of them. The
 * route's view is looked up in a table that also names the kind of place each screen needs. If
 * that place isn't open, the search climbs through ABOVE until a screen fits. The frame adds the
 * scope bar, the notices and a record boundary, takes over the back button while its pane is
 * shown, and scrolls to the top when the place changes.
 */
import { type ComponentType, useEffect, useRef } from 'react';
import { useCore } from '../../core/core-context';
import { FormPage, type FormPageHandle } from '../../ui/form/FormPage';
import { MakesRoom } from '../../ui/MakesRoom';
import { usePaneShown } from '../../ui/PersistentRecordPane';
import { RecordBoundary } from '../../ui/RecordBoundary';
import { LdButton } from '../../ui/strong/LdButton';
import { isOpen, type Place, type PlaceKind } from '../workbench/place';
import { ABOVE, type LoadDevelopmentView, workspaceRoute } from '../workbench/route/route';
import { AnalysisPage } from './analysis/AnalysisPage';
import { AiAuditPage } from './audit/AiAuditPage';
import { useBench, usePlace, useWorkbench } from './bench-context';
import { Notices } from './Notices';
import { NextDecisionPage } from './outcome/NextDecisionPage';
import type { PlaceProps } from './place-props';
import { PlanPage } from './plans/PlanPage';
import { LoadDevelopmentRunEditor } from './runs/LoadDevelopmentRunEditor';
import { ScopeBar } from './ScopeBar';
import { LinkedTargetScan } from './targets/LinkedTargetScan';
import { LoadDevelopmentExportCentre } from './targets/LoadDevelopmentExportCentre';
import { OfflinePlanTargetCentre } from './targets/OfflinePlanTargetCentre';
import { WhatTheyHold } from './WhatTheyHold';
import { WorkflowHeader } from './workflow/WorkflowHeader';
import { ScopePicker } from './workspaces/ScopePicker';
import { TemplateLibrary } from './workspaces/TemplateLibrary';
import { WorkspaceHome } from './workspaces/WorkspaceHome';

/**
 * The kind of place that must be open goes with the screen, so a screen that reads a step, for
 * instance, isn't drawn from a route that has only a plan.
 */
interface Page {
  at: PlaceKind;
  Screen: ComponentType<PlaceProps<PlaceKind>>;
}

/**
 * Here the compiler still checks that a screen's props match its kind. The cast then drops that
 * link so that screens of different kinds fit into one table, and from there on the isOpen test in
 * pageAt has to keep the two together.
 */
const page = <Kind extends PlaceKind>(at: Kind, Screen: ComponentType<PlaceProps<Kind>>): Page => ({
  at,
  Screen: Screen as Page['Screen'],
});

/** What is shown where, and what must lie open for it. */
const PAGES: Readonly<Partial<Record<LoadDevelopmentView, Page>>> = {
  scope: page('account', ScopePicker),
  workspace: page('workspace', WorkspaceHome),
  templates: page('workspace', TemplateLibrary),
  plan: page('plan', PlanPage),
  run: page('run', LoadDevelopmentRunEditor),
  analysis: page('step', AnalysisPage),
  next_decision: page('step', NextDecisionPage),
  audit: page('analysis', AiAuditPage),
  exports: page('plan', LoadDevelopmentExportCentre),
  offline_targets: page('step', OfflinePlanTargetCentre),
};

/** Without what it needs, a page leaves its place to the one above. */
function pageAt(place: Place, view: LoadDevelopmentView | null): Page {
  // A null view ends the climb, whether the route had none or ABOVE ran out, and the scope picker
  // needs no further test. A view that has no entry in PAGES climbs just like one whose place is
  // closed.
  if (!view) return PAGES.scope!;
  const own = PAGES[view];
  return own && isOpen(own.at, place) ? own : pageAt(place, ABOVE[view]);
}

/** The workbench once it is open: where the owner is, what there is to know, and what can be done there. */
export function WorkbenchPage() {
  const { backButton } = useCore().platform;
  const { goBack } = useBench().planEditors;
  const { goTo } = useWorkbench();
  const place = usePlace();
  const isShown = usePaneShown();
  // The handler is registered only while the pane is shown, so a hidden workbench doesn't catch
  // the back button. What add returns serves as the effect's cleanup.
  useEffect(() => (isShown ? backButton.add(goBack) : undefined), [isShown, backButton, goBack]);

  const scroll = useRef<FormPageHandle>(null);
  const { route, profile, plan } = place;
  // Another place begins at its top; another revision of the same plan stays where it is read.
  const spot = [route.view, route.rifleProjectileProfileId, route.planId, route.stepId, route.runId].join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the place that counts.
  useEffect(() => scroll.current?.scrollToTop(), [spot]);

  // The screen can belong to a view above the one in the route. The scope bar and the scroll
  // position still go by the route itself.
  const { Screen } = pageAt(place, route.view);
  return (
    <>
      {profile && route.view !== 'scope' && (
        <MakesRoom>
          <ScopeBar profile={profile} />
        </MakesRoom>
      )}
      <FormPage ref={scroll}>
        <RecordBoundary
          key={plan?.id}
          isDamaged={place.isDamaged}
          name={plan?.title ?? profile?.name ?? 'Load development'}
          wayOut={
            profile && (
              <LdButton label="← WORKSPACE" onPress={() => goTo(workspaceRoute(profile.id))} primary />
            )
          }
        >
          {isOpen('plan', place) && <WorkflowHeader place={place} />}
          <Notices />
          <LinkedTargetScan />
          <Screen place={place} />
        </RecordBoundary>
      </FormPage>
      <WhatTheyHold />
    </>
  );
}
