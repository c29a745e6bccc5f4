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

interface JarAtHand {
  /** What is known of it, in sentences. */
  told: string;
  /** What may be in it, as far as this phone knows: what it held then comes first. */
  powders: string[];
}

/** A jar whose label stands on earlier rounds, if so much may be too much of any powder that it may hold by now. */
export function jarAtHand(grains: number, known: KnownCharge): JarAtHand | undefined {
  const { powder = '', of, isLabelOfEarlier } = known;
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
  const then = perhaps.filter((said) => meant(said) === 'same');
  const before = then[0] ? ` It was ${powderInPlan(then[0])} then.` : '';
  return {
    told: `“${powder}” stands on earlier rounds, too.${before}`,
    powders: distinctPowders([...then, ...perhaps].map(powderByNow)),
  };
}

/** Asks which powder is in new rounds from there. `field` takes the answer: it is true of these rounds alone. */
export function jarDoubt(grains: number, known: KnownCharge, field: FormField): Doubt | undefined {
  const jar = jarAtHand(grains, known);
  if (!jar) return undefined;
  const { told, powders } = jar;
  const into = (label: string, text: string, keeps: readonly string[] = []): KeptAnswer => ({
    label,
    keeps,
    into: [{ field, text }],
  });
  return {
    message: `${told} Which powder is in these?`,
    answers: [
      ...powders.map((name) => into(name.toUpperCase(), name, asNoneOf(name, powders))),
      into('ANOTHER ONE', NOT_NAMED),
    ],
  };
}
