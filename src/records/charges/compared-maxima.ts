import { textOf } from '../../shared/stored-values';
import type { Published, Recipe } from './known-charge';
import { namesNothing } from './names/which-powder';
import { statementOf } from './published/statement-of';

// A load remembers which maxima its charge was compared with, and how much it had then.

export const comparisonKey = ({ powderChargeGrains: grains }: Recipe, said: Published): string =>
  `${grains} ${statementOf(said)}`;

export const comparisonsOf = ({ comparedWith, powder }: Recipe): string[] =>
  namesNothing(textOf(powder)) ? [] : textOf(comparedWith).split('\n').filter(Boolean);

/** Whether so much, or more, was compared with this maximum when the load had it. */
export const isComparedAtLoad = (grains: number, load: Recipe, said: Published): boolean =>
  comparisonsOf(load).some((key) => {
    const compared = Number.parseFloat(key);
    return compared >= grains && key === comparisonKey({ ...load, powderChargeGrains: compared }, said);
  });

/** By which a load remembers that its charge was compared with this maximum, too. */
export const comparedAlsoWith = (load: Recipe, said: Published): string =>
  [
    ...comparisonsOf(load).filter((key) => key.startsWith(`${load.powderChargeGrains} `)),
    comparisonKey(load, said),
  ].join('\n');
