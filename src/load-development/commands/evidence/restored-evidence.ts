import { remembered } from '../../../shared/remembered';
import { isRecord, membersOf, type Stored, textOf } from '../../../shared/stored-values';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import { type Measurement, measurementKey } from './measurements';

/**
 * The payload of evidence that was made of the server's history. What it says was measured has the id that a phone gave
 * it, or that of the interpretation, or it names the raw observation as where it came from.
 */
export interface RestoredEvidence {
  canonicalEvidenceSource: Stored;
  rawObservation: Stored;
  interpretation: Stored;
  mapping: Stored;
}

/** The shot or the check that a phone measured, named as `measurementKey` does. */
function ownKey({ kind, raw }: Stored): string {
  const { shotId, id } = membersOf(raw);
  return `${shotId ?? id}:${kind}`;
}

/** By the ids of its raw observation and of its interpretation, and by what was measured. */
const layersIn = remembered((evidence: readonly EvidenceEnvelope[]) => {
  const restored = new Map<string | null, RestoredEvidence>();
  for (const { payload } of evidence) {
    if (!isRecord(payload.canonicalEvidenceSource)) continue;
    const layers = payload as unknown as RestoredEvidence;
    restored.set(ownKey(layers.rawObservation), layers);
    restored.set(textOf(layers.rawObservation.id), layers);
    restored.set(textOf(layers.interpretation.id), layers);
  }
  return restored;
});

/** The measurement as the server has it, if it came from there. */
export function restoredLayers(
  measurement: Measurement,
  evidence: readonly EvidenceEnvelope[],
): RestoredEvidence | undefined {
  const restored = layersIn(evidence);
  return restored.get(measurement.heardAs) ?? restored.get(measurementKey(measurement));
}
