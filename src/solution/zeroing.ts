import type { Sighting } from '../calibration/shots/sighting';
import { isRecord } from '../shared/stored-values';

/** The owner's word that a load hits where its rifle is zeroed. Older ones say only for which distance. */
export interface Zeroing extends Partial<Sighting> {
  rifleId: string;
  loadId: string;
  zeroDistanceM: number;
  at: string;
  /** The scope was zeroed anew with it: what any load hit before says nothing of now. */
  isNew: boolean;
}

export const isZeroing = (stored: unknown): stored is Zeroing =>
  isRecord(stored) &&
  ['rifleId', 'loadId', 'at'].every((name) => typeof stored[name] === 'string') &&
  Number.isFinite(stored.zeroDistanceM) &&
  typeof stored.isNew === 'boolean';

/** The scope has one zero at a time, and each load hits or misses there. */
export const withZeroing = (zeroings: readonly Zeroing[], said: Zeroing): Zeroing[] => [
  ...zeroings.filter(
    ({ rifleId, loadId }) => rifleId !== said.rifleId || (!said.isNew && loadId !== said.loadId),
  ),
  said,
];
