import { LdNotice } from '../../../ui/strong/panels';
import type { Places } from '../../workbench/place';
import { useBench } from '../bench-context';

const MISSING =
  'Required targets are not yet retained for this exact run and step. You can still enter or review Results for this routed run; this warning does not substitute another run or target.';

/** Stands over a run whose step is shot at targets, until there are any. */
export function TargetsMissing({ place }: { place: Places['run'] }) {
  const { stages } = useBench();
  const targets = stages.stateAt(place).stages.find(({ id }) => id === 'TARGETS');
  const isMissing = targets?.status === 'READY' || targets?.status === 'ACTIVE';
  return isMissing ? <LdNotice warning>{MISSING}</LdNotice> : null;
}
