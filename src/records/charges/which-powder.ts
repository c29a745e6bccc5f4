import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { bareName, listed } from '../../shared/words';
import { isInitialled, type PowderKinship, powderKinship } from './powder-names';
import { namesNothing } from './unknown-names';

// Which of the powders that the account knows a name means. Where only its owner can tell, they say so once, and the account keeps that.

/**
 * Surely this one, maybe it, or surely another one; and "unheard" where the name looks like none and says nothing: then it may be any.
 */
export type Meant = PowderKinship | 'unheard';

/** What the owner has said of a name: whether it means a certain powder. */
export interface SaidOfName {
  name: string;
  isSame: boolean;
}

/** A powder by one of its names. */
export interface KnownPowder {
  powder: string;
  names?: readonly string[];
  saidOfNames?: readonly SaidOfName[];
  isUnsaved?: boolean;
}

const isCalled = (one: string, other: string): boolean => bareName(one) === bareName(other);

/** What a name means among these powders. One that has a maximum of its own, and looks like no other, is known. */
export function whichPowder(name: string, known: readonly KnownPowder[]): (said: KnownPowder) => Meant {
  if (namesNothing(name)) return () => 'alike';
  const kinships = new Map(known.map(({ powder }) => [powder, powder && powderKinship(name, powder)]));
  const kinshipOf = ({ powder, saidOfNames = [] }: KnownPowder): PowderKinship => {
    const answer = saidOfNames.findLast((said) => isCalled(said.name, name));
    if (answer) return answer.isSame ? 'same' : 'other';
    return (kinships.get(powder) ?? powderKinship(name, powder)) || 'alike';
  };
  const isKnown = known.some((each) => !each.isUnsaved && kinshipOf(each) === 'same');
  const hasInitialled = known.some((each) => isInitialled(name, each.powder) && kinshipOf(each) !== 'other');
  return (said) => {
    const kinship = kinshipOf(said);
    const isAnswered = said.saidOfNames?.some((each) => isCalled(each.name, name));
    if (kinship === 'other') return isKnown || isAnswered ? kinship : 'unheard';
    const isFarther = kinship === 'alike' && said.powder !== '' && !isInitialled(name, said.powder);
    return hasInitialled && isFarther ? 'other' : kinship;
  };
}

/** What the owner is asked of a name that may mean one of these powders. */
export const whichPowderQuestion = (name: string, powders: readonly string[]): string =>
  `Is “${name}” another powder than ${listed([...new Set(powders)].map((powder) => `“${powder}”`))}?`;

const SAME = ' No, the same.';
const QUESTION = new RegExp(`Is “([^”]*)” another powder than ((?:“[^”]*”|[^?“])*)\\?(${SAME})?`, 'u');

export const asksWhichPowder = (message: string): boolean => QUESTION.test(message);

/** The answer, which the account keeps for that name. */
export const ANOTHER_POWDER = { kept: 'YES, ANOTHER POWDER', isAskedElsewhere: true } as const;

/** As what the account keeps that a name means this powder. */
export const samePowder = (name: string, powder: string): string =>
  whichPowderQuestion(name, [powder]) + SAME;

const answered = remembered((answers: readonly string[]) =>
  answers.flatMap((answer) => {
    const [, name = '', powders = '', same] = QUESTION.exec(answer) ?? [];
    const said: SaidOfName = { name, isSame: same !== undefined };
    return name
      ? { said, powders: [...powders.matchAll(/“([^”]*)”/gu)].map((found) => textOf(found[1])) }
      : [];
  }),
);

/** What the owner has said of other names beside this powder, whichever of its own that was. */
export const saidOfNames = ({ powder, names = [] }: KnownPowder, answers: readonly string[]): SaidOfName[] =>
  answered(answers).flatMap(({ said, powders }) =>
    [powder, ...names].some((own) => powders.some((each) => isCalled(each, own))) ? said : [],
  );
