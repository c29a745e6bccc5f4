import { LETTER } from '../../../shared/words';
import { CONTAINER, INSTEAD, NEXT_LETTERS, POWDER, word } from '../notes/bench-words';
import { isPlainWord, isThing } from '../notes/plain-words';
import { withoutOthers } from '../notes/said-of-rounds';
import { isNumberOfOther, MONTHS, ROUNDS as ROUNDS_THERE } from '../numbers/number-neighbours';
import { UNIT } from '../numbers/weights-in-words';
import { isSold } from './made-powders';
import { isWordOfAny, mayBeSamePowder, otherPowderIn, powderKinship } from './powder-names';

// "Shop had no Kestrel, loaded with Zephyr": nobody here knows a Zephyr. Only the words around its name say that it is a powder.

const WITH = '(?:with|w/|mit|met|med|avec|con)';
const ARTICLE = `(?:(?:the|some|my|all|only|dem|der|die|das|de|la|el|le|${POWDER})\\s+)*`;
const ROUNDS = '(?:all|both|them|these|those|it|up|of|the|rest|last|rounds|alle[ns]?|\\d+)';
const SHOP = word('shop|store|dealer|händler|winkel');

const behind = (...words: string[]) => new RegExp(`(?:${words.join('|')})${ARTICLE}$`, 'iu');

/** Behind these hardly anything else is named: "loaded them all with", "a tin of", "Powder:". */
const LOADED_WITH = behind(
  `${word('(?:re)?load(?:ed)?|(?:re)?fill(?:ed)?|charged|gefüllt|geladen|gelaai|gevul|ladda[dt]e?|fyllde?|chargé|cargad[oa]')}\\s+(?:${ROUNDS}\\s+)*(?:${WITH}\\s*)?`,
  `${SHOP}\\s+(?:only had|had only|hatte nur|het net|had alleen)\\s+`,
  `${CONTAINER}\\s+(?:of|von|van|med|de)\\s+`,
  `${POWDER}\\s*[:=(]\\s*`,
);

/** Behind these, tools and friends are named as well. */
const USED = behind(
  `${word('us(?:ed|ing)|took|bought|sold me|(?:switch|swapp|chang)ed\\s+(?:over\\s+)?to|substituted', 'nahm|gekauft|gebruik|använde|tog|brukte|usé')}\\s+`,
  `(?<!${LETTER})${ROUNDS}\\s+${WITH}\\s*`,
  `${word('rest|half|others|last (?:one|two|three|four|five|few|\\d+)')}\\s+`,
);
const SO = behind(
  `${word('so|then|now|but|only|by|for|had|got|went to|jetzt|dann|also|sondern|nur|durch|toe|dan|nou|nu|dus|maar|net|donc|alors|entonces')}\\s+`,
  `(?<!${LETTER})${WITH}\\s*`,
  '(?:^|[.,;:!?(\\n])\\s*',
);

const BEHIND_WITH = behind(`(?<!${LETTER})${WITH}\\s*`);
const OUT_OF = behind(`${word('from|out of|aus|uit')}\\s+`);
const BEFORE_CONTAINER = new RegExp(`^ +${CONTAINER}`, 'iu');
const BEFORE_INSTEAD = new RegExp(`^(?: +${POWDER})? +${word(INSTEAD, 'loaded|geladen|gelaai')}`, 'iu');

const GONE = new RegExp(
  word(
    "empty|finished|gone|out|none|unavailable|not? (?:available|stock|more|longer)|(?:could|can)(?:n[’']t| not) (?:get|find|buy)",
    'replaced|swapped|substituted|leer|alle|aus|ausverkauft|op|weg|uitverkoop|uitverkocht|klaar|tom|slut|vide|vac[ií][oa]|agotad[oa]',
  ),
  'iu',
);
const NO = new RegExp(
  `${word('not?|without|instead of|rather than|kein(?:e[nmrs]?)?|(?:an)?statt|geen|nie|ingen|inget|inte|ikke|pas de|plus de|sans|sin')}\\s+(?:(?:more|any|mehr|meer)\\s+)?$`,
  'iu',
);
const OF_POWDERS = new RegExp(`${POWDER}|${SHOP}`, 'iu');

/** One or several words, and "N140"; no weight, whose unit stands behind it. */
const NOT_WEIGHED = `(?!\\d|[.,]\\d|\\s*${UNIT})`;
const NUMBER = `(?:[ .-]?\\d{1,4}${NOT_WEIGHED})`;
/** "zephyr 545" and "n140", but not the "is 43" of "Luc's load is 43". */
const NUMBER_OF_SMALL = `(?:(?: \\d{3,4}|[.-]?\\d{1,4})${NOT_WEIGHED})`;
const CAPITALIZED = /\p{Lu}[\p{L}-]*/u.source;
const NAME = new RegExp(
  `^(?:${CAPITALIZED}(?:[ .-]?${CAPITALIZED}|${NUMBER})*|${LETTER}(?:${LETTER}|-)*${NUMBER_OF_SMALL}?)(?!${LETTER})`,
  'u',
);
const ENDS = new RegExp(
  `^(?:\\s+${POWDER})?(?:\\s*(?:$|[.,;:!?()\\n&+–-]|\\d)|\\s+${word(INSTEAD, 'loaded|geladen|gelaai|gebruik|in|for|today|now|this|lot|batch|and|as|because|und|en|och')})`,
  'iu',
);

/** What else people load with, and what they say of the same powder: "took the other tin". */
const NO_POWDER = new RegExp(
  `^(?:${[
    'an?|it|its|that|th(?:is|ese|ose|em)|the|one|ones|up|what|some|any|all|both|more|less|same|other|another|new|old|next|last|first|second|fresh|rest|mine|his|hers?',
    'cci|care|hands?|help|press|dies?|scales?|measure|thrower|trickler|funnel|tools?|gloves?|primers?|brass|cases?|bullets?|tips?|lube|moly|mags?|magazines?|rounds?|ammo',
    'ok|good|bad|dry|damp|fine|home|later|today|tomorrow|yesterday|(?:mon|tues|wednes|thurs|fri|satur|sun)day|lot|batch|los|partij|only|on|at|in|for|by',
    'presse|waage|trichter|matrizen?|hülsen?|zünder|geschosse?n?|neue[nrs]?|andere[nrs]?|sorgfalt|handschuhe?n?|nuwe|nieuwe?|ander|pers|skaal|doppies?',
    'dad(?:dy)?|papa|father|vater|père|mom|mum|mama|mother|mutter|brother|bruder|frère|son|sohn|fils|wife|frau|friends?|freund(?:en)?|amis?',
    'schuss|patronen?|stück|cartouches?|coups|skote?|skott|skudd|patroner|cartuchos',
    `${POWDER}|${CONTAINER}|${MONTHS}`,
  ].join('|')})(?!${LETTER})`,
  'iu',
);

/** "Auf der Zephyr geladen" names the press, "am Samstag im Keller geladen" a day and a place. */
const ON = new RegExp(`${word('auf|on|op|på|sur|am|im')}\\s+(?:${LETTER}+\\s+)?$`, 'iu');

const OF_ROUNDS = new RegExp(
  `^(?:${ROUNDS_THERE}|brass|box(?:es)?|bags?|trays?|lots?|batch|ammo|ammunition|munition|schachtel)$`,
  'iu',
);
/** "The match with Marko" names a friend, and "the cases with Zephyr" what may be in them. */
const isWithFriend = (before: string): boolean => {
  const [, event = ''] = /(\p{L}+)\s+(?:with|mit)\s*$/iu.exec(before) ?? [];
  return isThing(event) && !OF_ROUNDS.test(event);
};

/** "?", "same" and "the usual" mean another powder every time. */
export const namesNothing = (name: string): boolean =>
  !isSold(name) &&
  (name.match(/[\p{L}\d]+/gu) ?? []).every(
    (each) => /^(?:usual|standard|normal|unknown|none)$/i.test(each) || NO_POWDER.test(each),
  );

/** Whether words say that the rounds' own powder was missing, or any. */
function isMissing(words: string, own: readonly string[]): boolean {
  const isGone = GONE.test(words);
  const isOfOwn = isWordOfAny(own);
  const isNamed = (name: string) =>
    isOfOwn(name.toLowerCase()) || (/^\d\d/.test(name) && own.some((each) => each.includes(name)));
  return (
    (isGone && OF_POWDERS.test(words)) ||
    [...words.matchAll(/[\p{L}\d]+/gu)].some(
      ({ 0: name, index }) =>
        isNamed(name) && (isGone || NO.test(words.slice(Math.max(0, index - NEXT_LETTERS), index))),
    )
  );
}

interface Known {
  own: readonly string[];
  others: readonly string[];
  parts: readonly string[];
  /** The words are about how rounds were loaded, and not how they were shot. */
  isOfLoading?: boolean;
}

/** "Norvik 545" is no Norvik 560. */
const isKnown = (name: string, { own, others }: Known): boolean =>
  own.some((each) => powderKinship(each, name) !== 'other') ||
  others.some((each) => mayBeSamePowder(each, name)) ||
  (!/\p{L}{4}.*\d/u.test(name) && otherPowderIn(name, own, others) !== undefined);

function isOther(name: string, before: string, after: string, known: Known): boolean {
  const [first = ''] = name.toLowerCase().split(/[ .-]/);
  const [number = ''] = name.match(/\d+$/) ?? [];
  const beforeNumber = before + name.slice(0, name.length - number.length);
  return (
    name.length < 2 ||
    !ENDS.test(after) ||
    NO_POWDER.test(name) ||
    ON.test(before) ||
    isWithFriend(before) ||
    // "Took Zephyr" begins with no name.
    USED.test(`${first} `) ||
    SO.test(`x ${first} `) ||
    isWordOfAny(known.parts)(first) ||
    // “Nach der Arbeit geladen”: German nouns begin like names.
    (number === '' && isPlainWord(first) && !isSold(name)) ||
    (number !== '' && isNumberOfOther(number, beforeNumber, after)) ||
    isKnown(name, known)
  );
}

const BETWEEN_SENTENCES = /(?<=[.!?])\s+|\n+/;

/** The name of a powder that nobody here knows, where words say that it was loaded. */
export function unknownNameIn(words: string, known: Known): string | undefined {
  const sentences = words.split(BETWEEN_SENTENCES);
  for (const [i, sentence] of sentences.entries()) {
    // Notes are kept for years: what was missing stands beside what was taken.
    const isGone = isMissing(sentences.slice(Math.max(0, i - 1), i + 2).join(' '), known.own);
    const found = nameLoaded(withoutOthers(sentence), isGone, known);
    if (found) return found;
  }
  return undefined;
}

function nameLoaded(text: string, isGone: boolean, known: Known): string | undefined {
  for (const { index } of text.matchAll(/(?<![\p{L}\d.,’'-])\p{L}/gu)) {
    const [name = ''] = NAME.exec(text.slice(index)) ?? [];
    const before = text.slice(Math.max(0, index - NEXT_LETTERS), index);
    const after = text.slice(index + name.length);
    const isNamed = /^\p{Lu}|\d/u.test(name);
    const isUsed = () => USED.test(before);
    const isLoaded = isNamed
      ? LOADED_WITH.test(before) ||
        (OUT_OF.test(before) && BEFORE_CONTAINER.test(after)) ||
        (known.isOfLoading && BEHIND_WITH.test(before)) ||
        ((isGone || known.isOfLoading || /\d/.test(name)) && (isUsed() || BEFORE_INSTEAD.test(after))) ||
        (isGone && SO.test(before))
      : isGone && (isUsed() || LOADED_WITH.test(before) || BEFORE_INSTEAD.test(after));
    if (isLoaded && !isOther(name, before, after, known)) return name;
  }
  return undefined;
}
