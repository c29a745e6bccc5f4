import { compareText } from '../../../shared/text-order';
import { runsCountedIn } from '../../model/analysis/counted-in';
import type { ChargeWarnings } from '../../model/plans/round-charge';
import type { DevelopmentDisposition } from '../../model/records/evidence-types';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  RifleProjectileProfile,
} from '../../model/records/plan-types';
import type { RevisionScope } from '../../model/records/record-scopes';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { DevelopmentQuantity } from '../../model/values/quantity';
import { type PointNames, pointNames } from '../../run-editor/points';

/** What the documents of one revision are made of. */
export interface RevisionRecords {
  profile: RifleProjectileProfile;
  plan: DevelopmentPlan;
  revision: DevelopmentRevision;
  /** Those that planned one of its tests, too: what was shot there counts here. */
  others?: readonly DevelopmentRevision[];
  /** Runs of further revisions may be among them, and are left out. */
  runs: readonly DevelopmentRun[];
  dispositions: readonly DevelopmentDisposition[];
  /** Of each step the one that still holds, in their order. */
  analyses: readonly DevelopmentAnalysis[];
  /** Where there are any. */
  warnings?: ChargeWarnings;
  /** What was noted of the rounds of each run, where there is any. */
  roundNotes?: Readonly<Record<string, ChargeWarnings>>;
  /** What was written of each test point and its charge whenever that was loaded, where there is any. */
  remarks?: Readonly<Record<string, readonly string[]>>;
  /** What is published by now for the powders of which the revision says more, where there are any. */
  lowerMaxima?: Readonly<Record<string, DevelopmentQuantity>>;
}

/** What is said of a record that belongs elsewhere. */
export interface ScopeRefusals {
  inputs: string;
  run: string;
  analysis: string;
}

type Revisions = Pick<RevisionRecords, 'revision' | 'others'>;

export const revisionsIn = ({ revision, others = [] }: Revisions) => [revision, ...others];

/** The revision by which a run was shot, or an analysis made. */
export const plannedBy = (revisions: Revisions, { revisionId }: { revisionId: string }) =>
  revisionsIn(revisions).find(({ id }) => id === revisionId) ?? revisions.revision;

/** What the rounds of all these revisions are called; the first one's names count. */
export const namesIn = (revisions: Revisions, warnings?: ChargeWarnings): PointNames =>
  new Map(
    revisionsIn(revisions)
      .reverse()
      .flatMap((revision) => [...pointNames(revision, warnings)]),
  );

/** Whether a run belongs to what an analysis has judged. */
export const isOfTest = (run: DevelopmentRun, { revisionId, stepId }: DevelopmentAnalysis): boolean =>
  run.revisionId === revisionId && run.stepId === stepId;

/** Whether the analysis of its test passes a run over: then nothing that was found is of that run. */
export function isPassedOver(
  run: DevelopmentRun,
  { analyses, dispositions }: Pick<RevisionRecords, 'analyses' | 'dispositions'>,
): boolean {
  const analysis = analyses.find((each) => isOfTest(run, each));
  return analysis !== undefined && runsCountedIn(analysis, [run], dispositions).length === 0;
}

/** The runs that count for the revision. Fails when anything that would stand beside them belongs elsewhere. */
export function requireRunsOfRevision(records: RevisionRecords, refusals: ScopeRefusals): DevelopmentRun[] {
  const { profile, plan, dispositions, analyses } = records;
  const workspace = { accountId: profile.accountId, rifleProjectileProfileId: profile.id };
  const inPlan = { ...workspace, planId: plan.id };
  const revisions = revisionsIn(records);
  const isCounted = ({ revisionId }: { revisionId: string }) => revisions.some(({ id }) => id === revisionId);
  const runs = records.runs.filter(isCounted);
  const ofPlan = dispositions.filter(({ planId }) => planId === plan.id);
  const checks: [isWithin: boolean, refusal: string][] = [
    [isWithin(workspace, plan) && revisions.every((each) => isWithin(inPlan, each)), refusals.inputs],
    [runs.every((run) => isWithin(inPlan, run)), refusals.run],
    [ofPlan.every((disposition) => isWithin(workspace, disposition)), refusals.inputs],
    [analyses.every((each) => isCounted(each) && isWithin(inPlan, each)), refusals.analysis],
  ];
  const refusal = checks.find(([isFulfilled]) => !isFulfilled)?.[1];
  if (refusal) throw new Error(refusal);
  return runs;
}

const isWithin = (scope: Partial<RevisionScope>, record: Partial<RevisionScope>): boolean =>
  (Object.keys(scope) as (keyof RevisionScope)[]).every((member) => record[member] === scope[member]);

/** The order of every table, whatever order the records came in. */
export const inOrderOfMaking = <Item extends { createdAt: string; id: string }>(
  items: readonly Item[],
): Item[] => [...items].sort((a, b) => compareText(a.createdAt, b.createdAt) || compareText(a.id, b.id));
