import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { listOf, membersOf, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { partKind } from '../catalog/categories';
import { lotIn } from '../charges/names/words-of-name';
import type { ComponentRecord, LoadProfile } from '../record-types';

// A part may have several names: a nickname, until somebody reads its label.

/** All that a part was ever called, its present name first. */
export const namesOf = ({ name, names = [] }: Pick<ComponentRecord, 'name' | 'names'>): string[] => [
  ...new Set([name, ...names]),
];

/** The parts that somebody gave another name. */
export const renamedParts = remembered((parts: readonly ComponentRecord[]): readonly ComponentRecord[] =>
  parts.filter(({ names }) => names),
);

export const isAmong = (names: readonly string[], wanted: string): boolean =>
  names.some((name) => bareName(name) === bareName(wanted));

const keyOf = ({ categoryCode }: Pick<ComponentRecord, 'categoryCode'>, name: string): string =>
  `${partKind(categoryCode)} ${bareName(name)}`;

/** A list of years is asked for the namesakes of each of its parts. */
const byName = remembered((parts: readonly ComponentRecord[]) =>
  grouped(parts, (part) => keyOf(part, part.name)),
);

/** The other parts of its kind that are called so by now. */
export const othersCalled = (
  part: ComponentRecord,
  name: string,
  parts: readonly ComponentRecord[],
): ComponentRecord[] => (byName(parts).get(keyOf(part, name)) ?? []).filter(({ id }) => id !== part.id);

/** The names that are surely a part's own: a former one is another part's, once that has it. */
export const ownNames = (part: ComponentRecord, parts: readonly ComponentRecord[]): string[] =>
  namesOf(part).filter((name) => name === part.name || othersCalled(part, name, parts).length === 0);

/** Whether two names have the same lot and other numbers: with another one it may be the next can, whatever its maker calls both. */
export function haveSameNumbers(one: string, other: string, weightGrains = 0): boolean {
  const numbersIn = (name: string) =>
    (name.replaceAll(',', '.').match(/\d+(?:\.\d+)?/g) ?? [])
      .map(Number)
      .filter((number) => number !== weightGrains);
  return lotIn(one) === lotIn(other) && isSameContent(numbersIn(one), numbersIn(other));
}

/** "Longview" and "Longview 5-25", whichever of them came first. */
export function isNamedMoreFully(one: string, other: string): boolean {
  const [name, others] = [one, other].map(bareName) as [string, string];
  return name.includes(others) || others.includes(name);
}

const MAKER = /^\p{L}{3,}\s+/u;

/**
 * Whether somebody who writes this means the part of that name: there may be more in front, mostly its maker, or that may be missing.
 * Words behind it make another part of it: "N 150 fast".
 */
export function isCalled(name: string, written: string): boolean {
  const words = written.trim().split(/\s+/);
  const endings = words.map((_, at) => words.slice(at).join(' '));
  return isAmong(endings, name) || isAmong([written], name.trim().replace(MAKER, ''));
}

/** What a record knows of its parts' names. Whoever holds its rounds to others takes all of it along. */
export type PartNames = Partial<Pick<LoadProfile, 'partNames' | 'namesTakenBack'>>;

/** Whether a load's part was only renamed from one name to the other, the later one. That stays true, whatever the load is made of since. */
export function isOnePart(
  { partNames = [], namesTakenBack = {} }: PartNames,
  one: string,
  other: string,
): boolean {
  const [, meant = one] = Object.entries(namesTakenBack).find(([taken]) => isAmong([taken], one)) ?? [];
  return partNames.some((names) => isAmong(names, meant) && isAmong(names, other));
}

/** Where a load or batch says by name what it is made of, and for what; and a rifle, what is mounted on it. */
export const NAMED = ['bullet', 'powder', 'primer', 'brass', 'cartridge', 'scope'] as const;
export type Named = (typeof NAMED)[number];

export const partNamesOf = (made: object): string[][] => listOf(membersOf(made).partNames) as string[][];

/** The names that its parts had only for a while, each with the one that it meant. */
export const takenBackIn = (made: object) =>
  membersOf(membersOf(made).namesTakenBack) as Record<string, string>;

/** What the parts that it says were called before, by what these records know: boxes go on saying that. */
export function formerPartNames(made: object, known: readonly object[] = [made]): string[] {
  const says = membersOf(made);
  const said = NAMED.map((member) => textOf(says[member])).filter(Boolean);
  return known
    .flatMap((each) => [
      ...partNamesOf(each).filter((names) => said.some((name) => isAmong(names, name))),
      ...Object.entries(takenBackIn(each)).filter(([, meant]) => isAmong(said, meant)),
    ])
    .flat();
}

/** What it says, with the names that its parts have by now: one that was only renamed is no other one. */
export function asCalledNow<Made extends object>(made: Made, now: object): Made {
  const [said, says] = [made, now].map(membersOf) as [Record<string, unknown>, Record<string, unknown>];
  /** Rounds that had another part than their load then mean that one, though the load's own was called so for a while. */
  const isAsLoad = (member: Named) => {
    const ofLoad = textOf(membersOf(said.loadSaid)[member]);
    return ofLoad === '' || isAmong([ofLoad], textOf(said[member]));
  };
  const renamed = NAMED.filter(
    (member) =>
      said[member] !== says[member] &&
      isOnePart(
        { partNames: partNamesOf(now), namesTakenBack: isAsLoad(member) ? takenBackIn(now) : {} },
        textOf(said[member]),
        textOf(says[member]),
      ),
  );
  return renamed.length > 0
    ? { ...made, ...Object.fromEntries(renamed.map((member) => [member, says[member]])) }
    : made;
}

/** A form's texts as it was begun and as they are typed, after parts got other names: each follows where nobody has typed another. */
export function withNamesFollowed<Texts extends object>(
  begun: Texts,
  typed: Texts,
  now: object,
): [begun: Texts, typed: Texts] {
  const called = asCalledNow(begun, now);
  if (called === begun) return [begun, typed];
  const [before, after, texts] = [begun, called, typed].map(membersOf);
  const followed = NAMED.filter(
    (member) => after![member] !== before![member] && texts![member] === before![member],
  );
  return [called, { ...typed, ...Object.fromEntries(followed.map((member) => [member, after![member]])) }];
}

/** What two phones have called parts: names that stand together on either of them are those of one. */
export const namesTogether = (earlier: string[][], later: string[][]): string[][] =>
  earlier.reduce((groups, names) => {
    const isOfSame = (group: string[]) => group.some((name) => isAmong(names, name));
    const all = [...new Set([...names, ...groups.filter(isOfSame).flat()])];
    return [all, ...groups.filter((group) => !isOfSame(group))];
  }, later);

/** The load or batch after one of its parts got another name. */
export function calledAnew<Made extends object>(
  made: Made,
  member: Named,
  name: string,
  names: readonly string[] = [],
): Made {
  const former = textOf(membersOf(made)[member]);
  const groups = partNamesOf(made);
  const known = [...groups.filter((each) => isAmong(each, former)).flat(), ...names, former];
  return {
    ...made,
    [member]: name,
    partNames: [
      [...new Set(known.filter((each) => each !== name)), name],
      ...groups.filter((each) => !isAmong(each, former)),
    ],
  };
}

/**
 * The same once its owner has taken a part's name back, and calls it by the former one again: nothing that is published for the other
 * name holds here any more, but what was written while the part was called so meant this one.
 */
export const withNameTakenBack = <Made extends object>(made: Made, taken: string, name: string): Made => ({
  ...made,
  partNames: partNamesOf(made).map((names) => names.filter((each) => each !== taken)),
  namesTakenBack: { ...takenBackIn(made), [taken]: name },
});

/** Two versions of which the second one may have other names for the same parts: that says nothing new of what it is made of. */
export const asNamedAlike = <Made extends object>(before: Made, now: Made): [Made, Made] =>
  isSameContent(partNamesOf(before), partNamesOf(now)) ? [before, now] : [asCalledNow(before, now), now];
