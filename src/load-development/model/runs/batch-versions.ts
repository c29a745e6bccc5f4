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

/** What was confirmed before the count that holds, be it on another phone. */
export const earlierConfirmations = ({ confirmations, loadedAt }: DevelopmentBatch) =>
  confirmations.filter((confirmation) => loadedAt !== null && confirmation.loadedAt !== loadedAt);

function isEarlierBatch(batch: DevelopmentBatch, other: DevelopmentBatch): boolean {
  const holdsMore = (a: DevelopmentBatch, b: DevelopmentBatch) =>
    a.confirmations.length > b.confirmations.length && holdsConfirmations(a, b);
  if (holdsMore(other, batch) || holdsMore(batch, other)) return holdsMore(other, batch);
  // Counted on two phones that didn't know of each other: rounds that may lie there must not be forgotten.
  const fewer = (batch.actualRoundsLoaded ?? 0) - (other.actualRoundsLoaded ?? 0);
  const areApart = !holdsConfirmations(batch, other) && !holdsConfirmations(other, batch);
  if (areApart && fewer !== 0) return fewer < 0;
  const difference = Date.parse(batch.updatedAt) - Date.parse(other.updatedAt);
  // Of two that were saved in the same millisecond, all phones must keep the same.
  return difference < 0 || (difference === 0 && compareText(batch.fingerprint, other.fingerprint) < 0);
}

const holdsConfirmations = (batch: DevelopmentBatch, { confirmations }: DevelopmentBatch): boolean =>
  confirmations.every((confirmation) =>
    batch.confirmations.some((held) => isSameContent(held, confirmation)),
  );
