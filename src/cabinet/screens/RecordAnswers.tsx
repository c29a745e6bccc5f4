import { useCore } from '../../core/core-context';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { WordsNotice } from '../../records/charges/words';
import { AsRecorded } from '../../records/screens/AsRecorded';
import { WhichRecipe } from '../../reloading/screens/WhichRecipe';

interface RecordAnswersProps {
  record: PersonalItemRef;
  asked: readonly WordsNotice[];
}

/** Beneath what is asked of a record's rounds. */
export const RecordAnswers = ({ record: { kind, id }, asked }: RecordAnswersProps) => (
  <>
    {asked.length > 0 && <WordsAnswers asked={asked} />}
    {kind === 'reloadBatch' && <WhichRecipe batchId={id} />}
  </>
);

function WordsAnswers({ asked }: Pick<RecordAnswersProps, 'asked'>) {
  const { documents } = useCore();
  return <AsRecorded documents={documents} named={asked} />;
}
