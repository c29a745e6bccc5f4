import { asCalledNow, type PartNames } from '../../records/parts/part-names';
import type { LoadProfile } from '../../records/record-types';
import { type LoadLengths, lengthsOfLoad } from '../../records/rounds/load-lengths';
import { isRecord, membersOf, numberOr, type Stored, textOf } from '../../shared/stored-values';
import { bulletText, type LoadedWith, type NamedParts } from './loaded-with';

/** What a load said when somebody began to write down its rounds: each part is true only beside the others. */
export interface SeenRecipe extends NamedParts {
  powderChargeGrains: number;
  lengths?: LoadLengths;
}

export function recipeOf(load: LoadProfile | Stored): SeenRecipe {
  const {
    cartridge,
    powder,
    bullet,
    primer,
    brass,
    bulletWeightGrains,
    powderChargeGrains,
    partNames,
    namesTakenBack,
    acceptedLoadProvenance,
    lengths = acceptedLoadProvenance && lengthsOfLoad(load as LoadProfile),
  }: Stored = {
    ...load,
  };
  return {
    cartridge: textOf(cartridge),
    powder: textOf(powder),
    bullet: textOf(bullet),
    primer: textOf(primer),
    brass: textOf(brass),
    bulletWeightGrains: numberOr(bulletWeightGrains, 0),
    powderChargeGrains: numberOr(powderChargeGrains, 0),
    ...(Array.isArray(partNames) && { partNames }),
    ...(isRecord(namesTakenBack) && { namesTakenBack: namesTakenBack as PartNames['namesTakenBack'] }),
    ...(isRecord(lengths) && { lengths }),
  };
}

/** What a batch keeps of what its load said when it was logged, or when its owner last compared the two. */
export interface LoadSaid extends SeenRecipe {
  loadId: string;
  /** When its record was last put right by then; batches of earlier releases don't say it. */
  correctedAt?: string;
  /** Until its bullet was said to be heavier, for all that is made with that: whoever takes this back takes it back here, too. */
  bulletWeighedBefore?: number;
}

export function loadSaidBy(load: LoadProfile): LoadSaid {
  const { partNames: _, namesTakenBack: __, lengths: ___, ...said } = recipeOf(load);
  return { loadId: load.id, correctedAt: load.recipeCorrectedAt ?? '', ...said };
}

/** As it was kept on the phone. */
const readSeenRecipe = (kept: unknown): SeenRecipe | undefined =>
  isRecord(kept) ? recipeOf(kept) : undefined;

/** Two recipes are the same where nobody who reads them finds a difference. */
const toldParts = ({ powderChargeGrains: grains, powder, primer, brass, ...rounds }: SeenRecipe): string[] =>
  [
    [grains ? `${grains}\u00a0gr` : '', textOf(powder)].join(' '),
    bulletText(rounds),
    textOf(primer),
    textOf(brass),
  ].map((part) => part.trim());

export const partsText = ({ powder, primer, brass, ...rounds }: LoadedWith): string =>
  [textOf(powder), bulletText(rounds), textOf(primer), textOf(brass)]
    .filter((part) => part.trim())
    .join(', ');

/** What either of two recipes says that the other one doesn't; nothing where they are the same. */
export function differences(...recipes: [SeenRecipe, SeenRecipe]): [one: string, other: string] {
  const [one, other] = recipes.map(toldParts) as [string[], string[]];
  const told = (parts: string[]) => parts.filter((part, i) => part && one[i] !== other[i]).join(', ');
  return [told(one), told(other)];
}

const PARTS = ['powder', 'bullet', 'primer', 'brass'];

/** The same for a sentence: "no primer" where only the other one names any. */
export function toldDifferences(...recipes: [SeenRecipe, SeenRecipe]): [one: string, other: string] {
  const [one, other] = recipes.map(toldParts) as [string[], string[]];
  const missing = PARTS.filter((_, i) => one[i] !== other[i]);
  const [had, has] = differences(...recipes).map((told) => told || `no ${missing.join(' or ')}`);
  return [had!, has!];
}

export const isSameRecipe = (...recipes: [SeenRecipe, SeenRecipe]): boolean =>
  differences(...recipes).join('') === '';

/** The recipe that rounds are written down with, beside what their load said when the owner last compared the two. */
export interface HeldRecipe {
  recipe: SeenRecipe;
  compared: SeenRecipe;
  /** What the record said of the rounds by then; nothing of a batch that isn't there. */
  recorded?: SeenRecipe;
  /** The day for which its owner has said whether they are as their load was then. */
  saidOfDay?: string;
}

export function readHeldRecipe(kept: unknown): HeldRecipe | undefined {
  const { recipe, compared, recorded, saidOfDay } = membersOf(kept);
  const seen = readSeenRecipe(recipe);
  return (
    seen && {
      recipe: seen,
      compared: readSeenRecipe(compared) ?? seen,
      recorded: readSeenRecipe(recorded),
      saidOfDay: textOf(saidOfDay),
    }
  );
}

/** The same by what its parts and cartridge are called in the load by now: what is published holds for that. */
export function asHeldNow({ recipe, compared }: HeldRecipe, load: SeenRecipe): HeldRecipe {
  const { partNames, namesTakenBack } = load;
  return {
    recipe: { ...asCalledNow(recipe, load), partNames, namesTakenBack },
    compared: asCalledNow(compared, load),
  };
}

/** What to say where the load has become another recipe meanwhile: only the owner knows which of them is in the rounds. */
export function otherRecipeNotice(
  held: HeldRecipe,
  now: SeenRecipe,
  moment = held.recorded ? 'you chose it' : 'you began here',
): string {
  // Cases are changed from batch to batch, without a look at the rest. Rounds in the record have a charge of their own.
  const [recipe, compared, load] = [held.recipe, held.compared, now].map((each) => ({
    ...asCalledNow(each, now),
    brass: '',
    ...(held.recorded && { powderChargeGrains: 0 }),
  })) as [SeenRecipe, SeenRecipe, SeenRecipe];
  if (isSameRecipe(recipe, load) || isSameRecipe(compared, load)) return '';
  // A part of the rounds alone was never the load's.
  const [former, latter] = toldDifferences(held.recorded ? compared : recipe, load);
  return `When ${moment}, the load had ${former}; by now it is ${latter}. Which of the two is in the rounds?`;
}
