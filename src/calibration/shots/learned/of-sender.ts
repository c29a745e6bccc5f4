import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { RepeatedMiss } from './told-miss';

/** What stands in place of a range session for the shots of whoever has sent the rifle. */
export const OF_SENDER = 'sent-with-the-rifle';

export const isOfSender = ({ rangeSessionId }: Pick<UsedSolutionShotEvent, 'rangeSessionId'>): boolean =>
  rangeSessionId === OF_SENDER;

type Owner = 'shooter' | NonNullable<RepeatedMiss['resultsOf']>;

export const RESULTS_OF: Readonly<Record<Owner, string>> = {
  shooter: 'your',
  sender: 'its sender’s',
  both: 'your and its sender’s',
};

/** "your results": whose ask for other clicks. */
export const resultsText = (
  { resultsOf }: Partial<Pick<RepeatedMiss, 'resultsOf'>> = {},
  results = 'results',
): string => `${RESULTS_OF[resultsOf ?? 'shooter']} ${results}`;
