import { membersBeyond } from '../../../shared/exact-members';
import { nowAfter } from '../../../shared/times';
import { assertRevisionExecutable } from '../plans/executable';
import type {
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  DevelopmentTestPoint,
} from '../records/plan-types';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentRunStatus,
  ExecutionKind,
  GroupMeasurements,
} from '../records/run-types';
import { type CreationOptions, type Instant, isoTime } from '../values/creation';
import { ID_LENGTH, optionalText, requiredText, typedCount } from '../values/field-rules';
import { developmentFingerprint } from '../values/fingerprint';
import { createDevelopmentId } from '../values/ids';

type SampleCounts = DevelopmentRun['intendedSampleCountsByTestPoint'];

export interface RunEntry {
  revision: DevelopmentRevision;
  safetyAcknowledgement: DevelopmentSafetyAcknowledgement | null | undefined;
  stepId: string;
  rifleConfigurationEpochId: string;
  /** The workspace's runs: they number the new one, and the repeated one is among them. */
  existingRuns?: readonly DevelopmentRun[];
  repeatOfRunId?: string | null;
  executionKind?: ExecutionKind;
  additionalSampleCountsByTestPoint?: SampleCounts;
  label?: string;
}

/** What a run is called that its owner has given no name. */
export const runLabel = ({ name }: Pick<DevelopmentStep, 'name'>, repeatNumber: number): string =>
  `${name} - run ${repeatNumber}`;

/** A planned run of one step. A repeat must have the very same recipe, step and rifle as its source. */
export function createDevelopmentRun(
  entry: RunEntry,
  { now, randomSource }: CreationOptions = {},
): DevelopmentRun {
  const { revision, existingRuns = [], repeatOfRunId } = entry;
  const step = revision.steps.find(({ id }) => id === entry.stepId);
  // A test that was begun before anybody was asked for its charge goes on.
  const ofRun = step ? [step] : [];
  const [loaded, begun] = repeatOfRunId ? [[], ofRun] : [ofRun, []];
  assertRevisionExecutable(revision, entry.safetyAcknowledgement, loaded, begun);
  if (!step) throw new Error('The selected step is not present in this plan revision.');
  const createdAt = isoTime(now);
  const id = createDevelopmentId('run', randomSource);
  const source = existingRuns.find((run) => run.id === repeatOfRunId);
  if (repeatOfRunId && !source) {
    throw new Error('Repeat/additional-sample parent run was not found in this revision.');
  }
  const executionKind = entry.executionKind ?? (source ? 'exact_repeat' : 'initial');
  const rifleConfigurationEpochId = requiredText(
    entry.rifleConfigurationEpochId,
    'Rifle configuration epoch ID',
    ID_LENGTH,
  );
  const counts = intendedCounts(step, executionKind, source, entry.additionalSampleCountsByTestPoint);
  const frozen: FrozenTest = {
    accountId: revision.accountId,
    rifleProjectileProfileId: revision.rifleProjectileProfileId,
    planId: revision.planId,
    branchId: revision.branchId,
    revisionId: revision.id,
    stepId: step.id,
    rifleConfigurationEpochId,
    testConfigurationFingerprint: testConfigurationFingerprint(revision, step, rifleConfigurationEpochId),
  };
  assertRepeats(source, executionKind, frozen);
  const earlierRuns = existingRuns.filter((run) => run.revisionId === revision.id && run.stepId === step.id);
  const repeatNumber = earlierRuns.length + 1;
  return {
    schemaVersion: 1,
    id,
    ...frozen,
    repeatOfRunId: source?.id ?? null,
    executionKind,
    sampleGroupId: source?.sampleGroupId ?? id,
    repeatNumber,
    intendedSampleCountsByTestPoint: counts,
    intendedTotalShots: Object.values(counts).reduce((total, count) => total + count, 0),
    status: 'planned',
    label: optionalText(entry.label) || runLabel(step, repeatNumber),
    loadedAt: null,
    shotAt: null,
    ...NOTHING_NOTED,
    results: step.testPoints.map((point) => emptyResult(createDevelopmentId('result', randomSource), point)),
    createdAt,
    updatedAt: createdAt,
  };
}

export const testConfigurationFingerprint = (
  { contentFingerprint, fixedRecipe }: DevelopmentRevision,
  step: DevelopmentStep,
  rifleConfigurationEpochId: string,
): string =>
  developmentFingerprint({
    revisionContentFingerprint: contentFingerprint,
    step,
    fixedRecipe,
    rifleConfigurationEpochId,
  });

function intendedCounts(
  step: DevelopmentStep,
  executionKind: ExecutionKind,
  source: DevelopmentRun | undefined,
  additionalCounts: SampleCounts = {},
): SampleCounts {
  const planned = Object.fromEntries(step.testPoints.map((point) => [point.id, point.shotsPlanned]));
  const repeated = executionKind === 'exact_repeat' && source?.intendedSampleCountsByTestPoint;
  const given = executionKind === 'additional_sample' ? additionalCounts : repeated || planned;
  const counts = Object.fromEntries(
    step.testPoints.map(({ id, label }) => [
      id,
      typedCount(given[id], `Intended sample count for ${label}`, 200),
    ]),
  );
  if (membersBeyond(Object.keys(planned), given).length > 0) {
    throw new Error('Intended sample counts contain a test point outside this frozen step.');
  }
  const earlierCounts = source?.intendedSampleCountsByTestPoint;
  if (
    executionKind === 'additional_sample' &&
    earlierCounts &&
    Object.keys(counts).every((id) => counts[id] === earlierCounts[id])
  ) {
    throw new Error(
      'An additional-sample execution must explicitly change at least one intended test-point sample count; use exact repeat otherwise.',
    );
  }
  return counts;
}

/** Of the circumstances of a run. */
export const NOTHING_NOTED = {
  distanceM: null,
  ambientTemperatureC: null,
  ammunitionTemperatureC: null,
  wind: '',
  boreState: 'unknown',
  muzzleDevice: '',
  shooter: '',
  notes: '',
} as const;

/** What a run and its repeats have in common. */
type FrozenTest = Pick<
  DevelopmentRun,
  | 'accountId'
  | 'rifleProjectileProfileId'
  | 'planId'
  | 'branchId'
  | 'revisionId'
  | 'stepId'
  | 'rifleConfigurationEpochId'
  | 'testConfigurationFingerprint'
>;

function assertRepeats(
  source: DevelopmentRun | undefined,
  executionKind: ExecutionKind,
  { testConfigurationFingerprint, ...scope }: FrozenTest,
): void {
  if (!source) {
    if (executionKind === 'initial') return;
    throw new Error('An exact repeat or additional sample must identify its source run.');
  }
  if (executionKind === 'initial') {
    throw new Error('A run with a source run cannot be marked as an initial execution.');
  }
  const members = Object.keys(scope) as (keyof typeof scope)[];
  if (members.some((member) => source[member] !== scope[member])) {
    throw new Error('Repeat/additional-sample source must use the exact same frozen revision and step.');
  }
  if (source.testConfigurationFingerprint !== testConfigurationFingerprint) {
    throw new Error('Repeat/additional-sample source has a different frozen test configuration fingerprint.');
  }
}

export const NOTHING_MEASURED: GroupMeasurements = {
  groupSizeMm: null,
  groupSizeMoa: null,
  meanRadiusMm: null,
  centroidXmm: null,
  centroidYmm: null,
  summaryAverageVelocityFps: null,
  summaryEsFps: null,
  summarySdFps: null,
};

export function emptyResult(id: string, point: DevelopmentTestPoint): DevelopmentPointResult {
  return {
    id,
    testPointId: point.id,
    testPointLabel: point.label,
    testPointValue: point.value,
    testPointQuantity: point.quantity,
    testPointUnit: point.unit,
    actualShotsFired: 0,
    ...NOTHING_MEASURED,
    shots: [],
    captures: [],
    functionObservations: [],
    notes: '',
  };
}

/** Unless a time is given, the latest version: another phone’s clock may have put the last one ahead, or this one’s until it was set right. */
export function updateDevelopmentRun(
  run: DevelopmentRun,
  patch: Partial<DevelopmentRun>,
  at: Instant = nowAfter(run.updatedAt),
): DevelopmentRun {
  return { ...run, ...patch, updatedAt: isoTime(at) };
}

export function setDevelopmentRunStatus(
  run: DevelopmentRun,
  status: DevelopmentRunStatus,
  at?: Instant,
): DevelopmentRun {
  return updateDevelopmentRun(run, { status }, at);
}

export function updateDevelopmentPointResult(
  run: DevelopmentRun,
  testPointId: string,
  patch: Partial<DevelopmentPointResult>,
  at?: Instant,
): DevelopmentRun {
  if (!run.results.some((result) => result.testPointId === testPointId)) {
    throw new Error("The result does not belong to this run's frozen test points.");
  }
  const results = run.results.map((result) =>
    result.testPointId === testPointId ? { ...result, ...patch } : result,
  );
  return updateDevelopmentRun(run, { results }, at);
}
