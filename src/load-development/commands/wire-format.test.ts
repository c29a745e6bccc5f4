/*
 * Holds the commands built from one stored workspace against a recorded list, so that a change to
 * an id, a time, a payload or the order shows up as a failed test. The constants build on each
 * other: a point goes into a step, the step into a revision, and a shot into a run that is copied
 * for its repeats. The workspace gathers them with the records that refer to them by id, and the
 * test turns it into commands with a single receipt. The workspace is cast to its type, so the
 * compiler doesn't report a member that a record lacks.
 */
import { expect, test } from 'vitest';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { quantity } from '../model/testing/plan-fixture';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../store/tables/snapshots';
import type { CabinetBootstrapReply } from './envelope';
import { buildCanonicalNormalizedDevelopmentSnapshot } from './graph';
import sent from './wire-format.json';

/**
 * A number becomes a readable UUID: `id(9)` is 00000009-0000-4000-8000-000000000000. Decimal
 * digits are valid hexadecimal ones, and the 4 and the 8 that open the third and fourth groups
 * give it the form of a version 4 UUID. The numbers tie the records together, so changing one
 * means changing each place that refers to it, the recorded list included.
 */
const id = (place: number) => `${String(place).padStart(8, '0')}-0000-4000-8000-000000000000`;
/**
 * `at(7)` is 2026-05-01T07:00:00.000Z. Most records have an hour of their own, so a command that
 * took its time from another record or member would usually differ from the recorded one.
 */
const at = (hour: number) => `2026-05-01T${String(hour).padStart(2, '0')}:00:00.000Z`;

/**
 * The server's side of the workspace. Its profile is `id(4)` while the phone's records say
 * `id(9)`, so a command that mixed up the two would show it. The owner is `id(1)` on both sides.
 */
const receipt: CabinetBootstrapReply = {
  scope: {
    ownerUserId: id(1),
    rifleId: id(2),
    projectileDefinitionId: id(3),
    rifleProjectileProfileId: id(4),
    workspaceId: id(5),
  },
  projectileDefinitionVersionId: id(6),
  rifleSetupVersionId: id(7),
  rifleConfigurationEpochId: id(8),
  clientRifleKey: 'rifle-1',
  clientProjectileKey: 'fielding-140',
};

const inPlan = { accountId: id(1), rifleProjectileProfileId: id(9), planId: id(10) };
/**
 * Runs and what follows from them belong to the second revision, `id(13)`. The first one,
 * `id(12)`, is there only as its parent.
 */
const inRevision = { ...inPlan, branchId: id(11), revisionId: id(13) };
const inRun = { ...inRevision, runId: id(20) };

/**
 * The length is written in two ways, 71.5 as the value and 71,50 with a decimal comma as the
 * quantity, so the recorded words also hold how such a text is read.
 */
const point = {
  id: id(17),
  order: 0,
  label: '71.5 mm',
  value: '71.5',
  quantity: quantity('71,50', 'mm', 'coal_mm'),
  shotsPlanned: 5,
};
/**
 * Both revisions carry this step under the same ids; the second changes only its `kind`, to
 * `magazine_function`.
 */
const step = {
  id: id(14),
  testDefinitionVersionId: id(15),
  factorDefinitionId: id(16),
  order: 3,
  name: 'Length',
  kind: 'charge_groups',
  variable: 'coal_mm',
  customVariable: null,
  firingOrder: 'randomized',
  chronographExpected: true,
  targetExpected: true,
  optional: false,
  instructions: 'Let the barrel cool',
  analysisRule: { strategy: 'manual_comparison' },
  testPoints: [point],
};
/**
 * The acknowledgement that the envelope names, `id(18)`, is among the workspace's records. The
 * second revision is a copy of this one, so a member added here reaches both unless it is
 * overridden there.
 */
const revision = {
  ...inPlan,
  id: id(12),
  branchId: id(11),
  revisionNumber: 1,
  parentRevisionId: null,
  fixedRecipe: { powderName: 'N 150' },
  safetyEnvelope: { safetyAcknowledgementId: id(18) },
  steps: [step],
  changeReason: 'Initial plan',
  contentFingerprint: 'first content',
  createdAt: at(7),
};

const shot = {
  id: id(22),
  firedAt: at(11),
  velocityFps: 2700.5,
  impactXmm: null,
  impactYmm: null,
  source: 'controlled_form',
  sourceReference: 'sheet.pdf',
  sourceObservationId: 'row 1',
  notes: '',
};
/**
 * Has no `shotAt`: the only time of firing is that of its one shot, `at(11)`, which lies between
 * the run's creation at 10 and its last change at 12.
 */
const run = {
  ...inRevision,
  id: id(20),
  stepId: step.id,
  rifleConfigurationEpochId: id(8),
  repeatOfRunId: null,
  executionKind: 'initial',
  intendedTotalShots: 5,
  status: 'complete',
  loadedAt: at(9),
  shotAt: null,
  notes: 'Gusts',
  results: [
    {
      id: id(21),
      testPointId: point.id,
      shots: [shot],
      captures: [],
      functionObservations: [],
      groupSizeMm: null,
      centroidXmm: null,
      centroidYmm: null,
    },
  ],
  createdAt: at(10),
  updatedAt: at(12),
};

/**
 * A repeat that was planned but not shot: it points back to `run` and drops its results and
 * loading time. All else is copied, so it keeps the same step, the five intended shots, the notes
 * and both timestamps.
 */
const repeatOf = (executionKind: string, runId: string) => ({
  ...run,
  id: runId,
  executionKind,
  repeatOfRunId: run.id,
  status: 'planned',
  loadedAt: null,
  results: [],
});

/** A small workspace as phones have stored it, without what the server is told in the records themselves only. */
const workspace = {
  profiles: [{ id: id(9) }],
  plans: [
    {
      ...inPlan,
      id: id(10),
      title: 'Winter load',
      objective: 'general_precision',
      customObjective: null,
      createdAt: at(6),
    },
  ],
  branches: [{ ...inPlan, id: id(11) }],
  safetyAcknowledgements: [{ id: id(18), noticeVersion: 'notice 2', locale: 'en', acceptedAt: at(5) }],
  revisions: [
    revision,
    {
      ...revision,
      id: id(13),
      revisionNumber: 2,
      parentRevisionId: id(12),
      changeReason: 'Feeds badly',
      steps: [{ ...step, kind: 'magazine_function' }],
      contentFingerprint: 'second content',
      createdAt: at(8),
    },
  ],
  runs: [run, repeatOf('exact_repeat', id(23)), repeatOf('additional_sample', id(24))],
  developmentBatches: [
    {
      ...inRun,
      id: id(30),
      testDefinitionVersionId: step.testDefinitionVersionId,
      testPointId: point.id,
      batchCode: 'LD-1',
      intendedRounds: 5,
      actualRoundsLoaded: 4,
      status: 'loaded',
      loadedAt: at(9),
      notes: 'One neck split',
      createdAt: at(10),
      updatedAt: at(11),
      fingerprint: 'loaded batch',
    },
  ],
  batchAllocations: [
    {
      ...inRun,
      id: id(31),
      batchId: id(30),
      testPointId: point.id,
      plannedRoundCount: 5,
      actualRoundCount: 4,
      createdAt: at(11),
    },
  ],
  dispositions: [
    {
      ...inRun,
      id: id(40),
      targetType: 'shot_velocity',
      targetId: shot.id,
      decision: 'include',
      reason: 'other',
      timing: 'after_review',
      note: 'Was right',
      createdAt: at(13),
    },
  ],
  analyses: [
    {
      ...inRevision,
      id: id(50),
      selectedRunIds: [run.id],
      dispositionIds: [id(40)],
      pointAnalyses: [],
      candidates: [
        {
          id: id(51),
          kind: 'seating_window',
          testPointIds: [point.id],
          centreTestPointId: point.id,
          finding: 'Smallest group',
          evidenceLevel: 'exploratory',
          exclusionSensitive: false,
        },
      ],
      createdAt: at(14),
      inputFingerprint: 'analysis input',
    },
  ],
  decisions: [
    {
      ...inRevision,
      id: id(52),
      analysisRunId: id(50),
      candidateId: id(51),
      decision: 'selected_for_confirmation',
      note: 'Calm day',
      createdAt: at(15),
    },
  ],
  acceptedLoads: [
    {
      rifleProjectileProfileId: id(9),
      loadId: id(60),
      loadVersionId: id(61),
      name: 'Winter load',
      recipe: {
        projectile: { kind: 'catalog', catalogKey: 'fielding-140', catalogVersion: '3', label: 'Fielding' },
        powder: { kind: 'free_text', label: 'N 150' },
        powderCharge: quantity('41,50', 'gr', 'powder_charge_grains'),
        powderLotId: 'lot 7',
        primerLotId: null,
        brassLotId: null,
        coal: quantity('71,50', 'mm', 'coal_mm'),
        cbto: quantity('55,9', 'mm', 'cbto_mm'),
        jump: quantity('20', 'thou', 'jump_thousandths_in'),
        notes: 'Keep dry',
      },
      provenance: {
        planId: id(10),
        revisionId: id(13),
        analysisRunId: id(50),
        decisionId: id(52),
        candidateId: id(51),
        analysisInputHash: 'analysis input',
        userInterpretation: 'Good enough',
        comments: '',
        acceptedAt: at(16),
      },
      createdAt: at(17),
      contentFingerprint: 'load content',
    },
  ],
  templates: [
    {
      accountId: id(1),
      id: id(70),
      name: 'Mine',
      visibility: 'personal',
      serverManaged: false,
      serverTemplateVersionId: null,
      revision: 2,
      objective: 'hunting',
      steps: [],
      createdAt: at(18),
      updatedAt: at(19),
    },
  ],
} as unknown as Partial<LoadDevelopmentSnapshot>;

// With another id every phone would send its history again, and another word contradicts what the server has for ever.
test('what was told of a workspace once is told in the same words by every release', () => {
  // The receipt is filed under the phone's profile id, `id(9)`, and not under the server's
  // `id(4)`. The device is `id(99)`, a number that no record uses.
  const commands = buildCanonicalNormalizedDevelopmentSnapshot({
    snapshot: { ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT, ...workspace },
    receipts: new Map([[id(9), receipt]]),
    deviceId: id(99),
  });
  const { envelope } = sent;
  // The recorded list keeps what commands share in `envelope` and leaves out the idempotency key
  // where it equals the command's id, as `writeCommand` makes it. What a recorded command says
  // itself comes last and wins over both. Arrays are compared in order, so a command that is
  // added, lost or moved fails the test as surely as a changed word.
  expect(JSON.parse(JSON.stringify(commands))).toEqual(
    sent.commands.map((command) => ({ ...envelope, idempotencyKey: command.commandId, ...command })),
  );
});
