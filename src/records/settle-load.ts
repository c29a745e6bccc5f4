import type { SettleChoices } from '../document/join/join-fields';
import { roundMark } from '../document/join/lineage';
import { membersOf, textOf } from '../shared/stored-values';
import { bareName } from '../shared/words';
import { mayBeSamePowder } from './charges/powder-names';
import { isOnePart } from './part-names';
import { BULLET_SIZE, RECIPE, RECORD_FIELDS } from './record-fields';
import type { LoadProfile } from './record-types';
import { isSameCartridge } from './same-cartridge';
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

/**
 * Where two phones have both changed what a round is made of, the lower charge stands: nobody has loaded the higher one
 * with what the other phone says. One that has only measured the velocity says nothing against a later charge.
 */
const withLowerCharge: SettleChoices<LoadProfile> = (choices, local, remote, changedBy) => {
  const recipe = choices.get(RECIPE);
  const [own, others] = [local.powderChargeGrains, remote.powderChargeGrains];
  const isComparable = own > 0 && others > 0 && own !== others && areComparable(local, remote);
  if (!recipe || !isComparable) return choices;
  const isMixed = BESIDE_CHARGE.some((field) => (choices.get(field)?.side ?? recipe.side) !== recipe.side);
  if (!recipe.isContested && !isMixed) return choices;
  const side = own < others ? 'local' : 'remote';
  const isOnlyMeasured = changedBy(roundMark(local), roundMark(remote)) === recipe.side;
  if (recipe.isContested && !isMixed && isOnlyMeasured) return choices;
  return new Map([...choices, [RECIPE, { side, isContested: recipe.isContested || side !== recipe.side }]]);
};

/**
 * A phone on which nobody has entered a powder and charge says nothing against those that were entered on the other one meanwhile:
 * it has only measured the velocity, or told of the bullet.
 */
const withOnlyPowder: SettleChoices<LoadProfile> = (choices, local, remote) => {
  const recipe = choices.get(RECIPE);
  const [kept, other] = recipe?.side === 'remote' ? [remote, local] : [local, remote];
  const isEntered = ({ powder, powderChargeGrains }: LoadProfile) =>
    powder.trim() !== '' || powderChargeGrains > 0;
  if (!recipe?.isContested || isEntered(kept) || !isEntered(other) || !areComparable(local, remote)) {
    return choices;
  }
  const { powder, powderChargeGrains } = other;
  const met = { ...recipe.met, powder, powderChargeGrains };
  return new Map([...choices, [RECIPE, { ...recipe, met }]]);
};

/** A size that one phone corrected is no size of the other bullet that another phone has chosen. */
const withOwnSize: SettleChoices<LoadProfile> = (choices, local, remote) => {
  const [recipe, size] = [choices.get(RECIPE), choices.get(BULLET_SIZE)];
  if (!recipe || !size || recipe.side === size.side || isSameBullet(local, remote)) return choices;
  return new Map([...choices, [BULLET_SIZE, { side: recipe.side, isContested: true }]]);
};

const settleLoadNames = settleNames<LoadProfile>(RECORD_FIELDS.load);

/** What two phones changed in one load, without making a round of it that nobody has. */
export const settleLoad: SettleChoices<LoadProfile> = (choices, local, remote, changedBy) =>
  [settleLoadNames, withLowerCharge, withOnlyPowder, withOwnSize].reduce(
    (settled, settle) => settle(settled, local, remote, changedBy),
    choices,
  );
