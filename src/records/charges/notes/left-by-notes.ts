import { remembered, rememberedText } from '../../../shared/remembered';
import { weighed } from '../../../shared/units';
import { bareName } from '../../../shared/words';
import { mayBeSameCartridge } from '../../cartridges/case-capacities';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { type Bullet, isOtherWeight } from '../../parts/bullet-names';
import type { KnownCharge, Recipe } from '../known-charge';
import { isNamedItself, partsOfName, powdersNamedIn, saidOfPowders } from '../names/powder-names';
import { saidOfNames } from '../names/powder-question';
import { namesNothing } from '../names/unknown-names';
import { type SaidOfName, whichPowder } from '../names/which-powder';
import { partsOf } from '../numbers/bare-numbers';
import { asWritten } from '../numbers/spelled-numbers';
import { forHeavier, forLighter, lowest, mostBehind, TO_CHARGES } from '../published/left-by-others';
import { bulletIn } from './labelled-bullet';
import { grainsOfAmount, isNearMaximum, maximaIn, plainWords, type ToldMaximum } from './lower-maximum';
import { saidOfBarrels } from './named-barrels';
import { labelsAt, perhapsMaximaIn, withoutAside } from './perhaps-maximum';

// What a noted maximum leaves to certain rounds: it may be for another powder, bullet or cartridge, and says so in its owner’s words.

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
  /** Said of a rifle or bullet, and of no powder: it may hold for any. */
  isForAny?: boolean;
  /** At a powder, the cartridge of all loads that have it. */
  loadedFor?: string;
  /** Numbers of which no word says that one is the most: whoever loads more than any is asked once. */
  amounts?: readonly string[];
  /** Until when it stood there, or for what, where its record has other words or rounds by now: see `formerMaxima`. */
  formerly?: string;
  /** Its words are gone: whoever loads more is asked once whether it still holds. */
  isWrittenOver?: boolean;
  /**
   * In which words and for what it was written, where its record has another powder or cartridge by `now`: its owner is asked once
   * whether it holds for that, too.
   */
  writtenFor?: { words: string; rounds: string; now: string; holds?: boolean };
  /** All names of each renamed powder that is named there: it holds under any of them. */
  powderNames?: readonly (readonly string[])[];
}

/** For a recipe's powder, or `maybe` for one that only its owner can tell from that. */
export type Meant = NotedMaximum & {
  maybe?: string;
  /** Their owner calls the two different powders: it holds until the recipe’s has a maximum of its own. */
  isApart?: boolean;
  /** What the words say of that one, where they name others, too. */
  said?: string;
};

/** The powders that all noted maxima are for or may name, and the names of each renamed one. As text, by which one list is known again. */
const powdersOf = remembered((maxima: readonly NotedMaximum[]): string => {
  const renamed = [...new Set(maxima.flatMap(({ powderNames = [] }) => powderNames))];
  const powders = [...new Set([...maxima.map((each) => each.powder), ...renamed.flat()])]
    .filter(Boolean)
    .sort();
  return JSON.stringify({ powders, renamed });
});

/**
 * Gives what a noted maximum says of a powder: its record's own, or one that its words name. Whoever notes another one changes nothing of
 * that, as long as it names no new powder, and neither does an answer that is about no powder's name.
 */
const saidOfPowder = rememberedText((known) => {
  const { powders, renamed }: Record<'powders', string[]> & Record<'renamed', string[][]> = JSON.parse(known);
  const otherNames = (name: string): SaidOfName[] =>
    renamed
      .filter((names) => names.includes(name))
      .flatMap((names) => names.map((each) => ({ name: each, isSame: true })));
  const besideNames = rememberedText((told) => {
    const saidOf: Record<string, SaidOfName[]> = JSON.parse(told);
    return rememberedText((powder) => {
      const kinOf = whichPowder(powder);
      const kin = new Map(
        powders.map((name) => {
          const said = [...otherNames(name), ...saidOf[name]!];
          return [name, kinOf({ powder: name, saidOfNames: said })];
        }),
      );
      const isKin = (name: string) =>
        ['same', 'alike', 'apart'].includes(kin.get(name) ?? kinOf({ powder: name }));
      const parts = [powder, ...powders.filter(isKin)].flatMap(partsOfName);
      return remembered((noted: NotedMaximum): readonly Meant[] => {
        const isOwn = noted.powder !== '' && isKin(noted.powder);
        const bare = bareName(noted.words);
        // Which powder words name isn't soon seen, and most of them can't mean this one.
        if (!isOwn && !parts.some((part) => bare.includes(part))) return [];
        const named = powdersNamedIn(noted.words, [...powders, powder], noted.powder).filter(
          (name) => noted.powder === '' || isNamedItself(noted.words, name),
        );
        // "Harrier max 36, N 140 38" tells one of each. What "N 140 from Bob. Max 38" tells at a load with Harrier may be of either.
        return saidOfPowders(noted.words, named, isOwn).flatMap((each) => {
          const called = each.named.length > 0 ? each.named.find(isKin) : isOwn && noted.powder;
          if (!called) return [];
          const isOpen = kin.get(called) === 'alike' && !namesNothing(powder);
          const isApart = kin.get(called) === 'apart';
          const isFor = { ...(isOpen && { maybe: called }), ...(isApart && { isApart }) };
          return { ...noted, isForAny: false, said: each.said, ...isFor };
        });
      });
    });
  });
  return remembered((answers: readonly string[]) =>
    besideNames(
      JSON.stringify(
        Object.fromEntries(powders.map((name) => [name, saidOfNames({ powder: name }, answers)])),
      ),
    ),
  );
});

/** The noted maxima that are for a powder, or may be, each with what it says of that. */
export const notedOfPowder = (
  maxima: readonly NotedMaximum[],
  powder: string,
  answers: readonly string[],
): readonly Meant[] => maxima.flatMap(saidOfPowder(powdersOf(maxima))(answers)(powder));

/** Each label is read for all charges that the rounds of a cartridge may have. */
const saidOfCartridge = rememberedText((cartridge) =>
  rememberedText((label) => saidOfBarrels(label, [{ rifleId: '', name: '', cartridge }])),
);

/** What labels say without the cartridge that the first of them names; undefined where that is another one. */
function besideCartridge(
  labels: readonly string[],
  told: string,
  { cartridge }: Recipe,
): string[] | undefined {
  const said = labels.map(saidOfCartridge(cartridge));
  const named = said.find((each) => each.some((barrel) => barrel.named !== undefined));
  const isOwn = named
    ? named.some((barrel) => barrel.named?.length)
    : !told || !cartridge || mayBeSameCartridge(told, cartridge);
  return isOwn ? said.map((each) => each.map((barrel) => barrel.said).join(' ')) : undefined;
}

/** What a noted maximum leaves to certain rounds. */
export interface Below extends ToldMaximum {
  noted: Meant;
  /** For the load's own bullet. */
  leavesGrains: number;
  because?: string;
  /** It names the weight of the load's bullet. */
  isForOwn: boolean;
  /** All that the note may mean by the most for these rounds, as far as only its owner knows which it is. */
  among?: readonly Below[];
}

const SWAPPED = 3;

const isOfOwnRounds = (noted: Meant, recipe: Recipe): boolean =>
  noted.cartridge !== '' &&
  noted.bulletWeightGrains > 0 &&
  isSameCartridge(noted.cartridge, recipe.cartridge) &&
  !isOtherWeight(noted, recipe);

/** All numbers of a note that may be the most for so much of a recipe's powder. */
function toldBeside(recipe: Recipe, grains: number | undefined, noted: Meant): ToldMaximum[] {
  const { words, amount, amounts } = noted;
  const others = [recipe.bulletWeightGrains, ...partsOf(recipe.powder).map(Number)];
  // Digits are swapped: 63.5 gr beside a maximum of 36.5 gr is no other cartridge's.
  const isForCartridge = noted.loadedFor ? isSameCartridge(noted.loadedFor, recipe.cartridge) : false;
  const within = isForCartridge || isOfOwnRounds(noted, recipe) ? SWAPPED : undefined;
  return amount
    ? [
        {
          shown: words.includes(amount) ? words : `${words} ${amount}`,
          amount,
          grains: grainsOfAmount(amount),
        },
      ]
    : amounts
      ? amounts
          .map((each) => ({ shown: words, amount: each, grains: grainsOfAmount(each) }))
          .filter((each) => isNearMaximum(each, grains, others))
      : noted.ownCharges
        ? maximaIn(words, grains, others, { ownCharges: noted.ownCharges, within })
        : perhapsMaximaIn(words, grains, others, within);
}

/** What these leave to the recipe; nothing where they are told of another bullet or cartridge. */
function leftBy(told: readonly ToldMaximum[], recipe: Recipe, noted: Meant): Below[] {
  const { words, amount, amounts, said: saidOfPowder = words } = noted;
  const saidOfOwn = amounts ? saidOfPowder : plainWords(saidOfPowder);
  const ofPowder = amount ? told : told.filter((each) => saidOfOwn.includes(each.amount));
  const labelled = ofPowder.flatMap((each) =>
    labelsAt(each, words, told).map((labels) => ({ each, labels })),
  );
  const left = labelled.flatMap(({ each, labels }) => {
    const said = besideCartridge(labels.map(withoutAside), noted.cartridge, recipe);
    if (said === undefined) return [];
    const bulletAmong = (all: readonly string[]) =>
      all.map((label) => bulletIn(label, recipe)).find((bullet) => bullet);
    const named = bulletAmong(said);
    const leftBehind = ({ bulletWeightGrains }: Pick<Bullet, 'bulletWeightGrains'>) => {
      // Another one of that weight hardly takes more.
      const most = { ...noted, bullet: recipe.bullet, bulletWeightGrains, mostGrains: each.grains };
      if (!isOtherWeight(most, recipe)) return most;
      return recipe.bulletWeightGrains < bulletWeightGrains
        ? forLighter(most, recipe)
        : forHeavier(most, recipe, TO_CHARGES);
    };
    // What may be a page or a lot takes nothing away from a maximum.
    const bullets = named?.isSure ? [named] : [noted, bulletAmong(labels) ?? []].flat();
    const ofOwn = lowest(bullets.map(leftBehind))!;
    const { because } = ofOwn as { because?: string };
    const isForOwn = named?.isSure === true && !isOtherWeight(ofOwn, recipe);
    const shown = asWritten(each.shown, words);
    const leavesGrains = mostBehind(ofOwn);
    // What was only reckoned stands in no book: it is told out of what.
    const from =
      leavesGrains === each.grains
        ? ''
        : `${weighed(each.grains)} is the most behind ${ofOwn.bulletWeightGrains} gr. `;
    const told = { ...each, noted, shown, because: because && from + because, leavesGrains, isForOwn };
    return { ...told, isSure: named?.isSure };
  });
  // What stands at a load is for its rounds, whatever else is named there, unless another number is.
  if (
    isOfOwnRounds(noted, recipe) &&
    !left.some(
      ({ grains: most, leavesGrains, isSure }) => leavesGrains === most || (isSure && leavesGrains < most),
    )
  ) {
    return ofPowder.map((each) => ({
      ...{ ...each, noted, shown: asWritten(each.shown, words) },
      ...{ leavesGrains: each.grains, isForOwn: true },
    }));
  }
  // Where one is given for the very weight, those for others say nothing.
  return left.some(({ isForOwn }) => isForOwn) ? left.filter(({ because }) => !because) : left;
}

/** A load's charge, name and notes are held to the same maxima, also once another one was noted. */
const leftToAny = rememberedText((told) => {
  const recipe: Recipe = JSON.parse(told);
  return remembered((noted: Meant) => {
    // Most charges have the same numbers beside them.
    const left = rememberedText((all): readonly Below[] => leftBy(JSON.parse(all), recipe, noted));
    return rememberedText((grains) =>
      left(JSON.stringify(toldBeside(recipe, Number(grains) || undefined, noted))),
    );
  });
});

/** What a noted maximum leaves to these rounds beside so much powder, whichever record they are read of. */
export function leftToRounds({ recipe }: NonNullable<KnownCharge['of']>, grains: number) {
  const { rifleId, cartridge, powder, bullet, bulletWeightGrains } = recipe;
  const left = leftToAny(JSON.stringify({ rifleId, cartridge, powder, bullet, bulletWeightGrains }));
  return (noted: Meant): readonly Below[] => left(noted)(String(grains));
}
