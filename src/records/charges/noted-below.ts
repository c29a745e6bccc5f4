import { remembered, rememberedText } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { bareName } from '../../shared/words';
import type { KeptAnswer } from '../../ui/form/fields';
import {
  type Bullet,
  bulletWithWeight,
  isOfOtherLine,
  isOneBullet,
  isOtherWeight,
  mayBothWeigh,
  weightsInName,
} from '../bullet-names';
import { mayBeSameCartridge } from '../case-capacities';
import { partsOf } from './bare-numbers';
import { isSameCharge } from './charge-words';
import { isAboveMaximum, type KnownCharge, otherPartNamesOf, type Recipe } from './known-charge';
import { forHeavier, forLighter, mostBehind, TO_CHARGES } from './left-by-others';
import {
  grainsOfAmount,
  isNearMaximum,
  maximaIn,
  plainWords,
  type ToldMaximum,
  tellsOfMaximum,
} from './lower-maximum';
import type { Maximum } from './most-for-rounds';
import { saidOfBarrels } from './named-barrels';
import { shortened } from './noted-rounds';
import { openMaximaIn } from './open-maxima';
import { labelsAt, perhapsMaximaIn, tellsOfRange } from './perhaps-maximum';
import {
  hasLettersOf,
  isNamedItself,
  isOneName,
  partsOfName,
  powdersNamedIn,
  saidOfPowders,
  withoutLot,
} from './powder-names';
import { powderQuestion, saidOfNames } from './powder-question';
import type { PublishedCharge } from './published-charges';
import { asWritten } from './spelled-numbers';
import { namesNothing } from './unknown-names';
import { asSaid, whichIsMost } from './which-maximum';
import { type SaidOfName, whichPowder } from './which-powder';

// Which maximum that somebody has noted, wherever that is, speaks against a charge.

/** What a maximum is for. */
export interface Rounds extends Bullet {
  powder: string;
  cartridge: string;
}

/** Words that tell a maximum, with what their record says of the rounds. */
export interface NotedMaximum extends Rounds {
  list: string;
  recordId: string;
  /** "the part “Kestrel N 150”". */
  place: string;
  words: string;
  /** Of a value by itself, whose name says that it is the most. */
  amount?: string;
  /** Of a name, the charges that its record has or had. */
  ownCharges?: readonly number[];
  /** Said of a rifle or bullet, and of no powder: it may hold for any. */
  isForAny?: boolean;
  /** Numbers of which no word says that one is the most: whoever loads more than any is asked once. */
  amounts?: readonly string[];
  /** Until when it stood there, or for what, where its record has other words or rounds by now: see `formerMaxima`. */
  formerly?: string;
  /** Its words are gone: whoever loads more is asked once whether it still holds. */
  isWrittenOver?: boolean;
  /** For what it was written, where its record has another powder by now: whoever loads more of that is asked once whether it holds there, too. */
  writtenFor?: string;
  /** All names of each renamed powder that is named there: it holds under any of them. */
  powderNames?: readonly (readonly string[])[];
}

/** For a recipe's powder, or `maybe` for one that only its owner can tell from that. */
type Meant = NotedMaximum & {
  maybe?: string;
  /** What the words say of that one, where they name others, too. */
  said?: string;
};

const NO_ANSWERS: readonly string[] = [];

/** The powders that all noted maxima are for or may name, and the names of each renamed one. As text, by which one list is known again. */
const powdersOf = remembered((maxima: readonly NotedMaximum[]): string => {
  const renamed = [...new Set(maxima.flatMap(({ powderNames = [] }) => powderNames))];
  const powders = [...new Set([...maxima.map((each) => each.powder), ...renamed.flat()])]
    .filter(Boolean)
    .sort();
  return JSON.stringify({ powders, renamed });
});

/**
 * Gives what a noted maximum says of a powder: its record's own, or one that its words name. Whoever notes another one changes nothing of
 * that, as long as it names no new powder, and neither does an answer that is about no powder's name.
 */
const saidOfPowder = rememberedText((known) => {
  const { powders, renamed }: Record<'powders', string[]> & Record<'renamed', string[][]> = JSON.parse(known);
  const otherNames = (name: string): SaidOfName[] =>
    renamed
      .filter((names) => names.includes(name))
      .flatMap((names) => names.map((each) => ({ name: each, isSame: true })));
  const besideNames = rememberedText((told) => {
    const saidOf: Record<string, SaidOfName[]> = JSON.parse(told);
    return rememberedText((powder) => {
      const kinOf = whichPowder(powder);
      const kin = new Map(
        powders.map((name) => {
          const said = [...otherNames(name), ...saidOf[name]!];
          return [name, kinOf({ powder: name, saidOfNames: said })];
        }),
      );
      const isKin = (name: string) => ['same', 'alike'].includes(kin.get(name) ?? kinOf({ powder: name }));
      const parts = [powder, ...powders.filter(isKin)].flatMap(partsOfName);
      return remembered((noted: NotedMaximum): readonly Meant[] => {
        const isOwn = noted.powder !== '' && isKin(noted.powder);
        const bare = bareName(noted.words);
        // Which powder words name isn't soon seen, and most of them can't mean this one.
        if (!isOwn && !parts.some((part) => bare.includes(part))) return [];
        const named = powdersNamedIn(noted.words, [...powders, powder], noted.powder).filter(
          (name) => noted.powder === '' || isNamedItself(noted.words, name),
        );
        // "Harrier max 36, N 140 38" tells one of each.
        return saidOfPowders(noted.words, named).flatMap((each) => {
          const called = each.named.length > 0 ? each.named.find(isKin) : isOwn && noted.powder;
          const isOpen = called && kin.get(called) === 'alike' && !namesNothing(powder);
          return called
            ? { ...noted, isForAny: false, said: each.said, ...(isOpen && { maybe: called }) }
            : [];
        });
      });
    });
  });
  return remembered((answers: readonly string[]) =>
    besideNames(
      JSON.stringify(
        Object.fromEntries(powders.map((name) => [name, saidOfNames({ powder: name }, answers)])),
      ),
    ),
  );
});

/** What labels say without the cartridge that the first of them names; undefined where that is another one. */
function besideCartridge(
  labels: readonly string[],
  told: string,
  { rifleId, cartridge }: Recipe,
): string[] | undefined {
  const said = labels.map((label) => saidOfBarrels(label, [{ rifleId, name: '', cartridge }]));
  const named = said.find((each) => each.some((barrel) => barrel.named !== undefined));
  const isOwn = named
    ? named.some((barrel) => barrel.named?.length)
    : !told || !cartridge || mayBeSameCartridge(told, cartridge);
  return isOwn ? said.map((each) => each.map((barrel) => barrel.said).join(' ')) : undefined;
}

const NAME_BEHIND = /^[\s-]*(?:gr\p{L}*[\s-]+)?((?:\p{Lu}[\p{L}\d]*[\s-]*)+)/u;

/** "130 TMK": the bullet that is named beside a maximum. The powder has numbers, too. */
function bulletIn(words: string, own: Recipe): Bullet | undefined {
  const ofPowder = partsOf(own.powder);
  const weights = weightsInName(words).filter(
    (weight) => !ofPowder.includes(String(weight)) && mayBothWeigh(weight, own.bulletWeightGrains),
  );
  const bulletWeightGrains = weights.find((weight) => weight === own.bulletWeightGrains) ?? weights[0];
  if (!bulletWeightGrains) return undefined;
  const behind = words.slice(words.indexOf(String(bulletWeightGrains)) + String(bulletWeightGrains).length);
  return { bullet: behind.match(NAME_BEHIND)?.[1]?.trim() ?? '', bulletWeightGrains };
}

/** What a noted maximum leaves to certain rounds. */
export interface Below extends ToldMaximum {
  noted: Meant;
  /** For the load's own bullet. */
  leavesGrains: number;
  because?: string;
  /** It names the weight of the load's bullet. */
  isForOwn: boolean;
  /** All that the note may mean by the most for these rounds, as far as only its owner knows which it is. */
  among?: readonly Below[];
}

/** What a noted maximum leaves to a recipe; nothing where it names another bullet or cartridge. */
function leftTo(
  { recipe, publishedCharges }: NonNullable<KnownCharge['of']>,
  grains: number | undefined,
  noted: Meant,
): Below[] {
  const { words, amount, amounts, said: saidOfPowder = words } = noted;
  const others = [recipe.bulletWeightGrains, ...partsOf(recipe.powder).map(Number)];
  const told = amount
    ? [
        {
          shown: words.includes(amount) ? words : `${words} ${amount}`,
          amount,
          grains: grainsOfAmount(amount),
        },
      ]
    : amounts
      ? amounts
          .map((each) => ({ shown: words, amount: each, grains: grainsOfAmount(each) }))
          .filter((each) => isNearMaximum(each, grains, others))
      : noted.ownCharges
        ? maximaIn(words, grains, others, noted.ownCharges)
        : perhapsMaximaIn(words, grains, others);
  const saidOfOwn = amounts ? saidOfPowder : plainWords(saidOfPowder);
  const ofPowder = amount ? told : told.filter((each) => saidOfOwn.includes(each.amount));
  const labelled = ofPowder.flatMap((each) =>
    labelsAt(each, words, told).map((labels) => ({ each, labels })),
  );
  const left = labelled.flatMap(({ each, labels }) => {
    const said = besideCartridge(labels, noted.cartridge, recipe);
    if (said === undefined) return [];
    const named = said.map((label) => bulletIn(label, recipe)).find((bullet) => bullet);
    // What was noted at a load with another one of that weight is asked about, as it is where a plan says so.
    const isOther = (bullet: string) =>
      named && isOfOtherLine(named, { ...recipe, bullet }) && !hasLettersOf(named.bullet, bullet);
    if (isOther(recipe.bullet) && otherPartNamesOf(recipe, 'bullet', publishedCharges).every(isOther))
      return [];
    const bullet = named ?? noted;
    const most = { ...noted, ...bullet, bullet: recipe.bullet, mostGrains: each.grains };
    const isLighter = recipe.bulletWeightGrains < bullet.bulletWeightGrains;
    const ofOwn = !isOtherWeight(bullet, recipe)
      ? most
      : isLighter
        ? forLighter(most, recipe)
        : forHeavier(most, recipe, TO_CHARGES);
    const { because } = ofOwn as { because?: string };
    const isForOwn = named !== undefined && ofOwn === most;
    const shown = asWritten(each.shown, words);
    const leavesGrains = mostBehind(ofOwn);
    // What was only reckoned stands in no book: it is told out of what.
    const from =
      leavesGrains === each.grains
        ? ''
        : `${weighed(each.grains)} is the most behind ${bullet.bulletWeightGrains} gr. `;
    return { ...each, noted, shown, because: because && from + because, leavesGrains, isForOwn };
  });
  // Where one is given for the very weight, those for others say nothing.
  return left.some(({ isForOwn }) => isForOwn) ? left.filter(({ because }) => !because) : left;
}

/** A load's charge, name and notes are held to the same maxima, also once another one was noted. */
const leftToAny = remembered((publishedCharges: readonly PublishedCharge[]) =>
  rememberedText((told) => {
    const of = { recipe: JSON.parse(told), publishedCharges };
    return remembered((noted: Meant) =>
      rememberedText((grains): readonly Below[] => leftTo(of, Number(grains) || undefined, noted)),
    );
  }),
);

/** What a noted maximum leaves to these rounds beside so much powder, whichever record they are read of. */
function leftToRounds({ recipe, publishedCharges }: NonNullable<KnownCharge['of']>, grains: number) {
  const { rifleId, cartridge, powder, bullet, bulletWeightGrains, partNames } = recipe;
  const rounds = { rifleId, cartridge, powder, bullet, bulletWeightGrains, partNames };
  const left = leftToAny(publishedCharges)(JSON.stringify(rounds));
  return (noted: Meant): readonly Below[] => left(noted)(String(grains));
}

/** What a load's own notes tell as less than it has, in what they say of its powder: "book max 26.5" at 27 gr. */
export function lowerInOwnNotes(
  words: string,
  said: string,
  { of, ofLoad, answers = NO_ANSWERS }: Pick<KnownCharge, 'of' | 'ofLoad' | 'answers'>,
): Below | undefined {
  const isTold = tellsOfMaximum(words) || tellsOfRange(words);
  const told = isTold ? { words: words.trim(), said } : openMaximaIn(said);
  if (!of || !told) return undefined;
  const left = leftToRounds(of, ofLoad)({ ...of.recipe, ...told, list: 'loads', recordId: '', place: '' });
  return asSaid(left, of, answers)
    .filter(({ leavesGrains }) => isAboveMaximum(ofLoad, leavesGrains))
    .sort((a, b) => a.leavesGrains - b.leavesGrains)[0];
}

/** What is said of words, and asked until their owner has answered it. */
export interface WordsNotice {
  words: string;
  message: string;
  /** What the button says by which the charge stands all the same. */
  kept?: string;
  /** Where the question isn't whether they are right. */
  answers?: readonly KeptAnswer[];
  /** No word says that it is about a maximum at all. */
  isOpen?: boolean;
  /** What can be asked in its place by whom the answer only tells that the charge is right. */
  ofCharge?: string;
}

/** Whoever overrules a maximum reads both numbers on the button: “as recorded” is true of any charge. One that was only reckoned stands on none. */
export const overruling = (
  grains: number,
  { amount, leavesGrains }: Pick<Below, 'amount' | 'leavesGrains'>,
): string => {
  const isWritten = leavesGrains === grainsOfAmount(amount);
  return `${weighed(grains)} IS RIGHT${isWritten ? `, NOT ${weighed(leavesGrains)}` : ' ALL THE SAME'}`.toUpperCase();
};

/** The same in few words, for paper and labels. */
export const aboveNotedText = (below: WordsNotice | undefined): string =>
  below ? `ABOVE WHAT YOU HAVE NOTED: “${below.words}”` : '';

type Asked = Pick<KnownCharge, 'answers'> & { of: NonNullable<KnownCharge['of']>; grains: number };

const HOLDS = ' No, it holds.';

const formerlyText = ({ formerly }: NotedMaximum): string => (formerly ? ` (${formerly})` : '');
const placeOf = (noted: NotedMaximum): string => noted.place + formerlyText(noted);

const anotherPowder = ({ shown, noted }: Below, powder: string): string =>
  `“${shown}” is noted at ${placeOf(noted)}. Is that for another powder than ${withoutLot(powder)}?`;

/** "Max 24.5 gr in this rifle": whether its owner has said that it holds for a powder, too. */
function holdsForOwn(below: Below, { of, answers = NO_ANSWERS }: Asked): boolean | undefined {
  const own = textOf(of.recipe.powder);
  if (!below.noted.isForAny || own === '') return true;
  const questions = [own, ...otherPartNamesOf(of.recipe, 'powder', of.publishedCharges)].map((name) =>
    anotherPowder(below, name),
  );
  const isSaid = (end = '') =>
    answers.some((answer) => questions.some((question) => answer.endsWith(question + end)));
  // Two phones may have been told otherwise: then the maximum holds.
  return isSaid(HOLDS) || (isSaid() ? false : undefined);
}

/** What is asked of a charge beside a noted maximum for its powder; nothing where its owner stands by so much. */
function chargeQuestion(below: Below, { of, answers = NO_ANSWERS, grains }: Asked): WordsNotice | undefined {
  const { shown, noted, because } = below;
  const { recipe } = of;
  const begin = `“${shown}” is noted at ${noted.place}`;
  const from = `${formerlyText(noted)}.${because ? ` ${because}` : ''}${IS}`;
  const bullet = bulletWithWeight(recipe);
  const end = `${bullet && ` behind ${bullet}`}${recipe.cartridge && ` in ${recipe.cartridge}`}?`;
  const called = textOf(recipe.powder) || 'this powder';
  const names = [called, ...otherPartNamesOf(recipe, 'powder', of.publishedCharges)];
  // Whoever stands by a charge stands by less of that powder, and of no other one with its number.
  const isAnswered = answers.some((answer) => {
    const at = answer.indexOf(begin);
    if (at < 0 || !answer.endsWith(end)) return false;
    const [amount = '', powder = ''] = answer.slice(at, -end.length).split(IS).at(-1)!.split(FOR);
    const said = grainsOfAmount(amount);
    return names.some((name) => isOneName(name, powder)) && (grains <= said || isSameCharge(grains, said));
  });
  return isAnswered
    ? undefined
    : {
        words: shown,
        message: `${begin}${from}${weighed(grains)}${FOR}${called}${end}`,
        kept: overruling(grains, below),
      };
}

const IS = ' Is ';
const FOR = ' right for ';

const YES = ' Yes.';

/** "for N 150 behind Match 155 gr in .308" */
export function roundsText({ powder, cartridge, ...bullet }: Rounds): string {
  const behind = bulletWithWeight(bullet);
  const told = [behind && `behind ${behind}`, cartridge && `in ${cartridge}`].filter(Boolean);
  return powder || told.length > 0 ? ['for', powder || 'rounds', ...told].join(' ') : '';
}

/** What its owner is asked of a maximum whose record has other words or another powder by now. */
function holdsQuestion(noted: NotedMaximum): string | undefined {
  const { words, place, powder, formerly, isWrittenOver, writtenFor } = noted;
  if (isWrittenOver) {
    const told = [place, formerly, roundsText(noted)].filter(Boolean).join(' ');
    return `“${shortened(words)}” was noted at ${told}. Does it still hold?`;
  }
  return (
    writtenFor &&
    `“${shortened(words)}” was noted at ${place} ${writtenFor}. Does it hold for ${powder}, too?`
  );
}

/** The same by what they have said since: a maximum like any other, or none. */
export function asHeldStill(noted: NotedMaximum, answers: readonly string[]): NotedMaximum[] {
  const question = holdsQuestion(noted);
  if (!question) return [noted];
  const isSaid = (end = '') => answers.some((answer) => answer.endsWith(question + end));
  // Two phones may have been told otherwise: then the maximum holds.
  if (isSaid(YES)) return [{ ...noted, isWrittenOver: undefined, writtenFor: undefined }];
  return isSaid() ? [] : [noted];
}

/** What is open between a charge and a noted maximum. */
function questionAbout(below: Below, asked: Asked): WordsNotice | undefined {
  const { shown: words, noted } = below;
  const { maybe } = noted;
  const own = textOf(asked.of.recipe.powder);
  if (maybe) {
    const { message, answers } = powderQuestion(own, [maybe]);
    return { words, message: `“${words}” is noted at ${placeOf(noted)}. ${message}`, answers };
  }
  const ofCharge = chargeQuestion(below, asked);
  const message = holdsQuestion(noted);
  if (ofCharge && message) {
    const answers = [
      { label: 'YES, IT HOLDS', keeps: [message + YES] },
      { label: noted.isWrittenOver ? 'NO, IT HOLDS NO MORE' : 'NO, IT DOES NOT', keeps: [message] },
    ];
    return { ...ofCharge, message, answers, ofCharge: ofCharge.message };
  }
  if (ofCharge && below.among) {
    const told = `“${shortened(noted.words)}” is noted at ${placeOf(noted)}.`;
    return { ...ofCharge, ...whichIsMost(told, below.among, asked.of), ofCharge: ofCharge.message };
  }
  if (!ofCharge || holdsForOwn(below, asked)) return ofCharge;
  const another = anotherPowder(below, own);
  const answers = [
    { label: `NO, IT HOLDS FOR ${withoutLot(own).toUpperCase()}`, keeps: [another + HOLDS] },
    { label: 'YES, FOR ANOTHER POWDER', keeps: [another] },
  ];
  return { ...ofCharge, message: another, answers, ofCharge: ofCharge.message };
}

export type KnownOfNotes = Pick<KnownCharge, 'maxima' | 'ownIds' | 'loadId' | 'of' | 'answers'>;

/** All that somebody has noted of a recipe's rounds as the most, wherever that is. */
function notedOf({ maxima = [], loadId, of, answers = NO_ANSWERS }: KnownOfNotes): Meant[] {
  if (!of || maxima.length === 0) return [];
  const { recipe } = of;
  const own = textOf(recipe.powder);
  // What stands at a rifle is said of that one: another barrel has its own.
  const isOtherRifle = (id: string) => Boolean(recipe.rifleId) && recipe.rifleId !== id;
  const named = maxima.flatMap(saidOfPowder(powdersOf(maxima))(answers)(own));
  // Where a load names no powder, its notes tell of whatever its rounds have. So do those of its rifle and bullet.
  const isOfOwn = (noted: NotedMaximum) =>
    noted.list === 'rifles' ? noted.recordId === recipe.rifleId : isOneBullet(noted, recipe);
  const isNamed = (noted: NotedMaximum) =>
    named.some(({ recordId, words }) => recordId === noted.recordId && words === noted.words);
  const unnamed = maxima.filter(
    (noted) =>
      (noted.recordId === loadId && noted.powder === '') ||
      (noted.isForAny && isOfOwn(noted) && !isNamed(noted)),
  );
  return [...named, ...unnamed].filter(
    ({ list, recordId }) => !(list === 'rifles' && isOtherRifle(recordId)),
  );
}

/** What all that leaves to such a charge, the lowest first. */
function leftByNotes(known: KnownOfNotes, grains: number): Below[] {
  const { of, ownIds = [], answers = NO_ANSWERS } = known;
  if (!of) return [];
  const left = notedOf(known)
    .flatMap((noted) => asSaid(leftToRounds(of, grains)(noted), of, answers))
    .sort((a, b) => a.leavesGrains - b.leavesGrains);
  const isOpen = ({ noted, among }: Below) => among !== undefined && noted.amounts !== undefined;
  // Whoever has written another maximum for these very rounds in its place has said that the former one holds no more.
  const isToldAgain = ({ noted, leavesGrains }: Below) =>
    left.some(
      (other) =>
        !other.noted.formerly &&
        !isOpen(other) &&
        other.noted.recordId === noted.recordId &&
        (other.leavesGrains <= leavesGrains || (noted.isWrittenOver && !other.because)),
    );
  // What is written for the very bullet, and is less than a lighter one takes, needn’t be reckoned.
  const isReckonedInVain = ({ grains: most, leavesGrains }: Below) =>
    leavesGrains < most && left.some((other) => !other.because && !other.among && other.leavesGrains < most);
  return left.filter((each) => {
    const { list, recordId, formerly } = each.noted;
    if (isReckonedInVain(each)) return false;
    // Nobody is asked at each load what the numbers at another one are.
    if (isOpen(each) && list === 'loads' && recordId !== known.loadId) return false;
    if (formerly) return !isToldAgain(each);
    // Own notes are asked about where they stand, as far as they were written for what the rounds are made of.
    return !ownIds.includes(recordId) || isOtherWeight(each.noted, of.recipe);
  });
}

/**
 * What was noted for this powder at other rifles of the same cartridge, where that is less than a charge. Each barrel has its own maximum: it
 * is told, and nobody is warned.
 */
export function lessAtOtherRifles(grains: number, { of, maxima = [], answers }: KnownOfNotes): string[] {
  const rifleId = of?.recipe.rifleId;
  const noted = maxima.filter(
    ({ list, recordId, isForAny }) => list === 'rifles' && recordId !== rifleId && !isForAny,
  );
  return noted.flatMap((each) => {
    const there = of && { ...of, recipe: { ...of.recipe, rifleId: each.recordId } };
    const [most] = notedFor({ of: there, maxima: [each], answers }, grains);
    return most?.noted && isAboveMaximum(grains, most.mostGrains)
      ? `“${most.noted.words}” is noted at ${most.noted.place}, which has this cartridge, too.`
      : [];
  });
}

/** What noted maxima leave to rounds with about so much powder, or with any, the lowest first: words are held to them as to a published one. */
export function notedFor(known: KnownOfNotes, grains = 0): Maximum[] {
  const { of, answers } = known;
  if (!of) return [];
  const left = leftByNotes(known, grains).filter(
    (each) => !(each.among && each.noted.amounts) && holdsForOwn(each, { of, answers, grains }) !== false,
  );
  // The same number is noted in many places.
  return left
    .filter(({ leavesGrains }, i) => leavesGrains !== left[i - 1]?.leavesGrains)
    .map(({ leavesGrains, shown: words, noted }) => ({
      mostGrains: leavesGrains,
      noted: { words, place: placeOf(noted) },
    }));
}

/** Each lower maximum that holds for a charge, with what is open between them: nothing where the owner stands by the charge. */
function heldAgainst(grains: number, known: KnownOfNotes): { below: Below; question?: WordsNotice }[] {
  const { of, answers = NO_ANSWERS } = known;
  if (!of || grains <= 0) return [];
  const asked = { of, answers, grains };
  return leftByNotes(known, grains)
    .filter((each) => isAboveMaximum(grains, each.leavesGrains) && holdsForOwn(each, asked) !== false)
    .map((each) => ({ below: each, question: questionAbout(each, asked) }));
}

/** What stands at a charge, or is asked of it, because its owner has noted less as the most: the lowest that wasn't compared with it. */
export function notedBelow(grains: number, known: KnownOfNotes): WordsNotice | undefined {
  const held = heldAgainst(grains, known);
  // The same number is noted in many places.
  const isCompared = ({ leavesGrains }: Below) =>
    held.some(({ below, question }) => below.leavesGrains === leavesGrains && !question);
  return held.find(({ below, question }) => question && !isCompared(below))?.question;
}

/** Says that somebody stands by a charge above a maximum: whoever noted that one sees it, too. */
export const overruledText = (grains: number, words: string, place = ''): string =>
  `${weighed(grains)} was called right, though “${words}” is noted${place && ` at ${place}`}.`;

/** The same of all that was noted elsewhere. */
export const overruledBy = (grains: number, known: KnownOfNotes): string[] =>
  heldAgainst(grains, known).flatMap(({ below: { shown, noted, because }, question }) =>
    question ? [] : [overruledText(grains, shown, placeOf(noted)), because].filter(Boolean).join(' '),
  );
