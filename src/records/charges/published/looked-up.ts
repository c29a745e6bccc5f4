import { remembered } from '../../../shared/remembered';
import type { KeptAnswer } from '../../../ui/form/fields';
import { withoutQuotes } from '../names/powder-names';

// A cartridge, powder or bullet may turn out to be another one than its record said. What was entered for it until then may stand in the book's
// line for either, and only its owner knows in which they had looked.

const KEPT =
  /The maximum “(.+?)” (?:was looked up for “([^”]*)”, not for “([^”]*)”|holds for “([^”]*)” and “([^”]*)”)\./u;

const keeping = (label: string, statements: readonly string[], said: string): KeptAnswer => ({
  label,
  keeps: [...new Set(statements)].map((statement) => `The maximum “${statement}” ${said}.`),
});

/** All answers there are for maxima, each by its `statementOf`: in which of two lines of the book they stand, or that both names mean one. */
export function answersLookedUp(
  statements: readonly string[],
  names: readonly [entered: string, now: string],
  one?: string,
): KeptAnswer[] {
  const [entered, now] = names.map((name) => `“${withoutQuotes(name)}”`) as [string, string];
  return [
    keeping(
      `LOOKED UP FOR ${names[0].toUpperCase()}`,
      statements,
      `was looked up for ${entered}, not for ${now}`,
    ),
    keeping(
      `LOOKED UP FOR ${names[1].toUpperCase()}`,
      statements,
      `was looked up for ${now}, not for ${entered}`,
    ),
    ...(one ? [keeping(`BOTH ARE ONE ${one}`, statements, `holds for ${entered} and ${now}`)] : []),
  ];
}

interface LookedUp {
  name: string;
  otherName: string;
  areOne: boolean;
}

const answersBy = remembered((answers: readonly string[]): ReadonlyMap<string, readonly LookedUp[]> => {
  const told = new Map<string, LookedUp[]>();
  for (const answer of answers) {
    const [, said, name, otherName, one, same] = KEPT.exec(answer) ?? [];
    const known =
      name && otherName
        ? { name, otherName, areOne: false }
        : one && same && { name: one, otherName: same, areOne: true };
    if (said && known) told.set(said, [...(told.get(said) ?? []), known]);
  }
  return told;
});

/**
 * For what a maximum was looked up that was entered under a name, for which others it wasn't, and which mean the same, by its owner's answers;
 * undefined where they gave none. Where two phones were told otherwise, it is the one that was entered: nobody relies on it for another.
 */
export function lookedUpFor(
  answers: readonly string[],
  statement: string,
  entered: string,
  isSame: (one: string, other: string) => boolean,
): { name: string; others: string[]; alsoCalled: string[] } | undefined {
  const told = answersBy(answers).get(statement) ?? [];
  const otherWays = told.filter(({ areOne }) => !areOne);
  const isSaid = (one: string, other: string) =>
    otherWays.some(({ name, otherName }) => isSame(name, one) && isSame(otherName, other));
  const passed = [entered];
  const nextOf = (name: string) =>
    otherWays.find(
      (said) =>
        isSame(said.otherName, name) &&
        !isSaid(name, said.name) &&
        !passed.some((each) => isSame(each, said.name)),
    )?.name;
  for (let next = nextOf(entered); next; next = nextOf(next)) passed.push(next);
  const name = passed.at(-1)!;
  const besideIt = (said: readonly LookedUp[]) =>
    said.flatMap((each) =>
      isSame(each.name, name) ? each.otherName : isSame(each.otherName, name) ? each.name : [],
    );
  const others = [...new Set([...passed.slice(0, -1), ...besideIt(otherWays)])];
  const alsoCalled = besideIt(told.filter(({ areOne }) => areOne)).filter(
    (each) => !others.some((other) => isSame(other, each)),
  );
  return others.length + alsoCalled.length > 0 ? { name, others, alsoCalled } : undefined;
}
