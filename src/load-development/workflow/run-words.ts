import { openSlip } from '../../records/charges/charge-slips';
import { orSay } from '../../records/charges/held-instead';
import { type Held, heldLabel } from '../../records/charges/held-rounds';
import { textOf } from '../../shared/stored-values';
import type { Doubt, KeptAnswer } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { roundsAt } from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import { grainsOf } from '../model/values/quantity';
import { ofRun } from '../run-editor/fields';
import { isAtPoint, pointFields } from '../run-editor/run-fields';
import { type AskedOfRounds, askedBeside, knownBeside } from './kept-words';
import { roundsByNow } from './loaded-boxes';
import { profileOf, type RevisionAtHand } from './plan-words';
import { knownOfRounds } from './published-for-plans';
import { roundsOf } from './rounds-of-plans';

type AtRun = RevisionAtHand & { step: DevelopmentStep; run: Pick<DevelopmentRun, 'results'> };

/** What there is to ask of a text, which may stand at a test point. */
export function askedOfNote(place: AtRun, text: string, pointId = ''): AskedOfRounds | undefined {
  const { run, step, snapshot, revision } = place;
  if (!text.trim()) return undefined;
  const own = profileOf(place);
  const known = own ? knownOfRounds(own, snapshot, revision) : {};
  const rounds = roundsByNow(place, step, run.results);
  return askedBeside({ text, pointId, isNote: true }, rounds, known);
}

/** Why what a test point's rounds are said to hold looks like a slip, such as the grams of a scale. That it isn't what was planned is its point. */
function heldDoubt(place: AtRun, text: string, at: DevelopmentPointResult): Doubt | undefined {
  const own = profileOf(place);
  const grains = readTypedNumber(text) ?? 0;
  if (!own || grains <= 0) return undefined;
  const planned = place.run.results.map((each) => (each === at ? { ...at, heldGrains: null } : each));
  const rounds = roundsByNow(place, place.step, planned);
  const known = knownBeside('', rounds, at.testPointId, knownOfRounds(own, place.snapshot, place.revision));
  const [{ mayHold } = { mayHold: null }] = roundsAt(rounds, at.testPointId);
  const ofLoad = mayHold ? grainsOf(mayHold) : 0;
  const { cartridge } = roundsOf(own, place.snapshot);
  return openSlip(grains, { ...known, cartridge, answers: [], ofLoad: grains < ofLoad ? ofLoad : 0 });
}

/** The same of a field of the run, while it is typed. Its save would ask the same. */
export function runWordsDoubt(place: AtRun, text: string, key: string): Doubt | undefined {
  const { results } = place.run;
  const at = results.find(({ id }) => isAtPoint(key, id));
  if (at && key === pointFields(at.id, 0).charge.key) return heldDoubt(place, text, at);
  const { doubt, held, pointIds = [] } = askedOfNote(place, text, at?.testPointId) ?? {};
  if (!doubt || !held) return doubt;
  const [own, ...others] = results.filter(({ testPointId }) => pointIds.includes(testPointId));
  // Which of several rounds hold that, the save asks.
  return own && others.length === 0 ? orSay(doubt, heldAnswer(own, held)) : undefined;
}

/** What was written may be what the rounds really hold: that has fields of its own. */
function heldAnswer({ id }: Pick<DevelopmentPointResult, 'id'>, held: Held): KeptAnswer {
  const { charge, powder } = pointFields(id, 0);
  const field = ofRun(held.heldPowder ? powder : charge);
  return {
    label: heldLabel(held),
    keeps: [],
    into: [{ field, text: textOf(held.heldPowder ?? held.heldGrains) }],
  };
}
