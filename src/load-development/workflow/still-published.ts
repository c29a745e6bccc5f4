import { sayerOf } from '../../records/charges/maximum-in-words';
import { otherMeaning } from '../../records/charges/words';
import { bulletWithWeight, isPartlyNamedIn } from '../../records/parts/bullet-names';
import { errorText } from '../../shared/error-text';
import { capitalized } from '../../shared/words';
import { heavierAt, namesBullet } from '../model/plans/other-bullets';
import { named } from '../model/plans/plan-powders';
import { ownWords, quoted, variedText } from '../model/plans/point-words';
import { assertStillPublished, isMore, type LatestLimits, wayOnIn } from '../model/plans/published-limits';
import { heldText, type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { moreInWords, valuesText, weightAboveMaximum } from '../model/plans/same-charge';
import { bulletOf } from '../model/plans/workspace';
import type { AcceptedLoad } from '../model/records/outcome-types';
import type { DevelopmentStep, DevelopmentTestPoint } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { isEmptied } from '../model/runs/reload-batches';
import { chargeText, grainsOf } from '../model/values/quantity';
import { assertForBarrel } from './barrels';
import { doubtOfLimits, latestLimits, limitsOfLoad, publishedForBullet, publishedForCalled } from './limits';
import { assertLookedUp } from './looked-up';
import { type PlanAtHand, profileOf, type RevisionAtHand } from './plan-words';
import { kinFor } from './powder-kin';
import { lowestOf } from './published-for-plans';
import { isForCartridgeOf } from './rounds-of-plans';

// What speaks against rounds by what they are held to now: to stop whoever loads them, or to be told to whoever looks at them.

/** Nobody loads by a maximum that was corrected since, nor for a barrel that is no longer on. */
export function assertPlanStillPublished(place: RevisionAtHand, steps = place.revision.steps): void {
  const profile = profileOf(place);
  if (profile) assertForBarrel(profile, place.snapshot);
  assertChargesPublished(place, steps);
  // What is loaded already goes on.
  if (steps.length > 0) assertLookedUp(doubtOfLimits(place));
}

export const assertRunStillPublished = (place: RevisionAtHand & { step: DevelopmentStep | null }): void =>
  assertPlanStillPublished(place, place.step ? [place.step] : []);

/** The same of an accepted load. */
export function assertLoadStillPublished(place: RevisionAtHand, load: AcceptedLoad): void {
  const latest = limitsOfLoad(place, load);
  if (latest) assertStillPublished([load.recipe.powderCharge], latest);
  assertLookedUp(doubtOfLimits(place));
}

/** What one of these checks has to say to whoever looks at rounds or a load from before; empty while all is well. */
export function limitsNotice(check: () => void): string {
  try {
    check();
    return '';
  } catch (error) {
    return errorText(error, 'The published limits of this plan could not be compared.');
  }
}

/** What speaks against the rounds of a run: a box that was emptied holds none. */
export function noticeOfRun(
  place: RevisionAtHand & {
    step: DevelopmentStep | null;
    run: Pick<DevelopmentRun, 'id'>;
    snapshot: Pick<LoadDevelopmentSnapshot, 'developmentBatches'>;
  },
): string {
  const { step, run, snapshot } = place;
  const emptied = snapshot.developmentBatches.filter((box) => box.runId === run.id && isEmptied(box));
  const isLoaded = ({ id }: DevelopmentTestPoint) => emptied.every(({ testPointId }) => testPointId !== id);
  const loaded = step && { ...step, testPoints: step.testPoints.filter(isLoaded) };
  return limitsNotice(() => assertRunStillPublished({ ...place, step: loaded }));
}

/** What speaks against the charges of these steps alone. */
export const noticeOfCharges = (place: RevisionAtHand, steps = place.revision.steps): string =>
  limitsNotice(() => assertChargesPublished(place, steps));

/** The same of these test points. */
export function noticeOfPoints(
  place: RevisionAtHand & { step: DevelopmentStep | null },
  pointIds: readonly string[],
): string {
  const { step } = place;
  const testPoints = step?.testPoints.filter(({ id }) => pointIds.includes(id));
  return step && testPoints ? noticeOfCharges(place, [{ ...step, testPoints }]) : '';
}

/** What was planned before anybody was asked for its charge may hold too much. */
function assertChargesPublished(place: RevisionAtHand, steps: readonly DevelopmentStep[]): void {
  const latestOf = latestLimits(place);
  for (const step of steps) {
    for (const round of roundCharges(place.revision, step)) {
      const { point, charge, mayHold } = round;
      const latest = latestOf(step, round);
      assertPublishedForCalled(place, step, round);
      assertPublishedForBullet(place, step, round, latest);
      const maximum = latest?.safetyEnvelope.publishedMaxCharge;
      if (!latest || !maximum) continue;
      if (mayHold && mayHold.canonicalDecimal !== '0') assertStillPublished([mayHold], latest);
      const weight = weightAboveMaximum({ ...round, limits: latest.safetyEnvelope });
      if (weight) {
        // By its label, the point would seem to hold just that.
        const held = charge ? ` with ${chargeText(charge)}` : '';
        const wayOn = wayOnIn(
          latest,
          `In the plan’s current revision, ${charge ? 'write something else at that point' : 'say how much powder these rounds get'}, and begin a new run.`,
          ', and say there how much powder these rounds get.',
        );
        throw new Error(
          `“${weight}” is written at test point ${point.order + 1}${held} of “${step.name}”${otherMeaning(weight, grainsOf(maximum))}, more than the published maximum, ${chargeText(maximum)}. ${wayOn}`,
        );
      }
      const more = charge ? undefined : moreInWords(round, maximum);
      if (!more) continue;
      const wayOn = wayOnIn(
        latest,
        'Say it in the plan’s current revision, and begin a new run.',
        ', and say it there.',
      );
      throw new Error(
        `How much powder do the rounds of “${step.name}” get? ${valuesText(step) || quoted(more)} may be more than the published maximum, ${chargeText(maximum)}. ${wayOn}`,
      );
    }
  }
}

/** Rounds that are called after another powder may hold it, until their owner has said that they don't. */
function assertPublishedForCalled(place: RevisionAtHand, step: DevelopmentStep, round: RoundCharge): void {
  const { called = '', safetyEnvelope } = publishedForCalled(place, step, round) ?? {};
  const { mayHold, point } = round;
  const maximum = safetyEnvelope?.publishedMaxCharge;
  if (!maximum || !mayHold || !isMore(mayHold, maximum)) return;
  throw new Error(
    `“${called}” is written at test point ${point.order + 1} of “${step.name}”, which gets ${heldText(round)}, and ${chargeText(maximum)} is the most that is published for ${called}. If they hold it, choose THE VALUES ARE POWDERS at that step of the plan’s current revision, and begin a new run. If all of them get ${round.powder || 'one powder'}, say so there.`,
  );
}

function assertPublishedForBullet(
  place: PlanAtHand,
  step: DevelopmentStep,
  round: RoundCharge,
  latest: Pick<LatestLimits, 'leftBehind'> = {},
): void {
  const { point, mayHold, by } = round;
  const lower = publishedForBullet(place, step, round);
  if (!lower || !mayHold || !isMore(mayHold, lower.maximum)) return;
  const heavier = heavierAt(step, point, profileOf(place)?.projectile.weightGrains ?? 0);
  const [most, bullet] = [chargeText(lower.maximum), bulletWithWeight(lower.said)];
  const wayOn = wayOnIn(
    latest,
    by === 'point'
      ? `Enter ${most} or less at that point`
      : `Enter ${most} or less for all of these rounds, or choose ANOTHER AT EACH POINT at that step and enter the charge of each bullet`,
    `, with ${most} or less behind that bullet`,
  );
  throw new Error(
    `${variedText(point)} in “${step.name}” may be ${heavier > 0 ? `a bullet of ${heavier} gr` : bullet}, and gets ${heldText(round)}. ${capitalized(sayerOf(lower.said))} gives ${most} as the most for this powder behind ${bullet}. ${wayOn}; if it is no bullet, write it ${heavier > 0 ? 'without the number' : 'in other words'}.`,
  );
}

/**
 * What is known of the bullet that a point names: why its charge is too much, or nothing where it is published. Undefined where only the
 * owner can look it up.
 */
export function knownBehindBullet(
  place: PlanAtHand,
  step: DevelopmentStep,
  round: RoundCharge,
): string | undefined {
  const tooMuch = limitsNotice(() => assertPublishedForBullet(place, step, round));
  if (tooMuch) return tooMuch;
  const { point } = round;
  const powder = named(round.powder);
  // What may be another powder or bullet under a similar name tells of a danger, and never that there is none.
  const published = lowestOf(
    place,
    powder,
    (each, own) =>
      isForCartridgeOf(each.said, own) &&
      kinFor(place.snapshot)(powder, each.powder) === 'same' &&
      namesBullet(step, point, each.said, bulletOf(own.projectile)) &&
      ownWords([point]).some((words) => isPartlyNamedIn(words, each.said)),
  );
  return published && '';
}
