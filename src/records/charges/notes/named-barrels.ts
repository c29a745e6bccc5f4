import { remembered } from '../../../shared/remembered';
import { isKnownCartridge } from '../../cartridges/cartridge-names';
import { normalizeChambering } from '../../cartridges/chambering';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { isOneBullet } from '../../parts/bullet-names';
import type { RifleProfile } from '../../record-types';
import type { Recipe } from '../known-charge';
import { powderKinship } from '../names/powder-names';
import { partsOf } from '../numbers/bare-numbers';
import { isDecimal, isNumberOfOther } from '../numbers/number-neighbours';
import { UNIT } from '../numbers/weights-in-words';
import { countingFor, isPublishedFor } from '../published/counting-maxima';
import type { PublishedCharge } from '../published/published-charges';

// "PRC: 56, .223: 24.5", at a powder measure: which rifle or cartridge each number is for, and the most that any powder gives there.

export type Barrel = Pick<Recipe, 'rifleId' | 'cartridge'>;
export type NamedBarrel = Barrel & { name: string };
export type NamedRifle = Pick<RifleProfile, 'id' | 'name' | 'caliber'>;

/** What shooters call a cartridge without its number. */
const NICKNAMES: readonly [called: RegExp, cartridge: RegExp][] = [
  [/^(?:swede|swedish|schwede|sweed)$/, /^6\.5x55/],
  [/^creed(?:moor)?$/, /creedmoor/],
  [/^prc$/, /\bprc$/],
  [/^grendel$/, /grendel/],
  [/^(?:blackout|blk)$/, /blackout|\bblk$/],
];

/** Of a name in small letters. */
export const isNickname = (name: string, cartridge: string): boolean =>
  NICKNAMES.some(([called, full]) => called.test(name) && full.test(normalizeChambering(cartridge)));

/** One plan of each cartridge: all loads are read beside them. */
const ofEachCartridge = remembered((publishedCharges: readonly PublishedCharge[]): NamedBarrel[] => [
  ...new Map(
    publishedCharges.map(({ rifleId, cartridge }) => [cartridge, { rifleId, name: '', cartridge }]),
  ).values(),
]);

/** All that somebody here may load for. */
export const barrelsOf = (
  rifles: readonly NamedRifle[],
  publishedCharges: readonly PublishedCharge[],
): NamedBarrel[] =>
  [
    ...rifles.map(({ id, name, caliber }) => ({ rifleId: id, name, cartridge: caliber })),
    ...ofEachCartridge(publishedCharges),
  ].filter(({ cartridge }) => cartridge);

const WORD = /\.?[\p{L}\d]+(?:(?:[.,]|(?<=\d)-)\d+\p{L}*\d*)*/gu;
const MOST_WORDS = 4;

/** "3,08 g" is what a measure throws, and no .308. */
const isWeight = (number: string, after: string): boolean => isDecimal(number) && UNIT_BEHIND.test(after);
const UNIT_BEHIND = new RegExp(`^[\\s-]*${UNIT}`, 'iu');

interface Name {
  from: number;
  to: number;
  /** None of a cartridge for which nobody here loads. */
  barrels: NamedBarrel[];
}

function namesIn(text: string, barrels: readonly NamedBarrel[]): Name[] {
  const words = [...text.matchAll(WORD)].map(({ 0: word, index }) => ({
    from: index,
    to: index + word.length,
  }));
  const names: Name[] = [];
  for (let at = 0; at < words.length; at += 1) {
    const { from } = words[at]!;
    // "7 PRC" is no 6.5 PRC, though "PRC" may be one.
    for (let length = Math.min(MOST_WORDS, words.length - at); length > 0; length -= 1) {
      const { to } = words[at + length - 1]!;
      const phrase = text.slice(from, to);
      if (isWeight(phrase, text.slice(to))) continue;
      const isCount = /^\d+$/.test(phrase) && isNumberOfOther(phrase, text.slice(0, from), text.slice(to));
      const called = isCount ? [] : barrels.filter((barrel) => isCalled(phrase.toLowerCase(), barrel));
      const isOther = called.length === 0 && /\d\D|\D\d/.test(phrase) && isKnownCartridge(phrase);
      if (called.length > 0 || isOther) {
        names.push({ from, to, barrels: called });
        at += length - 1;
        break;
      }
    }
  }
  return names;
}

const isCalled = (phrase: string, { name, cartridge }: NamedBarrel): boolean =>
  (/\d/.test(phrase) && isSameCartridge(phrase, cartridge)) ||
  isNickname(phrase, cartridge) ||
  name.trim().toLowerCase() === phrase;

/** What words say of each barrel that they name, without its name. The names stand before all numbers but a powder's own, or behind them. */
export function saidOfBarrels(
  text: string,
  barrels: readonly NamedBarrel[],
  powders: readonly string[] = [],
): { said: string; named?: readonly NamedBarrel[] }[] {
  const names = /\p{L}|\d{3}/u.test(text) ? namesIn(text, barrels) : [];
  if (names.length === 0) return [{ said: text }];
  const numbersBefore = text.slice(0, names[0]!.from).match(/(?<![\p{L}\d])\d+/gu) ?? [];
  const ofPowders = partsOf(powders.join(' '));
  const isNameFirst = numbersBefore.every((number) => ofPowders.includes(number));
  return names.map(({ from, to, barrels: named }, at) => {
    const begin = at === 0 ? 0 : isNameFirst ? from : names[at - 1]!.to;
    const end = at === names.length - 1 ? text.length : isNameFirst ? names[at + 1]!.from : to;
    return { said: `${text.slice(begin, from)} ${text.slice(to, end)}`, named };
  });
}

/** The most that counts for any rounds of these barrels: what is lower for the same rounds by now takes the place of what was. */
export function greatestFor(
  barrels: readonly Barrel[],
  publishedCharges: readonly PublishedCharge[],
  isMeant: (said: PublishedCharge) => boolean = ({ powder }) => powder !== '',
): PublishedCharge | undefined {
  const counting = barrels.flatMap((barrel) => {
    const ofBarrel = countingFor(barrel, publishedCharges)
      .filter(isPublishedFor(barrel.rifleId, barrel.cartridge))
      .filter(isMeant)
      .sort((a, b) => b.mostGrains - a.mostGrains);
    const isLowered = (said: PublishedCharge) =>
      ofBarrel.some(
        (other) =>
          other.mostGrains < said.mostGrains &&
          isOneBullet(other, said) &&
          powderKinship(other.powder, said.powder) === 'same',
      );
    return ofBarrel.find((said) => !isLowered(said)) ?? [];
  });
  return counting.sort((a, b) => b.mostGrains - a.mostGrains)[0];
}
