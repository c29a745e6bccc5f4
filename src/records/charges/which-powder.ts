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

/** A powder by a name, with all others that it has and those that its owner has said are of other powders. */
export interface KnownPowder {
  powder: string;
  names?: readonly string[];
  notCalled?: readonly string[];
  isUnsaved?: boolean;
}

const isIn = (names: readonly string[], wanted: string): boolean =>
  names.some((name) => bareName(name) === bareName(wanted));

export function whichPowder(
  name: string,
  known: readonly KnownPowder[],
): (said: Pick<KnownPowder, 'powder' | 'notCalled'>) => Meant {
  if (namesNothing(name)) return () => 'alike';
  const kinships = new Map(
    known.map(({ powder }) => [powder, powder ? powderKinship(name, powder) : 'alike']),
  );
  const isKnown = known.some(
    ({ powder, isUnsaved }) => powder !== '' && !isUnsaved && kinships.get(powder) === 'same',
  );
  const isMeant = ({ powder, notCalled = [] }: KnownPowder) =>
    kinships.get(powder) !== 'other' && !isIn(notCalled, name);
  const initialled = known.filter((each) => isMeant(each) && isInitialled(name, each.powder));
  return ({ powder, notCalled = [] }) => {
    const kinship = kinships.get(powder) ?? powderKinship(name, powder);
    if (kinship === 'same') return kinship;
    if (isIn(notCalled, name)) return 'other';
    if (kinship === 'other') return isKnown ? kinship : 'unheard';
    const isNearer = powder === '' || initialled.length === 0 || isInitialled(name, powder);
    return isNearer ? kinship : 'other';
  };
}

/** What the owner is asked of a name that may mean one of these powders. */
export const whichPowderQuestion = (name: string, powders: readonly string[]): string =>
  `Is “${name}” another powder than ${listed([...new Set(powders)].map((powder) => `“${powder}”`))}?`;

const QUESTION = /Is “([^”]*)” another powder than ([^?]*)\?/u;

export const asksWhichPowder = (message: string): boolean => QUESTION.test(message);

/** The answer, which the account keeps for that name. */
export const ANOTHER_POWDER = { kept: 'YES, ANOTHER POWDER', isAskedElsewhere: true } as const;

const toldApart = remembered((answers: readonly string[]): [name: string, others: string[]][] =>
  answers.flatMap((answer) => {
    const [, name, others] = QUESTION.exec(answer) ?? [];
    return name && others
      ? [[name, [...others.matchAll(/“([^”]*)”/gu)].map((found) => textOf(found[1]))]]
      : [];
  }),
);

/** The names that the owner has said mean another powder than this one, whichever of its own names that was said of. */
export const notCalledSo = ({ powder, names = [] }: KnownPowder, answers: readonly string[]): string[] =>
  toldApart(answers).flatMap(([name, others]) =>
    [powder, ...names].some((own) => isIn(others, own)) ? name : [],
  );
