import { LETTER, spaced, word } from '../../../shared/words';
import { UNIT } from './weight-units';

// A name says whether its number is a powder charge: that of a tool's setting, the head of a column, the word before it.

const named = (...words: string[]) => new RegExp(word(...words), 'iu');

export const POWDER = `${LETTER}*(?:powder|pulver|kruit|krut|krudt|poeder|poeier|ruu[dt]i)${LETTER}*|poudre|p[oó]lvora|polvere`;
export const CHARGE = `charges?|cargas?|caric(?:a|he)|${LETTER}*panos|${LETTER}*lad{1,2}n?[iu]ng${LETTER}*|ldg`;

/** What else is measured or set at a bench. A shoulder bump is, and “bumped the charge” isn’t. */
const OTHER = [
  `${LETTER}*(?:jump|bump)s?`,
  `c?oal|c?bto|${LETTER}*(?:ogi[vw]|length|länge|lengte|lengde|längd|trim|tension)${LETTER}*|longueur|longitud`,
  `lands|magazine?|(?:seat|setz|temp|densit|humid)${LETTER}*|${LETTER}*(?:depth|tiefe|diepte|djup)`,
  'posée?s?',
  `sd|dial|speed|${LETTER}*winds?|position|turns?|clicks?|torque|${LETTER}*tuner|phone|tel`,
].join('|');

/** What a measure gives at once; “drops” do bullets, too. */
export const MEASURED_OUT =
  'throws?|scoops?|füllung|wurf|gooi|worp|schep|skep|kast|mått|skopa|dose|carga|carica';

/** What a measure does with powder. */
const THROWS = 'wirft|werfe|geworfen|gooit|gooi|kastar|kaster|jette|verse|tira|echa|getta';

/** What a number is of. Of several, the first says it: the speed of a powder trickler is no charge. */
const NAMES = [
  ['otherWeight', named('(?:check|test|calibration|case) weights?|scale checks?')],
  ['otherNumber', named(OTHER)],
  ['charge', named(CHARGE, POWDER, `loads?|throws?|threw|drops?|${THROWS}`)],
  ['otherWeight', named('water|h2o|bullets?|projectiles?')],
] as const;

export const numberNamed = (name: string): (typeof NAMES)[number][0] | undefined =>
  NAMES.find(([, words]) => words.test(name))?.[0];

const LAST_WORDS = NAMES.map(([name, words]) => [name, new RegExp(words, 'giu')] as const);

/** The same of words that stand before it: "dial 7 throws 43.5" names that last. */
export function lastNamed(before: string): (typeof NAMES)[number][0] | undefined {
  const found = LAST_WORDS.map(([name, words]) => ({
    name,
    at: [...before.matchAll(words)].at(-1)?.index ?? -1,
  }));
  const [last] = found.filter(({ at }) => at >= 0).sort((one, other) => other.at - one.at);
  return last?.name;
}

const BULLETS = 'bullets?|projectiles?|geschosse?|kul(?:a|or|er?)|kogels?|koe[ëe]ls?|balles?|balas?|palle';
const CASES = 'brass|cases?|hülsen?|hylso?r|hylser|hulzen|doppies|douilles?|vainas?|bossoli';
const WEIGH = 'weigh(?:s|ed|ts?)?|wiegen|wogen|väger|veier|wegen|weeg|pèsent|pesan';

const PARTS = new RegExp(`(?<!\\d\\s+)${word(BULLETS, CASES)}`, 'iu');
/** "New brass is heavier"; but of “two cases”, it may be the powder. */
export const isSaidOfParts = (words: string): boolean => PARTS.test(words);

/** "Bullets half a grain heavy", "Hülsen wiegen 2 gr mehr": what came on top there is no powder. */
const OF_PART = new RegExp(
  `${word(`(?:${BULLETS})(?:\\s+(?:are|sind|är|er|zijn|sont|son|${WEIGH}))?`, `(?:${CASES})\\s+(?:${WEIGH})`)}\\s*$`,
  'iu',
);
/** Nobody sorts powder. */
const SORTED = new RegExp(
  word(`(?:ge)?sort(?:ed|e?er|ier)${LETTER}*`, 'triée?s?|ordenad[oa]s?|clasificad[oa]s?|separad[oa]s?'),
  'iu',
);

/** Whether a weight is that of cases or bullets by what stands around it. */
export const isOfPart = (clauses: readonly [before: string, behind: string]): boolean =>
  OF_PART.test(clauses[0]) || clauses.some((words) => SORTED.test(words));

const CHARGE_ALONE = new RegExp(`^(?:(?:${POWDER}) )?(?:${CHARGE})(?: weight)?$`, 'iu');

const UNIT_LAST = new RegExp(`[\\s,/([]+(${UNIT})[\\s.)\\]]*$`, 'iu');
const POWDER_ALONE = new RegExp(`^(?:${POWDER})(?: weight)?$`, 'iu');

/** Whether a column tells nothing else, with its unit or without: "Ladung", "charge_gr", and "Pulver gr", but no "Ladung (mm)". */
export function isChargeHead(head: string): boolean {
  const whole = spaced(head).trim();
  const name = whole.replace(UNIT_LAST, '').trim();
  return CHARGE_ALONE.test(name) || (name !== whole && POWDER_ALONE.test(name));
}

/** Whether a column tells which powder was used, or how much of it: "Powder", "Krut", and "Powder name". */
export const isPowderHead = (head: string): boolean =>
  POWDER_ALONE.test(
    spaced(head)
      .replace(/\s+(?:name|type|used)$/i, '')
      .trim(),
  );

/** What stands beneath such a head. A bare number has the unit of its column, which is grains until somebody says otherwise. */
export const cellWithUnit = (head: string, cell: string): string =>
  /^[\d.,]+$/.test(cell) ? `${cell} ${UNIT_LAST.exec(spaced(head))?.[1] ?? 'gr'}` : cell;
