import type { ChronographSession } from '../chronograph-session';
import { type LoadValueProvenance, resolveLoadProfileProvenance, type ValuedLoad } from '../provenance';
import type { LoadForm } from './load-form';

interface ProvenValue {
  /** The form's field that holds it. */
  field: keyof LoadForm;
  text: string;
  provenance: LoadValueProvenance;
}

/** The measured values that a load has, with where each comes from. */
export function provenValues(load: ValuedLoad, sessions: readonly ChronographSession[]): ProvenValue[] {
  const { muzzleVelocityFps, bcG7, publishedBcG7 } = load;
  const { muzzleVelocity, workingG7, publishedG7 } = resolveLoadProfileProvenance(load, sessions);
  const values: (ProvenValue & { value: number })[] = [
    {
      field: 'velocity',
      value: muzzleVelocityFps,
      text: `${muzzleVelocityFps} fps`,
      provenance: muzzleVelocity,
    },
    { field: 'bc', value: bcG7, text: `G7 ${bcG7}`, provenance: workingG7 },
    { field: 'publishedBc', value: publishedBcG7, text: `Ref. G7 ${publishedBcG7}`, provenance: publishedG7 },
  ];
  return values.filter(({ value }) => value > 0);
}
