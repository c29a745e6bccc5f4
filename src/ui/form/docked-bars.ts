import { createStore } from 'zustand/vanilla';
import type { SaveBarProps } from './SaveBar';

/** The save button of one form on the page, and how much of that form can be seen. */
export interface DockedBar extends SaveBarProps {
  id: string;
  visibleHeight: number;
}

/** With less of its form in view a button could belong to anything. */
const LEAST_VISIBLE = 120;

/** The button to dock: that of the form worked on last while it can be seen, else of the one seen most. */
export function barOnShow(bars: readonly DockedBar[], lastUsed: string): DockedBar | undefined {
  const seen = bars.filter(({ visibleHeight }) => visibleHeight >= LEAST_VISIBLE);
  const most = [...seen].sort((a, b) => b.visibleHeight - a.visibleHeight)[0];
  return seen.find(({ id }) => id === lastUsed) ?? most;
}
