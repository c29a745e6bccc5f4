import { latePattern } from '../../../shared/rare-pattern';
import { LETTER } from '../../../shared/words';
import { MAXIMUM, MORE, NOT_PAST, OTHERWISE, STEPS, WEIGHING, word } from '../notes/bench-words';
import { UNIT } from './weights-in-words';

// "±0.1 gr", "within 0.2 gr" and "0.1 gr steps" tell how exactly powder is weighed, or how far a ladder goes each time. That adds nothing
// to a charge: it goes both ways, or stands beside a word for exactness. Whatever also says which way is left alone: "±0.5 gr over max".

const MORE_BEHIND = `\\s*(?!${MAXIMUM})(?:${MORE}|${OTHERWISE})|\\s+(?!${NOT_PAST}|of\\s)${LETTER}+\\s+(?:${LETTER}+\\s+)?${MAXIMUM}`;

/** As little as is added to a charge at once. */
const LITTLE = `(?<![\\d.,])(?:\\d?[.,]\\d+|[1-4])(?![.,]?\\d)(?:[\\s-]*${UNIT}|(?![\\s-]*${UNIT}))`;

const EXACTNESS = [
  `spread|scatter|deviation|vari(?:es|ed|ation)|vary|toleran${LETTER}*|accura${LETTER}*|precis${LETTER}*|resolution`,
  `streuung|abweichung|schwank${LETTER}*|${LETTER}*genau${LETTER}*|spreiding|af(?:wijk|wyk)ing|nauwkeurig${LETTER}*|akkuraat`,
  `spridning|spredning|avvik${LETTER}*|noggrann${LETTER}*|nøyaktig${LETTER}*`,
  `écart|tolérance|dispersi[oó]n|précis${LETTER}*|variaci[oó]n|desviaci[oó]n|margen`,
].join('|');
const WITHIN = `within|nearest|(?:weigh|read|round|trickl)${LETTER}*\\s+to|innerhalb|gewogen auf|binnen?|inom|innenfor|dentro de`;
const FILLED = '(?:\\s+(?:is|was|of|to|about|only|the|von|auf|van|op|av|på|de|à)(?=\\s))*[\\s:=<~±]+';

/** Scales are called by the least that they show. Nobody adds so little to a charge. */
const FINEST = `(?<![\\d.,]|${MORE}\\s*)0?[.,](?:0\\d+|10?)[\\s-]*${UNIT}`;
const SMALL_WORDS = '(?:\\s+(?:on|to|with|an?|the|my|auf|mit|einer|der|au|à|avec|une|la))*';
const ALONE = '(?=\\s*(?:$|[.,;:!?)\\n](?!\\d)))';

const BOTH_WAYS = [
  '±|\\+\\s*/?\\s*[-–−]|-\\s*/\\s*\\+|give or take',
  `(?<!${LETTER})pluss?[\\s/-]*(?:(?:or|oder|ou|of|eller)\\s+)?min(?:us|der)|m[aá]s\\s*(?:[oy/]\\s*)?menos`,
].join('|');

const EITHER_WAY = 'either way|each way|both ways|près';

const TOLERANCE = latePattern(
  [
    `(?:${WEIGHING}${SMALL_WORDS}\\s+)?${FINEST}\\s+${WEIGHING}${ALONE}`,
    `${WEIGHING}${SMALL_WORDS}[\\s:,]+${FINEST}(?:\\s+${word(EXACTNESS)})?${ALONE}`,
    `(?<=^|[,;(\\n]\\s*)${FINEST}${ALONE}`,
    `(?:${BOTH_WAYS})\\s*${LITTLE}(?!${MORE_BEHIND})`,
    // “+0.5-1 gr” is a range of more.
    `\\+\\s*${LITTLE}\\s*[/,]\\s*[-–−]\\s*${LITTLE}(?!${MORE_BEHIND})`,
    `${word(EXACTNESS, WITHIN)}${FILLED}${LITTLE}(?!${MORE_BEHIND})`,
    `${word(STEPS)}${FILLED}${LITTLE}(?!${MORE_BEHIND})`,
    `${LITTLE}[\\s-]*${word(EXACTNESS, STEPS, EITHER_WAY)}(?!${MORE_BEHIND})`,
  ].join('|'),
  // Of words in small letters: to make so large a pattern ready for both takes ten times as long, while somebody waits for their clicks.
  'gu',
);

/** Each of them has so small a number, and one of these words: most notes need no more than to be looked through for that. */
const SMALL_NUMBER = /(?<![\d.,])(?:\d?[.,]\d+|[1-4])(?![.,]?\d)/;
const HINT = new RegExp([UNIT, '\\+', BOTH_WAYS, EXACTNESS, WITHIN, STEPS, EITHER_WAY].join('|'), 'u');

/** Words without what says how exact a charge is. */
export function withoutTolerances(words: string): string {
  const small = words.toLowerCase();
  if (!SMALL_NUMBER.test(small) || !HINT.test(small)) return words;
  // A few letters are longer in small.
  const read = small.length === words.length ? small : words;
  let [rest, from] = ['', 0];
  for (const { 0: told, index } of read.matchAll(TOLERANCE())) {
    rest += `${words.slice(from, index)} `;
    from = index + told.length;
  }
  return rest + words.slice(from);
}
