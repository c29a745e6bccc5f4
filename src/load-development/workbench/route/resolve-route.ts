import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { placeAt } from '../place';
import { ABOVE, type LoadDevelopmentRoute, SCOPE_ROUTE } from './route';

/** The route as far as the records still hold it: what is gone leads to the nearest place that is there. */
export function resolveLoadDevelopmentRouteForSnapshot(
  route: LoadDevelopmentRoute | null,
  snapshot: LoadDevelopmentSnapshot,
): LoadDevelopmentRoute {
  const { view, runId, stepId } = route ?? SCOPE_ROUTE;
  const { profile, plan, revision, run, step, analysis } = placeAt(route ?? SCOPE_ROUTE, snapshot);
  if (view === 'scope' || !profile) return SCOPE_ROUTE;
  const workspace = { rifleProjectileProfileId: profile.id };
  if (view === 'workspace' || view === 'templates') return { view, ...workspace };
  if (!plan || !revision) return { view: 'workspace', ...workspace };
  const inPlan = { ...workspace, planId: plan.id, revisionId: revision.id, branchId: revision.branchId };
  const toPlan = { view: 'plan', ...inPlan } as const;
  const inRun = run && { ...inPlan, runId: run.id, stepId: run.stepId };
  if (view === 'plan') return toPlan;
  if (view === 'run') return inRun ? { view, ...inRun } : toPlan;
  const inStep = stepId && step ? { ...inPlan, stepId: step.id } : null;
  if (view === 'exports') return runId && !run ? toPlan : { view, ...(inRun ?? inStep ?? inPlan) };
  if (!inStep) return toPlan;
  const here = run ? { ...inStep, runId: run.id } : inStep;
  if (view === 'audit' && !analysis) return { view: 'analysis', ...inStep };
  return { view: view === 'next_decision' && !analysis ? 'analysis' : view, ...here };
}

/** Where the way back leads; null where the workbench begins. */
export function routeAbove(
  route: LoadDevelopmentRoute,
  snapshot: LoadDevelopmentSnapshot,
): LoadDevelopmentRoute | null {
  const view = ABOVE[route.view];
  return view && resolveLoadDevelopmentRouteForSnapshot({ ...route, view }, snapshot);
}
