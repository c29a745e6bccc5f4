import { LETTER, word } from '../../../shared/words';
import { DOUBLED } from './mishaps';
import { BEYOND_BOOK, GRAINS } from './on-top';

// A charge, or more of it, that is written without digits.

/** "Forty-five grains", "fünfundvierzig Grain": nobody adds so many. */
const IN_TENS = `(?<!${LETTER})${LETTER}*(?:t[iy]|tig|tio|teen|[zß]ig|zehn|[aei]nt[aei])${LETTER}*(?:[\\s-]+(?:(?:y|e|et)[\\s-]+)?${LETTER}+)?`;
const TENS = new RegExp(`${IN_TENS}[\\s-]+(?:${GRAINS})(?!${LETTER})`, 'iu');
/** Who notes nothing but "forty-two" writes of the charge. */
const TENS_ALONE =
  /^\s*(?:(?:twen|thir|for|fif|six)ty(?:[\s-](?:one|two|three|four|five|six|seven|eight|nine))?|(?:\p{L}+[\s-]en[\s-])?\p{L}*(?:zig|ßig|tig)|(?:tret|fyr|fem|sex)tio\p{L}*|(?:tret|før|fem|seks)ti\p{L}*|(?:treint|[cq]uarent|cin[cq]uent|sesent)a(?: [ye] \p{L}+)?|(?:quarant|cinquant|soixant)[ae]\p{L}*(?:-\p{L}+)?)\s*$/iu;
const OF_GRAINS = new RegExp(GRAINS, 'iu');

/** "Forty-two five", "zweiundvierzig Komma fünf": only a charge is told so. */
const TENTHS = new RegExp(
  `(?<!${LETTER})(?:${LETTER}*(?:zig|ßig|tig)|(?:twen|thir|for|fif|six)ty[\\s-]+${LETTER}+)[\\s-]+(?:(?:point|punkt|komma)[\\s-]+)?${word(
    'one|two|three|four|five|six|seven|eight|nine|eins|zwei|drei|vier|fünf|sechs|sieben|acht|neun',
    'een|twee|drie|vijf|vyf|zes|ses|zeven|sewe|acht|agt|negen|nege',
  )}(?![\\s-]+${LETTER})`,
  'iu',
);

/** Words that tell of powder without its number. Whoever writes so of rounds may mean more than they should have. */
export const toldInWords = (words: string): string | undefined =>
  (DOUBLED.exec(words) ??
    TENS_ALONE.exec(words) ??
    BEYOND_BOOK.exec(words) ??
    TENTHS.exec(words) ??
    (OF_GRAINS.test(words) ? TENS.exec(words) : null))?.[0];
