import type { Doubt, FormField, KeptAnswer } from '../../ui/form/fields';
import { isAmong } from '../parts/part-names';
import { isAboveMaximum, type KnownCharge } from './known-charge';
import { powderByNow, powderInPlan } from './maximum-in-words';
import { isSold } from './names/made-powders';
import { asNoneOf, distinctPowders, saidToBePowder } from './names/powder-question';
import { hasOnlyNicknames, isOwnNickname, namesNothing, whichPowder } from './names/which-powder';
import { isPublishedFor } from './published/counting-maxima';
import { tellsOfBullet } from './published/left-by-others';

// A jar may be filled again, and keeps its label: what that meant for earlier rounds says nothing of new ones.

/** No name of a powder: it reads so wherever its rounds are shown, and is asked about there. */
const NOT_NAMED = 'another powder';

/** Whether its owner has given this name to the powder itself, in place of one that makers print: then it is no jar’s. */
function isNameOfPowder(name: string, { of }: KnownCharge): boolean {
  // A load’s part has its present name last, a maximum first.
  const ofLoad = (of?.recipe.partNames ?? []).map((names) => ({ names, now: names.at(-1) }));
  const ofMaxima = (of?.publishedCharges ?? []).map(({ names = [] }) => ({ names, now: names[0] }));
  return [...ofLoad, ...ofMaxima].some(
    ({ names, now = '' }) =>
      isAmong([now], name) && names.some((each) => each !== now && !isOwnNickname(each)),
  );
}

/** Whether a powder has only the label of a jar for its name: that reads like one, or its owner has said which powder it means. */
function isLabel(known: KnownCharge): boolean {
  const { powder = '', published, answers = [] } = known;
  if (powder === '' || isSold(powder) || namesNothing(powder) || isNameOfPowder(powder, known)) return false;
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
  /** Whether these tell which powder it held then. */
  isKnown: boolean;
  /** What may be in it, as far as this phone knows: what it held then comes first. */
  powders: string[];
}

/** A jar whose label stands in earlier records, if so much may be too much of any powder that it may hold by now. */
export function jarAtHand(grains: number, known: KnownCharge): JarAtHand | undefined {
  const { powder = '', of } = known;
  if (!of || !isLabel(known) || !known.earlier?.()) return undefined;
  const { recipe, publishedCharges } = of;
  const isOfCartridge = isPublishedFor(recipe.rifleId, recipe.cartridge);
  const perhaps = publishedCharges.filter(
    (said) =>
      said.powder !== '' && !hasOnlyNicknames(said) && isOfCartridge(said) && tellsOfBullet(said, recipe),
  );
  if (!perhaps.some(({ mostGrains }) => isAboveMaximum(grains, mostGrains))) return undefined;
  const meant = whichPowder(powder);
  const then = perhaps.filter((said) => meant(said) === 'same');
  const before = then[0] ? ` It was ${powderInPlan(then[0])} then.` : '';
  return {
    told: `“${powder}” stands in earlier records, too.${before}`,
    isKnown: then.length > 0,
    powders: distinctPowders([...then, ...perhaps].map(powderByNow)),
  };
}

/** Asks which powder is in new rounds from there. `field` takes the answer: it is true of these rounds alone. */
export function jarDoubt(grains: number, known: KnownCharge, field: FormField): Doubt | undefined {
  const jar = jarAtHand(grains, known);
  if (!jar) return undefined;
  const { told, isKnown, powders } = jar;
  // The next rounds are asked about anew: by then, these are earlier ones.
  const same = `“${known.powder}” holds what it did for the earlier records ${known.earlier?.()}.`;
  if (known.answers?.some((answer) => answer.endsWith(same))) return undefined;
  const into = (label: string, text: string, keeps: readonly string[] = []): KeptAnswer => ({
    label,
    keeps,
    into: [{ field, text }],
  });
  return {
    message: `${told} Which powder is in these?`,
    answers: [
      // Otherwise the first powder is that.
      ...(isKnown ? [] : [{ label: 'THE SAME AS THEN', keeps: [same] }]),
      ...powders.map((name) => into(name.toUpperCase(), name, asNoneOf(name, powders))),
      into('ANOTHER ONE', NOT_NAMED),
    ],
  };
}
