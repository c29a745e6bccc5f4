/*
 * Carries the `Root` down to the screens; `useRoot` throws where no provider supplied one.
 */
import { createContext, useContext } from 'react';
import type { Root } from './root';

export const RootContext = createContext<Root | null>(null);

export function useRoot(): Root {
  const root = useContext(RootContext);
  if (!root) throw new Error('This screen stands outside the app.');
  return root;
}
