import type { Doubt, FormField, KeptAnswer } from '../../ui/form/fields';
import { isAboveMaximum, type KnownCharge } from './known-charge';
import { powderByNow, powderInPlan } from './maximum-in-words';
import { isSold } from './names/made-powders';
import { asNoneOf, distinctPowders, saidToBePowder } from './names/powder-question';
import { isOwnNickname, namesNothing, whichPowder } from './names/which-powder';
import { isPublishedFor } from './published/counting-maxima';
import { tellsOfBullet } from './published/left-by-others';

// A jar may be filled again, and keeps its label: what that meant for earlier rounds says nothing of new ones.

/** No name of a powder: it reads so wherever its rounds are shown, and is asked about there. */
const NOT_NAMED = 'another powder';

/** Whether a powder has only the label of a jar for its name: that reads like one, or its owner has said which powder it means. */
function isLabel({ powder = '', published, answers = [] }: KnownCharge): boolean {
  if (powder === '' || isSold(powder) || namesNothing(powder)) return false;
  return (
    isOwnNickname(powder) ||
    (published !== undefined &&
      isSold(published.powder) &&
      saidToBePowder(powder, published, answers).length > 0)
  );
}

/**
 * Asks which powder is in new rounds from a jar whose label stands on earlier ones, if so much may be too much of any. `field` takes the answer:
 * it is true of these rounds alone.
 */
export function jarDoubt(grains: number, known: KnownCharge, field: FormField): Doubt | undefined {
  const { powder = '', published, of, isLabelOfEarlier } = known;
  if (!isLabelOfEarlier || !of || !isLabel(known)) return undefined;
  const { recipe, publishedCharges } = of;
  const isOfCartridge = isPublishedFor(recipe.rifleId, recipe.cartridge);
  const perhaps = publishedCharges.filter(
    (said) =>
      said.powder !== '' &&
      !isOwnNickname(powderInPlan(said)) &&
      isOfCartridge(said) &&
      tellsOfBullet(said, recipe),
  );
  if (!perhaps.some(({ mostGrains }) => isAboveMaximum(grains, mostGrains))) return undefined;
  const meant = whichPowder(powder);
  const asBefore = perhaps.filter((said) => meant(said) === 'same');
  const powders = distinctPowders([...asBefore, ...perhaps].map(powderByNow));
  const into = (text: string, label = text.toUpperCase()): KeptAnswer => ({
    label,
    keeps: asNoneOf(text, powders),
    into: [{ field, text }],
  });
  const before = published && asBefore[0] ? ` It was ${powderInPlan(asBefore[0])} then.` : '';
  return {
    message: `“${powder}” stands on earlier rounds, too.${before} Which powder is in these?`,
    answers: [...powders.map((name) => into(name)), { ...into(NOT_NAMED, 'ANOTHER ONE'), keeps: [] }],
  };
}
