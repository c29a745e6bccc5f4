import { LETTER, word } from '../../../shared/words';
import { isKnownCartridge } from '../../cartridges/cartridge-names';
import type { Around } from './around';
import { UNIT } from './weight-units';

// Which numbers belong to a name: of a lot, a day, a cartridge or a scope. Whatever else is written without a gap, as in "20x46", "46/168" or
// "H540-46", may be a charge.

const LABELS = [
  '(?:bullet|powder|primer)?lot|(?:geschoss|pulver|zünder)?los|no|nr|page|week|kw|es|sd',
  'shelf|drawer|stand|regal|fach|hylla',
].join('|');
/** "Lot 43-12", "lot 2a41", "Box:43"; but "problemlos 46" names no lot, and "box 1/46" may tell of a box and its charge. */
const LABEL = new RegExp(
  `(?:${word(LABELS)}[\\s.:-]*(?:(?:${LETTER}|\\d)+[/-])*(?:\\d+(?!x)${LETTER})?|${word(`${LETTER}*box|lane`)}[\\s.:-]*|#)$`,
  'iu',
);
/** Reading all that stands before each number would hold up typing. */
const LONGEST_LABEL = 16;

/** What stands before a charge: "20x46", "à46". */
const OF_CHARGE = '(?:at|ca|je|à|a|på|x|to)';

/** "A43", "bx-44" */
const CODE = new RegExp(`(?<!${LETTER}|\\d)(?!${OF_CHARGE}$)${LETTER}{1,2}-?$`, 'u');
const LONGEST_CODE = 4;

const CAPITAL = /\p{Lu}/u.source;
/** "F32C46", "2A41", "f32c46": capitals among digits, or letters and digits in turn, call a lot or a box. */
const IN_TURN = new RegExp(
  [
    `^(?:${CAPITAL}|\\d)*(?:\\d${CAPITAL}+\\d|${CAPITAL}\\d+${CAPITAL})(?:${CAPITAL}|\\d)*$`,
    `^(?:(?!${OF_CHARGE}\\d)${LETTER}{1,2}\\d+){2}`,
  ].join('|'),
  'u',
);
/** "20X46", "43TO46", "MAX46GR" */
const WITH_CHARGE = new RegExp(`\\d(?:x|to|at|je)\\d|\\d${UNIT}$`, 'iu');
const WORD_BEFORE = new RegExp(`(?:${LETTER}|\\d)*$`, 'u');
const WORD_BEHIND = new RegExp(`^(?:${LETTER}|\\d)*`, 'u');

const isInCode = ({ shown, before, behind }: Around & { shown: string }): boolean => {
  const word = WORD_BEFORE.exec(before)![0] + shown + WORD_BEHIND.exec(behind)![0];
  return IN_TURN.test(word) && !WITH_CHARGE.test(word);
};

/** "Row 1:46" tells no time. */
const OF_SOME = new RegExp(
  `(?:#|${word('row|tray|box|reihe|lage|schachtel|rij|ry|rad|rangée|fila')})\\s*$`,
  'iu',
);

/** "44x", as in "44x 43.2 gr" */
const TIMES = '\\s*[x×]\\s*';
const JOINED_BEFORE = new RegExp(`(?<!${LETTER}|\\d)(?:\\d+(?:[.,]\\d+)?(?:${TIMES}|[/:-]))+$`, 'iu');
const JOINED_BEHIND = new RegExp(`^(?:(?:${TIMES}|[/:-])\\d+(?:[.,]\\d+)?)+`, 'i');

const JOINED_WORD_BEFORE = new RegExp(`(?:${LETTER}|[\\d-])*$`, 'u');
const JOINED_WORD_BEHIND = new RegExp(`^(?:${LETTER}|[\\d-])*`, 'u');
const LETTER_BESIDE_DIGIT = new RegExp(`\\d(?!x)${LETTER}|(?!x)${LETTER}\\d`, 'giu');

/** "11cc035553248c36f2ca": machines call files and records so, and write that into notes. */
const isOfMachine = (word: string): boolean =>
  word.length >= 16 && (word.match(LETTER_BESIDE_DIGIT)?.length ?? 0) >= 4;

const DAY = '(?:0?[1-9]|[12]\\d|3[01])';
const MONTH = '(?:0?[1-9]|1[0-2])';
/** Many load 40 gr, and nobody in 2040. */
const YEAR = '(?:(?:19|20)\\d\\d|[0-3]\\d)';
const TIME = '(?:[01]?\\d|2[0-3])(?::[0-5]\\d){1,2}';
const NAMES: readonly RegExp[] = [
  new RegExp(`^(?:${DAY}[/-]${MONTH}|${MONTH}[/-]${DAY})(?:[/-]${YEAR})?$`),
  /^20[0-3]\d-\d\d(?:-\d\d)?$/,
  new RegExp(`^${TIME}(?:-${TIME})?$`),
  // Two halves of something.
  /^50[/:]50$/,
  // Cartridges that were first loaded with so much black powder.
  /^(?:30-40|38-55|40-65|44-40|45-[679]0)$/,
  // Phone numbers begin so.
  /^0\d/,
  // "4-16x44" is a scope. Nobody loads 6.5 rounds: "6.5x47" is a cartridge.
  new RegExp(`^(?:\\d+-\\d+|\\d{1,2}[.,]\\d+)${TIMES}`, 'i'),
];

/** Of a day that is written with points: "25.12." */
const DATE = /^(?:0[1-9]|[12]\d|3[01])\.(?:0[1-9]|1[0-2])$/;

export function isPartOfName({ shown, before, behind }: Around & { shown: string }): boolean {
  if (CODE.test(before.slice(-LONGEST_CODE))) return true;
  // Tenths hardly ever are: "lot 43.5".
  if (/\D/.test(shown)) return DATE.test(shown) && behind.startsWith('.');
  if (isInCode({ shown, before, behind })) return true;
  if (isOfMachine(JOINED_WORD_BEFORE.exec(before)![0] + shown + JOINED_WORD_BEHIND.exec(behind)![0]))
    return true;
  if (LABEL.test(before.slice(-LONGEST_LABEL))) return true;
  const [first = ''] = JOINED_BEFORE.exec(before) ?? [];
  const [last = ''] = JOINED_BEHIND.exec(behind) ?? [];
  const joined = first + shown + last;
  if (OF_SOME.test(before.slice(0, before.length - first.length))) return false;
  return joined !== shown && (NAMES.some((name) => name.test(joined)) || isKnownCartridge(joined));
}
