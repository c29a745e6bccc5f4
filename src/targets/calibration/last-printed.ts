import { isSameContent } from '../../shared/same-content';
import { createPrintableTarget, type PrintableTarget } from './printable-target';

/** The record's sheets with this one as the one printed last, whether it was printed before or not. */
export const withPrintedTarget = <Sheet extends PrintableTarget>(
  printed: readonly Sheet[],
  sheet: Sheet,
): Sheet[] => [...printed.filter((other) => !isSameContent(other, sheet)), sheet];

/** The sheet on the frame, as far as the record tells: the one printed last. Its labels aren't in the record. */
export function lastPrintedTarget(printed: readonly PrintableTarget[]): PrintableTarget | null {
  const last = printed.at(-1);
  return last ? createPrintableTarget({ ...last, context: undefined }) : null;
}
