/*
 * Decides whether a snapshot read from an archive may be restored for an account and workspace,
 * and throws an Error with a readable reason if not. The cheap checks of shape and ownership run
 * around the building of an index by id, which itself refuses missing and duplicate ids. The
 * references between the records are then followed through that index: a table of links says which
 * record must exist and what it must share, and a second table holds rules that links can't
 * express.
 */
import { isRecord } from '../../../shared/stored-values';
import type { DevelopmentTestPoint } from '../../model/plan-types';
import type { DevelopmentRun } from '../../model/run-types';
import { assertProjectionOf } from '../projection-check';
import { COLLECTIONS, type Collection, type RecordIn } from '../record-kinds';
import { columnValue, keyColumn, valueAt } from '../record-rows';
import type { LoadDevelopmentSnapshot } from '../record-types';

/** Fails unless the records are one whole workspace of the account, in which everything refers to what is there. */
export function validateDevelopmentArchiveSnapshot(
  snapshot: LoadDevelopmentSnapshot,
  accountId: string,
  workspaceId: string,
): void {
  // Everything below calls array methods on the collections, so a missing one must be refused
  // first.
  if (!isRecord(snapshot) || !COLLECTIONS.every((name) => Array.isArray(snapshot[name]))) {
    throw new Error('Portable archive snapshot collections are malformed.');
  }
  // These two are taken out because they are judged by rules of their own: a profile is the
  // workspace itself, and a template may belong to no account.
  const { profiles, templates, ...others }: LoadDevelopmentSnapshot = snapshot;
  // The entries haven't been checked yet, hence the guarded id. A workspace that isn't there gives
  // undefined, which fails the comparison just as a wrong owner does.
  if (profiles.find((profile) => profile?.id === workspaceId)?.accountId !== accountId) {
    throw new Error('Archive workspace owner is missing or mismatched.');
  }
  // Ids are checked while this is built, so a duplicate id is reported before any foreign record.
  const archived = new Archived(snapshot);
  // Since ids are unique by now, passing this leaves exactly one profile.
  if (profiles.some((profile) => profile.id !== workspaceId || profile.accountId !== accountId)) {
    throw new Error('Archive contains a profile from another account or rifle/projectile workspace.');
  }
  const isForeign = (record: { accountId: string; rifleProjectileProfileId: string }) =>
    record.accountId !== accountId || record.rifleProjectileProfileId !== workspaceId;
  if (Object.values(others).some((records) => records.some(isForeign))) {
    throw new Error('Archive contains records from another account or rifle/projectile workspace.');
  }
  // A null account marks a template that isn't personal, and it passes.
  if (templates.some((template) => template.accountId !== null && template.accountId !== accountId)) {
    throw new Error('Archive contains a personal template from another account.');
  }
  if (!archived.isComplete()) {
    throw new Error('Archive contains an incomplete or cross-linked load-development record graph.');
  }
}

/** Another record that must be there, and what it must have in common with the one that names it. */
interface Link {
  /**
   * Dots lead into nested members, as in provenance.planId.
   */
  path: string;
  to: Collection;
  /**
   * Members that must be equal on both records. With planId here, a run of plan p1 can't name a
   * branch of plan p2, even though that branch exists.
   */
  common: readonly string[];
  /** Whether the record may say that there is none. */
  isOptional: boolean;
}

const link = (path: string, to: Collection, ...common: string[]): Link => ({
  path,
  to,
  common,
  isOptional: false,
});
/**
 * Only null counts as none. A member that is undefined is still looked up, finds nothing and
 * fails.
 */
const optional = (...given: Parameters<typeof link>): Link => ({ ...link(...given), isOptional: true });

const PLAN = link('planId', 'plans');
const REVISION = link('revisionId', 'revisions');
const RUN = link('runId', 'runs');
const ANALYSIS = link('analysisRunId', 'analyses');

/**
 * A kind without an entry, such as templates, has no links to check. Each link covers one step,
 * and longer chains hold because the named record is checked in its turn: an allocation agrees
 * with its batch on run and test point, and the batch agrees with its run on the revision.
 */
const LINKS: { readonly [Name in Collection]?: readonly Link[] } = {
  plans: [link('activeBranchId', 'branches', 'planId'), link('activeRevisionId', 'revisions', 'planId')],
  branches: [
    PLAN,
    optional('parentBranchId', 'branches', 'planId'),
    optional('forkedFromRevisionId', 'revisions', 'planId'),
  ],
  revisions: [
    PLAN,
    link('branchId', 'branches', 'planId'),
    optional('parentRevisionId', 'revisions', 'planId'),
  ],
  runs: [
    PLAN,
    link('revisionId', 'revisions', 'planId'),
    link('branchId', 'branches', 'planId'),
    optional('repeatOfRunId', 'runs', 'planId'),
  ],
  developmentBatches: [link('runId', 'runs', 'revisionId'), link('revisionId', 'revisions', 'planId')],
  batchAllocations: [
    link('batchId', 'developmentBatches', 'runId', 'testPointId'),
    link('runId', 'runs', 'revisionId', 'planId'),
  ],
  dispositions: [PLAN, REVISION, RUN],
  analyses: [PLAN, REVISION],
  decisions: [PLAN, REVISION, ANALYSIS],
  acceptedLoads: [
    link('provenance.planId', 'plans'),
    link('provenance.revisionId', 'revisions'),
    link('provenance.analysisRunId', 'analyses'),
    link('provenance.decisionId', 'decisions'),
  ],
  evidence: [PLAN, REVISION, RUN],
  evidenceProjections: [PLAN, REVISION, RUN],
  artifacts: [PLAN, REVISION, optional('runId', 'runs')],
  audits: [PLAN, REVISION, ANALYSIS],
};

/** What links can't say of a kind. */
const OTHER_RULES: { readonly [Name in Collection]?: (record: RecordIn<Name>, all: Archived) => boolean } = {
  // A run without results passes, but its revision and step must exist even then, because the
  // points are fetched first.
  runs: (run, all) => {
    const points = all.pointsOf(run);
    return run.results.every(({ testPointId }) => points.some(({ id }) => id === testPointId));
  },
  // The links of a record are checked before its rule, so the batch's run is known to exist here.
  developmentBatches: (batch, all) =>
    all.pointsOf(all.find('runs', batch.runId)!).some(({ id }) => id === batch.testPointId),
  analyses: ({ selectedRunIds }, all) => selectedRunIds.every((id) => all.find('runs', id)),
  // A refusal comes as a throw, which isComplete turns into false, so reaching the return means
  // that the projection fits its run.
  evidenceProjections: (projection, all) => {
    const refusals = { fingerprint: 'changed', scope: 'of another run', events: 'not of its events' };
    assertProjectionOf(all.find('runs', projection.runId), projection, refusals);
    return true;
  },
};

/** The records of an archive by their ids. */
class Archived {
  private readonly records: ReadonlyMap<Collection, ReadonlyMap<unknown, RecordIn<Collection>>>;

  constructor(snapshot: LoadDevelopmentSnapshot) {
    this.records = new Map(COLLECTIONS.map((name) => [name, byId(name, snapshot[name])]));
  }

  /**
   * The cast holds because the constructor files each record under the name of its own collection.
   * An id that nothing has gives undefined.
   */
  find<Name extends Collection>(name: Name, id: unknown): RecordIn<Name> | undefined {
    return this.records.get(name)?.get(id) as RecordIn<Name> | undefined;
  }

  /**
   * Throws when the revision or its step is missing. That is relied on: rules run inside the try
   * of isComplete, where it counts as an incomplete archive.
   */
  pointsOf(run: DevelopmentRun): readonly DevelopmentTestPoint[] {
    const { steps } = this.find('revisions', run.revisionId)!;
    return steps.find(({ id }) => id === run.stepId)!.testPoints;
  }

  /** Also false when a record isn't made as it should be. */
  isComplete(): boolean {
    try {
      return [...this.records].every(([name, records]) => {
        const rule = OTHER_RULES[name] as ((record: object, all: Archived) => boolean) | undefined;
        return [...records.values()].every(
          (record) =>
            (LINKS[name] ?? []).every((each) => this.isLinked(record, each)) && (!rule || rule(record, this)),
        );
      });
    } catch {
      return false;
    }
  }

  /**
   * True when the named record exists and agrees on all common members, or when an optional link
   * is null. The null test reads the path as a plain key, so an optional link must not use a
   * dotted path.
   */
  private isLinked(record: object, { path, to, common, isOptional }: Link): boolean {
    if (isOptional && (record as Record<string, unknown>)[path] === null) return true;
    const target = this.find(to, valueAt(record, path));
    // A plan is its own plan.
    const named = { planId: valueAt(record, 'id'), ...record };
    // The record's own planId overrides the id put before it, so the id stands in only for a plan.
    // Plan p1 may thus name a branch whose planId is p1, but not one whose planId is p2.
    return (
      target !== undefined && common.every((member) => valueAt(target, member) === valueAt(named, member))
    );
  }
}

function byId<Name extends Collection>(name: Name, records: readonly RecordIn<Name>[]) {
  const found = new Map<unknown, RecordIn<Name>>();
  for (const record of records) {
    const id = columnValue(name, record, keyColumn(name));
    // Checking before the set below matters: a Map would silently keep the later of two records
    // with one id.
    if (typeof id !== 'string' || id === '' || found.has(id)) {
      // Turns the collection's name into words: batchAllocations becomes "batch allocations".
      const label = name.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
      throw new Error(`Portable archive ${label} contains a missing or duplicate ID.`);
    }
    found.set(id, record);
  }
  return found;
}
