import { act, renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useKeyboardShown } from './use-keyboard-shown.web';

test('a page that stays low once nobody types has no keyboard', () => {
  vi.useFakeTimers();
  const viewport = Object.assign(new EventTarget(), { width: 400, height: 900 });
  vi.stubGlobal('visualViewport', viewport);
  const resize = (height: number) =>
    act(() => {
      viewport.height = height;
      viewport.dispatchEvent(new Event('resize'));
    });
  const field = document.body.appendChild(document.createElement('input'));
  // Other tests look for their own field in the same page.
  onTestFinished(() => field.remove());
  const { result } = renderHook(useKeyboardShown);
  field.focus();
  resize(500);
  expect(result.current).toBe(true);
  // It closes a moment after the field was left, and a finger may still be on its way to a button.
  act(() => field.blur());
  expect(result.current).toBe(true);
  act(() => vi.advanceTimersByTime(2000));
  expect(result.current).toBe(false);
  field.focus();
  resize(250);
  expect(result.current).toBe(true);
  resize(500);
  expect(result.current).toBe(false);
});
