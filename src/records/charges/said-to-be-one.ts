import { textOf } from '../../shared/stored-values';
import type { KeptAnswer } from '../../ui/form/fields';
import { isAmong } from '../parts/part-names';
import { isAboveMaximum, type KnownCharge, type Recipe } from './known-charge';
import { powderInPlan, saidWords } from './maximum-in-words';
import { saidToBeBullet } from './names/bullet-question';
import { isSold } from './names/made-powders';
import { isOneName } from './names/powder-names';
import { asSamePowder, saidToBePowder } from './names/powder-question';
import { whichPowder } from './names/which-powder';
import { isPublishedFor } from './published/counting-maxima';
import { lowest, tellsOfBullet } from './published/left-by-others';
import { answersLookedUp } from './published/looked-up';
import { otherLinesOfBook } from './published/other-lines';
import type { PublishedCharge } from './published/published-charges';
import { lineOf } from './published/statement-of';

export interface SaidOfTwoNames {
  message: string;
  /** Takes it back. */
  answer: KeptAnswer;
}

/**
 * Why a charge is held to the maximum of another name, where that is its owner's own answer: a thumb may have slipped, and nothing else would
 * show it. It may have been given in several places, and is told once.
 */
export function saidToBeOne({ published, of, answers = [] }: KnownCharge): SaidOfTwoNames[] {
  if (!published || !of) return [];
  const { names = [], enteredFor } = published;
  const othersOf = (part: 'powder' | 'bullet') =>
    [published[part], ...names, enteredFor?.part === part ? enteredFor.name : []]
      .flat()
      .filter((name) => !isAmong([textOf(of.recipe[part])], name));
  const [powder = '', ...powders] = othersOf('powder');
  const said = [
    { part: 'powder' as const, said: saidToBePowder(of.recipe.powder, { powder, names: powders }, answers) },
    { part: 'bullet' as const, said: saidToBeBullet(of.recipe, othersOf('bullet'), answers) },
  ].flatMap(({ part, said }) =>
    said.map(({ names: [name, other], keeps }) => ({ part, name, other, keeps })),
  );
  const all = [...saidOfLines(published, of.recipe), ...said];
  const isOfBoth = (one: (typeof all)[number], other: (typeof all)[number]) =>
    one.part === other.part &&
    [one.name, one.other].every((name) => isAmong([other.name, other.other], name));
  // What was entered under the other name was looked up for that.
  const lookedUpFor = ({ part, ...names }: (typeof all)[number]) => {
    const now = textOf(of.recipe[part]);
    const entered = isAmong([names.name], now) ? names.other : names.name;
    return answersLookedUp([lineOf(published)], [entered, now], part)[1]!.keeps;
  };
  return all
    .filter((each, at) => !all.slice(0, at).some((before) => isOfBoth(before, each)))
    .map((each) => ({
      message: `You said that ${each.name} is ${each.other}.`,
      answer: {
        label: `THEY ARE TWO ${each.part.toUpperCase()}S`,
        keeps: [
          ...all.filter((other) => isOfBoth(other, each)).flatMap(({ keeps }) => keeps),
          ...lookedUpFor(each),
        ],
      },
    }));
}

const withoutAnswers = ({ saidOfNames: _, ...line }: PublishedCharge): Omit<PublishedCharge, 'saidOfNames'> =>
  line;

/**
 * Which lower maximum would hold for so much of a powder, had its owner not said that it is another one. "The blue one" may be another tin since, and
 * nobody knows but whoever reads that.
 */
export function saidToBeOther(grains: number, { of, similar }: KnownCharge): SaidOfTwoNames[] {
  const name = textOf(of?.recipe.powder);
  if (!of || similar?.isCalledAnother || isSold(name)) return [];
  const isSaid = ({ saidOfNames = [] }: PublishedCharge) =>
    saidOfNames.some((said) => !said.isSame && isOneName(said.name, name));
  const { rifleId, cartridge } = of.recipe;
  // Where the two are known as two without that answer, nobody has to read it.
  const isOther = otherLinesOfBook(of.publishedCharges, whichPowder(name));
  const less = lowest(
    of.publishedCharges.filter(
      (said) =>
        isAboveMaximum(grains, said.mostGrains) &&
        isSaid(said) &&
        !isOther(withoutAnswers(said)) &&
        isPublishedFor(rifleId, cartridge)(said) &&
        tellsOfBullet(said, of.recipe),
    ),
  );
  if (!less) return [];
  const other = powderInPlan(less);
  const message = `You said that ${name} is another powder than ${other}. ${saidWords(less)}`;
  return [{ message, answer: asSamePowder(name, other) }];
}

/** The same of a maximum that was entered under a name which its owner has said to mean one with what the rounds have. */
function saidOfLines(published: PublishedCharge, recipe: Recipe) {
  const { asEntered, alsoLookedUpFor = [] } = published;
  return (['cartridge', 'powder', 'bullet'] as const).flatMap((part) => {
    const [entered, now] = [textOf(asEntered?.[part]), textOf(recipe[part])];
    if (!isAmong(alsoLookedUpFor, now) || isAmong([entered], now)) return [];
    return { part, name: now, other: entered, keeps: [] };
  });
}
