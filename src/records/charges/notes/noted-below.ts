import { remembered, rememberedText } from '../../../shared/remembered';
import { textOf } from '../../../shared/stored-values';
import { weighed } from '../../../shared/units';
import type { KeptAnswer } from '../../../ui/form/fields';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { bulletWithWeight, isOneBullet, isOtherWeight } from '../../parts/bullet-names';
import { isAboveMaximum, type KnownCharge, otherPartNamesOf } from '../known-charge';
import type { Maximum } from '../most-for-rounds';
import { isOneName, withoutLot } from '../names/powder-names';
import { powderQuestion } from '../names/powder-question';
import { whichPowder } from '../names/which-powder';
import { isSameCharge } from '../numbers/charge-words';
import { isPublishedFor } from '../published/counting-maxima';
import type { PublishedCharge } from '../published/published-charges';
import { type Below, leftToRounds, type Meant, type NotedMaximum, notedOfPowder } from './left-by-notes';
import { grainsOfAmount, tellsOfMaximum } from './lower-maximum';
import { shortened } from './noted-rounds';
import { openMaximaIn } from './open-maxima';
import { tellsOfRange } from './perhaps-maximum';
import { holdsQuestion, isInDoubt } from './still-holding';
import { asSaid, whichIsMost } from './which-maximum';

// Which maximum that somebody has noted, wherever that is, speaks against a charge.

const NO_ANSWERS: readonly string[] = [];

/** What a load's own notes tell as less than it has, in what they say of its powder: "book max 26.5" at 27 gr. */
export function lowerInOwnNotes(
  words: string,
  said: string,
  { of, ofLoad, answers = NO_ANSWERS, published }: KnownOfNotes & Pick<KnownCharge, 'ofLoad'>,
): Below | undefined {
  const isTold = tellsOfMaximum(words) || tellsOfRange(words);
  const told = isTold ? { words: words.trim(), said } : openMaximaIn(said);
  if (!of || !told) return undefined;
  const left = leftToRounds(of, ofLoad)({ ...of.recipe, ...told, list: 'loads', recordId: '', place: '' });
  return asSaid(left.filter(isLeft({ published })), of, answers)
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
  const ifItHolds = holdsQuestion(noted);
  if (ofCharge && ifItHolds) return { ...ofCharge, ...ifItHolds, ofCharge: ofCharge.message };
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

export interface KnownOfNotes extends Pick<KnownCharge, 'maxima' | 'ownIds' | 'loadId' | 'of' | 'answers'> {
  published?: Pick<Maximum, 'mostGrains'>;
}

/** "Max 41.5, measure 54": what is above the published maximum leaves nothing, and is offered by no button as the most. */
const isLeft =
  ({ published }: Pick<KnownOfNotes, 'published'>) =>
  ({ grains, noted }: Below): boolean =>
    !published || noted.amounts !== undefined || !isAboveMaximum(grains, published.mostGrains);

/** All that somebody has noted of a recipe's rounds as the most, wherever that is. */
function notedOf({ maxima = [], loadId, of, answers = NO_ANSWERS }: KnownOfNotes): Meant[] {
  if (!of || maxima.length === 0) return [];
  const { recipe } = of;
  const own = textOf(recipe.powder);
  // What stands at a rifle is said of that one: another barrel has its own.
  const isOtherRifle = (id: string) => Boolean(recipe.rifleId) && recipe.rifleId !== id;
  const ofKin = notedOfPowder(maxima, own, answers);
  const isForCartridge = isPublishedFor(textOf(recipe.rifleId), textOf(recipe.cartridge));
  const isOwnKnown = () =>
    ofKin.some(
      ({ maybe, isApart, cartridge }) =>
        !maybe && !isApart && (cartridge === '' || isSameCartridge(cartridge, recipe.cartridge)),
    ) || of.publishedCharges.some((said) => isForCartridge(said) && whichPowder(own)(said) === 'same');
  const named =
    ofKin.some(({ isApart }) => isApart) && isOwnKnown() ? ofKin.filter((noted) => !noted.isApart) : ofKin;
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

/** Of the last few charges: the words of one record are held to all notes many times. */
const FEW = 50;

/** What all notes say of a charge, by no more than what they may tell of. */
function rememberedBesideNotes<Told>(work: (known: KnownOfNotes, grains: number) => readonly Told[]) {
  const besideAll = remembered((maxima: readonly NotedMaximum[]) =>
    remembered((answers: readonly string[]) =>
      remembered((publishedCharges: readonly PublishedCharge[]) =>
        rememberedText((told) => {
          const { recipe, grains, ...beside } = JSON.parse(told);
          return work({ ...beside, maxima, answers, of: { recipe, publishedCharges } }, Number(grains));
        }, FEW),
      ),
    ),
  );
  return (known: KnownOfNotes, charge: number): readonly Told[] => {
    const { of, maxima = [], answers = NO_ANSWERS, ownIds, loadId, published } = known;
    if (!of || maxima.length === 0) return [];
    const { rifleId, cartridge, powder, bullet, bulletWeightGrains, partNames } = of.recipe;
    const recipe = { rifleId, cartridge, powder, bullet, bulletWeightGrains, partNames };
    const most = published && { mostGrains: published.mostGrains };
    const told = { recipe, grains: String(charge), ownIds, loadId, published: most };
    return besideAll(maxima)(answers)(of.publishedCharges)(JSON.stringify(told));
  };
}

/** What all that leaves to such a charge, the lowest first. */
const leftByNotes = rememberedBesideNotes((known, grains): Below[] => {
  const { of, ownIds = [], answers = NO_ANSWERS } = known;
  if (!of) return [];
  const left = notedOf(known)
    .flatMap((noted) => asSaid(leftToRounds(of, grains)(noted).filter(isLeft(known)), of, answers))
    .sort(
      (a, b) => a.leavesGrains - b.leavesGrains || Number(isInDoubt(a.noted)) - Number(isInDoubt(b.noted)),
    );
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
});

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
    .map(({ leavesGrains, shown: words, noted, because }) => ({
      mostGrains: leavesGrains,
      noted: { words, place: placeOf(noted), because, isInDoubt: isInDoubt(noted) },
    }));
}

interface Held {
  below: Below;
  question?: WordsNotice;
}

/** Each lower maximum that holds for a charge, with what is open between them: nothing where the owner stands by the charge. */
const heldAgainst = rememberedBesideNotes((known, grains): Held[] => {
  const { of, answers = NO_ANSWERS } = known;
  if (!of || grains <= 0) return [];
  const asked = { of, answers, grains };
  return leftByNotes(known, grains)
    .filter((each) => isAboveMaximum(grains, each.leavesGrains) && holdsForOwn(each, asked) !== false)
    .map((each) => ({ below: each, question: questionAbout(each, asked) }));
});

/** What stands at a charge, or is asked of it, because its owner has noted less as the most: the lowest that wasn't compared with it. */
export function notedBelow(grains: number, known: KnownOfNotes): WordsNotice | undefined {
  const held = heldAgainst(known, grains);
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
  heldAgainst(known, grains).flatMap(({ below: { shown, noted, because }, question }) =>
    question ? [] : [overruledText(grains, shown, placeOf(noted)), because].filter(Boolean).join(' '),
  );
