/*
 * Picks the answers that fit a record's kind: a reload batch has its own, other kinds get those
 * about recorded words.
 */
import { useCore } from '../../core/core-context';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { WordsNotice } from '../../records/charges/words';
import { AsRecorded } from '../../records/screens/AsRecorded';
import { BatchAnswers } from '../../reloading/screens/BatchAnswers';

interface RecordAnswersProps {
  record: PersonalItemRef;
  asked: readonly WordsNotice[];
}

/** Beneath what is asked of a record's rounds. */
export function RecordAnswers({ record: { kind, id }, asked }: RecordAnswersProps) {
  if (kind === 'reloadBatch') return <BatchAnswers asked={asked} batchId={id} />;
  // An empty list gives false, which React draws as nothing. A batch never gets here and is drawn
  // even with an empty list.
  return asked.length > 0 && <WordsAnswers asked={asked} />;
}

function WordsAnswers({ asked }: Pick<RecordAnswersProps, 'asked'>) {
  const { documents } = useCore();
  return <AsRecorded documents={documents} named={asked} />;
}
