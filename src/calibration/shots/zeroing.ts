import { preferStored } from '../../shared/prefer-stored';
import { isSameContent } from '../../shared/same-content';
import { isRecord } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import type { Round } from './same-round';
import type { Sighting } from './sighting';

/** The owner's word that a load hits where its rifle is zeroed. Older ones say only for which distance. */
export interface Zeroing extends Partial<Sighting> {
  rifleId: string;
  loadId: string;
  zeroDistanceM: number;
  at: string;
  /** What the load was then: another powder or charge may hit elsewhere. Older ones don't say. */
  round?: Round;
  /** The scope was zeroed anew with it: what any load hit before says nothing of now. */
  isNew: boolean;
  /** The result that it was said by, as it stood then: once that is corrected, the word says nothing any more. */
  saidBy?: string;
}

export const isZeroing = (stored: unknown): stored is Zeroing =>
  isRecord(stored) &&
  ['rifleId', 'loadId', 'at'].every((name) => typeof stored[name] === 'string') &&
  Number.isFinite(stored.zeroDistanceM) &&
  typeof stored.isNew === 'boolean';

/** The scope has one zero at a time, and each load hits or misses there. What was zeroed stays so, whatever is said of its load later. */
export const withZeroing = (zeroings: readonly Zeroing[], said: Zeroing): Zeroing[] => [
  ...zeroings.filter(
    ({ rifleId, loadId, isNew }) =>
      rifleId !== said.rifleId || (!said.isNew && (isNew || loadId !== said.loadId)),
  ),
  said,
];

/** What was said last counts, on whichever phone. */
export function joinZeroings(local: readonly Zeroing[], remote: readonly Zeroing[]): Zeroing[] {
  const others = remote.filter((said) => !local.some((own) => isSameContent(own, said)));
  const order = ({ at, rifleId, loadId }: Zeroing) => `${at} ${rifleId} ${loadId}`;
  const inTurn = [...local, ...others].sort((a, b) => compareText(order(a), order(b)));
  return preferStored(local, inTurn.reduce<Zeroing[]>(withZeroing, []));
}
