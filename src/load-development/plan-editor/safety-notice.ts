/*
 * Runs the stages of acknowledging the safety notice strictly one after another, and turns a
 * failure into a sentence for the owner. The caller supplies the work, and what the second stage
 * returns feeds the third. Putting the link into the plan's state is a separate edit, which the
 * sequence doesn't call itself.
 */
import { noticeLink } from '../model/plans/safety-notice';
import type { DevelopmentSafetyAcknowledgement } from '../model/records/plan-types';
import { type Edit, edited } from './inputs';

/** The steps of accepting the responsibility notice, and what is said when one fails. */
const STEPS = {
  persistCurrentDraft:
    'The current plan draft could not be saved, so the safety notice was not acknowledged. Press RETRY SAVE DRAFT.',
  recordAcknowledgement:
    'Your plan draft is saved, but the safety acknowledgement was not recorded. Press the notice again.',
  persistAcknowledgementLink:
    'The safety acknowledgement was recorded, but its plan-draft link was not saved. Press RETRY SAVE DRAFT before leaving.',
} as const;

/**
 * The first two are handed on as bare functions and lose their `this`; only the third is called on
 * the object.
 */
export interface AcknowledgementSteps {
  persistCurrentDraft(): Promise<unknown>;
  recordAcknowledgement(): Promise<DevelopmentSafetyAcknowledgement>;
  persistAcknowledgementLink(acknowledgement: DevelopmentSafetyAcknowledgement): Promise<unknown>;
}

async function step<Result>(name: keyof AcknowledgementSteps, work: () => Promise<Result>): Promise<Result> {
  try {
    // Without `await` here, a rejected promise would slip past the catch and keep its own message.
    return await work();
  } catch (cause) {
    throw new Error(STEPS[name], { cause });
  }
}

/** Nothing is accepted before all that was typed is stored. The first step that fails ends it, and says so. */
export async function acknowledgeSafetyWithDurableDraftBoundary(
  steps: AcknowledgementSteps,
): Promise<DevelopmentSafetyAcknowledgement> {
  await step('persistCurrentDraft', steps.persistCurrentDraft);
  const acknowledgement = await step('recordAcknowledgement', steps.recordAcknowledgement);
  // A failure here rejects although the acknowledgement is already recorded: nothing is rolled
  // back.
  await step('persistAcknowledgementLink', () => steps.persistAcknowledgementLink(acknowledgement));
  return acknowledgement;
}

/**
 * The link is spread last, so its fields replace older ones and the rest of the envelope stays.
 */
export const linkAcknowledgement =
  (acknowledgement: DevelopmentSafetyAcknowledgement): Edit =>
  (state) =>
    edited({
      ...state,
      safetyEnvelope: {
        ...state.safetyEnvelope,
        ...noticeLink(acknowledgement),
      },
    });
