import { rememberedText } from '../../../shared/remembered';
import { LETTER, word } from '../../../shared/words';

// How people write, in the languages in which boxes are written on, that rounds had too much pressure.

const BOLT = word(
  'bolt|(?:bolt )?lift|extraction|verschluss|kammer|auszug|grendel|slot|slutstycket?|sluttstykket?|bundstykket?',
  'culasse|verrou|cerrojo|otturatore|ferrolho',
);
const HARD = word(
  'stick(?:y|s|ing)|stuck|stiff|heavy|hard|tight|schwer(?:gängig)?|klemmt?|stroef|klem(?:t|de)?|vas|zwaar|swaar|styf',
  'trögt?|tregt?|kärvar?|tungt?|dure?|dur[oa]|coincée?|pesad[oa]|bloccato',
);
const PRIMERS = word(
  'prim(?:ers?)?|pr|zündhütchen|slaghoedjes?|slagdoppies?|tändhatt(?:ar|en)?|tennhetter?|fænghætter?',
  'amorces?|pistone?s?|fulminantes?|inneschi|espoletas?',
);
const FLAT = word(
  'flat(?:tened)?|crater(?:ed|s|ing)?|pierced|blown|leak(?:ed|ing|s)?|flach|platt?e?|plattgedrückt|afgeplat|plattgedruk',
  'platta(?:de)?|flate|aplatie?s|plates|percées|aplastados|piatti|achatadas',
);
const SIGNS = word(
  '(?:over|high|excess(?:ive)?|too much)[\\s-]?pressure|pressure signs?|signs? of (?:over)?pressure|too hot|ejector (?:marks?|swipes?)',
  'überdruck|druck(?:an)?zeichen|(?:zu )?hoher druck|zu (?:viel druck|heiß|heiss|scharf)|auswerfer(?:marke|abdruck)n?',
  'overdruk|drukteken[es]|te (?:veel druk|heet|warm)|övertryck|trycktecken|overtrykk?|trykktegn|för het|for het',
  'surpression|signes de pression|trop (?:de pression|forte)|sobrepresión|signos de presión',
  'sovrapressione|segni di pressione|sobrepressão|sinais de pressão',
);

/** "Stiff bolt lift", "prim. flat": the two words stand near each other, in either order. */
const near = (one: string, other: string) => `${one}.{0,16}?${other}|${other}.{0,16}?${one}`;
const SIGN = new RegExp(`${near(BOLT, HARD)}|${near(PRIMERS, FLAT)}|${SIGNS}`, 'iu');

const NONE = new RegExp(
  word(
    "no|not|none|without|never|zero|\\w+n['’]t|keine?|nicht|ohne|geen|niet?|zonder|sonder|ingen|inga|inte|utan|ikke|uten|uden",
    'pas|aucune?|sans|ningún|sin|nessuna?|non|senza|nenhuma?|não|sem',
  ),
  'iu',
);
const BUT = new RegExp(word('but|aber|doch|maar|men|mais|pero|mas|ma'), 'iu');

/** "No flat primers, but a sticky bolt" says both. */
const partsOf = (note: string): string[] =>
  note.split(/[,;!?\n]|\.\s+(?=\p{Lu})/u).flatMap((part) => part.split(BUT));

/**
 * Whether a note surely tells of too much pressure. That only decides what stands out: all others that may do so are read beside a charge,
 * too, so a word that is missing here hides nothing.
 */
export const tellsOfPressure = rememberedText((note) =>
  partsOf(note).some((part) => SIGN.test(part) && !NONE.test(part)),
);

/** To whom rounds went, what they are for, and how they shoot. */
const OF_USE = new RegExp(
  [
    word(`(?:given|sold|lent|verkauft|gegeben|gegee|gegeven)(?: \\d+)? (?:to|an|aan|vir) ${LETTER}+`),
    word('shoots? (?:very )?(?:well|good|fine)|schießt (?:sehr )?gut|schiet goed|skiet goed'),
    word(
      'for|the|my|our|and|at|in|on|only|rounds?|left|box|long|short|range|distance|day|match(?:es)?|club|competition',
      'practi[cs]e|training|hunt(?:ing)?|plinking|season|summer|winter|für|den|die|das|und|nur|patronen|schachtel|jagd',
      'wettkampf|verein|vir|voor|net|alleen|jag|jacht|wedstrijd|kompetisie',
    ),
    // One with a point may be a charge.
    '(?<![\\d.,])\\d+(?![.,]?\\d)',
  ].join('|'),
  'giu',
);

/** Whether a note may tell of pressure: of a word, or a “!!”, that isn't surely about something else, no table knows that. */
export const mayTellOfPressure = rememberedText(
  (note) => tellsOfPressure(note) || /[^\s.,:;/|()&–-]/u.test(note.replace(OF_USE, ' ')),
);
