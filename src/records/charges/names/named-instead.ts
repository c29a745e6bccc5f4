import { bareName, word } from '../../../shared/words';
import {
  type Bullet,
  bulletWithWeight,
  isNamedIn,
  isOtherWeight,
  mayBothWeigh,
  otherBulletIn,
  weightsInName,
} from '../../parts/bullet-names';
import { isAmong } from '../../parts/part-names';
import {
  isAboveMaximum,
  type KnownCharge,
  knownCharge,
  otherPartNamesOf,
  type Recipe,
  type Said,
} from '../known-charge';
import { clausesAround } from '../numbers/around';
import { numberNamed } from '../numbers/charge-names';
import { meaningOf, numbersIn } from '../numbers/written-numbers';
import { isPublishedFor } from '../published/counting-maxima';
import { mostBehind } from '../published/left-by-others';
import type { PublishedCharge } from '../published/published-charges';
import { powderKinship } from './powder-names';
import { isNamedItself, otherPowderIn } from './powders-in-words';
import { isSaidOfSome, replacedPowderIn } from './replaced-powder';
import { isTelling, numberOfName, wordsIn } from './words-of-name';

// "Kestrel was out, used Harrier": a charge is for what is really in the rounds, and somebody may have written that down in words only.

type Beside = NonNullable<KnownCharge['of']>;

interface Other {
  shown: string;
  own: string;
  /** Where that is another powder, and surely which. */
  powder?: string;
  /** Another bullet, as it is told. */
  bullet?: string;
  /** Where it is surely which. */
  meantBullet?: Bullet;
  /** Whichever it may mean. */
  recipes: Recipe[];
}

/** "Shot at 150" tells how far. */
const DISTANCE_BEFORE = new RegExp(
  `${word('at|to|zero(?:ed)?|auf|bei|op|på|fr[åa]n?|from|distance|distan[sz]|a|à')}\\s+$`,
  'iu',
);

/**
 * "It was 150", "powder 150 in these", "150, the 160 was empty": at the end, called a powder or beside the own one, what measures nothing names it.
 * Behind a bullet's name, it is that one's weight.
 */
function isNamedByNumber(
  words: string,
  powder: string,
  { powder: own, bulletWeightGrains }: Recipe,
  bullets: readonly Bullet[],
): boolean {
  const named = (name: string) =>
    numbersIn(words).find((at) => at.shown === numberOfName(name) && !meaningOf(at));
  const at = named(powder);
  if (!at || at.number === bulletWeightGrains) return false;
  const [before, behind] = clausesAround(at);
  const called = wordsIn(before).at(-1) ?? '';
  const isOfBullet = () =>
    isTelling(called) && bullets.some(({ bullet }) => wordsIn(bullet).includes(called));
  const isAlone = behind.trim() === '' && !DISTANCE_BEFORE.test(before) && !isOfBullet();
  return isAlone || numberNamed(before) === 'charge' || named(own) !== undefined;
}

function otherPowderNamed(
  words: string,
  { recipe, publishedCharges, alsoOwn = [], bullets = [] }: Beside,
): Other[] {
  if (!recipe.powder) return [];
  const powders = [...new Set(publishedCharges.map(({ powder }) => powder))].filter(Boolean);
  const own = [
    recipe.powder,
    ...powders.filter((powder) => powderKinship(powder, recipe.powder) === 'same'),
    ...otherPartNamesOf(recipe, 'powder', publishedCharges),
    ...alsoOwn,
  ];
  const { shown = '', meant = [] } = otherPowderIn(words, own, powders) ?? {};
  // Makers of powder make bullets, too: their name alone tells of neither, but for "last ten Harrier" where no bullet is called so.
  const inSight = [recipe, ...publishedCharges, ...bullets];
  const isOfBullet = () => inSight.some(({ bullet }) => bareName(bullet).includes(bareName(shown)));
  const isInSome = () => isSaidOfSome(words, shown) && !isOfBullet();
  const recipes = meant
    .filter(
      (powder) =>
        isNamedItself(words, powder) || isNamedByNumber(words, powder, recipe, inSight) || isInSome(),
    )
    .map((powder) => ({ ...recipe, powder }));
  const powder = recipes.length === 1 ? recipes[0]?.powder : shown;
  return recipes.length > 0 ? [{ shown, own: recipe.powder, powder, recipes }] : [];
}

/** A lighter one takes more powder, and those of another bore weigh far more. Notes of years are looked through, so names count as they are. */
function heavierIn(words: string, { bulletWeightGrains: own }: Recipe, bullets: readonly Bullet[]): Bullet[] {
  const weights = weightsInName(words);
  return bullets.filter(
    (each) =>
      each.bulletWeightGrains > own &&
      mayBothWeigh(each.bulletWeightGrains, own) &&
      (weights.includes(each.bulletWeightGrains) || isNamedIn(words, each)),
  );
}

function otherBulletNamed(words: string, { recipe, publishedCharges, bullets = [] }: Beside): Other[] {
  if (!(recipe.bulletWeightGrains > 0)) return [];
  const own = otherPartNamesOf(recipe, 'bullet', publishedCharges);
  const others = [...publishedCharges, ...heavierIn(words, recipe, bullets)].filter(
    (each) => isOtherWeight(each, recipe) || !isAmong(own, each.bullet),
  );
  const { shown, meant } = otherBulletIn(words, recipe, others) ?? {};
  const withBullet = ({ bullet, bulletWeightGrains }: Bullet) => ({
    ...recipe,
    bullet,
    bulletWeightGrains,
  });
  if (!shown || !meant) return [];
  const [one, ...more] = meant;
  const meantBullet = one && more.length === 0 ? one : undefined;
  const bullet = meantBullet ? bulletWithWeight(meantBullet) : shown;
  return [{ shown, own: bulletWithWeight(recipe), bullet, meantBullet, recipes: meant.map(withBullet) }];
}

/** What counts for such a recipe, and whether it was published for that itself; undefined where nobody has told it. */
function mostOf(recipe: Recipe, publishedCharges: readonly PublishedCharge[]): Most | undefined {
  const { published, similar } = knownCharge({ ...recipe, comparedWith: undefined }, publishedCharges);
  if (published) return { said: published, isOwn: true };
  return similar?.isClose ? { said: similar, isOwn: false } : undefined;
}

/** The same where nothing is published for it here: then any charge may be too much. */
export function unknownNamed(words: string, { recipe, publishedCharges, alsoOwn = [] }: Beside) {
  const replaced = replacedPowderIn(words, recipe.powder);
  if (!replaced?.powder) return replaced;
  const { powder } = replaced;
  const isPlanned = alsoOwn.some((own) => powderKinship(powder, own) === 'same');
  return isPlanned || mostOf({ ...recipe, powder }, publishedCharges)?.isOwn ? undefined : replaced;
}

interface Most {
  said: Said;
  isOwn: boolean;
}

/**
 * What words name in place of a recipe's own powder or bullet, where so much is more than is published with that. One name may mean
 * several: then it has to be too much of each.
 */
export function tooMuchOfNamed(
  words: string,
  grains: number,
  of: Beside,
): (Most & Omit<Other, 'recipes'>) | undefined {
  const { rifleId, cartridge } = of.recipe;
  const publishedCharges = of.publishedCharges.filter(isPublishedFor(rifleId, cartridge));
  if (grains <= 0 || publishedCharges.length === 0 || !/\p{L}|\d\d/u.test(words)) return undefined;
  const beside = { ...of, publishedCharges };
  return [...otherPowderNamed(words, beside), ...otherBulletNamed(words, beside)]
    .flatMap(({ recipes, ...named }) => {
      const all = recipes.map((each) => mostOf(each, publishedCharges));
      const isTooMuch = all.every((most) => most && isAboveMaximum(grains, mostBehind(most.said)));
      const [most] = all
        .flatMap((each) => each ?? [])
        .sort((a, b) => mostBehind(b.said) - mostBehind(a.said));
      return isTooMuch && most ? { ...named, ...most } : [];
    })
    .at(0);
}
