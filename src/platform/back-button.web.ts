import type { BackButton } from './back-button';

let handlers: (() => boolean)[] = [];

/**
 * The browser's back only takes the user from an extra entry of the history, the guard, to the page's own entry.
 * A press that a handler takes gets a new guard for the next one; any other really goes back.
 */
const GUARD = 'back-guard';
const isAtGuard = () => history.state === GUARD;

let isListening = false;
let isLeaving = false;
let isTaken = true;

function raiseGuard() {
  if (!isLeaving && !isAtGuard()) history.pushState(GUARD, '');
}

/** Escape is a press of the back button. An open modal keeps the event to itself, so it never gets here. */
function onKeyUp(event: KeyboardEvent) {
  if (event.key === 'Escape') isTaken = handlers.toReversed().some((handler) => handler());
}

function onPopState() {
  if (isLeaving || isAtGuard()) return;
  isTaken = true;
  document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape', bubbles: true }));
  if (isTaken) raiseGuard();
  else leave();
}

const LEAVING_MS = 500;

function leave() {
  isLeaving = true;
  history.go(isAtGuard() ? -2 : -1);
  // The first page of a tab has nothing to go back to, and stays.
  setTimeout(() => {
    isLeaving = false;
    raiseGuard();
  }, LEAVING_MS);
}

function listen() {
  if (isListening) return;
  isListening = true;
  addEventListener('keyup', onKeyUp);
  addEventListener('popstate', onPopState);
  raiseGuard();
}

export const backButton: BackButton = {
  add(handler) {
    listen();
    const added = () => handler();
    handlers.push(added);
    return () => {
      handlers = handlers.filter((other) => other !== added);
    };
  },
  exitApp: leave,
};
