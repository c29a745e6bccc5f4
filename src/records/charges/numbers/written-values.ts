import { membersOf, textOf } from '../../../shared/stored-values';
import { gramsInGrains, isOfGrams } from '../../../shared/units';
import { numberNamed } from './charge-names';
import { isNear } from './charge-words';
import { MAXIMUM } from './maximum-words';
import { decimal, weightsIn } from './weights-in-words';
import { meaningOf, numbersIn } from './written-numbers';

// A value that stands in a field of its own, with a unit or a name that may have one.

const MAXIMUM_NAMED = new RegExp(MAXIMUM, 'iu');

const unitIn = (title: string): string =>
  /\d/.test(title) ? '' : (weightsIn(`1 ${title}`)[0]?.shown.slice(2) ?? '');

/** No case holds so many grains: whoever sets a measure to 2750 reads milligrams. */
const LEAST_MILLIGRAMS = 1000;

/** Some drums are marked in tenths of a grain: "425". */
const TENTHS_ALONE = /^\d{3}$/;

/**
 * A value is read with the unit and the name beside it: a charge is in grains until somebody says otherwise, be it by the title "Gramm". `thrown`:
 * what a tool for powder should throw or weigh. A number near that is one, whatever it is called: "Program 1". Where no load says so (0), each is.
 */
export function withUnit(value: string, seen: object, thrown?: number): string {
  const ofLoad = thrown ?? 0;
  const { unit, title } = membersOf(seen);
  const written = `${value} ${textOf(unit) || unitIn(textOf(title))}`.trim();
  const isInTenths = TENTHS_ALONE.test(written) && isNear(Number(written) / 10, ofLoad);
  const told = isInTenths ? String(Number(written) / 10) : written;
  const isBare = /^[\d.,]+$/.test(told);
  const named = numberNamed(textOf(title));
  // "Max behind the 140 gr bullet" is one of powder.
  const isOfPowder = named === 'otherWeight' && MAXIMUM_NAMED.test(textOf(title));
  const mayBeThrown = isBare && (thrown === 0 || isNear(decimal(told), ofLoad));
  const meant = (isOfPowder ? undefined : named) ?? (mayBeThrown ? 'charge' : undefined);
  if (meant === 'otherWeight' || (isBare && meant === 'otherNumber')) return '';
  // Whoever loads in grams may leave them out here, too.
  if (isBare && isOfGrams(ofLoad) && isNear(gramsInGrains(decimal(told)), ofLoad)) return `${told} g`;
  // A mark on its drum.
  if (isBare && ofLoad > 0 && meant !== 'charge') return '';
  return isBare && meant === 'charge' ? `${told} ${decimal(told) < LEAST_MILLIGRAMS ? 'gr' : 'mg'}` : told;
}

/** Whether nothing says that the number in such a column is another one. Its unit may stand behind its name: "Temp (C)", "Feuchte %". */
export function mayBeCharge(head: string, cell: string): boolean {
  const unit = /[^\s_([]+(?=[\s)\]]*$)/.exec(head)?.[0] ?? '';
  const words = `${head.replace(/[()[\]_]/g, ' ')} ${cell}`;
  const at = numbersIn(/\d$/.test(cell) ? `${words} ${unit.replace(/\d/g, '')}` : words).at(-1);
  return at !== undefined && [undefined, 'weight'].includes(meaningOf(at));
}
