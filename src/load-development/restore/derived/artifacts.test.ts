import { expect, test } from 'vitest';
import { serverId } from '../../commands/testing/history';
import { bundle, shotRun } from '../../commands/testing/shot-runs';
import { type ArtifactReference, deriveArtifacts } from './artifacts';
import type { Projection, Projections } from './projections';
import { restoredFrom, sent, T, toldWithPlan } from './testing/restored';

const { plan, revision } = bundle;
const [step] = revision.steps;
const run = shotRun();
const told = toldWithPlan({ runs: [run] });
const ofTest = {
  revisionId: revision.id,
  testDefinitionVersionId: step!.testDefinitionVersionId,
  testPointId: step!.testPoints[0]!.id,
};
const assignment = (name: string, runId: string | null) =>
  sent('create_target_assignment', { ...ofTest, id: serverId(name), runId });
const pack = (...names: string[]) =>
  sent('create_target_pack', {
    ...ofTest,
    id: serverId('pack'),
    targetAssignmentIds: names.map(serverId),
    targetsPerSheet: 2,
    createdAt: T,
  });
const print = (name: string, target: string) =>
  sent('record_target_print_instance', { id: serverId(name), targetAssignmentId: serverId(target) });

test.each([
  [['a', 'b'], run.id],
  [['a', 'c'], run.id],
  [['c'], null],
])('a pack of the targets %j is a file of the run that they all are for', (names, runId) => {
  const { artifacts, warnings } = restoredFrom([
    ...told,
    assignment('a', run.id),
    assignment('b', run.id),
    assignment('c', null),
    pack(...names),
    print('print', names[0]!),
    print('other', 'another'),
    sent('record_target_scan', { id: serverId('scan'), targetPrintInstanceId: serverId('print') }),
  ]);
  expect(warnings).toEqual([]);
  expect([...artifacts.values()]).toEqual([
    expect.objectContaining({
      id: serverId('pack'),
      revisionId: revision.id,
      runId,
      kind: 'target_pdf',
      uri: `canonical-owner-snapshot://target-pack/${serverId('pack')}`,
      sha256: expect.stringMatching(/^[\da-f]{64}$/),
      metadata: {
        canonicalMetadataOnly: true,
        targetIdentityCount: names.length,
        printInstanceCount: 1,
        scanCount: 1,
        targetsPerSheet: 2,
      },
    }),
  ]);
});

test('a pack of unknown targets is left out', () => {
  expect(restoredFrom([...told, pack('a')]).warnings).toEqual([
    'A pack of targets stays on the server: Canonical target pack referenced an unknown target assignment.',
  ]);
});

const reference: ArtifactReference = {
  id: serverId('file'),
  planId: plan.id,
  revisionId: revision.id,
  runId: run.id,
  analysisRunId: null,
  kind: 'csv',
  safetyNoticeVersion: '1',
  contentHash: `sha256:${'ab'.repeat(32)}`,
  mimeType: 'text/csv',
  byteSize: 12,
  generatedAt: T,
  downloadPath: null,
};

const identity = (members: Partial<Projection> = {}): Projection => ({
  entityType: 'target_scan',
  entityId: serverId('scan'),
  planId: plan.id,
  operation: 'created',
  snapshot: { runId: run.id.toUpperCase() },
  snapshotHash: `SHA256:${'CD'.repeat(32)}`,
  ...members,
});

function filesOf(projections: readonly Projection[], references: readonly ArtifactReference[] = []) {
  const cabinet = restoredFrom(told);
  const sentRecords: Projections = new Map(
    projections.map((each) => [`${each.entityType}|${each.entityId}`, each]),
  );
  deriveArtifacts(cabinet, sentRecords, references);
  return { files: [...cabinet.artifacts.values()], warnings: cabinet.warnings };
}

test('files of the server are known here, and lie there', () => {
  expect(filesOf([identity()], [reference]).files).toEqual([
    expect.objectContaining({
      runId: run.id,
      revisionId: revision.id,
      kind: 'target_pdf',
      safetyNoticeVersion: 'canonical-target-identity-metadata',
      fileName: `canonical-target_scan-${serverId('scan')}.metadata.json`,
      sha256: 'CD'.repeat(32),
      createdAt: revision.createdAt,
    }),
    expect.objectContaining({
      id: reference.id,
      runId: run.id,
      kind: 'results_csv',
      safetyNoticeVersion: '1',
      fileName: `canonical-csv-${reference.id}.csv`,
      sha256: 'ab'.repeat(32),
      metadata: expect.objectContaining({ canonicalMetadataOnly: true, canonicalByteSize: 12 }),
    }),
  ]);
});

test.each<[string, Projection[], ArtifactReference[], string[]]>([
  ['a deleted target', [identity({ operation: 'deleted' })], [], []],
  [
    'a target without a plan',
    [identity({ planId: null })],
    [],
    [`Projected target identity target_scan:${serverId('scan')} has no plan and remains server-only.`],
  ],
  [
    'a file that a phone told of itself',
    [identity({ entityType: 'generated_artifact', entityId: reference.id })],
    [reference],
    [],
  ],
  [
    'a file without content',
    [],
    [{ ...reference, contentHash: null }],
    [
      `Canonical artifact reference ${reference.id} has no retained content hash and was not materialized as a local file record.`,
    ],
  ],
  [
    'a file of an unknown analysis',
    [],
    [{ ...reference, analysisRunId: run.id }],
    ['A file stays on the server: Canonical artifact reference crossed its analysis scope.'],
  ],
])('%s makes no file', (_, projections, references, warnings) => {
  expect(filesOf(projections, references)).toEqual({ files: [], warnings });
});
