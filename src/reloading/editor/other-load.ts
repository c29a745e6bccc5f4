import type { LocalData } from '../../document/local-data';
import { answerTo } from '../../records/called-right';
import type { LoadProfile } from '../../records/record-types';
import { loadsNamedInstead } from '../../records/rounds/whose-rounds';
import type { Doubt } from '../../ui/form/fields';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { loadBesideOthers } from '../book/load-names';

type Named = Pick<ReloadRecordBatch, 'loadId' | 'lot' | 'notes'>;

/**
 * Under the load of yesterday, rounds would be held to the maximum of other ones. So whoever names them after another rifle or load is asked once
 * whose they are; what their name tells isn't asked of their notes, too.
 */
export function otherLoadDoubt(
  rounds: Named,
  at: 'lot' | 'notes',
  document: LocalData,
  giveTo: (load: LoadProfile) => void,
): Doubt | undefined {
  const own = document.loads.find(({ id }) => id === rounds.loadId);
  if (!own) return undefined;
  const named = loadsNamedInstead(rounds.lot, own, document);
  const others =
    at === 'lot' ? named : named.length > 0 ? [] : loadsNamedInstead(rounds.notes, own, document);
  const [first] = others;
  if (!first) return undefined;
  const nameOf = ({ id }: LoadProfile) => loadBesideOthers(document, id);
  const message = `This reads like rounds of ${nameOf(first)}, and they are kept with ${nameOf(own)}. Which load are they of?`;
  if (document.confirmedChanges.includes(answerTo(message, rounds[at].trim()))) return undefined;
  return {
    message,
    answers: [
      ...others.map((load) => ({ label: nameOf(load).toUpperCase(), keeps: [], leads: () => giveTo(load) })),
      { label: nameOf(own).toUpperCase(), keeps: [message] },
    ],
  };
}
