import { LETTER } from '../../../shared/words';
import { DIGITS, UNIT } from '../numbers/weights-in-words';
import { CONTAINER, MORE, word } from './bench-words';

/** "Switched from Harrier" and "out of Harrier" tell what wasn't loaded, "from the Harrier tub" what was. */
const LEFT = [
  `out of(?!(?:\\s+\\S+){1,3}?\\s+${CONTAINER})`,
  `(?:switch|swap|chang|mov|went|differ|away)${LETTER}*\\s+from`,
  'from(?=(?:\\s+\\S+){1,3}?\\s+to\\s)',
].join('|');

/**
 * The one name that follows these was loaded elsewhere: "faster than Harrier". Wherever else a name stands, its owner is asked: what
 * more could be guessed of a sentence, the next one would get wrong.
 */
const OF_OTHERS = new RegExp(
  `(?<!${LETTER})(?:than|as|like|vs|versus|against|compared? (?:with|to)|instead of|${LEFT}|not?|without)(?:\\s+(?:the|any|my))?\\s+\\S+(?:\\s+${LETTER}{0,2}\\s?\\d+)?`,
  'giu',
);

const NEVER = word(
  `never|no|nothing|(?<!did\\s+)not|don['’]?t|nie(?:mals)?|nichts?|niet|nooit|moenie|aldrig?|ikke|inte|jamais|nunca`,
  'unsafe|dangerous|gefährlich|gevaarlik|gevaarlijk|dangereux',
);
const KEEP_UNDER = `${word('stay|keep|bleib(?:en|t)?|unbedingt|blijf|bly|rester?|restez')}(?:\\s+${LETTER}+)?\\s+${word('under|below|unter|onder|sous')}`;
/** "Never had signs above 45 gr" tells of such rounds. */
const LOADING = word(
  'to|go(?:ing)?|load(?:ing)?|use|shoot|fire|again|wieder|laden|laai|gehen|gaan|gå|lade?|ladda',
);
export const FORBIDDEN = new RegExp(
  `(?:${NEVER}(?:\\s+${LOADING})*\\s+(?:${MORE}|${word('bo|hoger|höher|higher|exceed|au-delà')})|${KEEP_UNDER}|${word('(?:pas|jamais) (?:dépasser|plus|au-delà)')})\\s*(?:${word('than|als|as|dan|enn|än|que|de')}\\s*)?${DIGITS}(?:[\\s-]*${UNIT})?`,
  'giu',
);

/** "Never above 2.9 g" is no charge that anybody loads. */
export const withoutForbidden = (text: string): string => text.replace(FORBIDDEN, '\n');

const CLAUSE = /[;:()\n]|[.,!?](?!\d)/;

/** Words without the names of what they say wasn't loaded. */
export const withoutOthers = (text: string): string => text.replace(OF_OTHERS, '\n');

/** What words say of the rounds that they stand at. */
export const saidOfRounds = (text: string): string[] =>
  text.split(CLAUSE).flatMap((clause) => withoutOthers(clause).split('\n'));
