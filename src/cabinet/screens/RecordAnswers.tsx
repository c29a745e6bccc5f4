import { useCore } from '../../core/core-context';
import type { WordsNotice } from '../../records/charges/words';
import { AsRecorded } from '../../records/screens/AsRecorded';

/** Beneath what is asked of a record's rounds. */
export function RecordAnswers({ asked }: { asked: readonly WordsNotice[] }) {
  const { documents } = useCore();
  return <AsRecorded documents={documents} named={asked} />;
}
