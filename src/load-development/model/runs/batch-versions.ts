import { isSameContent } from '../../../shared/same-content';
import { compareText } from '../../../shared/text-order';
import type { DevelopmentBatch } from '../records/run-types';
import { fingerprinted } from '../values/fingerprint';

// What becomes of a batch that was confirmed more than once, or on two phones.

/** Fails when the next version of a batch lost or changed a confirmation. */
export function assertKeepsConfirmations(stored: DevelopmentBatch, next: DevelopmentBatch): void {
  if (!holdsConfirmations(next, stored)) {
    throw new Error('Development batch confirmations are append-only and immutable.');
  }
}

/** The version that counts, with what was confirmed on either phone. */
export function joinedBatch(pulled: DevelopmentBatch, stored: DevelopmentBatch): DevelopmentBatch {
  const [later, earlier] = isEarlierBatch(pulled, stored) ? [stored, pulled] : [pulled, stored];
  const others = earlier.confirmations.filter(
    ({ id }) => !later.confirmations.some((held) => held.id === id),
  );
  if (others.length === 0) return later;
  const { fingerprint, ...content } = later;
  const confirmations = [...others, ...later.confirmations].sort((a, b) =>
    a.loadedAt < b.loadedAt ? -1 : 1,
  );
  return fingerprinted({ ...content, confirmations });
}

/** What was confirmed beside the count that holds: before it, or on another phone. */
export const otherConfirmations = ({ confirmations, loadedAt }: DevelopmentBatch) =>
  confirmations.filter((confirmation) => loadedAt !== null && confirmation.loadedAt !== loadedAt);

function isEarlierBatch(batch: DevelopmentBatch, other: DevelopmentBatch): boolean {
  const holdsMore = (a: DevelopmentBatch, b: DevelopmentBatch) =>
    a.confirmations.length > b.confirmations.length && holdsConfirmations(a, b);
  if (holdsMore(other, batch) || holdsMore(batch, other)) return holdsMore(other, batch);
  const areApart = !holdsConfirmations(batch, other) && !holdsConfirmations(other, batch);
  // Who says that there are none may not have heard of those that another phone has counted.
  if (areApart && isLoaded(batch) !== isLoaded(other)) return isLoaded(other);
  const difference = Date.parse(batch.updatedAt) - Date.parse(other.updatedAt);
  // Of two that were saved in the same millisecond, all phones must keep the same.
  return difference < 0 || (difference === 0 && compareText(batch.fingerprint, other.fingerprint) < 0);
}

const isLoaded = ({ actualRoundsLoaded }: DevelopmentBatch): boolean => (actualRoundsLoaded ?? 0) > 0;

const holdsConfirmations = (batch: DevelopmentBatch, { confirmations }: DevelopmentBatch): boolean =>
  confirmations.every((confirmation) =>
    batch.confirmations.some((held) => isSameContent(held, confirmation)),
  );
