import { atOnce } from '../../../../shared/in-turns';
import type { Stored } from '../../../../shared/stored-values';
import type { SyncCommand } from '../../../commands/envelope';
import type { ReplayedCabinet } from '../../../commands/replayed-cabinet';
import { groupRuns } from '../../../commands/runs/run-groups';
import { receipt, replayed, serverId, toldOf } from '../../../commands/testing/history';
import { bundle, planned } from '../../../commands/testing/shot-runs';
import type { DevelopmentRun } from '../../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../../model/records/snapshot';
import { deriveRecords } from '../derived-records';
import type { Projections } from '../projections';

type Command = Pick<SyncCommand, 'type' | 'payload' | 'occurredAt'>;

/** What comes of the server's history on a new phone that got no whole records but these. */
export function restoredFrom(
  commands: readonly Command[],
  projections: Projections = new Map(),
  takeOver = (_: ReplayedCabinet) => {},
): ReplayedCabinet {
  const cabinet = replayed(commands);
  takeOver(cabinet);
  groupRuns(cabinet);
  atOnce(deriveRecords(cabinet, projections));
  return cabinet;
}

/** What the server hears of the tests' plan with these records. */
export const toldWithPlan = (records: Partial<LoadDevelopmentSnapshot>): SyncCommand[] =>
  toldOf({ ...planned, ...records });

export const T = '2026-08-17T10:00:00.000Z';

/** How another app sends a change of the tests' plan. */
export const sent = (type: string, payload: Stored): Command => ({
  type,
  payload: { planId: bundle.plan.id, ...payload },
  occurredAt: T,
});

/** What another app measured at the first test point of a run. Layers may say more than that, or something else. */
export function measuredElsewhere(
  run: DevelopmentRun,
  name: string,
  value: Stored,
  { source, observation, interpretation, mapping }: Record<string, Stored> = {},
): Command[] {
  const { ownerUserId, rifleProjectileProfileId } = receipt.scope;
  const id = (layer: string) => serverId(`${name} ${layer}`);
  return [
    sent('register_evidence_source', {
      source: { id: id('source'), ownerUserId, kind: 'manual', capturedAt: T, ...source },
    }),
    sent('record_raw_observation', {
      observation: {
        id: id('observation'),
        sourceId: id('source'),
        kind: value.kind,
        observedAt: T,
        ...observation,
      },
    }),
    sent('create_interpretation_version', {
      interpretation: {
        id: id('interpretation'),
        rawObservationId: id('observation'),
        version: 1,
        value,
        createdAt: T,
        ...interpretation,
      },
    }),
    sent('create_mapping_revision', {
      mapping: {
        id: id('mapping'),
        interpretationId: id('interpretation'),
        version: 1,
        ownerUserId,
        rifleProjectileProfileId,
        runId: run.id,
        testPointId: run.results[0]!.testPointId,
        shotEventId: null,
        status: 'accepted',
        createdAt: T,
        ...mapping,
      },
    }),
  ];
}

export const quantity = (canonicalValue: string, canonicalUnit: string) => ({
  canonicalValue,
  canonicalUnit,
});

/** The tests' plan with these records, as it comes back. */
export const restored = (records: Partial<LoadDevelopmentSnapshot>): ReplayedCabinet =>
  restoredFrom(toldWithPlan(records));
