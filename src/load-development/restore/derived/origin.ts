import { textOf } from '../../../shared/stored-values';
import type { RestoredEvidence } from '../../commands/evidence/restored-evidence';
import type { EvidenceKind } from '../../model/records/evidence-types';
import type { ObservationSource } from '../../model/records/run-types';
import { ownRecord } from './readings';

/** By the server's word for a source. Whatever else it knows was entered by hand. */
const SOURCES: ReadonlyMap<unknown, readonly [ObservationSource, EvidenceKind]> = new Map([
  ['chronograph_file', ['chronograph_file', 'chronograph_import']],
  ['target_photo', ['target_photo', 'target_photo']],
  ['worksheet', ['controlled_form', 'controlled_form']],
  ['range_pack', ['controlled_form', 'controlled_form']],
]);
const BY_HAND = ['manual', 'manual_attachment'] as const;

/** Where a measurement came from. */
interface Origin {
  evidenceKind: EvidenceKind;
  source: ObservationSource;
  sourceReference: string | null;
  sourceObservationId: string | null;
}

export function originOf(reading: RestoredEvidence): Origin {
  const { id, kind, fileName } = reading.canonicalEvidenceSource;
  const [source, evidenceKind] = SOURCES.get(kind) ?? BY_HAND;
  const { shotId, sourceObservationId } = ownRecord(reading);
  return {
    evidenceKind,
    source,
    sourceReference: textOf(fileName) || (source === 'manual' ? null : textOf(id)),
    // A phone's shot gets back its place in the imported file: the same file, imported again, brings nothing new.
    sourceObservationId: shotId ? textOf(sourceObservationId) || null : textOf(reading.rawObservation.id),
  };
}
