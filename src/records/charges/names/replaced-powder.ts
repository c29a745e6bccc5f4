import { LETTER, word } from '../../../shared/words';
import { soldPowdersIn } from './called-powders';
import { powderKinship } from './powder-names';

// "Wrong jar: Thistle 9": nobody here knows how much of that is too much, so its owner is asked. Which words say so stands in these tables; one that
// is missing there is added, and nothing else is read into a note.

const POWDER = word(
  'powders?|jars?|cans?|tins?|bottles?|tubs?|canisters?|kegs?|pulver(?:dose)?|dose|flasche|kruit|poeier|pot|blik|fles',
  'krut(?:et|burk)?|burk(?:en)?|flaska|krutt(?:et)?|boks(?:en)?|flasken?|krudt(?:et)?|dåsen?|poudre|boîte|flacon',
);
const WRONG = word('wrong|incorrect|mixed up(?: the)?|falsche[mnrs]?|verkeerde?|fel|feil|forkert|mauvaise?');
const POWDER_FIRST = word(
  'pulver|dosen?|flaschen?|pólvora|polvora|lata|bote|frasco|polvere|barattolo|poudres?',
);
const WRONG_BEHIND = word('verwechselt|vertauscht|equivocad[oa]|errad[oa]|sbagliat[oa]|confondues?');
/** "Feil i boksen" is an error in the box, whatever is in there. */
const IN = word('in|on|at|with|i|im|auf|op|på|med|ved|dans|sur');
const WRONG_POWDER = new RegExp(
  `${WRONG}(?:\\s+(?!${IN})${LETTER}+)?\\s+${POWDER}|${POWDER_FIRST}\\s+${WRONG_BEHIND}`,
  'iu',
);

export const tellsOfWrongPowder = (words: string): boolean => WRONG_POWDER.test(words);

const INSTEAD_OF = word(
  'instead of|in place of|rather than|(?:an)?statt|in plaats van|i ?stället för|i ?stedet for',
  'au lieu de|en (?:vez|lugar) de|em vez de|al posto d(?:i|el)|invece d(?:i|el)',
);
/** "Not Birch" alone says little. */
const NOT = word('not|nicht|niet|inte|ikke');
const INSTEAD = word(
  'instead|really|actually|stattdessen|in Wirklichkeit|in plaats daarvan|eigenlijk|i stället|egentligen',
  'i stedet|egentlig|à la place|en réalité|en su lugar|en realidad|em vez disso|na verdade|invece|in realtà',
);
const SAYS_INSTEAD = new RegExp(INSTEAD, 'iu');
const FILLED = word(
  'held|contained|(?:re)?filled with|enthielt|(?:auf|nach)gefüllt mit|bevatte|gevuld met|innehöll|inneholdt',
  'contenait|contenía|continha|conteneva',
);
/** "20 of them with Thistle 9", "Rest mit Thistle 9" */
const PARTLY = word(
  '(?:rest|remainder|others?|half|some|\\d+|last(?: \\S+)?)(?: of (?:them|these|it))? (?:(?:was|were|is|are|got|have) )?(?:loaded )?with',
  '(?:rest|hälfte|\\d+|letzten?(?: \\S+)?)(?: davon)? mit|(?:rest|helft|\\d+)(?: daarvan)? met|(?:resten|halva|\\d+)(?: av dem)? med',
  '(?:reste|moitié|\\d+) avec|(?:resto|mitad|\\d+)(?: de ellos)? con|(?:resto|metade|\\d+) com|(?:resto|metà|\\d+) con',
);

/** "Last ten Thistle", "Rest: Thistle" */
const SOME = word(
  '(?:last|rest|remainder|others?|letzten?|laatste|laaste|sista|siste|sidste|resten)(?: \\S+)?',
  '(?:dernières?|reste|últim[ao]s|resto|ultim[ei])(?: \\S+)?',
);

/** "Con la Vega", "loaded with Harrier" */
const WITH_THE = word(
  'with the|con (?:la|el)|mit (?:dem|der)|met de|avec la',
  '(?:loaded with|geladen mit|geladen met|gelaai met|chargées? avec|cargad[oa]s con|caricate con|laddad?e? med)(?: (?:the|la))?',
);

/** Most notes have none of these words, and lists show those of years. */
const MAY_SAY_SO = new RegExp(
  [WRONG, WRONG_BEHIND, INSTEAD_OF, NOT, INSTEAD, FILLED, PARTLY].join('|'),
  'iu',
);

/** "Thistle 9", "Kestrel N 160" */
const PRODUCTS =
  /(?<!\p{L})\p{Lu}\p{L}*(?:[\s-]+\p{Lu}\p{L}*)?[\s-]*\d{1,4}(?:\p{Lu}{1,3})?(?!\p{L}|\d|[.,]\d|\s*(?:[°%′″"']|(?:gr(?:ains?|ns?|s)?|[kcm]?m|g|in|yds?|yards|fps|mph|m\/s|moa|mils?|clicks|shots|rounds)(?!\p{L})))/gu;
const USED = /^(?:used|took|threw|loaded|filled|held|had|really|actually)\s+/iu;
/** Places and lengths have numbers, too, and primers are replaced more often than powder. */
const OTHER_THING = new RegExp(
  `^${word(
    'lot|box|lane|page|day|run|batch|target|no|nr|point|group|coal|cbto|oal|sd|es|bc',
    'cci|fed|federal|rem|remington|ginex|murom|magtech|fiocchi',
  )}`,
  'iu',
);

function productIn(words: string): string | undefined {
  const [sold] = soldPowdersIn(words);
  const named = (words.match(PRODUCTS) ?? []).map((name) => name.replace(USED, ''));
  return sold ?? named.find((name) => /\p{L}/u.test(name) && !OTHER_THING.test(name));
}

const escaped = (name: string): string => name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** "Birch" is all that many write of a Birch 50. */
function behind(before: string, own: string): RegExp {
  const [name, first = ''] = [own.trim(), own.trim().split(/\s+/)[0]];
  const names = [name, ...(first.length > 3 ? [first] : [])].map(escaped).join('|');
  return new RegExp(`${before}\\s+(?:${names})(?!${LETTER})`, 'iu');
}

/** Whether words say nothing else of some rounds than this name: then it tells what is in them. */
export const isSaidOfSome = (words: string, name: string): boolean =>
  new RegExp(`(?:${PARTLY}|${SOME}|${WITH_THE})[\\s:]+${escaped(name)}\\s*(?:[,;.)\\n]|$)`, 'iu').test(words);

export interface Replaced {
  /** The words that say so. */
  shown: string;
  /** What they call it. */
  powder?: string;
}

/** Whether words say that rounds hold another powder than their own, be it one that nobody here knows. */
export function replacedPowderIn(words: string, own: string): Replaced | undefined {
  if (own.trim() === '' || !MAY_SAY_SO.test(words)) return undefined;
  const [told, not] = [[WRONG_POWDER, behind(INSTEAD_OF, own)], [behind(NOT, own)]].map((all) =>
    all.flatMap((each) => each.exec(words)?.[0] ?? []),
  ) as [string[], string[]];
  const powder = productIn([...told, ...not].reduce((rest, shown) => rest.replace(shown, ', '), words));
  // Once its record says so, the words stay as they are.
  if (powder && powderKinship(powder, own) === 'same') return undefined;
  const isSaid =
    powder !== undefined &&
    (not.length > 0 ||
      SAYS_INSTEAD.test(words) ||
      new RegExp(`(?:${FILLED}|${PARTLY})\\s+${escaped(powder)}`, 'iu').test(words));
  const shown = told[0] ?? (isSaid ? powder : undefined);
  return shown === undefined ? undefined : { shown, ...(powder && { powder }) };
}
