import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentRun } from '../records/run-types';
import {
  hadOtherBarrel,
  type KnownOfBarrels,
  type LeftOutResult,
  type OneBarrel,
  ofOneBarrel,
  withoutResults,
} from './one-barrel';
import { hasOtherLot, type KnownOfLots, ofOtherLot } from './one-lot';

/** What tells which results may be counted together. */
export type KnownOfRounds = KnownOfBarrels & KnownOfLots;

type Known = KnownOfRounds & { dispositions?: readonly DevelopmentDisposition[] };

export interface NotCounted extends LeftOutResult {
  why: 'barrel' | 'lot';
}

export interface CountedTogether extends OneBarrel {
  leftOut: readonly NotCounted[];
}

/** The runs for whoever compares or sums up their results: those of one barrel, with powder of one lot. */
export function countedTogether(runs: readonly DevelopmentRun[], known: Known): CountedTogether {
  const ofBarrel = ofOneBarrel(runs, known);
  const otherLot = ofOtherLot(ofBarrel.runs, known);
  const ids = new Set(otherLot.map(({ result }) => result.id));
  return {
    ...ofBarrel,
    runs: ids.size === 0 ? ofBarrel.runs : ofBarrel.runs.map((run) => withoutResults(run, ids)),
    leftOut: [
      ...ofBarrel.leftOut.map((each) => ({ ...each, why: 'barrel' as const })),
      ...otherLot.map((each) => ({ ...each, isCertain: true, why: 'lot' as const })),
    ],
  };
}

/** The results among them that don't count beside the others. Screens ask at every drawing. */
export const notCountedIds = (runs: readonly DevelopmentRun[], known: Known): string[] =>
  hadOtherBarrel(runs, known) || hasOtherLot(runs, known)
    ? countedTogether(runs, known).leftOut.map(({ result }) => result.id)
    : [];
