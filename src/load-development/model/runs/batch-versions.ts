import { isSameContent } from '../../../shared/same-content';
import { compareText } from '../../../shared/text-order';
import type { BatchConfirmation, DevelopmentBatch, RoundsElsewhere } from '../records/run-types';
import { fingerprinted } from '../values/fingerprint';

// What becomes of a batch that was confirmed more than once, or on two phones.

type Said = Pick<DevelopmentBatch, 'confirmations' | 'loadedAt'>;

/** Fails when the next version of a batch lost or changed a confirmation. */
export function assertKeepsConfirmations(stored: DevelopmentBatch, next: DevelopmentBatch): void {
  if (!isAmong(stored.confirmations, next.confirmations)) {
    throw new Error('Development batch confirmations are append-only and immutable.');
  }
}

/** The version that counts, with what was confirmed on either phone. */
export function joinedBatch(pulled: DevelopmentBatch, stored: DevelopmentBatch): DevelopmentBatch {
  const [later, earlier] = isEarlierBatch(pulled, stored) ? [stored, pulled] : [pulled, stored];
  const others = earlier.confirmations.filter(
    ({ id }) => !later.confirmations.some((held) => held.id === id),
  );
  const confirmations = [...others, ...later.confirmations].sort((a, b) =>
    a.loadedAt < b.loadedAt ? -1 : 1,
  );
  const joined = withMoved(
    others.length === 0 ? later : { ...later, ...writtenApart(later, earlier, confirmations), confirmations },
  );
  if (joined === later) return later;
  const { fingerprint, ...content } = joined;
  return fingerprinted(content);
}

const linesOf = (notes: string): string[] =>
  notes
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

/**
 * What two phones have written at one box stands together, as long as neither knew of the other: “one has a double charge” is no earlier note
 * for whoever never read it. Only what one of them has taken out of their common note is gone.
 */
function writtenApart(
  later: DevelopmentBatch,
  earlier: DevelopmentBatch,
  all: Said['confirmations'],
): Partial<DevelopmentBatch> {
  const [counts, others] = [countsIn(later.confirmations), countsIn(earlier.confirmations)];
  if (isAmong(counts, others) || isAmong(others, counts)) return {};
  const common = counts.findLast(({ id }) => others.some((said) => said.id === id));
  const before = linesOf(common?.notes ?? '');
  const [own, their] = [linesOf(later.notes), linesOf(earlier.notes)];
  const isKept = (line: string) => !before.includes(line) || (own.includes(line) && their.includes(line));
  const kept = [...their, ...own].filter(isKept);
  // In the order in which they were written, whichever of three phones have met first.
  const inOrder = all.flatMap(({ notes }) => linesOf(notes)).filter((line) => kept.includes(line));
  const powderLot = later.powderLot ?? earlier.powderLot;
  return {
    notes: [...new Set([...inOrder, ...kept])].join('\n'),
    ...(powderLot && { powderLot }),
  };
}

/** The count that holds: the last one, unless another phone's was later. */
export function standingCount({ confirmations, loadedAt }: Said): BatchConfirmation | undefined {
  const counts = countsIn(confirmations);
  return counts.findLast((said) => said.loadedAt === loadedAt) ?? counts.at(-1);
}

/** What is said of the box until its standing count. */
export const saidUntilNow = (box: Said): Said['confirmations'] =>
  box.confirmations.slice(0, box.confirmations.indexOf(standingCount(box)!) + 1);

const sumOf = (all: readonly RoundsElsewhere[]): number => all.reduce((sum, { rounds }) => sum + rounds, 0);

/** The last word on each of the other boxes: two phones may have told of the same one. */
const byBox = (all: readonly RoundsElsewhere[]): RoundsElsewhere[] => [
  ...new Map(all.map((each) => [each.batchId, each])).values(),
];

/** How many rounds it has, or had, from each box of a former run. */
export const everTaken = (box: Said): RoundsElsewhere[] =>
  byBox([...box.confirmations, standingCount(box)].flatMap((said) => said?.from ?? []));

/** How many of its rounds other runs have taken over. */
export const roundsGone = ({ confirmations }: Pick<Said, 'confirmations'>): number =>
  sumOf(byBox(confirmations.flatMap(({ to }) => to ?? [])));

/** Rounds that another phone has taken over into it, out of a box that its standing count doesn't know. Older releases name none. */
function roundsCome(box: Said): number {
  const known = standingCount(box)?.from;
  return known
    ? sumOf(everTaken(box).filter(({ batchId }) => !known.some((each) => each.batchId === batchId)))
    : 0;
}

/** How many rounds were in the box altogether, also where they count for other runs by now. */
export const everHeld = (box: Said): number =>
  countsIn(saidUntilNow(box)).reduce(
    (before, { actualRoundsLoaded, gone = 0 }) => actualRoundsLoaded + Math.min(gone, before),
    0,
  ) + roundsCome(box);

/** Whoever counts a box may not have heard which rounds another phone has taken out of it, or into it. */
export function withMoved<Batch extends Omit<DevelopmentBatch, 'fingerprint'>>(batch: Batch): Batch {
  const count = standingCount(batch);
  const moved = roundsCome(batch) - roundsGone(batch) + (count?.gone ?? 0);
  const actualRoundsLoaded = Math.max(0, (count?.actualRoundsLoaded ?? 0) + moved);
  if (moved === 0 || actualRoundsLoaded === batch.actualRoundsLoaded) return batch;
  return { ...batch, actualRoundsLoaded, status: actualRoundsLoaded > 0 ? 'loaded' : 'planned' };
}

/** Those that no later count has known of: several where phones have counted without having met. */
export function latestCounts({ confirmations }: Pick<Said, 'confirmations'>): BatchConfirmation[] {
  const counts = countsIn(confirmations);
  const known = new Set(counts.flatMap(({ after }) => after ?? []));
  const ofOlderRelease = counts.findLastIndex(({ after }) => !after);
  return counts.filter(
    ({ id, after }, i) => !known.has(id) && (after ? i > ofOlderRelease : i === counts.length - 1),
  );
}

/** What the box holds by two phones that contradict each other; empty where they agree, and once somebody has counted again. */
export function contradictingCounts(box: Said): number[] {
  const numbers = [...new Set(latestCounts(box).map(({ actualRoundsLoaded }) => actualRoundsLoaded))];
  // Rounds that have gone into another box since were counted there.
  return numbers.length > 1 && roundsGone(box) === 0 ? numbers.sort((a, b) => a - b) : [];
}

/** What was confirmed beside the count that holds: before it, or on another phone. */
export const otherConfirmations = ({ confirmations, loadedAt }: Said) =>
  countsIn(confirmations).filter((said) => loadedAt !== null && said.loadedAt !== loadedAt);

const countsIn = (confirmations: Said['confirmations']) => confirmations.filter(({ to }) => !to);

function isEarlierBatch(batch: DevelopmentBatch, other: DevelopmentBatch): boolean {
  const [own, others] = [batch.confirmations, other.confirmations];
  if (holdsMore(own, others) || holdsMore(others, own)) return holdsMore(others, own);
  // Who has taken rounds out of a box has counted nothing there.
  const [counts, otherCounts] = [countsIn(own), countsIn(others)];
  if (holdsMore(counts, otherCounts) || holdsMore(otherCounts, counts)) return holdsMore(otherCounts, counts);
  const areApart = !isAmong(counts, otherCounts);
  // Who says that there are none may not have heard of those that another phone has counted.
  if (areApart && haveHeld(counts) !== haveHeld(otherCounts)) return haveHeld(otherCounts);
  const timeOf = ({ loadedAt, updatedAt }: DevelopmentBatch) =>
    Date.parse((areApart && loadedAt) || updatedAt);
  const difference = timeOf(batch) - timeOf(other);
  // Of two that were saved in the same millisecond, all phones must keep the same.
  return difference < 0 || (difference === 0 && compareText(batch.fingerprint, other.fingerprint) < 0);
}

const haveHeld = (counts: Said['confirmations']): boolean =>
  counts.some(({ actualRoundsLoaded }) => actualRoundsLoaded > 0);

const isAmong = (confirmations: Said['confirmations'], others: Said['confirmations']): boolean =>
  confirmations.every((said) => others.some((held) => isSameContent(held, said)));

const holdsMore = (own: Said['confirmations'], others: Said['confirmations']): boolean =>
  own.length > others.length && isAmong(others, own);
