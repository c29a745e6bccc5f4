import type { LocalData } from '../../../document/local-data';

/** The parts of a document by which results say something of clicks. */
export const LEARNED_FROM = [
  'calibration',
  'dopeRecords',
  'targetPhotoWorkspace',
  'rifles',
  'loads',
  'zeroings',
  'chronographSessions',
  'confirmedChanges',
] as const satisfies readonly (keyof LocalData)[];
