import { type ReactNode, useState } from 'react';
import { Button } from './Button';

interface FewAtFirstProps<Item> {
  items: readonly Item[];
  /** How many there are before anybody asks for more. */
  few?: number;
  children: (item: Item, index: number) => ReactNode;
}

/** A list of years is drawn a few entries at a time. */
export function FewAtFirst<Item>({ items, few = 10, children }: FewAtFirstProps<Item>) {
  const [count, setCount] = useState(few);
  const rest = items.length - count;
  return (
    <>
      {items.slice(0, count).map(children)}
      {rest > 0 && (
        <Button label={`SHOW MORE (${rest})`} onPress={() => setCount(count + 3 * few)} variant="ghost" />
      )}
    </>
  );
}
