import type { Notice } from '../../core/asking';
import type { Attempt, Step } from '../../core/steps';
import type { LocalData } from '../../document/local-data';
import { errorText } from '../../shared/error-text';
import { checkedLedger } from './ledger';
import { timeOfNextEntry } from './ledger-time';
import type { CalibrationLedger } from './ledger-types';

/** Who takes a step of the calibration, and when. */
export interface Actor {
  actorId: string;
  at: string;
}

/** Whom the events and reports of this record name. */
export const calibrationActorId = ({ settings }: Pick<LocalData, 'settings'>): string =>
  settings.ownerUserId || 'local-owner';

/** Who takes the next step of the ledger, and when that counts as taken. */
export const nextActor = (document: LocalData): Actor => ({
  actorId: calibrationActorId(document),
  at: timeOfNextEntry(document),
});

/** What a step leaves to store, and what is said once it is stored. */
export interface LedgerStep {
  ledger: CalibrationLedger;
  notice?: Step['notice'];
}

/** Takes a step. The ledger never forgets, so all its rules are tested before anybody hears of a success. */
export function attempt<Step extends LedgerStep>(failure: Notice, take: () => Step): Attempt<Step> {
  try {
    const step = take();
    return { ...step, ledger: checkedLedger(step.ledger) };
  } catch (error) {
    return { refusal: { title: failure.title, message: errorText(error, failure.message) } };
  }
}
