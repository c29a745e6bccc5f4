import { grouped } from '../../../shared/grouped';
import { remembered, rememberedText } from '../../../shared/remembered';
import { textOf } from '../../../shared/stored-values';
import { listed } from '../../../shared/words';
import type { Doubt, KeptAnswer } from '../../../ui/form/fields';
import { namesOfOneIn } from '../published/looked-up';
import { isSold } from './made-powders';
import { isOneName, isSurelyOne, powderKinship } from './powder-names';
import { contradictedBy, type SaidOfTwo } from './said-of-two';
import { isOwnNickname, type KnownPowder, type SaidOfName, whichPowder } from './which-powder';
import { withoutQuotes } from './words-of-name';

// What the owner is asked where a name may mean one of several powders, and what the account keeps of the answer: for good, on all phones,
// and for these two names wherever either of them stands.

// With quotes of its own in it, an answer couldn't be read again.
const quoted = (name: string): string => `“${withoutQuotes(name)}”`;
const another = (name: string, powders: string): string =>
  `Is ${quoted(name)} another powder than ${powders}?`;

const SAME = ' No, the same.';
const QUESTION = new RegExp(`Is “([^”]*)” another powder than ((?:“[^”]*”|[^?“])*)\\?(${SAME})?`, 'u');

/** As what the account keeps that two names mean one powder. */
const samePowder = (name: string, powder: string): string => another(name, quoted(powder)) + SAME;

/** The way back for whoever has called a powder another one by a slip. */
export const asSamePowder = (name: string, powder: string): KeptAnswer => ({
  label: `IT IS ${powder.toUpperCase()} AFTER ALL`,
  keeps: [samePowder(name, powder)],
});

/** Whoever chooses one of several powders has said that it is none of those that aren’t even called alike. */
export const asNoneOf = (powder: string, others: readonly string[]): string[] =>
  others
    .filter((other) => powderKinship(other, powder) === 'other')
    .map((other) => another(powder, quoted(other)));

/** A question has no room for more. */
const MOST_NAMED = 2;

/** Each powder once, with all that it is called here: a nickname stands behind what its tin says, once its owner has told which that is. */
function byPowder(powders: readonly KnownPowder[]): [powder: string, names: string[]][] {
  const onTins = powders.filter(({ powder }) => isSold(powder));
  const told = grouped(
    powders.map(({ powder }) => powder),
    (name) => [...onTins, ...powders].find((known) => whichPowder(name)(known) === 'same')?.powder ?? name,
  );
  return [...told].map(([powder, names]) => [powder, [...new Set([powder, ...names])]]);
}

export const distinctPowders = (powders: readonly KnownPowder[]): string[] =>
  byPowder(powders).map(([powder]) => powder);

/** The same of a name that somebody may have mistyped: to keep it is the answer for all of these. */
export const anotherPowderQuestion = (name: string, powders: readonly string[]): string =>
  another(name, listed(distinctPowders(powders.map((powder) => ({ powder }))).map(quoted)));

export const ANOTHER_POWDER = 'YES, ANOTHER POWDER';

/** Asks which powder a name means that may be one of these. */
export function powderQuestion(name: string, powders: readonly KnownPowder[]) {
  const distinct = byPowder(powders);
  const [first = '', ...others] = distinct.map(([powder]) => quoted(powder));
  const apart = (from: typeof distinct) =>
    from.flatMap(([, names]) => names.map((powder) => another(name, quoted(powder))));
  return {
    message: another(
      name,
      others.length < MOST_NAMED ? listed([first, ...others]) : `${first} and ${others.length} others here`,
    ),
    answers: [
      ...distinct.map(([powder]) => ({
        label: `NO, IT IS ${powder.toUpperCase()}`,
        keeps: [
          samePowder(name, powder),
          ...apart(distinct.filter(([other]) => powderKinship(other, powder) === 'other')),
        ],
      })),
      { label: ANOTHER_POWDER, keeps: apart(distinct) },
    ],
  } satisfies Doubt;
}

interface Answer {
  name: string;
  powders: readonly string[];
  isSame: boolean;
  /** The powder itself got its second name: no jar did. */
  isRenamed?: boolean;
}

const answersIn = (kept: readonly string[]): Answer[] =>
  kept.flatMap((answer) => {
    // Whoever has said it of a maximum isn't asked the same of the two names.
    const ofMaximum = namesOfOneIn(answer);
    if (ofMaximum) {
      const [name, now] = ofMaximum;
      return { name, powders: [now], isSame: true, isRenamed: !isOwnNickname(name) };
    }
    const [, name = '', told = '', same] = QUESTION.exec(answer) ?? [];
    const powders = [...told.matchAll(/“([^”]*)”/gu)].map((found) => textOf(found[1]));
    return name ? { name, powders, isSame: same !== undefined } : [];
  });

const OF_POWDERS = {
  saidIn: (answer: string): SaidOfTwo[] =>
    answersIn([answer]).flatMap(({ name, powders, isSame }) =>
      powders.map((powder) => ({ names: [name, powder], isSame })),
    ),
  isOne: isOneName,
};

/** What was answered of two powders until somebody says the opposite. */
export const powdersContradictedBy = (said: readonly string[], kept: readonly string[]): string[] =>
  contradictedBy(said, kept, OF_POWDERS);

const saidOfPowders = remembered((kept: readonly string[]) => kept.flatMap(OF_POWDERS.saidIn));

/** Nicknames of which their owner has said that they mean a powder by one of these names: the tin is the same, whatever its label turns out to say. */
export const nicknamesOf = (names: readonly string[], kept: readonly string[]): string[] =>
  saidOfPowders(kept)
    .filter(({ isSame }) => isSame)
    .flatMap(({ names: [one, other] }) => [
      { own: one, nickname: other },
      { own: other, nickname: one },
    ])
    .flatMap(({ own, nickname }) =>
      !isSold(nickname) && names.some((name) => isOneName(name, own)) ? nickname : [],
    );

/** By which answers a name means a powder that is called otherwise, each with the one that takes it back. */
export function saidToBePowder(
  name: string,
  { powder, names = [] }: KnownPowder,
  kept: readonly string[],
): (Pick<SaidOfTwo, 'names'> & { keeps: string[] })[] {
  const own = [powder, ...names];
  // It means that one without any answer.
  if (own.some((each) => isSurelyOne(each, name))) return [];
  const isOwn = (said: string) => own.some((each) => isSurelyOne(each, said));
  return saidOfPowders(kept)
    .filter(
      ({ names: [one, other], isSame }) =>
        isSame && ((isOneName(one, name) && isOwn(other)) || (isOneName(other, name) && isOwn(one))),
    )
    .map(({ names }) => ({ names, keeps: [another(names[0], quoted(names[1]))] }));
}

/** What an answer says of a name beside one of a powder's own. */
function saidBeside(own: string, { name, powders, isSame }: Answer): SaidOfName[] {
  if (powders.some((powder) => isOneName(powder, own))) return [{ name, isSame }];
  if (isOneName(name, own)) return powders.map((powder) => ({ name: powder, isSame }));
  if (!isSame) return [];
  // Whoever calls their N 140 “Oma” has said that it is no N 160, either.
  const meant = powders.map((powder) => whichPowder(powder)({ powder: own }));
  return meant.flatMap((kin) => (kin === 'same' || kin === 'other' ? { name, isSame: kin === 'same' } : []));
}

/** That two powders are others stays true of one that has two names. A label is no name of a powder: a jar may be filled with another one. */
function saidByOtherName(said: readonly SaidOfName[], answers: readonly Answer[]): SaidOfName[] {
  const isSaid = (name: string) => said.some((each) => isOneName(each.name, name));
  return answers
    .filter(
      ({ isSame, name, powders, isRenamed }) =>
        isSame && (isRenamed || ![name, ...powders].some(isOwnNickname)),
    )
    .flatMap(({ name, powders }) =>
      powders.flatMap((powder) => [[name, powder] as const, [powder, name] as const]),
    )
    .flatMap(([known, other]) =>
      !isSaid(other) && said.some((each) => !each.isSame && isOneName(each.name, known))
        ? { name: other, isSame: false }
        : [],
    );
}

const saidBesideName = remembered((kept: readonly string[]) => {
  const answers = answersIn(kept);
  return rememberedText((own) => {
    const said = answers.flatMap((answer) => saidBeside(own, answer));
    return [...said, ...saidByOtherName(said, answers)];
  });
});

/**
 * What the owner has said of other names beside this powder, whichever of its own that was: an answer on what it was called by mistake ends
 * with that name. That two of its own are two powders they have taken back: they gave it the other one's name since.
 */
export function saidOfNames({ powder, names = [] }: KnownPowder, kept: readonly string[]): SaidOfName[] {
  const own = [
    ...new Set([powder, ...names.filter((name, at) => at === 0 || isSurelyOne(powder, name))]),
  ].filter(Boolean);
  return own
    .flatMap(saidBesideName(kept))
    .filter(({ name, isSame }) => isSame || !own.some((each) => isOneName(each, name)));
}
