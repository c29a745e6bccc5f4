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

/**
 * Whether the answer to a former note at the same rounds holds for this one: nothing that is new in it `hints` at another charge. Some hints are
 * only words that nobody here can read. Whoever has said once what such rounds hold, whatever is noted there, isn't asked for each of them, but
 * for what really `tells` of powder.
 */
export function isAnsweredBy(
  former: string,
  note: string,
  hints: (words: string) => boolean,
  tells = hints,
): boolean {
  if (former.trim() === '') return false;
  if (!hints(note) || (!tells(note) && hints(former))) return true;
  const added = addedTo(former, note);
  return added !== undefined && !tells(added);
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
