import { useState } from 'react';
import type { Counted } from './fields';

/**
 * What is told beside words of what counts. Notes are read long after they were written; beneath a name, it would only be in the way once that is
 * typed.
 */
export function useToldBeside(words: string, isNote = false) {
  const [isTyping, setIsTyping] = useState(false);
  const isWritten = (isNote || isTyping) && words.trim() !== '';
  return {
    toldOf(counted: () => Counted | undefined): Counted | undefined {
      const told = isWritten ? counted() : undefined;
      if (told?.isAbout(words)) return told;
      return isNote && told && !told.isAside ? { ...told, stress: undefined } : undefined;
    },
    setIsTyping,
  };
}
