/*
 * Finds what is left of loaded rounds and which of them are above the maximum that is known by
 * now. Boxes of plans go through `roundsInBoxes`, which joins each box to its run, revision and
 * test point and words what speaks against it; the functions around it choose the boxes and shape
 * the result for a plan, for all plans or for a search. Batches loaded outside of plans take a way
 * of their own through `batchesAbove`, which compares them with the published charges. Everything
 * is worked out from the records at each call, and none of them is changed.
 */
import type { OtherBox } from '../../cabinet/other-boxes';
import type { LocalData } from '../../document/local-data';
import { greaterOf } from '../../records/charges/held-rounds';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { shortened } from '../../records/charges/noted-rounds';
import { heldByNote, type OpenNote } from '../../records/charges/open-notes';
import type { HeldRounds } from '../../records/charges/warned-rounds';
import { formerRecord } from '../../records/names/former-records';
import { factOf } from '../../records/plausible/left-over';
import { knownForAlike, knownForRounds } from '../../reloading/batch/known-rounds';
import { areRoundsSpent } from '../../reloading/batch/spent-rounds';
import { batchRows, recordBatchOf } from '../../reloading/batch/stored-batches';
import { batchName } from '../../reloading/book/card-texts';
import { heldIn } from '../../reloading/editor/held-powder';
import { grouped } from '../../shared/grouped';
import { weighed } from '../../shared/units';
import { counted } from '../../shared/words';
import { isSound } from '../kinds/record-members';
import { testedLots, testedRecipe } from '../model/accepted-load/tested-recipe';
import { holdsResult } from '../model/analysis/run-evidence';
import { heldText } from '../model/plans/round-charge';
import { bulletName } from '../model/plans/workspace';
import type { DevelopmentPlan } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import { roundsLeft } from '../model/runs/reload-batches';
import { codeOnBox, isTakenFrom } from '../model/runs/taken-over';
import { chargeText, grainsOf } from '../model/values/quantity';
import { aboveMaximum, loadedFrom, openNotesOf, type Records, roundsByNow } from './loaded-boxes';
import { lotInBox } from './loaded-lots';
import { type PlanAtHand, profileOf } from './plan-words';
import { mayBeForSameRounds, roundsOf } from './rounds-of-plans';

// Whoever has lowered a maximum thinks of the next run, not of the rounds that are loaded already.

/** Boxes of one run that are not to be fired. */
interface BoxesAbove {
  run: DevelopmentRun;
  /** Where another plan has loaded them. */
  otherPlan?: string;
  /** A line for each of them. */
  lines: string[];
}

/** This plan, and all others for the same bullet and cartridge: a maximum that is lowered in one holds in each. */
export function plansForSame({ plan, snapshot }: PlanAtHand): DevelopmentPlan[] {
  const own = profileOf({ plan, snapshot });
  const isForSame = (other: DevelopmentPlan) => {
    const profile = profileOf({ plan: other, snapshot });
    // Without a profile on either side nothing shows that the bullets agree, so such a plan is
    // left out.
    return own !== undefined && profile !== undefined && mayBeForSameRounds(profile, own, snapshot);
  };
  // The plan itself comes first and is in the list even if its own profile is not found.
  return [plan, ...snapshot.plans.filter((each) => each.id !== plan.id && isForSame(each))];
}

/** The boxes that still hold rounds above the maximum, of all these plans. */
export function boxesAbove(plan: DevelopmentPlan, snapshot: Records): BoxesAbove[] {
  const plans = new Set(plansForSame({ plan, snapshot }).map(({ id }) => id));
  // Asks only for `planId`, so it serves for boxes and for runs.
  const isOther = ({ planId }: { planId: string }) => planId !== plan.id;
  const boxes = snapshot.developmentBatches.filter(({ planId }) => plans.has(planId));
  // Puts the plan's own boxes first, as false counts 0 and true 1; within both groups the order
  // stays. `filter` has made a new array, so the snapshot is not reordered.
  boxes.sort((a, b) => Number(isOther(a)) - Number(isOther(b)));
  return boxesOfRuns(boxes, snapshot).map(({ loadedBy, run, lines }) => ({
    run,
    lines,
    ...(isOther(run) && { otherPlan: loadedBy.title }),
  }));
}

/** Those of all plans. */
export const allBoxesAbove = (snapshot: Records) => boxesOfRuns(snapshot.developmentBatches, snapshot);

function boxesOfRuns(boxes: readonly DevelopmentBatch[], snapshot: Records) {
  // Goes run by run. With boxes at 41, 41.5 and 42 gr and a maximum of 41.2, the run keeps two
  // lines, and a run without any line drops out.
  return roundsInBoxes(boxes, snapshot).flatMap(({ run, loadedBy, held }) => {
    const above = held.filter(({ told }) => told);
    const lines = above.map(({ rounds, told }) => `${rounds}, and ${told}`);
    // Notes are read only where nothing surely speaks against the rounds.
    const danger = above.every(({ note }) => note) ? ('perhaps above' as const) : ('above' as const);
    // The length has to be asked here, as `every` is true for an empty list and would call a run
    // without such boxes perhaps above.
    return above.length > 0 ? [{ run, loadedBy, lines, danger, held: above.map(asHeldRounds) }] : [];
  });
}

/** What is left in boxes, run by run. */
function roundsInBoxes(boxes: readonly DevelopmentBatch[], snapshot: Records) {
  // A box whose count is still null was not loaded yet and is treated like one with 0 rounds.
  const loaded = boxes.filter(({ actualRoundsLoaded }) => (actualRoundsLoaded ?? 0) > 0);
  return [...grouped(loaded, ({ runId }) => runId)].flatMap(([runId, ofRun]) => {
    const { run, revision, step } = loadedFrom(runId, snapshot);
    const loadedBy = snapshot.plans.find(({ id }) => id === run?.planId);
    // A box can be judged only with its run, plan, revision and step at hand. If one of them is
    // not found, nothing is told of the whole group.
    if (!run || !loadedBy || !revision || !step) return [];
    const place = { plan: loadedBy, revision, snapshot };
    const noted = openNotesOf(snapshot, run);
    // Walks over the rounds of the step and looks up the box for each, so the lines follow the
    // order of the step and not that of the boxes.
    const held = roundsByNow(place, step, run.results).flatMap((round) => {
      const isOfPoint = ({ testPointId }: { testPointId: string }) => testPointId === round.point.id;
      const box = ofRun.find(isOfPoint);
      const left = box ? roundsLeft(box, run.results.find(isOfPoint)) : 0;
      if (!box || left === 0) return [];
      const above = aboveMaximum(round);
      const note = noted.get(round.point.id);
      // The first reason that applies is told: a maximum that is exceeded, then a powder that is
      // unknown, then a note. It stays undefined if nothing speaks against the rounds, and
      // `boxesOfRuns` filters by that.
      const told = above
        ? `${above.most} is the most by now`
        : round.instead?.isUnknown
          ? 'nobody may fire them'
          : note && toldOfNote(note);
      // Needs all batches, not just the chosen ones: the rounds may sit in a box of an earlier
      // run, whose code still stands on it.
      const code = codeOnBox(box, snapshot.developmentBatches);
      const rounds = `${code}: ${counted(left, 'round')} with ${above?.held ?? heldText(round)}`;
      return { place, box, round, note, rounds, told };
    });
    return [{ run, loadedBy, held }];
  });
}

const toldOfNote = (note: OpenNote): string =>
  note.isLot
    ? factOf(note)
    : `“${shortened(note.words)}” is written there, which may mean ${heldByNote(note)}`;

/**
 * Taken from what the function returns, so a field that is added there is known here, too.
 */
type RoundsInBox = ReturnType<typeof roundsInBoxes>[number]['held'][number];

function asHeldRounds({ place, box, round, note, rounds, told }: RoundsInBox): HeldRounds {
  const profile = profileOf(place);
  // The higher of the recorded charge and the one a note speaks of, so that a later comparison
  // errs towards warning.
  const grains = greaterOf(round.mayHold && grainsOf(round.mayHold), note?.held.heldGrains);
  const { publishedMaxCharge: most } = round.limits;
  // A plan whose profile is not found still gives a complete recipe, just with nothing said about
  // rifle and bullet.
  const madeFor = profile ? roundsOf(profile, place.snapshot) : NOTHING_MADE;
  return {
    id: box.id,
    line: `A box of “${place.plan.title}”, ${rounds}`,
    grains,
    recipe: { ...madeFor, powder: round.powder, powderChargeGrains: grains },
    mostGrains: most ? grainsOf(most) : undefined,
    isWarnedOf: Boolean(told),
  };
}

/**
 * Stands below its use, which works because it is read only when `asHeldRounds` is called, after
 * the module has loaded.
 */
const NOTHING_MADE = { rifleId: '', cartridge: '', bullet: '', bulletWeightGrains: 0 };

/** What one box holds by now; undefined once there is nothing in it. */
export const heldInBox = (boxId: string, snapshot: Records): HeldRounds | undefined =>
  roundsInBoxes(
    snapshot.developmentBatches.filter(({ id }) => id === boxId),
    snapshot,
  )
    .flatMap(({ held }) => held)
    .map(asHeldRounds)[0];

/** All boxes that were loaded, with what somebody may look for in them: their codes stay on them for years. */
export function boxesLoaded(snapshot: Records): OtherBox[] {
  // Only sound revisions are used to look up boxes here, since the words below read their recipe.
  const sound = { ...snapshot, revisions: snapshot.revisions.filter(isSound) };
  // Empty boxes stay in the list with 0 rounds, unlike in the warnings, because their code should
  // still lead to the run.
  return snapshot.developmentBatches.flatMap((box) => {
    const { run, revision, step } = loadedFrom(box.runId, sound);
    const result = run?.results.find(({ testPointId }) => testPointId === box.testPointId);
    const point = step?.testPoints.find(({ id }) => id === box.testPointId);
    // A result shows that there were rounds, even if nobody entered how many were loaded.
    const isLoaded = box.actualRoundsLoaded !== null || (result && holdsResult(result));
    const rounds = roundsLeft(box, result);
    // The later run has the box by now.
    const isGone = rounds === 0 && isTakenFrom(box, snapshot.developmentBatches);
    if (!run || !revision || !point || !isLoaded || isGone) return [];
    const code = codeOnBox(box, snapshot.developmentBatches);
    // A function, so that the recipe is worked out only for boxes whose words are asked for.
    const words = () => {
      const tested = testedRecipe(revision, step, point);
      const bullet = snapshot.profiles.find(({ id }) => id === box.rifleProjectileProfileId)?.projectile;
      // The lot in the box is spread last and so replaces the planned one under the same key. A
      // box filled from V2306 while V2305 was planned is found by V2306 only.
      return [
        code,
        box.notes,
        result?.notes,
        revision.title,
        chargeText(tested.powderCharge),
        bullet && bulletName(bullet),
        revision.fixedRecipe.projectileLot,
        ...[tested.powder, tested.primer, tested.brass],
        ...Object.values({ ...testedLots(revision, tested), powderLotId: lotInBox(box, sound) }),
      ];
    };
    // Also put off until asked for. It goes the same way as the warnings, so a search and a plan
    // tell the same of a box.
    const above = () => boxesOfRuns([box], sound).flatMap(({ lines }) => lines);
    return { code, runId: run.id, rounds, words, above };
  });
}

interface BatchAbove {
  id: string;
  name: string;
  line: string;
}

/** The same of batches that were loaded outside of plans, with the powder and bullet that this one is for: as their own card tells it. */
export function batchesAbove(
  plan: Pick<DevelopmentPlan, 'id'>,
  document: Pick<
    LocalData,
    'loads' | 'publishedCharges' | 'reloadBatches' | 'formerRecords' | 'components' | 'chronographSessions'
  >,
): BatchAbove[] {
  // Makes a lookup for the highest charge that a given list of published charges allows for some
  // rounds. Everything else in the document stays the same.
  const mostBy = (publishedCharges: LocalData['publishedCharges']) =>
    knownForAlike(
      (rounds) => knownForRounds(rounds, { ...document, publishedCharges }).published?.mostGrains,
    );
  // Two lookups for two questions. This plan's own charges only decide whether a batch is for the
  // same rounds; the maximum itself comes from all charges, so a lower one from another plan
  // counts as well.
  const mostByPlan = mostBy(document.publishedCharges.filter(({ planId }) => planId === plan.id));
  const mostByAll = mostBy(document.publishedCharges);
  return batchRows(document).flatMap((row) => {
    const isForSame = mostByPlan(row) !== undefined;
    // Null for a batch that this plan says nothing of, and for one whose rounds are spent. Both
    // are dropped below.
    const batch = isForSame && !areRoundsSpent(row, document) ? recordBatchOf(row) : null;
    const { grains } = heldIn(row);
    const most = batch && mostByAll(row);
    // Covers a batch that was ruled out as well as one without a known maximum. A charge that
    // equals the maximum passes: 41.2 gr at a maximum of 41.2 is not told, 41.9 is.
    if (!most || !isAboveMaximum(grains, most)) return [];
    // A load that is no longer in the list is looked up among the former records, as its batch may
    // outlast it.
    const load =
      document.loads.find(({ id }) => id === row.loadId) ??
      formerRecord(document, { kind: 'load', id: row.loadId });
    const name = batchName(row, document);
    return {
      id: row.id,
      name,
      // That number stands on what was printed for their box.
      line: `${name === batch.displayNumber ? name : `“${name}”, batch ${batch.displayNumber}`}, of the load “${load?.name}”: ${weighed(grains)}, and ${weighed(most)} is the most by now`,
    };
  });
}
