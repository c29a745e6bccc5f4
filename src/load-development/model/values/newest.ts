/** On equal times the one listed first. */
export const newest = <Item extends { createdAt: string }>(items: readonly Item[]): Item | null =>
  items.reduce<Item | null>(
    (latest, item) => (latest && latest.createdAt >= item.createdAt ? latest : item),
    null,
  );
