import { useSyncExternalStore } from 'react';

/** A keyboard on the screen takes at least this share of the height; a browser's own bars take less. */
const LEAST_SHARE = 0.25;

let tallest = { width: 0, height: 0 };
let isShown = false;

const isTyping = () => document.activeElement?.matches('input, textarea') ?? false;

/** The browser scrolls to it before the page has made room, and then it may be out of sight again. */
const showField = () =>
  requestAnimationFrame(() =>
    requestAnimationFrame(() => isTyping() && document.activeElement?.scrollIntoView({ block: 'nearest' })),
  );

/** Browsers don't tell: the page becomes much lower while somebody types, and stays so until the keyboard goes. */
function look(): void {
  const { width, height } = window.visualViewport ?? { width: 0, height: 0 };
  if (width !== tallest.width || height > tallest.height) tallest = { width, height };
  const wasShown = isShown;
  isShown = height < tallest.height * (1 - LEAST_SHARE) && (isShown || isTyping());
  if (isShown && !wasShown) showField();
}

function subscribe(changed: () => void) {
  const resized = () => {
    look();
    changed();
  };
  look();
  window.visualViewport?.addEventListener('resize', resized);
  return () => window.visualViewport?.removeEventListener('resize', resized);
}

export const useKeyboardShown = (): boolean => useSyncExternalStore(subscribe, () => isShown);
