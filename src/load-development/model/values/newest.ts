import { nowAfter, nowIso } from '../../../shared/times';

/** On equal times the one listed first. */
export const newest = <Item extends { createdAt: string }>(items: readonly Item[]): Item | null =>
  items.reduce<Item | null>(
    (latest, item) => (latest && latest.createdAt >= item.createdAt ? latest : item),
    null,
  );

/** For a record that is to be the newest: now, or just after those that another phone's clock has put ahead. */
export function timeAfter(items: readonly { createdAt: string }[]): string {
  const last = newest(items);
  return last ? nowAfter(last.createdAt) : nowIso();
}
