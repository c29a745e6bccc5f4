import { type ReactNode, useState } from 'react';
import { Button } from './Button';

interface FewAtFirstProps<Item> {
  items: readonly Item[];
  /** How many there are before anybody asks for more. */
  few?: number;
  /** What is looked for first is there from the beginning, wherever it stands. */
  isInUse?: (item: Item) => boolean;
  children: (item: Item, index: number) => ReactNode;
}

/** A list of years is drawn a few entries at a time. */
export function FewAtFirst<Item>({ items, few = 10, isInUse, children }: FewAtFirstProps<Item>) {
  const [count, setCount] = useState(few);
  const shown = items.filter((item, index) => index < count || isInUse?.(item));
  const rest = items.length - shown.length;
  return (
    <>
      {shown.map(children)}
      {rest > 0 && (
        <Button label={`SHOW MORE (${rest})`} onPress={() => setCount(count + 3 * few)} variant="ghost" />
      )}
    </>
  );
}
