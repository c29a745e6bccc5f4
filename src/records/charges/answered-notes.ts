import { word } from './bench-words';

// Whoever has said what rounds hold, whatever is noted there, isn't asked for each comma.

/** A minus and a comma within a number, and the signs of a doubt, change what a note says of powder. Other punctuation doesn't. */
const PIECES = /[-−]?\d+(?:[.,/]\d+)*|\p{L}+|[^\s\p{L}\d.,;:!'’"“”„()·-]/gu;

const piecesOf = (note: string): string[] => note.match(PIECES) ?? [];

/** What a note says beside all that stood in the former one; undefined where some of that is gone. */
function addedTo(former: string, note: string): string | undefined {
  const left = piecesOf(former).map((piece) => piece.toLowerCase());
  const added = piecesOf(note).filter((piece) => {
    const isKnown = piece.toLowerCase() === left[0];
    if (isKnown) left.shift();
    return !isKnown;
  });
  return left.length > 0 ? undefined : added.join(' ');
}

/** Whether the answer to a former note at the same rounds holds for this one: nothing that is new in it `hints` at another charge. */
export function isAnsweredBy(former: string, note: string, hints: (words: string) => boolean): boolean {
  if (former.trim() === '') return false;
  if (!hints(note)) return true;
  const added = addedTo(former, note);
  return added !== undefined && !hints(added);
}

/** Whether the account keeps an answer to this question that was given for words which cover the ones at hand, wherever they stood. */
export const isKept = (
  question: string,
  answers: readonly string[] = [],
  covers: (former: string) => boolean,
): boolean =>
  answers.some(
    (answer) => answer.endsWith(question) && covers(answer.slice(0, -question.length).replace(/: $/, '')),
  );

const PRAISE = new RegExp(
  `^(?:${[
    'ok(?:ay|é)?|all|very|so|far|best|one|good|fine|great|nice|perfect|clean|super|top|well|done',
    'alles|sehr|gut|sauber|prima|bestens|perfekt|schön|klasse|einwandfrei|passt|in|ordnung',
    'baie|heel|goed|mooi|netjies|netjes|schoon|skoon|lekker',
    'allt|alt|bra|fint?|perfekte?|godt|mycket|meget',
    'tout|très|bon|bien|parfait|propre|todo|muy|bueno|perfecto|limpio|tutto|molto|bene|perfetto|pulito|tudo|bem|perfeito|limpo',
  ].join('|')})$`,
  'iu',
);

/**
 * What is done to all cases while they are empty, and to each charge. "Turned" alone may be said of the measure, and "sized" of the charge.
 */
const USUAL_WORK = new RegExp(
  word(
    'trickled\\s+to\\s+the\\s+(?:last\\s+)?kernel|(?:weighed|trickled)\\s+(?:each|every|all)(?:\\s+(?:single|the))?(?:\\s+(?:charges?|loads?))?',
    '(?:each|every|all)(?:\\s+single)?\\s+(?:charges?|loads?)\\s+(?:weighed|trickled)',
    '(?:alle|jede)\\s+ladung(?:en)?\\s+(?:einzeln\\s+)?gewogen|(?:toutes\\s+les|chaque)\\s+charges?\\s+pesées?',
    '(?:nur\\s+(?:den\\s+)?)?(?:hülsen)?hals\\s+kalibriert',
    'scales?\\s+(?:was\\s+)?(?:checked|calibrated)(?:\\s+with(?:\\s+an?)?(?:\\s+\\d+\\s*g)?(?:\\s+weight)?)?',
    'waage\\s+(?:mit\\s+(?:\\d+\\s*g\\s+)?(?:gewicht\\s+)?)?(?:geprüft|kalibriert)|balance\\s+(?:contrôlée|calibrée|étalonnée)(?:\\s+avec\\s+\\d+\\s*g)?',
    `(?:(?:necks?|cases?|brass)\\s+)?(?:annealed|trimmed|deburred|chamfered|tumbled)`,
    '(?:necks?|cases?|brass)\\s+(?:turned|sized|cleaned)',
    '(?:hülsen(?:hälse)?\\s+)?(?:geglüht|getrimmt|entgratet)|(?:hülsen)?hälse\\s+abgedreht',
    '(?:doppies\\s+)?uitgegloei',
  ),
  'giu',
);

/** "Wind 3 mph left": how much, from where. */
const WIND = new RegExp(
  `${word("no wind|wind(?:[\\s:-]+(?:from|of|at|the|about|left|right|calm|light|(?:\\d+(?:[.,]\\d+)?(?:\\s*-\\s*\\d+)?\\s*(?:mph|km/h|kmh|kph|m/s|kn|kts?|knots|o['’]?clock))))+")}`,
  'giu',
);

/** "Sauber", "top!" and "wind 3 mph left" tell nothing of powder, and warn of nothing. */
export const isOnlyPraise = (note: string): boolean =>
  note.trim() !== '' && piecesOf(note.replace(WIND, ' ')).every((piece) => PRAISE.test(piece));

export const withoutUsualWork = (note: string): string => note.replace(USUAL_WORK, ' ');

/** Nobody is asked about "necks turned, annealed" either, but it belongs to what was noted of rounds. */
export const isHarmless = (note: string): boolean =>
  note.trim() !== '' && piecesOf(withoutUsualWork(note)).every((piece) => PRAISE.test(piece));
