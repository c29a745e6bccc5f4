import type { Barrelled } from '../rifle/barrel';
import type { ToldOfVelocities } from '../velocity/measured-velocity';
import { resolveLoadProfileProvenance, takenOverG7Of, type ValuedLoad } from '../velocity/provenance';
import type { DevelopedVelocity } from '../velocity/retold-velocities';
import type { LoadValueProvenance } from '../velocity/value-source';

interface ProvenValue {
  /** The form's field that holds it. */
  field: 'velocity' | 'bc' | 'publishedBc';
  /** Its detail is empty where the value could have come from nowhere but the keyboard. */
  provenance: LoadValueProvenance;
}

/** The measured values that a load has, with where each comes from. */
export function provenValues(
  load: ValuedLoad,
  told: ToldOfVelocities,
  rifle: Barrelled | undefined,
  developed?: DevelopedVelocity,
): ProvenValue[] {
  const { muzzleVelocity, workingG7, publishedG7 } = resolveLoadProfileProvenance(
    load,
    told,
    rifle,
    developed,
  );
  const isMeasured = told.chronographSessions.some(({ loadId }) => loadId === load.id);
  const isPublished = !!load.catalogReferences?.projectile;
  const values: (ProvenValue & { value: number; hasSource: boolean })[] = [
    {
      field: 'velocity',
      value: load.muzzleVelocityFps,
      provenance: muzzleVelocity,
      hasSource: isMeasured || developed !== undefined,
    },
    {
      field: 'bc',
      value: load.bcG7,
      provenance: workingG7,
      hasSource: isMeasured || isPublished || !!takenOverG7Of(load),
    },
    { field: 'publishedBc', value: load.publishedBcG7, provenance: publishedG7, hasSource: isPublished },
  ];
  return values
    .filter(({ value }) => value > 0)
    .map(({ field, provenance, hasSource }) => ({
      field,
      provenance: hasSource ? provenance : { ...provenance, detail: '' },
    }));
}
