import { type ReactNode, useState } from 'react';
import { Button } from '../../ui/Button';

const FEW = 10;

interface FewAtFirstProps<Item> {
  items: readonly Item[];
  children: (item: Item) => ReactNode;
}

/** A list of years is drawn a few entries at a time. */
export function FewAtFirst<Item>({ items, children }: FewAtFirstProps<Item>) {
  const [count, setCount] = useState(FEW);
  const rest = items.length - count;
  return (
    <>
      {items.slice(0, count).map(children)}
      {rest > 0 && (
        <Button label={`SHOW MORE (${rest})`} onPress={() => setCount(count + 3 * FEW)} variant="ghost" />
      )}
    </>
  );
}
