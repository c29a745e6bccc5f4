/*
 * Gathers the runs that hold results, by the rifle they were fired with, and offers them through a
 * store as a function. A change to one of the lists it reads replaces that function with one bound
 * to the new snapshot, and stopping restores the initial state.
 */
import { createFiredRuns, type FiredByRifle } from '../../calibration/shots/scope/first-shot';
import type { Core } from '../../core/core';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { timesOf } from '../model/analysis/one-barrel';
import { holdsResult } from '../model/analysis/run-evidence';
import { countedRuns } from '../model/evidence/taken-back';
import { runNameAmong } from '../workflow/run-names';
import type { BenchSnapshot } from './place';
import type { Workbench } from './workbench';

const firedIn = remembered((snapshot: BenchSnapshot): FiredByRifle => {
  const rifleOf = new Map(snapshot.profiles.map(({ id, rifle }) => [id, rifle.id]));
  const runs = countedRuns(snapshot.runs, snapshot.dispositions).filter(({ results }) =>
    results.some(holdsResult),
  );
  // Runs whose profile isn't in the snapshot gather under an empty id instead of being dropped.
  const byRifle = grouped(runs, (run) => rifleOf.get(run.rifleProjectileProfileId) ?? '');
  return new Map(
    [...byRifle].map(([rifleId, ofRifle]) => [
      rifleId,
      ofRifle.map((run) => ({
        name: runNameAmong(run, snapshot),
        times: run.results.filter(holdsResult).flatMap((result) => timesOf(run, result, snapshot.evidence)),
      })),
    ]),
  );
});

/**
 * These are the lists compared by identity, so a new list that the result depends on belongs here
 * too.
 */
const TOLD = ['runs', 'dispositions', 'evidence', 'profiles'] as const;

/** Whoever tells of a new barrel is asked what was shot with it already. */
export function tellFired({ subject }: Pick<Core, 'subject'>, workbench: Workbench): () => void {
  const told = subject(createFiredRuns);
  // The grouping waits until somebody calls byRifle.
  const tell = (snapshot: BenchSnapshot) => told.setState({ byRifle: () => firedIn(snapshot) });
  const stop = workbench.subscribe(({ snapshot }, { snapshot: before }) => {
    if (TOLD.some((list) => snapshot[list] !== before[list])) tell(snapshot);
  });
  return () => {
    stop();
    told.setState(told.getInitialState());
  };
}
