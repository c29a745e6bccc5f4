import { changedFields } from '../../document/items/fields';
import type { SettleChoices } from '../../document/join/join-fields';
import type { RecipePart } from '../../document/join/lineage';
import { membersOf, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { mayBeSamePowder } from '../charges/names/powder-names';
import { asCalledNow, isOnePart } from '../parts/part-names';
import type { LoadProfile } from '../record-types';
import { joinedRecipes } from '../rounds/former-recipes';
import { formerG7Doubt, formerVelocityDoubt } from '../rounds/former-values';
import { withNotesOfRounds } from '../rounds/noted-lines';
import { withTrueWord } from '../rounds/verified';
import { changerOf, partsIn, withPartTimes } from './recipe-parts';
import { RECIPE, RECORD_FIELDS } from './record-fields';
import { withBelongings } from './settle-belongings';
import { settleNames } from './settle-names';

/** What a charge was meant for beside its own field: a hotter primer makes the same charge more. */
const BESIDE_CHARGE = ['primer', 'brass'];

/** Whether one phone has only given the other one's part another name. */
const isRenamed = (member: 'bullet' | 'powder', ...both: [object, object]): boolean => {
  const [one, other] = both.map((recipe) => textOf(membersOf(recipe)[member])) as [string, string];
  return both.some((recipe) => isOnePart(recipe, one, other));
};

const isSameBullet = (...both: [object, object]): boolean => {
  const [one, other] = both.map((recipe) => bareName(textOf(membersOf(recipe).bullet)));
  return one === other || isRenamed('bullet', ...both);
};

/** Whether the charges of two loads or batches can be compared: those of other powders or bullets say nothing of each other. */
export function areComparable(...both: [object, object]): boolean {
  const [one, other] = both.map((recipe) => textOf(membersOf(recipe).cartridge));
  const [powder, othersPowder] = both.map((recipe) => membersOf(recipe).powder);
  return (
    (mayBeSamePowder(powder, othersPowder) || isRenamed('powder', ...both)) &&
    isSameBullet(...both) &&
    (one === other || isSameCartridge(one, other))
  );
}

/** A phone that has only measured what a round does says nothing against what the other one has made it of. */
const withOwnRound: SettleChoices<LoadProfile> = (...both) => {
  const [choices] = both;
  const recipe = choices.get(RECIPE);
  const maker = changerOf('made of', ...both);
  if (!recipe?.isContested || !maker || maker === 'both') return choices;
  return new Map([...choices, [RECIPE, { ...recipe, side: maker }]]);
};

/**
 * Where two phones have both changed what a round is made of, the lower charge stands: nobody has loaded the higher one
 * with what the other phone says.
 */
const withLowerCharge: SettleChoices<LoadProfile> = (...both) => {
  const [choices, local, remote] = both;
  const recipe = choices.get(RECIPE);
  const [own, others] = [local.powderChargeGrains, remote.powderChargeGrains];
  const isComparable = own > 0 && others > 0 && own !== others && areComparable(local, remote);
  if (!recipe || !isComparable) return choices;
  const isMixed = BESIDE_CHARGE.some((field) => (choices.get(field)?.side ?? recipe.side) !== recipe.side);
  const isOfBoth = recipe.isContested && changerOf('made of', ...both) === 'both';
  if (!isOfBoth && !isMixed) return choices;
  const side = own < others ? 'local' : 'remote';
  return new Map([...choices, [RECIPE, { side, isContested: recipe.isContested || side !== recipe.side }]]);
};

/** What is found out anew of a recipe, and why it may not be true of another one. */
const FOUND_OUT = {
  velocity: (found: LoadProfile, kept: LoadProfile) =>
    formerVelocityDoubt(found.muzzleVelocityFps, kept, found),
  g7: (found: LoadProfile, kept: LoadProfile) => formerG7Doubt(found.bcG7, kept, found),
};

/**
 * What only one phone has found out stands beside what the other one has changed in the recipe, as long as its owner wouldn't be
 * asked on a single phone whether it is still right. A velocity that came with a charge of its own belongs to that.
 */
const withFoundOut: SettleChoices<LoadProfile> = (...both) => {
  const [choices, local, remote] = both;
  const recipe = choices.get(RECIPE);
  if (!recipe?.isContested) return choices;
  const [kept, other, otherSide] =
    recipe.side === 'local' ? ([local, remote, 'remote'] as const) : ([remote, local, 'local'] as const);
  const changer = (part: RecipePart) => changerOf(part, ...both);
  /** The other phone has left it as it was. */
  const isUnsaid = (part: RecipePart) => changer(part) === null || changer(part) === recipe.side;
  const found = asCalledNow(other, kept);
  const standing = (['velocity', 'g7'] as const).filter(
    (part) =>
      changer(part) === otherSide &&
      (part === 'g7' || isUnsaid('made of')) &&
      !FOUND_OUT[part](found, asCalledNow(kept, found)),
  );
  const met = partsIn(other, standing);
  const unsaid = partsIn(kept, (['made of', 'velocity', 'g7'] as const).filter(isUnsaid));
  const givesWay = changedFields(RECORD_FIELDS.load, { ...other, ...unsaid }, { ...kept, ...met });
  const isOtherCharge = other.powderChargeGrains > 0 && other.powderChargeGrains !== kept.powderChargeGrains;
  const settled = {
    ...recipe,
    isContested: givesWay.has(RECIPE),
    ...(standing.length > 0 && { met }),
    ...(standing.includes('velocity') && isOtherCharge && { isPaired: true }),
  };
  return new Map([...choices, [RECIPE, settled]]);
};

/** Each phone has kept what its own changes have replaced. */
const withOneHistory: SettleChoices<LoadProfile> = (choices, local, remote) => {
  const history = choices.get('formerRecipes');
  if (!history) return choices;
  const teller = (field: string) => ({ local, remote })[choices.get(field)?.side ?? history.side];
  const met = { formerRecipes: joinedRecipes(teller(RECIPE), teller('primer')) };
  return new Map([...choices, ['formerRecipes', { side: history.side, isContested: false, met }]]);
};

/** Since when a load has its velocity, and where that is from, is told by the phone whose velocity stands. */
const withOwnVelocity: SettleChoices<LoadProfile> = (choices) => {
  const velocity = choices.get('velocity' satisfies RecipePart);
  const told = ['velocityAt', 'velocityOfShots', 'temperatureOfFps'].filter((field) => choices.has(field));
  return velocity ? new Map([...choices, ...told.map((field) => [field, velocity] as const)]) : choices;
};

const settleLoadNames = settleNames<LoadProfile>(RECORD_FIELDS.load);

/** What two phones changed in one load, without making a round of it that nobody has. */
export const settleLoad: SettleChoices<LoadProfile> = (choices, local, remote, changedBy) =>
  [
    settleLoadNames,
    withOwnRound,
    withLowerCharge,
    withFoundOut,
    withBelongings<LoadProfile>('load'),
    withOneHistory,
    withPartTimes,
    withOwnVelocity,
    withTrueWord,
    withNotesOfRounds,
  ].reduce((settled, settle) => settle(settled, local, remote, changedBy), choices);
