import type { Doubt } from '../../ui/form/fields';
import { askingInstead } from '../../ui/form/typed-unit';

/** What speaks against a value, without the question what else it may be. */
export const factOf = ({ fact, message }: Doubt): string => fact ?? askingInstead(message, '').trim();

/**
 * Nobody has typed a value anew that stayed from another bullet or charge: it is no fresh slip, whatever speaks against it here. Its owner
 * hears that, too, but is offered no other reading of it.
 */
export function formerFirst(former: Doubt | undefined, slip: Doubt | undefined): Doubt | undefined {
  if (!former || !slip) return former ?? slip;
  return {
    ...former,
    message: `${factOf(slip)} ${former.message}`,
    isPossible: slip.isPossible,
    answer: slip.answer && { ...slip.answer, label: 'NO, CLEAR IT' },
  };
}
