import { remembered, rememberedText } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { bareName } from '../../shared/words';
import type { KeptAnswer } from '../../ui/form/fields';
import {
  type Bullet,
  bulletWithWeight,
  isOfOtherLine,
  isOtherWeight,
  mayBothWeigh,
  weightsInName,
} from '../bullet-names';
import { mayBeSameCartridge } from '../case-capacities';
import { partsOf } from './bare-numbers';
import { isSameCharge } from './charge-words';
import { isAboveMaximum, type KnownCharge, otherPartNamesOf, type Recipe } from './known-charge';
import { forHeavier, forLighter, mostBehind, TO_CHARGES } from './left-by-others';
import { grainsOfAmount, maximaIn, type ToldMaximum, tellsOfMaximum } from './lower-maximum';
import { saidOfBarrels } from './named-barrels';
import { hasLettersOf, isNamedItself, partsOfName, powdersNamedIn, saidOfPowders } from './powder-names';
import { powderQuestion, saidOfNames } from './powder-question';
import { namesNothing } from './unknown-names';
import { type SaidOfName, whichPowder } from './which-powder';

// Which maximum that somebody has noted, wherever that is, speaks against a charge.

/** What a maximum is for. */
export interface Rounds extends Bullet {
  powder: string;
  cartridge: string;
}

/** Words that tell a maximum, with what their record says of the rounds. */
export interface NotedMaximum extends Rounds {
  list: string;
  recordId: string;
  /** "the part “Kestrel N 150”". */
  place: string;
  words: string;
  /** Of a value by itself, whose name says that it is the most. */
  amount?: string;
  /** Of a name, the charges that its record has or had. */
  ownCharges?: readonly number[];
  /** All names of each renamed powder that is named there: it holds under any of them. */
  powderNames?: readonly (readonly string[])[];
}

/** For a recipe's powder, or `maybe` for one that only its owner can tell from that. */
type Meant = NotedMaximum & { maybe?: string };

const NO_ANSWERS: readonly string[] = [];

/** Those that may be for a powder: their record's own, or one that they name. */
const maximaOf = remembered((maxima: readonly NotedMaximum[]) => {
  const renamed = [...new Set(maxima.flatMap(({ powderNames = [] }) => powderNames))];
  const powders = [...new Set([...maxima.map((each) => each.powder), ...renamed.flat()])].filter(Boolean);
  const otherNames = (name: string): SaidOfName[] =>
    renamed
      .filter((names) => names.includes(name))
      .flatMap((names) => names.map((each) => ({ name: each, isSame: true })));
  const bare = remembered(({ words }: NotedMaximum) => bareName(words));
  return remembered((answers: readonly string[]) =>
    rememberedText((powder): readonly Meant[] => {
      const known = powders.map((name) => ({
        powder: name,
        saidOfNames: [...otherNames(name), ...saidOfNames({ powder: name }, answers)],
      }));
      const kinOf = whichPowder(powder);
      const kin = new Map(known.map((each) => [each.powder, kinOf(each)]));
      const isKin = (name: string) => ['same', 'alike'].includes(kin.get(name) ?? kinOf({ powder: name }));
      const parts = [powder, ...powders.filter(isKin)].flatMap(partsOfName);
      return maxima.flatMap((noted) => {
        const isOwn = noted.powder !== '' && isKin(noted.powder);
        // Which powder words name isn't soon seen, and most of them can't mean this one.
        if (!isOwn && !parts.some((part) => bare(noted).includes(part))) return [];
        // "Harrier max was 36, N 140 is slower" tells the maximum of one of them.
        const said = saidOfPowders(noted.words, [...powders, powder]).find((each) =>
          tellsOfMaximum(each.said),
        );
        const told = said?.said ?? noted.words;
        const named = powdersNamedIn(told, [...powders, powder], noted.powder).filter(
          (name) => noted.powder === '' || isNamedItself(told, name),
        );
        const called = named.length > 0 ? named.find(isKin) : isOwn && noted.powder;
        const isOpen = called && kin.get(called) === 'alike' && !namesNothing(powder);
        return called ? { ...noted, ...(isOpen && { maybe: called }) } : [];
      });
    }),
  );
});

/** What words say without the cartridge that they name; undefined where that is another one. */
function besideCartridge(words: string, told: string, { rifleId, cartridge }: Recipe): string | undefined {
  const said = saidOfBarrels(words, [{ rifleId, name: '', cartridge }]);
  const named = said.flatMap((each) => each.named ?? []);
  const isNamed = said.some((each) => each.named !== undefined);
  const isOwn = isNamed ? named.length > 0 : !told || !cartridge || mayBeSameCartridge(told, cartridge);
  return isOwn ? said.map((each) => each.said).join(' ') : undefined;
}

const NAME_BEHIND = /^[\s-]*(?:gr\p{L}*[\s-]+)?((?:\p{Lu}[\p{L}\d]*[\s-]*)+)/u;

/** "130 TMK": the bullet that is named beside a maximum. The powder has numbers, too. */
function bulletIn(words: string, own: Recipe): Bullet | undefined {
  const ofPowder = partsOf(own.powder);
  const weights = weightsInName(words).filter(
    (weight) => !ofPowder.includes(String(weight)) && mayBothWeigh(weight, own.bulletWeightGrains),
  );
  const bulletWeightGrains = weights.find((weight) => weight === own.bulletWeightGrains) ?? weights[0];
  if (!bulletWeightGrains) return undefined;
  const behind = words.slice(words.indexOf(String(bulletWeightGrains)) + String(bulletWeightGrains).length);
  return { bullet: behind.match(NAME_BEHIND)?.[1]?.trim() ?? '', bulletWeightGrains };
}

interface Below extends ToldMaximum {
  place: string;
  maybe?: string;
  /** For the load's own bullet. */
  leavesGrains: number;
  because?: string;
}

/** What a noted maximum leaves to a recipe; nothing where it names another bullet or cartridge. */
function leftTo(
  { recipe, publishedCharges }: NonNullable<KnownCharge['of']>,
  grains: number,
  noted: Meant,
): Below[] {
  const { words, amount, place } = noted;
  const others = [recipe.bulletWeightGrains, ...partsOf(recipe.powder).map(Number)];
  const told = amount
    ? [
        {
          shown: words.includes(amount) ? words : `${words} ${amount}`,
          amount,
          grains: grainsOfAmount(amount),
        },
      ]
    : maximaIn(words, grains, others, noted.ownCharges);
  return told.flatMap((each) => {
    const said = besideCartridge(words.replace(each.amount, ' '), noted.cartridge, recipe);
    if (said === undefined) return [];
    const named = bulletIn(said, recipe);
    // What was noted at a load with another one of that weight is asked about, as it is where a plan says so.
    const isOther = (bullet: string) =>
      named && isOfOtherLine(named, { ...recipe, bullet }) && !hasLettersOf(named.bullet, bullet);
    if (isOther(recipe.bullet) && otherPartNamesOf(recipe, 'bullet', publishedCharges).every(isOther))
      return [];
    const bullet = named ?? noted;
    const most = { ...noted, ...bullet, bullet: recipe.bullet, mostGrains: each.grains };
    const isLighter = recipe.bulletWeightGrains < bullet.bulletWeightGrains;
    const left = !isOtherWeight(bullet, recipe)
      ? most
      : isLighter
        ? forLighter(most, recipe)
        : forHeavier(most, recipe, TO_CHARGES);
    const { because } = left as { because?: string };
    return { ...each, place, maybe: noted.maybe, because, leavesGrains: mostBehind(left) };
  });
}

/** What is said of words, and asked until their owner has answered it. */
export interface WordsNotice {
  words: string;
  message: string;
  /** Where the question isn't whether they are right. */
  answers?: readonly KeptAnswer[];
}

/** The same in few words, for paper and labels. */
export const aboveNotedText = (below: WordsNotice | undefined): string =>
  below ? `ABOVE WHAT YOU HAVE NOTED: “${below.words}”` : '';

/** What stands at a charge, or is asked of it, because its owner has noted less as the most: the lowest of all. */
export function notedBelow(
  grains: number,
  {
    maxima = [],
    ownIds = [],
    loadId,
    of,
    answers = NO_ANSWERS,
  }: Pick<KnownCharge, 'maxima' | 'ownIds' | 'loadId' | 'of' | 'answers'>,
): WordsNotice | undefined {
  if (!of || grains <= 0 || maxima.length === 0) return undefined;
  const { recipe } = of;
  const own = textOf(recipe.powder);
  // Where a load names no powder, its notes tell of whatever its rounds have.
  const ofLoad = maxima.filter(({ recordId, powder }) => recordId === loadId && powder === '');
  const [lowest] = [...maximaOf(maxima)(answers)(own), ...ofLoad]
    .flatMap((noted) => (ownIds.includes(noted.recordId) ? [] : leftTo(of, grains, noted)))
    .filter(({ leavesGrains }) => isAboveMaximum(grains, leavesGrains))
    .sort((a, b) => a.leavesGrains - b.leavesGrains);
  if (!lowest) return undefined;
  const { shown, place, because, maybe } = lowest;
  if (maybe) {
    const { message, answers } = powderQuestion(own, [maybe]);
    return { words: shown, message: `“${shown}” is noted at ${place}. ${message}`, answers };
  }
  const begin = `“${shown}” is noted at ${place}.${because ? ` ${because}` : ''} Is `;
  const rounds = [bulletWithWeight(recipe), recipe.cartridge].filter(Boolean).join(' in ');
  const end = ` right${rounds && ` for ${rounds}`}?`;
  // Whoever stands by a charge stands by less.
  const isAnswered = answers.some((answer) => {
    const from = answer.indexOf(begin);
    if (from < 0 || !answer.endsWith(end)) return false;
    const said = grainsOfAmount(answer.slice(from + begin.length, -end.length));
    return grains <= said || isSameCharge(grains, said);
  });
  return isAnswered ? undefined : { words: shown, message: `${begin}${weighed(grains)}${end}` };
}
