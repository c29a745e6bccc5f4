import { useMemo } from 'react';
import type { VelocityWarning } from '../../cabinet/screens/record-actions';
import { useDevelopedOf } from '../../records/screens/RetoldVelocity';
import { openVelocity } from '../../records/velocity/open-velocity';
import { withChosenUnits } from '../../shared/units-in-text';

/** The same of a load's velocity as where it is shot with, also once load development has been read. */
export function useVelocityWarning(): NonNullable<VelocityWarning['velocityWarning']> {
  const developedOf = useDevelopedOf();
  return useMemo(
    () =>
      ({ kind, id }, document) => {
        const load = kind === 'load' && document.loads.find((each) => each.id === id);
        const open = load && openVelocity(load, document, developedOf(id));
        return open ? withChosenUnits(open.text, document.settings) : '';
      },
    [developedOf],
  );
}
