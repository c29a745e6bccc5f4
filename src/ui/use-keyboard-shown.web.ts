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

/** By then a keyboard that nobody types on is gone. */
const GONE_MS = 1000;

/** A page that stays low is so by itself: on half of a screen, or folded. */
function lookAfterTyping(): void {
  if (!isShown || isTyping()) return;
  const { width, height } = window.visualViewport ?? tallest;
  tallest = { width, height };
  isShown = false;
}

function subscribe(changed: () => void) {
  const resized = () => {
    look();
    changed();
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const left = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      lookAfterTyping();
      changed();
    }, GONE_MS);
  };
  look();
  window.visualViewport?.addEventListener('resize', resized);
  document.addEventListener('focusout', left);
  return () => {
    clearTimeout(timer);
    window.visualViewport?.removeEventListener('resize', resized);
    document.removeEventListener('focusout', left);
  };
}

export const useKeyboardShown = (): boolean => useSyncExternalStore(subscribe, () => isShown);
