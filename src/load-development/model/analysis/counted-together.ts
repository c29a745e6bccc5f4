/*
 * Splits the results of some runs into those that may stand beside each other and those left out,
 * with the reason. Charge or powder is sorted out first, then the barrel, then the lot. Each pass
 * works on the runs that the one before handed on, so a result already taken out for its charge
 * has no say in which barrel counts. Callers that need no more than the ids ask through a cheaper
 * check first.
 */
import { countedRuns } from '../evidence/taken-back';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentRun } from '../records/run-types';
import { isAnyHeldOtherwise } from '../runs/held-charge';
import {
  hadOtherBarrel,
  type KnownOfBarrels,
  type LeftOutResult,
  type OneBarrel,
  ofOneBarrel,
  withoutResults,
} from './one-barrel';
import { hasOtherLot, type KnownOfLots, ofOtherLot } from './one-lot';
import { ofOtherCharge } from './other-charge';

/** What tells which results may be counted together. */
export type KnownOfRounds = KnownOfBarrels & KnownOfLots;

type Known = KnownOfRounds & { dispositions?: readonly DevelopmentDisposition[] };

export interface NotCounted extends LeftOutResult {
  why: 'powder' | 'charge' | 'barrel' | 'lot';
}

export interface CountedTogether extends OneBarrel {
  leftOut: readonly NotCounted[];
}

const isHeldOtherwise = (runs: readonly DevelopmentRun[]): boolean =>
  runs.some(({ results }) => isAnyHeldOtherwise(results));

function withoutThese(
  runs: readonly DevelopmentRun[],
  left: readonly Pick<LeftOutResult, 'result'>[],
): readonly DevelopmentRun[] {
  // With nothing to take out, the caller gets the very same array back, not a copy.
  const ids = new Set(left.map(({ result }) => result.id));
  return ids.size === 0 ? runs : runs.map((run) => withoutResults(run, ids));
}

/** The runs for whoever compares or sums up their results: those of one barrel, with the planned charges of one lot. */
export function countedTogether(runs: readonly DevelopmentRun[], known: Known): CountedTogether {
  // The dispositions narrow down what is looked at for another charge, no more: the results found
  // are then taken out of the runs as they were given.
  const otherCharge = isHeldOtherwise(runs)
    ? ofOtherCharge(countedRuns(runs, known.dispositions ?? []), known)
    : [];
  const ofBarrel = ofOneBarrel(withoutThese(runs, otherCharge), known);
  const otherLot = ofOtherLot(ofBarrel.runs, known);
  // The later members replace those of the barrel pass, whose own list holds no charges or lots.
  // Its entries keep their own certainty, while the other two kinds are set as certain.
  return {
    ...ofBarrel,
    runs: withoutThese(ofBarrel.runs, otherLot),
    leftOut: [
      ...otherCharge.map(({ held, ...each }) => ({
        ...each,
        isCertain: true,
        why: held.isOtherPowder ? ('powder' as const) : ('charge' as const),
      })),
      ...ofBarrel.leftOut.map((each) => ({ ...each, why: 'barrel' as const })),
      ...otherLot.map((each) => ({ ...each, isCertain: true, why: 'lot' as const })),
    ],
  };
}

/** The results among them that don't count beside the others. Screens ask at every drawing. */
export const notCountedIds = (runs: readonly DevelopmentRun[], known: Known): string[] =>
  isHeldOtherwise(runs) || hadOtherBarrel(runs, known) || hasOtherLot(runs, known)
    ? countedTogether(runs, known).leftOut.map(({ result }) => result.id)
    : [];
