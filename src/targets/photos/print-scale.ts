import { doubtOf } from '../../records/plausible/plausible';
import type { PrintScaleConfirmation } from './review/draft';

/** Why a bar of 100 mm can't be so long on paper. */
export const barDoubt = (mm: number) => doubtOf('checkBarMm', mm);

/** The scale that a sheet is measured by: none where a bar was measured in another unit, which would make all of it too small. */
export const soundScale = (scale: PrintScaleConfirmation | null): PrintScaleConfirmation | null =>
  scale && !barDoubt(scale.measuredHorizontalMm) && !barDoubt(scale.measuredVerticalMm) ? scale : null;
