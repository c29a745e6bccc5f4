import { rememberedText } from '../../../shared/remembered';
import { bareName } from '../../../shared/words';
import { isSlip } from './letter-slips';
import { madeKinship, OF_TIN } from './made-powders';
import { isAbbreviated, isNamedApart, isWithinOther, mayBeSamePowder, powderKinship } from './powder-names';
import { isTelling, isTellingOf, numberOfName, partsOfName, plainName, wordsIn } from './words-of-name';

/** Words that stand side by side, and may be a powder's name, or a bullet's. */
export interface Phrase {
  phrase: string;
  bare: string;
  length: number;
  /** Nothing else stands there but words about a tin: it is what a batch, lot or value is called. */
  isAlone: boolean;
}

/** Notes are read once for each powder and bullet that the account knows. */
const phrasesOf = rememberedText((text) => rememberedText((longest) => phrasesUpTo(text, Number(longest))));
export const phrasesIn = (text: string, longest: number): readonly Phrase[] =>
  phrasesOf(text)(String(longest));

function phrasesUpTo(text: string, longest: number): readonly Phrase[] {
  const words = text.split(/[^\p{L}\d.-]+|-(?=\p{L}{2})/u).filter(Boolean);
  const phrases = words.flatMap((_, from) =>
    Array.from({ length: longest }, (_, more) => words.slice(from, from + more + 1)),
  );
  const lengths = new Map(phrases.map((phrase) => [plainName(phrase.join(' ')), phrase.length]));
  const all = words.filter((word) => !OF_TIN.test(word.toLowerCase())).join(' ');
  const alone = all && plainName(all);
  return [...lengths].map(([phrase, length]) => ({
    ...{ phrase, length, bare: bareName(phrase) },
    isAlone: phrase === alone,
  }));
}

/** "N150" is a Norrfors 150 to whoever has one, and "V-21" a Vega 21. Among other words, "G7" and "N 12" tell of other things. */
const isInitialAndNumber = ({ phrase, isAlone }: Phrase, name: string): boolean => {
  const written = isAlone ? /^(\p{L})[\s.-]*(\d+)$/u : /^(\p{L})(?:[.-]|\s+(?=\d{3}))?(\d{2,})$/u;
  const [, initial, number] = phrase.match(written) ?? [];
  const [, first, own] = plainName(name).match(/^\s*(\p{L})\p{L}{2,}\D*(\d+)/u) ?? [];
  return number !== undefined && number === own && initial?.toLowerCase() === first?.toLowerCase();
};

/** Whoever names a box "Norr" after its jar has a Norrfors 150. A whole word of the name may be its maker's, who makes cases, too. */
const isCutShort = ({ bare, isAlone }: Phrase, name: string): boolean =>
  isAlone && isTelling(bare) && isBeginningOf(bare, name) && !wordsIn(name).includes(bare);

const isShortFor = (each: Phrase, name: string): boolean =>
  isInitialAndNumber(each, name) || isCutShort(each, name);

/** What in words that tell of more than the powder, such as "168 HPBT, Harrier 43.5 gr", reads like its name. */
function namesOf(powder: string, phrases: readonly Phrase[]): string[] {
  const name = plainName(powder);
  const bare = bareName(name);
  const longest = wordCount(powder) + 1;
  const words = bare === '' ? [] : wordsIn(name);
  // "Shot well" names no Ramshot.
  const isBegun = (each: string) =>
    words.some((_, from) => words.slice(from).join('').startsWith(each)) ||
    // One that is only called “H” stands in no other word.
    ((bare.length > 2 || /\d/.test(bare)) && each.includes(bare));
  // Other numbers than the powder's are weights, lots and distances.
  return phrases
    .filter(
      (each) =>
        each.length <= longest &&
        (isInitialAndNumber(each, name) ||
          (isTellingOf(each.bare, name) &&
            ((isWithinOther(each.bare, bare) && isBegun(each.bare)) ||
              isAbbreviated(each.phrase, name) ||
              // A slip hardly ever changes how a word begins: a target is no Varget.
              (each.bare[0] === bare[0] && isSlip(each.bare, bare))))),
    )
    .map(({ phrase }) => phrase);
}

const FEW_LETTERS = /^(?:\p{L}{1,3}[.-]?|\p{Lu}{1,3}\s)?(\d{3,})$/u;

/** A slip hardly ever changes how a word begins, and a "carrier" is no Harrier. */
const isCalled = (each: Phrase, powder: string): boolean =>
  isShortFor(each, powder) ||
  partsOfName(powder).some(
    (part) => part === each.bare || (part[0] === each.bare[0] && isSlip(part, each.bare)),
  ) ||
  (each.phrase.match(FEW_LETTERS)?.[1] ?? '') === numberOfName(powder);

/**
 * The powders that one name in these words may mean, where it can't mean any of `own`. Nothing else beside it tells of powder: no part
 * of a longer word counts, and a maker's name doesn't where the own powder may be of the same one.
 */
export function otherPowderIn(
  text: string,
  own: readonly string[],
  powders: readonly string[],
): { shown: string; meant: string[] } | undefined {
  const isMakerKnown = own.some((name) => /\p{L}{4}/u.test(name));
  // "Hodgdon" is the maker of an H4350, whose name doesn't say so.
  const isItsMaker = (name: string, each: string) =>
    !/\d/.test(name) && madeKinship(`${name} ${each}`, each) === 'same';
  const isOther = (name: string) => own.every((each) => isNamedApart(name, each) && !isItsMaker(name, each));
  return [...phrasesIn(text, Math.max(0, ...powders.map(wordCount)) + 1)]
    .sort((a, b) => b.length - a.length)
    .map((each) => {
      const { phrase, bare } = each;
      const called = powders.filter(
        (powder) => isCalled(each, powder) && (isMakerKnown || /\d/.test(bare) || !/\d/.test(powder)),
      );
      const isOwn = () => own.some((name) => isShortFor(each, name)) || !isOther(phrase);
      return { shown: phrase, meant: called.length > 0 && !isOwn() ? called.filter(isOther) : [] };
    })
    .find(({ meant }) => meant.length > 0);
}

const wordCount = (name: string): number => name.trim().split(/\s+/).length;

/** "Kestrel" of "Kestrel 22"; but N 15 is no N 150. */
const isBeginningOf = (name: string, powder: string): boolean =>
  !/\d/.test(name) && bareName(powder).startsWith(bareName(name));

/**
 * Which of these powders the words name. A maker's name tells of all of its powders, but "Kestrel N 140" of no N 150. In words about one's
 * `own` powder, that one's maker names no other.
 */
export function powdersNamedIn(text: string, powders: readonly string[], own = ''): string[] {
  const phrases = phrasesIn(text, Math.max(0, ...powders.map(wordCount)) + 1);
  const found = [...new Set(powders.filter(Boolean))]
    .map((powder) => ({
      powder,
      names: namesOf(powder, phrases).filter((name) => own === '' || !isBeginningOf(name, own)),
    }))
    .filter(({ names }) => names.length > 0);
  const telling = found.filter(({ powder, names }) => {
    const others = found.filter((other) => powderKinship(other.powder, powder) !== 'same');
    // A slip that is another powder's true name tells of that, and a maker's name of all that begin with it.
    return names.some((name) =>
      others.every((other) => !mayBeSamePowder(name, other.powder) && !isBeginningOf(name, other.powder)),
    );
  });
  return (telling.length > 0 ? telling : found).map(({ powder }) => powder);
}

/** "Hodgdon max 37.5" tells whose book says so: whichever powder it is of, the maker's name alone doesn't tell. */
export function isNamedItself(text: string, powder: string): boolean {
  const phrases = phrasesIn(text, wordCount(powder) + 1);
  return (
    phrases.some((each) => isShortFor(each, powder)) ||
    namesOf(powder, phrases).some(
      (name) => !isBeginningOf(name, powder) || bareName(name) === bareName(powder),
    )
  );
}
