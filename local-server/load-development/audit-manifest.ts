import type { SyncCommand } from '../../src/load-development/commands/envelope';
import { referenceTo } from '../../src/load-development/commands/evidence/references';
import { roundTo } from '../../src/shared/numbers';
import { listOf, membersOf, numberOrNull, type Stored, textOf } from '../../src/shared/stored-values';
import { Refusal } from '../requests';
import type { CommandLog } from './command-log';

const LONGEST_NAME = 200;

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

/** The names of these test points, or else their ids. */
async function namesOf(pointIds: readonly string[], log: CommandLog): Promise<Record<string, string>> {
  const names = new Map(pointIds.map((id) => [id, id]));
  for (const type of ['create_test_points', 'replace_test_points']) {
    for await (const { payload } of log.ofType(type)) {
      for (const point of listOf(payload.points).map(membersOf)) {
        const id = textOf(point.id);
        if (names.has(id)) names.set(id, pointName(point).slice(0, LONGEST_NAME) || id);
      }
    }
  }
  return Object.fromEntries(names);
}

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

/** Of all that a report may name: each takes its time to fingerprint, and everybody waits for it. */
const MOST_FIGURES = 3000;

/** All that an audit may speak of. It was measured and worked out on the owner's phones, and nothing is added here. */
export async function manifestOf(id: string, { payload, scope }: SyncCommand, log: CommandLog) {
  const analysisId = textOf(payload.id);
  const metrics = listOf(payload.metrics).map(figureOf);
  const candidates = listOf(payload.candidates).map(membersOf);
  const pointIds = [
    ...metrics.map(({ pointId }) => pointId),
    ...candidates.flatMap((candidate) => listOf(candidate.pointIds).map(textOf)),
  ];
  const words = candidates.flatMap((candidate) => listOf(candidate.satisfiedPredicates));
  const runIds = listOf(payload.runIds).map(textOf);
  if (pointIds.length + candidates.length + words.length + runIds.length > MOST_FIGURES) {
    throw new Refusal(422, `An audit takes analyses of up to ${MOST_FIGURES} figures.`);
  }
  const decisions: ReturnType<typeof referenceTo>[] = [];
  for await (const decision of log.ofType('record_decision')) {
    if (decision.payload.analysisRunId !== analysisId) continue;
    decisions.push(referenceTo('decision_record', decision.payload));
  }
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
      runIds,
      exclusionSensitivity: textOf(payload.exclusionSensitivity),
      pointNames: await namesOf(pointIds, log),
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

export type AuditManifest = Awaited<ReturnType<typeof manifestOf>>;
