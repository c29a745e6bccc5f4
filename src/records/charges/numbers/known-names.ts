import { rememberedText } from '../../../shared/remembered';
import { LETTER } from '../../../shared/words';
import { UNIT } from './weight-units';

const ENDS_WITH_NUMBER = /(\p{L}+)[\s.-]*(\d+)$/u;

/** However its gap is written, and whether or not its maker stands before it. With a unit behind it, the number is a weight all the same. */
const numberedName = rememberedText((powder): RegExp | null => {
  const [, word, number] = ENDS_WITH_NUMBER.exec(powder.trim()) ?? [];
  return word && number
    ? new RegExp(`(?<!${LETTER})${word}[\\s.-]*${number}(?![.,]?\\d|[\\s.-]*${UNIT})`, 'giu')
    : null;
});

const MEASURES = /\d+[x-]\d+/i;

/** The same for their cartridge: beside a 45-70, that is no charge of 45 gr. */
export function withoutCartridge(cartridge: string, words: string): string {
  const [measures] = MEASURES.exec(cartridge) ?? [];
  // In "45x55", none of a 6.5x55 is named.
  return measures ? words.replace(new RegExp(`(?<!\\d)${measures}(?!\\d)`, 'g'), ' ') : words;
}

/** Words without the names of these powders that end with a number: where somebody has a Kestrel 42, that is no charge of 42 gr. */
export const withoutNumbersOf = (powders: readonly string[], words: string): string =>
  powders.reduce((rest, powder) => {
    const name = numberedName(powder);
    return name ? rest.replace(name, ' ') : rest;
  }, words);
