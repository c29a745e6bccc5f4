import type { ChronographSession } from '../chronograph-session';
import { type LoadValueProvenance, resolveLoadProfileProvenance, type ValuedLoad } from '../provenance';

interface ProvenValue {
  /** The form's field that holds it. */
  field: 'velocity' | 'bc' | 'publishedBc';
  provenance: LoadValueProvenance;
}

/** The measured values that a load has, with where each comes from. */
export function provenValues(load: ValuedLoad, sessions: readonly ChronographSession[]): ProvenValue[] {
  const { muzzleVelocityFps, bcG7, publishedBcG7 } = load;
  const { muzzleVelocity, workingG7, publishedG7 } = resolveLoadProfileProvenance(load, sessions);
  const values: (ProvenValue & { value: number })[] = [
    { field: 'velocity', value: muzzleVelocityFps, provenance: muzzleVelocity },
    { field: 'bc', value: bcG7, provenance: workingG7 },
    { field: 'publishedBc', value: publishedBcG7, provenance: publishedG7 },
  ];
  return values.filter(({ value }) => value > 0);
}
