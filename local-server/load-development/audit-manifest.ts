import type { SyncCommand } from '../../src/load-development/commands/envelope';
import { referenceTo } from '../../src/load-development/commands/evidence/references';
import { roundTo } from '../../src/shared/numbers';
import { listOf, membersOf, numberOrNull, type Stored, textOf } from '../../src/shared/stored-values';
import type { CommandLog } from './command-log';

/** As the owner knows the test point: "Point 3 (41.2 gr)". */
function pointName({ purposeLabel, factorValues }: Stored): string {
  const values = Object.values(membersOf(factorValues)).map((factor) => {
    const { quantity, label, value } = membersOf(factor);
    const { canonicalValue, canonicalUnit } = membersOf(quantity);
    return quantity ? `${canonicalValue} ${canonicalUnit}` : textOf(label ?? value);
  });
  const name = textOf(purposeLabel);
  const tested = values.filter((value) => value && value !== name).join(', ');
  return name && tested ? `${name} (${tested})` : name || tested;
}

const pointNames = (log: CommandLog): ReadonlyMap<string, string> =>
  new Map(
    ['create_test_points', 'replace_test_points']
      .flatMap((type) => log.ofType(type))
      .flatMap(({ payload }) => listOf(payload.points).map(membersOf))
      .map((point) => [textOf(point.id), pointName(point)]),
  );

/** A figure of the analysis, and the test point that it belongs to. */
function figureOf(sent: unknown) {
  const { key, value, unit, sampleCount } = membersOf(sent);
  const [, pointId = '', measure = ''] = textOf(key).split('.');
  const number = numberOrNull(value);
  return {
    key: textOf(key),
    pointId,
    measure,
    value: number,
    rounded: number === null ? null : roundTo(number, 2),
    unit: textOf(unit),
    sampleCount: numberOrNull(sampleCount) ?? 0,
  };
}

export type Figure = ReturnType<typeof figureOf>;

/** All that an audit may speak of. It was measured and worked out on the owner's phones, and nothing is added here. */
export function manifestOf(id: string, { payload, scope }: SyncCommand, log: CommandLog) {
  const analysisId = textOf(payload.id);
  const metrics = listOf(payload.metrics).map(figureOf);
  const names = pointNames(log);
  const candidates = listOf(payload.candidates).map(membersOf);
  const pointIds = [
    ...metrics.map(({ pointId }) => pointId),
    ...candidates.flatMap((candidate) => listOf(candidate.pointIds).map(textOf)),
  ];
  const decisions = log
    .ofType('record_decision')
    .filter((decision) => decision.payload.analysisRunId === analysisId)
    .map((decision) => referenceTo('decision_record', decision.payload));
  return {
    id,
    ownerUserId: scope.ownerUserId,
    rifleProjectileProfileId: scope.rifleProjectileProfileId,
    planId: textOf(payload.planId),
    revisionId: textOf(payload.revisionId),
    inputHash: textOf(payload.inputHash),
    analysis: {
      id: analysisId,
      inputHash: textOf(payload.inputHash),
      runIds: listOf(payload.runIds).map(textOf),
      exclusionSensitivity: textOf(payload.exclusionSensitivity),
      pointNames: Object.fromEntries(pointIds.map((pointId) => [pointId, names.get(pointId) || pointId])),
      metrics,
    },
    candidates,
    interpretationRefs: listOf(payload.interpretationRefs),
    mappingRefs: listOf(payload.mappingRefs),
    dispositionRefs: listOf(payload.dispositionRefs),
    decisions,
    sourceRefs: [],
  };
}

export type AuditManifest = ReturnType<typeof manifestOf>;
