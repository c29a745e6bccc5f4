import { QuietLine } from '../../../ui/QuietLine';
import type { Places } from '../../workbench/place';
import { useBench } from '../bench-context';

const MISSING =
  'Required targets are not yet retained for this exact run and step. You can still enter or review Results for this routed run; this warning does not substitute another run or target.';

/** Whether the step of a run is shot at targets and there are none yet. */
export function useTargetsMissing(place: Places['run']): boolean {
  const { stages } = useBench();
  const targets = stages.stateAt(place).stages.find(({ id }) => id === 'TARGETS');
  return targets?.status === 'READY' || targets?.status === 'ACTIVE';
}

export const TargetsMissing = ({ place }: { place: Places['run'] }) =>
  useTargetsMissing(place) ? <QuietLine texts={[MISSING]} /> : null;
