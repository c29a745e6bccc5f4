import type { Doubt } from '../../ui/form/fields';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { isAtPoint } from '../run-editor/run-fields';
import { doubtBeside } from './kept-words';
import type { RevisionAtHand } from './limits';
import { roundsByNow } from './loaded-boxes';
import { profileOf } from './plan-words';
import { knownOfRounds } from './published-by-plans';

/** What there is to ask of a text at a run, while it is typed. Its save would ask the same. */
export function runWordsDoubt(
  place: RevisionAtHand & { step: DevelopmentStep; run: Pick<DevelopmentRun, 'results'> },
  text: string,
  key: string,
): Doubt | undefined {
  const { run, step, snapshot, revision } = place;
  const own = profileOf(place);
  const { testPointId: pointId = '' } = run.results.find(({ id }) => isAtPoint(key, id)) ?? {};
  const known = own ? knownOfRounds(own, snapshot, revision) : {};
  return text.trim()
    ? doubtBeside({ text, pointId, isNote: true }, roundsByNow(place, step), known)
    : undefined;
}
