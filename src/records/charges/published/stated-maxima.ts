import { listPart } from '../../../document/items/item-part';
import type { JoinCopies } from '../../../document/join/join-lists';
import { joinRecordCopies } from '../../../document/join/record-copies';
import { canonicalTime } from '../../../document/repair/values';
import { soundEntries } from '../../../shared/prefer-stored';
import { membersOf } from '../../../shared/stored-values';
import { nowAfter } from '../../../shared/times';
import type { PublishedCharge } from './published-charges';

/**
 * The most of a powder that its owner has read in their book. It belongs to cartridge, bullet and powder, whichever load it was entered at,
 * so a load that gets another powder leaves it behind.
 */
export interface StatedMaximum
  extends Pick<
    PublishedCharge,
    'rifleId' | 'cartridge' | 'bullet' | 'bulletWeightGrains' | 'powder' | 'mostGrains'
  > {
  id: string;
  updatedAt: string;
  /** Only earlier releases keep that here: see `RifleMaximum`. */
  overrules?: readonly string[];
  /** What it gave before it was taken back: who enters more after that hasn't compared the two yet. */
  tookBackGrains?: number;
  /** What another phone had entered meanwhile, where this is the lower one of the two. */
  besideGrains?: number;
  /** The records of its powder and bullet. A name that it was entered under may be taken back from them. */
  partIds?: readonly string[];
}

const TEXTS = ['id', 'rifleId', 'cartridge', 'bullet', 'powder'] as const;
const NUMBERS = ['bulletWeightGrains', 'mostGrains'] as const;

function isStatedMaximum(stored: unknown): stored is StatedMaximum {
  const members = membersOf(stored);
  return (
    TEXTS.every((member) => typeof members[member] === 'string') &&
    NUMBERS.every((member) => Number.isFinite(members[member])) &&
    canonicalTime(members.updatedAt) !== null
  );
}

const heldIn = ({ mostGrains }: StatedMaximum): number => mostGrains || Number.POSITIVE_INFINITY;

/**
 * Of two that were entered on two phones, neither of which knew of the other's, the lower one holds. Whoever takes one back says nothing of
 * another.
 */
const joinCopies: JoinCopies<StatedMaximum> = (local, remote, changedBy) =>
  joinRecordCopies(local, remote, changedBy, () => {
    const [lower, other] = heldIn(remote) < heldIn(local) ? [remote, local] : [local, remote];
    const { partIds: known = [] } = lower;
    const partIds = [...new Set([...known, ...(other.partIds ?? [])])].sort();
    const isBeside = other.mostGrains > lower.mostGrains;
    if (!isBeside && !lower.overrules && partIds.length === known.length) return lower;
    const [, later = ''] = [lower.updatedAt, other.updatedAt].sort();
    const besideGrains = isBeside ? other.mostGrains : lower.besideGrains;
    // What neither has said as it stands now: both phones give it the same time of its own.
    return { ...lower, overrules: undefined, partIds, besideGrains, updatedAt: nowAfter(later, later) };
  });

/** One that was taken back stays with 0 grains: another phone may still have it. */
export const statedMaxima = listPart<StatedMaximum>(
  (stored) => soundEntries(stored, isStatedMaximum),
  joinCopies,
);

/** The same as all other published maxima are told. */
export const toldByBook = (stated: readonly StatedMaximum[]): PublishedCharge[] =>
  stated
    .filter(({ mostGrains }) => mostGrains > 0)
    .map(({ id, updatedAt, tookBackGrains: _, partIds: __, besideGrains: ___, ...said }) => ({
      ...said,
      // Entered anew, it says something new.
      id: `${id} ${updatedAt}`,
      planId: id,
      plan: '',
      isOfBook: true,
    }));
