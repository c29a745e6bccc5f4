import { rememberedText } from '../../shared/remembered';
import { word } from '../../shared/words';
import { soldPowdersIn } from './names/called-powders';
import { tellsOfWrongPowder } from './names/replaced-powder';
import { CHARGE, MEASURED_OUT, POWDER } from './numbers/charge-names';
import { mishapIn, moreWithoutNumber } from './numbers/mishaps';
import { FEWEST_GRAINS } from './numbers/weight-units';
import { meaningOf, numbersIn, type WrittenNumber } from './numbers/written-numbers';

// Most that people write of a shot, or call something, is about the wind, the barrel or a day. Only what may be about its powder has to stand beside
// what its rounds count as.

const NAMES_POWDER = new RegExp(word(POWDER, CHARGE, MEASURED_OUT, 'load(?:s|ed)?'), 'iu');

/** "41,9 this time"; but "one flyer" is no charge, nor are 5 m/s. */
function mayBeOfPowder(at: WrittenNumber): boolean {
  const meaning = meaningOf(at);
  return meaning === undefined
    ? !at.mayCount || at.number >= FEWEST_GRAINS
    : !['measure', 'name', 'count', 'setting', 'day'].includes(meaning);
}

/** A question about words needs to know more of them than this. */
export const mayTellOfPowder = rememberedText(
  (words): boolean =>
    NAMES_POWDER.test(words) ||
    numbersIn(words).some(mayBeOfPowder) ||
    soldPowdersIn(words).length > 0 ||
    tellsOfWrongPowder(words) ||
    (mishapIn(words) ?? moreWithoutNumber(words)) !== undefined,
);
