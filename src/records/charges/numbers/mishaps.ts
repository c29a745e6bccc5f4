import { LETTER, word } from '../../../shared/words';
import { CHARGE, MEASURED_OUT, POWDER } from './charge-names';
import { asWritten, withDigits } from './numbers-in-words';
import { BEYOND_BOOK, OVERDID, SCALE, TOPPED_UP } from './on-top';

// How people write, in the same languages, of what goes wrong at a bench.

const FAR_TOO_MUCH = `(?:too much|zu ?viel|te ?veel|för mycket|for (?:mye|meget)|trop de|demasiada|troppa) (?:${POWDER})|(?:${POWDER}) (?:de más|a mais|demais|di troppo)`;

/** "Brass loaded twice" tells how often it was in use. Of “two cases”, it may be the powder. */
const NOT_OF_BRASS = `(?<!(?:brass|(?:^|[,;.\\n])\\s*(?:cases|hülsen|hulzen|hulse|hylsor|hylser|doppe))(?: ${LETTER}+)? )`;

/** What bursts most rifles: "double charged two of them", "zu viel Pulver". */
const DOUBLED = new RegExp(
  word(
    FAR_TOO_MUCH,
    'over(?:charged|loaded)|überladen|oorgelaai|overladen|överladda(?:de|t)?|overlad(?:et|ede)',
    'surchargée?s?|sobrecargad[oa]s?|sovraccaricat[aeio]|sobrecarregad[oa]s?',
    '(?:2x|(?:two|2) times) charged|charged (?:two|2) times|two charges in',
    '(?:double|twice)[\\s-]+(?:the )?(?:charg(?:ed?|es|ing)|load|powder|filled)|double[\\s-]+loaded|(?:charged|filled) twice',
    `${NOT_OF_BRASS}(?:loaded twice|twice loaded|zweimal geladen|twee (?:keer|maal) gela(?:den|ai))`,
    '(?:doppel|doppelte[nr]? )ladung(?:en)?|doppelt (?:ge|be)(?:laden|füllt)|zweimal (?:beladen|(?:ge|be)füllt)',
    'dubbele? ?ladings?|dubbele ladingen|dubbel ge(?:vuld?|laden|laai)|twee (?:keer|maal) gevuld?',
    'dubbe?l[at]? ?ladd(?:ning(?:ar)?|a(?:de|t))|dobbelt? ?ladning(?:er)?',
    'double charge|charge double|doble carga|dupla carga|carga (?:doble|dupla)|doppia carica|carica doppia',
  ),
  'iu',
);

const OFF = word(
  'off|wrong|drift(?:ed|ing|s)?|not (?:zeroed|tared|level)|faulty|broken',
  'falsch|verstellt|nicht (?:genullt|tariert)|defekt|kaputt',
  'af|verkeerd|stukkend|ontregeld|verlopen|niet (?:op nul|getarreerd)|nie (?:op nul|getarreer)',
  'fel|feil|gal(?:en|t)|forkert|inte nollad|ikke nullet|drev|drog(?: iväg)?|drar iväg|drifta(?:de|t)',
  'déréglée?|faussée?|descalibrada|mal calibrada|starata|sballata|desregulada',
);
/** Where a number says by how much, that is looked at. */
const SCALE_OFF = new RegExp(
  `${SCALE}(?<!${word('not|nicht|niet|nie|inte|ikke')} )${OFF}(?!\\s+(?:by\\s+)?\\d)`,
  'iu',
);

const A_BIT = '(?:(?:a )?(?:bit|little|touch|hair|tad) )?';
/** A day may be spent so, too: "me pasé la tarde en el campo". Where a number says by how much, that is looked at. */
const OVERDONE = new RegExp(
  `${word(
    `(?:went|ran|came out) ${A_BIT}over(?=\\s*(?:[,;.)\\n]|$))|thr(?:ew|own|ows) ${A_BIT}(?:high|heavy)|heavy[- ]handed`,
    `(?:${OVERDID})(?=\\s*(?:[,;.)\\n]|$)|\\s+(?:un (?:poco|pelín)|algo|de (?:carga|pólvora|peso)|um pouco))`,
    'se (?:me|nos|le) (?:ha ido|fue) la mano|pasad[oa]s? de (?:carga|pólvora|peso)',
    'la main (?:un peu )?lourde|zu gut gemeint|(?:è )?scappata la mano',
  )}(?![^;.]*\\d)`,
  'iu',
);

const TWO =
  '(?<!(?:every|jede[rns]?|elke|varje|hver) )(?:two|double|second|another|extra|zweite[rsn]?|doppelte[rsn]?|tweede|dubbele?|andra|dubbla|dobbelt?e?|deuxième|segunda?|doble|dupla|seconda|doppia)';
const SECOND_THROW = word(
  `${TWO} (?:drops?|${MEASURED_OUT})`,
  'thrown twice|dropped twice',
  // A number is added to the charge.
  `(?:${TOPPED_UP})(?![^;.]*\\d)`,
);

const JARS =
  '(?:jars?|tins?|bottles?|cans?|dosen?|flaschen?|potte|potten|bottels?|flessen|blikke|blikken|burkar?|flaskor|flasker|bokser|boîtes|pots|botes|latas|barattoli|scatole)';
/** Of a box or a lot of these, nobody loads more than there should be. */
const PARTS = word('brass|cases|primers|bullets', 'hülsen|zündhütchen|geschosse');
const MIXED = word(
  `(?:mix(?:ed|ture)|blend(?:ed)?)(?: of)?(?: the| two)? powders?|powders? (?:was |were |got )?mixed`,
  `(?<!${PARTS} (?:from|aus) )(?:two|zwei|twee|två|to|deux|dos|duas|due) (?:different |verschiedenen? |verskillende |verschillende |olika |forskjellige )?${JARS}`,
  `pulver (?:gemischt|vermischt|blandat|blandet)|${LETTER}*pulver ?mischung|gemischtes pulver`,
  '(?:kruit|poeder|poeier|kruid) (?:gemengd|gemeng)|gemengde? (?:kruit|poeder|poeier)|blandat krut|krutet? blanda(?:t|des)|blandet krutt?',
  'poudres? mélangées?|p[oó]lvoras? me[sz]cladas?|polveri mischiate',
);

/** "Two drops of oil" and "wind dropped twice" tell of no charge. */
const OTHER_THINGS = word(
  'oil|water|lube|grease|wax|tumbler|media|wind|(?:in )?(?:temperature|pressure)|charts?',
  'öl|wasser|fett|trommel|temperatur|luftdruck',
  'olie|olja|olje|vatten|vann|vind',
);
const OF_POWDER = new RegExp(
  `(?<!${OTHER_THINGS} )(?:${SECOND_THROW}|${MIXED})(?! (?:(?:of|the|der|die|das|mit|with) ){0,2}${OTHER_THINGS})`,
  'iu',
);

/**
 * What happens at a bench and puts more into a case, or something else, without any number: "scale was off", "two got a second throw". Its owner
 * knows what came of that, whatever is published.
 */
export function mishapIn(words: string): string | undefined {
  const [ofPowder] = DOUBLED.exec(words) ?? OF_POWDER.exec(words) ?? OVERDONE.exec(words) ?? [];
  const [ofScale] = SCALE_OFF.exec(withDigits(words)) ?? [];
  return ofPowder ?? (ofScale && asWritten(ofScale, words));
}

const A_LITTLE = [
  '(?:a )?(?:little|bit|touch)|etwas|(?:ein )?(?:bisschen|wenig)|iets|wat|(?:een )?beetje|(?:n )?bietjie',
  'litet?|litt|lidt|un peu|un po(?:co|uco)?',
].join('|');
const MUCH = '(?:a )?lot|some|much|viel|veel|mycket|mye|meget|beaucoup|mucha|muito|molta';
const MORE = 'more|most|extra|mehr|am meisten|meer|meeste|mera?|mere|mest|plus de|más|mais|più';
/** What a lid is called. Among other words, it may have to be bought. */
const morePowderAlone = (before: string) =>
  new RegExp(`(?<=^[\\W\\d]*)${before}(?:${MORE}) (?:${POWDER}|${CHARGE})(?=[\\W\\d]*$)`, 'iu');
const MORE_POWDER = morePowderAlone(`(?:(?:${A_LITTLE}|${MUCH})['’]? )?`);
const LITTLE_MORE_POWDER = morePowderAlone(`(?:${A_LITTLE})['’]? `);

/** Words that tell of more powder without its number. `hasRoom`: a little more than the charge is safe. */
export const moreWithoutNumber = (words: string, hasRoom = false): string | undefined =>
  (DOUBLED.exec(words) ??
    BEYOND_BOOK.exec(words) ??
    (hasRoom && LITTLE_MORE_POWDER.test(words) ? undefined : MORE_POWDER.exec(words)))?.[0];
