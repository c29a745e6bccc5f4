import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { isSlip } from '../charges/names/letter-slips';
import { hasLettersOf, isMisspelt } from '../charges/names/powder-names';
import { type Phrase, phrasesIn } from '../charges/names/powders-in-words';
import { isTelling, lotIn, withoutLot } from '../charges/names/words-of-name';
import { weightsOfBullets } from './weights-of-bullets';

export interface Bullet {
  bullet: string;
  /** 0 where nobody has told it. */
  bulletWeightGrains: number;
}

const WEIGHT = /(?<![\p{L}\d.,])(\d+(?:[.,]\d+)?)\s*(?:gr(?:ains?|ns?|s)?)?(?![\p{L}\d])/giu;

const weightOf = (written: string): number => Number(written.replace(',', '.'));

/** Numbers in a name that may be its bullet's weight: that of a lot is none. */
export const weightsInName = (bullet: string): number[] =>
  [...bullet.matchAll(WEIGHT)].flatMap(([, number = '']) =>
    number === lotIn(bullet) ? [] : weightOf(number),
  );

/** A name often has its bullet's weight in it, with or without a unit. */
const withoutWeight = ({ bullet, bulletWeightGrains }: Bullet): string =>
  bullet.replace(WEIGHT, (written, number: string) =>
    weightOf(number) === bulletWeightGrains ? ' ' : written,
  );

const isWeightInName = (one: Bullet): boolean => withoutWeight(one) !== one.bullet;

const isWithin = (one: string, other: string): boolean =>
  one !== '' && other !== '' && (one.includes(other) || other.includes(one));

/** Makers give one name to bullets of several weights, and a name may be left of another one. */
const isSameName = (one: Bullet, other: Bullet): boolean =>
  bareName(one.bullet) === bareName(other.bullet) && !isOtherWeight(one, other);

/** No rifle's bullets differ more in weight: other numbers are calibres, distances and rounds. */
const HEAVIEST_OF_SIZE = 1.5;

export const mayBothWeigh = (one: number, other: number): boolean =>
  Math.max(one, other) < HEAVIEST_OF_SIZE * Math.min(one, other);

/** "175 Match" and "190 Match" are two bullets, also while the weight of the former still stands beside the new name. */
const isNamedByOtherWeight = (one: Bullet, other: Bullet): boolean => {
  const [weights, others] = [one, other].map(({ bullet }) => weightsInName(bullet)) as [number[], number[]];
  const left = weights.filter((weight) => !others.includes(weight));
  return others.some(
    (weight) =>
      !weights.includes(weight) &&
      left.some((each) => mayBothWeigh(each, weight) && !haveSameDigits(each, weight)),
  );
};

/** Whether a name or weight was put right that had told of two bullets: “190 Match” with 175 gr becomes either of them. */
export const isPutRight = (before: Bullet, now: Bullet): boolean =>
  weightsInName(before.bullet)
    .map((bulletWeightGrains) => ({ ...before, bulletWeightGrains }))
    .some(
      (named) =>
        isOtherWeight(named, before) &&
        [named, before].some((each) => each.bulletWeightGrains === now.bulletWeightGrains) &&
        bareName(withoutWeight(named)) === bareName(withoutWeight(now)),
    );

/** Words are held to all bullets that the account knows. */
const wordsOf = remembered(
  (one: Bullet): string[] =>
    withoutWeight(one)
      .toLowerCase()
      .match(/\p{L}+|\d+/gu) ?? [],
);

const MODEL = /^(?:\p{L}|\d|i{2,3}|iv)$/u;

/** "Match X" and "Match II" are other bullets than the "Match": makers tell them apart by that alone. */
function isOtherModel(...both: [Bullet, Bullet]): boolean {
  const [short, long] = both.map(wordsOf).sort((a, b) => a.length - b.length) as [string[], string[]];
  return short.length > 0 && MODEL.test(long.at(-1) ?? '') && long.slice(0, -1).join() === short.join();
}

/** How bullets are shaped, whoever makes them. */
const OF_SHAPE =
  /^(?:bt|fb|hp|sp|fp|rn|tip|tipped|(?:hp|sp|fmj)bt|bthp|otm|fmj|hollow|point|soft|boat|tail|boattail|flat|base|moly|coated)$/;

/** "Hunting VLD" and "Target VLD" are two bullets. */
const OF_USE = /^(?:hunt(?:er|ing)|target|varmint|tactical|bonded|solid|copper)$/;

/** What is written of a box behind a bullet's name, and makes no other bullet of it. */
const BESIDE_NAME = /^(?:bullets?|projectiles?|cal(?:iber|ibre)?|gr|grains?|lot|old|new|box|\d{2,})$/;

const tellsNoModel = (word: string): boolean =>
  OF_SHAPE.test(word) || BESIDE_NAME.test(word) || /^\d$/.test(word);

/** "Match" and "155 HPBT" may be any maker's: only their owner knows which box they mean. */
export const tellsNoProduct = (one: Bullet): boolean =>
  wordsOf(one).every((word) => tellsNoModel(word) || (word.length >= FEWEST_LETTERS && !isTelling(word)));

const OF_BOX =
  /^(?:red|blue|green|yellow|black|white|gr[ae]y|orange|silver|gold|brown|rote?[rsn]?|blaue?[rsn]?|grüne?[rsn]?|gelbe?[rsn]?|schwarze?[rsn]?|the|my|ones?|other|bag|tin|carton|schachtel|packung|dose)$/;

/** "Blue box" is what its owner calls it: no book has a line for that. */
export const isNickname = (bullet: string): boolean =>
  wordsOf({ bullet, bulletWeightGrains: 0 }).every((word) => tellsNoModel(word) || OF_BOX.test(word));

const wordsOfModel = ({ bullet, bulletWeightGrains }: Bullet): string[] =>
  wordsOf({ bullet: withoutLot(bullet), bulletWeightGrains });

/**
 * Whether the whole of one name stands in the other, with only its maker in front, and behind it what makes no other bullet: "Match King" and
 * "Fielding MatchKing, old box". Any other word there, and any letter more, may do so: "Brenn Flat Copper", "Brenn Flats". In front, any word may
 * be a maker but those that tell of a shape or a use.
 */
function isNamedFully(both: [Bullet, Bullet], makesNoOther: (word: string) => boolean): boolean {
  const names = both.map(wordsOfModel).map((words) => ({ words, bare: words.join('') }));
  const [{ bare }, { words }] = names.sort((a, b) => a.bare.length - b.bare.length) as [Name, Name];
  const isUpTo = (end: number) =>
    words.some(
      (_, from) =>
        words.slice(from, end).join('') === bare &&
        !words.slice(0, from).some((word) => OF_SHAPE.test(word) || OF_USE.test(word)),
    );
  return bare !== '' && words.some((_, at) => isUpTo(at + 1) && words.slice(at + 1).every(makesNoOther));
}

interface Name {
  words: string[];
  bare: string;
}

const isCalledLike = (one: Bullet, other: Bullet, makesNoOther: (word: string) => boolean): boolean =>
  isSameName(one, other) ||
  ((!one.bulletWeightGrains ||
    !other.bulletWeightGrains ||
    one.bulletWeightGrains === other.bulletWeightGrains) &&
    !isNamedByOtherWeight(one, other) &&
    isNamedFully([one, other], makesNoOther));

/** "Fielding Match 140" and "Match 140gr" of one weight. */
export const isOneBullet = (one: Bullet, other: Bullet): boolean =>
  isCalledLike(one, other, (word) => BESIDE_NAME.test(word));

/** "168 SMK" is all that many write of a Sierra MatchKing. */
export function isShortFor(one: Bullet, other: Bullet): boolean {
  const [short, long] = [one, other].map((each) => withoutWeight(each).trim()) as [string, string];
  return (
    /^\p{Lu}{3,4}$/u.test(short) &&
    !isOtherWeight(one, other) &&
    short[0] === long[0]?.toUpperCase() &&
    hasLettersOf(short, long)
  );
}

/** "Fielding 140 Match" and "Fielding 147 Match": makers give a line of bullets one name. */
export const isOfOneLine = (one: Bullet, other: Bullet): boolean => {
  const [line, otherLine] = [one, other].map((each) =>
    bareName(withoutWeight({ ...each, bullet: textOf(each.bullet) })),
  );
  return line !== '' && line === otherLine;
};

/** "Match, Fielding" and "Fielding Hunter M": each word of the shorter name stands or begins in the longer one. */
const isNamedMoreFully = (...names: [string[], string[]]): boolean => {
  const [short, long] = names.sort((a, b) => a.length - b.length) as [string[], string[]];
  const isIn = (word: string) => long.some((other) => other.startsWith(word) || word.startsWith(other));
  return short.every(isIn);
};

/**
 * Whether two names are more than two ways to write one. Whoever gives a bullet such a name is asked what it means, so of what still bears the
 * other one they have said that it is another bullet.
 */
export const mayBeTwoBullets = (one: Bullet, other: Bullet): boolean =>
  [one, other].every(({ bullet }) => textOf(bullet).trim() !== '') &&
  !isOneBullet(one, other) &&
  !isMisspelt(one.bullet, other.bullet);

/** Whether two names surely mean two bullets: of one weight, each still has its own charge and velocity. */
export const isOtherBullet = (one: Bullet, other: Bullet): boolean =>
  mayBeTwoBullets(one, other) &&
  (isNamedByOtherWeight(one, other) || !isNamedMoreFully(wordsOf(one), wordsOf(other)));

/** Whether words tell of this bullet: by its whole name, also without the weight in it where that has several words. */
export function isNamedIn(words: string, bullet: Bullet): boolean {
  const bare = withoutWeight(bullet).trim();
  const names = [bullet.bullet, ...(/\p{L}\s+\p{L}/u.test(bare) ? [bare] : [])].map(bareName);
  return names.some((name) => name.length >= FEWEST_LETTERS && bareName(words).includes(name));
}

/** "Hornet A-Tip" and "A-Tip": a maker is often left out, and alone may have made something else. */
const endingsOf = remembered((bullet: Bullet) => {
  const words = withoutWeight(bullet).match(/[\p{L}\d]+/gu) ?? [];
  return words
    .map((_, from) => words.slice(from))
    .map((ending) => ({ phrase: ending.join(' '), bare: bareName(ending.join('')), length: ending.length }))
    .filter(({ bare }) => isTelling(bare));
});

/** Of so many letters, hardly another word differs by its first one alone: "match" and "batch" do. */
const LONG_WORD = 7;

/** "Swartpnt", "Swart pnt" and "Dwartpunt" for a Swartpunt. */
const isMisspeltFor = ({ phrase, bare, length }: Phrase, bullet: Bullet): boolean =>
  endingsOf(bullet).some(
    (ending) =>
      Math.abs(ending.bare.length - bare.length) < 2 &&
      (isMisspelt(phrase, ending.phrase) ||
        (Math.min(length, ending.length) === 1 &&
          (isMisspelt(bare, ending.bare) ||
            (bare.length >= LONG_WORD && ending.bare.length >= LONG_WORD && isSlip(bare, ending.bare))))),
  );

const SHORT = /^(\p{Lu}{3,4})s?$/u;
/** Behind the first letter, where a word begins in a name: the M and K of "Sierra MatchKing". */
const LATER_INITIALS = /(?<=.)(?:(?<!\p{L})\p{L}|\p{Lu})/gu;

/** "SMKs" for a Sierra MatchKing. In notes, such letters may be anything: the second one begins a word, too, unlike that of "SRP". */
function isShortIn({ phrase }: Phrase, bullet: Bullet): boolean {
  const [, short] = SHORT.exec(phrase) ?? [];
  return (
    short !== undefined &&
    endingsOf(bullet).some(
      ({ phrase: name }) =>
        isShortFor({ bullet: short, bulletWeightGrains: 0 }, { bullet: name, bulletWeightGrains: 0 }) &&
        name.match(LATER_INITIALS)?.some((letter) => letter.toUpperCase() === short[1]) === true,
    )
  );
}

/** Makers of bullets make cases and powder, too: "Sierras" and "Sierra bullets" tell of neither. */
const OF_MAKER = /^(.{4,}?)(?:s|s?(?:bullet|projectile)s?)$/;

function isCalledByMaker({ bare }: Phrase, bullet: Bullet): boolean {
  const [, maker] = OF_MAKER.exec(bare) ?? [];
  const [first, ...model] = wordsOf(bullet);
  return maker !== undefined && maker === first && model.length > 0 && isTelling(maker);
}

const isCalled = (words: Phrase, bullet: Bullet): boolean =>
  isShortIn(words, bullet) ||
  isCalledByMaker(words, bullet) ||
  (isTelling(words.bare) &&
    (endingsOf(bullet)[0]?.bare.endsWith(words.bare) || isMisspeltFor(words, bullet)));

/** Whether words call a bullet so, and by that not the own one. */
export const isCalledIn = (words: string, bullet: Bullet, own?: Bullet): boolean =>
  phrasesIn(words, LONGEST_NAME).some((each) => isCalled(each, bullet) && !(own && isCalled(each, own)));

/** Whether they tell of it, or of a part of its name, where nothing else is named. */
export const isPartlyNamedIn = (words: string, bullet: Bullet): boolean =>
  bareName(words).length >= FEWEST_LETTERS &&
  isCalledLike({ ...bullet, bullet: words }, bullet, tellsNoModel);

/** Shorter names stand in other words, too. */
const FEWEST_LETTERS = 4;

/** "140 gr Match"; a name that has the weight with its unit says it already, as published ones do. */
export function weighedBullet({ bullet, bulletWeightGrains }: Bullet): string {
  const weight = `${bulletWeightGrains} gr`;
  const isTold = !bulletWeightGrains || ` ${bullet} `.includes(` ${weight} `);
  return isTold ? bullet : `${weight} ${bullet}`.trim();
}

/** "Match 140" says it already. */
export const bulletWithWeight = (one: Bullet): string =>
  !one.bulletWeightGrains || isWeightInName(one) ? one.bullet : weighedBullet(one);

/** One bullet is told to weigh 140 or 140.4 grains. */
export const isOtherWeight = (one: Bullet, { bulletWeightGrains: other }: Bullet): boolean =>
  one.bulletWeightGrains > 0 && other > 0 && Math.abs(one.bulletWeightGrains - other) > other / 100;

const digitsOf = (weight: number): string => [...String(weight)].sort().join('');

const haveSameDigits = (one: number, other: number): boolean => digitsOf(one) === digitsOf(other);

const nameOnly = (one: Bullet): Bullet => ({ bullet: withoutWeight(one), bulletWeightGrains: 0 });

/** Whether their names surely tell two lines of bullets, whatever either weighs. */
export const isOfOtherLine = (one: Bullet, other: Bullet): boolean =>
  isOtherBullet(nameOnly(one), nameOnly(other));

/** 134 for 143: hardly any two bullets of one name differ by the order of their digits. */
export const isWeightSwapped = (one: Bullet, other: Bullet): boolean =>
  one.bulletWeightGrains !== other.bulletWeightGrains &&
  haveSameDigits(one.bulletWeightGrains, other.bulletWeightGrains) &&
  !isOfOtherLine(one, other);

/** Nobody writes more letters for several words. */
const MOST_INITIALS = 5;

/** "SMK", "Sitka MK" and "Match King, Sitka" for a Sitka MatchKing: each word stands for one or more of the longer name. */
function isAbbreviated(...names: [string[], string[]]): boolean {
  const [short, long] = names.sort((a, b) => a.join('').length - b.join('').length) as [string[], string[]];
  const isShortFrom = (word: string, at: number) =>
    word.length <= MOST_INITIALS && word[0] === long[at]![0] && hasLettersOf(word, long.slice(at).join(''));
  return short.every((word) =>
    long.some((other, at) => other.startsWith(word) || word.startsWith(other) || isShortFrom(word, at)),
  );
}

/**
 * Whether two may be one bullet under another name, or with a mistyped weight. Only their owner knows: until both were compared, the lower
 * maximum holds.
 */
export const mayBeOneBullet = (one: Bullet, other: Bullet): boolean =>
  isOneBullet(one, other) ||
  isWeightSwapped(one, other) ||
  (one.bulletWeightGrains > 0 &&
    other.bulletWeightGrains > 0 &&
    !isOtherWeight(one, other) &&
    !isOtherModel(one, other) &&
    !isNamedByOtherWeight(one, other) &&
    (isMisspelt(one.bullet, other.bullet) || isAbbreviated(wordsOf(one), wordsOf(other))));

/** Mostly two bullets, unless one of them is a nickname. */
export const isOnlyOfOneWeight = (one: Bullet, other: Bullet): boolean =>
  one.bulletWeightGrains > 0 &&
  other.bulletWeightGrains > 0 &&
  !isOtherWeight(one, other) &&
  !mayBeOneBullet(one, other);

/** "Match 147" with 140 gr: its name or its weight is left of another bullet. */
const isNamedByWeightOf = (one: Bullet, { bulletWeightGrains }: Bullet): boolean =>
  !isWeightInName(one) && weightsInName(one.bullet).includes(bulletWeightGrains);

/**
 * Whether one may weigh what the other does, and was mistyped. Bullets of one make differ by a little: 104 beside 140 may be the same
 * one, and so may 134 beside 143. Whoever writes the weight into its name, too, hasn't mistyped it.
 */
export const isWeightInDoubt = (one: Bullet, other: Bullet): boolean =>
  isWeightSwapped(one, other) ||
  (bareName(one.bullet) === bareName(other.bullet) && isNamedByWeightOf(one, other)) ||
  ((bareName(one.bullet) === bareName(other.bullet) || (isOfOneLine(one, other) && !isWeightInName(one))) &&
    Math.abs(one.bulletWeightGrains - other.bulletWeightGrains) > other.bulletWeightGrains / 10);

const LONGEST_NAME = 4;

/** "150 Corvane" may be so many. */
const COUNTS = /^\d+\s+(?!gr)/iu;

/**
 * "Corvane 147", "147 HPBT" and "Corvane 147 HPBT" beside a "Corvane 140 HPBT": by its weight alone, makers tell one bullet of a line from another. A
 * box may be one that no book here knows, unless all but its weight is an everyday word.
 */
function calledByWeight({ phrase }: Phrase, own: Bullet, others: readonly Bullet[]): Bullet[] {
  const [weight, ...more] = weightsInName(phrase);
  const called = { bullet: phrase, bulletWeightGrains: weight ?? 0 };
  const words = wordsOf(called);
  if (!weight || more.length > 0 || words.length === 0 || !isOtherWeight(called, own)) return [];
  const isNamed = (each: Bullet) => words.every((word) => wordsOf(each).includes(word));
  const known = others.filter((each) => !isOtherWeight(called, each) && isNamed(each));
  const isSister =
    !COUNTS.test(phrase) &&
    mayBothWeigh(weight, own.bulletWeightGrains) &&
    words.some(isTelling) &&
    isNamed(own);
  return known.length > 0 || !isSister ? known : [called];
}

/** Of one bullet, many maxima are published: each is judged once. */
function oncePerBullet(judge: (bullet: Bullet) => boolean): (bullet: Bullet) => boolean {
  const judged = new Map<string, boolean>();
  return (each) => {
    const key = `${each.bulletWeightGrains} ${each.bullet}`;
    const known = judged.get(key) ?? judge(each);
    judged.set(key, known);
    return known;
  };
}

/** The bullets that a weight or a whole name in these words may mean, where it can't mean the own one. */
export function otherBulletIn(
  text: string,
  own: Bullet,
  bullets: readonly Bullet[],
): { shown: string; meant: readonly Bullet[] } | undefined {
  const others = bullets.filter(oncePerBullet((each) => isOtherWeight(each, own) || !isOneBullet(each, own)));
  // Most notes name no bullet, and lists show those of years.
  const tellsWeight = weightsInName(text).some((weight) =>
    [own, ...others].some((each) => mayBothWeigh(weight, each.bulletWeightGrains)),
  );
  if (others.length === 0 && !tellsWeight) return undefined;
  const ownBare = bareName(withoutWeight(own));
  const weights = weightsOfBullets(text, own.bulletWeightGrains).map(({ shown, weight }) => {
    const called = { bullet: '', bulletWeightGrains: weight };
    const isMeant = (each: Bullet) => each.bulletWeightGrains > 0 && !isOtherWeight(each, called);
    return { shown, meant: isMeant(own) ? [] : others.filter(isMeant) };
  });
  const phrases = phrasesIn(text, LONGEST_NAME);
  const ofLine = phrases
    // A comma may stand between its words.
    .filter(({ phrase }) => tellsWeight && /\d/.test(phrase) && text.includes(phrase))
    .map((words) => ({ shown: words.phrase, meant: calledByWeight(words, own, others) }))
    .sort((one, other) => other.shown.length - one.shown.length);
  const names = phrases.map((words) => ({
    shown: words.phrase,
    meant:
      isWithin(ownBare, words.bare) || isCalled(words, own)
        ? []
        : others.filter(oncePerBullet((each) => isCalled(words, each))),
  }));
  return [...ofLine, ...weights, ...names].find(({ meant }) => meant.length > 0);
}
