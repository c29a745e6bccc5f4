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
import { grainsOfAmount, isNearMaximum, maximaIn, plainWords, type ToldMaximum } from './lower-maximum';
import type { Maximum } from './most-for-rounds';
import { saidOfBarrels } from './named-barrels';
import { labelsAt, perhapsMaximaIn } from './perhaps-maximum';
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
  /** Nothing says that it is the most: whoever loads more is asked once. */
  isUnexplained?: boolean;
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
  const powders = [...new Set([...maxima.map((each) => each.powder), ...renamed.flat()])].filter(Boolean);
  return JSON.stringify({ powders, renamed });
});

/**
 * Gives what a noted maximum says of a powder: its record's own, or one that its words name. Whoever notes another one changes nothing of
 * that, as long as it names no new powder.
 */
const saidOfPowder = rememberedText((known) => {
  const { powders, renamed }: Record<'powders', string[]> & Record<'renamed', string[][]> = JSON.parse(known);
  const otherNames = (name: string): SaidOfName[] =>
    renamed
      .filter((names) => names.includes(name))
      .flatMap((names) => names.map((each) => ({ name: each, isSame: true })));
  return remembered((answers: readonly string[]) =>
    rememberedText((powder) => {
      const kinOf = whichPowder(powder);
      const kin = new Map(
        powders.map((name) => {
          const said = [...otherNames(name), ...saidOfNames({ powder: name }, answers)];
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
    }),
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

interface Below extends ToldMaximum, Pick<Meant, 'place' | 'maybe' | 'isForAny' | 'isUnexplained'> {
  /** For the load's own bullet. */
  leavesGrains: number;
  because?: string;
  /** It names the weight of the load's bullet. */
  isForOwn: boolean;
}

/** What a noted maximum leaves to a recipe; nothing where it names another bullet or cartridge. */
function leftTo(
  { recipe, publishedCharges }: NonNullable<KnownCharge['of']>,
  grains: number | undefined,
  noted: Meant,
): Below[] {
  const { words, amount, place, said: saidOfPowder = words } = noted;
  const others = [recipe.bulletWeightGrains, ...partsOf(recipe.powder).map(Number)];
  const told = amount
    ? [
        {
          shown: words.includes(amount) ? words : `${words} ${amount}`,
          amount,
          grains: grainsOfAmount(amount),
        },
      ].filter((each) => !noted.isUnexplained || isNearMaximum(each, grains, others))
    : noted.ownCharges
      ? maximaIn(words, grains, others, noted.ownCharges)
      : perhapsMaximaIn(words, grains, others);
  const ofPowder = amount ? told : told.filter((each) => plainWords(saidOfPowder).includes(each.amount));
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
    const { maybe, isForAny, isUnexplained } = noted;
    const shown = asWritten(each.shown, words);
    const meant = { place, maybe, isForAny, isUnexplained };
    return { ...each, ...meant, shown, because, leavesGrains: mostBehind(ofOwn), isForOwn };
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

/** All that speak against a charge, the lowest first. */
const allBelow = (grains: number, of: NonNullable<KnownCharge['of']>, noted: readonly Meant[]): Below[] =>
  noted
    .flatMap(leftToRounds(of, grains))
    .filter(({ leavesGrains }) => isAboveMaximum(grains, leavesGrains))
    .sort((a, b) => a.leavesGrains - b.leavesGrains);

/** What a load's own notes tell as less than it has, in what they say of its powder: "book max 26.5" at 27 gr. */
export const lowerInOwnNotes = (
  words: string,
  said: string,
  { of, ofLoad }: Pick<KnownCharge, 'of' | 'ofLoad'>,
): ToldMaximum | undefined =>
  of && allBelow(ofLoad, of, [{ ...of.recipe, words, said, list: 'loads', recordId: '', place: '' }])[0];

/** What is said of words, and asked until their owner has answered it. */
export interface WordsNotice {
  words: string;
  message: string;
  /** What the button says by which the charge stands all the same. */
  kept?: string;
  /** Where the question isn't whether they are right. */
  answers?: readonly KeptAnswer[];
  /** What can be asked in its place by whom the answer only tells that the charge is right. */
  ofCharge?: string;
}

/** Whoever overrules a maximum reads both numbers on the button: “as recorded” is true of any charge. */
export const overruling = (grains: number, most: number): string =>
  `${weighed(grains)} IS RIGHT, NOT ${weighed(most)}`.toUpperCase();

/** The same in few words, for paper and labels. */
export const aboveNotedText = (below: WordsNotice | undefined): string =>
  below ? `ABOVE WHAT YOU HAVE NOTED: “${below.words}”` : '';

type Asked = Pick<KnownCharge, 'answers'> & { of: NonNullable<KnownCharge['of']>; grains: number };

const HOLDS = ' No, it holds.';

const anotherPowder = ({ shown, place }: Below, powder: string): string =>
  `“${shown}” is noted at ${place}. Is that for another powder than ${withoutLot(powder)}?`;

/** "Max 24.5 gr in this rifle": whether its owner has said that it holds for a powder, too. */
function holdsForOwn(below: Below, { of, answers = NO_ANSWERS }: Asked): boolean | undefined {
  const own = textOf(of.recipe.powder);
  if (!below.isForAny || own === '') return true;
  const questions = [own, ...otherPartNamesOf(of.recipe, 'powder', of.publishedCharges)].map((name) =>
    anotherPowder(below, name),
  );
  const isSaid = (end = '') =>
    answers.some((answer) => questions.some((question) => answer.endsWith(question + end)));
  // Two phones may have been told otherwise: then the maximum holds.
  return isSaid(HOLDS) || (isSaid() ? false : undefined);
}

/** What is asked of a charge beside a noted maximum for its powder; nothing where its owner stands by so much. */
function chargeQuestion(
  { shown, place, because, leavesGrains }: Below,
  { of, answers = NO_ANSWERS, grains }: Asked,
): WordsNotice | undefined {
  const { recipe } = of;
  const begin = `“${shown}” is noted at ${place}.${because ? ` ${because}` : ''} Is `;
  const bullet = bulletWithWeight(recipe);
  const end = `${bullet && ` behind ${bullet}`}${recipe.cartridge && ` in ${recipe.cartridge}`}?`;
  const called = textOf(recipe.powder) || 'this powder';
  const names = [called, ...otherPartNamesOf(recipe, 'powder', of.publishedCharges)];
  // Whoever stands by a charge stands by less of that powder, and of no other one with its number.
  const isAnswered = answers.some((answer) => {
    const from = answer.indexOf(begin);
    if (from < 0 || !answer.endsWith(end)) return false;
    const [amount = '', powder = ''] = answer.slice(from + begin.length, -end.length).split(FOR);
    const said = grainsOfAmount(amount);
    return names.some((name) => isOneName(name, powder)) && (grains <= said || isSameCharge(grains, said));
  });
  return isAnswered
    ? undefined
    : {
        words: shown,
        message: `${begin}${weighed(grains)}${FOR}${called}${end}`,
        kept: overruling(grains, leavesGrains),
      };
}

const FOR = ' right for ';

/** "Moenie 45.2 gr verbygaan nie": no list has all words by which people tell the most. */
const mostQuestion = ({ words, place, amount = '' }: Pick<NotedMaximum, 'words' | 'place' | 'amount'>) =>
  `“${words}” is noted at ${place}. Is ${weighed(grainsOfAmount(amount))} the most for these rounds?`;

const IS_MOST = ' Yes.';

/** A number that nothing explains, by what its owner has said of it: a maximum like any other, or none. */
export function asExplained(noted: NotedMaximum, answers: readonly string[]): NotedMaximum[] {
  if (!noted.isUnexplained) return [noted];
  const question = mostQuestion(noted);
  const isSaid = (end = '') => answers.some((answer) => answer.endsWith(question + end));
  // Two phones may have been told otherwise: then the maximum holds.
  if (isSaid(IS_MOST)) return [{ ...noted, isUnexplained: undefined }];
  return isSaid() ? [] : [noted];
}

/** What is open between a charge and a noted maximum. */
function questionAbout(below: Below, asked: Asked): WordsNotice | undefined {
  const { shown: words, place, maybe } = below;
  const own = textOf(asked.of.recipe.powder);
  if (maybe) {
    const { message, answers } = powderQuestion(own, [maybe]);
    return { words, message: `“${words}” is noted at ${place}. ${message}`, answers };
  }
  const ofCharge = chargeQuestion(below, asked);
  if (ofCharge && below.isUnexplained) {
    const message = mostQuestion({ ...below, words });
    const answers = [
      { label: `YES, NO MORE THAN ${weighed(below.grains).toUpperCase()}`, keeps: [message + IS_MOST] },
      { label: 'NO, IT IS SOMETHING ELSE', keeps: [message] },
    ];
    return { ...ofCharge, message, answers, ofCharge: ofCharge.message };
  }
  if (!ofCharge || holdsForOwn(below, asked)) return ofCharge;
  const message = anotherPowder(below, own);
  const answers = [
    { label: `NO, IT HOLDS FOR ${withoutLot(own).toUpperCase()}`, keeps: [message + HOLDS] },
    { label: 'YES, FOR ANOTHER POWDER', keeps: [message] },
  ];
  return { ...ofCharge, message, answers, ofCharge: ofCharge.message };
}

export type KnownOfNotes = Pick<KnownCharge, 'maxima' | 'ownIds' | 'loadId' | 'of' | 'answers'>;

/** All that somebody has noted of a recipe's rounds as the most, wherever that is. */
function notedOf({ maxima = [], ownIds = [], loadId, of, answers = NO_ANSWERS }: KnownOfNotes): Meant[] {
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
    ({ list, recordId }) => !ownIds.includes(recordId) && !(list === 'rifles' && isOtherRifle(recordId)),
  );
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
  const left = notedOf(known)
    .flatMap(leftToRounds(of, grains))
    .filter((each) => !each.isUnexplained && holdsForOwn(each, { of, answers, grains }) !== false)
    .sort((a, b) => a.leavesGrains - b.leavesGrains);
  // The same number is noted in many places.
  return left
    .filter(({ leavesGrains }, i) => leavesGrains !== left[i - 1]?.leavesGrains)
    .map(({ leavesGrains, shown: words, place }) => ({ mostGrains: leavesGrains, noted: { words, place } }));
}

/** Each lower maximum that holds for a charge, with what is open between them: nothing where the owner stands by the charge. */
function heldAgainst(grains: number, known: KnownOfNotes): { below: Below; question?: WordsNotice }[] {
  const { of, answers = NO_ANSWERS } = known;
  if (!of || grains <= 0) return [];
  const asked = { of, answers, grains };
  return allBelow(grains, of, notedOf(known))
    .filter((each) => holdsForOwn(each, asked) !== false)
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
  heldAgainst(grains, known).flatMap(({ below: { shown, place }, question }) =>
    question ? [] : overruledText(grains, shown, place),
  );
