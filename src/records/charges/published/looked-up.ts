import { remembered } from '../../../shared/remembered';
import type { KeptAnswer } from '../../../ui/form/fields';

// A rifle may turn out to fire another cartridge than its record said, and a tin to hold another powder. What was entered until then may stand
// in the book's line for either, and only its owner knows in which they had looked.

export type LookedUpPart = 'cartridge' | 'powder';

const KEPT = /The maximum “(.+?)” was looked up for the (cartridge|powder) “([^”]*)”\./u;

/** The answer that these maxima, each by its `statementOf`, are in the book's line for this. */
export const answerLookedUp = (
  statements: readonly string[],
  part: LookedUpPart,
  name: string,
): KeptAnswer => ({
  label: `LOOKED UP FOR ${name.toUpperCase()}`,
  keeps: [...new Set(statements)].map(
    (said) => `The maximum “${said}” was looked up for the ${part} “${name}”.`,
  ),
});

/** For which cartridge or powder each maximum was looked up, by its owner's answers: for several where two phones were told otherwise. */
const toldIn = remembered((answers: readonly string[]) => {
  const told = new Map<string, string[]>();
  for (const answer of answers) {
    const [, said, part, name] = KEPT.exec(answer) ?? [];
    if (name) told.set(`${part} ${said}`, [...(told.get(`${part} ${said}`) ?? []), name]);
  }
  return told;
});

/**
 * For which one a maximum was looked up; undefined while nobody has said it. Where two phones were told otherwise, it is the one that it was
 * entered for: nobody relies on it for another.
 */
export function lookedUpFor(
  statement: string,
  [part, entered]: readonly [LookedUpPart, string],
  answers: readonly string[],
): string | undefined {
  const [first, ...others] = new Set(toldIn(answers).get(`${part} ${statement}`));
  return others.length > 0 ? entered : first;
}
