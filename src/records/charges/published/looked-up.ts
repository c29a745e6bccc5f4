import { remembered } from '../../../shared/remembered';
import { bareName } from '../../../shared/words';
import type { KeptAnswer } from '../../../ui/form/fields';
import { mayBeSameCartridge } from '../../cartridges/case-capacities';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { isNickname } from '../../parts/bullet-names';
import type { LineInDoubt } from '../known-charge';
import { areSoldAsTwo } from '../names/made-powders';
import { isOneName } from '../names/powder-names';
import { isOwnNickname } from '../names/which-powder';
import { withoutQuotes } from '../names/words-of-name';

// A cartridge, powder or bullet may turn out to be another one than its record said. What was entered for it until then may stand in the book's
// line for either, and only its owner knows in which they had looked.

const KEPT =
  /The maximum “(.+?)” (?:was looked up for “([^”]*)”, not for “([^”]*)”|holds for “([^”]*)” and “([^”]*)”)\./u;

/** Earlier releases tied an answer to one number of its line, by the time when that was entered. */
const ENTERED_AT = / \d{4}-\d\d-\d\dT[\d:.]+Z$/;

const keeping = (label: string, lines: readonly string[], said: string): KeptAnswer => ({
  label,
  keeps: [...new Set(lines)].map((line) => `The maximum “${line}” ${said}.`),
});

/**
 * All answers there are for maxima, each by its `lineOf`: in which of two lines of the book they stand. Where both names may mean one, that
 * comes first: whoever has looked it up under either would be right, and lose it.
 */
export function answersLookedUp(
  lines: readonly string[],
  names: readonly [entered: string, now: string],
  mayBeOne?: string,
): KeptAnswer[] {
  const [entered, now] = names.map((name) => `“${withoutQuotes(name)}”`) as [string, string];
  const start = mayBeOne ? 'THEY ARE TWO, AND IT IS FOR' : 'LOOKED UP FOR';
  return [
    ...(mayBeOne ? [keeping(`ONE ${mayBeOne} BY TWO NAMES`, lines, `holds for ${entered} and ${now}`)] : []),
    keeping(`${start} ${names[0].toUpperCase()}`, lines, `was looked up for ${entered}, not for ${now}`),
    keeping(`${start} ${names[1].toUpperCase()}`, lines, `was looked up for ${now}, not for ${entered}`),
  ];
}

/** The same of what was entered under a nickname, which stands in no book: only its owner knows what they had looked up for that. */
export function answersOfNickname(
  lines: readonly string[],
  names: readonly [entered: string, now: string],
): KeptAnswer[] {
  const [entered, now] = names.map((name) => `“${withoutQuotes(name)}”`) as [string, string];
  return [
    keeping(`IT WAS ${names[1].toUpperCase()}`, lines, `holds for ${entered} and ${now}`),
    keeping('IT WAS ANOTHER ONE', lines, `was looked up for ${entered}, not for ${now}`),
  ];
}

/**
 * The same of what somebody else has looked up. Whoever got it can only say whether both names mean one, or that their own book counts: then it
 * holds for what it was entered for, and for nothing here.
 */
export function answersToLent(
  lines: readonly string[],
  names: readonly [entered: string, now: string],
  mayBeOne = '',
): KeptAnswer[] {
  const [areOne, ofEntered] = answersLookedUp(lines, names, mayBeOne || 'NAME') as [KeptAnswer, KeptAnswer];
  return [...(mayBeOne ? [areOne] : []), { ...ofEntered, label: 'I GO BY MY OWN BOOK' }];
}

/** Whether nobody who knows both names would take one for the other. */
export const areSurelyTwo = (part: LineInDoubt['part'], one: string, other: string): boolean =>
  part === 'cartridge' ? !mayBeSameCartridge(one, other) : part === 'powder' && areSoldAsTwo(one, other);

/** Whether only its owner calls a powder or bullet so: that stands in no book. */
export const isNicknameOf = (part: string, name: string): boolean =>
  (part === 'powder' && isOwnNickname(name)) || (part === 'bullet' && isNickname(name));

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
    const line = said?.replace(ENTERED_AT, '');
    if (line && known) told.set(line, [...(told.get(line) ?? []), known]);
  }
  return told;
});

/** The two names of one cartridge, powder or bullet, where that is what an answer says. */
export function namesOfOneIn(answer: string): readonly [name: string, other: string] | undefined {
  const [, , , , one, other] = KEPT.exec(answer) ?? [];
  return one && other ? [one, other] : undefined;
}

type IsSame = (one: string, other: string) => boolean;

const isOfPair = (said: LookedUp, one: string, other: string, isSame: IsSame): boolean =>
  (isSame(said.name, one) && isSame(said.otherName, other)) ||
  (isSame(said.name, other) && isSame(said.otherName, one));

const isOpposite = (one: LookedUp, other: LookedUp, isSame: IsSame): boolean =>
  isOfPair(one, other.name, other.otherName, isSame) &&
  (one.areOne !== other.areOne || (!one.areOne && !isSame(one.name, other.name)));

/** What was answered of the same maxima until somebody says the opposite. */
export function lookedUpContradictedBy(said: readonly string[], kept: readonly string[]): string[] {
  const isSame: IsSame = (one, other) =>
    bareName(one) === bareName(other) || isSameCartridge(one, other) || isOneName(one, other);
  const now = answersBy(said);
  return now.size === 0
    ? []
    : kept.filter((answer) =>
        [...answersBy([answer])].some(([line, [before]]) =>
          now.get(line)?.some((each) => isOpposite(each, before!, isSame)),
        ),
      );
}

/**
 * For what a maximum was looked up that was entered under a name, for which others it wasn't, and which mean the same, by its owner's answers;
 * undefined where they gave none. Two phones that were told otherwise have said nothing yet: it goes on to hold, and its owner is asked again.
 */
export function lookedUpFor(
  answers: readonly string[],
  line: string,
  entered: string,
  isSame: IsSame,
): { name: string; others: string[]; alsoCalled: string[] } | undefined {
  const all = answersBy(answers).get(line) ?? [];
  const told = all.filter((said) => !all.some((other) => isOpposite(said, other, isSame)));
  const [ofOne, ofTwo] = [true, false].map((areOne) => told.filter((said) => said.areOne === areOne)) as [
    LookedUp[],
    LookedUp[],
  ];
  const passed = [entered];
  const nextOf = (name: string) =>
    ofTwo.find((said) => isSame(said.otherName, name) && !passed.some((each) => isSame(each, said.name)))
      ?.name;
  for (let next = nextOf(entered); next; next = nextOf(next)) passed.push(next);
  const name = passed.at(-1)!;
  const besideIt = (said: readonly LookedUp[]) =>
    said.flatMap((each) =>
      isSame(each.name, name) ? each.otherName : isSame(each.otherName, name) ? each.name : [],
    );
  // Once its part is called again as it was entered, nobody knows any more which of the two words was the slip.
  const others = [...new Set([...passed.slice(1, -1), ...besideIt(ofTwo)])].filter(
    (other) => passed.length === 1 || !isSame(other, entered),
  );
  const alsoCalled = besideIt(ofOne);
  return passed.length + others.length + alsoCalled.length > 1 ? { name, others, alsoCalled } : undefined;
}

/** Whether their owner has said of one of these maxima that it holds for what is called so by now, or of any that both names are right. */
export const isSaidToHoldFor = (
  answers: readonly string[],
  lines: readonly string[],
  [entered, now]: readonly [entered: string, now: string],
  isSame: IsSame,
): boolean => {
  const ofPair = [...answersBy(answers).values()]
    .flat()
    .filter((said) => isOfPair(said, entered, now, isSame));
  return (
    (ofPair.length > 0 && ofPair.every(({ areOne }) => areOne)) ||
    lines.some((line) => {
      const { name = '', alsoCalled = [] } = lookedUpFor(answers, line, entered, isSame) ?? {};
      return [name, ...alsoCalled].some((each) => isSame(each, now));
    })
  );
};
