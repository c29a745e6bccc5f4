import { createStore } from 'zustand/vanilla';
import type { LocalData } from '../document/local-data';
import { namesOf, renamedParts } from '../records/parts/part-names';
import { grouped } from '../shared/grouped';
import { remembered, rememberedBeside } from '../shared/remembered';
import { hasWords, searchable, searchedWords } from '../shared/search';
import { counted, listed } from '../shared/words';
import { foundBy } from './view-model';

/** A box of rounds that has no record in the cabinet. */
export interface OtherBox {
  /** What stands on it: "Summer KXYZ-P2". */
  code: string;
  runId: string;
  /** Those that are left. */
  rounds: number;
  /** What a search looks through. */
  words(): readonly unknown[];
  /** Where it holds more than is published by now: "KXYZ-P2: 5 rounds with 41.5 gr, and 41 gr is the most by now". */
  above(): readonly string[];
}

/**
 * The boxes of load development: whoever looks for a recalled lot has to find them, too, and whoever holds one of years ago. They are made
 * only for a search.
 */
export const createOtherBoxes = () =>
  createStore<{ boxes: () => readonly OtherBox[]; open: (runId: string) => void }>(() => ({
    boxes: () => [],
    open: () => {},
  }));

/** The boxes of one run. */
export interface FoundRun {
  id: string;
  /** "Summer KXYZ-P1, P2 and P4" */
  name: string;
}

export interface FoundBoxes {
  told: string;
  /** Those that are named. */
  runs: readonly FoundRun[];
}

const NOTHING_FOUND: FoundBoxes = { told: '', runs: [] };
const MOST_NAMED = 3;

/** All names of each renamed part, with what to look for in the words of a box. */
const renamed = remembered((components: LocalData['components']) =>
  renamedParts(components).map((part) => {
    const names = namesOf(part);
    return { names, searched: names.map(searchedWords) };
  }),
);

/** Plans keep the names that parts had when their boxes were filled, and other boxes say the later ones. */
const withAllNames = rememberedBeside(
  ['components'],
  ({ components }: Pick<LocalData, 'components'>, box: OtherBox): OtherBox => ({
    ...box,
    words() {
      const words = box.words();
      const text = searchable(words);
      const isSaid = (searched: readonly string[]) => hasWords(text, searched);
      return [
        ...words,
        ...renamed(components).flatMap(({ names, searched }) => (searched.some(isSaid) ? names : [])),
      ];
    },
  }),
);

/** "Summer KXYZ-P1, P2 and P4 (15 rounds)", with the boxes of one run together. Those that hold rounds come first. */
export function foundInBoxes(
  boxes: () => readonly OtherBox[],
  search: string,
  document: Pick<LocalData, 'components'>,
): FoundBoxes {
  if (search.trim() === '') return NOTHING_FOUND;
  const all = boxes()
    .map((box) => withAllNames(document, box))
    .filter(foundBy(search));
  if (all.length === 0) return NOTHING_FOUND;
  const found = [...grouped(all, ({ code }) => code.replace(/-P\d+$/, ''))].map(([run, ofRun]) => {
    const places = ofRun
      .flatMap(({ code }) => code.slice(run.length + 1) || [])
      .sort((a, b) => Number(a.slice(1)) - Number(b.slice(1)));
    return {
      id: ofRun[0]!.runId,
      name: [run, ...(places.length > 0 ? [listed(places)] : [])].join('-'),
      rounds: ofRun.reduce((sum, box) => sum + box.rounds, 0),
    };
  });
  const runs = found.sort((a, b) => Number(b.rounds > 0) - Number(a.rounds > 0)).slice(0, MOST_NAMED);
  const told = runs.map(
    ({ name, rounds }) => `${name} (${rounds > 0 ? counted(rounds, 'round') : 'no rounds left'})`,
  );
  const more = found.length - runs.length;
  if (more > 0) told.push(`boxes of ${counted(more, 'more run')}`);
  const above = all.flatMap((box) => box.above());
  const warning = above.length > 0 ? ` Don’t fire these rounds: ${above.join('; ')}.` : '';
  return { told: `In load development: ${listed(told)}.${warning}`, runs };
}
