import { openSlip } from '../../records/charges/charge-slips';
import { toldAside } from '../../records/charges/counted-as';
import { answersInto, type HeldFields, orSay } from '../../records/charges/held-instead';
import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { countedRounds } from '../model/plans/counted-rounds';
import { mayBeOtherBullet } from '../model/plans/other-bullets';
import { type RoundCharge, roundsAt } from '../model/plans/round-charge';
import { bulletName, bulletOf } from '../model/plans/workspace';
import type { DevelopmentStep, RifleProjectileProfile } from '../model/records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { roundsAsHeld } from '../model/runs/held-charge';
import { grainsOf } from '../model/values/quantity';
import { type RunContent, withEntries } from '../run-editor/draft';
import { batchKey, cycleKey, ofRun } from '../run-editor/fields';
import { haveRounds } from '../run-editor/points';
import { isAtPoint, pointFields, pointKey, RUN_DETAILS } from '../run-editor/run-fields';
import { type AskedOfRounds, askedBeside, knownBeside } from './kept-words';
import { roundsByNow } from './loaded-boxes';
import { profileOf, type RevisionAtHand } from './plan-words';
import { knownOfRounds } from './published-for-plans';
import { roundsOf } from './rounds-of-plans';

export type AtRun = RevisionAtHand & { step: DevelopmentStep; run: Pick<DevelopmentRun, 'results'> };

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
  const planned = place.run.results.map((each) =>
    each === at ? { ...at, heldGrains: null, grainsOfSome: null } : each,
  );
  const rounds = roundsByNow(place, place.step, planned);
  const known = knownBeside('', rounds, at.testPointId, knownOfRounds(own, place.snapshot, place.revision));
  const [{ mayHold } = { mayHold: null }] = roundsAt(rounds, at.testPointId);
  const ofLoad = mayHold ? grainsOf(mayHold) : 0;
  const { cartridge } = roundsOf(own, place.snapshot);
  return openSlip(grains, { ...known, cartridge, answers: [], ofLoad: grains < ofLoad ? ofLoad : 0 });
}

/** The same of a field of the run, while it is typed. Its save would ask the same. */
export function runWordsDoubt(
  place: AtRun & { snapshot: Pick<LoadDevelopmentSnapshot, 'developmentBatches'> },
  text: string,
  key: string,
): Doubt | undefined {
  const { results } = place.run;
  const box = place.snapshot.developmentBatches.find(({ id }) => key === batchKey(id, 'notes'));
  const at = results.find(({ id, testPointId }) =>
    box ? testPointId === box.testPointId : isAtPoint(key, id),
  );
  const { charge, ofSome } = pointFields(at?.id ?? '', 0);
  if (at && [charge.key, ofSome.key].includes(key)) return heldDoubt(place, text, at);
  const { doubt, held, pointIds = [] } = askedOfNote(place, text, at?.testPointId) ?? {};
  if (!doubt || !held) return doubt;
  const [own, ...others] = results.filter(({ testPointId }) => pointIds.includes(testPointId));
  // Which of several rounds hold that, the save asks.
  return own && others.length === 0 ? orSay(doubt, ...answersInto(heldFields(own), held)) : undefined;
}

const boxAt = ({ batches }: RunContent, key: string) =>
  batches.find(({ id }) => [batchKey(id, 'notes'), batchKey(id, 'powderLot')].includes(key));

/** The test points of whose rounds the words in this field may tell, as far as there are any; undefined of what tells nothing of rounds. */
function pointsOfWords(content: RunContent, key: string): readonly string[] | undefined {
  const { run } = content;
  const box = boxAt(content, key);
  if (box) return [box.testPointId];
  const isOfRun = [RUN_DETAILS.label, RUN_DETAILS.notes].some((field) => field.key === key);
  const told = run.results.filter(
    ({ id }) => isOfRun || [pointKey(id, 'notes'), cycleKey(id, 'notes')].includes(key),
  );
  const made = told.filter((result) => haveRounds(content, result));
  return made.length > 0 ? made.map(({ testPointId }) => testPointId) : undefined;
}

/** What rounds count as, whatever the words in this field say of them, and which these are. `bullet`: where all of them have the same. */
export function countedBesideWords(
  planned: readonly RoundCharge[],
  content: RunContent,
  key: string,
  bullet = '',
) {
  const pointIds = pointsOfWords(content, key);
  if (!pointIds) return undefined;
  const counted = countedRounds(
    roundsAsHeld(planned, withEntries(content).results).filter(({ point }) => pointIds.includes(point.id)),
    bullet,
  );
  const told = boxAt(content, key) ? counted : toldAside(counted);
  return told && { ...told, pointIds };
}

/** The bullet in all rounds of a step; empty where they may have several. */
export function bulletOfAll(step: DevelopmentStep, { projectile }: RifleProjectileProfile): string {
  const own = bulletOf(projectile);
  const mayDiffer = step.testPoints.some((point) => mayBeOtherBullet(step, point, own));
  return mayDiffer ? '' : bulletName(projectile);
}

/** Where a run keeps what the rounds of a test point really hold. */
function heldFields({ id }: Pick<DevelopmentPointResult, 'id'>): HeldFields {
  const { charge, ofSome, powder } = pointFields(id, 0);
  return { charge: ofRun(charge), ofSome: ofRun(ofSome), powder: ofRun(powder), unknown: ofRun(charge) };
}
