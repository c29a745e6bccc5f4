import { LETTER, word } from '../../../shared/words';
import { type Around, clausesAround } from './around';
import { CHARGE, isSaidOfParts } from './charge-names';
import { PUBLISHED_MOST } from './maximum-words';
import { BEFORE_UNIT, PERCENT, UNIT } from './weight-units';

// How people write that something came on top of a charge, in the languages in which boxes are written on.

/** "Three more" are rounds, and "three over" grains. */
const TOO_MUCH = [
  `over(?!-|\\s+(?:\\d+\\s+(?:shots?|rounds?)|from|fra|från|van|the lands)(?!${LETTER}))|too (?:much|many)`,
  'dr?über|darüber|zu ?viel',
  'te ?veel|för mycket|for (?:mye|meget)',
  '(?:de|en) trop|de más|demasiad[oa]s?|a mais|demais|di troppo',
].join('|');
const TOO_HEAVY = [
  '(?:too )?(?:heavy|high(?! (?:at|left|right))|hot)|zu (?:schwer|hoch)|te (?:zwaar|swaar|hoog)',
  'för (?:tung[at]?|högt?)|for (?:tunge?|høyt?|højt?)',
  'trop (?:lourde?s?|haute?s?)|demasiado (?:pesad[oa]s?|alt[oa]s?)|pesad[oa]s? demais|troppo (?:pesant[ei]|alt[aeio])',
].join('|');
const RAISED = [
  `erhöh${LETTER}+|verhoog${LETTER}*|gesteigert|steigern|öka${LETTER}*|øk${LETTER}+|øge${LETTER}*`,
  '(?:augment|ajout|mont)(?:er|ée?s?)|aumentad[oa]s?|aumentat[aeio]|subid[oa]s?|subí',
].join('|');
const MORE = [
  RAISED,
  'more|above|extra|additional|added|heavier|higher|hotter|stronger|on top',
  `mehr|drauf${LETTER}*|schwerer|höher|stärker|daneben`,
  'meer|erboven|zwaarder|swaarder|hoger|hoër|sterker|ernaast|bo-?op',
  'mere?|över|ekstra|tyngre|tungere|högre|høyere|højere|starkare|sterkere',
  'au-dessus|por encima|acima|sopra|arriba|(?:de|en) plus|plus (?:lourde?|forte?)s?|más|mais|(?:di|in) più|più (?:pesant|fort)[ei]',
].join('|');
const LESS = [
  '(?:too )?(?:low|light|little)|less|under|below|lower|lighter|short',
  'zu ?(?:wenig|leicht|niedrig|tief)|weniger|leichter|d(?:ar)?unter|(?:te )?(?:weinig|licht|laag)|minder|lichter|onder',
  'te (?:min|lig)|ligter|laer|(?:för|for) (?:lite|lidt|lätt|lett?|lågt?|lavt?)|mindre|lättare|lettere',
  '(?:de|en) moins|plus légère?s?|trop (?:peu|bas|légère?s?)|menos|(?:di|in) meno|più legger[ei]',
].join('|');

const behind = (words: string) =>
  new RegExp(`^[\\s-]*(?:${BEFORE_UNIT}(?:${UNIT}|${PERCENT})[\\s-]*)?(?:${words})(?!${LETTER})`, 'iu');
const TOO_MUCH_BEHIND = behind(TOO_MUCH);
const TOO_HEAVY_BEHIND = behind(`${TOO_MUCH}|${TOO_HEAVY}`);
const MORE_BEHIND = behind(`${TOO_MUCH}|${TOO_HEAVY}|${MORE}`);
const LESS_BEHIND = behind(LESS);

/** What is written of whoever puts more into a case. */
export const TOPPED_UP = [
  `topped (?:${LETTER}+ ){0,2}up`,
  '(?:nach|auf)gefüllt|dazugegeben|bijgevuld|bygevul|toegevoegd|bygevoeg',
  'fyll(?:de|t|te) på|påfyll(?:t|da)|la(?:de)? till|lagt till|etterfylt|la til|lagt til',
  'rajoutée?s?|rempli encore|añadid[oa]s?|adicionad[oa]s?|aggiunt[aeio]',
].join('|');
/** "Me pasé 3 décimas", "overdid it by 0.3" */
export const OVERDID = [
  '(?:me|nos) (?:he pasado|hemos pasado|pas[eé]|pasamos)|pasei-me|overdid (?:it|them|these|those)|overshot(?: it)?',
].join('|');
const WHOM = 'it|them|these|those|all|some|einige|några|noen|(?:i )?(?:de (?:sista )?)?\\d+';

/** "Went up 0.5", "over by 0.7", "topped two up with 0.5", and "off by 0.7", which may be more. */
const MORE_BEFORE = new RegExp(
  `${word('up(?:ped)?|bumped|over|plus|extra|add(?:ed)?|raised|increased|(?:off|out|wrong)(?= by)', RAISED, TOPPED_UP, OVERDID)}(?:\\s+(?:${WHOM}))?(?:\\s+(?:by|with|um|mit|met|med|de|con|di|en|por))?:?\\s*$`,
  'iu',
);

/** Whoever writes so of a weight, wherever in its clause, mostly means one that was added: "gave Jan’s ten 0.7 gr extra". */
const ANY_MORE = new RegExp(
  word(TOO_MUCH, TOO_HEAVY, MORE, TOPPED_UP, 'up(?:ped)?|bumped|plus|another|noch|nog|otro|encore|till'),
  'iu',
);

/** "+0.7" and "41.5 + 2", but no "+/-0.7". */
const PLUS = /(?<![-/]\s*)\+\s*$/;

const MORE_LAST = new RegExp(`${word(TOO_MUCH, TOO_HEAVY, MORE)}\\s*$`, 'iu');
const CLAUSE_AND_COMMA = /([^,;.()\n]*),\s*$/;
const NOTHING_ELSE = new RegExp(`^[\\s-]*${BEFORE_UNIT}${UNIT}\\s*(?:[,;.)\\n]|$)`, 'iu');

/** "A hair heavy, 0.6 gr": a weight alone behind a comma tells how much that was. */
const isAmountOfMore = ({ before, behind }: Around): boolean => {
  const [, said = ''] = CLAUSE_AND_COMMA.exec(before) ?? [];
  return MORE_LAST.test(said) && NOTHING_ELSE.test(behind) && !isSaidOfParts(said);
};

/** A scale, and what is said of it. */
export const SCALE = `${word('scales?|balan(?:ce|ça|za)|bilancia|b[aá]scula', `${LETTER}*(?:waage|weegschaal|våg(?:en)?|vekt(?:en)?|vægt(?:en)?|s(?:k|ch)aal)`)}[^,;.()\\n]*`;
const BEHIND_SCALE = new RegExp(`${SCALE}$`, 'iu');

const SHOWS = word(
  'show(?:s|ed)|reads?|display(?:s|ed)|weigh(?:s|ed)|was|is|zeigte?|wog|wiegt|war|ist|lag',
  'toonde|toont|woog|weegt|stond|wys|(?:het )?gewys|weeg|visade|visar|viste|viser|var|er',
  'affich(?:e|ait)|indiqu(?:e|ait)|est|était|marca(?:ba)?|indica(?:ba|va)?|mostra(?:ba|va)?|segna(?:va)?|era',
);
const FILLING = word(
  'about|around|roughly|always|all|by|etwa|rund|immer|um|ongeveer|omtrent|altijd|altyd|alltid|toujours|siempre|sempre',
);
const SHOWN_BY_SCALE = new RegExp(`${SCALE}${SHOWS}(?:\\s+${FILLING})*\\s*$`, 'iu');

interface Amount extends Around {
  /** It has no unit, and may count something, as in "3 more" and "set up 2". */
  mayCount: boolean;
}

/** Nobody adds more to a charge and doubts it still fits: such a number is one itself. */
export const MOST_ADDED_GRAINS = 10;

/** "Auf 2,85 gr erhöht" tells how far, and not by how much. */
const RAISED_TO = new RegExp(`${word('auf|naar|tot|na|till?|à|a')}\\s*$`, 'iu');
const RAISED_BEHIND = behind(RAISED);

/** A scale that shows some percent too much is off itself: so much is missing in the rounds. Grains may be what was weighed again. */
const isMissing = ({ before, behind }: Around): boolean =>
  percentBehind(behind) !== '' && TOO_HEAVY_BEHIND.test(behind) && SHOWN_BY_SCALE.test(before);

export function isOnTop(around: Amount): boolean {
  const { before, behind, mayCount } = around;
  if (isMissing(around) || (RAISED_TO.test(before) && RAISED_BEHIND.test(behind))) return false;
  if (PLUS.test(before) || TOO_MUCH_BEHIND.test(behind)) return true;
  // What a scale shows too little is in the rounds on top of that.
  if (BEHIND_SCALE.test(before) && LESS_BEHIND.test(behind)) return true;
  const [more] = MORE_BEHIND.exec(behind) ?? [];
  // Who notes nothing but "1 more" writes of the charge.
  return mayCount
    ? more !== undefined && before.trim() === '' && behind.slice(more.length).trim() === ''
    : more !== undefined ||
        MORE_BEFORE.test(before) ||
        isAmountOfMore(around) ||
        (!LESS_BEHIND.test(behind) && clausesAround(around).some((words) => ANY_MORE.test(words)));
}

const PERCENT_BEHIND = new RegExp(`^[\\s-]*${PERCENT}(?!${LETTER})`, 'iu');
export const percentBehind = (behind: string): string => PERCENT_BEHIND.exec(behind)?.[0] ?? '';

export const isLess = (around: Amount): boolean => LESS_BEHIND.test(around.behind) || isMissing(around);

/** With what tells it: "+0.7", "0.7 more". */
export const withMore = (shown: string, { before, behind }: Around): string =>
  (PLUS.exec(before)?.[0] ?? '') + shown + (MORE_BEHIND.exec(behind)?.[0] ?? '');

const OVER = word(
  'over|above|past|beyond|exceed(?:s|ed|ing)?|über|oberhalb|boven|bo|oor|över|au-dessus|dépasse(?:nt)?|sobre|(?:por )?encima|acima|sopra|oltre',
  '(?:more|(?:hott|heavi|stiff|stout|strong)er) than|(?:mehr|heißer|heisser|stärker|schärfer) als',
  '(?:meer|heter|zwaarder|sterker) dan|(?:meer|warmer|swaarder|sterker) as|(?:mer|varmere|hetare|starkare|sterkere) (?:än|enn)',
  'plus que|más que|mais que|più (?:che|del)',
);

const EXCEEDED = word(
  'exceeded|überschritten|oorskry|overschreden|över(?:skriden|skridet)|overskredet',
  'dépassée?|superad[oa]|superat[oa]|ultrapassad[oa]',
);

/** "Über der Höchstladung", "por encima de la carga máxima" */
const OVER_BOOK = `${OVER}\\s+(?:${LETTER}{1,3}\\s+){0,2}(?:(?:${CHARGE})\\s+)?${PUBLISHED_MOST}`;
const BOOK_PLUS = `${PUBLISHED_MOST}\\s*(?:\\+|plus)`;
const BOOK_EXCEEDED = `${PUBLISHED_MOST}\\s+(?:${LETTER}+\\s+)?${EXCEEDED}`;

/** "Half a grain over the book", "hotter than published", "max + a bit". */
export const BEYOND_BOOK = new RegExp(`${OVER_BOOK}|${BOOK_PLUS}|${BOOK_EXCEEDED}`, 'iu');

const OVER_BOOK_BEHIND = behind(OVER_BOOK);
const BOOK_PLUS_BEFORE = new RegExp(`${BOOK_PLUS}\\s*$`, 'iu');

/** Whether so much stands on top of what is published, and not of the charge: "0.8 over the book", "max + 0.6". */
export const isBeyondBook = ({ before, behind }: Around): boolean =>
  OVER_BOOK_BEHIND.test(behind) || BOOK_PLUS_BEFORE.test(before);
