import type { ReactNode } from 'react';
import { useKeyboardShown } from './use-keyboard-shown';

/** What gives its place up while the phone's keyboard leaves little enough of the screen. */
export const MakesRoom = ({ children }: { children: ReactNode }) => (useKeyboardShown() ? null : children);
