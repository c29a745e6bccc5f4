import { readNumber } from '../../shared/numbers';
import { parseEditorNumber, readingNote } from '../../ui/form/typed-number';
import { inUnit, unitNote } from '../../ui/form/typed-unit';

/** One turn in so much: "1:8", "1 in 8", "1/8", "1-8". */
const withoutTurn = (written: string): string => written.replace(/^\s*1\s*(?:[:/-]|in|to)\s*(?=\d)/i, '');

const inches = (written: string): string => inUnit(withoutTurn(written), 'in');

/** The inches for one turn, as people write a twist: 8 for "1:8", '1 in 8"' and "1:203.2 mm". */
export const parseTwist = (typed: string, name: string): number => parseEditorNumber(inches(typed), name);

/** The same of what is stored or published, whatever else stands there. */
export const twistIn = (written: string): number | null =>
  readNumber(/\d+(?:[.,]\d+)?/.exec(inches(written))?.[0] ?? '');

export const twistNote = (typed: string): string | undefined =>
  unitNote(withoutTurn(typed), 'in') ?? readingNote(withoutTurn(typed));
