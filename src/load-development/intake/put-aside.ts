import type { QuarantineItem } from '../model/records/intake-types';
import type { RandomSource } from '../model/values/ids';
import { quarantineItem } from './controlled-intake';

/** What somebody can still compare by eye; a file may be one line of many megabytes. */
const LONGEST_RAW = 4000;
/** More rows than this nobody looks through one by one. */
const MOST_ITEMS = 200;
/** More than any day on the range leaves. Reading on would only keep the phone busy. */
export const MOST_ROWS = 5000;

export const excerpt = (text: string): string => text.slice(0, LONGEST_RAW);

/** Collects the rows of a file that can't be used. What is beyond the first ones is told as one. */
export function putAside(parserId: string, randomSource?: RandomSource) {
  const items: QuarantineItem[] = [];
  let further = 0;
  let since = 0;
  let rest = '';
  function addFurther(rowNumber: number | null, raw: string, count: number): void {
    if (further === 0) since = rowNumber ?? 0;
    if (rest.length < LONGEST_RAW) rest += `${excerpt(raw)}\n`;
    further += count;
  }
  return {
    add(rowNumber: number | null, raw: string, reason: string, chargeGrains?: number): void {
      if (items.length === MOST_ITEMS) addFurther(rowNumber, raw, 1);
      else items.push(quarantineItem(parserId, rowNumber, excerpt(raw), reason, randomSource, chargeGrains));
    },
    /** Rows that nobody has read. */
    addFurther,
    items(): readonly QuarantineItem[] {
      if (further === 0) return items;
      const reason = `${further} more rows from row ${since} on were put aside. The retained source file holds all of them.`;
      return [...items, quarantineItem(parserId, null, excerpt(rest), reason, randomSource)];
    },
  };
}
