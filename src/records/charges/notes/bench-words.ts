import { LETTER } from '../../../shared/words';

// What several readers of charges look for, in English, German, Dutch, Afrikaans, Swedish, Norwegian, French and Spanish. A word that is
// missing in one of them would hide a charge there.

/** Any of these words, wherever it stands by itself. */
export const word = (...words: string[]) => `(?<!${LETTER})(?:${words.join('|')})(?!${LETTER})`;

export const POWDER_NAMES = `${LETTER}*(?:powder|pulver|kruit|krut|poeder|poeier)${LETTER}*|poudre|p[oó]lvora|propellant`;

/** Before what a charge is for: "behind the 190s", "in .308". */
export const FOR_WHICH = word(
  '(?:behind|with|for|in|hinter|mit|für|im|agter|achter|met|vir|voor|med|för|bak|i|avec|pour|derrière|dans|con|para|en)(?:\\s+(?:the|my|die|der|dem|den|das|het|de|le|la|les|el|los))?',
);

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

/** What weighs powder, and bullets and cases, too. */
export const WEIGHED = word(
  'scales?|balance|weigh(?:ed|ing)?|waage|gewogen|weegschaal|skaal|geweeg|våg(?:en)?|vekt(?:en)?|bascule|balanza|balança',
);
/** The same, or what measures it. */
export const WEIGHING = `(?:${WEIGHED}|${word(
  `${LETTER}*füller|thrower|scoop${LETTER}*|(?:table|tea)?spoon${LETTER}*|dippers?|dipped|thimbles?|löffel${LETTER}*|lepels?|skje(?:er)?|sked(?:ar)?`,
  'cuill[eè]res?|cuchar(?:ad)?as?|colher(?:es)?',
)})`;

/** Set by a notch or two, as measures are: "eine Raste höher", "one click up". */
const RAISED = [
  '(?:clicks?|notch(?:es)?|ticks?|steps?|lines?|turns?|hair|one|two|turned|wound|dial(?:l?ed)?|bump(?:ed)?|cranked|went|moved)\\s+(?:it\\s+|the measure\\s+)?up',
  'up\\s+(?:an?|one|two|half|some)|upped|raised|increased|turned up',
  'höher(?:e[mnrs]?)?|rauf|hoch(?:ge(?:dreht|stellt))?|aufgedreht|rasten?|kerben?|zacken|stufen?|erhöht|gesteigert',
  'hoger|hoër|omhoog|op(?:ge)?draai|tandje|streepje|kerf|verhoogd?',
  'högre|høyere|højere|upp|et?t? hakk?|ett hack|ökat?|økt|øget',
  'crans?|au-dessus|augmentée?|muescas?|arriba|aumenta[dt][oa]|subid[oa]|tacc(?:a|he)|entalhes?|acima',
].join('|');

export const CASES = word(
  `(?:cases|brass|${LETTER}*hülsen|hul[sz]en|doppies|hyls[eo]r|douilles|étuis|vainas)`,
);

/** So full, or so strong, that it is more than usual. */
const FULL = [
  'generous(?:ly)?|liberal(?:ly)?|ampl[ey]|plenty|loads of|brim(?:ming)?|to the (?:top|neck|rim|mouth|gills)|filled up|refilled|added|smidge[on]?|dash|a hair(?!\\s+(?:long|short))',
  'packed (?:tight|down)|tightly packed|goosed|beefed|tamped|stuffed|crammed|crunchy?|bigger|larger(?!\\s+primers?)|stiff(?:er)?|spic(?:y|ier)|juic(?:y|ed)|warm(?:er|ish)?(?=\\s*(?:$|[.,;!]|loads?|ones?))|limit',
  'reichlich|(?:rand|über|prall|halb)voll(?:e[mnrs]?)?|voller|prall(?:e[mnrs]?)?|gro(?:ß|ss)zügig|üppig|satt|(?:bis )?zum (?:rand|hals)|bis (?:oben|zur schulter)|(?:was|schuss|bisschen|wenig|korn) drauf|draufgelegt|(?:da)?zugegeben',
  `${LETTER}*(?:füllt|gepresst|gestopft|gehäuft|geklopft|gerüttelt)|pressladung|verdichtet|komprimiert|schärfer|scharf geladen|kräftig(?:er)?|stramm(?:er)?|zweimal|(?:am|ans?) limit|grenze|überladen|maximal|vollgas`,
  'ruim|royaal|rijkelijk|ryklik|(?:oor|boorde|bom)vol|vol(?:ge(?:maak|pakt|druk))?|tot (?:bo|boven)|(?:tot )?d(?:e|ie) rand|(?:by|toe|bij)ge(?:voegd?|gooi|vuld)|twee (?:keer|maal)|sterker|grens',
  'ri[kg]e?li[gt]{1,2}|råg(?:e|ad|at)|på toppen|topp(?:ad|et|fylld|full)|fullt|fyll?[dt]t?|fuld|til?l? kanten|tillsatt|st[aeæ]rk[ae]re|raust|gener[öø]st?',
  'généreu(?:x|se|sement)|ras bord|copieu(?:x|sement)|remplie?s?|ajoutée?|bourrée?|tassée?|comble',
  'colm[oa](?:d[oa])?|bord[ea]|orlo|generos[oa]|abbondante|abundante|añadid[oa]|aggiunt[oa]|pien[oa]|chei[oa]|prensad[oa]|pressat[oa]|apretad[oa]|fuerte|forte|doppi[oa]|dobro',
].join('|');

/** More, less, or something else than was planned. "Full length sized" and "light crimp" are said of the case. */
export const OTHERWISE = word(
  RAISED,
  FULL,
  'more|less|extra|bit|little|touch|tad|notch|half|double|twice|full(?:er)?(?![\\s-]+length)|heap(?:ed|ing)|heav(?:y|ier)',
  'light(?:er)?(?!\\s+crimp)|hot(?:ter)?|stout|strong(?:er)?|weak(?:er)?|reduced|max(?:imum)?|compressed|plus|minus',
  // What is done, or a charge: “overall”, “overcast” and “underside” are neither.
  `(?:over|under)(?:${LETTER}*(?:charg|fill|load|thr[eo]w|weigh|pour|flow|done|full)${LETTER}*|${LETTER}+(?:ed|ing))?|other|another|wrong|different|instead|mix(?:ed)?|empty`,
  '(?:swapp|switch|chang|replac|topp)ed|high(?:er)?|low(?:er)?|pinch|tick|kernels?|thr(?:ows?|ew|own)|(?:two|double) drops?|(?:forgot|forgotten) to (?:tare|zero)|tar(?:a|ed?|iert)|spill(?:ed)?|eye(?:balled)?|guess(?:ed)?',
  '(?:un|not )sure|maybe|about|roughly|approx',
  'mehr|weniger|etwas|halb|voll|doppelte?[mnrs]?|schwer|leicht|stärker|schwächer|andere?[mnrs]?|falsch(?:e[mnrs]?)?|statt(?:dessen)?|leer',
  'meer|minder|ekstra|beetje|bietjie|vol|dubbel|zwaar|licht|ander|verkeerde?|leeg',
  'mer|mindre|litt|lite|halv|dobbel|lett|lätt|ann[ae][nt]|feil|fel',
  'moins|peu|più|pizzico|pitada|demi|plein|autre|mauvaise?|vide|más|menos|pou?co|medi[ao]|llen[ao]|doble|ou?tr[ao]|vac[ií][ao]',
);

/** Whose numbers are a start and a maximum. */
export const BOOK = `(?<!${LETTER}|[\\d-])(?:(?:book|${LETTER}*buch|(?:hand)?boek|bók|manu[ae]l|handleiding|li[bv]r[eo])${LETTER}*|(?:hand|lade?)?bok(?:a|en)?(?!${LETTER}))`;

/** What people call a limit, as each language spells it. */
export const LIMIT = 'limi(?:te?|et)|ceiling|redline|plafond?|perk|(?:ober|boven)?gren[sz]e?';

/** What makes the number beside it the most. Other things have a limit, too. */
const MOST = [
  `(?:m[aá](?:x|ks|ssim)|h(?:ö|oe|oo)[cg]h?st)${LETTER}*`,
  `(?<!(?:time|speed|age|bag|temp|magazine|coal)\\s)(?:${LIMIT})(?!${LETTER})`,
].join('|');
export const MAXIMUM = `(?:${BOOK}|(?<!${LETTER}|[\\d-])(?:${MOST}))`;
export const MORE_WORDS =
  'plus|over|above|past|beyond|more|[uü]e?ber|mehr|boven|meer|au-dessus|sobre|arriba|por encima|m[aá]s|över|mer';
export const MORE = `(?:[+>]|(?<!${LETTER})(?:${MORE_WORDS})(?!${LETTER}))`;

export const STEPS = 'steps?|increments?|schritte?n?|stap(?:pen?)?|steg|trinn|pasos?';
/** "Work up in 0.5 gr steps" says how far a ladder goes each time. */
export const STEP = `(?:${STEPS}|(?:each|every|at a) time|jedes mal|elke keer|cada vez)`;

/** "0.4 at max" is a group that was shot with it. */
export const NOT_PAST = word(
  'at|with|near|from|off|to|bei|mit|von|bis|bij|met|van|tot|ved|vid|med|på|fra|från|à|avec|con',
);

/** Long notes hold many numbers, and only the words next to each tell of it. */
export const NEXT_LETTERS = 40;
