import { powderKinship } from '../../records/charges/names/powder-names';
import { powderText } from '../model/plans/powder';
import type { RecipeText } from '../model/plans/recipe-parts';
import type { FixedRecipe } from '../model/records/plan-types';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { type Edit, edited, typed } from './inputs';

// A lot belongs to one part. Another part has its own, and a name that was only typed over gets its lot back.

const PART_OF_LOT = {
  powderLot: powderText,
  primerLot: ({ primer }) => primer.trim(),
  brassLot: ({ brass }) => brass.trim(),
} as const satisfies Partial<Record<RecipeText, (recipe: FixedRecipe) => string>>;

type Lot = keyof typeof PART_OF_LOT;
const LOTS = Object.keys(PART_OF_LOT) as readonly Lot[];

/** The lot that was entered last, and the part that had the name then: empty where it had none yet. */
const enteredKey = (lot: Lot): string => `recipe.${lot}.entered`;
const partKey = (lot: Lot): string => `recipe.${lot}.of`;

const noted = (state: PlanEditorState, lot: Lot, entered: string, part: string): PlanEditorState =>
  typed(typed(state, enteredKey(lot), entered, true), partKey(lot), part, true);

function withLotOfPart(before: FixedRecipe, state: PlanEditorState, lot: Lot): PlanEditorState {
  const { fixedRecipe: recipe, rawInputByKey: known } = state;
  const [former, part] = [before, recipe].map(PART_OF_LOT[lot]) as [string, string];
  if (before[lot] !== recipe[lot]) return noted(state, lot, recipe[lot], part);
  if (former === part) return state;
  const { [enteredKey(lot)]: entered = before[lot], [partKey(lot)]: owner = former } = known;
  if (!entered) return state;
  const isOther = owner !== '' && powderKinship(owner, part) === 'other';
  return noted({ ...state, fixedRecipe: { ...recipe, [lot]: isOther ? '' : entered } }, lot, entered, owner);
}

export const enterRecipeText =
  (member: RecipeText, text: string): Edit =>
  (state) => {
    const { fixedRecipe } = state;
    const next = edited({ ...state, fixedRecipe: { ...fixedRecipe, [member]: text } });
    return LOTS.reduce((current, lot) => withLotOfPart(fixedRecipe, current, lot), next);
  };

/** A lot that was entered before its part had a name belongs to the first one that is named. */
export const withNamedLots: Edit = (state) =>
  LOTS.reduce((current, lot) => {
    const part = PART_OF_LOT[lot](current.fixedRecipe);
    const isOpen = current.rawInputByKey[partKey(lot)] === '' && part !== '';
    return isOpen ? typed(current, partKey(lot), part, true) : current;
  }, state);
