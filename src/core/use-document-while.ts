import { useRef } from 'react';
import { useStore } from 'zustand';
import type { LocalData } from '../document/local-data';
import { useCore } from './core-context';

/** A hidden screen keeps the document that it drew last: changes made elsewhere cost it nothing. */
export function useDocumentWhile(shown: boolean): LocalData {
  const { documents } = useCore();
  const drawn = useRef(documents.latest());
  return useStore(documents, ({ document }) => {
    if (shown) drawn.current = document;
    return drawn.current;
  });
}
