import { isRecord } from '../../../shared/stored-values';
import type { EvidenceEnvelope } from '../records/evidence-types';
import type { ControlledIntake } from '../records/intake-types';

/** The range record that a piece of evidence keeps; null for any other evidence. */
export function intakeIn({ kind, payload }: EvidenceEnvelope): ControlledIntake | null {
  const isIntake = kind === 'controlled_form' && Array.isArray(payload.rows) && isRecord(payload.parser);
  return isIntake ? (payload as unknown as ControlledIntake) : null;
}
