import type { LocalData } from '../../../document/local-data';
import { OF_SHOTS } from '../flight-ledger';

/** The parts of a document by which results say something of clicks. */
export const LEARNED_FROM = [
  ...OF_SHOTS,
  'loads',
  'chronographSessions',
] as const satisfies readonly (keyof LocalData)[];
