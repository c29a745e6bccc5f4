import { grouped } from '../../shared/grouped';
import { textOf } from '../../shared/stored-values';
import { alsoInGrams, gramsInGrains, weighed } from '../../shared/units';
import { capitalized, counted, listed } from '../../shared/words';
import type { Doubt, FieldProblem, FormField } from '../../ui/form/fields';
import { bulletWithWeight } from '../parts/bullet-names';
import { formerFirst } from '../plausible/left-over';
import { doubtOf } from '../plausible/plausible';
import { chargeDoubt, type LoadValues } from '../plausible/plausible-load';
import { besideOwnDoubt, openSlip, withSoundOffer } from './charge-slips';
import { isComparedAtLoad } from './compared-maxima';
import {
  isAboveMaximum,
  isPerhapsOfOther,
  type KnownCharge,
  type LineInDoubt,
  type Maxima,
  type Said,
} from './known-charge';
import {
  besideNickname,
  enteredUnder,
  forWhichRifles,
  powderInPlan,
  saidWords,
  sayerOf,
} from './maximum-in-words';
import { asSameBullet, saidOfBullets } from './names/bullet-question';
import { asSamePowder, powderQuestion } from './names/powder-question';
import { isOwnNickname, namesNothing } from './names/which-powder';
import type { NotedCharge } from './noted-rounds';
import { HOT, isAbove, isSameCharge, roomFor } from './numbers/charge-words';
import { mayTellOfPressure, tellsOfPressure } from './numbers/pressure-signs';
import { weightsIn } from './numbers/weights-in-words';
import { mostBehind } from './published/left-by-others';
import {
  answersLookedUp,
  answersOfNickname,
  answersToLent,
  areSurelyTwo,
  isNicknameOf,
} from './published/looked-up';
import { lineOf } from './published/statement-of';
import { aboveNotice, type Maximum, type WordsNotice, writtenAbove } from './words';

// What there is to say, or to ask, of a charge by what is published for its rounds, or may be.

/**
 * What stands at a charge that is above its published maximum by now, whoever said that it is right; else at its record's name and
 * notes that tell of such a charge. Empty below it.
 */
export function maximumNotice(
  grains: number,
  known: Omit<KnownCharge, 'ofLoad'>,
  words: readonly unknown[] = [],
): string {
  const { published } = known;
  if (!published || !isAboveMaximum(grains, published.mostGrains)) {
    const written = writtenAbove(words.map(textOf), known);
    return written ? aboveNotice(written) : '';
  }
  const { mostGrains } = published;
  const powder = powderInPlan(published);
  const under = enteredUnder(published);
  return `${weighed(grains)}${alsoInGrams(grains)} exceeds the published maximum of ${weighed(mostGrains)}${alsoInGrams(mostGrains)} that ${sayerOf(published)} gives for ${powder || 'this powder'} behind this bullet${forWhichRifles(published)}.${under && ` ${under}`}${perhapsInGrams(published, grains)} Do not load or fire it before you have checked both.`;
}

/** Makers print both: a maximum of 4.66 that is meant in grams would be overruled by anybody, and the true one with it. */
function perhapsInGrams({ mostGrains, isOfBook }: Maximum, grains: number): string {
  const meant = gramsInGrains(mostGrains);
  return Math.abs(meant / grains - 1) < 0.25 && !doubtOf('powderChargeGrains', meant)
    ? ` If your source gives ${mostGrains} grams, that is ${weighed(meant)}: correct it${isOfBook ? '' : ' in the plan'}.`
    : '';
}

type Remarks = Pick<KnownCharge, 'remarks'>;

/** What was noted of so much powder or less: what a rifle has shown there, it won't hide with more. The heaviest charge comes first. */
const notedUpTo = (grains: number, { remarks = [] }: Remarks): NotedCharge[] =>
  remarks
    .filter((noted) => grains > noted.grains || isSameCharge(grains, noted.grains))
    .filter(({ note }) => mayTellOfPressure(note))
    .sort((a, b) => b.grains - a.grains);

/**
 * What speaks against a charge by another maximum, though somebody has compared the two: that ends the warning, and whoever loads or fires
 * next by it hasn't. Every place that shows the charge tells it, where nothing graver is told.
 */
export function comparedNotice(grains: number, known: KnownCharge): string {
  const { similar } = known;
  const isMore = similar?.isClose && isAboveMaximum(grains, mostBehind(similar));
  return isMore && !maximumNotice(grains, known) && !uncomparedNotice(grains, known)
    ? `${saidWords(similar)} ${weighed(grains)} may be too much by that, and somebody has compared the two.`
    : '';
}

/** "At 42 gr you noted: “Stiff bolt” (bx 7)", and whatever was noted of less powder after that. */
const notedTexts = (noted: readonly NotedCharge[]): string[] => {
  const who = noted.some(({ isOfCopy }) => isOfCopy) ? 'it was noted' : 'you noted';
  return [...grouped(noted, (each) => weighed(each.grains))].map(([charge, alike], i) => {
    const quoted = [...grouped(alike, ({ note }) => note)].map(([note, places]) => {
      const at = [...new Set(places.flatMap((each) => each.at ?? []))];
      return `“${note}”${at.length > 0 ? ` (${listed(at)})` : ''}`;
    });
    return `At ${charge}${i === 0 ? ` ${who}` : ''}: ${quoted.join(' · ')}`;
  });
};

export interface NotedOfCharge {
  /** It surely tells of too much pressure: that stands out, wherever so much may be loaded again. */
  pressing: string[];
  others: string[];
}

/** What was noted of so much powder or less and may tell of pressure, whole and by charge, and what it was compared with. */
export function notedOfCharge(grains: number, known: KnownCharge): NotedOfCharge {
  const noted = notedUpTo(grains, known);
  const pressing = notedTexts(noted.filter(({ note }) => tellsOfPressure(note)));
  const told = notedTexts(noted.filter(({ note }) => !tellsOfPressure(note)));
  const { ofOneWeight: other } = known;
  const isAboveOther =
    other &&
    isAboveMaximum(grains, other.mostGrains) &&
    !(known.of && saidOfBullets(known.of.recipe, other, known.answers));
  const compared = [comparedNotice(grains, known), isAboveOther ? besideNickname(other) : ''];
  return { pressing, others: [...compared, ...told].filter(Boolean) };
}

/** Surely another cartridge's: only its case and what it is for speak against the load's own charge. */
const isOfOtherCase = ({ otherCartridge, isClose }: NonNullable<KnownCharge['similar']>): boolean =>
  otherCartridge !== undefined && !isClose;

/** Whether somebody has compared so much, or more, of the same rounds. */
const isComparedWith = (
  answers: readonly string[],
  [begin, end]: readonly [string, string],
  covers: (compared: number) => boolean,
): boolean =>
  answers.some((answer) => {
    const from = answer.indexOf(begin);
    if (from < 0 || !answer.endsWith(end)) return false;
    const [compared] = weightsIn(answer.slice(from + begin.length, -end.length));
    return compared !== undefined && covers(compared.grains);
  });

export const COMPARED = 'COMPARED, AND NOT TOO MUCH';
const OTHER_COMPARED = 'ANOTHER ONE, AND NOT TOO MUCH';

/** A plan each would fill the screen, and nobody reads that. */
const MOST_TOLD = 2;

/** Asks once for what maxima were looked up that were entered before their cartridge, powder or bullet was called otherwise. */
function lookedUpQuestion(said: Said, { part, entered, now, all }: LineInDoubt): Doubt {
  const lines = [...new Set(all.map(lineOf))];
  const told = ({
    mostGrains,
    ...other
  }: Pick<Said, 'mostGrains' | 'powder' | 'bullet' | 'bulletWeightGrains'>) =>
    `${weighed(mostGrains)}${part === 'powder' ? '' : ` for ${other.powder}`} behind ${bulletWithWeight(other)}`;
  // Plans copy what the book says.
  const isOwn = (each: (typeof all)[number]) => lineOf(each) === lineOf(said);
  const own = all.find(isOwn) ?? said;
  // Its own line holds by each name of its other part.
  const others = [...new Set(all.filter((each) => !isOwn(each)).map(told))].filter(
    (each) => each !== told(own),
  );
  const more = others.splice(MOST_TOLD);
  if (more.length > 0) others.push(counted(more.length, 'other'));
  const also = others.length > 0 ? ` The answer holds for ${listed(others)}, too.` : '';
  const known = `${saidWords(said)} These rounds ${part === 'cartridge' ? 'are for' : 'have'} ${now}.`;
  const names = [entered, now] as const;
  const mayBeOne = areSurelyTwo(part, entered, now) ? undefined : part.toUpperCase();
  if (said.loadId) {
    return {
      message: `${known} Only whoever looked it up knows for which of the two: look up ${now} yourself.${also}`,
      answers: answersToLent(lines, names, mayBeOne),
    };
  }
  if (isNicknameOf(part, entered)) {
    return {
      message: `${known} Which ${part} had you looked up?${also}`,
      answers: answersOfNickname(lines, names),
    };
  }
  return {
    message: `${known} Which of the two names had you looked up?${also}`,
    answers: answersLookedUp(lines, names, mayBeOne),
  };
}

/** The same of a charge that hasn't been looked at beside this powder and bullet: only its owner knows whether they are others. */
export function similarQuestion(
  grains: number,
  { ofLoad, similar, powder = '', cartridge = '', answers = [], of }: KnownCharge,
): Doubt | undefined {
  const isLookedAt = grains <= ofLoad && (!similar?.isClose || similar.isSettled);
  if (!similar || !isAboveMaximum(grains, mostBehind(similar)) || isLookedAt) return undefined;
  if (similar.inDoubt) return lookedUpQuestion(similar, similar.inDoubt);
  const said = saidWords(similar);
  // What has no name can't be looked up, so nobody can have compared it.
  if (namesNothing(powder)) {
    return { message: `${said} No powder is named for ${weighed(grains)}. Which one is it?`, answers: [] };
  }
  if (similar.maybe) {
    const { message, answers } = powderQuestion(powder, similar.maybe);
    return { message: `${said} ${message}`, answers };
  }
  const isOfCase = isOfOtherCase(similar);
  const [parts, named] = similar.otherCartridge
    ? ['cartridge, powder and bullet', cartridge && [cartridge, powder]]
    : ['powder and bullet', [powder]];
  // The answer holds for these rounds alone.
  const own = [...(named || []), !isOfCase && of && bulletWithWeight(of.recipe)].filter(Boolean).join(', ');
  const others = (similar.alsoBelow?.() ?? []).filter((other) => isAboveMaximum(grains, mostBehind(other)));
  const also = [
    ...new Set(
      others.map(
        (other) => `the ${weighed(other.mostGrains)} of ${sayerOf(other)} for ${bulletWithWeight(other)}`,
      ),
    ),
  ];
  const more = also.splice(MOST_TOLD);
  if (more.length > 0) also.push(counted(more.length, 'other'));
  const [begin, end] = [
    `${said} `,
    ` with what is published for this load’s own ${parts}${own && `: ${own}`}.`,
  ] as const;
  // Whoever has looked up another case has done so for all charges of a ladder there. What is far more may be a slip, and is asked about again.
  const covers = (compared: number) =>
    isOfCase ? grains <= roomFor(compared) : grains <= compared || isSameCharge(grains, compared);
  if (isComparedWith(answers, [begin, end], covers)) return undefined;
  // What a maximum leaves to a heavier bullet is less than its own number.
  const told = also.length > 0 ? `${weighed(grains)} may be too much beside ${listed(also)}, too. ` : '';
  const compared = {
    message: `${begin}${told}Compare ${weighed(grains)}${end}`,
    // “Keep” would only say that the number is typed right.
    kept: COMPARED,
    isAskedElsewhere: true,
  };
  // Whoever has said that theirs is another one isn't asked once more.
  const isOther = of && saidOfBullets(of.recipe, similar, answers) === 'other';
  const same = of && !isOther && asSameBullet(of.recipe, similar);
  const ofBullet = same && !similar.otherCartridge ? [same] : [];
  const ofPowder = similar.isCalledAnother ? [asSamePowder(powder, powderInPlan(similar))] : [];
  const areOne = [...ofBullet, ...ofPowder];
  return areOne.length > 0
    ? { ...compared, answers: areOne, kept: ofBullet.length > 0 ? OTHER_COMPARED : COMPARED, isFault: true }
    : compared;
}

/** Whether so much powder raises the question which one its name means. */
export const asksWhichPowder = (grains: number, known: KnownCharge): boolean =>
  known.similar?.maybe !== undefined &&
  !maximumNotice(grains, known) &&
  similarQuestion(grains, known) !== undefined;

/**
 * The same of rounds that exist, until somebody has compared so much, there or at their load: that may be changed since, and says nothing of
 * them then.
 */
export function uncomparedNotice(grains: number, known: KnownCharge): WordsNotice | undefined {
  const { similar, of, powder } = known;
  if (!similar?.isClose || (maximumNotice(grains, known) && !similar.inDoubt)) return undefined;
  if (of && !similar.inDoubt && isComparedAtLoad(grains, of.recipe, similar)) return undefined;
  const question = similarQuestion(grains, known);
  if (!question) return undefined;
  const { message, kept, answers = [] } = question;
  if (namesNothing(textOf(powder))) return { words: '', message, answers };
  const compared = { label: kept ?? COMPARED, keeps: [message] };
  return {
    words: textOf(powder),
    message,
    answers: kept || answers.length === 0 ? [...answers, compared] : answers,
  };
}

/** What speaks against a charge, whoever has loaded it before: what is published for it, or may be. */
function againstCharge(grains: number, known: KnownCharge): Doubt | undefined {
  // Whether it holds at all comes first.
  const message = known.similar?.inDoubt ? '' : maximumNotice(grains, known);
  return message ? { message } : similarQuestion(grains, known);
}

/** The same in words, wherever a charge is taken over that nobody types: it may be a slip, too. */
export const chargeCaution = (grains: number, known: KnownCharge): string =>
  [againstCharge(grains, known)?.message, openSlip(grains, known)?.message].filter(Boolean).join(' ');

/**
 * Whoever keeps a charge answers all that was said of it: another doubt never hides that it is too much. What is far more is a slip, and
 * asked about as one.
 */
export const withTooMuch = <Told extends FieldProblem>(
  problem: Told | undefined,
  grains: number,
  known: KnownCharge,
): Told | undefined =>
  problem?.mayStand && known.published && isAbove(grains, known.published.mostGrains, HOT)
    ? { ...problem, message: `${maximumNotice(grains, known)} ${problem.message}` }
    : problem;

const nothingKnown = ({ powder }: KnownCharge): string =>
  `No published maximum is known ${powder ? `for ${powder} ` : ''}here.`;

/** What a charge is compared with, as long as nothing speaks against it; or that it is compared with nothing. */
export function saidOfMaximum(grains: number, known: KnownCharge): string {
  if (grains <= 0 || againstCharge(grains, known)) return '';
  const { published, setAside } = known;
  if (!published) {
    return `${nothingKnown(known)} Look it up, name powder, bullet and its weight, and enter it: charges are held to it.`;
  }
  const lower = setAside
    ? ` ${capitalized(sayerOf(setAside))} gives only ${weighed(setAside.mostGrains)}: a higher one was confirmed since.`
    : '';
  const other =
    known.of && isPerhapsOfOther(known)
      ? ` “${published.bullet}” may be another bullet: look up ${bulletWithWeight(known.of.recipe)}, and enter its own maximum.`
      : '';
  // Whoever reads for what it is sees a wrong one.
  return (
    saidWords({ ...published, otherCartridge: published.cartridge }) + enteredFirst(known) + other + lower
  );
}

/** Old actions may have less: a line was perhaps read for the rifle at which it was entered, and nobody has looked it up for this one. */
function enteredFirst({ published, of }: KnownCharge): string {
  const isOfOther = published?.enteredAt && of && published.rifleId !== of.recipe.rifleId;
  return isOfOther && forWhichRifles(published) === ''
    ? ` You first entered that for “${published.enteredAt}”.`
    : '';
}

/** The same at a load's card, for whoever enters maxima: nothing would warn of too much there. */
export const lackOfMaximum = (
  grains: number,
  known: KnownCharge,
  { publishedCharges }: Pick<Maxima, 'publishedCharges'>,
  where = 'under EDIT',
): string =>
  grains > 0 &&
  known.powder &&
  publishedCharges.length > 0 &&
  !known.published &&
  !againstCharge(grains, known)
    ? `${nothingKnown(known)} Look it up, and enter it ${where}.`
    : '';

/** Why a charge looks like a slip beside its load, such as 47.1 for 41.7, 14 for 41, or 2.7 g. */
export const besideLoadDoubt = (grains: number, known: KnownCharge): Doubt | undefined =>
  againstCharge(grains, known) ?? besideOwnDoubt(grains, known);

/** Of a tin without its maker’s label, its owner may not know what is in it: then the load has no named powder, and is held to the lowest maximum. */
export function orNobodyKnows(
  doubt: Doubt | undefined,
  grains: number,
  known: KnownCharge,
  field: FormField,
): Doubt | undefined {
  if (!doubt?.answers || !isOwnNickname(textOf(known.powder)) || !asksWhichPowder(grains, known))
    return doubt;
  const nobodyKnows = { label: 'NOBODY KNOWS', keeps: [], into: [{ field, text: 'unknown' }] };
  return { ...doubt, answers: [...doubt.answers.slice(0, -1), nobodyKnows, ...doubt.answers.slice(-1)] };
}

/** Why a charge that stands in a load's form or came from there looks like a slip. */
export function enteredChargeDoubt(grains: number, load: LoadValues, known: KnownCharge): Doubt | undefined {
  const slip = chargeDoubt(grains, load);
  const isLeft = known.ofOther && isSameCharge(grains, known.ofOther.grains);
  const doubt = isLeft
    ? formerFirst(besideLoadDoubt(grains, known), slip)
    : (slip ?? besideLoadDoubt(grains, known));
  return withSoundOffer(doubt, grains, known);
}
