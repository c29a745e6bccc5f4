import type { Question } from '../../core/asking';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { chargeNear, isSameCharge } from '../../records/charges/numbers/charge-words';
import type { WrittenCharge } from '../../records/charges/numbers/weights-in-words';
import { counted, listed } from '../../shared/words';
import { sourceOf } from '../model/evidence/taken-back';
import type { RoundCharge } from '../model/plans/round-charge';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import type { DevelopmentShot } from '../model/records/run-types';
import { chargeText, grainsOf } from '../model/values/quantity';
import { roundIdOf, sessionIn } from './chronograph-import';
import type { MeasuredRound, MeasuredSession } from './measured-sessions';

// What was written in a chronograph names the charge of its rounds. They stand at the test point that has it, or their owner is asked.

/** What the plan says of a run's rounds. */
export interface PlannedPowder {
  rounds: readonly RoundCharge[];
  bulletGrains: number;
}

export const noteOn = ({ about = '' }: MeasuredSession, { notes }: MeasuredRound): string => notes || about;

/** The charge that a note names, as far as it can be one of these rounds'. */
export function notedCharge(
  note: string,
  { rounds, bulletGrains }: PlannedPowder,
): WrittenCharge | undefined {
  if (!/\d/.test(note)) return undefined;
  return (
    rounds
      .map(({ charge }) => charge && chargeNear(note, grainsOf(charge), { bulletGrains }))
      .find((noted) => noted !== null && noted !== undefined) ?? undefined
  );
}

/** Whether a test point's rounds may have this charge: where the plan doesn't say theirs, it may be any. */
export function mayHave({ rounds }: PlannedPowder, testPointId: string, { grains }: WrittenCharge): boolean {
  const charge = rounds.find(({ point }) => point.id === testPointId)?.charge;
  return !charge || isSameCharge(grainsOf(charge), grains);
}

/** What is written in the chronograph's file of a shot that came from there. */
export function noteOfShot(
  evidence: readonly EvidenceEnvelope[],
  { velocitySourceReference, velocitySourceObservationId }: DevelopmentShot,
): string {
  const source = sourceOf(velocitySourceReference);
  const session = source
    ? evidence.map(sessionIn).find((each) => each?.id === source)?.completeImport
    : undefined;
  const round = session?.shots.find((each) => roundIdOf(each) === velocitySourceObservationId);
  return session && round ? noteOn(session, round) : '';
}

/** What was written of a round, and where it stands. */
export interface PlacedNote {
  note: string;
  testPointId: string;
}

/** Before rounds count at another charge than the chronograph's notes give them. */
export function notedQuestion(placed: readonly PlacedNote[], powder: PlannedPowder): Question | null {
  const others = placed.flatMap(({ note, testPointId }) => {
    const noted = notedCharge(note, powder);
    const round = powder.rounds.find(({ point }) => point.id === testPointId);
    return noted && round?.charge && !mayHave(powder, testPointId, noted) ? { noted, round } : [];
  });
  if (others.length === 0) return null;
  const said = listed([...new Set(others.map(({ noted }) => `“${noted.shown}”`))]);
  const planned = listed([...new Set(others.map(({ round }) => chargeText(round.charge)))]);
  const above = others.find(({ noted, round: { limits } }) => {
    const maximum = limits.publishedMaxCharge;
    return maximum && isAboveMaximum(noted.grains, grainsOf(maximum));
  });
  const warning = above
    ? ` ${chargeText(above.round.limits.publishedMaxCharge)} is the most that is published: don’t fire rounds that hold more.`
    : '';
  return {
    title: `Were these rounds loaded with ${planned}?`,
    message: `The notes say ${said} of ${counted(others.length, 'round')}.${warning}`,
    confirm: `YES, ${planned.toUpperCase()}`,
    cancel: 'LOOK AGAIN',
    isDestructive: true,
    isCancelFirst: true,
  };
}
