import { latePattern } from '../../../shared/rare-pattern';
import { LETTER } from '../../../shared/words';
import { word } from './bench-words';

// What shooters write of a round that was too hot for their rifle.

/** Up to two words between: "primers a bit flat". */
const BETWEEN = `(?:[\\s-]+${LETTER}+){0,2}[\\s-]+`;
const HARD =
  'hard|heavy|stiff|sticky|sticking|stuck|tight|schwer(?:gängig)?|klemmt|styf|swaar|stijf|zwaar|trög|treg|dure?|coincée?';
const BOLT = 'bolt|verschluss|kammer|grendel|slutstycke[nt]?|sluttstykke[t]?|culasse|verrou';
const DAMAGED = [
  'flat(?:tened|tish|ter)?|crater(?:ed|ing|s)?|pierced|bl(?:own|ew)(?: an?)?|leak(?:ed|ing|y|s)?|popped|loose',
  'flache?|platte?|durchschlagene?|plat|pap|aplatie?s?|plates?|percées?',
].join('|');
export const PRIMER = `primers?(?:[\\s-]+pockets?)?|zündhütchen|slaghoedjies?|slaghoedjes?|tändhatt(?:ar|en)?|tennhetter?|amorces?`;

/** From which charge on: "pressure at 43.5", "signs above 43". The air's is measured, too. */
export const FROM =
  'at|up to|to|from|above|over|past|beyond|ab|bei|bis|über|tot|vanaf|bij|by|boven|bo|från|fra|vid|ved|over|dès|à|avec';
const AT_CHARGE = `(?=(?:\\s+${LETTER}+)?\\s+(?:${FROM})\\s+\\d\\d(?!\\d))`;

const STUCK = 'sticky|sticking|stuck|klemmt|klemmen|coincée?s?';
const CASE = `cases?|brass|${LETTER}*hülsen?|douilles?|étuis?`;

export const SIGN = [
  // In its chamber, and not at the bench.
  `${word(`(?:${STUCK})[\\s-]+(?:${CASE})`, `(?:${CASE})${BETWEEN}(?:${STUCK})`)}(?![^.;]*${word('dies?', 'matri[zc]e')})`,
  word(
    `bolt[\\s-]?lift`,
    `(?:${HARD})[\\s-]+(?:${BOLT}|lift|extraction)`,
    `(?:${BOLT})${BETWEEN}(?:${HARD})`,
  ),
  word(`(?:${HARD})[\\s-]+to[\\s-]+(?:open|lift|extract)`),
  word(
    'ejector[\\s-]+(?:marks?|swipes?|smears?|prints?|imprints?|rings?)',
    `auswerfer(?:abdr[uü]ck${LETTER}*|marken?|spuren?)`,
  ),
  word(`(?:${DAMAGED})[\\s-]+(?:${PRIMER})`, `(?:${PRIMER})${BETWEEN}(?:${DAMAGED})`, 'cratering'),
  word('press?ure[\\s-]+(?:signs?|marks?)', 'signs?[\\s-]+of[\\s-]+(?:over)?pressure', 'over[\\s-]?pressure'),
  word('(?:too much|high|excess(?:ive)?|slight|some|first)[\\s-]+pressure(?!\\s*[:=]?\\s*\\d)'),
  word(
    'druckzeichen',
    'überdruck',
    'drukteken[es]?',
    'drukverskynsels?',
    'trycktecken',
    'övertryck',
    'trykktegn',
    'signes?[\\s-]+de[\\s-]+(?:sur)?pression',
    'surpression',
  ),
  `${word('press?ure|signs?|hot|too much|druck|druk|tryck|trykk|pression')}${AT_CHARGE}`,
  word('too[\\s-]+hot', '(?:felt|feels)[\\s-]+hot', 'zu heiß geladen'),
  // "Pressure!" by itself; with a number it is the air's.
  '(?<=^|[,.;:!(·]\\s*)pressure(?=\\s*(?:[!,.;)·]|$))',
].join('|');

/** "No bolt lift or flat primers", "stop at the first pressure signs", "barrel too hot". */
const DENIED = latePattern(
  [
    `${word('no', 'not', 'non', 'without', 'never', 'zero', 'watch(?:ing)? for', 'look(?:ing)? for', 'check(?:ing)? for', 'if', 'until', 'kein(?:e|en)?', 'ohne', 'geen', 'sonder', 'inga', 'ingen', 'utan', 'pas de', 'aucune?', 'sans')}(?:[\\s-]+(?:any|more|the|a|real|visible|obvious|clear|further|first|heavy|hard|slight|signs? of|sign of)){0,3}[\\s-]+(?:${SIGN})(?:(?:\\s*\\/\\s*|,?\\s+(?:or|nor|oder|of)\\s+)(?:${SIGN}))*`,
    `${word('(?:stop|end|quit) (?:at|on|with)')}(?:[\\s-]+(?:any|the|a|first|slight)){0,2}[\\s-]+(?:${SIGN})`,
    `${word('barrel', 'weather', 'day', 'sun', 'air', 'suppressor', 'range')}(?:[\\s-]+${LETTER}+){0,2}[\\s-]+too[\\s-]+hot`,
    `${word('normal', 'easy', 'smooth', 'free', 'fine', 'good')}[\\s-]+bolt[\\s-]?lift`,
    `bolt[\\s-]?lift(?:[\\s-]+(?:is|was|felt|feels|still|all|very)){0,2}[\\s-]+${word('normal', 'easy', 'smooth', 'fine', 'good', 'ok(?:ay)?', 'light')}`,
  ].join('|'),
  'giu',
);

const SIGNS = latePattern(SIGN, 'iu');

/** What each has to hold is seen much sooner: years of notes are looked through. */
const MAY_TELL =
  /press|dru[ck]|stuck|stick|klemm|coinc|try[ck]|bolt|lift|open|extr|eject|auswerf|primer|zünd|slagh|tänd|tennh|amorce|crater|(?<!s)hot|heiß|signs?|versch|kammer|grend|slut|culas|verrou|much/i;

/** Of the same length, and without a gap that could be read over. */
export const withoutDenied = (words: string): string =>
  MAY_TELL.test(words) ? words.replace(DENIED(), (denied) => '_'.repeat(denied.length)) : words;

/** Whether words speak of such signs at all, seen or not: "until pressure signs" tells how far somebody is to go. */
export const namesPressure = (words: string): boolean => MAY_TELL.test(words) && SIGNS().test(words);

/** Where words begin to tell of too much pressure; -1 where they don't. */
export const pressureToldAt = (words: string): number =>
  namesPressure(words) ? withoutDenied(words).search(SIGNS()) : -1;

export const tellsOfPressure = (words: string): boolean => pressureToldAt(words) >= 0;
