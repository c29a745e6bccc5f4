/*
 * Checks that a part kept in place by `showWhole` doesn't pull the page back when `scrollTo`
 * follows before its measuring is done.
 */
import { render, waitFor } from '@testing-library/react';
import { useEffect, useRef } from 'react';
import { View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { FormPage, useFormPage } from './FormPage';

/** A field that has to stay where it is, until its form is saved. */
function SavedForm() {
  const page = useFormPage();
  const part = useRef<View>(null);
  // The order matters: `showWhole` starts to measure, then `scrollTo` lets go of the part before
  // any result is in.
  useEffect(() => {
    page!.showWhole(part.current!, part.current!);
    page!.scrollTo(part.current!);
  }, [page]);
  return <View ref={part} />;
}

test('what had to stay in its place takes nobody back who was taken elsewhere while it was measured', async () => {
  const { scroll } = HTMLElement.prototype;
  const scrolled = vi.fn();
  HTMLElement.prototype.scroll = scrolled;
  render(
    <FormPage>
      <SavedForm />
    </FormPage>,
  );
  await waitFor(() => expect(scrolled).toHaveBeenCalled());
  // `showWhole` moves the page without animation, so a late move of its own would add a second
  // entry that isn't "smooth".
  expect(scrolled.mock.calls.map(([{ behavior }]) => behavior)).toEqual(['smooth']);
  HTMLElement.prototype.scroll = scroll;
});
