import { remembered } from '../../../shared/remembered';
import type { KeptAnswer } from '../../../ui/form/fields';
import { withoutQuotes } from '../names/powder-names';

// A cartridge, powder or bullet may turn out to be another one than its record said. What was entered for it until then may stand in the book's
// line for either, and only its owner knows in which they had looked.

const KEPT = /The maximum “(.+?)” was looked up for “([^”]*)”, not for “([^”]*)”\./u;

/** The answer that these maxima, each by its `statementOf`, are in the book's line for one of two names. */
export const answerLookedUp = (
  statements: readonly string[],
  name: string,
  otherName: string,
): KeptAnswer => ({
  label: `LOOKED UP FOR ${name.toUpperCase()}`,
  keeps: [...new Set(statements)].map(
    (said) =>
      `The maximum “${said}” was looked up for “${withoutQuotes(name)}”, not for “${withoutQuotes(otherName)}”.`,
  ),
});

interface LookedUp {
  name: string;
  otherName: string;
}

const answersBy = remembered((answers: readonly string[]): ReadonlyMap<string, readonly LookedUp[]> => {
  const told = new Map<string, LookedUp[]>();
  for (const answer of answers) {
    const [, said, name, otherName] = KEPT.exec(answer) ?? [];
    if (said && name && otherName) told.set(said, [...(told.get(said) ?? []), { name, otherName }]);
  }
  return told;
});

/**
 * For what a maximum was looked up that was entered under a name, and for which others it surely wasn't, by its owner's answers; undefined where
 * they gave none. Where two phones were told otherwise, it is the one that was entered: nobody relies on it for another.
 */
export function lookedUpFor(
  answers: readonly string[],
  statement: string,
  entered: string,
  isSame: (one: string, other: string) => boolean,
): { name: string; others: string[] } | undefined {
  const told = answersBy(answers).get(statement) ?? [];
  const isSaid = (one: string, other: string) =>
    told.some(({ name, otherName }) => isSame(name, one) && isSame(otherName, other));
  const passed = [entered];
  const nextOf = (name: string) =>
    told.find(
      (said) =>
        isSame(said.otherName, name) &&
        !isSaid(name, said.name) &&
        !passed.some((each) => isSame(each, said.name)),
    )?.name;
  for (let next = nextOf(entered); next; next = nextOf(next)) passed.push(next);
  const name = passed.at(-1)!;
  const beside = told.flatMap((said) =>
    isSame(said.name, name) ? said.otherName : isSame(said.otherName, name) ? said.name : [],
  );
  const others = [...new Set([...passed.slice(0, -1), ...beside])];
  return others.length > 0 ? { name, others } : undefined;
}
