/*
 * Walks `useFold` through one pane's life, with a component that hands the hook's result to module
 * variables.
 */
import { act, render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { PersistentRecordPane } from './PersistentRecordPane';
import { useFold } from './use-fold';

let isOpen = false;
let toggle = () => {};

function Part({ isDue }: { isDue: boolean }) {
  [isOpen, toggle] = useFold(isDue);
  return null;
}

test('opens when there is something to do, and folds once the user comes back to nothing', () => {
  const pageOf = (isDue: boolean, active = true) => (
    <PersistentRecordPane active={active} renderContent={() => <Part isDue={isDue} />} />
  );
  const { rerender } = render(pageOf(false));
  // Hides the pane, then shows it again; the hook folds on that return, not on hiding.
  const comeBack = (isDue: boolean) => {
    rerender(pageOf(isDue, false));
    rerender(pageOf(isDue));
  };
  expect(isOpen).toBe(false);
  rerender(pageOf(true));
  expect(isOpen).toBe(true);
  rerender(pageOf(false));
  expect(isOpen).toBe(true);
  comeBack(false);
  expect(isOpen).toBe(false);

  act(() => toggle());
  comeBack(false);
  expect(isOpen).toBe(true);
  // Closed by hand, it still opens again, because newly due work overrides the user's choice.
  act(() => toggle());
  comeBack(true);
  expect(isOpen).toBe(true);
});
