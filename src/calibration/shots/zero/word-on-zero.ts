import type { LocalData } from '../../../document/local-data';
import { justBefore, nowIso } from '../../../shared/times';
import { timeOfNextEntry } from '../../ledger/ledger-time';
import type { ShotResult } from '../../ledger/shot-results';
import { asKnownNow } from '../flight-ledger';
import { roundOf } from '../learned/same-round';
import { sightingOf, type ZeroedPair } from '../scope/sighting';
import type { HitAtZero } from './found-at-zero';
import { missAtZeroOf, type ZeroOfLoad, zeroOfLoad } from './zero-of-load';
import {
  knownShotsOf,
  toldZeroings,
  withNewWord,
  withoutWord,
  withWordSince,
  withZeroing,
  type Zeroing,
} from './zeroing';

interface WordInput {
  since?: string;
  saidBy?: string;
}

/**
 * Keeps the owner's word that a solution's load hits at the zero; `isNew`: the scope was zeroed with it, by the clicks that the
 * last miss asked for, and `since` then, where that wasn't now (`askZeroedSince`).
 */
export function withWordOnZero(
  document: LocalData,
  solution: ZeroedPair,
  isNew: boolean,
  { since, saidBy = isNew ? missAtZeroOf(document, solution)?.observation.id : undefined }: WordInput = {},
): LocalData {
  const { rifleId, loadId } = solution;
  const load = document.loads.find(({ id }) => id === loadId);
  const sighting = sightingOf(document, solution);
  const said = {
    ...sighting,
    rifleId,
    loadId,
    round: load && roundOf(load),
    at: since ?? timeOfNextEntry({ ...document, zeroings: toldZeroings(document) }),
    saidAt: nowIso(),
    isNew,
    ...(saidBy && { saidBy }),
    knownShots: knownShotsOf(asKnownNow(document, document.calibration), { ...sighting, rifleId }),
  };
  return { ...document, zeroings: withNewWord(document.zeroings, said) };
}

/** Keeps the owner's word that the scope wasn't zeroed since its load last missed at the zero, or another one has shown that it was knocked. */
export function withMissStanding(document: LocalData, solution: ZeroedPair): LocalData {
  const zero = zeroOfLoad(document, solution);
  const result = zero?.state === 'misses' ? zero.result : knockOf(zero);
  if (!result) return document;
  const { rifleId, inputs } = solution;
  const said: Zeroing = {
    rifleId,
    loadId: '',
    zeroDistanceM: inputs.zeroDistanceM,
    at: timeOfNextEntry(document),
    isNew: false,
    stillMisses: 'shot' in result ? result.observation.id : result.loadId,
  };
  return { ...document, zeroings: withZeroing(document.zeroings, said) };
}

/** The result at the zero by which the scope may have been knocked, whichever load it was shot with. */
export const knockOf = (zero: ZeroOfLoad | null): ShotResult | undefined =>
  zero?.state === 'unknown' && zero.turn?.isKnocked && !zero.turn.isFarther ? zero.turn.result : undefined;

/** The owner's word that a load hits at the zero; undefined where a shot says so. */
export const wordOfHit = (
  { zeroings }: Pick<LocalData, 'zeroings'>,
  { rifleId, loadId }: ZeroedPair,
  hit: HitAtZero | undefined,
): Zeroing | undefined =>
  zeroings.find((said) => said.rifleId === rifleId && said.loadId === loadId && said.at === hit?.at);

/** The one that a solution's load is taken to hit by. */
export function wordOnZero(document: LocalData, solution: ZeroedPair): Zeroing | undefined {
  const zero = zeroOfLoad(document, solution);
  return zero?.state === 'hits' ? wordOfHit(document, solution, zero) : undefined;
}

export const withWordTakenBack = (document: LocalData, wrong: Zeroing): LocalData => ({
  ...document,
  zeroings: withoutWord(document.zeroings, wrong, timeOfNextEntry(document)),
});

/** With the word that the scope was zeroed before a shot which was fired then. */
export const withWordBefore = (document: LocalData, word: Zeroing, usedAt: string): LocalData => ({
  ...document,
  zeroings: withWordSince(document.zeroings, word, justBefore(usedAt), timeOfNextEntry(document)),
});
