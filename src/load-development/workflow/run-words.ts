import { otherChargeIn } from '../../records/charges/words';
import { weighed } from '../../shared/units';
import type { Doubt, KeptAnswer } from '../../ui/form/fields';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import { asLoaded } from '../model/runs/held-charge';
import { ofRun } from '../run-editor/fields';
import { isAtPoint, pointFields } from '../run-editor/run-fields';
import { doubtBeside, knownBeside } from './kept-words';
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
  const result = run.results.find(({ id }) => isAtPoint(key, id));
  const pointId = result?.testPointId ?? '';
  const known = own ? knownOfRounds(own, snapshot, revision) : {};
  if (!text.trim()) return undefined;
  const rounds = asLoaded(roundsByNow(place, step), run.results);
  const doubt = doubtBeside({ text, pointId, isNote: true }, rounds, known);
  const held = doubt?.isFault && result && otherChargeIn(text, knownBeside(text, rounds, pointId, known));
  return held ? { ...doubt, answers: [heldAnswer(result, held)] } : doubt;
}

/** What was written may be what the rounds really held: that has a field of its own. */
const heldAnswer = ({ id }: Pick<DevelopmentPointResult, 'id'>, grains: number): KeptAnswer => ({
  label: `THEY HELD ${weighed(grains).toUpperCase()}`,
  keeps: [],
  into: { field: ofRun(pointFields(id, 0).charge), text: String(grains) },
});
