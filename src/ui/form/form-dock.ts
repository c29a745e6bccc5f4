import { createStore } from 'zustand/vanilla';
import type { SaveBarProps } from './SaveBar';

interface DockState {
  /** The save bar of each form on the page, by the form's name. */
  bars: Readonly<Record<string, SaveBarProps>>;
  /** The form whose bar is docked. */
  docked: string | null;
}

/** With less of its form in view a button could belong to anything. */
const LEAST_VISIBLE = 120;

export interface Extent {
  top: number;
  bottom: number;
}

/** Where nothing has a size, everything counts as seen; a low form does once it is seen whole. */
export function visibleHeight(form: Extent, page: Extent): number {
  if (page.bottom === page.top) return Infinity;
  const height = Math.min(form.bottom, page.bottom) - Math.max(form.top, page.top);
  const isWhole = height > 0 && height === form.bottom - form.top;
  return isWhole ? Math.max(height, LEAST_VISIBLE) : height;
}

/** Decides which form's save button is at the bottom of a page that may hold several. */
export function createFormDock() {
  const store = createStore<DockState>(() => ({ bars: {}, docked: null }));
  let usedLast = '';
  let visibleHeights: Readonly<Record<string, number>> = {};

  function choose(): void {
    const { bars, docked } = store.getState();
    // A form that wasn't measured yet is new on the page.
    const visible = (name: string) => visibleHeights[name] ?? Infinity;
    const seen = Object.keys(bars).filter((name) => visible(name) >= LEAST_VISIBLE);
    // Whoever types its last line on a crowded screen needs its button, too.
    const isUsed = usedLast in bars && visible(usedLast) > 0;
    const mostSeen = seen.sort((a, b) => visible(b) - visible(a))[0] ?? (isUsed ? usedLast : null);
    const next = seen.includes(usedLast) ? usedLast : mostSeen;
    if (next !== docked) store.setState({ docked: next });
  }

  return {
    ...store,
    put(name: string, bar: SaveBarProps): void {
      store.setState(({ bars }) => ({ bars: { ...bars, [name]: bar } }));
      choose();
    },
    remove(name: string): void {
      store.setState(({ bars: { [name]: _, ...bars } }) => ({ bars }));
      choose();
    },
    /** The user works on this form: its button stays while enough of the form can be seen. */
    used(name: string): void {
      usedLast = name;
      choose();
    },
    /** How much of each form can be seen now. */
    seen(heights: Readonly<Record<string, number>>): void {
      visibleHeights = heights;
      choose();
    },
  };
}

export type FormDock = ReturnType<typeof createFormDock>;
