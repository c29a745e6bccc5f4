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

type AtRun = RevisionAtHand & { step: DevelopmentStep; run: Pick<DevelopmentRun, 'results'> };

interface Asked {
  doubt: Doubt;
  /** The other charge that the text gives the rounds of its test point, in grains. */
  heldGrains?: number;
}

/** What there is to ask of a text, which may stand at a test point. */
export function askedOfNote(place: AtRun, text: string, pointId = ''): Asked | undefined {
  const { run, step, snapshot, revision } = place;
  if (!text.trim()) return undefined;
  const own = profileOf(place);
  const known = own ? knownOfRounds(own, snapshot, revision) : {};
  const rounds = asLoaded(roundsByNow(place, step), run.results);
  const doubt = doubtBeside({ text, pointId, isNote: true }, rounds, known);
  if (!doubt) return undefined;
  const isOfCharge = doubt.isFault && pointId !== '';
  return {
    doubt,
    heldGrains: isOfCharge ? otherChargeIn(text, knownBeside(text, rounds, pointId, known)) : undefined,
  };
}

/** The same of a field of the run, while it is typed. Its save would ask the same. */
export function runWordsDoubt(place: AtRun, text: string, key: string): Doubt | undefined {
  const result = place.run.results.find(({ id }) => isAtPoint(key, id));
  const { doubt, heldGrains } = askedOfNote(place, text, result?.testPointId) ?? {};
  return result && heldGrains ? { ...doubt!, answers: [heldAnswer(result, heldGrains)] } : doubt;
}

/** What was written may be what the rounds really held: that has a field of its own. */
const heldAnswer = ({ id }: Pick<DevelopmentPointResult, 'id'>, grains: number): KeptAnswer => ({
  label: `THEY HELD ${weighed(grains).toUpperCase()}`,
  keeps: [],
  into: { field: ofRun(pointFields(id, 0).charge), text: String(grains) },
});
