import { LETTER } from '../../shared/words';
import { bareNumbersIn, isOfOther } from './bare-numbers';
import { INSTEAD, LOADED, POWDER, word } from './bench-words';
import { MAXIMUM, MORE } from './past-maximum';
import { partsOfName } from './powder-names';
import { withDigits } from './spelled-numbers';
import { weightsIn } from './weights-in-words';

// Most notes tell how rounds were made or how they shoot. Whoever is asked at each of those presses every question away.

/** How much of something, without a number. */
const AMOUNT = word(
  'extra|heav(?:y|ier)|hot(?:ter)?|strong(?:er)?|stiff(?:er)?|full|heaped|generous|add(?:ed)?|up(?:ped)?|rais(?:e|ed)|increas(?:e|ed)|bump(?:ed)?',
  'too much|less|light(?:er)?|half|double|compressed|scoops?|throws?|drops?|grains?|grams?|charges?|loads?|other|another|different|instead|rest',
  `voll|stark|stärker|höher|hoch|erhöh${LETTER}*|drauf|da?zu|rauf|zus[aä]tzlich|heißer|weniger|zuviel|halb|doppelt|körner|gramm|ladung|ander${LETTER}*|statt${LETTER}*`,
  `vol|sterker|hoger|warmer|te veel|minder|dubbel|lading|ander${LETTER}*|sterk${LETTER}*|stark${LETTER}*|høyere|högre|annen|annan|annet|andre|andra|mindre|dobbel|dubbel`,
  `plein|fort|trop|chaud|moins|autres?|double|charge|lleno|fuerte|demasiad${LETTER}*|menos|otr[ao]s?|doble|carga`,
);
const TELLS_AMOUNT = new RegExp(
  `${AMOUNT}|${MORE}|${MAXIMUM}|${POWDER}|${word(INSTEAD)}|${LOADED.source}`,
  'iu',
);

/** Whether words may tell of more, less or other powder than stands beside them. A number counts unless it is surely of something else. */
export const mayTellOfPowder = (words: string, powder: string, bulletGrains = 0): boolean =>
  TELLS_AMOUNT.test(words) ||
  partsOfName(powder).some((part) => words.toLowerCase().includes(part)) ||
  weightsIn(words).some(({ grains, isOther }) => !isOther && grains !== bulletGrains) ||
  bareNumbersIn(withDigits(words)).some(
    (number) => !isOfOther(number) && Number(number.shown) !== bulletGrains,
  );
