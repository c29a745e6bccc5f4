import type { DocumentStore } from '../../document/document-store';
import { Button } from '../../ui/Button';
import { answerTo, withConfirmed } from '../called-right';
import type { WordsNotice } from '../charges/words-doubts';

interface AsRecordedProps {
  named: readonly WordsNotice[];
  documents: Pick<DocumentStore, 'update'>;
}

/** Stands beneath what is said of rounds whose words name another powder or bullet: their owner knows what they hold. */
export function AsRecorded({ named, documents }: AsRecordedProps) {
  const answers = named.map(({ words, message }) => answerTo(message, words));
  return answers.length === 0 ? null : (
    <Button
      compact
      label="YES, IT IS AS RECORDED"
      onPress={() => documents.update(withConfirmed(answers))}
      variant="ghost"
    />
  );
}
