import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { remembered, rememberedText } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import type { LoadProfile } from '../record-types';

// Whoever calls a tool's setting "Fuchs" sets it for the load of that name, whatever it is said to apply to.

const inWords = rememberedText((text) => ` ${(text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []).join(' ')} `);

/** "Hirsch schwer" names no load “Hirsch”, and a mere number names none. */
export function loadsNamedIn(text: string, loads: readonly LoadProfile[]): LoadProfile[] {
  const words = inWords(text);
  const named = loads.filter(
    (load) => /\p{L}/u.test(load.name) && words.includes(inWords(load.name)) && isPersonalItemVisible(load),
  );
  const isWithin = (one: string, other: string) => one !== other && other.includes(one);
  return named.filter(({ name }) => !named.some((other) => isWithin(inWords(name), inWords(other.name))));
}

const isNamedAlike = (one: LoadProfile, other: LoadProfile): boolean =>
  (['name', 'rifleId', 'cartridge', 'bullet', 'bulletWeightGrains', 'powder', 'lifecycle'] as const).every(
    (member) => isSameContent(one[member], other[member]),
  );

let known: LoadProfile[] = [];

/** The same list until a load is called or made of something else: not whenever one is saved, years of words are read again. */
export const loadsByName = remembered((loads: LoadProfile[]): LoadProfile[] => {
  const isSame = loads.length === known.length && loads.every((load, i) => isNamedAlike(load, known[i]!));
  if (!isSame) known = loads;
  return known;
});
