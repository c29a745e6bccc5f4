import type { DocumentStore } from '../../document/document-store';
import { grouped } from '../../shared/grouped';
import { Button } from '../../ui/Button';
import { answerTo, withConfirmed } from '../called-right';
import type { WordsNotice } from '../charges/words';

interface AsRecordedProps {
  named: readonly WordsNotice[];
  documents: Pick<DocumentStore, 'update'>;
}

/** Stands beneath what is said of rounds whose words name another powder or bullet: their owner knows what they hold. */
export function AsRecorded({ named, documents }: AsRecordedProps) {
  const all = named.flatMap(
    ({ words, message, kept, answers = kept ? [{ label: kept, keeps: [message] }] : [] }) =>
      answers.map(({ label, keeps }) => ({ label, kept: keeps.map((each) => answerTo(each, words)) })),
  );
  return [...grouped(all, ({ label }) => label)].map(([label, said]) => (
    <Button
      compact
      key={label}
      label={label}
      onPress={() => documents.update(withConfirmed(said.flatMap(({ kept }) => kept)))}
      variant="ghost"
    />
  ));
}
