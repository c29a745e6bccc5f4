import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';

/** What stands in place of a range session for the shots of whoever has sent the rifle. */
export const OF_SENDER = 'sent-with-the-rifle';

export const isOfSender = ({ rangeSessionId }: Pick<UsedSolutionShotEvent, 'rangeSessionId'>): boolean =>
  rangeSessionId === OF_SENDER;
