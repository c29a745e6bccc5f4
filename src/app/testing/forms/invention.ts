import type { World } from '../../../account/record-sync/testing/world';
import { localDateOnly, nowMs } from '../../../shared/times';
import { typedKeys } from './form-words';
import { type FormKind, nameOf, type Texts } from './ledger';
import type { Person } from './person';

const DAY_MS = 24 * 60 * 60 * 1000;

/** The next line of a notebook, where the loads of one bullet have one name. */
const RECIPE = ['powder', 'charge', 'velocity'];

/** What a person thinks of for the fields of a form: each text is another one, so that it is known wherever it turns up. */
export function createInvention({ inUse }: Person, { pick, chance, between }: World) {
  // No charge and no powder has so many digits: words are read for both.
  let count = 10_000;

  function invent(kind: FormKind, keys: Iterable<string>): Texts {
    const measured: Texts = {
      barrel: `${between(500, 700)}`,
      caliber: pick(['6.5 Creedmoor', '6.5 CM', '6.5 Creedmore', '6.5x47 Lapua', '.308 Winchester'])!,
      charge: `4${between(0, 2)}.${between(1, 9)}`,
      velocity: `${between(2650, 2750)}`,
      weight: '140',
      zero: `${between(90, 110)}`,
      rounds: `${between(10, 60)}`,
      date: localDateOnly(new Date(nowMs() - between(1, 30) * DAY_MS)),
      coal: `71.${between(1, 9)}`,
      caseLength: `48.${between(1, 9)}`,
    };
    const part = kind === 'load' && chance(0.4) ? pick(inUse('component')) : undefined;
    if (part) measured.bullet = nameOf(part);
    const textOf = (key: string) => {
      count += 1;
      return measured[key] ?? `${kind} ${key} ${count}.`;
    };
    // Another bullet than the catalogue's has no weight until somebody says it.
    const said = [...keys].flatMap((key) => (key === 'bullet' ? [key, 'weight'] : key));
    return Object.fromEntries(said.map((key) => [key, textOf(key)]));
  }

  function inventRecipe(found: Texts): Texts {
    const recipe = invent('load', RECIPE);
    return recipe.charge === found.charge ? inventRecipe(found) : recipe;
  }

  return {
    invent,
    inventRecipe,
    /** Whoever types the next load over one that has a recipe may leave all else as it is. */
    isNextRecipe: (kind: FormKind, found: Texts) =>
      kind === 'load' && RECIPE.every((key) => found[key]) && chance(0.5),
    someFields: (kind: FormKind) => typedKeys(kind).filter(() => chance(0.4)),
  };
}

export type Invention = ReturnType<typeof createInvention>;
