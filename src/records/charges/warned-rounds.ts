import { createStore } from 'zustand/vanilla';
import type { DocumentChange } from '../../document/document-store';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { nowAfter, nowIso } from '../../shared/times';
import { weighed } from '../../shared/units';
import { chargeCautions } from '../load-cautions';
import type { LoadProfile } from '../record-types';
import { maximumNotice } from './charge-doubts';
import type { Recipe } from './known-charge';
import { knownOfStored } from './load-notices';
import { publishedIn } from './published/published-charges';

/** Rounds that somebody may fire, or a load that they may load by. */
export interface HeldRounds {
  /** Of their record. */
  id: string;
  /** "The batch “K-20”: 44.5 gr" */
  line: string;
  grains: number;
  /** What they are held to, by the names that their parts have now. */
  recipe: Recipe;
  /** The most that is published for them, as far as anybody has said so. */
  mostGrains?: number;
  /** Whether something speaks against their charge, or is asked about it. */
  isWarnedOf: boolean;
  /** Calls the powder of these rounds so, and nothing else. */
  withPowder?(powder: string): DocumentChange;
}

/** What a subject tells of the rounds that it keeps. */
export interface RoundsKept {
  /** All that hold more than is published, and null for each that doesn't: the record of years is long. */
  above(document: LocalData): Iterable<HeldRounds | null>;
  /** One of them, whatever it holds; undefined once nobody can fire or load it any more. */
  now(id: string, document: LocalData): HeldRounds | undefined;
  open(id: string): void;
  /** Keeps that these have that powder, where no change of the document does. */
  savePowder?(ids: readonly string[], powder: string): void;
}

/** Of the subjects that keep rounds, beside the loads. */
export type WarnedRounds = Record<'batches' | 'runs', RoundsKept>;

export const NO_ROUNDS: RoundsKept = { above: () => [], now: () => undefined, open() {} };

/** A maximum belongs to rounds of several subjects: each tells here of its own. */
export const createWarnedRounds = () =>
  createStore<WarnedRounds>(() => ({ batches: NO_ROUNDS, runs: NO_ROUNDS }));

const publishedFor = (load: LoadProfile, { publishedCharges }: LocalData) =>
  knownOfStored(load, publishedCharges);

const heldByLoad = (load: LoadProfile, document: LocalData): HeldRounds => ({
  id: load.id,
  line: `The load “${load.name}”: ${weighed(load.powderChargeGrains)}`,
  grains: load.powderChargeGrains,
  recipe: load,
  mostGrains: publishedFor(load, document).published?.mostGrains,
  isWarnedOf: chargeCautions(document, load).length > 0,
  withPowder: (powder) => withPowderOfLoad(load.id, powder),
});

/** It always was that one: only its record said otherwise. */
const withPowderOfLoad =
  (id: string, powder: string): DocumentChange =>
  (document) => ({
    ...document,
    loads: document.loads.map((load) =>
      load.id === id
        ? { ...load, powder, recipeCorrectedAt: nowIso(), updatedAt: nowAfter(load.updatedAt) }
        : load,
    ),
  });

export const LOADS: Omit<RoundsKept, 'open'> = {
  *above(document) {
    for (const load of document.loads) {
      const isAbove =
        isPersonalItemVisible(load) &&
        maximumNotice(load.powderChargeGrains, publishedFor(load, document)) !== '';
      yield isAbove ? heldByLoad(load, document) : null;
    }
  },
  now(id, document) {
    const load = document.loads.find((each) => each.id === id);
    return load && isPersonalItemVisible(load) ? heldByLoad(load, document) : undefined;
  },
};

/** The same, all at once. */
export const allAbove = ({ above }: Pick<RoundsKept, 'above'>, document: LocalData): HeldRounds[] =>
  [...above(document)].filter((held) => held !== null);

export type Kept = Record<keyof WarnedRounds, Pick<RoundsKept, 'above'>>;

/** The rounds that hold too much in one document, and not in another one. */
const onlyAboveIn = (document: LocalData, other: LocalData, { batches, runs }: Kept): HeldRounds[] =>
  [LOADS, batches, runs].flatMap((kept) => {
    // What is told of them may be another thing by then.
    const there = new Set(allAbove(kept, other).map(({ id }) => id));
    return allAbove(kept, document).filter(({ id }) => !there.has(id));
  });

/** A document after a change, with what is published then. */
export function publishedAfter(change: DocumentChange, document: LocalData): LocalData {
  const changed = change(document);
  return { ...changed, publishedCharges: publishedIn(changed.publishedCharges, changed) };
}

/** Of what nobody is warned any more once this has changed what is published. */
export const unwarnedBy = (change: DocumentChange, document: LocalData, kept: Kept): string[] =>
  onlyAboveIn(document, publishedAfter(change, document), kept).map(({ line }) => line);

/** What a question about a maximum says of them. */
export const noLongerWarned = (
  lines: readonly string[],
  said = 'These hold more, and nobody would be warned of them any more:',
): string[] => (lines.length > 0 ? [said, ...lines.map((line) => `• ${line}`)] : []);

/** Of what somebody is warned only then. */
export const warnedAnewBy = (change: DocumentChange, document: LocalData, kept: Kept): HeldRounds[] =>
  onlyAboveIn(publishedAfter(change, document), document, kept);
