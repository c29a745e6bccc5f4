import { type ReactNode, useCallback } from 'react';
import { useCore } from '../../core/core-context';
import { KeptWords } from '../../ui/form/kept-words';
import { answerTo, withConfirmed } from '../called-right';

/** What somebody has answered of words in any form within holds wherever the same words stand. */
export function AnswersKept({ children }: { children: ReactNode }) {
  const { documents } = useCore();
  const keep = useCallback(
    (words: string, question: string) => documents.update(withConfirmed([answerTo(question, words.trim())])),
    [documents],
  );
  return <KeptWords value={keep}>{children}</KeptWords>;
}
