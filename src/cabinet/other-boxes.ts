import { createStore } from 'zustand/vanilla';
import { grouped } from '../shared/grouped';
import { counted, listed } from '../shared/words';
import { foundBy } from './view-model';

/** A box of rounds that has no record in the cabinet. */
export interface OtherBox {
  /** What stands on it: "Summer KXYZ-P2". */
  code: string;
  rounds: number;
  /** What a search looks through. */
  words(): readonly unknown[];
  /** Where it holds more than is published by now: "KXYZ-P2: 5 rounds with 41.5 gr, and 41 gr is the most by now". */
  above(): readonly string[];
}

/** The boxes of load development: whoever looks for a recalled lot has to find them, too. They are made only for a search. */
export const createOtherBoxes = () =>
  createStore<{ boxes: () => readonly OtherBox[] }>(() => ({ boxes: () => [] }));

const MOST_NAMED = 3;

/** "Summer KXYZ-P1, P2 and P4 (15 rounds)", with the boxes of one run together. */
export function foundInBoxes(boxes: () => readonly OtherBox[], search: string): string {
  if (search.trim() === '') return '';
  const all = boxes().filter(foundBy(search));
  const runs = [...grouped(all, ({ code }) => code.replace(/-P\d+$/, ''))];
  const told = runs.slice(0, MOST_NAMED).map(([run, found]) => {
    const places = found
      .flatMap(({ code }) => code.slice(run.length + 1) || [])
      .sort((a, b) => Number(a.slice(1)) - Number(b.slice(1)));
    const rounds = found.reduce((sum, box) => sum + box.rounds, 0);
    return `${[run, ...(places.length > 0 ? [listed(places)] : [])].join('-')} (${counted(rounds, 'round')})`;
  });
  const more = runs.length - told.length;
  if (more > 0) told.push(`boxes of ${counted(more, 'more run')}`);
  const above = all.flatMap((box) => box.above());
  const warning = above.length > 0 ? ` Don’t fire these rounds: ${above.join('; ')}.` : '';
  return told.length > 0 ? `In load development: ${listed(told)}.${warning}` : '';
}
