import type { PhonePart } from '../../document/document-part';
import { textOf } from '../../shared/stored-values';
import { rangeDayInUse } from './lifecycle';

/** The Range Day that is shot with this phone. */
export const rangeDayId: PhonePart<string> = {
  belongsTo: 'phone',
  empty: () => '',
  repair: (stored, { calibration }) => rangeDayInUse(calibration, textOf(stored))?.id ?? '',
};
