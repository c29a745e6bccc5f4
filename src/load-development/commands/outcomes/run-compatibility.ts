/*
 * Compares the runs of an analysis two by two and says whether their results may be pooled. Pairs
 * are made one at a time as the caller asks for them: three runs give three pairs, a single run
 * none.
 */
import type { DevelopmentRun } from '../../model/records/run-types';
import { developmentFingerprint } from '../../model/values/fingerprint';

const BOUNDARIES = [
  'rifle/projectile profile',
  'plan revision',
  'test definition',
  'rifle configuration epoch',
  'configuration fingerprint',
];

function relationOf(left: DevelopmentRun, right: DevelopmentRun): string {
  // Only the later run is asked whether it is a repeat, so callers must pass the repeated run
  // first; the other way round the pair is told as 'poolable'.
  const isRepeat = right.sampleGroupId === left.sampleGroupId && right.executionKind === 'exact_repeat';
  return isRepeat ? 'exact_repeat' : 'poolable';
}

/** Whether what two runs brought may be counted together. */
function pairOf(left: DevelopmentRun, right: DevelopmentRun) {
  const isCompatible =
    left.testConfigurationFingerprint === right.testConfigurationFingerprint &&
    left.rifleConfigurationEpochId === right.rifleConfigurationEpochId;
  const pair = {
    leftRunId: left.id,
    rightRunId: right.id,
    relation: isCompatible ? relationOf(left, right) : 'incompatible',
    hardBoundaries: isCompatible ? BOUNDARIES : ['configuration fingerprint differs'],
    softStrata: ['range conditions remain visible'],
    testedFactorPartitions: [],
    warnings: isCompatible ? [] : ['Runs remain comparison-only and must not be pooled.'],
  };
  // The fingerprint is taken before inputHash is added, so it covers the rest of the pair and not
  // itself.
  return { ...pair, inputHash: developmentFingerprint(pair) };
}

export type RunPair = ReturnType<typeof pairOf>;

/** Each run with every later one. */
export function* compatibility(runs: readonly DevelopmentRun[]): Generator<RunPair> {
  for (const [i, left] of runs.entries()) {
    for (const right of runs.slice(i + 1)) yield pairOf(left, right);
  }
}
