import { LETTER } from '../../shared/words';

// What several readers of charges look for, in English, German, Dutch, Afrikaans, Swedish, Norwegian, French and Spanish. A word that is
// missing in one of them would hide a charge there.

/** Any of these words, wherever it stands by itself. */
export const word = (...words: string[]) => `(?<!${LETTER})(?:${words.join('|')})(?!${LETTER})`;

export const POWDER_NAMES = `${LETTER}*(?:powder|pulver|kruit|krut|poeder|poeier)${LETTER}*|poudre|p[oó]lvora|propellant`;

/** What powder stands in. */
export const CONTAINER = word(
  `tubs?|jars?|cans|can(?!\\s+(?!of|was|is|for|and|instead)${LETTER})|tins?|jugs?|canisters?|bottles?|kegs?|hoppers?|dosen?|büchsen?|flaschen?`,
  'blik(?:kie)?|potjes?|bus(?:sen)?|bottel|burk(?:en)?|boks(?:en)?|flask(?:a|e|en)|bo[iî]tes?|botes?|latas?',
);
export const POWDER = `(?:${CONTAINER}|${word(POWDER_NAMES)})`;

/** Also "reloaded" and "geladene". */
export const LOADED = /loaded|gela[ad]|cargad|chargé|ladda[dt]/iu;

/** "560 instead", "das 560 genommen". */
export const INSTEAD = 'instead|used|stattdessen|genommen|verwendet|gebruikt?|brukt|använt|utilisé|usad[oa]';

/** Long notes hold many numbers, and only the words next to each tell of it. */
export const NEXT_LETTERS = 40;
