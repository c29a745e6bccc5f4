import { LETTER, word } from '../../../shared/words';
import { CHARGE } from './charge-names';

// How people call the most that is published, in all languages that are read here.

/** "Max", "maksimum", "Maximalladung", "Höchstladung", "hoogste lading": nobody calls anything else so beside a weight of powder. */
const MOST = [
  `m[aá](?:x|ks)(?:i|(?:im|lad)${LETTER}*)?|massim[aeio]`,
  `h(?:ö|oe)chst(?:lad|meng|wert|grenz|zul)${LETTER}*`,
  `(?:highest|h(?:ö|oe)chste[nr]?|hoogste|högsta|høyeste|højeste) (?:${CHARGE})`,
].join('|');
const LIMIT = 'limits?|l[ií]mites?|limiet|limiete|obergrenze|grenzwerte?s?|bovengrens|boonste grens';
const BOOK = [
  'book|manuale?|manuel|livre|libro|livro|boken|boka',
  '(?:hand)?(?:buch|boek|bok)(?:wert|angabe|waarde|värde|verdi)?',
].join('|');
const PUBLISHED = [
  `published|veröffentlicht${LETTER}*|gepubli[cs]eerde?|publicera(?:t|de)|publisert|publiceret`,
  'publiée?s?|publicad[oa]s?|pubblicat[aeio]',
].join('|');

/** A value that is called so is one, whatever else stands in its name. */
export const MAXIMUM = word(MOST);

/** What charges are compared with: "over the book", "bo die maksimum". */
export const PUBLISHED_MOST = word(MOST, LIMIT, BOOK, PUBLISHED);

/** What stands before or behind the most that may be loaded. */
export const AT_MOST = word(
  MOST,
  LIMIT,
  'grenze|grens|gräns|grense|grænse',
  'at most|no more than|höchstens|nicht mehr als|hoogstens|niet meer dan|nie meer as',
  'högst|høyst|højst|inte mer än|ikke mere end|ikke mer enn',
  'exceed|überschreiten|overschrijden|oorskry|överskrida?s?|overskride?s?|dépasser|superar|superare|ultrapassar|exceder',
  'au plus|pas plus de|como mucho|no más de|al massimo|non più di|não mais de',
);

/** "Book: 42 - 44.5" */
export const FROM_BOOK = word(BOOK);
