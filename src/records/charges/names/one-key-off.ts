import { bareName } from '../../../shared/words';
import type { Doubt } from '../../../ui/form/fields';
import { powdersInUse } from '../published/published-names';
import { areSoldAsTwo } from './made-powders';
import { powderKinship, withoutLot } from './powder-names';

// “S355” for S335, “N 140” for N 150: one wrong key makes another real powder, and nothing that is known of the usual one holds for it.

const FEWEST_LETTERS = 3;

/** A maker is often left out, so the ends of both names are compared. */
function isOneDigitOff(one: string, other: string): boolean {
  const names = [one, other].map((name) => bareName(withoutLot(name)));
  const length = Math.min(...names.map((name) => name.length));
  const [end = '', otherEnd = ''] = names.map((name) => name.slice(-length));
  const changed = [...end].flatMap((letter, at) => (letter === otherEnd[at] ? [] : letter + otherEnd[at]));
  return length >= FEWEST_LETTERS && changed.length === 1 && /^\d\d$/.test(changed[0]!);
}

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
