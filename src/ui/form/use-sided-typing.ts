import { useState } from 'react';
import { sidedText, withTypedSize } from './sides';

/**
 * How the number of a text with a side is drawn and typed. A side that was pressed stays while its number is typed anew. One
 * that was typed as a minus belongs to that number: it stands before it, and goes with it.
 */
export function useSidedTyping(text: string, onEnter: (text: string) => void) {
  const [signed, setSigned] = useState<string | null>(null);
  const isSigned = text === signed;
  return {
    shown: isSigned ? text : sidedText(text).size,
    type(typed: string): void {
      const { sign } = sidedText(typed);
      const isKept = !sign && !isSigned;
      if (!isKept) setSigned(sign === '+' ? null : typed);
      onEnter(isKept ? withTypedSize(text, typed) : typed);
    },
    press(named: string): void {
      setSigned(null);
      onEnter(named);
    },
  };
}
