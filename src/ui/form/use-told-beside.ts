import { useState } from 'react';

/**
 * Whether it is told what counts beside words. Notes are read long after they were written; beneath a name, it would only be in the way once that
 * is typed.
 */
export function useToldBeside(words: string, isNote = false) {
  const [isTyping, setIsTyping] = useState(false);
  return { isTold: (isNote || isTyping) && words.trim() !== '', setIsTyping };
}
