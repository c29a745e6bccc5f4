import { remembered, rememberedText } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { LETTER } from '../../shared/words';
import { bulletWithWeight, heavierBulletIn, isOtherWeight, otherBulletIn } from '../bullet-names';
import { isAmong } from '../part-names';
import type { LoadProfile } from '../record-types';
import { withoutDates } from './bare-numbers';
import { CASES, word } from './bench-words';
import { chargeNear } from './charge-words';
import { isPublishedFor } from './counting-maxima';
import {
  isAboveMaximum,
  type KnownCharge,
  knownCharge,
  otherPartNamesOf,
  type Recipe,
  type Said,
} from './known-charge';
import { mostBehind } from './left-by-others';
import { unknownLoadedIn } from './loaded-instead';
import { madeKinship } from './made-powders';
import type { Maximum } from './most-for-rounds';
import { type KnownOfNotes, notedFor } from './noted-below';
import { withoutLots } from './own-label';
import {
  isNamedItself,
  numberOfName,
  otherPowderIn,
  partsOfName,
  phrasesIn,
  powderKinship,
} from './powder-names';
import { withoutOtherNumbers } from './powder-numbers';
import type { PublishedCharge } from './published-charges';
import { saidOfRounds } from './said-of-rounds';
import { UNIT } from './weights-in-words';

// "Kestrel was out, used Harrier": a charge is for what is really in the rounds, and somebody may have written that down in words only.

type Beside = NonNullable<KnownCharge['of']>;

/** One slip in a name leaves how it begins, or its length and how it ends: "Sartpunt". */
const FIRST_LETTERS = 3;
const LAST_LETTERS = 2;

function endingOf(name: string): string[] {
  if (name.length < FIRST_LETTERS + LAST_LETTERS || !/^\p{L}+$/u.test(name)) return [];
  const before = name.length - LAST_LETTERS;
  return [`${LETTER}{${before - 1},${before + 1}}${name.slice(-LAST_LETTERS)}(?!${LETTER})`];
}

/** Most words name none of them, which is soon seen: whatever is saved is read for it. */
const mayNameAny = remembered(
  (publishedCharges: readonly Pick<PublishedCharge, 'powder' | 'bullet'>[]): RegExp => {
    const names = publishedCharges.flatMap(({ powder, bullet }) => [powder, bullet].flatMap(partsOfName));
    const begun = names.map((name) => [...name.slice(0, FIRST_LETTERS)].join('[\\s.-]*'));
    const numbered = publishedCharges.flatMap(({ powder }) => numberOfName(powder) ?? []);
    const known = new Set([
      ...begun,
      ...names.flatMap(endingOf),
      ...numbered.map((number) => `${LETTER}{0,3}[\\s.-]*${number}`),
    ]);
    return new RegExp(
      `(?<!${LETTER})(?:${[...known].join('|')})|\\d\\d[\\s-]*(?:gr|['’]?s|ers?)(?!${LETTER})`,
      'iu',
    );
  },
);

/** The most that is known for such a recipe; infinite where nobody has told it. */
function mostOf(recipe: Recipe, publishedCharges: readonly PublishedCharge[]): Maximum {
  const { published, similar } = knownCharge({ ...recipe, comparedWith: undefined }, publishedCharges);
  if (published) return published;
  return { mostGrains: similar?.isClose ? mostBehind(similar) : Number.POSITIVE_INFINITY };
}

/** What was only noted of the recipe's other powders, as a plan would say it. */
function notedOfOthers(words: string, beside: Beside, known: KnownOfNotes): PublishedCharge[] {
  const { recipe, publishedCharges } = beside;
  const { maxima = [] } = known;
  if (maxima.length === 0 || !mayNameAny(maxima).test(words)) return [];
  const powders = new Set(maxima.map(({ powder }) => powder).filter(Boolean));
  const others = [...powders]
    .filter((powder) => powderKinship(powder, recipe.powder) === 'other')
    .map((powder) => ({ ...recipe, powder, planId: '', plan: '', mostGrains: 0 }));
  // How much years of notes leave to each isn't soon seen, and most words name none of them.
  if (othersIn(words, { ...beside, publishedCharges: [...publishedCharges, ...others] }).length === 0)
    return [];
  return others.flatMap((other) => {
    const of = { recipe: { ...recipe, powder: other.powder }, publishedCharges: NO_PLANS };
    const [most] = notedFor({ ...known, of });
    return most ? { ...other, ...most } : [];
  });
}
const NO_PLANS: readonly PublishedCharge[] = [];

interface Other {
  clause: string;
  shown: string;
  own: string;
  /** Whichever it may mean. */
  recipes: Recipe[];
}

const GAP = /[^\p{L}\d]+/u.source;

/** Makers of powder make bullets, too: "Norvik Target" is no Norvik powder. Its maker alone may be one. */
function withoutOwnBullet(words: string, { recipe, bulletName = '' }: Beside): string {
  const names = [bulletName, bulletWithWeight(recipe), recipe.bullet]
    .map((name) => name.match(/[\p{L}\d]+/gu) ?? [])
    .filter((parts) => parts.length > 1)
    .map((parts) => parts.join(GAP));
  return names.length > 0 ? words.replace(anyOf(names.join('|')), '·') : words;
}
const anyOf = rememberedText((names) => new RegExp(`(?<!${LETTER}|\\d)(?:${names})(?!${LETTER}|\\d)`, 'giu'));

/** Other powders than the recipe's own. */
function otherPowdersIn(said: string, beside: Beside): Other[] {
  const { recipe, publishedCharges, alsoOwn = [], isPartName } = beside;
  if (!recipe.powder) return [];
  const powders = [...new Set(publishedCharges.map(({ powder }) => powder))].filter(Boolean);
  const longerNames = powders.filter((powder) => powderKinship(powder, recipe.powder) === 'same');
  const own = [
    recipe.powder,
    ...longerNames,
    ...otherPartNamesOf(recipe, 'powder', publishedCharges),
    ...alsoOwn,
  ];
  const rounds = { powders: [...own, ...powders], bulletGrains: recipe.bulletWeightGrains };
  const words = withoutOwnBullet(said, beside);
  return saidOfRounds(withoutOtherNumbers(words, rounds)).flatMap((clause) => {
    const other = otherPowderIn(clause, own, powders);
    if (!other) return [];
    const meant = isPartName ? other.meant.filter((powder) => isNamedItself(clause, powder)) : other.meant;
    if (meant.length === 0) return [];
    const recipes = meant.map((powder) => ({ ...recipe, powder }));
    return { clause, shown: other.shown, own: recipe.powder, recipes };
  });
}

function otherBulletsIn(words: string, { recipe, publishedCharges }: Beside): Other[] {
  if (!(recipe.bulletWeightGrains > 0)) return [];
  const own = otherPartNamesOf(recipe, 'bullet', publishedCharges);
  const others = publishedCharges.filter((said) => isOtherWeight(said, recipe) || !isAmong(own, said.bullet));
  return saidOfRounds(words).flatMap((clause) => {
    const other = otherBulletIn(clause, recipe, others);
    if (!other) return [];
    const recipes = other.meant.map(({ bullet, bulletWeightGrains }) => ({
      ...recipe,
      bullet,
      bulletWeightGrains,
    }));
    return { clause, shown: other.shown, own: bulletWithWeight(recipe), recipes };
  });
}

/** All that words name in place of a recipe's own powder or bullet, as far as something is published for its cartridge. */
function othersIn(words: string, beside: Beside): Other[] {
  const { rifleId, cartridge } = beside.recipe;
  const publishedCharges = beside.publishedCharges.filter(isPublishedFor(rifleId, cartridge));
  const ofCartridge = { ...beside, publishedCharges };
  return [...otherPowdersIn(words, ofCartridge), ...otherBulletsIn(words, ofCartridge)];
}

/**
 * What words name in place of a recipe's own powder or bullet, where so much is more than is published with that. One name may mean
 * several: then it has to be too much of each.
 */
export function tooMuchOfNamed(
  words: string,
  loadedGrains: number,
  beside: Beside,
  known: KnownOfNotes = {},
): { shown: string; own: string; grains: number; most: Maximum } | undefined {
  const noted = notedOfOthers(words, beside, known);
  const publishedCharges =
    noted.length > 0 ? [...beside.publishedCharges, ...noted] : beside.publishedCharges;
  if (publishedCharges.length === 0 || !mayNameAny(publishedCharges).test(words)) return undefined;
  for (const { clause, shown, own, recipes } of othersIn(words, { ...beside, publishedCharges })) {
    const [most] = recipes
      .map((each) => mostOf(each, publishedCharges))
      .sort((a, b) => b.mostGrains - a.mostGrains);
    if (!most) continue;
    const { mostGrains } = most;
    const [written] = [clause, words].flatMap(
      (text) => chargeNear(text, mostGrains, { powder: shown }) ?? [],
    );
    const grains = written?.grains ?? loadedGrains;
    if (isAboveMaximum(grains, mostGrains)) return { shown, own, grains, most };
  }
  return undefined;
}

/** Cases are sorted by weight, too, and weigh as much as bullets. */
const OF_CASES = new RegExp(
  `${CASES}[^\\d.;\\n]{0,20}\\d{2,3}(?:[.,]\\d)?\\s*${UNIT}|\\d{2,3}(?:[.,]\\d)?[\\s-]*${UNIT}\\s+${CASES}`,
  'giu',
);

/** Primers are called by a number, too: "Federal 210". */
const PRIMER = new RegExp(
  `${word('cci|fed(?:eral)?')}[\\s#.-]*(?:200|205|210|215|250|400|450)(?!\\d)|(?<!\\d)\\d{3}${LETTER}{0,2}\\s+${word('primers?|zünder|slaghoedjies?|slaghoedjes|tennhetter|tändhattar|amorces|fulminantes|inneschi')}`,
  'giu',
);

/** What is published for a heavier bullet that these words name, or what a maximum for the recipe's own leaves to it, where that is less than was loaded. */
export function tooMuchForHeavier(
  words: string,
  loadedGrains: number,
  { recipe, publishedCharges, comparesBullets }: Beside,
): { shown: string; said: Said } | undefined {
  if (comparesBullets || !recipe.powder || !/\d\d/.test(words)) return undefined;
  const heavier = saidOfRounds(words.replace(OF_CASES, ' ').replace(PRIMER, ' ')).flatMap(
    (clause) => heavierBulletIn(clause, recipe) ?? [],
  )[0];
  if (!heavier) return undefined;
  const rounds = { ...recipe, ...heavier.bullet, comparedWith: undefined };
  const { published, similar } = knownCharge(rounds, publishedCharges);
  const said = published ?? (similar?.isClose ? similar : undefined);
  return said && isAboveMaximum(loadedGrains, mostBehind(said)) ? { shown: heavier.shown, said } : undefined;
}

/** So written, a powder that is sold is meant: “S321”, “N 140”. */
const CODE = /^(?:\p{L}{1,4}[.-]?|\p{Lu}\p{L}* )\d{3}/u;

/** Whether words name another powder than the rounds' own, whatever they say of it: one that their owner has, or that is sold. */
export function namesOtherPowder(words: string, beside: Beside, ownPowders: readonly string[] = []): boolean {
  const { recipe, publishedCharges, alsoOwn = [], withoutKnown = (text) => text } = beside;
  if (!recipe.powder || !/\p{L}/u.test(words)) return false;
  const own = [recipe.powder, ...otherPartNamesOf(recipe, 'powder', publishedCharges), ...alsoOwn];
  const rounds = { powders: [...own, ...ownPowders], bulletGrains: recipe.bulletWeightGrains };
  const told = withoutOwnBullet(withoutKnown(withoutLots(withoutDates(words))), beside);
  const said = withoutOtherNumbers(told, rounds);
  return (
    otherPowderIn(said, own, ownPowders) !== undefined ||
    phrasesIn(said, 2).some(
      ({ phrase }) => CODE.test(phrase) && own.every((name) => madeKinship(name, phrase) === 'other'),
    )
  );
}

/** A powder that these words say was loaded, and of which nothing is published here. */
export function unknownPowderIn(
  words: string,
  { recipe, publishedCharges, alsoOwn = [], isOfLoading, withoutKnown = (text) => text }: Beside,
): string | undefined {
  if (!recipe.powder || !/\p{L}/u.test(words)) return undefined;
  const ofCartridge = publishedCharges.filter(isPublishedFor(recipe.rifleId, recipe.cartridge));
  return unknownLoadedIn(withoutKnown(withoutLots(withoutDates(words))), {
    own: [recipe.powder, ...otherPartNamesOf(recipe, 'powder', publishedCharges), ...alsoOwn],
    others: [...new Set(ofCartridge.map(({ powder }) => powder))].filter(Boolean),
    parts: [recipe.bullet, ...partsOf(recipe), ...ofCartridge.map(({ bullet }) => bullet)].map(textOf),
    bulletGrains: recipe.bulletWeightGrains,
    isOfLoading,
  });
}

/** A load names its primer and case, too; a plan's rounds don't. */
const partsOf = ({ primer, brass }: Recipe & Partial<Pick<LoadProfile, 'primer' | 'brass'>>) => [
  primer,
  brass,
];
