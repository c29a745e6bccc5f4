import type { DocumentStore } from '../../document/document-store';
import { grouped } from '../../shared/grouped';
import { Button } from '../../ui/Button';
import { answerTo, withConfirmed } from '../called-right';
import { ANOTHER_POWDER, asksWhichPowder } from '../charges/which-powder';
import type { WordsNotice } from '../charges/words-doubts';

interface AsRecordedProps {
  named: readonly WordsNotice[];
  documents: Pick<DocumentStore, 'update'>;
}

/** Stands beneath what is said of rounds whose words name another powder or bullet: their owner knows what they hold. */
export function AsRecorded({ named, documents }: AsRecordedProps) {
  const labelOf = ({ message, kept }: WordsNotice) =>
    kept ?? (asksWhichPowder(message) ? ANOTHER_POWDER.kept : 'YES, IT IS AS RECORDED');
  return [...grouped(named, labelOf)].map(([label, asked]) => (
    <Button
      compact
      key={label}
      label={label}
      onPress={() =>
        documents.update(withConfirmed(asked.map(({ words, message }) => answerTo(message, words))))
      }
      variant="ghost"
    />
  ));
}
