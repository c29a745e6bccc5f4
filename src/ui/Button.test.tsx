/*
 * Presses a button in each listed variant and compares its computed colours and frame with the
 * theme, then lets go and counts the calls.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Button, type ButtonVariant } from './Button';
import { outdoorColors as colors } from './theme';

beforeEach(() => {
  // The pressed look may wait for a timer, which the test can then run at will.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Computed styles give colours in this form: '#0a141e' becomes 'rgb(10, 20, 30)'. It takes only
 * six-digit colours.
 */
const rgb = (color: string) =>
  `rgb(${[1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16)).join(', ')})`;

test.each<[ButtonVariant, boolean, string, string]>([
  ['primary', false, colors.actionPressed, `3px ${rgb(colors.readySignal)}`],
  ['secondary', false, colors.surfaceStrongPressed, `3px ${rgb(colors.readySignal)}`],
  ['danger', false, colors.dangerActionPressed, `3px ${rgb(colors.readySignal)}`],
  ['ghost', false, colors.selectionSurface, `3px ${rgb(colors.primary)}`],
  ['primary', true, colors.disabledSurface, `1px ${rgb(colors.border)}`],
  ['ghost', true, colors.disabledSurface, `1px ${rgb(colors.border)}`],
])('a pressed %s button, disabled %s, shows its state and acts on it', (variant, disabled, fill, frame) => {
  const onPress = vi.fn();
  render(<Button disabled={disabled} label="SAVE" onPress={onPress} variant={variant} />);
  const button = screen.getByRole('button', { name: 'SAVE' });
  // An enabled button lacks the attribute altogether, so null is expected and not 'false'.
  expect(button.getAttribute('aria-disabled')).toBe(disabled ? 'true' : null);

  fireEvent.mouseDown(button);
  // `act` lets React draw what the timers changed before the styles are read.
  act(() => {
    vi.runAllTimers();
  });
  expect(getComputedStyle(button).backgroundColor).toBe(rgb(fill));
  // The fill is on the button itself, the frame on its first child.
  const { borderTopWidth, borderTopColor } = getComputedStyle(button.firstElementChild!);
  expect(`${borderTopWidth} ${borderTopColor}`).toBe(frame);

  fireEvent.mouseUp(button);
  fireEvent.click(button);
  expect(onPress).toHaveBeenCalledTimes(disabled ? 0 : 1);
});
