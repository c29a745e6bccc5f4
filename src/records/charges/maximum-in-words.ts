import { weighed } from '../../shared/units';
import { capitalized, listed } from '../../shared/words';
import { bulletWithWeight } from '../parts/bullet-names';
import type { Published, Said } from './known-charge';
import type { KnownPowder } from './names/which-powder';

// How a maximum is told: who gives it, for what, and for which rifles.

/** Who gives a maximum. A load from elsewhere doesn't always say what its plan is called. */
export function sayerOf({ plan, loadId, revisionId, isOfBook }: Published): string {
  if (isOfBook) return loadId ? 'the book of whoever sent a load' : 'your book';
  if (!plan) return 'a load’s development plan';
  const origin = loadId ? ' that came with a load' : revisionId ? ' on another phone' : '';
  return `the plan “${plan}”${origin}`;
}

/** Under which name a plan has the powder of its maximum: that may have been looked up by another one. */
export const powderInPlan = ({ powder, names = [] }: Pick<Published, 'powder' | 'names'>): string =>
  names.includes(powder) ? names[0]! : powder;

/** The same with what else is known of that powder's names. */
export const powderByNow = (said: Pick<Published, 'names' | 'powder'> & KnownPowder): KnownPowder => ({
  ...said,
  powder: powderInPlan(said),
});

/** Whoever looks for it in their book under the powder's own name finds another one. */
export const enteredUnder = ({ enteredFor }: Pick<Published, 'enteredFor'>): string =>
  enteredFor ? `It was entered for “${enteredFor.name}”.` : '';

/** Behind what a maximum is for: where its line gives rifles two numbers, both may be right. */
export const forWhichRifles = ({ onlyFor, moreFor = [] }: Pick<Published, 'onlyFor' | 'moreFor'>): string => {
  if (onlyFor) return `, for “${onlyFor}” alone`;
  return moreFor.length > 0 ? `, for all rifles but ${listed(moreFor.map((rifle) => `“${rifle}”`))}` : '';
};

/** "N140 behind 168 gr Match in .308 Win" */
export const roundsOf = (said: Published, cartridge: string | undefined = said.cartridge): string =>
  `${powderInPlan(said) || 'its powder'} behind ${bulletWithWeight(said)}${cartridge ? ` in ${cartridge}` : ''}`;

export const saidWords = (said: Said): string => {
  const { mostGrains, otherCartridge } = said;
  const because = said.because ?? enteredUnder(said);
  return `${capitalized(sayerOf(said))} gives ${weighed(mostGrains)} as the most for ${roundsOf(said, otherCartridge ?? '')}${forWhichRifles(said)}.${because ? ` ${because}` : ''}`;
};

/** The same of a bullet that has nothing but its weight in common with the own one. */
export const besideNickname = (said: Published): string =>
  `${saidWords(said)} If both names mean one bullet, load no more than that.`;
