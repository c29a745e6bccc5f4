import { hydrateDevelopmentRunFromEvidenceProjection } from '../../model/evidence/hydration';
import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../model/evidence/projection';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import { isOfRun, scopeOfRun } from '../../model/records/run-scope';
import type { DevelopmentRun } from '../../model/records/run-types';
import { canonicalDevelopmentJson, developmentFingerprint } from '../../model/values/fingerprint';
import { stableDevelopmentUuid } from '../../model/values/ids';
import { queueCommand } from '../queue/outbox';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import { storedRecord } from '../tables/record-rows';
import { writeProjection } from './save-evidence';
import { assertPlace, immutableInsert, nextVersion, saveAsDescribed, writeNewest } from './write-rules';

/** Saves the run with all that it holds anew. The server hears of the run before it hears of its observations. */
export async function saveRunIn(
  transaction: StoreHandle,
  run: DevelopmentRun,
  options?: WriteOptions,
): Promise<void> {
  await assertPlace(transaction, 'runs', run);
  const stored = await storedRecord(transaction, 'runs', run.id);
  if (stored) nextVersion('runs', stored.record, run);
  const known = await storedRecord(transaction, 'evidenceProjections', run.id);
  const projection = appendCapturedRunEvidenceProjection(
    known?.record ?? createDevelopmentEvidenceProjection(run),
    run,
  );
  const whole = hydrateDevelopmentRunFromEvidenceProjection(run, projection);
  const { payload } = await writeNewest(transaction, 'runs', whole, stored);
  await queueCommand(transaction, 'runs', whole, payload, { ...options, isNew: !stored });
  if (known || projection.events.length > 0) {
    await writeProjection(transaction, projection, known, run.updatedAt, options);
  }
  // The evidence of a pulled run comes by itself.
  if (isPulled(options)) return;
  for (const evidence of rawObservations(run, stored?.record)) {
    const payload = canonicalDevelopmentJson(evidence);
    const isNew = await immutableInsert(transaction, 'evidence', evidence, payload);
    if (isNew) await queueCommand(transaction, 'evidence', evidence, payload, { ...options, isNew });
  }
}

/** What is only ever added to a point result, and how its evidence calls it. */
const OBSERVATIONS = [
  { collection: 'shots', kind: 'shot_observation', member: 'shot' },
  { collection: 'captures', kind: 'point_result_capture', member: 'capture' },
  { collection: 'functionObservations', kind: 'function_observation', member: 'observation' },
] as const;

/** A piece of evidence for everything that was observed since the stored version. */
export function rawObservations(run: DevelopmentRun, stored?: DevelopmentRun): EvidenceEnvelope[] {
  const known = new Set(
    stored?.results.flatMap((result) =>
      OBSERVATIONS.flatMap(({ collection }) => result[collection].map(({ id }) => `${collection} ${id}`)),
    ),
  );
  return run.results.flatMap((result) =>
    OBSERVATIONS.flatMap(({ collection, kind, member }) =>
      result[collection]
        .filter(({ id }) => !known.has(`${collection} ${id}`))
        .map((observation) => {
          const { id: pointResultId, testPointId } = result;
          // Two phones may give the same round to a test point: alike they have one piece of evidence, or else each its own.
          const isPlaced = 'placedAt' in observation && observation.placedAt !== undefined;
          const isImported = 'velocitySourceReference' in observation && observation.velocitySourceReference;
          const observed = isPlaced ? { ...observation, placedAt: undefined } : observation;
          const payload = { kind, pointResultId, testPointId, [member]: observed };
          const sourceFingerprint = developmentFingerprint(payload);
          const isShared = isImported || isPlaced;
          return {
            schemaVersion: 1,
            id: isShared ? stableDevelopmentUuid(`observation|${sourceFingerprint}`) : observation.id,
            ...scopeOfRun(run),
            kind: 'manual_attachment',
            sourceFingerprint,
            reviewStatus: 'record_only',
            payload,
            createdAt: isShared ? run.createdAt : run.updatedAt,
          };
        }),
    ),
  );
}

/** Saves a reviewed form and the run that took over its values, both or neither. */
export async function saveControlledIntakeIn(
  transaction: StoreHandle,
  run: DevelopmentRun,
  evidence: EvidenceEnvelope,
  options?: WriteOptions,
): Promise<void> {
  if (!isOfRun(run, evidence)) throw new Error('Controlled intake crossed its frozen run scope.');
  // A run that isn't stored yet has nothing to take in.
  await assertPlace(transaction, 'evidence', evidence);
  await saveRunIn(transaction, run, options);
  await saveAsDescribed(transaction, 'evidence', evidence, options);
}
