/*
 * Takes one whole plan through the restore and looks at the result from two sides. The first test
 * compares the restored records with those that the history was told from, and analyses the
 * restored run again. The second puts the cabinet into a snapshot, stores it in an empty database
 * and reads it back, so that what is derived also has to satisfy the repository.
 */
import { expect, test } from 'vitest';
import { membersOf } from '../../../shared/stored-values';
import { knownProfile, receipt, serverId, toldOf } from '../../commands/testing/history';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { createLoadDevelopmentRepository } from '../../store/repository';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../store/tables/snapshots';
import { emptyDatabase } from '../../store/testing/open-store';
import { restoreAcceptedLoads } from './accepted-loads';
import { restoredFrom } from './testing/restored';
import { wholePlan } from './testing/whole-plan';

const { run, analysis, records } = wholePlan();
/**
 * Reduces a run to its shots by test point, so that other members of the results don't count in
 * the comparison.
 */
const shotsOf = ({ results }: DevelopmentRun) =>
  results.map(({ testPointId, shots }) => [testPointId, shots]);

test('what followed from a revised plan comes back from the server’s history alone', () => {
  const cabinet = restoredFrom(toldOf(records));
  const restoredRun: DevelopmentRun = cabinet.runs.get(run.id)!;
  expect(cabinet.warnings).toEqual([]);
  expect(shotsOf(restoredRun)).toEqual(shotsOf(run));
  // Full equality, IDs and times included, as these records keep what the server was told.
  expect([...cabinet.dispositions.values()]).toEqual(records.dispositions);
  expect([...cabinet.decisions.values()]).toEqual(records.decisions);
  expect([...cabinet.batchAllocations.values()]).toEqual(records.batchAllocations);
  // Just the number is checked here. The content of restored batches is compared in the tests of
  // batches.
  expect(cabinet.batches.size).toBe(1);
  // Analysed again, it gives the same numbers.
  const { pointAnalyses } = runDevelopmentAnalysis({
    revision: cabinet.revisions.get(run.revisionId)!,
    stepId: run.stepId,
    runs: [restoredRun],
    dispositions: [...cabinet.dispositions.values()],
  });
  // Depends on both the shots and the exclusions: a lost disposition would change the curated
  // numbers even if each shot came back.
  expect(pointAnalyses).toEqual(analysis.pointAnalyses);
});

test('all of it can be stored, also a load that was accepted elsewhere', async () => {
  const told = toldOf(records);
  const cabinet = restoredFrom(told);
  const { payload } = told.find(({ type }) => type === 'accept_load_from_decision')!;
  // The accepted load is told again with another version ID and a recipe that has no record
  // snapshot.
  const recipe = { ...membersOf(payload.recipe), recordSnapshot: null };
  // Called directly on the finished cabinet, and before the snapshot below copies `acceptedLoads`
  // and `evidence` out of it.
  restoreAcceptedLoads(cabinet, [{ ...payload, recipe, loadVersionId: serverId('version') }]);
  const all = <Item>(held: ReadonlyMap<string, Item>) => [...held.values()];
  // Starts from the empty snapshot, so whatever isn't listed here stays empty.
  const snapshot: LoadDevelopmentSnapshot = {
    ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT,
    profiles: [{ ...knownProfile, canonicalScope: { ...receipt, ...receipt.scope } }],
    plans: all(cabinet.plans),
    branches: all(cabinet.branches),
    revisions: all(cabinet.revisions),
    runs: all(cabinet.runs),
    developmentBatches: all(cabinet.batches),
    batchAllocations: all(cabinet.batchAllocations),
    dispositions: all(cabinet.dispositions),
    analyses: all(cabinet.analyses),
    decisions: all(cabinet.decisions),
    acceptedLoads: all(cabinet.acceptedLoads),
    evidence: all(cabinet.evidence),
  };
  // Opened for the account of the known profile, which is the one that the snapshot contains.
  const repository = await createLoadDevelopmentRepository(emptyDatabase(), knownProfile.accountId);
  await repository.restoreCanonicalOwnerSnapshotAtomic(snapshot);
  const stored = await repository.loadSnapshot();
  expect(stored.acceptedLoads).toMatchObject([{ loadVersionId: serverId('version') }]);
  expect(stored.evidence).toHaveLength(6);
});
