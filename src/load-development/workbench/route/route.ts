import { isRecord } from '../../../shared/stored-values';
import type { DevelopmentAiAuditSuggestion, DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentPlan, DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';

const LOAD_DEVELOPMENT_VIEWS = [
  'scope',
  'workspace',
  'templates',
  'plan',
  'run',
  'analysis',
  'next_decision',
  'audit',
  'exports',
  'offline_targets',
] as const;

export type LoadDevelopmentView = (typeof LOAD_DEVELOPMENT_VIEWS)[number];

/** The place that each one belongs to: there leads the way back. */
export const ABOVE: Readonly<Record<LoadDevelopmentView, LoadDevelopmentView | null>> = {
  scope: null,
  workspace: 'scope',
  templates: 'workspace',
  plan: 'workspace',
  run: 'plan',
  analysis: 'plan',
  next_decision: 'analysis',
  audit: 'analysis',
  exports: 'run',
  offline_targets: 'plan',
};

const IDS = ['rifleProjectileProfileId', 'planId', 'revisionId', 'branchId', 'runId', 'stepId'] as const;

/** Where the owner is at the workbench: what is shown, and which records it concerns. */
export type LoadDevelopmentRoute = { readonly view: LoadDevelopmentView } & {
  readonly [Id in (typeof IDS)[number]]?: string;
};

/** Where everybody begins: the choice of a rifle and a projectile. */
export const SCOPE_ROUTE: LoadDevelopmentRoute = { view: 'scope' };

const LONGEST_ID = 160;

/** A route as it was stored; null when any of it can't be trusted. Other members are left out. */
export function parseLoadDevelopmentRouteState(text: string | null): LoadDevelopmentRoute | null {
  let stored: unknown;
  try {
    stored = JSON.parse(text ?? '');
  } catch {
    return null;
  }
  if (!isRecord(stored)) return null;
  const view = LOAD_DEVELOPMENT_VIEWS.find((each) => each === stored.view);
  const ids = IDS.filter((name) => stored[name] !== undefined).map((name) => [name, stored[name]] as const);
  const isSound = (id: unknown) => typeof id === 'string' && id.trim() !== '' && id.length <= LONGEST_ID;
  return view && ids.every(([, id]) => isSound(id)) ? { view, ...Object.fromEntries(ids) } : null;
}

/** The page that lists a workspace's plans. */
export const workspaceRoute = (rifleProjectileProfileId: string): LoadDevelopmentRoute => ({
  view: 'workspace',
  rifleProjectileProfileId,
});

/** The page of a revision's plan. */
export const planRoute = (revision: DevelopmentRevision): LoadDevelopmentRoute => ({
  view: 'plan',
  rifleProjectileProfileId: revision.rifleProjectileProfileId,
  planId: revision.planId,
  revisionId: revision.id,
  branchId: revision.branchId,
});

/** The page from which a revision leaves the phone; what its step's analysis found goes along. */
export const exportsRoute = (revision: DevelopmentRevision, stepId?: string): LoadDevelopmentRoute => ({
  ...planRoute(revision),
  view: 'exports',
  ...(stepId && { stepId }),
});

/** The page that prints a step's targets before there is a run. */
export const offlineTargetsRoute = (revision: DevelopmentRevision, stepId: string): LoadDevelopmentRoute => ({
  ...planRoute(revision),
  view: 'offline_targets',
  stepId,
});

/** The page where the runs of a step are analysed. */
export const analysisRoute = (revision: DevelopmentRevision, stepId: string): LoadDevelopmentRoute => ({
  ...planRoute(revision),
  view: 'analysis',
  stepId,
});

export const runRoute = (run: DevelopmentRun): LoadDevelopmentRoute => ({
  view: 'run',
  rifleProjectileProfileId: run.rifleProjectileProfileId,
  planId: run.planId,
  revisionId: run.revisionId,
  branchId: run.branchId,
  runId: run.id,
  stepId: run.stepId,
});

/** The page that prints the targets of a run. */
export const targetsRoute = (run: DevelopmentRun): LoadDevelopmentRoute => ({
  ...runRoute(run),
  view: 'exports',
});

/** Where an AI's suggestion is looked at: a draft for the owner, nothing more. */
export function developmentAiSuggestionDraftRoute({
  suggestion,
  profileId,
  plan,
  revision,
  analysis,
  runs,
}: {
  suggestion: DevelopmentAiAuditSuggestion;
  profileId: string;
  plan: DevelopmentPlan;
  revision: DevelopmentRevision;
  analysis: DevelopmentAnalysis;
  runs: readonly DevelopmentRun[];
}): LoadDevelopmentRoute {
  const { id: revisionId, branchId } = revision;
  const inPlan = { rifleProjectileProfileId: profileId, planId: plan.id, revisionId, branchId };
  const place = { ...inPlan, stepId: analysis.stepId };
  const run = runs.find(({ id }) => analysis.selectedRunIds.includes(id));
  return run && suggestion.action === 'review_exclusions'
    ? { view: 'run', ...place, runId: run.id }
    : { view: 'plan', ...place };
}
