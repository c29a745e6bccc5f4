import type { Doubt } from '../../../ui/form/fields';
import { powdersInUse } from '../published/published-names';
import { areSoldAsTwo } from './made-powders';
import { isOneDigitOff, powderKinship } from './powder-names';

// “S355” for S335, “N 140” for N 150: one wrong key makes another real powder, and nothing that is known of the usual one holds for it.

/** Asked of a powder that nobody has used here, beside one that is: once it has a part or load of its own, it is no slip. */
export function oneKeyOffDoubt(
  name: string,
  document: Parameters<typeof powdersInUse>[0],
): Doubt | undefined {
  if (!/\d/.test(name)) return undefined;
  const used = powdersInUse(document);
  const usual = used.find((each) => isOneDigitOff(each, name));
  return usual && !used.some((each) => powderKinship(each, name) === 'same')
    ? {
        message: `You have ${usual}, and ${name.trim()} is new here. Is it another powder?`,
        instead: usual,
        // Whoever types what stands on another tin has probably bought that.
        isSound: areSoldAsTwo(usual, name),
      }
    : undefined;
}
