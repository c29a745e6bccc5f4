/*
 * Takes the scope out of a run, whose own id becomes the runId, and tells whether another record
 * has the same one.
 */
import type { RunScope } from './record-scopes';
import type { DevelopmentRun } from './run-types';

export function scopeOfRun(run: DevelopmentRun): RunScope {
  return {
    accountId: run.accountId,
    rifleProjectileProfileId: run.rifleProjectileProfileId,
    planId: run.planId,
    revisionId: run.revisionId,
    runId: run.id,
  };
}

export function isOfRun(run: DevelopmentRun, record: { [Member in keyof RunScope]: string | null }): boolean {
  const scope = scopeOfRun(run);
  // All five ids must match; a null runId equals none.
  return (Object.keys(scope) as (keyof RunScope)[]).every((member) => record[member] === scope[member]);
}
