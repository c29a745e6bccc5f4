// English order, the same on every phone whatever its language and engine: what is sorted on one phone is compared,
// merged and fingerprinted on another. Agrees with Intl.Collator('en') for ASCII and Latin-1 texts and for accented
// Latin letters. Left out: "l·" as one letter, and an order among other scripts and symbols, which come after all
// letters in the order of their character codes.

/** Every character with a place of its own; a capital shares the place of its small letter. */
const ORDER =
  '\t\n\v\f\r\u0085 _-–—,;:!¡?¿.·\'"«»()[]{}§¶@*/\\&#%†‡•`´^¯¨¸°©®+±÷×<=>¬|¦~⁄¤¢$£¥' +
  '0123456789abcdefghijklmnopqrstuvwxyzþ';

/** Accents, from the one that sorts first; the last one joins the halves of a double letter. */
const ACCENTS =
  '\u0301\u0300\u0306\u0302\u030c\u030a\u0308\u030b\u0303\u0307\u0338\u0327\u0328\u0304' +
  '\u0335\u0309\u030f\u0311\u031b\u0323\u0324\u0325\u0326\u032d\u032e\u0330\u0331\u0334\u0361';

/** Characters that sort as letters with accents, though Unicode doesn't take them apart. */
const ACCENTED: Record<string, string> = {
  æ: 'a\u0361e',
  œ: 'o\u0361e',
  ß: 's\u0361s',
  ø: 'o\u0338',
  đ: 'd\u0335',
  ð: 'd\u0334',
  ł: 'l\u0335',
  '‘': "'\u0301",
  '’': "'\u0300",
  '“': '"\u0301',
  '”': '"\u0300',
};

/** Characters that differ from plain ones less than an accent does, and more than a capital. */
const RESTYLED: Record<string, string> = {
  '\u00a0': ' ',
  '…': '...',
  ª: 'a',
  º: 'o',
  '¹': '1',
  '²': '2',
  '³': '3',
  '¼': '1⁄4',
  '½': '1⁄2',
  '¾': '3⁄4',
};

const SMALL = 0;
const CAPITAL = 1;
const OTHER_STYLE = 2;

/** Texts are compared by their places first, then by accents, then by styles. An accent has no place of its own. */
interface Weight {
  place: number;
  accent: number;
  style: number;
}

const weightsOfCharacter = new Map<string, Weight[]>();

// Control characters and the soft hyphen don't count; the printable characters among these codes follow.
for (let code = 0; code <= 0x9f; code += 1) weightsOfCharacter.set(String.fromCharCode(code), []);
weightsOfCharacter.set('\u00ad', []);
[...ORDER].forEach((character, index) => {
  const place = index + 1;
  weightsOfCharacter.set(character.toUpperCase(), [{ place, accent: 0, style: CAPITAL }]);
  weightsOfCharacter.set(character, [{ place, accent: 0, style: SMALL }]);
});
[...ACCENTS].forEach((accent, index) => {
  weightsOfCharacter.set(accent, [{ place: 0, accent: index + 1, style: SMALL }]);
});
for (const [character, spelled] of Object.entries(ACCENTED)) {
  weightsOfCharacter.set(character.toUpperCase(), weightsOf(spelled.toUpperCase()));
  weightsOfCharacter.set(character, weightsOf(spelled));
}
for (const [character, spelled] of Object.entries(RESTYLED)) {
  const weights = weightsOf(spelled).map((weight) => ({ ...weight, style: OTHER_STYLE }));
  weightsOfCharacter.set(character, weights);
}

/** The place at which each Latin character begins, by its code; 0 for control characters, which don't count. */
const LATIN_PLACES = Uint16Array.from(
  { length: 0x180 },
  (_, code) => weightsOf(String.fromCharCode(code))[0]?.place ?? 0,
);

/** Negative when `a` comes first, positive when `b` does, 0 when a reader sees the same text. */
export function compareText(a: string, b: string): number {
  const sharedLength = Math.min(a.length, b.length);
  let style = 0;
  for (let i = 0; i < sharedLength; i += 1) {
    const left = a.charCodeAt(i);
    const right = b.charCodeAt(i);
    if (left === right) continue;
    const leftPlace = LATIN_PLACES[left];
    const rightPlace = LATIN_PLACES[right];
    if (!leftPlace || !rightPlace) return compareWeights(a, b);
    if (leftPlace !== rightPlace) return leftPlace - rightPlace;
    if (left > 0x7f || right > 0x7f) return compareWeights(a, b);
    style ||= right - left; // a small letter comes first and has the greater code
  }
  if (a.length === b.length) return style;
  const next = (a.length > b.length ? a : b).charCodeAt(sharedLength);
  return LATIN_PLACES[next] ? a.length - b.length : compareWeights(a, b);
}

function compareWeights(a: string, b: string): number {
  const left = weightsOf(a);
  const right = weightsOf(b);
  const hasPlace = ({ place }: Weight) => place > 0;
  return (
    compareBy('place', left.filter(hasPlace), right.filter(hasPlace)) ||
    compareBy('accent', left, right) ||
    compareBy('style', left, right)
  );
}

function compareBy(level: keyof Weight, left: Weight[], right: Weight[]): number {
  const sharedLength = Math.min(left.length, right.length);
  for (let i = 0; i < sharedLength; i += 1) {
    const difference = left[i]![level] - right[i]![level];
    if (difference !== 0) return difference;
  }
  return left.length - right.length;
}

function weightsOf(text: string): Weight[] {
  const weights: Weight[] = [];
  for (const character of text.normalize('NFD')) {
    const unknown = { place: ORDER.length + 1 + character.codePointAt(0)!, accent: 0, style: SMALL };
    weights.push(...(weightsOfCharacter.get(character) ?? [unknown]));
  }
  return weights;
}
